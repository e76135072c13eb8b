import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { getPrescriptionCriteria } from "../../records/prescription-criteria.ts";
import { getPrescriptionSearch } from "../../records/prescription-search.ts";
import type { DeferredRequest } from "../../services/deferred-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { SearchCriteria } from "../store/state.ts";

/**
 * Returns the prescription of the search, so that the booking or request contains it too. Returns an empty object if
 * the search has no prescription.
 */
export function getPrescriptionFields(KIV: Kiv, criteria: SearchCriteria): DeferredRequest {
  const { prescription_code, prescription_priority } = { ...criteria, ...getPrescriptionCriteria(KIV, criteria) };
  if (empty(prescription_code)) return {};
  const patientIdNumber = empty(criteria.user_idnumber)
    ? getPrescriptionSearch(KIV)?.user_idnumber
    : criteria.user_idnumber;
  return {
    prescription_code: String(prescription_code),
    prescription_priority: prescription_priority as string | undefined,
    user_idnumber: String(patientIdNumber ?? ""),
  };
}

/**
 * Builds a deferred request from the criteria of any search page. `extraFields` are added, and replace fields with the
 * same name.
 */
export function buildDeferredRequest(
  KIV: Kiv,
  criteria: SearchCriteria,
  extraFields: DeferredRequest = {},
): DeferredRequest {
  const text = (name: string) => (empty(criteria[name]) ? "" : String(criteria[name]));
  const getTextOrUndefined = (name: string) => text(name) || undefined;
  // Some links contain a single location that is not in an array.
  const areas = [criteria.areaid].flat().filter((area) => !empty(area));
  const isSingleArea = areas.length === 1;
  return {
    activityid: criteria.activityid as Id,
    activityTitle: text("activityTitle"),
    typologyTitle: text("typologyTitle"),
    insuranceid: text("insuranceid"),
    insuranceTitle: text("insurance_title"),
    areaid: isSingleArea ? (areas[0] as Id) : undefined,
    areaTitle: areas.length > 0 ? text("areaTitle") : "",
    areaAddress: "",
    ...(!isSingleArea && { areaRegion: getTextOrUndefined("region"), areaProvince: getTextOrUndefined("province") }),
    resourceid: getTextOrUndefined("resourceid"),
    resourceName: getTextOrUndefined("resourceName"),
    ...getPrescriptionFields(KIV, criteria),
    ...extraFields,
  };
}
