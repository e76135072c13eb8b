import { shallowEqual } from "react-redux";
import { usesNewerPage } from "../../../core/config/front-ends.ts";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { explainException } from "../../../core/requests/answer-check.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { StateCard } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { questions } from "../../../visit/answers.ts";
import { TOO_MANY_SEARCHES } from "../../../visit/search-answers.ts";
import {
  type AvailabilitiesState,
  currentSearch,
  hasSearchFailed,
  isBefore,
  isMultipleRequest,
  isRescheduling,
  tryAgain,
  useAvailabilities,
  useStoreAction,
} from "../../../visit/store/index.ts";

/** Title and subtitle; both may hold markup. */
function emptyTexts(KIV: Kiv, state: AvailabilitiesState): [title: string, subtitle: string] {
  const { rawResponse, searchParams } = currentSearch(state);
  // The clinic may be full of free times.
  if (hasSearchFailed(state)) {
    const explained = rawResponse.find(
      ({ result, exception }) => result === "EXCEPTION" && exception !== TOO_MANY_SEARCHES,
    );
    const reason = explained && explainException(KIV, explained);
    return [t("Kiv Search Failed Title"), reason || t("Kiv Search Failed")];
  }
  if (state.isMultiple) {
    const reason = rawResponse[0]?.msg || t("Kiv Multiple None");
    // In the ordinary search several appointments keep the hours of the first.
    const canChangeHours =
      usesNewerPage(KIV, "search") && questions.hours.some((name) => !empty(state.querystring[name]));
    const tip = canChangeHours ? t("Kiv Multiple None Then") : "";
    return [t("Kiv No Availabilities Title"), `${reason} ${tip}`.trim()];
  }
  if (isRescheduling(state) && !KIV.isAdminLoggedIn()) return [t("Kiv No Availabilities Title"), t("Kiv Move None")];
  const criteria = isMultipleRequest(searchParams) || !searchParams ? {} : searchParams;
  const { areaid, resourceid, insuranceid, activityid, start_date } = criteria;
  // Of all that was chosen, this is the easiest to give up.
  if (questions.hours.some((name) => !empty(criteria[name]))) {
    return [t("Kiv No Availabilities Title"), t("Kiv No Availabilities Subtitle: hours")];
  }
  const isWide = empty(areaid) && empty(resourceid) && !empty(insuranceid) && !empty(activityid);
  const title = isWide
    ? t("Kiv No Availabilities Title Only Activity And Insurance")
    : t("Kiv No Availabilities Title");
  if (state.comparisonBanner) return [title, t("Kiv No Availabilities Subtitle Insurance Comparison")];
  if (isWide) return [title, t("Kiv No Availabilities Subtitle Only Activity And Insurance")];
  const canBeEarlier = !empty(start_date) && isBefore(KIV, formatTodayInstanceDate(KIV), String(start_date));
  const day = canBeEarlier ? "" : "today, ";
  // Only what was chosen can be given up.
  if (empty(areaid) && empty(resourceid)) return [title, t(`Kiv No Availabilities Subtitle: ${day}open`)];
  if (empty(areaid)) return [title, t(`Kiv No Availabilities Subtitle: ${day}doctor`)];
  if (empty(resourceid)) return [title, t(`Kiv No Availabilities Subtitle: ${day}place`)];
  return [title, t(canBeEarlier ? "Kiv No Availabilities Subtitle" : "Kiv No Availabilities Subtitle: today")];
}

export function NoAvailabilitiesCard() {
  const isReplaced = useAvailabilities((state) => state.comparedAvailabilities.emptyAvailabilities);
  const KIV = useKiv();
  const [title, subtitle] = useAvailabilities((state) => emptyTexts(KIV, state), shallowEqual);
  const canTryAgain = useAvailabilities((state) => !state.retryDialog && hasSearchFailed(state));
  const retry = useStoreAction(tryAgain);
  const leaveDoctor = () =>
    void import("../list/doctor-of-link.ts").then(({ leaveDoctorOfLink }) => leaveDoctorOfLink(KIV)).catch(KIV.log);
  const isByRequest = useAvailabilities((state) => state.deferredBanner);
  // "Nothing found" beside "we arrange this with you" would be read as the answer.
  if (isReplaced || isByRequest) return null;
  return (
    <StateCard icon="CalendarXmarkLight" title={title} text={subtitle} isPage e2eid="no-availabilities">
      {canTryAgain && (
        <button type="button" className="qv-button qv-button--primary" onClick={() => void retry()}>
          {t("Kiv Request Retry")}
        </button>
      )}
      {!canTryAgain && questions.doctor.some((name) => !empty(KIV.querystring[name])) && (
        <button type="button" className="qv-button qv-button--primary" onClick={leaveDoctor}>
          {t("Kiv See Other Doctors")}
        </button>
      )}
    </StateCard>
  );
}
