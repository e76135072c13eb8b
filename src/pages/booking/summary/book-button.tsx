/*
 * Renders the part of the summary that starts a booking: the button and the dialog that offers a
 * retry. `BookOrPayButton` reads the slots, the mode and the patient from the store and picks one
 * of three buttons, which share the same click handler, disabled state and description. A
 * prepayment leads to a button with two steps, whose texts come from `getPrepaymentTexts`;
 * otherwise `getButtonLabel` supplies the label. The booking itself is left to the store actions
 * `book`, `retryInsert` and `cancelRetry`.
 */
import { formatPriceFromCents } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { UiBookButton, UiButton, UiStickyButton, useKiv } from "../../../kit/index.ts";
import { getDeadlineTextValues, getPaymentDeadlineIfBookedNow } from "../../../records/payment-deadline.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import { type AvailabilitiesState, useAvailabilities, useStoreAction } from "../../../scheduling/store/index.ts";
import { ConfirmActionDialog } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { book } from "../book.ts";
import { cancelRetry, retryInsert } from "../insert-reservation.ts";
import { ChosenPatientAboveButton, PATIENT_ABOVE_BUTTON_ELEMENT_ID } from "../patient/index.ts";
import {
  getPriceForPaymentMode,
  getTotalPrepayment,
  isPaymentCardMissing,
  isPrepaymentDue,
  isPriceVisible,
} from "../rules.ts";
import { validateBookingData } from "../validation.ts";
import { SUMMARY_INFO_ELEMENT_ID } from "./summary-info.tsx";

/** Describes the button with patient and appointment, because keyboard users may not have read the page before. */
const DESCRIPTION_IDS = `${PATIENT_ABOVE_BUTTON_ELEMENT_ID} ${SUMMARY_INFO_ELEMENT_ID}`;

const DIALOG_ANCHOR_CLASS = "qv-js-open-dialog-book";

/**
 * The dialog is a sibling of the button, not its child, because `BookOrPayButton` renders nothing
 * without slots and the dialog must not depend on that.
 */
export function BookButton() {
  return (
    <div className={`${DIALOG_ANCHOR_CLASS} qv-summary__book`}>
      <RetryInsertDialog />
      <BookOrPayButton />
    </div>
  );
}

function BookOrPayButton() {
  const KIV = useKiv();
  const slots = useAvailabilities((state) => state.selectedAvailabilities);
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  // Disables the button until a patient is chosen and staff see the patient's name. Also disables the button while the
  // coupon is checked, because the price may change.
  const isDisabled = useAvailabilities(
    ({ bookingData, coupon, searchPatient }) =>
      empty(bookingData.userid) ||
      coupon.isLoading ||
      searchPatient.patient.status === ApiStatus.pending ||
      (KIV.isAdminLoggedIn() && !searchPatient.selectedUser),
  );
  const label = useAvailabilities((state) => getButtonLabel(KIV, state));
  const bookSlots = useStoreAction(book);
  const validate = useStoreAction(validateBookingData);
  // Has to stay below the hooks, because React needs the same hooks in the same order on each
  // render.
  if (slots.length === 0) return null;
  const about = <ChosenPatientAboveButton />;
  const button = { onClick: () => void bookSlots(), disabled: isDisabled, describedBy: DESCRIPTION_IDS };
  // Comes before the mobile check, so a prepayment gets the button with two steps on phones too.
  // `label` is not used in this case, and only this button receives `validate` separately.
  if (getTotalPrepayment(KIV, slots) > 0) {
    const texts = getPrepaymentTexts(KIV, slots, isMultiple);
    return <UiBookButton data={texts} contentAbove={about} validate={validate} {...button} />;
  }
  if (KIV.config.isMobile()) {
    return (
      <UiStickyButton contentAbove={about} {...button} e2eid="summary-book-btn">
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

/** Returns a text such as "Book and pay € 60". */
const getBookAndPayLabel = (KIV: Kiv, cents: number): string =>
  `${t("Kiv Book and Pay")} ${formatPriceFromCents(KIV, cents)}`;

/**
 * The order of the checks matters: a missing card wins over any price, because it has to be added
 * before the booking. After that only the first slot counts. In `PAY` mode, a patient whose slot
 * costs 6000 cents sees the amount if prices are visible, and the same wording without it if they
 * are hidden. No slot, another mode, a staff login or a price of 0 all lead to the plain book
 * label.
 */
function getButtonLabel(KIV: Kiv, state: AvailabilitiesState): string {
  const { bookingMode, selectedAvailabilities } = state;
  const [slot] = selectedAvailabilities;
  if (isPaymentCardMissing(KIV, state)) return t("Kiv Add Payment Method");
  // Staff cannot pay online.
  const price = slot && bookingMode === "PAY" && !KIV.isAdminLoggedIn() ? getPriceForPaymentMode(slot, "PAY") : 0;
  if (!slot || price === 0) return t("Kiv Book Button");
  return isPriceVisible(KIV, slot) ? getBookAndPayLabel(KIV, price) : t("Kiv Book and Pay");
}

/**
 * Picks the translation in two steps. The portal text comes first and never mentions a deadline;
 * elsewhere the text depends on whether there is one. The suffix follows `isMultiple`, not the
 * number of due slots, so a booking of two appointments with one prepayment still uses the `:
 * several` text. The deadline values must stay in front of the service list, because the
 * translation receives them by position.
 */
function getPrepaymentDescription(KIV: Kiv, dueSlots: Availability[], isMultiple: boolean): string {
  const deadline = getPaymentDeadlineIfBookedNow(KIV, dueSlots);
  const serviceList = dueSlots
    .map((slot) => `${getServiceName(slot)} (${formatPriceFromCents(KIV, getPriceForPaymentMode(slot, "PAY"))})`)
    .join(", ");
  const keySuffix = isMultiple ? ": several" : "";
  if (KIV.config.isPortalInstance())
    return t(`Kiv Prepayment Required Description Default Portal${keySuffix}`, [serviceList]);
  return deadline === undefined
    ? t(`Kiv Prepayment Required Description Default${keySuffix}`, [serviceList])
    : t(`Kiv Prepayment Required Description Custom${keySuffix}`, [
        ...getDeadlineTextValues(KIV, deadline),
        serviceList,
      ]);
}

/** The texts contain the amount even if the clinic hides its prices, because the patient has to pay in advance. */
function getPrepaymentTexts(KIV: Kiv, slots: Availability[], isMultiple: boolean) {
  // The description names only the slots that are due, while the total is calculated from all
  // slots. With two slots of which one is due, the list has one entry and the second step still
  // offers to book and pay.
  const dueSlots = slots.filter(isPrepaymentDue);
  return {
    title: t("Kiv Prepayment Required"),
    description: getPrepaymentDescription(KIV, dueSlots, isMultiple),
    firstStepButtonTitle: getBookAndPayLabel(KIV, getTotalPrepayment(KIV, slots)),
    // Several appointments are paid later, one by one, from the list of appointments.
    secondStepButtonTitle: dueSlots.length > 1 ? t("Kiv Book Button") : t("Kiv Book and Pay Confirm"),
  };
}

/** Asks whether to retry if the platform is too busy. */
function RetryInsertDialog() {
  // The open state lives in the store, so that other code can close the dialog as well:
  // `waitForIdleStore` does so when another summary is opened, and gives up the waiting booking.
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
