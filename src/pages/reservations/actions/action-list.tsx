import { useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { ActionButton } from "./action-button.tsx";
import type { ActionBlock } from "./appointment-action.ts";
import { getBlockActions } from "./index.ts";

interface ActionListProps {
  place: ActionBlock;
  reservation: ReservationFields;
}

/** Shows the buttons of one block of the appointment's page. */
export function ActionList({ place, reservation }: ActionListProps) {
  const KIV = useKiv();
  return getBlockActions(KIV, reservation, place).map((action) => (
    <ActionButton key={action.name} action={action} reservation={reservation} />
  ));
}
