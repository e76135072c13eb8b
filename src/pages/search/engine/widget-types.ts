import type { BaseModel } from "../../../core/requests/base-records.ts";
import type { Region } from "../../../framework/index.ts";
import type { SearchFields } from "../../../records/search-object.ts";
import type { WidgetRules } from "../widget-rules.ts";

export type SearchField = keyof SearchFields;
export type WidgetStatus = "INIT" | "FILL" | "EMPTY";

export interface WidgetOptions {
  rules: WidgetRules;
  region: Region;
  is_off?: boolean;
  /** True if the user can switch between the list of locations and the search near an address. */
  switch_enabled?: boolean;
}

/** An item of any catalogue list. */
// biome-ignore lint/suspicious/noExplicitAny: the fields depend on the list
export type Item = BaseModel<any>;
