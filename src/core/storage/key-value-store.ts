import type { WindowValues } from "./stored-values.ts";
import { parseStoredRecord, readItem, removeItem, type StorageType, writeItem } from "./web-storage.ts";

type ValueName<Values> = keyof Values & string;

interface StorageOptions {
  /** Storage key of the whole record. */
  id: string;
  type: StorageType;
  /** Storage key of the response cache, which is deleted when the storage is full. */
  responseCacheKey?: string;
}

/** A typed store of named values. Subclasses decide where the values are stored. */
export abstract class KeyValueStore<Values extends object> {
  abstract get attributes(): Partial<Values>;
  abstract set attributes(values: Partial<Values>);

  has(name: ValueName<Values>): boolean {
    return (this.get(name) ?? null) !== null;
  }

  get<Name extends ValueName<Values>>(name: Name): Values[Name] | undefined {
    const { attributes } = this;
    return Object.hasOwn(attributes, name) ? attributes[name] : undefined;
  }

  set<Name extends ValueName<Values>>(name: Name, value: Values[Name] | undefined): this;
  set(values: Partial<Values>): this;
  set(name: string | Partial<Values>, value?: unknown): this {
    this.attributes = { ...this.attributes, ...(typeof name === "string" ? { [name]: value } : name) };
    return this;
  }

  /** Returns a value and deletes it, so that an alert, for example, is shown only once. */
  take<Name extends ValueName<Values>>(name: Name): Values[Name] | undefined {
    const value = this.get(name);
    if (value !== undefined) this.unset(name);
    return value;
  }

  unset(...names: ValueName<Values>[]): this {
    const remainingValues = { ...this.attributes };
    for (const name of names) delete remainingValues[name];
    this.attributes = remainingValues;
    return this;
  }
}

/**
 * A record of named values that is written to browser storage on each change. If the browser refuses to store, the
 * values stay in memory.
 */
export class StorageModel<Values extends object = WindowValues> extends KeyValueStore<Values> {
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
    this.reloadIfChanged();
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

  /** Loads the record again if another tab has changed it. Otherwise this tab would overwrite that change. */
  private reloadIfChanged(): void {
    if (this.options.type !== "localStorage") return;
    const text = readItem("localStorage", this.id);
    if (text !== this.storedText) this.load(text);
  }

  private load(text: string | null): void {
    const record = parseStoredRecord(text);
    this.storedText = text;
    if (record) this.values = record as Partial<Values>;
  }

  private write(): void {
    const { type, responseCacheKey } = this.options;
    const text = JSON.stringify(this.values);
    let isWritten = writeItem(type, this.id, text);
    if (!isWritten && responseCacheKey) {
      removeItem("localStorage", responseCacheKey);
      isWritten = writeItem(type, this.id, text);
    }
    if (isWritten) this.storedText = text;
  }
}

/** The browser's session storage with an asynchronous interface. */
export interface SessionStorage {
  getItem(key: string): Promise<string | undefined>;
  setItem(key: string, text: string): Promise<void>;
  removeItem(key: string): Promise<void>;
}

export function createAsyncSessionStorage(): SessionStorage {
  return {
    getItem: async (key) => readItem("sessionStorage", key) ?? undefined,
    setItem: async (key, text) => {
      writeItem("sessionStorage", key, text);
    },
    removeItem: async (key) => removeItem("sessionStorage", key),
  };
}
