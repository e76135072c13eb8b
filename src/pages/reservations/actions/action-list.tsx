/*
 * Renders an `ActionButton` for each action that `getSectionActions` returns for the section, in
 * that order. The action's name is the React key, so it must be unique within a section.
 */
import { useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { ActionButton } from "./action-button.tsx";
import type { ActionSection } from "./appointment-action.ts";
import { getSectionActions } from "./index.ts";

interface ActionListProps {
  place: ActionSection;
  reservation: ReservationFields;
}

/** Shows the buttons of one section of the appointment's page. */
export function ActionList({ place, reservation }: ActionListProps) {
  const KIV = useKiv();
  return getSectionActions(KIV, reservation, place).map((action) => (
    <ActionButton key={action.name} action={action} reservation={reservation} />
  ));
}
