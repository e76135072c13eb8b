import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import { formatClockTime, formatWeekdayDayMonth } from "../../../core/formats/human-dates.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { formatTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { isBefore, isRescheduling, useAvailabilities } from "../../../visit/store/index.ts";

/** What no row of the list tells: a time of day, or a first day, that keeps other free times out of it. */
export function SearchLimits() {
  const KIV = useKiv();
  const { minTime, maxTime, start_date } = useAvailabilities((state) => state.querystring);
  const isMoving = useAvailabilities(isRescheduling);
  if (isMoving) return null;
  const clock = (minutes: unknown) => formatClockTime(KIV, formatTime(Number(minutes)));
  const isTimed = !empty(minTime) || !empty(maxTime);
  const isLater = !empty(start_date) && isBefore(KIV, formatTodayInstanceDate(KIV), String(start_date));
  const limits = [
    isTimed && t("Kiv Only Between", [clock(minTime || 0), clock(maxTime || 1440)]),
    isLater && t("Kiv Only From", [formatWeekdayDayMonth(KIV, String(start_date))]),
  ].filter(Boolean);
  return limits.length > 0 && <div className="qv-search-titles__limits">{limits.join(" ")}</div>;
}
