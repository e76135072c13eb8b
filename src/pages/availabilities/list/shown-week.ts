import { useEffect } from "react";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import {
  type AvailabilitiesState,
  fetchAvailabilities,
  isDateBefore,
  type StoreThunk,
  searchActions,
  setAllListPartViews,
  useAvailabilities,
} from "../../../scheduling/store/index.ts";

interface ShownWeek extends Pick<AvailabilitiesState["availabilities"], "pageCounter" | "startDatePages"> {
  partViews: AvailabilitiesState["partViews"];
}

/**
 * Saves the shown week and its expanded parts in the history entry. Going back restores them, even after a sign-in, but
 * a new search does not.
 */
export function useSaveShownWeek(): void {
  const { pageCounter, startDatePages } = useAvailabilities((state) => state.availabilities);
  const partViews = useAvailabilities((state) => state.partViews);
  useEffect(() => {
    const shownWeek: ShownWeek = { pageCounter, startDatePages, partViews };
    window.history.replaceState({ ...window.history.state, shownWeek }, "");
  }, [pageCounter, startDatePages, partViews]);
}

/**
 * Starts the search for the list. A new list, for example after a reload, begins with the week that was saved in this
 * history entry, if there is one.
 */
export const searchSavedOrFirstWeek =
  (KIV: Kiv, isInsurancePrefilled?: boolean): StoreThunk<Promise<void>> =>
  (dispatch, getState) => {
    const { availabilities, querystring } = getState();
    const savedWeek: ShownWeek | undefined = window.history.state?.shownWeek;
    if (!savedWeek || availabilities.searchedAt) return dispatch(fetchAvailabilities(KIV, isInsurancePrefilled));
    const { pageCounter, startDatePages, partViews } = savedWeek;
    // Compares the days, not only the page numbers. When an appointment is rescheduled, the list starts at the
    // appointment's day, and the saved week may be before that day.
    const firstDay = String(availabilities.startDatePages[1] || querystring.start_date || formatTodayInstanceDate(KIV));
    const isLaterWeek = pageCounter > 1 && isDateBefore(KIV, firstDay, startDatePages[pageCounter] ?? firstDay);
    // Keeps the saved week, but lets the first week start at the first day of the search again, because another patient
    // or insurance may have earlier slots.
    const navigation = isLaterWeek
      ? { pageCounter, startDatePages: { ...startDatePages, 1: firstDay } }
      : { pageCounter: 1 };
    dispatch(searchActions.main.change(navigation));
    const searching = dispatch(fetchAvailabilities(KIV, isInsurancePrefilled));
    dispatch(setAllListPartViews(partViews));
    return searching;
  };
