import { useLayoutEffect, useRef } from "react";
import { UiButton, UiNotice, useKiv } from "../../kit/index.ts";
import { useAvailabilities, useAvailabilitiesDispatch, useStoreAction } from "../../scheduling/store/index.ts";
import { deleteUnsentForm, findUnsentForm, type UnsentForm } from "../../scheduling/unsent-forms.ts";
import { SvgSpinner, useHeaderBackButton, useHideBottomBar } from "../../shell/components/index.ts";
import { t } from "../../translations/translator.ts";
import { getPatientName } from "./booking-context.ts";
import { getUnknownResultText, isBookingInColleagueCalendar } from "./check-booking.ts";
import { checkPendingBooking, isBookingBeingSent, leavePendingBooking } from "./insert-reservation.ts";
import { getSearchedPatientId } from "./patient/initial-patient.ts";
import { returnToAvailabilities } from "./rules.ts";
import { saveFormAndSearch, saveFormUnlessSending, saveSummaryBookingData } from "./saved-booking.ts";
import { SummaryInfo } from "./summary/summary-info.tsx";
import { SummaryRoot } from "./summary/summary-root.tsx";
import { useSaveFormOnReloadOrSignOut } from "./use-save-form-on-reload-or-sign-out.ts";
import { useSaveFormWhileHidden } from "./use-save-form-while-hidden.ts";

/**
 * Hides the bottom bar, and adds a back button to the header. The button returns to the slots for the patient who was
 * chosen last.
 */
function useSummaryNavigation(): void {
  const KIV = useKiv();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const criteria = useAvailabilities((state) => state.querystring);
  useHeaderBackButton(() => returnToAvailabilities(KIV, isMultiple, criteria));
  useHideBottomBar();
}

/** Saves the form when the user leaves the summary. Also saves the search when the page reloads or the session ends. */
function useSaveBookingOnExit(): void {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  useLayoutEffect(() => () => void dispatch(saveFormUnlessSending(KIV)), [KIV, dispatch]);
  const shouldSave = useAvailabilities(
    ({ selectedAvailabilities, bookingStep: step }) =>
      step === "unknown" || (selectedAvailabilities.length > 0 && step !== "booked"),
  );
  useSaveFormOnReloadOrSignOut(() => dispatch(saveFormAndSearch(KIV)), shouldSave);
}

/**
 * Saves the form while the page is hidden. Deletes this copy when the patient returns, because its texts could otherwise
 * get into the booking of another family member.
 */
function useSaveBookingWhileHidden(): void {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const savedForm = useRef<UnsentForm>(undefined);
  const hasForm = useAvailabilities(
    ({ bookingStep, loader, selectedAvailabilities }) =>
      bookingStep === "form" && !loader && selectedAvailabilities.length > 0,
  );
  const saveForm = () => {
    dispatch(saveSummaryBookingData(KIV));
    savedForm.current = findUnsentForm(KIV, "booking");
  };
  const deleteCopy = () => {
    if (savedForm.current && findUnsentForm(KIV, "booking") === savedForm.current) deleteUnsentForm(KIV, "booking");
  };
  useSaveFormWhileHidden(hasForm, saveForm, deleteCopy);
}

/** Replaces the form while it is unknown whether the booking succeeded, so that the patient cannot book twice. */
function PendingBookingNotice() {
  const KIV = useKiv();
  const checkAgain = useStoreAction(checkPendingBooking);
  const leave = useStoreAction(leavePendingBooking);
  const isInColleagueCalendar = useAvailabilities((state) => isBookingInColleagueCalendar(KIV, state));
  const text = useAvailabilities((state) => getUnknownResultText(KIV, state));
  const patientName = useAvailabilities((state) => getPatientName(KIV, state));
  // Scrolls up, because the book button is at the end of a long form.
  useLayoutEffect(() => KIV.TM.scrollTop(), [KIV]);
  return (
    <div className="qv-summary">
      <UiNotice type="warning">
        {patientName && <strong>{patientName}: </strong>}
        {text}
      </UiNotice>
      <div className="qv-summary__sections">
        <SummaryInfo />
      </div>
      {isInColleagueCalendar ? (
        <UiButton onClick={() => leave()}>{t("New Booking Summary Change Slot")}</UiButton>
      ) : (
        <UiButton onClick={() => checkAgain()} e2eid="summary-look-again">
          {t("Kiv Booking Look Again")}
        </UiButton>
      )}
    </div>
  );
}

/** Normally the next page opens at once. This page is shown only if that has failed. */
function BookedNotice() {
  const KIV = useKiv();
  const isMultiple = useAvailabilities((state) => state.selectedAvailabilities.length > 1);
  return (
    <div className="qv-summary">
      <UiNotice type="success">{t(isMultiple ? "Kiv Bookings Found" : "Kiv Booking Found")}</UiNotice>
      <UiButton onClick={() => KIV.goToMyReservations()}>{t("Kiv Appointments")}</UiButton>
    </div>
  );
}

/** Shown if the patient opens another slot while the previous one is still being booked. */
const PreviousBookingLoader = () => (
  <div className="qv-summary-loading">
    <SvgSpinner size="medium" />
    <p role="status">{t("Kiv Booking Earlier")}</p>
  </div>
);

export function BookingSummary() {
  const KIV = useKiv();
  const isCurrentSlot = useAvailabilities(({ id }) => Boolean(KIV.getCurrentRoute()?.endsWith(`/summary/${id}`)));
  const step = useAvailabilities((state) => state.bookingStep);
  const isLoading = useAvailabilities((state) => state.loader);
  const hasSlots = useAvailabilities((state) => state.selectedAvailabilities.length > 0);
  useSummaryNavigation();
  useSaveBookingOnExit();
  useSaveBookingWhileHidden();
  const criteria = useAvailabilities((state) => state.querystring);
  if (!isCurrentSlot && isBookingBeingSent(KIV, getSearchedPatientId(KIV, criteria))) return <PreviousBookingLoader />;
  if (step === "unknown" && !isLoading) return <PendingBookingNotice />;
  if (step === "booked" && !isLoading) return <BookedNotice />;
  return hasSlots ? <SummaryRoot /> : <SvgSpinner size="large" />;
}
