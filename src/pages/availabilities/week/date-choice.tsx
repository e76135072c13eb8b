/*
 * Lets users open a month calendar and move the availabilities list to the day they pick. The
 * calendar header and the mobile bar share `useDateChoice`, which closes the calendar and then
 * dispatches `goToDateResults`. For the header, `shownDates` takes the dates from the store and
 * `rangeLabel` turns the outer two into the button's text. The page must contain a
 * `CalendarAnchor`; the mobile bar includes one, while the header relies on its surroundings.
 */
import { getDayParts, toInstanceClock } from "../../../core/formats/date-helpers.ts";
import { getMonthsArray, getWeekDaysAbbreviatedArray } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { Datepicker } from "../../../kit/calendar/datepicker.ts";
import { UiChip, UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { wholeNumber } from "../../../records/reservation-fields.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { weekDayKeys } from "../../../visit/grouping/rows.ts";
import {
  type AvailabilitiesState,
  goToDateResults,
  operatorDays,
  useAvailabilities,
  useStoreAction,
  weekRows,
} from "../../../visit/store/index.ts";
import { NextWeekArrow, PreviousWeekArrow } from "./week-navigation.tsx";

/** Where the month calendar opens. */
export const CalendarAnchor = () => <div className="qv-calendar-anchor" data-qv-calendar />;

/** Opens the month calendar in the page's `CalendarAnchor`, above or below it. */
function useDateChoice(direction: "top" | "bottom"): () => void {
  const KIV = useKiv();
  const goToDate = useStoreAction(goToDateResults);
  return () => {
    // Read at the click and converted to the instance's clock, so that the first selectable day
    // follows the instance and not the user's device.
    const now = toInstanceClock(KIV, new Date());
    const calendar = Datepicker({
      months: getMonthsArray(KIV),
      weekDays: getWeekDaysAbbreviatedArray(KIV),
      fixed: true,
      direction,
      dateToShow: now,
      minDate: now,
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
  const chooseDate = useDateChoice("bottom");
  if (!isShown) return null;
  return (
    <button type="button" className="qv-button qv-change-date" onClick={chooseDate}>
      <UiIcon name="CalendarDaysLight" size="medium" />
      {label}
    </button>
  );
}

export function MobileChangeDateBar() {
  const chooseDate = useDateChoice("top");
  return (
    <div className="qv-change-date-bar">
      <CalendarAnchor />
      <button type="button" className="qv-button qv-button--wide" onClick={chooseDate}>
        {t("Reschedule Change Date")}
      </button>
    </div>
  );
}

/** Days that the shown list begins and ends with. */
function shownDates(KIV: Kiv, state: AvailabilitiesState): (string | undefined)[] {
  // Staff dates keep their positions, even if undefined. For other users, the first row stands for
  // the whole list, and days without a date are dropped, so the label runs between the outermost
  // days that have one. Without rows the result is empty.
  if (KIV.isAdminLoggedIn()) return operatorDays(state).map((day) => day.start_date);
  const days = weekRows(state)[0]?.days;
  return days ? weekDayKeys.map((key) => days[key].start_date).filter(Boolean) : [];
}

/**
 * Uses only the first and last entry and returns an empty text if either is missing. The first
 * month is left out when both abbreviations match: 3 March to 9 March 2025 gives "Mon 3 - Sun 9
 * Mar 2025" with English names. The year is taken from the last day.
 */
function rangeLabel(KIV: Kiv, dates: readonly (string | undefined)[]): string {
  const [first, last] = [dates[0], dates.at(-1)];
  if (!first || !last) return "";
  const [from, to] = [getDayParts(KIV, first), getDayParts(KIV, last)];
  const month = from.monthAbbr === to.monthAbbr ? "" : from.monthAbbr;
  return `${from.dayAbbr} ${from.dayNum} ${month}- ${to.dayAbbr} ${to.dayNum} ${to.monthAbbr} ${to.year}`;
}

function SlotTypeLegend() {
  const KIV = useKiv();
  // The setting must come out as exactly 1 after conversion to a number; any other value hides the
  // legend, as does a missing permission.
  const isShown =
    !empty(KIV.getLoggedUserDataField("is_allowed_to_see_reserved_slots")) &&
    wholeNumber(KIV.config.getInstanceConfig("reserved_enable")) === 1;
  if (!isShown) return null;
  return (
    <div className="qv-slot-legend">
      {t("Slot Types")}
      <UiChip color="alice_blue" data={{ label: "Standards", color: "link" }} />
      <UiChip color="warning_light" data={{ label: "Reserved", color: "warning" }} />
    </div>
  );
}

export function OperatorCalendarHeader() {
  const KIV = useKiv();
  const label = useAvailabilities((state) => rangeLabel(KIV, shownDates(KIV, state)));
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
