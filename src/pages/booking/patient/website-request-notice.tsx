import { useId, useState } from "react";
import { UiButton, UiNotice, useKiv } from "../../../kit/index.ts";
import { useRerenderOnPendingChange } from "../../../kit/use-rerender.ts";
import { useAvailabilities, useStoreAction } from "../../../scheduling/store/index.ts";
import {
  findUnbookedWebsiteRequest,
  formatRequestOpenedAt,
  getWebsiteRequestKey,
  getWebsiteRequestOfBooking,
  setBookingAnswersWebsiteRequest,
  WEBSITE_REQUEST_ID_PARAMETERS,
} from "../../../staff/website-request.ts";
import { t } from "../../../translations/translator.ts";
import { fillWebsiteRequestValuesWithMask } from "./staff-patient.ts";

/** Tells staff whether this booking answers a request from the website. They can change that until they book. */
export function WebsiteRequestNotice() {
  const KIV = useKiv();
  const fillAnswers = useStoreAction(fillWebsiteRequestValuesWithMask);
  // A booking of several appointments can only answer a lead, because `booking_requestid` is only sent for a single
  // appointment.
  const idFields = useAvailabilities((state) => state.isMultiple) ? ["lead_id"] : WEBSITE_REQUEST_ID_PARAMETERS;
  const lacksAnswers = useAvailabilities((state) => state.bookingData.isWebsiteRequestMissing);
  const textId = useId();
  const [, rerender] = useState({});
  useRerenderOnPendingChange();
  const currentRequest = getWebsiteRequestOfBooking(KIV);
  const isAnswered = getWebsiteRequestKey(currentRequest) !== "";
  const request = isAnswered
    ? currentRequest
    : (findUnbookedWebsiteRequest(KIV, "declinedWebsiteRequest") ?? findUnbookedWebsiteRequest(KIV));
  if (!request || !getWebsiteRequestKey(request, idFields)) return null;
  const toggleRequest = () => {
    setBookingAnswersWebsiteRequest(KIV, request, !isAnswered);
    // Renders the notice again, because it gets no change events while the loading mask covers the page.
    void fillAnswers().then(() => rerender({}));
  };
  return (
    <UiNotice type={lacksAnswers ? "warning" : undefined} customClass="qv-patient-notice">
      <span role="status" id={textId}>
        {[
          t(isAnswered ? "Kiv Request Answered" : "Kiv Request Open", [formatRequestOpenedAt(KIV, request)]),
          lacksAnswers && t("Kiv Request Without Answers"),
        ]
          .filter(Boolean)
          .join(" ")}
      </span>{" "}
      {lacksAnswers && (
        <UiButton type="text" onClick={() => void fillAnswers()}>
          {t("Retry")}
        </UiButton>
      )}
      <UiButton type="text" onClick={toggleRequest} describedBy={textId} e2eid="summary-request">
        {t(isAnswered ? "Kiv Request Leave" : "Kiv Request Answer")}
      </UiButton>
    </UiNotice>
  );
}
