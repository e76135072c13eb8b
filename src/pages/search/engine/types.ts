import type { BaseModel } from "../../../core/requests/base-records.ts";
import type { SearchFields } from "../../../records/search-object.ts";
import type { Region } from "../../../screen/index.ts";
import type { Question } from "../questions.ts";

export type SearchField = keyof SearchFields;
export type Status = "INIT" | "FILL" | "EMPTY";

export interface WidgetOptions {
  question: Question;
  region: Region;
  is_off?: boolean;
  /** The patient may go over to the widget that shares the region. */
  switch_enabled?: boolean;
}

/** Any entry of a catalogue list. */
// biome-ignore lint/suspicious/noExplicitAny: each list has records of its own fields
export type Item = BaseModel<any>;
