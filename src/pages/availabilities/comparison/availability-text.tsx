import { UiText, useKiv } from "../../../kit/index.ts";
import type { FirstSlotComparison } from "../../../scheduling/insurance-comparison.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";

const formatDays = (days: number) =>
  days < 2 ? t(days === 0 ? "today" : "tomorrow").toLowerCase() : `${days} ${t("days")}`;

const getTestIdSuffix = (days: number) => ["today", "tomorrow"][days] ?? `${days}-days`;

/** Shows when the first slot is free: "tomorrow" or "5 days", or a date if the search starts on a later day. */
export function NextAvailability({ days, date, isFromToday }: { days: number; date: string; isFromToday: boolean }) {
  if (!isFromToday) {
    return (
      <span>
        {t("Next Availability From Date")}&nbsp;<strong>{date}</strong>
      </span>
    );
  }
  return (
    <span data-e2eid={`comparison-next-availability-${getTestIdSuffix(days)}`}>
      {t(days < 2 ? "Next availability" : "Kiv Compare Insurance First Availability In")}&nbsp;
      <strong>{formatDays(days)}</strong>
    </span>
  );
}

/** Shows when the first slot is free with the other insurance and, below it, with the searched one. */
function WaitingTimeComparison(comparedDates: FirstSlotComparison) {
  const {
    currentAvailabilityInDays: currentDays,
    comparedAvailabilityInDays: comparedDays,
    isInitDayToday,
  } = comparedDates;
  const comparedText = isInitDayToday
    ? `${t(comparedDays < 2 ? "Next availability" : "Kiv Compare Insurance First Availability In")} ${formatDays(comparedDays)}`
    : `${t("Next Availability From Date")} ${comparedDates.comparedFirstStartDate ?? ""}`;
  const currentText = isInitDayToday
    ? `${t("Kiv Compare Insurance First Availability Instead")} ${formatDays(currentDays)}`
    : `${t("Kiv Compare Insurance First Availability Instead Date")} ${comparedDates.currentFirstStartDate ?? ""}`;
  const isSooner = comparedDays < currentDays;
  return (
    <>
      <UiText
        weight={isSooner ? "bold" : "regular"}
        color={isSooner ? "text" : "text_light"}
        e2eid={isInitDayToday ? `comparison-next-availability-${getTestIdSuffix(comparedDays)}` : undefined}
      >
        {comparedText}
      </UiText>
      {comparedDates.currentFirstStartDate && <UiText color="text_light">{currentText}</UiText>}
    </>
  );
}

/**
 * Shows when the first slot is free with both insurances, only with the other one, or not at all, depending on the
 * clinic's setting.
 */
export function ComparisonAvailabilityText(comparedDates: FirstSlotComparison) {
  const KIV = useKiv();
  const comparisonMode = toInteger(KIV.config.getInstanceConfig("kivInsuranceComparisonMode"));
  if (comparisonMode === 0) return <WaitingTimeComparison {...comparedDates} />;
  if (comparisonMode !== 1) return null;
  return (
    <NextAvailability
      days={comparedDates.comparedAvailabilityInDays}
      date={comparedDates.comparedFirstStartDate ?? ""}
      isFromToday={comparedDates.isInitDayToday}
    />
  );
}
