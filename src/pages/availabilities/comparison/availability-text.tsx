import { UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { ComparedTimes } from "../../../visit/comparison.ts";

const inDays = (days: number) =>
  days < 2 ? t(days === 0 ? "today" : "tomorrow").toLowerCase() : `${days} ${t("days")}`;

const hookFor = (days: number) => ["today", "tomorrow"][days] ?? `${days}-days`;

/** "First free time tomorrow", or on a day when the search begins later. */
export function NextAvailability({ days, date, isFromToday }: { days: number; date: string; isFromToday: boolean }) {
  if (!isFromToday) {
    return (
      <span>
        {t("Next Availability From Date")}&nbsp;<strong>{date}</strong>
      </span>
    );
  }
  return (
    <span data-e2eid={`comparison-next-availability-${hookFor(days)}`}>
      {t(days < 2 ? "Next availability" : "Kiv Compare Insurance First Availability In")}&nbsp;
      <strong>{inDays(days)}</strong>
    </span>
  );
}

/** How long the patient waits with the other insurance and, below, with the searched one. */
function BothAvailabilities(times: ComparedTimes) {
  const { currentAvailabilityInDays: own, comparedAvailabilityInDays: other, isInitDayToday } = times;
  const first = isInitDayToday
    ? `${t(other < 2 ? "Next availability" : "Kiv Compare Insurance First Availability In")} ${inDays(other)}`
    : `${t("Next Availability From Date")} ${times.comparedFirstStartDate ?? ""}`;
  const instead = isInitDayToday
    ? `${t("Kiv Compare Insurance First Availability Instead")} ${inDays(own)}`
    : `${t("Kiv Compare Insurance First Availability Instead Date")} ${times.currentFirstStartDate ?? ""}`;
  const isSooner = other < own;
  return (
    <>
      <UiText
        weight={isSooner ? "bold" : "regular"}
        color={isSooner ? "text" : "text_light"}
        e2eid={isInitDayToday ? `comparison-next-availability-${hookFor(other)}` : undefined}
      >
        {first}
      </UiText>
      {times.currentFirstStartDate && <UiText color="text_light">{instead}</UiText>}
    </>
  );
}

/** Clinics word the comparison with both insurances, or with one at a time. */
export function ComparisonAvailabilityText(times: ComparedTimes) {
  const KIV = useKiv();
  const mode = wholeNumber(KIV.config.getInstanceConfig("kivInsuranceComparisonMode"));
  if (mode === 0) return <BothAvailabilities {...times} />;
  if (mode !== 1) return null;
  return (
    <NextAvailability
      days={times.comparedAvailabilityInDays}
      date={times.comparedFirstStartDate ?? ""}
      isFromToday={times.isInitDayToday}
    />
  );
}
