import { useState } from "react";
import { UiButton, UiNotice, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { chooseRequest, requestOfBooking } from "../../../staff/open-requests.ts";
import { useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import { takeAnswers } from "./staffs-choice.ts";

/** Says whether staff answer a request from the website with this booking, and lets them decide otherwise until they book. */
export function RequestNotice() {
  const KIV = useKiv();
  const take = useStoreAction(takeAnswers);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const [, redraw] = useState({});
  const { request, isAnswered } = requestOfBooking(KIV, userid, isMultiple) ?? {};
  if (!request) return null;
  const change = () => {
    chooseRequest(KIV, userid, isAnswered ? undefined : request);
    redraw({});
    take();
  };
  return (
    <UiNotice customClass="qv-patient-notice">
      <span role="status">{t(isAnswered ? "Kiv Request Answered" : "Kiv Request Open")}</span>{" "}
      <UiButton type="text" onClick={change} e2eid="summary-request">
        {t(isAnswered ? "Kiv Request Leave" : "Kiv Request Answer")}
      </UiButton>
    </UiNotice>
  );
}
