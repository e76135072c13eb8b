import { isOn } from "../../../core/envelope.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { keepListPlace } from "../../../shell/list-place.ts";
import { bookAgain, canBeBookedAgain, searchAgain } from "../actions/book-again.ts";

export function BookAgainButton({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const isAllowed = !KIV.isFromKEZ111() || isOn(KIV.config.getInstanceConfig("kez111Buttons")?.book_again_button);
  if (!isAllowed || !canBeBookedAgain(KIV, reservation)) return null;
  const open = () => {
    keepListPlace(KIV);
    return searchAgain(KIV, reservation);
  };
  return (
    <div className="qv-appointment-card__action">
      <UiButton type="light" onClick={open} e2eid={`book-again-button-${reservation.resid}`}>
        {bookAgain.label(KIV, reservation)}
      </UiButton>
    </div>
  );
}
