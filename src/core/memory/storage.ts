import type { WindowValues } from "./remembered.ts";
import { readItem, readRecord, removeItem, type StorageType, writeItem } from "./web-storage.ts";

type Names<Values> = keyof Values & string;

interface StorageOptions {
  /** Key of the whole record in the browser's storage. */
  id: string;
  type: StorageType;
  /** Storage key of the response cache, which gives way when the storage is full. */
  responseCacheKey?: string;
}

/** Named values, each in its own form, however they are kept. */
export abstract class NamedValues<Values extends object> {
  abstract get attributes(): Partial<Values>;
  abstract set attributes(values: Partial<Values>);

  has(name: Names<Values>): boolean {
    return (this.get(name) ?? null) !== null;
  }

  get<Name extends Names<Values>>(name: Name): Values[Name] | undefined {
    const { attributes } = this;
    return Object.hasOwn(attributes, name) ? attributes[name] : undefined;
  }

  set<Name extends Names<Values>>(name: Name, value: Values[Name] | undefined): this;
  set(values: Partial<Values>): this;
  set(name: string | Partial<Values>, value?: unknown): this {
    this.attributes = { ...this.attributes, ...(typeof name === "string" ? { [name]: value } : name) };
    return this;
  }

  /** What is told once. */
  take<Name extends Names<Values>>(name: Name): Values[Name] | undefined {
    const value = this.get(name);
    if (value !== undefined) this.unset(name);
    return value;
  }

  unset(...names: Names<Values>[]): this {
    const kept = { ...this.attributes };
    for (const name of names) delete kept[name];
    this.attributes = kept;
    return this;
  }
}

/**
 * A record of named values, written to the browser's storage at each change. Where the browser refuses to store, the
 * values live on in memory.
 */
export class StorageModel<Values extends object = WindowValues> extends NamedValues<Values> {
  private values: Partial<Values>;
  private storedText: string | null = null;

  constructor(
    private readonly options: StorageOptions,
    values: Partial<Values> = {},
  ) {
    super();
    this.values = { ...values };
  }

  override get attributes(): Partial<Values> {
    this.refresh();
    return this.values;
  }

  override set attributes(values: Partial<Values>) {
    this.values = { ...values };
    this.write();
  }

  get id(): string {
    return this.options.id;
  }

  async fetch(): Promise<this> {
    this.load(readItem(this.options.type, this.id));
    return this;
  }

  destroy(): void {
    this.values = {};
    this.storedText = null;
    removeItem(this.options.type, this.id);
  }

  /** Other tabs write to the local storage too: going on from an old copy would undo their changes. */
  private refresh(): void {
    if (this.options.type !== "localStorage") return;
    const text = readItem("localStorage", this.id);
    if (text !== this.storedText) this.load(text);
  }

  private load(text: string | null): void {
    const record = readRecord(text);
    this.storedText = text;
    if (record) this.values = record as Partial<Values>;
  }

  private write(): void {
    const { type, responseCacheKey } = this.options;
    const text = JSON.stringify(this.values);
    let written = writeItem(type, this.id, text);
    if (!written && responseCacheKey) {
      removeItem("localStorage", responseCacheKey);
      written = writeItem(type, this.id, text);
    }
    if (written) this.storedText = text;
  }
}

/** Keeps texts while the tab lives; every answer is a promise, as it is with the phone shell's own storage. */
export interface SessionStorage {
  getItem(key: string): Promise<string | undefined>;
  setItem(key: string, text: string): Promise<void>;
  removeItem(key: string): Promise<void>;
}

export function createSessionStorage(): SessionStorage {
  return {
    getItem: async (key) => readItem("sessionStorage", key) ?? undefined,
    setItem: async (key, text) => {
      writeItem("sessionStorage", key, text);
    },
    removeItem: async (key) => removeItem("sessionStorage", key),
  };
}
