import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/kit-view.tsx";
import { loadWhenIdle } from "../../../kit/late-part.ts";
import { SearchObject } from "../../../records/search-object.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { leaveLatestRequest } from "../../../visit/deferred/latest-request.ts";
import {
  isRescheduling,
  loadAvailabilitiesSearch,
  recallMoved,
  type SearchCriteria,
} from "../../../visit/store/index.ts";
import { AvailabilitiesPage } from "./page.tsx";
import { searchNotedWeek } from "./shown-week.ts";

export interface SlotListOptions {
  querystringObj: SearchCriteria;
  isMultiple: boolean;
  /** The insurance is the patient's last one, which nobody has chosen for this visit. */
  isPayerFilledIn?: boolean;
}

/** Whether the page's state belongs to the search: a link in the same window may lead from one search to another. */
function isOpen(KIV: Kiv, query: SearchCriteria): boolean {
  const state = KIV.AvailabilitiesApp.store?.getState();
  if (!state) return false;
  const search = new SearchObject();
  search.load(query, KIV.querystring);
  // The page may set these two by itself.
  const own = ["init_start_date", ...(isRescheduling(state) ? ["start_date"] : [])];
  return Object.entries(search.getFiltersToSearch()).every(
    ([name, value]) => own.includes(name) || String(value) === String(state.querystring[name] ?? ""),
  );
}

/** The clinic, or another window, may have moved or cancelled what is to be moved here. */
const rereadMoved =
  (KIV: Kiv, { reservationid, userid }: SearchCriteria) =>
  async (): Promise<boolean> => {
    if (KIV.AvailabilitiesApp.store?.getState().rescheduling.loading) return false;
    return (await recallMoved(KIV, reservationid as Id, userid as Id | undefined)) !== "unknown";
  };

/** Shows the free slots; a list that was left for the booking summary comes back as it was. */
export function showSlotList(KIV: Kiv, { querystringObj, isMultiple, isPayerFilledIn }: SlotListOptions): void {
  const app = KIV.AvailabilitiesApp;
  if (!isOpen(KIV, querystringObj)) {
    if (app.store) app.searchObject = new SearchObject();
    leaveLatestRequest(KIV);
    loadAvailabilitiesSearch(KIV, querystringObj, isMultiple);
  }
  const { store } = app;
  // Before the page is drawn, so that the platform already searches in the meantime.
  const reading = store?.getState().slots.data.length === 0 && store.dispatch(searchNotedWeek(KIV, isPayerFilledIn));
  // While somebody reads the free times, the pages to which they lead arrive. An appointment that is moved needs none.
  const isMove = !empty(querystringObj.reservationid);
  if (!isMove) {
    void Promise.resolve(reading).then(() => {
      if (store?.getState().slots.data.length === 0)
        import("./missed.ts").then(({ leaveMissed }) => leaveMissed(KIV)).catch(KIV.log);
      loadWhenIdle(() => import("../../booking/index.ts"));
    });
  }
  const page = kitView(KIV, <AvailabilitiesPage />, store);
  KIV.mainRegion.show(page, isMove ? rereadMoved(KIV, querystringObj) : "by its parts");
}
