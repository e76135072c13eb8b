import type { Kiv } from "../core/kiv.ts";
import { isFlagOn } from "../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { empty } from "../utilities/emptiness.ts";
import { toInteger } from "../utilities/numbers.ts";
import "./search-settings.ts";
import type { SearchContinuation, SlotResponse } from "./slot.ts";
import type { RetryBudget } from "./store/state.ts";

export const THROUGHPUT_LIMIT_EXCEPTION = "VELQUIN_MAX_API_THROUGHPUT_REACHED";

export const SHOW_RESULTS = 0;
const SEARCH_FAILED = 1;
export const RETRY_LATER = 2;
export type SearchOutcome = typeof SHOW_RESULTS | typeof SEARCH_FAILED | typeof RETRY_LATER;

/** Whether the search failed at a location, so that it is unknown whether the location has slots. */
export const isSearchFailure = ({ result, exception }: SlotResponse): boolean =>
  result === "EXCEPTION" || exception === NO_RESPONSE_EXCEPTION || exception === THROUGHPUT_LIMIT_EXCEPTION;

const getRetryRule = (KIV: Kiv) => KIV.config.getInstanceConfig("apiConcurrentTroughputLimit")?.search_availabilities;

/**
 * Returns `SHOW_RESULTS` if the search succeeded at any location. Returns `RETRY_LATER` if the platform was too busy to
 * search the only location, and the clinic allows retries.
 */
export function classifyAvailabilitiesResponses(KIV: Kiv, responses: readonly SlotResponse[]): SearchOutcome {
  if (responses.some(({ result }) => result === "OK")) return SHOW_RESULTS;
  if (responses.length !== 1 || responses[0]?.exception !== THROUGHPUT_LIMIT_EXCEPTION) return SEARCH_FAILED;
  const { enableRetryClient, maxRetryClientAttempts } = getRetryRule(KIV) ?? {};
  return empty(enableRetryClient) || empty(maxRetryClientAttempts) ? SEARCH_FAILED : RETRY_LATER;
}

export type FallbackDisplayMode = "none" | "show" | "ask";

/**
 * Returns how to show slots if the platform has also searched other locations or doctors than requested: "show" shows
 * these slots at once, "ask" asks the patient first. Otherwise returns "none".
 */
export function classifyAvailabilitiesFallback(KIV: Kiv, responses: readonly SlotResponse[]): FallbackDisplayMode {
  const { enabled, behaviour } = KIV.config.getInstanceConfig("searchAvailabilitiesFallback") ?? {};
  if (responses.length !== 1 || !isFlagOn(enabled) || empty(responses[0]?.fallbacked)) return "none";
  return toInteger(behaviour) === 0 ? "show" : "ask";
}

export const newFetchRetryAttempts = (KIV: Kiv): RetryBudget => ({
  attempts: Number(getRetryRule(KIV)?.maxRetryClientAttempts) || 0,
  confirmed: false,
});

/** Returns the state of the search at each location, which the next request has to send back to the platform. */
export function getAreaSearchStates(responses: readonly SlotResponse[]): Record<string, SearchContinuation> {
  return Object.fromEntries(
    responses
      .filter(({ result }) => result === "OK")
      .map((response) => {
        // Platforms send these fields beside `return`, in `return` or in `return.results`. They may leave out `return`
        // if the location has no slots.
        const { searchid, nextResults, providerSessionId } = {
          ...response.return?.results,
          ...response,
          ...response.return,
        };
        return [response.requestId, { searchid, nextResults, providerSessionId }];
      }),
  );
}
