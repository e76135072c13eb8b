import { itemsOf, type ResponseEnvelope } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { PrescribedActivity, PrescriptionSearch } from "./prescription-search.ts";

type Answer = ResponseEnvelope<PrescribedActivity[]> & { providerSessionId?: string };

/** What an electronic prescription covers, and what of it is booked. Tells nobody of a failure. */
export function askPrescribed(KIV: Kiv, search: PrescriptionSearch): Promise<Answer | undefined> {
  const { prescription_code, prescription_priority = "", user_idnumber } = search;
  const data = { prescription_code, prescription_priority, user_idnumber, prescription_kind: "" };
  const ajax = { options: { method: "GET" as const }, data };
  return KIV.ajax({ fetch_fn: "search_activities_prescription", ajax, background: true });
}

/** What it covers, for the search that goes on with it. */
export const withServices = (search: PrescriptionSearch, answer: Answer): PrescriptionSearch => ({
  ...search,
  providerSessionId: answer.providerSessionId ?? null,
  activities: itemsOf(answer.return),
});

/** The same as it is now; nothing where it cannot be had, of which nobody is told. */
export async function rereadPrescribed(KIV: Kiv, search: PrescriptionSearch): Promise<PrescriptionSearch | undefined> {
  const answer = await askPrescribed(KIV, search).catch(() => undefined);
  return answer?.result === "OK" ? withServices(search, answer) : undefined;
}
