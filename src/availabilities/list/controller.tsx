import type { Kiv } from "../../core/kiv.ts";
import { kitView } from "../../kit/kit-view.tsx";
import { fetchAvailabilities, loadAvailabilitiesSearch, type SearchCriteria } from "../store/index.ts";
import { AvailabilitiesPage } from "./page.tsx";

export interface SlotListOptions {
  querystringObj: SearchCriteria;
  isMultiple: boolean;
}

/** Shows the free slots; a list that was left for the booking summary comes back as it was. */
export function showSlotList(KIV: Kiv, { querystringObj, isMultiple }: SlotListOptions): void {
  const app = KIV.AvailabilitiesApp;
  if (!app.store) loadAvailabilitiesSearch(KIV, querystringObj, isMultiple);
  const { store } = app;
  // Before the page is drawn, so that the platform already searches in the meantime.
  if (store?.getState().slots.data.length === 0) void store.dispatch(fetchAvailabilities(KIV));
  KIV.mainRegion.show(kitView(KIV, <AvailabilitiesPage />, store));
}
