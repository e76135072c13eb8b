import { useEffect } from "react";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import {
  type AvailabilitiesState,
  fetchAvailabilities,
  isBefore,
  type StoreAction,
  searches,
  setOpened,
  useAvailabilities,
} from "../../../visit/store/index.ts";

interface ShownWeek extends Pick<AvailabilitiesState["availabilities"], "pageCounter" | "startDatePages"> {
  opened: AvailabilitiesState["opened"];
}

/**
 * Notes which week is read, and what is opened in it, in this step of the browser's history: every way back finds it there,
 * also after a sign-in, and a new search does not.
 */
export function useNotedWeek(): void {
  const { pageCounter, startDatePages } = useAvailabilities((state) => state.availabilities);
  const opened = useAvailabilities((state) => state.opened);
  useEffect(() => {
    const shownWeek: ShownWeek = { pageCounter, startDatePages, opened };
    window.history.replaceState({ ...window.history.state, shownWeek }, "");
  }, [pageCounter, startDatePages, opened]);
}

/** Searches the week that was read here, or the first one with free times, for whoever is here now. */
export const searchNotedWeek =
  (KIV: Kiv, isPayerFilledIn?: boolean): StoreAction<Promise<void>> =>
  (dispatch, getState) => {
    const { availabilities, querystring } = getState();
    const noted: ShownWeek | undefined = window.history.state?.shownWeek;
    if (!noted || availabilities.searchedAt) return dispatch(fetchAvailabilities(KIV, isPayerFilledIn));
    const { pageCounter, startDatePages, opened } = noted;
    // Whoever moves an appointment begins at its day, and may have gone back from there.
    const first = String(availabilities.startDatePages[1] || querystring.start_date || formatTodayInstanceDate(KIV));
    const isLater = pageCounter > 1 && isBefore(KIV, first, startDatePages[pageCounter] ?? first);
    // Another person, or insurance, may have earlier times than the first ones were.
    const pages = isLater ? { pageCounter, startDatePages: { ...startDatePages, 1: first } } : { pageCounter: 1 };
    dispatch(searches.main.change(pages));
    const searching = dispatch(fetchAvailabilities(KIV, isPayerFilledIn));
    dispatch(setOpened(opened));
    return searching;
  };
