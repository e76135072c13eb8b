/*
 * Shows a request to the clinic with its summary, the choice of the patient and the form, and
 * sends it on confirmation. The page loads the fields when it mounts, and the status of that load
 * decides between a spinner, an error with a retry, and the form. Values live in the page's store;
 * the page asks the store to save them when it is hidden, reloaded or left, or when the user signs
 * out. Navigation, selection and sending are dispatched as actions that receive KIV.
 */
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
import { getBookingDraft } from "../../../scheduling/booking-draft.ts";
import { getBookableUsers } from "../../../scheduling/store/index.ts";
import { PageBackButton, SvgSpinner, useHeaderBackButton, useHideBottomBar } from "../../../shell/components/index.ts";
import { setDocumentTitle } from "../../../shell/document-title.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { FamilyPatientChoice } from "../patient/family-patient-choice.tsx";
import { PatientInsuranceWarning } from "../patient/insurance-warning.tsx";
import { KeptValuesNotice } from "../patient/kept-values-notice.tsx";
import { PatientAboveButton } from "../patient/patient-above-button.tsx";
import { useSaveFormOnReloadOrSignOut } from "../use-save-form-on-reload-or-sign-out.ts";
import { useSaveFormWhileHidden } from "../use-save-form-while-hidden.ts";
import { bookDeferred } from "./book-deferred.ts";
import { DeferredStaffPatientChoice } from "./deferred-staff-patient-choice.tsx";
import {
  DeferredAdditionalInfoTitle,
  DeferredContactSection,
  DeferredCustomFieldsSection,
  DeferredPrescriptionSection,
  DeferredRequiredNote,
} from "./form-sections.tsx";
import {
  leaveDeferredToSearch,
  openNewPatientPage,
  returnToOriginalSearch,
  selectBookableUser,
} from "./request-actions.ts";
import { loadRequestForm, saveRequestFormUnlessSending } from "./request-form.ts";
import { hasRequestFormValues, setPeople, useDeferredRequestDispatch, useDeferredRequestState } from "./store.ts";
import "../patient/patient.css";
import "../summary/summary.css";

/**
 * Hides the bottom bar and adds a back button to the header. Adds no back button if the request's insurance differs
 * from that of the search, because the page then shows a banner with its own back button.
 */
function useRequestPageNavigation(): void {
  const KIV = useKiv();
  const dispatch = useDeferredRequestDispatch();
  const isOtherInsurance = useDeferredRequestState((state) =>
    Boolean(state.global.deferredObject.originInsuranceTitle),
  );
  // The hook is called in either case, with undefined for no button, because React does not allow
  // hooks to be called conditionally.
  useHeaderBackButton(isOtherInsurance ? undefined : () => void dispatch(leaveDeferredToSearch(KIV)));
  useHideBottomBar();
}

/** The page on which a user completes a request to the clinic before sending it. */
export function DeferredRequestPage() {
  const KIV = useKiv();
  const dispatch = useDeferredRequestDispatch();
  const fieldsStatus = useDeferredRequestState((state) => state.requestFields.getRequestFieldsApi.status);
  const isSending = useDeferredRequestState((state) => state.global.bookDeferredApi.status === ApiStatus.pending);
  const isOtherInsurance = useDeferredRequestState((state) =>
    Boolean(state.global.deferredObject.originInsuranceTitle),
  );
  useRequestPageNavigation();
  // `void` keeps the effect from returning the dispatched promise, since React takes an effect's
  // return value for its cleanup function.
  useEffect(() => void dispatch(loadRequestForm(KIV)), [KIV, dispatch]);
  useEffect(() => setDocumentTitle(KIV, t("Deferred Demo Page Title")), [KIV]);
  const saveForm = () => dispatch(saveRequestFormUnlessSending(KIV));
  useSaveFormOnReloadOrSignOut(saveForm);
  // Saving while hidden starts once the load has succeeded; before that, or after a failed load,
  // there are no loaded fields to save.
  useSaveFormWhileHidden(fieldsStatus === ApiStatus.fulfilled, saveForm);
  // The effect does nothing on mount and works through its cleanup. A layout effect's cleanup runs
  // synchronously while React removes the page, whereas that of useEffect may come later. The
  // draft tells whether the request is still open: once it is gone, saving would bring a finished
  // request back.
  useLayoutEffect(
    () => () => {
      // Saves the form when the user leaves the page, unless the request was sent or cancelled.
      if (getBookingDraft(KIV, "request")) dispatch(saveRequestFormUnlessSending(KIV));
    },
    [KIV, dispatch],
  );

  // The initial status counts as loading because the first render comes before the effect that
  // starts the load; otherwise an empty form would appear for a moment. While the request is being
  // sent, the spinner also replaces the confirm button, so it cannot be pressed twice. The hooks
  // above must stay before this return.
  if (isSending || fieldsStatus === ApiStatus.initial || fieldsStatus === ApiStatus.pending) {
    return <SvgSpinner size="large" />;
  }
  return (
    <div className="qv-summary">
      {isOtherInsurance ? <DeferredInsuranceBanner /> : <ChangeSearchButton />}
      <h1 className="qv-page-title">{t("Deferred Demo Page Title")}</h1>
      <div className="qv-summary__sections">
        <RequestSummary />
        <UiDivider />
        {KIV.isAdminLoggedIn() ? <DeferredStaffPatientChoice /> : <DeferredBookFor />}
        {fieldsStatus === ApiStatus.rejected ? <FormLoadError /> : <RequestForm />}
      </div>
    </div>
  );
}

/**
 * The confirm button is part of the form, not of the page: if the fields fail to load,
 * FormLoadError takes the place of both, and an incomplete request cannot be confirmed.
 */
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

/** Offers to load the fields again. Without them, the clinic would refuse the request or lack information. */
function FormLoadError() {
  // The retry dispatches the same action as the page does on mount. The summary and the choice of
  // the patient stay visible around this message.
  const KIV = useKiv();
  const dispatch = useDeferredRequestDispatch();
  return (
    <>
      <UiNotice type="warning">{t("Kiv Request Not Prepared")}</UiNotice>
      <UiButton onClick={() => void dispatch(loadRequestForm(KIV))}>{t("Kiv Request Retry")}</UiButton>
    </>
  );
}

function ChangeSearchButton() {
  const KIV = useKiv();
  const dispatch = useDeferredRequestDispatch();
  return <PageBackButton onClick={() => dispatch(leaveDeferredToSearch(KIV))}>{t("KIV Change Search")}</PageBackButton>;
}

/** Shown if the request is for another insurance than the search. */
function DeferredInsuranceBanner() {
  const KIV = useKiv();
  const dispatch = useDeferredRequestDispatch();
  const { insuranceTitle, originInsuranceTitle } = useDeferredRequestState((state) => state.global.deferredObject);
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

/**
 * Without a text the whole line is left out, details included: an area with an address but no
 * title shows neither.
 */
const RequestSummaryLine = ({ icon, text, details }: { icon: UiIconName; text?: string; details?: string }) =>
  text ? (
    <div className="qv-summary__line">
      <UiIcon name={icon} size="ml" color="primary" />
      <div>
        {text}
        {details && <div className="qv-summary__about">{details}</div>}
      </div>
    </div>
  ) : null;

/**
 * Shows nothing until the store has a summary. The heading needs an activity or a typology, and
 * the lines below it decide for themselves whether they appear.
 */
function RequestSummary() {
  const info = useDeferredRequestState((state) => state.global.summaryInfo);
  if (!info) return null;
  return (
    <div className="qv-summary__info" data-e2eid="deferred-summary-info">
      {(info.activity || info.typology) && (
        <h2 className="qv-summary__service">
          {info.activity}
          {info.typology && <div className="qv-summary__about">{info.typology}</div>}
        </h2>
      )}
      <RequestSummaryLine icon="UserDoctorSolid" text={info.resource} />
      <RequestSummaryLine icon="ShieldLight" text={info.insurance} />
      <RequestSummaryLine icon="BuildingLight" text={info.areaTitle} details={info.areaAddress} />
    </div>
  );
}

function DeferredBookFor() {
  const KIV = useKiv();
  const dispatch = useDeferredRequestDispatch();
  const { usersList, selectedUser } = useDeferredRequestState((state) => state.userSelect);
  const { user_idnumber } = useDeferredRequestState((state) => state.global.deferredObject);
  // Both conditions are needed: the notice is about values from before, so it goes away once the
  // form no longer holds any.
  const hadValuesBefore = useDeferredRequestState(
    (state) => state.requestFields.hadValuesBefore && hasRequestFormValues(state),
  );
  // A change to the family, such as an added member, refreshes the people on offer without
  // reloading the form. Other kinds of changed data are ignored.
  useAppEvent("data:changed", (data) => {
    if (data === "family" && !KIV.isAdminLoggedIn()) dispatch(setPeople(getBookableUsers(KIV)));
  });
  // The hint appears while nobody is selected, and its text depends on whether the request carries
  // a user_idnumber. The insurance warning is left out here on mobile, where DeferredConfirmButton
  // shows it above the sticky button instead.
  return (
    <>
      <FamilyPatientChoice
        title={t("KIV Book For")}
        people={usersList}
        chosenUserid={selectedUser?.id}
        hint={selectedUser ? undefined : t(empty(user_idnumber) ? "User is required." : "Kiv Book For Prescribed")}
        onChoose={(id) => dispatch(selectBookableUser(KIV, id))}
        onAdd={() => dispatch(openNewPatientPage(KIV, "profile/family/new"))}
      />
      <div className="qv-patient-notices">
        {!KIV.config.isMobile() && <PatientInsuranceWarningForRequest />}
        <KeptValuesNotice person={selectedUser} hadValuesBefore={hadValuesBefore} />
      </div>
    </>
  );
}

function PatientInsuranceWarningForRequest() {
  const person = useDeferredRequestState((state) => state.userSelect.selectedUser);
  // The fallback to an empty string keeps String from turning a missing title into the word
  // "undefined".
  const { insuranceid, insuranceTitle } = useDeferredRequestState((state) => state.global.deferredObject);
  return (
    <PatientInsuranceWarning person={person} insuranceid={insuranceid} title={String(insuranceTitle ?? "")} isChosen />
  );
}

function DeferredConfirmButton() {
  const KIV = useKiv();
  const dispatch = useDeferredRequestDispatch();
  const { usersList, selectedUser } = useDeferredRequestState((state) => state.userSelect);
  const onClick = () => void dispatch(bookDeferred(KIV));
  // The same properties serve both variants, so the desktop and the mobile button cannot differ in
  // action, text or test id.
  const button = { onClick, children: t("Deferred Resume Confirm"), e2eid: "deferred-confirm" };
  if (!KIV.config.isMobile()) return <UiButton {...button} />;
  // For staff, the selected patient is the only person to show. Patients get the whole list, in
  // which chosenUserid marks the choice; staff who have selected nobody get the list as well.
  const people = KIV.isAdminLoggedIn() && selectedUser ? [selectedUser] : usersList;
  const about = (
    <PatientAboveButton people={people} chosenUserid={selectedUser?.id}>
      <PatientInsuranceWarningForRequest />
    </PatientAboveButton>
  );
  return <UiStickyButton contentAbove={about} {...button} />;
}
