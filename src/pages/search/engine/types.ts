import type { BaseModel } from "../../../core/requests/base-records.ts";
import type { SearchFields } from "../../../records/search-object.ts";
import type { Region } from "../../../screen/index.ts";

export type SearchField = keyof SearchFields;
export type Status = "INIT" | "FILL" | "EMPTY";

export interface StepOptions {
  /** The widget starts afresh: what was chosen in it is not chosen again. */
  emptyBeforeFill?: true;
  /** A refill also applies while the widget is empty. */
  fillIsEmpty?: true;
  switchOff?: true;
}

export interface FillResult {
  /** The widgets that depend on this one do not fill. */
  stop: boolean;
  /** The fill has changed the search, so that the widgets start over. */
  search_again: boolean;
}

export interface WidgetOptions {
  name: string;
  type: string;
  region: Region;
  is_compulsory?: boolean;
  is_off?: boolean;
  /** The patient may go over to the widget that shares the region. */
  switch_enabled?: boolean;
}

/** Any entry of a catalogue list. */
// biome-ignore lint/suspicious/noExplicitAny: each list has records of its own fields
export type Item = BaseModel<any>;
