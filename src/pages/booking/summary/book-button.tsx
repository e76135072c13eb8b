import { showCents } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { isPatientMissing } from "../../../kit/clinic/patient-search.ts";
import { UiBookButton, UiButton, UiStickyButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ConfirmActionDialog } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { Availability } from "../../../visit/slot.ts";
import { type AvailabilitiesState, useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import { book } from "../book.ts";
import { cancelRetry, retryInsert } from "../insert.ts";
import { isCardMissing, isPaymentCompulsory, isPriceVisible, paymentDeadline, priceInMode } from "../rules.ts";
import { validateBookingData } from "../validation.ts";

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
  const slot = useAvailabilities((state) => state.selectedAvailabilities[0]);
  // While a coupon is being checked it is open what the appointment costs.
  const isDisabled = useAvailabilities(
    ({ bookingData, coupon, searchPatient }) =>
      empty(bookingData.userid) || coupon.isLoading || isPatientMissing(searchPatient),
  );
  const label = useAvailabilities((state) => labelFor(KIV, state));
  const send = useStoreAction(book);
  const validate = useStoreAction(validateBookingData);
  if (!slot) return null;
  const onClick = () => void send();
  if (isPaymentCompulsory(slot) && !KIV.isAdminLoggedIn()) {
    return (
      <UiBookButton data={prepaymentTexts(KIV, slot)} validate={validate} onClick={onClick} disabled={isDisabled} />
    );
  }
  const Button = KIV.config.isMobile() ? UiStickyButton : UiButton;
  return (
    <Button onClick={onClick} disabled={isDisabled} e2eid="summary-book-btn">
      {label}
    </Button>
  );
}

/** "Book and pay € 60". Whoever has to pay at once reads the sum also where the clinic hides its prices. */
function bookAndPay(KIV: Kiv, slot: Availability): string {
  const price = priceInMode(slot, "PAY");
  const isTold = price > 0 && (isPaymentCompulsory(slot) || isPriceVisible(KIV, slot));
  return isTold ? `${t("Kiv Book and Pay")} ${showCents(KIV, price)}` : t("Kiv Book and Pay");
}

function labelFor(KIV: Kiv, state: AvailabilitiesState): string {
  const { bookingMode, selectedAvailabilities } = state;
  const [slot] = selectedAvailabilities;
  if (isCardMissing(KIV, state)) return t("Kiv Add Payment Method");
  // Nobody pays online at the front desk.
  const paysNow = slot && bookingMode === "PAY" && !KIV.isAdminLoggedIn() && priceInMode(slot, "PAY") > 0;
  return paysNow ? bookAndPay(KIV, slot) : t("Kiv Book Button");
}

function prepaymentDescription(KIV: Kiv): string {
  if (KIV.config.isPortalInstance()) return t("Kiv Prepayment Required Description Default Portal");
  const deadline = paymentDeadline(KIV);
  return deadline === undefined
    ? t("Kiv Prepayment Required Description Default")
    : t("Kiv Prepayment Required Description Custom", [deadline]);
}

const prepaymentTexts = (KIV: Kiv, slot: Availability) => ({
  title: t("Kiv Prepayment Required"),
  description: prepaymentDescription(KIV),
  firstStepButtonTitle: bookAndPay(KIV, slot),
  secondStepButtonTitle: t("Kiv Book and Pay Confirm"),
});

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
