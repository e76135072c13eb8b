import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { prescribedFor } from "../../records/prescribed.ts";
import { prescriptionSearch } from "../../records/prescription-search.ts";
import type { DeferredObject } from "../../services/deferred.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { SearchCriteria } from "../store/state.ts";

/** What was searched with a prescription is booked or asked for with it. */
export function prescriptionOf(KIV: Kiv, criteria: SearchCriteria): DeferredObject {
  const { prescription_code, prescription_priority } = { ...criteria, ...prescribedFor(KIV, criteria) };
  if (empty(prescription_code)) return {};
  const searched = empty(criteria.user_idnumber) ? prescriptionSearch(KIV)?.user_idnumber : criteria.user_idnumber;
  return {
    prescription_code: String(prescription_code),
    prescription_priority: prescription_priority as string | undefined,
    user_idnumber: String(searched ?? ""),
  };
}

/**
 * Puts a request to the clinic together, on whatever page the search for it was made. `known` is what that page knows
 * beyond the criteria.
 */
export function requestFor(KIV: Kiv, criteria: SearchCriteria, known: DeferredObject = {}): DeferredObject {
  const text = (name: string) => (empty(criteria[name]) ? "" : String(criteria[name]));
  const orNothing = (name: string) => text(name) || undefined;
  // Some links name a single place without a list around it.
  const areas = [criteria.areaid].flat().filter((area) => !empty(area));
  const isOnePlace = areas.length === 1;
  return {
    activityid: criteria.activityid as Id,
    activityTitle: text("activityTitle"),
    typologyTitle: text("typologyTitle"),
    insuranceid: text("insuranceid"),
    insuranceTitle: text("insurance_title"),
    areaid: isOnePlace ? (areas[0] as Id) : undefined,
    areaTitle: areas.length > 0 ? text("areaTitle") : "",
    areaAddress: "",
    ...(!isOnePlace && { areaRegion: orNothing("region"), areaProvince: orNothing("province") }),
    resourceid: orNothing("resourceid"),
    resourceName: orNothing("resourceName"),
    ...prescriptionOf(KIV, criteria),
    ...known,
  };
}
