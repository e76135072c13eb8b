/*
 * Decides from the store which hint about another insurance stands with the search results: a way
 * back, a full card, one of two banners, a placeholder or nothing. The parts hand over no data to
 * each other. Their buttons trigger store actions, and the switch picks again when the state it
 * reads has changed.
 */
import { getDayParts } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { StateCard, WayBack } from "../../../shell/components/index.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { firstComparedSlot } from "../../../visit/comparison.ts";
import type { Availability } from "../../../visit/slot.ts";
import {
  backToDefaultView,
  COMPARED_VIEW,
  handleBackButton,
  setComparedView,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { AwaitedComparison, useReservedRoom } from "./awaited.tsx";
import { DeferredComparisonBanner, InsuranceComparisonBanner } from "./banners.tsx";
import "./comparison.css";

/** What another insurance has to offer, as far as there is anything to tell. */
export function InsuranceComparisonSwitch() {
  const isOffered = useAvailabilities((state) => state.comparisonBanner);
  const isOnlyOther = useAvailabilities((state) => state.comparedAvailabilities.emptyAvailabilities);
  const isShown = useAvailabilities((state) => state.currentAvailabilitiesView === COMPARED_VIEW);
  const isByRequest = useAvailabilities((state) => state.deferredComparisonData !== null);
  const hasPlace = useReservedRoom();
  // The order of the checks matters. The way back comes before the card, because with
  // `emptyAvailabilities` set the card would otherwise cover the compared view that its own button
  // opens. Without an offer only reserved room keeps the component on the page.
  if (!isOffered && !hasPlace) return null;
  if (isOffered && isShown) return <BackToSearchedInsurance />;
  if (isOffered && isOnlyOther) return <ComparedInsteadCard />;
  if (isOffered && isByRequest) return <DeferredComparisonBanner />;
  // The awaited state and the banner share one wrapper, so the reserved place stays the same when
  // the banner takes over.
  return (
    <div className={hasPlace ? "qv-comparison-place" : undefined}>
      {isOffered ? <InsuranceComparisonBanner /> : <AwaitedComparison />}
    </div>
  );
}

/** Says whose free times these are, and leads back to the searched ones. */
function BackToSearchedInsurance() {
  const name = useAvailabilities((state) => firstComparedSlot(state)?.insurance_title);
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

/** The clinic's sentence with its gaps filled; markup. */
function insteadText(KIV: Kiv, slot: Availability | undefined): string {
  // Without a slot every value below ends up empty, and the gaps vanish from the sentence.
  const { dayNum, year } = slot ? getDayParts(KIV, slot.start_date) : { dayNum: "", year: "" };
  // Parts that are missing are dropped before joining, so no double spaces remain.
  const date = [slot?.start_date_day_week, dayNum, slot?.start_date_month, year].filter(Boolean).join(" ");
  // The position is the number of the gap: `[KEZ0]` takes the typology, `[KEZ1]` the activity,
  // `[KEZ2]` the insurance and `[KEZ3]` the date. Reordering the list would put values into the
  // wrong gaps.
  const values = [slot?.typologyTitle, slot?.activityTitle, slot?.insurance_title, date];
  // The replacement is a function because a plain string would have sequences such as `$&`
  // interpreted. Values are escaped since the result is used as markup. Each gap is filled once,
  // at its first occurrence.
  return values.reduce<string>(
    (text, value, position) => text.replace(`[KEZ${position}]`, () => (value ? `<b>${escapeMarkup(value)}</b>` : "")),
    t("Kiv No Availabilities Text Insurance Comparison Current"),
  );
}

/** The searched insurance has nothing free, the other one has. */
function ComparedInsteadCard() {
  const KIV = useKiv();
  const slot = useAvailabilities(firstComparedSlot);
  const show = useStoreAction(setComparedView);
  // Leaves by the general back action, unlike the way back above, which returns to the default
  // view.
  const goBack = useStoreAction(handleBackButton);
  return (
    <>
      <WayBack onClick={() => goBack()}>{t("KIV Change Search")}</WayBack>
      <StateCard
        icon="CalendarXmarkLight"
        title={t("Kiv No Availabilities Subtitle Insurance Comparison Current")}
        text={insteadText(KIV, slot)}
        isPage
      >
        <button type="button" className="qv-button qv-button--primary" onClick={() => show()}>
          {t("Kiv Compare Insurance Goto Compared Availabilities")}
        </button>
      </StateCard>
    </>
  );
}
