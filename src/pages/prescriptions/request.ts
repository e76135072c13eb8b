import { itemsOf, type ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { PrescribedActivity, PrescriptionSearch } from "../../records/prescription-search.ts";
import { heard } from "../../shell/form-request.ts";

type Answer = ResponseEnvelope<PrescribedActivity[]> & { providerSessionId?: string };

function ask(KIV: Kiv, search: PrescriptionSearch): Promise<Answer | undefined> {
  const { prescription_code, prescription_priority = "", user_idnumber } = search;
  const data = { prescription_code, prescription_priority, user_idnumber, prescription_kind: "" };
  const ajax = { options: { method: "GET" as const }, data };
  return KIV.ajax({ fetch_fn: "search_activities_prescription", ajax, background: true });
}

/** The services that an electronic prescription covers. Without a value the person has been told why. */
export const findPrescribed = (KIV: Kiv, search: PrescriptionSearch): Promise<Answer | undefined> =>
  heard(KIV, ask(KIV, search));

/** What it covers, for the search that goes on with it. */
export const withServices = (search: PrescriptionSearch, answer: Answer): PrescriptionSearch => ({
  ...search,
  providerSessionId: answer.providerSessionId ?? null,
  activities: itemsOf(answer.return),
});

/** The same as it is now; nothing where it cannot be had, of which nobody is told. */
export async function rereadPrescribed(KIV: Kiv, search: PrescriptionSearch): Promise<PrescriptionSearch | undefined> {
  const answer = await ask(KIV, search).catch(() => undefined);
  return answer?.result === "OK" ? withServices(search, answer) : undefined;
}
