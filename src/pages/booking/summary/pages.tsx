/*
 * Lays out two forms of the summary page: one that books and one that only sends a request to the
 * clinic. Both put the same link back, banners and slot details around their own sections. The
 * parts get little or nothing through props and read the store and KIV themselves, so the pages
 * mainly decide which parts appear. A required payment that the user cannot make takes away the
 * whole form, button included.
 */
import { useEffect } from "react";
import { UiDivider, UiNotice, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { WayBack } from "../../../shell/components/index.ts";
import { nameWindow } from "../../../shell/window-name.ts";
import { useAvailabilities } from "../../../visit/store/index.ts";
import { AdditionalInfo } from "../additional/additional-info.tsx";
import { InsuranceCardNumber } from "../card-number/insurance-card-number.tsx";
import {
  AnnouncementsSection,
  AskedForRelative,
  BOOKED_PATIENT,
  BookForSection,
  CommunicationContactsSection,
  OperatorPatientSection,
  RequiredFieldsNote,
  WaitingListCheckbox,
} from "../patient/index.ts";
import { PaymentOptions } from "../payment-options/payment-options.tsx";
import { PrivacyConsent } from "../privacy/privacy-consent.tsx";
import { isPrescriptionLeftOut, isPrescriptionUnused, isUnpayable, returnToAvailabilities } from "../rules.ts";
import { UntrustedRequestButton } from "../untrusted/request-button.tsx";
import { ALERT_PLACE, SummaryAlertDialog, SummaryBanners } from "./banners.tsx";
import { BookButton } from "./book-button.tsx";
import { SummaryInfo } from "./info.tsx";

/**
 * Shared by both pages. The query is read from the store, not from the current address.
 */
function ChangeSlotLink() {
  const KIV = useKiv();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const query = useAvailabilities((state) => state.querystring);
  return (
    <WayBack onClick={() => returnToAvailabilities(KIV, isMultiple, query)}>
      {t("New Booking Summary Change Slot")}
    </WayBack>
  );
}

/**
 * Takes a plain string because the same text is both the heading and the argument of nameWindow,
 * in an effect that runs again when the text changes.
 */
function Title({ children }: { children: string }) {
  const KIV = useKiv();
  useEffect(() => nameWindow(KIV, children), [KIV, children]);
  return (
    <div className={ALERT_PLACE}>
      <h1 className="qv-page-title" aria-describedby={BOOKED_PATIENT}>
        {children}
      </h1>
    </div>
  );
}

/** What the patient fills in, and the button that books. */
function BookingForm() {
  const KIV = useKiv();
  // This check gets the whole state, whereas the next one gets the selected slots alone. Each
  // selector reduces the state to its answer, so other changes in the store do not render the form
  // again on their account.
  const isPrescriptionMissing = useAvailabilities((state) => isPrescriptionLeftOut(KIV, state));
  const isUnprescribed = useAvailabilities((state) => isPrescriptionUnused(KIV, state.selectedAvailabilities));
  return (
    <>
      <UiDivider />
      <WaitingListCheckbox />
      <AnnouncementsSection />
      {!KIV.isAdminLoggedIn() && <BookForSection />}
      {isPrescriptionMissing && <UiNotice type="warning">{t("Kiv Prescription Left Out")}</UiNotice>}
      {isUnprescribed && <UiNotice>{t("Kiv Prescription Unused")}</UiNotice>}
      <InsuranceCardNumber />
      <CommunicationContactsSection />
      <AdditionalInfo />
      <PaymentOptions />
      <PrivacyConsent />
      <RequiredFieldsNote />
      <BookButton />
    </>
  );
}

export function SummaryPage() {
  const KIV = useKiv();
  // One answer drives the notice, the patient section for staff and the form, so the page cannot
  // show the notice and the book button together.
  const cannotPay = useAvailabilities((state) => isUnpayable(KIV, state.selectedAvailabilities));
  // Staff choose the patient in their own section. BookingForm leaves out BookForSection for them,
  // so the two ways to choose do not meet.
  const isStaff = KIV.isAdminLoggedIn() && !cannotPay;
  return (
    <div className="qv-summary">
      <ChangeSlotLink />
      <SummaryBanners />
      <SummaryAlertDialog />
      <Title>{t("Book an appointment")}</Title>
      {/* Nobody books what they cannot pay. */}
      {cannotPay && <UiNotice type="warning">{t("Kiv Prepayment Barred")}</UiNotice>}
      <div className="qv-summary__sections" data-e2eid="summary-info-container">
        {/* First, where a patient can be searched for with room for all of that name. */}
        {isStaff && <OperatorPatientSection />}
        <SummaryInfo />
        {!cannotPay && <BookingForm />}
      </div>
    </div>
  );
}

/** For patients who may only ask the clinic for the chosen slot. */
export const UntrustedSummaryPage = () => (
  <div className="qv-summary">
    <ChangeSlotLink />
    <SummaryBanners />
    <Title>{t("Deferred Demo Page Title")}</Title>
    <UiNotice>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
      <UiText size="medium" dangerouslySetInnerHTML={t("Untrustable Alert Text")} />
    </UiNotice>
    <div className="qv-summary__sections">
      <SummaryInfo />
      <UiDivider />
      <AnnouncementsSection />
      <AskedForRelative />
      <AdditionalInfo untrusted />
      <UntrustedRequestButton />
    </div>
  </div>
);
