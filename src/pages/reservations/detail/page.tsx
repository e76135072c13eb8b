/*
 * Loads one appointment into the store and lays out its page, from the header down to the receipt.
 * The outer component handles loading, clearing and the spinner, and passes the stored reservation
 * on. The inner one applies a pending payment to it and hands the result to the blocks. Most
 * blocks decide for themselves whether they have something to show. Check-in and price are placed
 * higher up while the patient can act on them.
 */
import { useEffect } from "react";
import type { Id } from "../../../core/platform-data.ts";
import { getPageGlobals } from "../../../core/start/globals.ts";
import { UiCard, UiFlexBox, UiPrintFrame, UiSpinner, useKiv } from "../../../kit/index.ts";
import { useRerenderOnPendingChange } from "../../../kit/use-rerender.ts";
import { updateOneTimeUserReminder } from "../../../records/one-time-user-reminder.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { isPayButtonVisible } from "../../../records/reservation-payment.ts";
import { getReservationStatusTag } from "../../../records/reservation-status.ts";
import { FadeTransition300, PageBackButton, useHeaderBackButton } from "../../../shell/components/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { ActionList } from "../actions/action-list.tsx";
import { activityTitle } from "../appointment-texts.ts";
import { getCheckinConfiguration, getCheckinTiming } from "../check-in/checkin-display.ts";
import { CheckedInBanner, FastCheckinSection } from "../check-in/fast-checkin-section.tsx";
import { useReturnCount } from "../check-in/use-return-count.ts";
import { useReservationWithPendingPayment } from "../price/pending-payment.ts";
import { PriceBlock } from "../price/price-block.tsx";
import { useReservationsDispatch, useReservationsState } from "../store.ts";
import { clearSelectedReservation, loadReservationsIfNeeded } from "../thunks.ts";
import { AcceptOfferDialog } from "./accept-offer-dialog.tsx";
import { AppPromotion } from "./app-promotion.tsx";
import { AppointmentNotices } from "./appointment-notices.tsx";
import {
  AppointmentOptions,
  ConfirmAttendanceButton,
  ConfirmableFromHint,
  CustomLinksBlock,
  LaterVideoCallHint,
  ReceiptBlock,
} from "./appointment-options.tsx";
import { DocumentsBlock } from "./documents-block.tsx";
import { HeaderBlock } from "./header-block.tsx";
import { BeforeAppointmentInformation, BookingNote, PreparationBlock } from "./information.tsx";
import { LocationBlock } from "./location-block.tsx";
import "./detail.css";

/**
 * Merges an optional property into the existing interface. This affects types only; the value is
 * set by an effect in ReservationPrintPage.
 */
declare module "../../../core/start/globals.ts" {
  interface KivGlobals {
    /** The clinic's own id of the appointment on the page, for scripts of the parent page. */
    reservation_legacyid?: Id | null;
  }
}

interface ReservationPrintPageProps {
  resid: Id;
  onBack: () => void;
  backText: string;
}

/**
 * Needs a new mount for each appointment, because resid is read only in the effect that runs on
 * mounting. A changed prop alone would load nothing.
 */
export function ReservationPrintPage({ resid, onBack, backText }: ReservationPrintPageProps) {
  const KIV = useKiv();
  const dispatch = useReservationsDispatch();
  const reservation = useReservationsState((state) => state.reservation);
  const requesting = useReservationsState((state) => state.reservations.requesting);

  useHeaderBackButton(onBack);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the page opens again for another appointment
  useEffect(() => {
    dispatch(loadReservationsIfNeeded(KIV, false, resid));
    // Clears the selection when the page closes. The void operator discards the result of the
    // dispatch, since a React cleanup should return nothing.
    return () => void dispatch(clearSelectedReservation());
  }, []);

  useEffect(() => {
    if (!reservation) return;
    const { legacyid, reservation_legacyid } = reservation;
    // A filled legacyid takes precedence. With legacyid 12 and reservation_legacyid 34 scripts
    // read 12, and with an empty legacyid they read 34.
    getPageGlobals().reservation_legacyid = empty(legacyid) ? reservation_legacyid : legacyid;
  }, [reservation]);

  // Hooks must stay above this return. The spinner also replaces the details during a later
  // request of the list, so local state in the components below, such as the return count, starts
  // again afterwards.
  if (requesting || !reservation) return <UiSpinner />;
  // The keys make React build both components anew for another appointment, so that neither an
  // open dialog nor a return count carries over. The dialog receives the reservation as stored,
  // without the pending payment.
  return (
    <FadeTransition300 in className="qv-appointment">
      <AppointmentDetails key={reservation.resid} reservation={reservation} onBack={onBack} backText={backText} />
      <AcceptOfferDialog key={reservation.resid} reservation={reservation} />
    </FadeTransition300>
  );
}

interface AppointmentDetailsProps extends Pick<ReservationPrintPageProps, "onBack" | "backText"> {
  reservation: ReservationFields;
}

/**
 * The prop is renamed so that everything below uses the reservation returned by the pending
 * payment hook. Passing the stored one to a single block could make it disagree with the others
 * about the payment.
 */
function AppointmentDetails({ reservation: storedReservation, onBack, backText }: AppointmentDetailsProps) {
  const KIV = useKiv();
  const reservation = useReservationWithPendingPayment(storedReservation);
  // Runs again when the reservation object changes. The arrow function passes on the return value,
  // so a function returned there would serve as React's cleanup.
  useEffect(() => updateOneTimeUserReminder(KIV, reservation), [KIV, reservation]);
  // Renders the page again when the user returns, because the check-in or the video call may have opened meanwhile.
  const returnCount = useReturnCount();
  useRerenderOnPendingChange();
  const configurations = useReservationsState((state) => state.checkinConfigs);
  const configuration = getCheckinConfiguration(KIV, reservation, configurations);
  // Decides between the two places of FastCheckinSection below. The conditions are opposites, so
  // exactly one is rendered. A change of place mounts the section anew, and its local state is
  // lost.
  const isCheckinOpen = getCheckinTiming(KIV, reservation, configuration) === "open";
  // Places the price in the same way: above the appointment's options while the pay button is
  // visible, otherwise below the hint about confirming.
  const isPayable = isPayButtonVisible(KIV, reservation);
  const { status_class, status_text } = getReservationStatusTag(KIV, reservation);
  // Shown as the note of the print frame. With isFromKEZ111 it is only the fname field, not the
  // complete name.
  const patient = KIV.isFromKEZ111() ? reservation.fname : getPatientCompleteName(reservation);
  return (
    <>
      <h1 className="qv-visually-hidden">{activityTitle(reservation)}</h1>
      {!empty(reservation.legacyid) && <input type="hidden" name="legacyid" value={String(reservation.legacyid)} />}
      <CheckedInBanner />
      <AppointmentNotices reservation={reservation} />
      <UiCard backgroundColor="transpartent">
        <UiFlexBox gap="standard">
          <PageBackButton onClick={onBack}>{backText}</PageBackButton>
          <UiPrintFrame status={status_class} text={status_text} note={patient}>
            <div className="qv-appointment__blocks">
              <HeaderBlock reservation={reservation} />
              <ActionList place="offer" reservation={reservation} />
              <PreparationBlock reservation={reservation} />
              <ActionList place="call" reservation={reservation} />
              <LaterVideoCallHint reservation={reservation} />
              {isCheckinOpen && <FastCheckinSection reservation={reservation} returnCount={returnCount} />}
              <ConfirmAttendanceButton reservation={reservation} />
              {isPayable && <PriceBlock reservation={reservation} />}
              <AppointmentOptions reservation={reservation} />
              <div className="qv-appointment__header-actions">
                <ActionList place="header" reservation={reservation} />
              </div>
              {!isCheckinOpen && <FastCheckinSection reservation={reservation} returnCount={returnCount} />}
              <ConfirmableFromHint reservation={reservation} />
              {!isPayable && <PriceBlock reservation={reservation} />}
              <BeforeAppointmentInformation reservation={reservation} />
              <LocationBlock reservation={reservation} />
              <DocumentsBlock reservation={reservation} />
              <BookingNote reservation={reservation} />
              <CustomLinksBlock reservation={reservation} />
              <ReceiptBlock reservation={reservation} />
            </div>
          </UiPrintFrame>
          <AppPromotion />
        </UiFlexBox>
      </UiCard>
    </>
  );
}
