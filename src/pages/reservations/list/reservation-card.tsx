import { isFree, mayShowPrice, showPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { useChanges } from "../../../kit/use-changes.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getPatientCompleteName } from "../../../records/reservation-patient.ts";
import { finalPrice } from "../../../records/reservation-price.ts";
import { getReservationStatusTag, isOnlyOffered } from "../../../records/reservation-status.ts";
import { openFromList } from "../../../shell/list-place.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import {
  areaName,
  insuranceTitle,
  pictureAddress,
  replacedVisit,
  resourceName,
  startText,
} from "../appointment-texts.ts";
import { useOwnPayment } from "../price/late-payment.ts";
import { dueText } from "../price/pay-instead.ts";
import { useReservations } from "../store.ts";
import { BookAgainButton } from "./book-again-button.tsx";

/** Empty where the clinic shows no prices. */
export function priceText(KIV: Kiv, reservation: ReservationFields): string {
  const price = finalPrice(reservation);
  return mayShowPrice(KIV, reservation) && !isFree(price) ? showPrice(KIV, price) : "";
}

interface ReservationCardProps {
  reservation: ReservationFields;
  isCancel: boolean;
}

export function ReservationCard({ reservation: found, isCancel }: ReservationCardProps) {
  const KIV = useKiv();
  const reservation = useOwnPayment(found);
  const userid = useReservations((state) => state.userid);
  const { resid, fname } = reservation;
  useChanges();
  const { status_text, status_class } = getReservationStatusTag(KIV, reservation);
  const isEmbedded = KIV.isFromKEZ111();
  const price = priceText(KIV, reservation);
  const place = empty(reservation.areaTitle) || !empty(reservation.isHiddenArea) ? "" : areaName(reservation);
  const replaced = useReservations(
    ({ reservations }) => isOnlyOffered(found) && replacedVisit(found, reservations.data),
  );
  const lines = [
    [replaced && t("Kiv Visit Offered For", [startText(KIV, replaced)])],
    [resourceName(KIV, reservation), place],
    [insuranceTitle(KIV, reservation), price],
    [dueText(KIV, reservation)],
  ].map((parts) => parts.filter(Boolean).join(" · "));
  const person = isEmbedded ? fname : getPatientCompleteName(reservation);
  const start = startText(KIV, reservation);
  const open = () => {
    KIV.execute("KIV:clearAlert");
    openFromList(KIV, () => KIV.trigger("reservations:print", userid, resid ?? "", isCancel ? "cancel" : undefined));
  };

  return (
    <article id={`res-${resid}`} className={`qv-appointment-card ${status_class}`} data-e2eid={`res-${resid}`}>
      <div className="qv-appointment-card__summary">
        <img className="qv-appointment-card__picture" src={pictureAddress(KIV, reservation)} alt="" />
        <div className="qv-appointment-card__texts">
          <h3 className="qv-appointment-card__date">
            {/* Its press area covers the card, so that the whole card opens the appointment. */}
            <button
              type="button"
              className="qv-appointment-card__open"
              aria-label={[start, !isEmbedded && serviceName(reservation), person, status_text]
                .filter(Boolean)
                .join(", ")}
              onClick={open}
            >
              {start}
            </button>
          </h3>
          {!isEmbedded && <div className="qv-appointment-card__activity">{serviceName(reservation)}</div>}
          {lines.map((line) => line && <div key={line}>{line}</div>)}
        </div>
        <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
      </div>
      {/* Seen above the heading that it belongs to, and read out after it. */}
      <div className={`qv-appointment-status qv-appointment-status--${status_class}`}>
        <span>{status_text}</span>
        <span>{person}</span>
      </div>
      <BookAgainButton reservation={reservation} />
    </article>
  );
}
