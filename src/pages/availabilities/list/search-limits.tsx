import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import { formatClockTime, formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { useKiv } from "../../../kit/index.ts";
import { getShownSearch, isDateBefore, isRescheduling, useAvailabilities } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { formatTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";

const MINUTES_PER_DAY = 1440;

/**
 * Shows the limits of the search that the rows do not show: the hours, the first day, and the address from which
 * distances are measured.
 */
export function SearchLimits() {
  const KIV = useKiv();
  const { minTime, maxTime, start_date } = useAvailabilities((state) => state.querystring);
  const isRescheduled = useAvailabilities(isRescheduling);
  const firstShownDay = useAvailabilities((state) => getShownSearch(state).startDatePages[1]);
  if (isRescheduled) return null;
  const formatMinutes = (minutes: number) => formatClockTime(KIV, formatTime(minutes));
  const [from, to] = [empty(minTime) ? 0 : Number(minTime), empty(maxTime) ? MINUTES_PER_DAY : Number(maxTime)];
  // Shows no hours if the search covers the whole day, or if a link contains invalid hours.
  const hasTimeLimit = from >= 0 && from <= to && (from > 0 || to < MINUTES_PER_DAY);
  const day = String(start_date);
  // Leaves out the first day of the search after the user has moved to an earlier week, because the list then contains
  // earlier days.
  const hasDayLimit =
    !empty(start_date) &&
    isDateBefore(KIV, formatTodayInstanceDate(KIV), day) &&
    !isDateBefore(KIV, firstShownDay || day, day);
  const address = KIV.AvailabilitiesApp.searchObject?.get("localization");
  const limits = [
    hasTimeLimit && t("Kiv Only Between", [formatMinutes(from), formatMinutes(to)]),
    hasDayLimit && t("Kiv Only From", [formatWeekdayDayMonth(KIV, day)]),
    !empty(address) && t("Kiv Measured From", [String(address)]),
  ].filter(Boolean);
  return limits.length > 0 && <div className="qv-search-titles__limits">{limits.join(" ")}</div>;
}
