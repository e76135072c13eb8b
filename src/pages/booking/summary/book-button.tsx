import { showCents } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { UiBookButton, UiButton, UiStickyButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { deadlineToBook, inTime } from "../../../records/payment-deadline.ts";
import { ConfirmActionDialog } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import type { Availability } from "../../../visit/slot.ts";
import { type AvailabilitiesState, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import { book } from "../book.ts";
import { cancelRetry, retryInsert } from "../insert.ts";
import { BOOKED_PATIENT, BookedPatient } from "../patient/index.ts";
import { isCardMissing, isPrepaymentDue, isPriceVisible, prepaymentOf, priceInMode } from "../rules.ts";
import { validateBookingData } from "../validation.ts";
import { BOOKED_VISIT } from "./info.tsx";

/** Whoever comes here by keyboard has heard nothing of the visit that the page shows. */
const WHAT_IS_BOOKED = `${BOOKED_PATIENT} ${BOOKED_VISIT}`;

const PLACE = "qv-js-open-dialog-book";

export function BookButton() {
  return (
    <div className={`${PLACE} qv-summary__book`}>
      <RetryInsertDialog />
      <ButtonForPayment />
    </div>
  );
}

function ButtonForPayment() {
  const KIV = useKiv();
  const slots = useAvailabilities((state) => state.selectedAvailabilities);
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  // While a coupon is being checked it is open what the appointment costs, and staff have to see whom they book for.
  const isDisabled = useAvailabilities(
    ({ bookingData, coupon, searchPatient }) =>
      empty(bookingData.userid) ||
      coupon.isLoading ||
      searchPatient.patient.status === ApiStatus.pending ||
      (KIV.isAdminLoggedIn() && !searchPatient.selectedUser),
  );
  const label = useAvailabilities((state) => labelFor(KIV, state));
  const send = useStoreAction(book);
  const validate = useStoreAction(validateBookingData);
  if (slots.length === 0) return null;
  const about = <BookedPatient />;
  const button = { onClick: () => void send(), disabled: isDisabled, describedBy: WHAT_IS_BOOKED };
  if (prepaymentOf(KIV, slots) > 0) {
    const texts = prepaymentTexts(KIV, slots, isMultiple);
    return <UiBookButton data={texts} about={about} validate={validate} {...button} />;
  }
  if (KIV.config.isMobile()) {
    return (
      <UiStickyButton about={about} {...button} e2eid="summary-book-btn">
        {label}
      </UiStickyButton>
    );
  }
  return (
    <>
      {about}
      <UiButton {...button} e2eid="summary-book-btn">
        {label}
      </UiButton>
    </>
  );
}

/** "Book and pay € 60" */
const bookAndPay = (KIV: Kiv, cents: number): string => `${t("Kiv Book and Pay")} ${showCents(KIV, cents)}`;

function labelFor(KIV: Kiv, state: AvailabilitiesState): string {
  const { bookingMode, selectedAvailabilities } = state;
  const [slot] = selectedAvailabilities;
  if (isCardMissing(KIV, state)) return t("Kiv Add Payment Method");
  // Nobody pays online at the front desk.
  const price = slot && bookingMode === "PAY" && !KIV.isAdminLoggedIn() ? priceInMode(slot, "PAY") : 0;
  if (!slot || price === 0) return t("Kiv Book Button");
  return isPriceVisible(KIV, slot) ? bookAndPay(KIV, price) : t("Kiv Book and Pay");
}

function prepaymentDescription(KIV: Kiv, due: Availability[], isMultiple: boolean): string {
  const deadline = deadlineToBook(KIV, due);
  const bills = due.map((one) => `${serviceName(one)} (${showCents(KIV, priceInMode(one, "PAY"))})`).join(", ");
  const several = isMultiple ? ": several" : "";
  if (KIV.config.isPortalInstance()) return t(`Kiv Prepayment Required Description Default Portal${several}`, [bills]);
  return deadline === undefined
    ? t(`Kiv Prepayment Required Description Default${several}`, [bills])
    : t(`Kiv Prepayment Required Description Custom${several}`, [...inTime(KIV, deadline), bills]);
}

/** Whoever has to pay at once reads the sum also where the clinic hides its prices. */
function prepaymentTexts(KIV: Kiv, slots: Availability[], isMultiple: boolean) {
  const due = slots.filter(isPrepaymentDue);
  return {
    title: t("Kiv Prepayment Required"),
    description: prepaymentDescription(KIV, due, isMultiple),
    firstStepButtonTitle: bookAndPay(KIV, prepaymentOf(KIV, slots)),
    // Several are paid one by one, from the list of appointments.
    secondStepButtonTitle: due.length > 1 ? t("Kiv Book Button") : t("Kiv Book and Pay Confirm"),
  };
}

/** The platform has too much to do, and the patient decides whether to wait. */
function RetryInsertDialog() {
  const isOpen = useAvailabilities((state) => state.retryInsertReservation.showDialog);
  const retry = useStoreAction(retryInsert);
  const cancel = useStoreAction(cancelRetry);
  return (
    <ConfirmActionDialog
      open={isOpen}
      title={t("Kiv Request Not Available")}
      confirmButtonLabel={t("Kiv Request Retry")}
      confirmAction={() => void retry()}
      cancelButtonLabel={t("Kiv Request Cancel")}
      cancelAction={() => cancel()}
    />
  );
}
