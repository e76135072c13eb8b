import { useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import type { ActionPlace } from "./action.ts";
import { ActionButton } from "./action-button.tsx";
import { actionsAt } from "./index.ts";

interface ActionListProps {
  place: ActionPlace;
  reservation: ReservationFields;
}

/** The buttons that a block of the page offers for this appointment. */
export function ActionList({ place, reservation }: ActionListProps) {
  const KIV = useKiv();
  return actionsAt(KIV, reservation, place).map((action) => (
    <ActionButton key={action.name} action={action} reservation={reservation} />
  ));
}
