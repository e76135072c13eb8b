import { shallowEqual } from "react-redux";
import { UiIcon, UiText } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import {
  type AvailabilitiesState,
  currentSearch,
  hasSearchFailed,
  isMultipleRequest,
  tryAgain,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";

/** Title and subtitle; both may hold markup. */
function emptyTexts(state: AvailabilitiesState): [title: string, subtitle: string] {
  const { rawResponse, searchParams } = currentSearch(state);
  // The clinic may be full of free times.
  if (hasSearchFailed(state)) return [t("Kiv Search Failed Title"), t("Kiv Search Failed")];
  if (state.isMultiple) {
    return [t("Kiv No Availabilities Title"), rawResponse[0]?.msg || t("Kiv Multiple None")];
  }
  const { areaid, resourceid, insuranceid, activityid } =
    isMultipleRequest(searchParams) || !searchParams ? {} : searchParams;
  const isWide = empty(areaid) && empty(resourceid) && !empty(insuranceid) && !empty(activityid);
  const title = isWide
    ? t("Kiv No Availabilities Title Only Activity And Insurance")
    : t("Kiv No Availabilities Title");
  if (state.comparisonBanner) return [title, t("Kiv No Availabilities Subtitle Insurance Comparison")];
  return [
    title,
    isWide ? t("Kiv No Availabilities Subtitle Only Activity And Insurance") : t("Kiv No Availabilities Subtitle"),
  ];
}

export function NoAvailabilitiesCard() {
  const isReplaced = useAvailabilities((state) => state.comparedAvailabilities.emptyAvailabilities);
  const [title, subtitle] = useAvailabilities(emptyTexts, shallowEqual);
  const canTryAgain = useAvailabilities((state) => !state.retryDialog && hasSearchFailed(state));
  const retry = useStoreAction(tryAgain);
  const isByRequest = useAvailabilities((state) => state.deferredBanner);
  // "Nothing found" beside "we arrange this with you" would be read as the answer.
  if (isReplaced || isByRequest) return null;
  return (
    <div className="qv-no-slots" role="status" data-e2eid="no-availabilities">
      <UiIcon name="CalendarXmarkLight" size="xxxl" />
      <h1 className="qv-no-slots__title">{title}</h1>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      <UiText size="medium" dangerouslySetInnerHTML={subtitle} />
      {canTryAgain && (
        <button type="button" className="qv-button qv-button--primary" onClick={() => void retry()}>
          {t("Kiv Request Retry")}
        </button>
      )}
    </div>
  );
}
