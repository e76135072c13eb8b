/*
 * Renders the offers of another insurance as cards with a button: one for slots that can be shown
 * in the list, one for appointments that have to be requested. Both components read the search
 * results from the store, turn them into rows of a ComparisonCard and run a store action on click.
 * Neither checks whether there is an offer, so the parent must render them only when there is one.
 */
import { showPrice } from "../../../core/formats/money.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { FadeTransition } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { compareInsurances, otherInsuranceIn } from "../../../visit/comparison.ts";
import { slotsOf } from "../../../visit/slot.ts";
import {
  type AvailabilitiesState,
  deferredComparisonButtonClicked,
  setComparedView,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { ComparisonAvailabilityText } from "./availability-text.tsx";
import { ComparisonCard, ComparisonRow } from "./card.tsx";

/** Another insurance that does better for the same search. */
export function InsuranceComparisonBanner() {
  const KIV = useKiv();
  // Takes the whole state because compareInsurances needs it, so the comparison runs again on each
  // render.
  const state = useAvailabilities((all) => all);
  // The click handler below calls this without arguments, so the click event does not reach the
  // store action.
  const show = useStoreAction(setComparedView);
  const found = compareInsurances(KIV, state);
  const { comparedInsuranceName: name, lowestPriceCompared, hiddenPriceCompared } = found;
  // A tie does not count as sooner: 2 days against 5 highlights the row, 3 against 3 does not.
  const isSooner = found.comparedAvailabilityInDays < found.currentAvailabilityInDays;
  // A hidden price is not marked as better, because the row then shows no amount to support it.
  const isCheaper = found.comparedPriceConvinient && !hiddenPriceCompared;
  // With a lowest price of -1 this text is still built, but the price row below is left out.
  const price = hiddenPriceCompared
    ? `${t("Kiv Compare Insurance Price List")} ${name}`
    : `${t("Plan Starts At")} ${showPrice(KIV, lowestPriceCompared)}`;
  return (
    <FadeTransition in>
      <ComparisonCard
        heading={
          <>
            {t("Kiv Compare Insurance With Insurance")}{" "}
            <strong data-e2eid="comparison-banner-insurance-name">{name}</strong>:
          </>
        }
        action={t("Kiv Compare Insurance Goto Suggested")}
        actionHook="comparison-banner-goto-ava"
        onAction={() => show()}
        e2eid="availabilities-insurance-comparison-banner"
      >
        <ComparisonRow icon="CalendarLight" isBetter={isSooner}>
          <ComparisonAvailabilityText {...found} />
        </ComparisonRow>
        <ComparisonRow icon="UserDoctorLight" isBetter={found.resourceSelectable}>
          {t(found.resourceSelectable ? "Kiv Compare Insurance Doctor Yes" : "Kiv Compare Insurance Doctor No")}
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

/** Whether choosing the other insurance means giving up the choice of the doctor. */
function assignsDoctor({ availabilities: { rawResponse } }: AvailabilitiesState): boolean {
  const isHiddenThere = !empty(otherInsuranceIn(rawResponse).insurance_comparison_isHiddenResource);
  // The first slot across all responses stands for the searched insurance. It is undefined if
  // there are no slots.
  const [first] = rawResponse.flatMap(slotsOf);
  // Hidden with the other insurance but not in the first slot gives true. Hidden in both gives
  // false, as no choice is lost.
  return isHiddenThere && (!first || empty(first.insurance_isHiddenResource));
}

/** Another insurance whose appointments the clinic arranges itself. */
export function DeferredComparisonBanner() {
  const KIV = useKiv();
  // Can be unset; the heading then renders without a name instead of failing.
  const other = useAvailabilities((state) => state.deferredComparisonData);
  const isDoctorAssigned = useAvailabilities(assignsDoctor);
  const ask = useStoreAction(deferredComparisonButtonClicked);
  const title = KIV.isLoggedIn()
    ? t("Kiv Compare Insurance Deferred Logged In Button Title")
    : t("Kiv Compare Insurance Deferred Not Logged In Button Title");
  return (
    <ComparisonCard
      heading={
        <>
          {t("Kiv Compare Insurance With Deferred Insurance")}{" "}
          <strong>{other?.insurance_comparison_insurance_title}</strong>
        </>
      }
      action={title}
      actionHook="deferred-comparison-banner-send-request"
      onAction={() => ask()}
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
