/*
 * Shows a button on an appointment's card that opens a search for a similar appointment, or
 * nothing if booking again is not possible.
 */
import { isFlagOn } from "../../../core/platform-data.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { saveListPosition } from "../../../shell/list-position.ts";
import { bookAgainAction, canBeBookedAgain, openSimilarSearch } from "../actions/book-again.ts";

export function BookAgainButton({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  // On pages from KEZ111 the instance has to switch the button on; elsewhere it needs no setting.
  const isAllowed = !KIV.isFromKEZ111() || isFlagOn(KIV.config.getInstanceConfig("kez111Buttons")?.book_again_button);
  if (!isAllowed || !canBeBookedAgain(KIV, reservation)) return null;
  const openSearch = () => {
    // Saved first, while the list is still on screen, because the search leads away from it.
    saveListPosition(KIV);
    return openSimilarSearch(KIV, reservation);
  };
  return (
    <div className="qv-appointment-card__action">
      <UiButton type="light" onClick={openSearch} e2eid={`book-again-button-${reservation.resid}`}>
        {bookAgainAction.label(KIV, reservation)}
      </UiButton>
    </div>
  );
}
