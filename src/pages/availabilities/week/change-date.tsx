/*
 * Builds the controls that jump the availabilities list to another date: a button in the calendar
 * header and a full-width bar for mobile. Both take a click handler from `useOpenDatepicker`, and
 * the chosen day goes to the store through `goToDateResults`. The header also reads the shown days
 * from the store to label its button, and sits between the two week arrows. An element with
 * `data-qv-calendar` has to be on the page; the mobile bar brings its own, the header does not.
 */
import { getInstanceToday } from "../../../core/formats/date-helpers.ts";
import {
  formatDayRange,
  getMonthsArray,
  getWeekDaysAbbreviatedArray,
  humanDateToDateObj,
} from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { Datepicker } from "../../../kit/calendar/datepicker.ts";
import { UiChip, UiIcon, useKiv } from "../../../kit/index.ts";
import {
  type AvailabilitiesState,
  formatShownDays,
  getShownSearch,
  getStaffListDays,
  goToDateResults,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { NextWeekArrow, PreviousWeekArrow } from "./week-navigation.tsx";

/** Marks the place where the month calendar opens. */
export const CalendarAnchor = () => <div className="qv-calendar-anchor" data-qv-calendar />;

/** Returns a function that opens the month calendar above or below the page's `CalendarAnchor`. */
function useOpenDatepicker(direction: "top" | "bottom"): () => void {
  const KIV = useKiv();
  const goToDate = useStoreAction(goToDateResults);
  return () => {
    const today = getInstanceToday(KIV);
    // Created on each click, so `today` is current even if the page has been open since yesterday.
    // The same value is the date shown first and the earliest date.
    const calendar = Datepicker({
      months: getMonthsArray(KIV),
      weekDays: getWeekDaysAbbreviatedArray(KIV),
      fixed: true,
      direction,
      dateToShow: today,
      minDate: today,
      avoidBackOverMinDate: true,
      onDaySelect(day) {
        calendar?.close();
        void goToDate(day);
      },
    });
    calendar?.toggle();
  };
}

function ChangeDateButton({ label = t("Reschedule Change Date") }: { label?: string }) {
  const isShown = useAvailabilities((state) => state.changeDate);
  const chooseDate = useOpenDatepicker("bottom");
  // Stands below the hooks because React needs the same hooks to run in each render, whether the
  // button is shown or not.
  if (!isShown) return null;
  return (
    <button type="button" className="qv-button qv-change-date" onClick={chooseDate}>
      <UiIcon name="CalendarDaysLight" size="medium" />
      <span>{label}</span>
    </button>
  );
}

export function MobileChangeDateBar() {
  const chooseDate = useOpenDatepicker("top");
  return (
    <div className="qv-change-date-bar">
      <CalendarAnchor />
      <button type="button" className="qv-button qv-button--wide" onClick={chooseDate}>
        {t("Reschedule Change Date")}
      </button>
    </div>
  );
}

/**
 * Staff see the first and last day of their list, other users the days of the shown search. An
 * empty staff list gives an empty label. A list of one day passes that day as both ends of the
 * range.
 */
function formatCalendarHeaderDays(KIV: Kiv, state: AvailabilitiesState): string {
  if (!KIV.isAdminLoggedIn()) return formatShownDays(KIV, getShownSearch(state));
  const days = getStaffListDays(state);
  const [first, last] = [days[0]?.start_date, days.at(-1)?.start_date];
  return first && last ? formatDayRange(KIV, humanDateToDateObj(KIV, first), humanDateToDateObj(KIV, last)) : "";
}

function SlotTypeLegend() {
  const KIV = useKiv();
  // Needs both the user's permission and the instance setting; either one alone keeps the legend
  // hidden.
  const isShown =
    !empty(KIV.getLoggedUserDataField("is_allowed_to_see_reserved_slots")) && KIV.config.isSettingOn("reserved_enable");
  if (!isShown) return null;
  return (
    <div className="qv-slot-legend">
      {t("Slot Types")}
      <UiChip color="alice_blue" data={{ label: t("Slot Type Standard"), color: "link" }} />
      <UiChip color="warning_light" data={{ label: t("Slot Type Reserved"), color: "warning" }} />
    </div>
  );
}

export function OperatorCalendarHeader() {
  const KIV = useKiv();
  const label = useAvailabilities((state) => formatCalendarHeaderDays(KIV, state));
  return (
    <div className="qv-calendar-header">
      <SlotTypeLegend />
      <div className="qv-calendar-header__dates">
        <PreviousWeekArrow />
        <ChangeDateButton label={label} />
        <NextWeekArrow />
      </div>
    </div>
  );
}
