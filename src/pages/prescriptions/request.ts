import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { PrescribedActivity, PrescriptionSearch } from "../../records/prescription-search.ts";
import { heard } from "../../shell/form-request.ts";

type Answer = ResponseEnvelope<PrescribedActivity[]> & { providerSessionId?: string };

/** The services that an electronic prescription covers. Without a value the person has been told why. */
export function findPrescribed(KIV: Kiv, search: PrescriptionSearch): Promise<Answer | undefined> {
  const { prescription_code, prescription_priority = "", user_idnumber } = search;
  const data = { prescription_code, prescription_priority, user_idnumber, prescription_kind: "" };
  const ajax = { options: { method: "GET" as const }, data };
  return heard(KIV, KIV.ajax({ fetch_fn: "search_activities_prescription", ajax, background: true }));
}
