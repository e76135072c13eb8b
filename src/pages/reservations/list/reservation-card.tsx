/*
 * Draws one appointment of the list as a card that opens the appointment's page when clicked. The
 * listed record is first combined with any pending payment, and status, price and text lines are
 * worked out from the result. The store supplies the user id for the link and the visit that an
 * offer would replace. Opening goes through the "reservations:print" event, which updates the
 * address and shows the page.
 */
import { canShowPrice, formatPrice, isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { useRerenderOnPendingChange } from "../../../kit/use-rerender.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { finalPrice } from "../../../records/reservation-price.ts";
import { getReservationStatusTag, isUnacceptedOffer } from "../../../records/reservation-status.ts";
import { openFromList } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import {
  areaName,
  findReplaceableReservation,
  formatAppointmentStart,
  getDoctorOrLocationPictureUrl,
  insuranceTitle,
  resourceName,
} from "../appointment-texts.ts";
import { getVisibleDeadlineText } from "../price/payment-instructions.ts";
import { useReservationWithPendingPayment } from "../price/pending-payment.ts";
import { useReservationsState } from "../store.ts";
import { BookAgainButton } from "./book-again-button.tsx";

/** Returns the formatted price, or an empty text if the appointment is free or the clinic hides prices. */
export function getPriceText(KIV: Kiv, reservation: ReservationFields): string {
  // Uses the final price for both the check and the output, so a price that ends up at zero is
  // left out.
  const price = finalPrice(reservation);
  return canShowPrice(KIV, reservation) && !isZeroOrMissingPrice(price) ? formatPrice(KIV, price) : "";
}

interface ReservationCardProps {
  reservation: ReservationFields;
  /**
   * Does not change how the card looks; it only decides where the back button of the opened
   * appointment leads.
   */
  isCancelList: boolean;
}

export function ReservationCard({ reservation: listedReservation, isCancelList }: ReservationCardProps) {
  const KIV = useKiv();
  const reservation = useReservationWithPendingPayment(listedReservation);
  const userid = useReservationsState((state) => state.userid);
  const { resid, fname } = reservation;
  useRerenderOnPendingChange();
  const { status_text, status_class } = getReservationStatusTag(KIV, reservation);
  const isEmbedded = KIV.isFromKEZ111();
  const price = getPriceText(KIV, reservation);
  // Empty if the area has no title or is marked as hidden, which removes it from the line below.
  const locationName = empty(reservation.areaTitle) || !empty(reservation.isHiddenArea) ? "" : areaName(reservation);
  // Gives false for everything but an unaccepted offer, which skips the search through the list
  // and leaves the first line empty.
  const replacedReservation = useReservationsState(
    ({ reservations }) =>
      isUnacceptedOffer(listedReservation) && findReplaceableReservation(listedReservation, reservations.data),
  );
  // Each inner array becomes one line. "Dr. Rossi" and "Centro" give "Dr. Rossi · Centro", a
  // missing location leaves "Dr. Rossi" without a separator, and a line without parts is not
  // rendered. The text is also the React key, so the lines of a card have to differ.
  const lines = [
    [replacedReservation && t("Kiv Visit Offered For", [formatAppointmentStart(KIV, replacedReservation)])],
    [resourceName(KIV, reservation), locationName],
    [insuranceTitle(KIV, reservation), price],
    [getVisibleDeadlineText(KIV, reservation)],
  ].map((parts) => parts.filter(Boolean).join(" · "));
  // Embedded pages show only this field instead of the complete name, and also leave out the
  // service name.
  const patientName = isEmbedded ? fname : getPatientCompleteName(reservation);
  const start = formatAppointmentStart(KIV, reservation);
  // "cancel" brings the patient back to the list of cancelled appointments. With undefined, the
  // route code chooses the way back.
  const openAppointment = () => {
    KIV.execute("KIV:clearAlert");
    openFromList(KIV, () =>
      KIV.trigger("reservations:print", userid, resid ?? "", isCancelList ? "cancel" : undefined),
    );
  };

  // The button contains only the start time, but its aria-label replaces that text for screen
  // readers. The label therefore repeats the start and adds service, patient and status, which
  // stand outside the button; missing parts are dropped before joining.
  return (
    <article id={`res-${resid}`} className={`qv-appointment-card ${status_class}`} data-e2eid={`res-${resid}`}>
      <div className="qv-appointment-card__summary">
        <img className="qv-appointment-card__picture" src={getDoctorOrLocationPictureUrl(KIV, reservation)} alt="" />
        <div className="qv-appointment-card__texts">
          <h3 className="qv-appointment-card__date">
            {/* The button's click area covers the whole card. */}
            <button
              type="button"
              className="qv-appointment-card__open"
              aria-label={[start, !isEmbedded && getServiceName(reservation), patientName, status_text]
                .filter(Boolean)
                .join(", ")}
              onClick={openAppointment}
            >
              {start}
            </button>
          </h3>
          {!isEmbedded && <div className="qv-appointment-card__activity">{getServiceName(reservation)}</div>}
          {lines.map((line) => line && <div key={line}>{line}</div>)}
        </div>
        <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
      </div>
      {/* Placed after the heading for screen readers, but displayed above it. */}
      <div className={`qv-appointment-status qv-appointment-status--${status_class}`}>
        <span>{status_text}</span>
        <span>{patientName}</span>
      </div>
      <BookAgainButton reservation={reservation} />
    </article>
  );
}
