import type { Kiv } from "../../core/kiv.ts";
import { getResponseItems, type Id, type ResponseEnvelope, type ResponseList } from "../../core/platform-data.ts";
import { ALWAYS_SETTLE_OPTIONS, NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { fetchUncheckedResponse } from "../../core/requests/unchecked-response.ts";
import { empty } from "../../utilities/emptiness.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import type { CatalogueEntity, PlatformRecord } from "./criteria/criterion-types.ts";

type QueryFields = Record<string, unknown>;

export const LIST_ERROR_KEY = "Kiv Criterion Not Loaded";

/** Shows no loading mask and no general error message, because the criterion's card shows both. */
const SILENT_REQUEST_OPTIONS = { loading: { enabled: false }, ...ALWAYS_SETTLE_OPTIONS } as const;

const sendGetRequest = <Value>(
  KIV: Kiv,
  searchPath: string,
  querystring: QueryFields,
): Promise<ResponseEnvelope<Value>> =>
  KIV.ajaxRest<Value>({ ...SILENT_REQUEST_OPTIONS, searchPath, querystring, ajax: { options: { method: "GET" } } });

const isSelectableDoctor = (record: PlatformRecord) =>
  [record.isHiddenResourceByTypology, record.isHiddenResourceByInsurance, record.isAuxiliary].every(empty);

export interface ListResponse {
  records: PlatformRecord[];
  /** Translation key or text of the error. */
  error: string | null;
}

const INSURANCE_NOT_FOUND_EXCEPTION = "VELQUIN_INSURANCE_WITHOUT_PRESCRIPTION_NOT_FOUND";

function getErrorMessage({ result, exception, msg }: ResponseEnvelope): string | null {
  if (exception === INSURANCE_NOT_FOUND_EXCEPTION) return "KIV Insurance Without Prescription Not Found";
  if (exception && exception !== NO_RESPONSE_EXCEPTION) return msg || exception;
  return result === "OK" ? null : LIST_ERROR_KEY;
}

/**
 * Fetches a list of the clinic's catalogue, limited to what fits the search. Leaves out doctors whom the patient cannot
 * choose, except for staff of a portal.
 */
export async function fetchCatalogueList(KIV: Kiv, entity: CatalogueEntity, query: QueryFields): Promise<ListResponse> {
  const response = await sendGetRequest<ResponseList<PlatformRecord>>(KIV, entity, query);
  const records = response.result === "OK" ? getResponseItems(response.return) : [];
  const showsAll = entity !== "resources" || (KIV.config.isPortalInstance() && KIV.isAdminLoggedIn());
  return { records: showsAll ? records : records.filter(isSelectableDoctor), error: getErrorMessage(response) };
}

/** Fetches doctors, one for each value of the field `group_by`. */
export async function fetchDistinctResources(KIV: Kiv, query: QueryFields): Promise<ListResponse> {
  const response = await sendGetRequest<ResponseList<PlatformRecord>>(KIV, "resources/_distinct", query);
  if (response.result === "OK") return { records: getResponseItems(response.return), error: null };
  return { records: [], error: response.exception === NO_RESPONSE_EXCEPTION ? LIST_ERROR_KEY : "Nothing found" };
}

export interface BundleResponse extends PlatformRecord {
  bundle?: PlatformRecord[];
}

/** Fetches the services of a bundle. Rejects if the platform does not return them. */
export async function fetchActivityBundle(
  KIV: Kiv,
  activityid: Id,
  query: QueryFields,
): Promise<Required<BundleResponse>> {
  const response = await sendGetRequest<BundleResponse>(
    KIV,
    `activities/${encodePathSegment(activityid)}/_bundle`,
    query,
  );
  const { result, return: bundle } = response;
  if (result !== "OK" || !bundle?.bundle) throw new Error(response.msg || "The set has no services");
  return { ...bundle, bundle: bundle.bundle };
}

export interface PrescribedService {
  activityid: Id;
  typologyid: Id;
}

/** Fetches the services of a prescription. Returns undefined if the platform does not respond. */
export async function fetchPrescription(
  KIV: Kiv,
  code: string,
  idnumber: string,
): Promise<ResponseEnvelope<ResponseList<PrescribedService>> | undefined> {
  const response = await fetchUncheckedResponse(KIV, {
    searchPath: `prescriptions/${encodePathSegment(code)}/users/${encodePathSegment(idnumber)}`,
    ajax: { options: { method: "GET" } },
  });
  return response as ResponseEnvelope<ResponseList<PrescribedService>> | undefined;
}

/**
 * Fetches the first day with free slots, in the clinic's format. Returns undefined if the platform does not know it.
 */
export async function fetchFirstFreeDay(KIV: Kiv): Promise<string | undefined> {
  const response = await sendGetRequest<{ formatted_start_date?: string }>(KIV, "availabilities/_firstdate", {});
  return response.result === "OK" ? response.return?.formatted_start_date : undefined;
}

export interface LastAppointment {
  resourceid?: Id;
  resources_consumerids?: Id[];
}

/** Fetches the patient's last past appointment for a group of services. Returns undefined if there is none. */
export async function fetchLastAppointment(
  KIV: Kiv,
  userid: Id,
  typologyid: string,
  byConsumerid: boolean,
): Promise<LastAppointment | undefined> {
  const { RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, RES_COMPLETED } = KIV.constants;
  const response = await sendGetRequest<ResponseList<LastAppointment>>(KIV, "reservations", {
    userid,
    typologyid,
    is_pending: [RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, RES_COMPLETED],
    orders: ["start_date", "startTime"],
    orderWay: "DESC",
    pager_limit: 1,
    only_past_res: 1,
    exclude_relatives: 1,
    return_consumerids: byConsumerid ? 1 : 0,
    fields: "resid,resourceid,resourceName,resources_consumerids",
  });
  return response.result === "OK" ? getResponseItems(response.return)[0] : undefined;
}
