/*
 * Renders the price part of an appointment: a divider, the price and payment rows as a description
 * list, and the actions that belong beside the price. While mounted it also follows a pending
 * payment, and it shows nothing if there is neither a price nor a pay button.
 */
import { UiDivider, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getOnlinePriceRows, isPayButtonVisible } from "../../../records/reservation-payment.ts";
import { ActionList } from "../actions/action-list.tsx";
import { usePendingPaymentPolling } from "./pending-payment.ts";
import { getPaymentDetailRows, getReservationPriceRows, isPriceVisible } from "./price-rows.ts";
import "./price.css";

export function PriceBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  // Has to run before the early return below, because React needs the same hooks on each render. A
  // payment is thus followed even while the block is hidden.
  usePendingPaymentPolling(reservation);
  const hasPrice = isPriceVisible(KIV, reservation);
  if (!hasPrice && !isPayButtonVisible(KIV, reservation)) return null;
  // A pay button can be visible without a price; the list then stays empty, but the actions are
  // still shown.
  const rows = hasPrice
    ? [
        ...getReservationPriceRows(KIV, reservation),
        ...getOnlinePriceRows(KIV, reservation),
        ...getPaymentDetailRows(KIV, reservation),
      ]
    : [];
  return (
    <>
      <UiDivider />
      <dl className="qv-price" data-e2eid="reservation-price">
        {rows.map(({ label, values, isTotal }) => (
          <div
            key={[label, ...values].join()}
            className={isTotal ? "qv-price__row qv-price__row--total" : "qv-price__row"}
          >
            <dt>{label}</dt>
            <dd>
              {values.map((value) => (
                <div key={value}>{value}</div>
              ))}
            </dd>
          </div>
        ))}
      </dl>
      <div className="qv-price__pay">
        <ActionList place="price" reservation={reservation} />
      </div>
    </>
  );
}
