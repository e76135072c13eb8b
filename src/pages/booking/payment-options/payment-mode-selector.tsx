import { showCents, toCents } from "../../../core/formats/money.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import type { Availability } from "../../../visit/slot.ts";
import {
  type BookingMode,
  setBookingMode,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../visit/store/index.ts";
import { cashPrice, hasOnlinePriceDetails, isPaymentCompulsory } from "../rules.ts";

/** With a discount that leaves nothing to pay there is no way of paying to choose. */
const isFreeOnline = ({ online_activityPrice: price, discount, couponid }: Availability) =>
  !realEmpty(price) && toCents(price) === 0 && !empty(discount) && empty(couponid);

/** Now and online, or later at the centre. */
export function PaymentModeSelector({ slot }: { slot: Availability }) {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const bookingMode = useAvailabilities((state) => state.bookingMode);
  if (isPaymentCompulsory(slot) || isFreeOnline(slot)) return null;
  const modes: { mode: BookingMode; label: string; cents: number }[] = [
    { mode: "PAY", label: t("KIV Payment Online"), cents: toCents(slot.online_activityPrice) },
    { mode: "BOOK", label: t("KIV Payment Cash"), cents: cashPrice(slot) },
  ];
  return (
    <div className="qv-payment-modes">
      {modes.map(({ mode, label, cents }) => (
        <button
          key={mode}
          type="button"
          className="qv-payment-mode"
          aria-pressed={bookingMode === mode}
          onClick={() => dispatch(setBookingMode(mode))}
        >
          {hasOnlinePriceDetails(slot) && `${showCents(KIV, cents)} - `}
          {label}
        </button>
      ))}
    </div>
  );
}
