import type { Kiv } from "../../../core/kiv.ts";
import { UiBookButton, UiButton, UiStickyButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ConfirmActionDialog } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { Availability } from "../../../visit/slot.ts";
import { useAvailabilities, useStoreAction } from "../../../visit/store/index.ts";
import { book } from "../book.ts";
import { cancelRetry, retryInsert } from "../insert.ts";
import { isPaymentCompulsory, isPaymentMethodRequired } from "../rules.ts";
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
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const slot = useAvailabilities((state) => state.selectedAvailabilities[0]);
  // While a coupon is being checked it is open what the appointment costs.
  const isDisabled = useAvailabilities((state) => empty(state.bookingData.userid) || state.coupon.isLoading);
  const send = useStoreAction(book);
  const validate = useStoreAction(validateBookingData);
  if (!slot) return null;
  const onClick = () => void send();
  if (isPaymentCompulsory(slot) && !KIV.isAdminLoggedIn()) {
    return <UiBookButton data={prepaymentTexts(KIV)} validate={validate} onClick={onClick} disabled={isDisabled} />;
  }
  const Button = KIV.config.isMobile() ? UiStickyButton : UiButton;
  return (
    <Button onClick={onClick} disabled={isDisabled} e2eid="summary-book-btn">
      {t(labelFor(KIV, slot, isMultiple))}
    </Button>
  );
}

const labelFor = (KIV: Kiv, slot: Availability, isMultiple: boolean) =>
  !isMultiple && isPaymentMethodRequired(KIV, slot) ? "Kiv Add Payment Method" : "Kiv Book Button";

function prepaymentDescription(KIV: Kiv): string {
  if (KIV.config.isPortalInstance()) return t("Kiv Prepayment Required Description Default Portal");
  const { enabled, advance } =
    KIV.config.getInstanceConfig("reservationPaymentPolicy")?.patientCancellationIfNotPaidWithin ?? {};
  return empty(enabled)
    ? t("Kiv Prepayment Required Description Default")
    : t("Kiv Prepayment Required Description Custom", [advance]);
}

const prepaymentTexts = (KIV: Kiv) => ({
  title: t("Kiv Prepayment Required"),
  description: prepaymentDescription(KIV),
  firstStepButtonTitle: t("Kiv Book and Pay"),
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
      openDialogButtonClass={PLACE}
    />
  );
}
