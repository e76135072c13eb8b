/*
 * Asks whether the user wants to see free slots in other locations, with a message built from the
 * store's state. The answers only dispatch store changes, so the dialog disappears when the state
 * no longer gives a message.
 */
import { UiNotice } from "../../../kit/index.ts";
import { getSlots } from "../../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  setNeighbourLocationsDialogShown,
  showNeighbourSolutions,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { QuestionDialog } from "./question-dialog.tsx";

function getOtherLocationsMessage({ neighbourAvailabilities, slots }: AvailabilitiesState): string {
  const neighbourSlots = getSlots(neighbourAvailabilities.rawResponse[0]);
  // Counts each location once: slots in the areas 1, 1 and 2 give 2.
  const areas = new Set(neighbourSlots.map(({ areaid }) => areaid));
  return t("Kiv Availabilities Show Neighbour Slots", [
    areas.size,
    neighbourSlots[0]?.start_date,
    slots.header.start_date,
  ]);
}

/** Offers the free slots of other locations if the search has found none. */
export function NeighbourSlotsDialog() {
  // The text also decides whether the dialog is open. The neighbour response is read only while
  // `neighbourDialog` is set.
  const message = useAvailabilities((state) => (state.neighbourDialog ? getOtherLocationsMessage(state) : ""));
  const dispatch = useAvailabilitiesDispatch();
  const showNeighbourSlots = useStoreAction(showNeighbourSolutions);
  if (!message) return null;
  return (
    <QuestionDialog
      label={message}
      answers={[
        { text: t("Callbacks Reason No"), onClick: () => void dispatch(setNeighbourLocationsDialogShown(false)) },
        { text: t("Kiv Show Neighbour Availabilities"), onClick: () => showNeighbourSlots(), isPrimary: true },
      ]}
    >
      <UiNotice>{message}</UiNotice>
    </QuestionDialog>
  );
}
