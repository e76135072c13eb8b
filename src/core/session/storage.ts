import { readItem, readRecord, removeItem, type StorageType, writeItem } from "./web-storage.ts";

type Values = Record<string, unknown>;

interface StorageOptions {
  /** Key of the whole record in the browser's storage. */
  id: string;
  type: StorageType;
  /** Storage key of the response cache, which gives way when the storage is full. */
  responseCacheKey?: string;
}

/**
 * A record of named values, written to the browser's storage at each change. Where the browser refuses to store, the
 * values live on in memory.
 */
export class StorageModel {
  private values: Values;
  private storedText: string | null = null;

  constructor(
    private readonly options: StorageOptions,
    values: Values = {},
  ) {
    this.values = { ...values, id: options.id };
  }

  get attributes(): Values {
    this.refresh();
    return this.values;
  }

  set attributes(values: Values) {
    this.values = { ...values, id: this.options.id };
    this.write();
  }

  get id(): string {
    return this.options.id;
  }

  async fetch(): Promise<this> {
    this.load(readItem(this.options.type, this.id));
    return this;
  }

  has(key: string): boolean {
    return (this.get(key) ?? null) !== null;
  }

  /** The caller names the form in which the value was written. */
  get<Value = unknown>(key: string): Value | undefined {
    const { attributes } = this;
    return Object.hasOwn(attributes, key) ? (attributes[key] as Value) : undefined;
  }

  set(key: string, value: unknown): this;
  set(values: Values): this;
  set(key: string | Values, value?: unknown): this {
    this.attributes = { ...this.attributes, ...(typeof key === "string" ? { [key]: value } : key) };
    return this;
  }

  /** Goes on under another key of the browser's storage; what stands under the old one stays there. */
  moveTo(id: string): this {
    const values = this.attributes;
    this.options.id = id;
    this.attributes = values;
    return this;
  }

  unset(...keys: string[]): this {
    const kept = Object.entries(this.attributes).filter(([key]) => !keys.includes(key));
    this.attributes = Object.fromEntries(kept);
    return this;
  }

  /** A store with the same values, which leaves the browser's storage alone until it is changed. */
  clone(): StorageModel {
    return new StorageModel({ ...this.options }, structuredClone(this.attributes));
  }

  destroy(): void {
    this.values = { id: this.id };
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
    if (record) this.values = { ...record, id: this.id };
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
