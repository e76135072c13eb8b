import Backbone from "backbone";
import { empty } from "../../utilities/emptiness.ts";
import { assertApp } from "../assert-app.ts";
import type { Kiv } from "../kiv.ts";
import { convertIndexedObjectToArray, type ResponseEnvelope } from "../platform-data.ts";
import type { RequestOptions, TransportOptions } from "./request-types.ts";
import { sendRecordRequest } from "./requests.ts";

type RecordData = Record<string, unknown>;
export interface SetOptions {
  silent?: boolean;
}
export interface RecordOptions {
  /** The application object, for records that send requests themselves. */
  KIV?: Kiv;
  parse?: boolean;
}

interface Observable {
  // biome-ignore lint/suspicious/noExplicitAny: the arguments depend on the event
  on(events: string, handler: (...args: any[]) => void, context?: unknown): this;
  // biome-ignore lint/suspicious/noExplicitAny: the arguments depend on the event
  once(events: string, handler: (...args: any[]) => void, context?: unknown): this;
  off(events?: string | null, handler?: ((...args: never[]) => void) | null, context?: unknown): this;
  trigger(event: string, ...args: unknown[]): this;
  // biome-ignore lint/suspicious/noExplicitAny: the arguments depend on the event
  listenTo(source: unknown, events: string, handler: (...args: any[]) => void): this;
  stopListening(source?: unknown, events?: string): this;
}

/**
 * The methods of Backbone's model that the app uses. The methods to save and delete are missing, because each record
 * does that with its own requests.
 */
interface BackboneModel<Fields extends object> extends Observable {
  readonly cid: string;
  id: string | number | undefined;
  attributes: Partial<Fields>;
  /** Why the last save was refused before a request was sent. */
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

/**
 * The methods of Backbone's collection that the app can use. The build removes all Underscore methods that Backbone
 * itself does not call.
 */
interface BackboneCollection<Item> extends Observable, Iterable<Item> {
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

const BackboneModelClass = Backbone.Model as unknown as new <Fields extends object>(
  fields?: Partial<Fields>,
  options?: RecordOptions,
) => BackboneModel<Fields>;

const BackboneCollectionClass = Backbone.Collection as unknown as new <Item>(
  items?: object[],
  options?: RecordOptions,
) => BackboneCollection<Item>;

type FetchableRecord = Observable & { readonly fetch_fn?: string; readonly searchPath?: string };
type BackboneFetch = (this: FetchableRecord, options: object) => void;

function fetchRecordOrList(
  backboneFetch: unknown,
  KIV: Kiv,
  options: RequestOptions,
  source: FetchableRecord,
): Promise<ResponseEnvelope> {
  const searchPath = options.searchPath ?? source.searchPath;
  const request: RequestOptions = { ...options, fetch_fn: source.fetch_fn ?? options.fetch_fn };
  if (searchPath) {
    request.searchPath = searchPath;
    request.ajax = { ...options.ajax, options: { method: "GET", ...options.ajax?.options } };
  }
  // Lets Backbone update the record before the request's promise resolves. Backbone passes the record as the first
  // argument and the response as the second.
  request.ajaxFunction = (transportOptions: TransportOptions) =>
    (backboneFetch as BackboneFetch).call(source, {
      ...transportOptions,
      success: (_: unknown, response: ResponseEnvelope) => transportOptions.success?.(response),
      error: (_: unknown, failure: object) => transportOptions.error?.(failure),
    });
  return sendRecordRequest(KIV, request, source);
}

/** Whether the data are a complete response. Also recognises refusals, which usually have no `return`. */
const isResponse = (data: RecordData | unknown[]): data is RecordData =>
  !Array.isArray(data) && ("return" in data || data.result === "ERROR" || data.result === "EXCEPTION");

/** Returns the value of a response, or a list's `results`. */
function getResponseValue(response: ResponseEnvelope): unknown {
  const value = response.return as { results?: unknown } | undefined;
  return empty(value) ? undefined : (value?.results ?? value);
}

/** A record of the platform's data. */
export class BaseModel<Fields extends object = RecordData> extends BackboneModelClass<Fields> {
  /** The function's name in the function API. */
  declare readonly fetch_fn?: string;
  /** The path in the REST API. If it is set, it is used instead of `fetch_fn`. */
  declare readonly searchPath?: string;
  selected = false;
  declare private appIfSet?: Kiv;

  /**
   * Runs before the first fields are set. From then on, each change of the record's own id field, such as `memberid`,
   * also sets `id`.
   */
  preinitialize(_fields?: unknown, options?: RecordOptions & { collection?: { appIfSet?: Kiv } }): void {
    this.appIfSet = options?.KIV ?? options?.collection?.appIfSet;
    const otherIdFields = this.getIdFieldNames().filter((name) => name !== "id");
    for (const name of otherIdFields)
      this.on(`change:${name}`, (_, id) => this.set({ id } as unknown as Partial<Fields>));
  }

  protected get app(): Kiv {
    assertApp(this.appIfSet);
    return this.appIfSet;
  }

  /** The name of the record's id field; `id` always has the same value. */
  getIdFieldName(): string {
    return "id";
  }

  protected getIdFieldNames(): string[] {
    return [this.getIdFieldName()];
  }

  /** Subclasses can read other parts of the response here. */
  specializeParseFromAjaxResponse(_response: ResponseEnvelope, _data: Partial<Fields>): void {}

  /** Subclasses may change the data here. */
  specializeParse(_data: Partial<Fields>): void {}

  parse(receivedData?: RecordData): Partial<Fields> {
    const response = receivedData ?? {};
    let data: RecordData = isResponse(response) ? {} : response;
    if (isResponse(response) && response.result === "OK") {
      data = (getResponseValue(response) as RecordData | undefined) ?? {};
      this.specializeParseFromAjaxResponse(response, data as Partial<Fields>);
    }
    const id = data[this.getIdFieldName()];
    // Keeps the record's id after a refused response, which contains none. Otherwise the next save would create a new
    // record.
    if (data.id === undefined && id !== undefined) data.id = id;
    this.specializeParse(data as Partial<Fields>);
    return data as Partial<Fields>;
  }

  /** Returns a copy of the fields that can be changed freely. */
  toJSON(): Partial<Fields> {
    return JSON.parse(JSON.stringify(this.attributes));
  }

  /** Fetches the record's data. The promise settles like that of `sendRecordRequest`. */
  fetch(KIV: Kiv, options: RequestOptions = {}): Promise<ResponseEnvelope> {
    return BaseModel.staticFetch(KIV, options, this);
  }

  static staticFetch(KIV: Kiv, options: RequestOptions, record: FetchableRecord): Promise<ResponseEnvelope> {
    return fetchRecordOrList(Backbone.Model.prototype.fetch, KIV, options, record);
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

type SortKeyGetter<Item> = (item: Item) => unknown;

const compareValues = (a: unknown, b: unknown): number => {
  if (a === b) return 0;
  return (a as number) > (b as number) ? 1 : (a as number) < (b as number) ? -1 : 0;
};
const isMissing = (value: unknown) => value === undefined || value === null;

/** A list of records in which one record can be selected. */
// biome-ignore lint/suspicious/noExplicitAny: the fields depend on the list
export class BaseCollection<Item extends BaseModel<any> = BaseModel> extends BackboneCollectionClass<Item> {
  declare readonly fetch_fn?: string;
  declare readonly searchPath?: string;
  declare selected?: Item;
  declare private appIfSet?: Kiv;

  preinitialize(_items?: unknown, options?: RecordOptions): void {
    this.appIfSet = options?.KIV;
    this.on("selected", (item: Item) => {
      const previousItem = this.selected;
      this.selected = item;
      if (previousItem !== item) previousItem?.deselect();
    });
    this.on("deselected", (item: Item) => {
      if (this.selected === item) this.selected = undefined;
    });
  }

  protected get app(): Kiv {
    assertApp(this.appIfSet);
    return this.appIfSet;
  }

  /** Subclasses must also define this as a getter, because Backbone reads it before the subclass's own fields exist. */
  get model(): new (
    fields?: Partial<Item["attributes"]>,
    options?: RecordOptions,
  ) => Item {
    return BaseModel as never;
  }

  /** The sort keys that `orderBy` accepts besides field names. */
  get orderStrategies(): Record<string, SortKeyGetter<Item>> {
    return {};
  }

  /** Finds the id in raw data too, so that known items are updated instead of added again. */
  modelId(fields: RecordData): unknown {
    return fields.id ?? fields[this.model.prototype.getIdFieldName()];
  }

  specializeParseFromAjaxResponse(_response: ResponseEnvelope, list: RecordData[]): RecordData[] {
    return list;
  }

  specializeParse(list: RecordData[]): RecordData[] {
    return list;
  }

  parse(receivedData: RecordData | RecordData[] = []): RecordData[] {
    let list = receivedData as RecordData[];
    if (isResponse(receivedData)) {
      const items =
        receivedData.result === "OK" &&
        (convertIndexedObjectToArray(getResponseValue(receivedData) ?? []) as RecordData[]);
      list = items ? this.specializeParseFromAjaxResponse(receivedData, items) : [];
    }
    const parsed = this.specializeParse(list);
    return Array.isArray(parsed) ? parsed : [];
  }

  toJSON(): Partial<Item["attributes"]>[] {
    return this.map((item) => item.toJSON());
  }

  /** Fetches the list's records; a refusal empties the list. The promise settles like that of `sendRecordRequest`. */
  fetch(KIV: Kiv, options: RequestOptions = {}): Promise<ResponseEnvelope> {
    return BaseCollection.staticFetch(KIV, options, this);
  }

  static staticFetch(KIV: Kiv, options: RequestOptions, list: FetchableRecord): Promise<ResponseEnvelope> {
    return fetchRecordOrList(Backbone.Collection.prototype.fetch, KIV, options, list);
  }

  orderBy(name: string, direction: "ASC" | "DESC" = "ASC"): this {
    const key: SortKeyGetter<Item> = this.orderStrategies[name] ?? ((item) => item.get(name));
    this.comparator = direction === "DESC" ? this.reverseSortBy(key) : (item: Item) => key(item);
    return this.sort();
  }

  /** Sorts the largest value first, and records without a value before all others. */
  reverseSortBy(key: SortKeyGetter<Item>): (a: Item, b: Item) => number {
    return (a, b) => {
      const [x, y] = [key(a), key(b)];
      if (isMissing(x) || isMissing(y)) return Number(isMissing(y)) - Number(isMissing(x));
      return compareValues(y, x);
    };
  }
}
