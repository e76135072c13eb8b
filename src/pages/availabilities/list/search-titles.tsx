import { joinClasses } from "../../../kit/element-props.ts";
import { useKiv } from "../../../kit/index.ts";
import type { SlotListHeader } from "../../../scheduling/grouping/row-types.ts";
import { isInsuranceFromLink } from "../../../scheduling/search-insurance.ts";
import {
  type AvailabilitiesState,
  COMPARED_VIEW,
  getShownSearch,
  handleBackButton,
  isMultipleAppointmentsSearch,
  isRescheduling,
  isSearchWithInsurance,
  shouldReturnToSearchedSlots,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { PageBackButton } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { canShowPriceInList } from "../details/availability-price.tsx";
import { useIsMobileList } from "./mobile-list-context.ts";
import { RemoveLinkInsuranceButton } from "./remove-link-insurance-button.tsx";
import { SearchLimits } from "./search-limits.tsx";

interface SearchTitlesProps {
  header: SlotListHeader;
}

/** False if the insurance was only assumed. The page must then not present it as the patient's own. */
function isInsuranceConfirmed(state: AvailabilitiesState): boolean {
  const { searchParams } = getShownSearch(state);
  if (!searchParams || isMultipleAppointmentsSearch(searchParams) || isRescheduling(state)) return true;
  return isSearchWithInsurance(state);
}

function TitleLines({ header }: SearchTitlesProps) {
  const KIV = useKiv();
  const { typologyTitle, activityTitle, insurance_title, insuranceid } = header;
  const isFromLink = isInsuranceFromLink(KIV, insuranceid);
  const isChosen = useAvailabilities(isInsuranceConfirmed) && !isFromLink;
  // Hides an assumed insurance if the clinic does not ask for one, because it would only confuse patients.
  const isSelected = useAvailabilities(isSearchWithInsurance);
  const showsInsurance = !empty(insurance_title) && (isSelected || KIV.config.isSearchWidgetEnabled("insurances"));
  // When an appointment is rescheduled, its own heading is the `h1`.
  const Title = useAvailabilities(isRescheduling) ? "h2" : "h1";
  const assumedInsuranceKey = canShowPriceInList(KIV, header)
    ? "Kiv Times Of Insurance"
    : "Kiv Times Alone Of Insurance";
  return (
    <div className="qv-search-titles__texts">
      <div className="qv-search-titles__typology">{typologyTitle}</div>
      <Title className="qv-search-titles__activity">{activityTitle}</Title>
      {showsInsurance && (
        <div
          className={joinClasses("qv-search-titles__insurance", !isChosen && "qv-search-titles__insurance--assumed")}
          data-e2eid={`current-insurance-ava-${insuranceid}`}
        >
          <span>{isChosen ? insurance_title : t(assumedInsuranceKey, [insurance_title])}</span>
          {isFromLink && <RemoveLinkInsuranceButton />}
        </div>
      )}
      <SearchLimits />
    </div>
  );
}

/**
 * Returns the text of the back button if the button leads from another view back to the searched slots. Otherwise
 * returns undefined.
 */
export const useBackText = (): string | undefined =>
  useAvailabilities(shouldReturnToSearchedSlots) ? t("Kiv Compare Insurance Back") : undefined;

/** Shown above the list. On phones the header has the back button instead. */
export function PatientListBackButton() {
  const KIV = useKiv();
  const text = useBackText();
  const goBack = useStoreAction(handleBackButton);
  const isOffered = useAvailabilities(
    ({ slots, currentAvailabilitiesView, comparedAvailabilities }) =>
      slots.data.length > 0 &&
      (currentAvailabilitiesView !== COMPARED_VIEW || comparedAvailabilities.emptyAvailabilities),
  );
  // Hides the button if a clinic's link has opened the list, because there is no search to return to. It stays for
  // rescheduling, so that the patient can keep the appointment.
  const isRescheduled = useAvailabilities(isRescheduling);
  if (useIsMobileList() || !isOffered || (KIV.isFromKEZ111() && !isRescheduled)) return null;
  return <PageBackButton onClick={() => goBack()}>{text}</PageBackButton>;
}

export function SearchTitles({ header }: SearchTitlesProps) {
  const KIV = useKiv();
  if (KIV.isFromKEZ111()) return null;
  return (
    <div className="qv-search-titles">
      <TitleLines header={header} />
    </div>
  );
}

export function MobileSearchTitles({ header }: SearchTitlesProps) {
  const KIV = useKiv();
  if (KIV.isFromKEZ111()) return null;
  return (
    <div className="qv-search-titles qv-search-titles--mobile">
      <TitleLines header={header} />
    </div>
  );
}
