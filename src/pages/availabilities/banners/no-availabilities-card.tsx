import { shallowEqual } from "react-redux";
import { usesNewerPage } from "../../../core/config/newer-pages.ts";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getExceptionMessage } from "../../../core/requests/response-check.ts";
import { useKiv } from "../../../kit/index.ts";
import { CRITERIA_GROUPS } from "../../../scheduling/criteria.ts";
import { THROUGHPUT_LIMIT_EXCEPTION } from "../../../scheduling/search-responses.ts";
import {
  type AvailabilitiesState,
  getShownSearch,
  hasSearchFailed,
  isDateBefore,
  isMultipleAppointmentsSearch,
  isRescheduling,
  retryFailedSearch,
  useAvailabilities,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { EmptyStateCard } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";

/** Returns title and subtitle. Both may contain HTML. */
function getEmptyListTexts(KIV: Kiv, state: AvailabilitiesState): [title: string, subtitle: string] {
  const { rawResponse, searchParams } = getShownSearch(state);
  // After a failed search, the card must not say that there are no free slots.
  if (hasSearchFailed(state)) {
    const errorResponse = rawResponse.find(
      ({ result, exception }) => result === "EXCEPTION" && exception !== THROUGHPUT_LIMIT_EXCEPTION,
    );
    const reason = errorResponse && getExceptionMessage(KIV, errorResponse);
    return [t("Kiv Search Failed Title"), reason || t("Kiv Search Failed")];
  }
  if (state.isMultiple) {
    const reason = rawResponse[0]?.msg || t("Kiv Multiple None");
    // Suggests other hours if the search is limited to certain hours, but only with the newer search page. The classic
    // search page uses the hours of the first appointment for all of them, so the patient cannot change them for a
    // later one.
    const hasHourLimits =
      usesNewerPage(KIV, "search") && CRITERIA_GROUPS.hours.some((name) => !empty(state.querystring[name]));
    const tip = hasHourLimits ? t("Kiv Multiple None Then") : "";
    return [t("Kiv No Availabilities Title"), `${reason} ${tip}`.trim()];
  }
  if (isRescheduling(state) && !KIV.isAdminLoggedIn()) return [t("Kiv No Availabilities Title"), t("Kiv Move None")];
  const criteria = isMultipleAppointmentsSearch(searchParams) || !searchParams ? {} : searchParams;
  const { areaid, resourceid, insuranceid, activityid, start_date } = criteria;
  // Suggests other hours before any other change, because patients can change the hours most easily.
  if (CRITERIA_GROUPS.hours.some((name) => !empty(criteria[name]))) {
    return [t("Kiv No Availabilities Title"), t("Kiv No Availabilities Subtitle: hours")];
  }
  const hasOnlyServiceAndInsurance = empty(areaid) && empty(resourceid) && !empty(insuranceid) && !empty(activityid);
  const startsLater = !empty(start_date) && isDateBefore(KIV, formatTodayInstanceDate(KIV), String(start_date));
  const title =
    hasOnlyServiceAndInsurance && !startsLater
      ? t("Kiv No Availabilities Title Only Activity And Insurance")
      : t("Kiv No Availabilities Title");
  if (state.comparisonBanner) return [title, t("Kiv No Availabilities Subtitle Insurance Comparison")];
  if (hasOnlyServiceAndInsurance) {
    const keySuffix = startsLater ? ": later" : "";
    return [title, t(`Kiv No Availabilities Subtitle Only Activity And Insurance${keySuffix}`)];
  }
  const day = startsLater ? "" : "today, ";
  // Suggests only changes to criteria that the patient has selected.
  if (empty(areaid) && empty(resourceid)) return [title, t(`Kiv No Availabilities Subtitle: ${day}open`)];
  if (empty(areaid)) return [title, t(`Kiv No Availabilities Subtitle: ${day}doctor`)];
  if (empty(resourceid)) return [title, t(`Kiv No Availabilities Subtitle: ${day}place`)];
  return [title, t(startsLater ? "Kiv No Availabilities Subtitle" : "Kiv No Availabilities Subtitle: today")];
}

export function NoAvailabilitiesCard() {
  const hasOtherInsuranceSlots = useAvailabilities((state) => state.comparedAvailabilities.emptyAvailabilities);
  const KIV = useKiv();
  const [title, subtitle] = useAvailabilities((state) => getEmptyListTexts(KIV, state), shallowEqual);
  const canTryAgain = useAvailabilities((state) => !state.retryDialog && hasSearchFailed(state));
  const retry = useStoreAction(retryFailedSearch);
  const searchOtherDoctors = () =>
    void import("../list/search-without-doctor.ts")
      .then(({ searchWithoutDoctor }) => searchWithoutDoctor(KIV))
      .catch(KIV.log);
  const canBeRequested = useAvailabilities((state) => state.deferredBanner);
  // Hides this card if the page already offers slots with another insurance, or a request to the clinic. Otherwise the
  // patient would read "Nothing found" and miss the offer.
  if (hasOtherInsuranceSlots || canBeRequested) return null;
  return (
    <EmptyStateCard icon="CalendarXmarkLight" title={title} text={subtitle} isPage e2eid="no-availabilities">
      {canTryAgain && (
        <button type="button" className="qv-button qv-button--primary" onClick={() => void retry()}>
          {t("Kiv Request Retry")}
        </button>
      )}
      {!canTryAgain && CRITERIA_GROUPS.doctor.some((name) => !empty(KIV.querystring[name])) && (
        <button type="button" className="qv-button qv-button--primary" onClick={searchOtherDoctors}>
          {t("Kiv See Other Doctors")}
        </button>
      )}
    </EmptyStateCard>
  );
}
