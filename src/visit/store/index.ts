/**
 * The state of the slot list and of the booking summary. Components read it with `useAvailabilities(selector)` and act
 * on it with `useStoreAction(action)`; the summary dispatches `action(KIV, …)`.
 *
 * | action | asks the platform for | leaves behind |
 * |---|---|---|
 * | fetchAvailabilities, confirmRetry, tryAgain | the shown week again, or the first one with slots | rows, or the empty card |
 * | refreshTimes (`refreshing.ts`) | the shown week again, behind the list | rows without what is over or taken |
 * | nextWeek | each place's next page, from the day after the shown week | the next page |
 * | prevWeek | the page before, by its first day; weeks without slots are passed over | an earlier page |
 * | goToDateResults | the week from the chosen day | as many pages on as weeks lie between |
 * | newRetryAttempts | the refused week again, then by itself until the budget is used up | rows, or the empty card |
 * | noResultsCancelButton | | no dialog |
 * | selectAvailability | a lock on the slot or the solution's slots | the summary, or the slot-locked dialog |
 * | selectAvailability, moving | | the question whether to move the appointment |
 * | confirmUpdate (`send-move.ts`) | the move | the appointment's page; a taken slot: the week again |
 * | setView, backToDefaultView, showNeighbourSolutions, setToggle | | rows from the answers that are there |
 * | handleBackButton | | the searched slots; from there the search, or where the move began |
 * | reloadForPatient, forgetResults | | no rows: the list searches when it is shown next |
 * | sendDeferredRequest | that the clinic contacts the patient | an alert, the clinic's own form, or sign-in |
 * | handOffToLogin, saveBookingHandOff | | the chosen slot in the session store |
 *
 * A search shows once every place has answered. Any place's slots count; only when none has answered does the search
 * fail. Every request replaces the `wanted` week of its search, and an answer to another week than that is dropped.
 * A page that turns out empty leaves the shown week where it is. When the first search for a chosen place finds
 * nothing, the other places are searched behind the empty card and offered in the neighbour dialog.
 */

export * from "./booking-fields.ts";
export * from "./booking-state.ts";
export * from "./choosing.ts";
export * from "./comparing.ts";
export * from "./deferred.ts";
export * from "./fields.ts";
export * from "./hand-off.ts";
export * from "./hooks.ts";
export * from "./load.ts";
export * from "./moving.ts";
export * from "./next-of-resource.ts";
export { searchAgain as fetchAvailabilities, searchBeside, showWeek, translateTimes } from "./searching.ts";
export * from "./selectors.ts";
export * from "./state.ts";
export * from "./views.ts";
export { isBefore, shownDays } from "./weeks.ts";
