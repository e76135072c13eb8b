import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/create-kit-view.tsx";
import { loadWhenIdle } from "../../../kit/lazy-component.ts";
import { SearchObject } from "../../../records/search-object.ts";
import { clearLatestRequestAlert } from "../../../scheduling/deferred/latest-request-alert.ts";
import {
  isRescheduling,
  loadAvailabilitiesSearch,
  refreshOrAbortReschedulingLazily,
  type SearchCriteria,
} from "../../../scheduling/store/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { AvailabilitiesPage } from "./availabilities-page.tsx";
import { searchSavedOrFirstWeek } from "./shown-week.ts";

export interface SlotListOptions {
  querystringObj: SearchCriteria;
  isMultiple: boolean;
  /** True if the app has filled in the patient's last insurance. */
  isInsurancePrefilled?: boolean;
}

/** True if the page's state belongs to this search. A link may open another search in the same window. */
function isSameSearch(KIV: Kiv, query: SearchCriteria): boolean {
  const state = KIV.AvailabilitiesApp.store?.getState();
  if (!state) return false;
  const search = new SearchObject();
  search.load(query, KIV.querystring);
  // Ignores fields that the page itself may have changed.
  const ignoredFields = ["init_start_date", ...(isRescheduling(state) ? ["start_date"] : [])];
  return Object.entries(search.getFiltersToSearch()).every(
    ([name, value]) => ignoredFields.includes(name) || String(value) === String(state.querystring[name] ?? ""),
  );
}

/**
 * Creates the function that refreshes the appointment to be rescheduled, because the clinic or another window may have
 * changed it. The function returns false if the refresh has failed, or while the appointment is being moved.
 */
const createOriginalAppointmentRefresh =
  (KIV: Kiv, { reservationid, userid }: SearchCriteria) =>
  async (): Promise<boolean> => {
    if (KIV.AvailabilitiesApp.store?.getState().rescheduling.loading) return false;
    return (await refreshOrAbortReschedulingLazily(KIV, reservationid as Id, userid as Id | undefined)) !== "unknown";
  };

/** Shows the free slots. Returning from the booking summary restores the list as it was. */
export function showSlotList(KIV: Kiv, { querystringObj, isMultiple, isInsurancePrefilled }: SlotListOptions): void {
  const app = KIV.AvailabilitiesApp;
  if (!isSameSearch(KIV, querystringObj)) {
    if (app.store) app.searchObject = new SearchObject();
    clearLatestRequestAlert(KIV);
    loadAvailabilitiesSearch(KIV, querystringObj, isMultiple);
  }
  const { store } = app;
  // Starts the search before rendering the page, so that the platform responds sooner.
  const searching =
    store?.getState().slots.data.length === 0 && store.dispatch(searchSavedOrFirstWeek(KIV, isInsurancePrefilled));
  // Loads the code of the booking pages while the patient reads the list. If the list is empty, also checks whether the
  // searched service, doctor and location still exist. Rescheduling needs neither.
  const isRescheduled = !empty(querystringObj.reservationid);
  if (!isRescheduled) {
    void Promise.resolve(searching).then(() => {
      if (store?.getState().slots.data.length === 0)
        import("./remove-unavailable-criteria.ts")
          .then(({ removeUnavailableCriteria }) => removeUnavailableCriteria(KIV))
          .catch(KIV.log);
      loadWhenIdle(() => import("../../booking/index.ts"));
    });
  }
  const page = createKitView(KIV, <AvailabilitiesPage />, store);
  KIV.mainRegion.show(page, isRescheduled ? createOriginalAppointmentRefresh(KIV, querystringObj) : "by its parts");
}
