import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import { formatClockTime, formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { formatTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { currentSearch, isBefore, isRescheduling, useAvailabilities } from "../../../visit/store/index.ts";

/** Minutes. */
const DAY = 1440;

/** What no row of the list tells: a time of day or a first day that keeps others out of it, and whence it measures. */
export function SearchLimits() {
  const KIV = useKiv();
  const { minTime, maxTime, start_date } = useAvailabilities((state) => state.querystring);
  const isMoving = useAvailabilities(isRescheduling);
  const first = useAvailabilities((state) => currentSearch(state).startDatePages[1]);
  if (isMoving) return null;
  const clock = (minutes: number) => formatClockTime(KIV, formatTime(minutes));
  const [from, to] = [empty(minTime) ? 0 : Number(minTime), empty(maxTime) ? DAY : Number(maxTime)];
  // The whole day is no limit, and a link may say something else than minutes.
  const isTimed = from >= 0 && from <= to && (from > 0 || to < DAY);
  const day = String(start_date);
  // Whoever has gone to an earlier day since is shown the times from there on.
  const isLater =
    !empty(start_date) && isBefore(KIV, formatTodayInstanceDate(KIV), day) && !isBefore(KIV, first || day, day);
  const address = KIV.AvailabilitiesApp.searchObject?.get("localization");
  const limits = [
    isTimed && t("Kiv Only Between", [clock(from), clock(to)]),
    isLater && t("Kiv Only From", [formatWeekdayDayMonth(KIV, day)]),
    !empty(address) && t("Kiv Measured From", [String(address)]),
  ].filter(Boolean);
  return limits.length > 0 && <div className="qv-search-titles__limits">{limits.join(" ")}</div>;
}
