import { useEffect, useLayoutEffect } from "react";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import {
  UiBackButton,
  UiButton,
  UiDivider,
  UiIcon,
  type UiIconName,
  UiNotice,
  UiStickyButton,
  useKiv,
} from "../../../kit/index.ts";
import { useAppEvent } from "../../../kit/use-app-event.ts";
import { t } from "../../../phrases/translator.ts";
import { SvgSpinner, useHeaderBack, useHiddenBottomBar, WayBack } from "../../../shell/components/index.ts";
import { nameWindow } from "../../../shell/window-name.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getBookableUsers } from "../../../visit/store/index.ts";
import { readVisit } from "../../../visit/visit.ts";
import { useKeptForm } from "../keeping.ts";
import { AnswersNotice } from "../patient/answers-notice.tsx";
import { AppointmentFor } from "../patient/appointment-for.tsx";
import { PayerNotice } from "../patient/payer-notice.tsx";
import { PersonChoice } from "../patient/person-choice.tsx";
import { addPerson, choosePerson, leaveDeferredToSearch, returnToOriginalSearch } from "./leaving.ts";
import { getRequestFields, keepOpenRequest } from "./opening.ts";
import { DeferredPatient } from "./patient.tsx";
import {
  DeferredAdditionalInfoTitle,
  DeferredContactSection,
  DeferredCustomFieldsSection,
  DeferredPrescriptionSection,
  DeferredRequiredNote,
} from "./sections.tsx";
import { bookDeferred } from "./sending.ts";
import { hasAnswers, setPeople, useDeferred, useDeferredDispatch } from "./store.ts";
import "../patient/patient.css";
import "../summary/summary.css";

/** On a phone the header leads back; a comparison has its own way back. */
function useHeader(): void {
  const KIV = useKiv();
  const dispatch = useDeferredDispatch();
  const isCompared = useDeferred((state) => Boolean(state.global.deferredObject.originInsuranceTitle));
  useHeaderBack(isCompared ? undefined : () => void dispatch(leaveDeferredToSearch(KIV)));
  useHiddenBottomBar();
}

/** Where a patient completes a request to the clinic before it is sent. */
export function DeferredRequestPage() {
  const KIV = useKiv();
  const dispatch = useDeferredDispatch();
  const fieldsStatus = useDeferred((state) => state.requestFields.getRequestFieldsApi.status);
  const isSending = useDeferred((state) => state.global.bookDeferredApi.status === ApiStatus.pending);
  const isCompared = useDeferred((state) => Boolean(state.global.deferredObject.originInsuranceTitle));
  useHeader();
  useEffect(() => void dispatch(getRequestFields(KIV)), [KIV, dispatch]);
  useEffect(() => nameWindow(KIV, t("Deferred Demo Page Title")), [KIV]);
  useKeptForm(() => dispatch(keepOpenRequest(KIV)));
  useLayoutEffect(
    () => () => {
      // Whoever has sent the request, or given it up, leaves none behind.
      if (readVisit(KIV, "request")) dispatch(keepOpenRequest(KIV));
    },
    [KIV, dispatch],
  );

  if (isSending || fieldsStatus === ApiStatus.initial || fieldsStatus === ApiStatus.pending) {
    return <SvgSpinner size="large" />;
  }
  return (
    <div className="qv-summary">
      {isCompared ? <DeferredInsuranceBanner /> : <ChangeSearchButton />}
      <h1 className="qv-page-title">{t("Deferred Demo Page Title")}</h1>
      <div className="qv-summary__sections">
        <SummaryLines />
        <UiDivider />
        {KIV.isAdminLoggedIn() ? <DeferredPatient /> : <DeferredBookFor />}
        {fieldsStatus === ApiStatus.rejected ? <NotPrepared /> : <RequestForm />}
      </div>
    </div>
  );
}

const RequestForm = () => (
  <>
    <DeferredContactSection />
    <DeferredAdditionalInfoTitle />
    <DeferredCustomFieldsSection />
    <DeferredPrescriptionSection />
    <DeferredRequiredNote />
    <DeferredConfirmButton />
  </>
);

/** Without the clinic's questions the request would be refused, or of no use. */
function NotPrepared() {
  const KIV = useKiv();
  const dispatch = useDeferredDispatch();
  return (
    <>
      <UiNotice type="warning">{t("Kiv Request Not Prepared")}</UiNotice>
      <UiButton onClick={() => void dispatch(getRequestFields(KIV))}>{t("Kiv Request Retry")}</UiButton>
    </>
  );
}

function ChangeSearchButton() {
  const KIV = useKiv();
  const dispatch = useDeferredDispatch();
  return <WayBack onClick={() => dispatch(leaveDeferredToSearch(KIV))}>{t("KIV Change Search")}</WayBack>;
}

/** A request for another insurance than the one that was searched. */
function DeferredInsuranceBanner() {
  const KIV = useKiv();
  const dispatch = useDeferredDispatch();
  const { insuranceTitle, originInsuranceTitle } = useDeferred((state) => state.global.deferredObject);
  return (
    <div className="qv-summary__sections" data-e2eid="deferred-insurance-banner">
      <span>
        {t("Kiv Compare Insurance Deferred Summary")} <strong>{String(insuranceTitle)}</strong>
      </span>
      <UiBackButton onClick={() => dispatch(returnToOriginalSearch(KIV))}>
        {`${t("Kiv Compare Insurance Back To Search With")} ${originInsuranceTitle}`}
      </UiBackButton>
    </div>
  );
}

const Line = ({ icon, text, more }: { icon: UiIconName; text?: string; more?: string }) =>
  text ? (
    <div className="qv-summary__line">
      <UiIcon name={icon} size="ml" color="primary" />
      <div>
        {text}
        {more && <div className="qv-summary__about">{more}</div>}
      </div>
    </div>
  ) : null;

function SummaryLines() {
  const info = useDeferred((state) => state.global.summaryInfo);
  if (!info) return null;
  return (
    <div className="qv-summary__info" data-e2eid="deferred-summary-info">
      <h2 className="qv-summary__service">
        {info.activity}
        {info.typology && <div className="qv-summary__about">{info.typology}</div>}
      </h2>
      <Line icon="UserDoctorSolid" text={info.resource} />
      <Line icon="ShieldLight" text={info.insurance} />
      <Line icon="BuildingLight" text={info.areaTitle} more={info.areaAddress} />
    </div>
  );
}

function DeferredBookFor() {
  const KIV = useKiv();
  const dispatch = useDeferredDispatch();
  const { usersList, selectedUser } = useDeferred((state) => state.userSelect);
  const { user_idnumber } = useDeferred((state) => state.global.deferredObject);
  const isAnsweredBefore = useDeferred((state) => state.requestFields.isAnsweredBefore && hasAnswers(state));
  useAppEvent("data:changed", (data) => {
    if (data === "family" && !KIV.isAdminLoggedIn()) dispatch(setPeople(getBookableUsers(KIV)));
  });
  return (
    <>
      <PersonChoice
        title={t("KIV Book For")}
        people={usersList}
        chosen={selectedUser?.id}
        hint={selectedUser ? undefined : t(empty(user_idnumber) ? "User is required." : "Kiv Book For Prescribed")}
        onChoose={(id) => dispatch(choosePerson(KIV, id))}
        onAdd={() => dispatch(addPerson(KIV, "profile/family/new"))}
      />
      <div className="qv-patient-notices">
        {!KIV.config.isMobile() && <DeferredPayerNotice />}
        <AnswersNotice person={selectedUser} isAnsweredBefore={isAnsweredBefore} />
      </div>
    </>
  );
}

function DeferredPayerNotice() {
  const person = useDeferred((state) => state.userSelect.selectedUser);
  const { insuranceid, insuranceTitle } = useDeferred((state) => state.global.deferredObject);
  return <PayerNotice person={person} insuranceid={insuranceid} title={String(insuranceTitle ?? "")} isChosen />;
}

function DeferredConfirmButton() {
  const KIV = useKiv();
  const dispatch = useDeferredDispatch();
  const { usersList, selectedUser } = useDeferred((state) => state.userSelect);
  const onClick = () => void dispatch(bookDeferred(KIV));
  const button = { onClick, children: t("Deferred Resume Confirm"), e2eid: "deferred-confirm" };
  if (!KIV.config.isMobile()) return <UiButton {...button} />;
  const people = KIV.isAdminLoggedIn() && selectedUser ? [selectedUser] : usersList;
  const about = (
    <AppointmentFor people={people} chosen={selectedUser?.id}>
      <DeferredPayerNotice />
    </AppointmentFor>
  );
  return <UiStickyButton about={about} {...button} />;
}
