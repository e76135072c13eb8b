/**
 * The state of the list of slots and of the booking summary. Components read it with `useAvailabilities(selector)` and
 * change it with `useStoreAction(action)`. The summary dispatches `action(KIV, …)`.
 *
 * | action | request to the platform | result |
 * |---|---|---|
 * | fetchAvailabilities, confirmRetry, retryFailedSearch | the shown week again, or the first one | rows, or the empty
 * list |
 * | refreshSlots (`refresh-slots.ts`) | the shown week again, in the background | rows without past or taken slots |
 * | nextWeek | each location's next page, from the day after its last shown slot | the next page |
 * | prevWeek | the previous page, by its first day. Weeks without slots are skipped | an earlier page |
 * | goToDateResults | the week from the chosen day on | the page number also counts the weeks in between |
 * | newRetryAttempts | the refused week again, then automatic retries | rows, or the empty list |
 * | noResultsCancelButton | | closes the dialog |
 * | selectAvailability | locks the slot, or the solution's slots | the summary, or the dialog that it is taken |
 * | selectAvailability, when rescheduling | | the dialog that confirms the new slot |
 * | confirmUpdate (`send-reschedule.ts`) | moves the appointment | its page, or the week again if the slot is taken |
 * | setView, backToDefaultView, showNeighbourSolutions, setToggle | | rows from responses that are already loaded |
 * | handleBackButton | | the searched slots. From there: the search, or the page where rescheduling began |
 * | reloadForPatient for another patient, clearFoundSlots | | no rows. The list searches when it is shown again |
 * | sendDeferredRequest | asks the clinic to contact the patient | an alert, the clinic's own form, or the sign-in |
 * | handOffToLogin, saveBookingHandOff | | saves the chosen slot in the session storage |
 *
 * The result of a search is shown after all locations have responded. It fails only if the search failed at every
 * location. Each request replaces the `requestedWeek` of its search, and responses for an earlier `requestedWeek` are
 * ignored. If the requested page is empty, the shown week stays. If the first search at a chosen location finds
 * nothing, other locations are searched in the background and offered in the neighbour dialog.
 */

export * from "./booking-reducers.ts";
export * from "./booking-state.ts";
export * from "./chosen-slot.ts";
export * from "./compared-view.ts";
export * from "./create-store.ts";
export * from "./deferred-request.ts";
export * from "./doctor-next-slots.ts";
export * from "./hooks.ts";
export * from "./list-reducers.ts";
export * from "./rescheduling.ts";
export {
  fetchAvailabilities,
  fetchSlotResponses,
  fetchTranslatedSlots,
  searchWeek,
} from "./search-slots.ts";
export * from "./select-availability.ts";
export * from "./selectors.ts";
export * from "./state.ts";
export * from "./views.ts";
export { formatShownDays, isDateBefore } from "./weeks.ts";
