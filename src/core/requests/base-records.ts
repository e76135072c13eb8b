import Backbone from "backbone";
import { empty } from "../../utilities/emptiness.ts";
import { requireApp } from "../app-argument.ts";
import { asList, type ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import type { RequestOptions, TransportOptions } from "./request-types.ts";
import { answerForRecord } from "./requests.ts";

type Data = Record<string, unknown>;
export interface SetOptions {
  silent?: boolean;
}
export interface RecordOptions {
  /** The application object, for records that talk to the platform by themselves. */
  KIV?: Kiv;
  parse?: boolean;
}

interface Observable {
  // biome-ignore lint/suspicious/noExplicitAny: each event has arguments of its own
  on(events: string, handler: (...args: any[]) => void, context?: unknown): this;
  // biome-ignore lint/suspicious/noExplicitAny: each event has arguments of its own
  once(events: string, handler: (...args: any[]) => void, context?: unknown): this;
  off(events?: string | null, handler?: ((...args: never[]) => void) | null, context?: unknown): this;
  trigger(event: string, ...args: unknown[]): this;
  // biome-ignore lint/suspicious/noExplicitAny: each event has arguments of its own
  listenTo(source: unknown, events: string, handler: (...args: any[]) => void): this;
  stopListening(source?: unknown, events?: string): this;
}

/** The parts of the framework's record that the app uses; saving and deleting belong to each record's own platform calls. */
interface FrameworkRecord<Fields extends object> extends Observable {
  readonly cid: string;
  id: string | number | undefined;
  attributes: Partial<Fields>;
  /** Why the last save was refused before anything was sent. */
  validationError: unknown;
  get<Name extends keyof Fields & string>(name: Name): Fields[Name] | undefined;
  get(name: string): unknown;
  set(fields: Partial<Fields>, options?: SetOptions): this;
  set<Name extends keyof Fields & string>(name: Name, value: Fields[Name] | undefined, options?: SetOptions): this;
  has(name: string): boolean;
  unset(name: string, options?: SetOptions): this;
  clear(options?: SetOptions): this;
  previous<Name extends keyof Fields & string>(name: Name): Fields[Name] | undefined;
  hasChanged(name?: string): boolean;
  isNew(): boolean;
  defaults(): Partial<Fields>;
}

/** Of the framework's many methods for lists the built app has only those that the framework calls itself. */
interface FrameworkList<Item> extends Observable, Iterable<Item> {
  readonly length: number;
  models: Item[];
  comparator: unknown;
  at(position: number): Item | undefined;
  get(id: string | number | { cid: string }): Item | undefined;
  add(items: object | object[], options?: SetOptions & { parse?: boolean; merge?: boolean; at?: number }): unknown;
  remove(items: object | object[], options?: SetOptions): unknown;
  set(items: object[], options?: SetOptions & { parse?: boolean }): unknown;
  reset(items?: object[], options?: SetOptions & { parse?: boolean }): unknown;
  sort(options?: SetOptions): this;
  pluck(name: string): unknown[];
  filter(test: (item: Item, position: number) => boolean): Item[];
  find(test: (item: Item, position: number) => boolean): Item | undefined;
  some(test: (item: Item, position: number) => boolean): boolean;
  map<Result>(change: (item: Item, position: number) => Result): Result[];
  isEmpty(): boolean;
}

const RecordBase = Backbone.Model as unknown as new <Fields extends object>(
  fields?: Partial<Fields>,
  options?: RecordOptions,
) => FrameworkRecord<Fields>;

const ListBase = Backbone.Collection as unknown as new <Item>(
  items?: object[],
  options?: RecordOptions,
) => FrameworkList<Item>;

type Fetchable = Observable & { readonly fetch_fn?: string; readonly searchPath?: string };
type FrameworkFetch = (this: Fetchable, options: object) => void;

function fetchRecord(
  frameworkFetch: unknown,
  KIV: Kiv,
  options: RequestOptions,
  source: Fetchable,
): Promise<ResponseEnvelope> {
  const searchPath = options.searchPath ?? source.searchPath;
  const request: RequestOptions = { ...options, fetch_fn: source.fetch_fn ?? options.fetch_fn };
  if (searchPath) {
    request.searchPath = searchPath;
    request.ajax = { ...options.ajax, options: { method: "GET", ...options.ajax?.options } };
  }
  // The framework puts the answer into the record first, and names the record before the answer.
  request.ajaxFunction = (transport: TransportOptions) =>
    (frameworkFetch as FrameworkFetch).call(source, {
      ...transport,
      success: (_: unknown, answer: ResponseEnvelope) => transport.success?.(answer),
      error: (_: unknown, failure: object) => transport.error?.(failure),
    });
  return answerForRecord(KIV, request, source);
}

/** Refusals mostly come without a value. */
const isAnswer = (data: Data | unknown[]): data is Data =>
  !Array.isArray(data) && ("return" in data || data.result === "ERROR" || data.result === "EXCEPTION");

/** The platform's value, out of the envelope and of a list's `results`. */
function unwrap(answer: ResponseEnvelope): unknown {
  const value = answer.return as { results?: unknown } | undefined;
  return empty(value) ? undefined : (value?.results ?? value);
}

/** One record of the platform's data. */
export class BaseModel<Fields extends object = Data> extends RecordBase<Fields> {
  /** Name in the function API. */
  declare readonly fetch_fn?: string;
  /** Path in the REST API, which is used when there is one. */
  declare readonly searchPath?: string;
  selected = false;
  declare private knownApp?: Kiv;

  /** Runs before the first fields are set, so that these give the record its identity too. */
  preinitialize(_fields?: unknown, options?: RecordOptions & { collection?: { knownApp?: Kiv } }): void {
    this.knownApp = options?.KIV ?? options?.collection?.knownApp;
    const follow = this.getIdFieldNames().filter((name) => name !== "id");
    for (const name of follow) this.on(`change:${name}`, (_, id) => this.set({ id } as unknown as Partial<Fields>));
  }

  protected get app(): Kiv {
    requireApp(this.knownApp);
    return this.knownApp;
  }

  /** Name of the field that holds the record's identity; `id` follows it. */
  getIdFieldName(): string {
    return "id";
  }

  protected getIdFieldNames(): string[] {
    return [this.getIdFieldName()];
  }

  /** Sees the whole answer besides its data. */
  specializeParseFromAjaxResponse(_answer: ResponseEnvelope, _data: Partial<Fields>): void {}

  /** May change the data in place. */
  specializeParse(_data: Partial<Fields>): void {}

  parse(received?: Data): Partial<Fields> {
    const answer = received ?? {};
    let data: Data = isAnswer(answer) ? {} : answer;
    if (isAnswer(answer) && answer.result === "OK") {
      data = (unwrap(answer) as Data | undefined) ?? {};
      this.specializeParseFromAjaxResponse(answer, data as Partial<Fields>);
    }
    const id = data[this.getIdFieldName()];
    // A refused answer names no id; taking the record's own away would turn its next save into a new record.
    if (data.id === undefined && id !== undefined) data.id = id;
    this.specializeParse(data as Partial<Fields>);
    return data as Partial<Fields>;
  }

  /** The record's fields as plain data that can be changed freely. */
  toJSON(): Partial<Fields> {
    return JSON.parse(JSON.stringify(this.attributes));
  }

  /** Settles like `KIV.ajaxRest`; the record then holds the answer's data. */
  fetch(KIV: Kiv, options: RequestOptions = {}): Promise<ResponseEnvelope> {
    return BaseModel.staticFetch(KIV, options, this);
  }

  static staticFetch(KIV: Kiv, options: RequestOptions, record: Fetchable): Promise<ResponseEnvelope> {
    return fetchRecord(Backbone.Model.prototype.fetch, KIV, options, record);
  }

  select(): void {
    if (this.selected) return;
    this.selected = true;
    this.trigger("selected", this);
  }

  deselect(): void {
    if (!this.selected) return;
    this.selected = false;
    this.trigger("deselected", this);
  }

  toggleSelected(): void {
    if (this.selected) this.deselect();
    else this.select();
  }
}

type SortKey<Item> = (item: Item) => unknown;

const compare = (a: unknown, b: unknown): number => {
  if (a === b) return 0;
  return (a as number) > (b as number) ? 1 : (a as number) < (b as number) ? -1 : 0;
};
const isMissing = (value: unknown) => value === undefined || value === null;

/** A list of records, of which one at a time can be selected. */
// biome-ignore lint/suspicious/noExplicitAny: a list takes records of any fields
export class BaseCollection<Item extends BaseModel<any> = BaseModel> extends ListBase<Item> {
  declare readonly fetch_fn?: string;
  declare readonly searchPath?: string;
  declare selected?: Item;
  declare private knownApp?: Kiv;

  preinitialize(_items?: unknown, options?: RecordOptions): void {
    this.knownApp = options?.KIV;
    this.on("selected", (item: Item) => {
      const before = this.selected;
      this.selected = item;
      if (before !== item) before?.deselect();
    });
    this.on("deselected", (item: Item) => {
      if (this.selected === item) this.selected = undefined;
    });
  }

  protected get app(): Kiv {
    requireApp(this.knownApp);
    return this.knownApp;
  }

  /** A getter also in lists that extend this one: the framework asks for it before a subclass's own fields exist. */
  get model(): new (
    fields?: Partial<Item["attributes"]>,
    options?: RecordOptions,
  ) => Item {
    return BaseModel as never;
  }

  /** Named sort keys of `orderBy`. */
  get orderStrategies(): Record<string, SortKey<Item>> {
    return {};
  }

  /** Items that come again are recognised by the record's own id field, which raw data carries instead of `id`. */
  modelId(fields: Data): unknown {
    return fields.id ?? fields[this.model.prototype.getIdFieldName()];
  }

  specializeParseFromAjaxResponse(_answer: ResponseEnvelope, list: Data[]): Data[] {
    return list;
  }

  specializeParse(list: Data[]): Data[] {
    return list;
  }

  parse(received: Data | Data[] = []): Data[] {
    let list = received as Data[];
    if (isAnswer(received)) {
      const found = received.result === "OK" && (asList(unwrap(received) ?? []) as Data[]);
      list = found ? this.specializeParseFromAjaxResponse(received, found) : [];
    }
    const parsed = this.specializeParse(list);
    return Array.isArray(parsed) ? parsed : [];
  }

  toJSON(): Partial<Item["attributes"]>[] {
    return this.map((item) => item.toJSON());
  }

  /** Settles like `KIV.ajaxRest`; the list then holds the answer's records, or none after a refusal. */
  fetch(KIV: Kiv, options: RequestOptions = {}): Promise<ResponseEnvelope> {
    return BaseCollection.staticFetch(KIV, options, this);
  }

  static staticFetch(KIV: Kiv, options: RequestOptions, list: Fetchable): Promise<ResponseEnvelope> {
    return fetchRecord(Backbone.Collection.prototype.fetch, KIV, options, list);
  }

  orderBy(name: string, way: "ASC" | "DESC" = "ASC"): this {
    const key: SortKey<Item> = this.orderStrategies[name] ?? ((item) => item.get(name));
    this.comparator = way === "DESC" ? this.reverseSortBy(key) : (item: Item) => key(item);
    return this.sort();
  }

  /** Largest first; records without a value stand before them. */
  reverseSortBy(key: SortKey<Item>): (a: Item, b: Item) => number {
    return (a, b) => {
      const [x, y] = [key(a), key(b)];
      if (isMissing(x) || isMissing(y)) return Number(isMissing(y)) - Number(isMissing(x));
      return compare(y, x);
    };
  }
}
