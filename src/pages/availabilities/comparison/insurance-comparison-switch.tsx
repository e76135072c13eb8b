/*
 * Chooses what stands above the slot list when another insurance is compared: a way back, a card
 * in place of the list, a request offer, a comparison banner or a placeholder.
 * InsuranceComparisonSwitch derives this from store flags, and the buttons run store actions that
 * change the view. That changes the flags, so the next render picks another branch. The order of
 * the branches matters, because several flags can be true at once.
 */
import { getDayParts } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { findEarliestSlotOfOtherInsurance } from "../../../scheduling/insurance-comparison.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import {
  backToDefaultView,
  COMPARED_VIEW,
  handleBackButton,
  setComparedView,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { EmptyStateCard, PageBackButton } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import { ComparisonBannerPlaceholder, useHasComparisonBannerPlaceholder } from "./comparison-banner-placeholder.tsx";
import { DeferredComparisonBanner, InsuranceComparisonBanner } from "./comparison-banners.tsx";
import "./comparison.css";

/**
 * Shows the offer of another insurance above the list. While the list shows the slots of this insurance, shows the way
 * back to the searched slots instead.
 */
export function InsuranceComparisonSwitch() {
  const isOffered = useAvailabilities((state) => state.comparisonBanner);
  const hasOnlyComparedSlots = useAvailabilities((state) => state.comparedAvailabilities.emptyAvailabilities);
  const isShown = useAvailabilities((state) => state.currentAvailabilitiesView === COMPARED_VIEW);
  const canOnlyBeRequested = useAvailabilities((state) => state.deferredComparisonData !== null);
  // Called before the first return, as React needs the same hooks in each render. It stays true
  // once a comparison search was seen, so the reserved space remains after the search ends.
  const hasPlaceholder = useHasComparisonBannerPlaceholder();
  if (!isOffered && !hasPlaceholder) return null;
  // Checked before the next case: if only the other insurance has slots, that flag can still be
  // set while they are shown, and the patient would get the card again instead of the way back.
  if (isOffered && isShown) return <BackToSearchedInsuranceNotice />;
  if (isOffered && hasOnlyComparedSlots) return <ComparedInsteadCard />;
  if (isOffered && canOnlyBeRequested) return <DeferredComparisonBanner />;
  // Placeholder and banner share this wrapper, so the banner takes over the reserved space.
  // Without a placeholder the wrapper has no class and reserves nothing.
  return (
    <div className={hasPlaceholder ? "qv-comparison-place" : undefined}>
      {isOffered ? <InsuranceComparisonBanner /> : <ComparisonBannerPlaceholder />}
    </div>
  );
}

/** Says that the list shows the slots of the other insurance, and leads back to those of the searched insurance. */
function BackToSearchedInsuranceNotice() {
  const name = useAvailabilities((state) => findEarliestSlotOfOtherInsurance(state)?.insurance_title);
  const goBack = useStoreAction(backToDefaultView);
  return (
    <div className="qv-comparison qv-comparison--back" role="status">
      <span>
        {t("Kiv Compare Insurance Shown")} <strong>{name}</strong>
      </span>
      <button type="button" className="qv-comparison__action" onClick={() => goBack()}>
        <UiIcon name="ArrowLeftLight" size="medium" />
        {t("Kiv Compare Insurance Back")}
      </button>
    </div>
  );
}

/** Fills the slot's service, insurance and date into the clinic's text. Returns HTML. */
function formatComparedSlotHtml(KIV: Kiv, slot: Availability | undefined): string {
  const { dayNum, year } = slot ? getDayParts(KIV, slot.start_date) : { dayNum: "", year: "" };
  // Drops missing parts, so no double spaces remain: "Mon", "5", "May" and "2025" give "Mon 5 May
  // 2025", and no slot gives an empty text.
  const date = [slot?.start_date_day_week, dayNum, slot?.start_date_month, year].filter(Boolean).join(" ");
  // The position is the placeholder's number: the service type fills [KEZ0] and the date fills
  // [KEZ3]. Reordering this list would put values in the wrong places.
  const values = [slot?.typologyTitle, slot?.activityTitle, slot?.insurance_title, date];
  // The replacement is a function, so "$" patterns in a title are not interpreted: "$$" would
  // otherwise become "$". Values are escaped because the result is HTML, and a missing value
  // removes its placeholder.
  return values.reduce<string>(
    (text, value, index) => text.replace(`[KEZ${index}]`, () => (value ? `<b>${escapeHtml(value)}</b>` : "")),
    t("Kiv No Availabilities Text Insurance Comparison Current"),
  );
}

/** Replaces the slot list if only the other insurance has free slots. */
function ComparedInsteadCard() {
  const KIV = useKiv();
  // Can be undefined; formatComparedSlotHtml then fills the text with empty values.
  const slot = useAvailabilities(findEarliestSlotOfOtherInsurance);
  const showComparedSlots = useStoreAction(setComparedView);
  const goBack = useStoreAction(handleBackButton);
  return (
    <>
      <PageBackButton onClick={() => goBack()}>{t("KIV Change Search")}</PageBackButton>
      <EmptyStateCard
        icon="CalendarXmarkLight"
        title={t("Kiv No Availabilities Subtitle Insurance Comparison Current")}
        text={formatComparedSlotHtml(KIV, slot)}
        isPage
      >
        <button type="button" className="qv-button qv-button--primary" onClick={() => showComparedSlots()}>
          {t("Kiv Compare Insurance Goto Compared Availabilities")}
        </button>
      </EmptyStateCard>
    </>
  );
}
