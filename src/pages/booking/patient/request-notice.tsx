import { useId, useState } from "react";
import { UiButton, UiNotice, useKiv } from "../../../kit/index.ts";
import { useChanges } from "../../../kit/use-changes.ts";
import { t } from "../../../phrases/translator.ts";
import {
  answeredRequest,
  chooseRequest,
  nameOfLink,
  requestNumbers,
  timeOfOpening,
  waitingRequest,
} from "../../../staff/linked-request.ts";
import { useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import { takeAnswers } from "./staffs-choice.ts";

/** Says whether staff answer a request from the website with this booking, and lets them decide otherwise until they book. */
export function RequestNotice() {
  const KIV = useKiv();
  const take = useStoreAction(takeAnswers);
  // Several that are booked together do not tell the clinic of their form.
  const numbers = useAvailabilities((state) => state.isMultiple) ? ["lead_id"] : requestNumbers;
  const lacksAnswers = useAvailabilities((state) => state.bookingData.lacksAnswers);
  const sentence = useId();
  const [, redraw] = useState({});
  useChanges();
  const answered = answeredRequest(KIV);
  const isAnswered = nameOfLink(answered) !== "";
  const request = isAnswered ? answered : (waitingRequest(KIV, "declinedRequest") ?? waitingRequest(KIV));
  if (!request || !nameOfLink(request, numbers)) return null;
  const change = () => {
    chooseRequest(KIV, request, !isAnswered);
    // Nobody hears what changes on a covered page.
    void take().then(() => redraw({}));
  };
  return (
    <UiNotice type={lacksAnswers ? "warning" : undefined} customClass="qv-patient-notice">
      <span role="status" id={sentence}>
        {t(isAnswered ? "Kiv Request Answered" : "Kiv Request Open", [timeOfOpening(KIV, request)])}
        {lacksAnswers && ` ${t("Kiv Request Without Answers")}`}
      </span>{" "}
      {lacksAnswers && (
        <UiButton type="text" onClick={() => void take()}>
          {t("Retry")}
        </UiButton>
      )}
      <UiButton type="text" onClick={change} describedBy={sentence} e2eid="summary-request">
        {t(isAnswered ? "Kiv Request Leave" : "Kiv Request Answer")}
      </UiButton>
    </UiNotice>
  );
}
