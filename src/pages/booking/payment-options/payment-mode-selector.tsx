/*
 * Renders one button per payment mode and writes the clicked mode to the store's `bookingMode`,
 * which in turn decides which button is shown as pressed. The amounts come from the slot and are
 * display only, so a click changes the mode and no price.
 */
import { formatPriceFromCents, toCents } from "../../../core/formats/money.ts";
import { useKiv } from "../../../kit/index.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import {
  type BookingMode,
  setBookingMode,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty, realEmpty } from "../../../utilities/emptiness.ts";
import { getPriceAtClinic, hasOnlinePriceDetails, isPaymentCompulsory } from "../rules.ts";

/**
 * Whether a discount makes online payment free. The choice between online payment and payment at the clinic is then
 * hidden.
 */
const isFreeOnline = ({ online_activityPrice: price, discount, couponid }: Availability) =>
  !realEmpty(price) && toCents(price) === 0 && !empty(discount) && empty(couponid);

/** Lets the patient choose between paying online now and paying at the clinic. */
export function PaymentModeSelector({ slot }: { slot: Availability }) {
  const KIV = useKiv();
  const dispatch = useAvailabilitiesDispatch();
  const bookingMode = useAvailabilities((state) => state.bookingMode);
  // This return has to stay below the hooks, because React needs the same hooks on every render.
  // Hiding the buttons leaves `bookingMode` as it was. A price of 0 that comes with a coupon still
  // shows the choice, since `isFreeOnline` requires an empty `couponid`.
  if (isPaymentCompulsory(slot) || isFreeOnline(slot)) return null;
  // Both amounts must be in cents for `formatPriceFromCents`, so the online price is converted
  // here while `getPriceAtClinic` is used as it is.
  const modes: { mode: BookingMode; label: string; cents: number }[] = [
    { mode: "PAY", label: t("KIV Payment Online"), cents: toCents(slot.online_activityPrice) },
    { mode: "BOOK", label: t("KIV Payment Cash"), cents: getPriceAtClinic(slot) },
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
          {hasOnlinePriceDetails(slot) ? `${formatPriceFromCents(KIV, cents)} - ${label}` : label}
        </button>
      ))}
    </div>
  );
}
