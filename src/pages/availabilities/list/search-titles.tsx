import { classes } from "../../../kit/elements.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { WayBack } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { ListHeader } from "../../../visit/grouping/rows.ts";
import { isPayerOfLink } from "../../../visit/payer.ts";
import {
  type AvailabilitiesState,
  COMPARED_VIEW,
  currentSearch,
  handleBackButton,
  isMultipleRequest,
  isPayerChosen,
  isRescheduling,
  leadsBackToOwnTimes,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { hasPricesInList } from "../details/price.tsx";
import { useMobileForm } from "./mobile-form.ts";
import { LeavePayerOfLink } from "./payer-of-link.tsx";
import { SearchLimits } from "./search-limits.tsx";

interface TitlesProps {
  header: ListHeader;
}

/** Whoever has not said who pays must not read an answer as their own. */
function hasChosenPayer(state: AvailabilitiesState): boolean {
  const { searchParams } = currentSearch(state);
  if (!searchParams || isMultipleRequest(searchParams) || isRescheduling(state)) return true;
  return isPayerChosen(state);
}

function Titles({ header }: TitlesProps) {
  const KIV = useKiv();
  const { typologyTitle, activityTitle, insurance_title, insuranceid } = header;
  const isOfLink = isPayerOfLink(KIV, insuranceid);
  const isChosen = useAvailabilities(hasChosenPayer) && !isOfLink;
  // Where the clinic asks nobody who pays, an assumed payer would only raise the question.
  const isNamed = useAvailabilities(isPayerChosen);
  const showsPayer = !empty(insurance_title) && (isNamed || KIV.config.isSearchWidgetEnabled("insurances"));
  // There the page is called after the appointment that is moved.
  const Title = useAvailabilities(isRescheduling) ? "h2" : "h1";
  const assumed = hasPricesInList(KIV, header) ? "Kiv Times Of Insurance" : "Kiv Times Alone Of Insurance";
  return (
    <div className="qv-search-titles__texts">
      <div className="qv-search-titles__typology">{typologyTitle}</div>
      <Title className="qv-search-titles__activity">{activityTitle}</Title>
      {showsPayer && (
        <div
          className={classes("qv-search-titles__insurance", !isChosen && "qv-search-titles__insurance--assumed")}
          data-e2eid={`current-insurance-ava-${insuranceid}`}
        >
          {isChosen ? insurance_title : t(assumed, [insurance_title])}
          {isOfLink && <LeavePayerOfLink />}
        </div>
      )}
      <SearchLimits />
    </div>
  );
}

/** What the way back says where it does not lead to the search. */
export const useBackText = (): string | undefined =>
  useAvailabilities(leadsBackToOwnTimes) ? t("Kiv Compare Insurance Back") : undefined;

/** Above the list and all that is said of it. On phones the header leads back. */
export function WayBackToSearch() {
  const KIV = useKiv();
  const text = useBackText();
  const goBack = useStoreAction(handleBackButton);
  const isOffered = useAvailabilities(
    ({ slots, currentAvailabilitiesView, comparedAvailabilities }) =>
      slots.data.length > 0 &&
      (currentAvailabilitiesView !== COMPARED_VIEW || comparedAvailabilities.emptyAvailabilities),
  );
  // A clinic's link that leads to one appointment knows no search, but whoever moves it may want to keep it.
  const isMoving = useAvailabilities(isRescheduling);
  if (useMobileForm() || !isOffered || (KIV.isFromKEZ111() && !isMoving)) return null;
  return <WayBack onClick={() => goBack()}>{text}</WayBack>;
}

export function SearchTitles({ header }: TitlesProps) {
  const KIV = useKiv();
  if (KIV.isFromKEZ111()) return null;
  return (
    <div className="qv-search-titles">
      <Titles header={header} />
    </div>
  );
}

export function MobileSearchTitles({ header }: TitlesProps) {
  const KIV = useKiv();
  if (KIV.isFromKEZ111()) return null;
  return (
    <div className="qv-search-titles qv-search-titles--mobile">
      <Titles header={header} />
    </div>
  );
}
