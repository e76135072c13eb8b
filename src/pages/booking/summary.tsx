import { useLayoutEffect } from "react";
import { UiButton, UiNotice, useKiv } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { SvgSpinner, useHeaderBack, useHiddenBottomBar } from "../../shell/components/index.ts";
import { useAvailabilities, useAvailabilitiesDispatch, useStoreAction } from "../../visit/store/index.ts";
import { isWithColleague, unansweredText } from "./finding.ts";
import { findOut, isBookingUnderWay, leaveUnknown } from "./insert.ts";
import { useKeptForm } from "./keeping.ts";
import { keepBooking, keepOpenForm } from "./kept-booking.ts";
import { patientBookedFor } from "./outcome.ts";
import { searchedCaller } from "./patient/patient-to-book-for.ts";
import { returnToAvailabilities } from "./rules.ts";
import { SummaryInfo } from "./summary/info.tsx";
import { SummaryRoot } from "./summary/root.tsx";

/** The header leads back to the slots, for the patient whom the booking is for by then. */
function useHeaderWithBack(): void {
  const KIV = useKiv();
  const isMultiple = useAvailabilities((state) => state.isMultiple);
  const query = useAvailabilities((state) => state.querystring);
  useHeaderBack(() => returnToAvailabilities(KIV, isMultiple, query));
  useHiddenBottomBar();
}

/** What was typed, and what was sent, survives a reload of the page, a step back and the end of a session. */
function useKeptBooking(): void {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  useLayoutEffect(() => () => void dispatch(keepOpenForm(KIV)), [KIV, dispatch]);
  const isOpen = useAvailabilities(
    ({ selectedAvailabilities, bookingStep: step }) =>
      step === "unknown" || (selectedAvailabilities.length > 0 && step !== "booked"),
  );
  useKeptForm(() => dispatch(keepBooking(KIV)), isOpen);
}

/** Nobody knows yet whether there is an appointment, so there is nothing here to book with. */
function UnansweredBooking() {
  const KIV = useKiv();
  const lookAgain = useStoreAction(findOut);
  const leave = useStoreAction(leaveUnknown);
  const isUnseen = useAvailabilities((state) => isWithColleague(KIV, state));
  const text = useAvailabilities((state) => unansweredText(KIV, state));
  const whom = useAvailabilities((state) => patientBookedFor(KIV, state));
  // Who has pressed the button at the end of a long form is still down there.
  useLayoutEffect(() => KIV.TM.scrollTop(), [KIV]);
  return (
    <div className="qv-summary">
      <UiNotice type="warning">
        {whom && <strong>{whom}: </strong>}
        {text}
      </UiNotice>
      <div className="qv-summary__sections">
        <SummaryInfo />
      </div>
      {isUnseen ? (
        <UiButton onClick={() => leave()}>{t("New Booking Summary Change Slot")}</UiButton>
      ) : (
        <UiButton onClick={() => lookAgain()} e2eid="summary-look-again">
          {t("Kiv Booking Look Again")}
        </UiButton>
      )}
    </div>
  );
}

/** Seen only when the next page could not be opened. */
function BookedAlready() {
  const KIV = useKiv();
  const isMultiple = useAvailabilities((state) => state.selectedAvailabilities.length > 1);
  return (
    <div className="qv-summary">
      <UiNotice type="success">{t(isMultiple ? "Kiv Bookings Found" : "Kiv Booking Found")}</UiNotice>
      <UiButton onClick={() => KIV.goToMyReservations()}>{t("Kiv Appointments")}</UiButton>
    </div>
  );
}

/** The patient has gone back and opened another time while the first one is still being booked. */
const EarlierBooking = () => (
  <div className="qv-summary-loading">
    <SvgSpinner size="medium" />
    <p role="status">{t("Kiv Booking Earlier")}</p>
  </div>
);

export function BookingSummary() {
  const KIV = useKiv();
  const isOwn = useAvailabilities(({ id }) => Boolean(KIV.getCurrentRoute()?.endsWith(`/summary/${id}`)));
  const step = useAvailabilities((state) => state.bookingStep);
  const isLoading = useAvailabilities((state) => state.loader);
  const isPrepared = useAvailabilities((state) => state.selectedAvailabilities.length > 0);
  useHeaderWithBack();
  useKeptBooking();
  const criteria = useAvailabilities((state) => state.querystring);
  if (!isOwn && isBookingUnderWay(KIV, searchedCaller(KIV, criteria))) return <EarlierBooking />;
  if (step === "unknown" && !isLoading) return <UnansweredBooking />;
  if (step === "booked" && !isLoading) return <BookedAlready />;
  return isPrepared ? <SummaryRoot /> : <SvgSpinner size="large" />;
}
