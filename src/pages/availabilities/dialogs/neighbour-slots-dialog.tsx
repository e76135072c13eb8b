import { UiNotice } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { slotsOf } from "../../../visit/slot.ts";
import {
  type AvailabilitiesState,
  setNeighbourDialog,
  showNeighbourSolutions,
  useAvailabilities,
  useAvailabilitiesDispatch,
  useStoreAction,
} from "../../../visit/store/index.ts";
import { Question } from "./question.tsx";

function neighbourMessage({ neighbourAvailabilities, slots }: AvailabilitiesState): string {
  const found = slotsOf(neighbourAvailabilities.rawResponse[0]);
  const areas = new Set(found.map(({ areaid }) => areaid));
  return t("Kiv Availabilities Show Neighbour Slots", [areas.size, found[0]?.start_date, slots.header.start_date]);
}

/** Other places have free times when the chosen one has none. */
export function NeighbourSlotsDialog() {
  const message = useAvailabilities((state) => (state.neighbourDialog ? neighbourMessage(state) : ""));
  const dispatch = useAvailabilitiesDispatch();
  const show = useStoreAction(showNeighbourSolutions);
  if (!message) return null;
  return (
    <Question
      label={message}
      answers={[
        { text: t("Callbacks Reason No"), onClick: () => void dispatch(setNeighbourDialog(false)) },
        { text: t("Kiv Show Neighbour Availabilities"), onClick: () => show(), isPrimary: true },
      ]}
    >
      <UiNotice>{message}</UiNotice>
    </Question>
  );
}
