/*
 * Builds the two cards that offer another insurance above the slot list. InsuranceComparisonBanner
 * compares both insurances from the current store state and leads to the other slots, while
 * DeferredComparisonBanner names an insurance for which a request is sent instead. Both fill a
 * ComparisonCard and pass a store action to its button. They do not test whether an offer exists:
 * InsuranceComparisonSwitch decides that and renders at most one of them.
 */
import { formatPrice } from "../../../core/formats/money.ts";
import { useKiv } from "../../../kit/index.ts";
import { compareInsurances, getSuggestedInsurance } from "../../../scheduling/insurance-comparison.ts";
import { getSlots } from "../../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  deferredComparisonButtonClicked,
  setComparedView,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { FadeTransition } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { ComparisonAvailabilityText } from "./availability-text.tsx";
import { ComparisonCard, ComparisonRow } from "./comparison-card.tsx";

/** Offers the slots of another insurance, and compares the waiting time, the choice of doctor and the price. */
export function InsuranceComparisonBanner() {
  const KIV = useKiv();
  // compareInsurances works on the complete state, so this selector cannot be narrowed to a few
  // fields without changing that call.
  const state = useAvailabilities((all) => all);
  // Wrapped in an arrow function at the button, which keeps the click event out of the action's
  // arguments.
  const showComparedSlots = useStoreAction(setComparedView);
  const comparison = compareInsurances(KIV, state);
  const { comparedInsuranceName: name, lowestPriceCompared, hiddenPriceCompared } = comparison;
  // Strictly fewer days: 0 against 1 is sooner, while 4 against 4 leaves the row neutral.
  const isSooner = comparison.comparedAvailabilityInDays < comparison.currentAvailabilityInDays;
  // The price row is highlighted only if the amount is visible too; otherwise the patient would
  // see a claim without a number.
  const isCheaper = comparison.comparedPriceConvinient && !hiddenPriceCompared;
  // A hidden price is replaced by a text with the insurance's name. A lowest price of -1 means
  // that the row is not rendered at all, so the text built for it here is not used.
  const price = hiddenPriceCompared
    ? `${t("Kiv Compare Insurance Price List")} ${name}`
    : `${t("Plan Starts At")} ${formatPrice(KIV, lowestPriceCompared)}`;
  return (
    <FadeTransition in>
      <ComparisonCard
        heading={
          <>
            {t("Kiv Compare Insurance With Insurance")}{" "}
            <strong data-e2eid="comparison-banner-insurance-name">{name}</strong>:
          </>
        }
        actionText={t("Kiv Compare Insurance Goto Suggested")}
        actionTestId="comparison-banner-goto-ava"
        onAction={() => showComparedSlots()}
        e2eid="availabilities-insurance-comparison-banner"
      >
        <ComparisonRow icon="CalendarLight" isBetter={isSooner}>
          <ComparisonAvailabilityText {...comparison} />
        </ComparisonRow>
        <ComparisonRow icon="UserDoctorLight" isBetter={comparison.resourceSelectable}>
          {t(comparison.resourceSelectable ? "Kiv Compare Insurance Doctor Yes" : "Kiv Compare Insurance Doctor No")}
        </ComparisonRow>
        {lowestPriceCompared !== -1 && (
          <ComparisonRow
            icon="MoneyBillLight"
            isBetter={isCheaper}
            e2eid="availabilities-insurance-comparison-banner-price"
          >
            {`${t("Kiv Compare Insurance Price")}: ${price}`}
          </ComparisonRow>
        )}
      </ComparisonCard>
    </FadeTransition>
  );
}

/**
 * True if the patient cannot choose the doctor with the other insurance, and the searched insurance allows that choice
 * or has no slots.
 */
function isDoctorChoiceLost({ availabilities: { rawResponse } }: AvailabilitiesState): boolean {
  // A missing or empty flag counts as "the doctor can be chosen", so the row about the assigned
  // doctor then stays away.
  const isHiddenForOther = !empty(getSuggestedInsurance(rawResponse).insurance_comparison_isHiddenResource);
  // Only the first slot of the flattened responses is checked, on the assumption that it speaks
  // for the rest. Without slots, first is undefined.
  const [first] = rawResponse.flatMap(getSlots);
  // The test for a missing slot must come first, because the flag is read from the slot after it.
  return isHiddenForOther && (!first || empty(first.insurance_isHiddenResource));
}

/** Offers to send a request with another insurance. The clinic then arranges the appointment. */
export function DeferredComparisonBanner() {
  const KIV = useKiv();
  const otherInsurance = useAvailabilities((state) => state.deferredComparisonData);
  const isDoctorAssigned = useAvailabilities(isDoctorChoiceLost);
  const sendRequest = useStoreAction(deferredComparisonButtonClicked);
  // Only the button text depends on the login; the click runs the same action in both cases.
  const title = KIV.isLoggedIn()
    ? t("Kiv Compare Insurance Deferred Logged In Button Title")
    : t("Kiv Compare Insurance Deferred Not Logged In Button Title");
  return (
    <ComparisonCard
      heading={
        <>
          {t("Kiv Compare Insurance With Deferred Insurance")}{" "}
          <strong>{otherInsurance?.insurance_comparison_insurance_title}</strong>
        </>
      }
      actionText={title}
      actionTestId="deferred-comparison-banner-send-request"
      onAction={() => sendRequest()}
      e2eid="availabilities-deferred-insurance-comparison-banner"
    >
      {isDoctorAssigned && (
        <ComparisonRow icon="UserDoctorLight">{t("Kiv Compare Deferred Insurance Doctor Assigned")}</ComparisonRow>
      )}
      <ComparisonRow icon="MoneyBillLight" e2eid="availabilities-deferred-insurance-comparison-banner-price">
        {t("Kiv Insurance Price Hidden")}
      </ComparisonRow>
    </ComparisonCard>
  );
}
