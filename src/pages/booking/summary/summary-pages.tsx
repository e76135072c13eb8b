/*
 * Assembles the full booking page and the page for patients who can only send a request. Both
 * share the back link, the banners, the title and the slot details, but end in different buttons.
 * The sections stand in the order in which they appear on the screen, and the conditions in
 * SummaryPage and BookingForm decide which of them a user gets.
 */
import { useEffect } from "react";
import { UiDivider, UiNotice, UiText, useKiv } from "../../../kit/index.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { PageBackButton } from "../../../shell/components/index.ts";
import { setDocumentTitle } from "../../../shell/document-title.ts";
import { t } from "../../../translations/translator.ts";
import { AdditionalInfo } from "../additional/additional-info.tsx";
import { InsuranceCardNumber } from "../card-number/insurance-card-number.tsx";
import {
  AnnouncementsSection,
  BookForSection,
  CommunicationContactsSection,
  LazyOperatorPatientSection,
  PATIENT_ABOVE_BUTTON_ELEMENT_ID,
  RequiredFieldsNote,
  UntrustedRequestPatient,
  WaitingListCheckbox,
} from "../patient/index.ts";
import { PaymentOptions } from "../payment-options/payment-options.tsx";
import { PrivacyConsent } from "../privacy/privacy-consent.tsx";
import {
  isPrescriptionIgnoredForMultiple,
  isRequiredPaymentBlocked,
  isSearchedPrescriptionUnused,
  returnToAvailabilities,
} from "../rules.ts";
import { UntrustedRequestButton } from "../untrusted/request-button.tsx";
import { ALERT_ANCHOR_CLASS, SummaryAlertDialog, SummaryBanners } from "./banners.tsx";
import { BookButton } from "./book-button.tsx";
import { SummaryInfo } from "./summary-info.tsx";

/**
 * Reads the search criteria from the store and hands them back through returnToAvailabilities,
 * together with the flag for several services.
 */
function ChangeSlotLink() {
  const KIV = useKiv();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const criteria = useAvailabilities((state) => state.querystring);
  return (
    <PageBackButton onClick={() => returnToAvailabilities(KIV, isMultiple, criteria)}>
      {t("New Booking Summary Change Slot")}
    </PageBackButton>
  );
}

/**
 * The element that describes the heading is rendered elsewhere, so its id comes from the patient
 * module and is not typed here.
 */
function PageTitle({ children }: { children: string }) {
  const KIV = useKiv();
  // The effect depends on the text, so a changed text also reaches the document title.
  useEffect(() => setDocumentTitle(KIV, children), [KIV, children]);
  return (
    <div className={ALERT_ANCHOR_CLASS}>
      <h1 className="qv-page-title" aria-describedby={PATIENT_ABOVE_BUTTON_ELEMENT_ID}>
        {children}
      </h1>
    </div>
  );
}

/**
 * Shown only when payment is not blocked. Staff do not get BookForSection, because SummaryPage
 * gives them a patient section at the top instead.
 */
function BookingForm() {
  const KIV = useKiv();
  // Needs the whole state, while the check for the notice below gets by with the selected slots.
  const showsIgnoredWarning = useAvailabilities((state) => isPrescriptionIgnoredForMultiple(KIV, state));
  const showsUnusedNotice = useAvailabilities((state) =>
    isSearchedPrescriptionUnused(KIV, state.selectedAvailabilities),
  );
  return (
    <>
      <UiDivider />
      <WaitingListCheckbox />
      <AnnouncementsSection />
      {!KIV.isAdminLoggedIn() && <BookForSection />}
      {showsIgnoredWarning && <UiNotice type="warning">{t("Kiv Prescription Left Out")}</UiNotice>}
      {showsUnusedNotice && <UiNotice>{t("Kiv Prescription Unused")}</UiNotice>}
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
  // True takes away BookingForm and with it the book button, so a patient who must prepay but may
  // not pay online cannot book. A slot that can also be paid at the clinic does not block the
  // form.
  const isPaymentBlocked = useAvailabilities((state) => isRequiredPaymentBlocked(KIV, state.selectedAvailabilities));
  // Without the form there is nothing to book a patient for, so the patient section disappears
  // too.
  const canChoosePatient = KIV.isAdminLoggedIn() && !isPaymentBlocked;
  return (
    <div className="qv-summary">
      <ChangeSlotLink />
      <SummaryBanners />
      <SummaryAlertDialog />
      <PageTitle>{t("Book an appointment")}</PageTitle>
      {/* Shows a notice instead of the form if the patient may not make the required prepayment. */}
      {isPaymentBlocked && <UiNotice type="warning">{t("Kiv Prepayment Barred")}</UiNotice>}
      <div className="qv-summary__sections" data-e2eid="summary-info-container">
        {/*
         * Staff choose the patient at the top of the page, where the results of the patient search have enough space.
         */}
        {canChoosePatient && <LazyOperatorPatientSection />}
        <SummaryInfo />
        {!isPaymentBlocked && <BookingForm />}
      </div>
    </div>
  );
}

/** For patients who may only request the chosen slot from the clinic. */
export const UntrustedSummaryPage = () => (
  <div className="qv-summary">
    <ChangeSlotLink />
    <SummaryBanners />
    <PageTitle>{t("Deferred Demo Page Title")}</PageTitle>
    <UiNotice>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
      <UiText size="medium" dangerouslySetInnerHTML={t("Untrustable Alert Text")} />
    </UiNotice>
    <div className="qv-summary__sections">
      <SummaryInfo />
      <UiDivider />
      <AnnouncementsSection />
      <UntrustedRequestPatient />
      <AdditionalInfo untrusted />
      <UntrustedRequestButton />
    </div>
  </div>
);
