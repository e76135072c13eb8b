import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Availability, SlotAnswer } from "../../visit/slot.ts";
import {
  type AvailabilitiesState,
  type AvailabilitiesStore,
  chosenEntry,
  fetchAvailabilities,
  setMultipleData,
  setSearchAnswers,
} from "../../visit/store/index.ts";

/** The answers that were kept while the patient signed in, as far as they hold the wanted entry. */
function restoreAnswers(KIV: Kiv, store: AvailabilitiesStore, id: Id): void {
  const { localStorage } = KIV;
  const answers = localStorage.get<SlotAnswer[]>("last_availabilities_searched");
  const more = localStorage.get<{ multipleData?: AvailabilitiesState["availabilities"]["multipleData"] }>(
    "last_availabilities_additional_parameters",
  );
  for (const key of [
    "last_availabilities_searched",
    "last_availabilities_additional_parameters",
    "last_availability_selected",
    "last_availability_searchObject",
  ]) {
    localStorage.unset(key);
  }
  if (!answers || chosenEntry(store.getState(), id)) return;
  store.dispatch(setSearchAnswers(answers));
  if (more?.multipleData) store.dispatch(setMultipleData(more.multipleData));
  if (!chosenEntry(store.getState(), id)) store.dispatch(setSearchAnswers([]));
}

/** The chosen slot, or every slot of the chosen solution, from the list or from a search of their own. */
export async function findSlots(KIV: Kiv, store: AvailabilitiesStore, id: Id): Promise<Availability[]> {
  restoreAnswers(KIV, store, id);
  if (store.getState().availabilities.rawResponse.length === 0) await store.dispatch(fetchAvailabilities(KIV));
  const chosen = chosenEntry(store.getState(), id);
  if (!chosen) return [];
  return "solutionid" in chosen ? chosen.availabilities : [chosen];
}
