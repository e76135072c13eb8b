import { isOn } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { empty } from "../utilities/emptiness.ts";
import { wholeNumber } from "../utilities/numbers.ts";
import "./search-settings.ts";
import type { SlotAnswer } from "./slot.ts";
import type { AreaSearchState, RetryBudget } from "./store/state.ts";

export const TOO_MANY_SEARCHES = "VELQUIN_MAX_API_THROUGHPUT_REACHED";

export const SHOW_RESULTS = 0;
const SEARCH_FAILED = 1;
export const SEARCH_LATER = 2;
export type SearchOutcome = typeof SHOW_RESULTS | typeof SEARCH_FAILED | typeof SEARCH_LATER;

/** Whether a place could not be searched at all, which says nothing about its free times. */
export const isSearchFailure = ({ result, exception }: SlotAnswer): boolean =>
  result === "EXCEPTION" || exception === NO_ANSWER || exception === TOO_MANY_SEARCHES;

const retryRule = (KIV: Kiv) => KIV.config.getInstanceConfig("apiConcurrentTroughputLimit")?.search_availabilities;

/** What arrived is shown as long as one place has answered. */
export function classifyAvailabilitiesResponses(KIV: Kiv, answers: readonly SlotAnswer[]): SearchOutcome {
  if (answers.some(({ result }) => result === "OK")) return SHOW_RESULTS;
  if (answers.length !== 1 || answers[0]?.exception !== TOO_MANY_SEARCHES) return SEARCH_FAILED;
  const { enableRetryClient, maxRetryClientAttempts } = retryRule(KIV) ?? {};
  return empty(enableRetryClient) || empty(maxRetryClientAttempts) ? SEARCH_FAILED : SEARCH_LATER;
}

export type FallbackOutcome = "none" | "show" | "ask";

/** Whether the platform has looked further than it was asked to, and whether the patient is asked before seeing it. */
export function classifyAvailabilitiesFallback(KIV: Kiv, answers: readonly SlotAnswer[]): FallbackOutcome {
  const { enabled, behaviour } = KIV.config.getInstanceConfig("searchAvailabilitiesFallback") ?? {};
  if (answers.length !== 1 || !isOn(enabled) || empty(answers[0]?.fallbacked)) return "none";
  return wholeNumber(behaviour) === 0 ? "show" : "ask";
}

export const newFetchRetryAttempts = (KIV: Kiv): RetryBudget => ({
  attempts: Number(retryRule(KIV)?.maxRetryClientAttempts) || 0,
  confirmed: false,
});

/** What each place wants to hear again with the next request. */
export const areaStatesOf = (answers: readonly SlotAnswer[]): Record<string, AreaSearchState> =>
  Object.fromEntries(
    answers
      .filter(({ result }) => result === "OK")
      .map(({ requestId = "", return: answer }) => {
        // Where nothing is free there may be no record at all.
        const { searchid, nextResults, providerSessionId } = answer ?? {};
        return [requestId, { searchid, nextResults, providerSessionId }];
      }),
  );
