import type { Kiv } from "../core/kiv.ts";
import { getResponseItems, type ResponseEnvelope } from "../core/platform-data.ts";
import type { PrescribedActivity, PrescriptionSearch } from "./prescription-search.ts";

type PrescriptionResponse = ResponseEnvelope<PrescribedActivity[]> & { providerSessionId?: string };

/** Fetches the services that an electronic prescription covers, and whether they are booked. Errors show no message. */
export function fetchPrescribedServices(
  KIV: Kiv,
  search: PrescriptionSearch,
): Promise<PrescriptionResponse | undefined> {
  const { prescription_code, prescription_priority = "", user_idnumber } = search;
  const data = { prescription_code, prescription_priority, user_idnumber, prescription_kind: "" };
  const ajax = { options: { method: "GET" as const }, data };
  return KIV.ajax({ fetch_fn: "search_activities_prescription", ajax, background: true });
}

export const addServicesToPrescriptionSearch = (
  search: PrescriptionSearch,
  response: PrescriptionResponse,
): PrescriptionSearch => ({
  ...search,
  providerSessionId: response.providerSessionId ?? null,
  activities: getResponseItems(response.return),
});

/**
 * Fetches the services of the prescription again, and returns the search with them. Returns undefined after an error,
 * without a message.
 */
export async function refetchPrescribedServices(
  KIV: Kiv,
  search: PrescriptionSearch,
): Promise<PrescriptionSearch | undefined> {
  const response = await fetchPrescribedServices(KIV, search).catch(() => undefined);
  return response?.result === "OK" ? addServicesToPrescriptionSearch(search, response) : undefined;
}
