import { type Id, itemsOf, type ListReturn, type ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { answerOrNothing } from "../../core/requests/certain-answer.ts";
import { certain, NO_ANSWER } from "../../core/requests/requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import type { Entity, PlatformRecord } from "./criteria/types.ts";

type Query = Record<string, unknown>;

export const NOT_LOADED = "Kiv Criterion Not Loaded";

/** The card tells what went wrong, so that no request speaks of a lost connection by itself. */
const quiet = { loading: { enabled: false }, ...certain } as const;

const ask = <Value>(KIV: Kiv, searchPath: string, querystring: Query): Promise<ResponseEnvelope<Value>> =>
  KIV.ajaxRest<Value>({ ...quiet, searchPath, querystring, ajax: { options: { method: "GET" } } });

const mayBeChosen = (record: PlatformRecord) =>
  [record.isHiddenResourceByTypology, record.isHiddenResourceByInsurance, record.isAuxiliary].every(empty);

export interface ListAnswer {
  records: PlatformRecord[];
  /** Key or text of what went wrong. */
  error: string | null;
}

const NO_PRESCRIPTION = "VELQUIN_INSURANCE_WITHOUT_PRESCRIPTION_NOT_FOUND";

function reasonOf({ result, exception, msg }: ResponseEnvelope): string | null {
  if (exception === NO_PRESCRIPTION) return "KIV Insurance Without Prescription Not Found";
  if (exception && exception !== NO_ANSWER) return msg || exception;
  return result === "OK" ? null : NOT_LOADED;
}

/** An entity of the clinic's catalogue, as far as it fits the search. */
export async function fetchCatalogueList(KIV: Kiv, entity: Entity, query: Query): Promise<ListAnswer> {
  const answer = await ask<ListReturn<PlatformRecord>>(KIV, entity, query);
  const records = answer.result === "OK" ? itemsOf(answer.return) : [];
  const showsAll = entity !== "resources" || (KIV.config.isPortalInstance() && KIV.isAdminLoggedIn());
  return { records: showsAll ? records : records.filter(mayBeChosen), error: reasonOf(answer) };
}

/** Doctors, one for each value of the field `group_by`. */
export async function fetchDistinctResources(KIV: Kiv, query: Query): Promise<ListAnswer> {
  const answer = await ask<ListReturn<PlatformRecord>>(KIV, "resources/_distinct", query);
  if (answer.result === "OK") return { records: itemsOf(answer.return), error: null };
  return { records: [], error: answer.exception === NO_ANSWER ? NOT_LOADED : "Nothing found" };
}

export interface BundleAnswer extends PlatformRecord {
  bundle?: PlatformRecord[];
}

/** The services of a set. Rejects when the platform does not name them. */
export async function fetchActivityBundle(KIV: Kiv, activityid: Id, query: Query): Promise<Required<BundleAnswer>> {
  const answer = await ask<BundleAnswer>(KIV, `activities/${pathSegment(activityid)}/_bundle`, query);
  const { result, return: bundle } = answer;
  if (result !== "OK" || !bundle?.bundle) throw new Error(answer.msg || "The set has no services");
  return { ...bundle, bundle: bundle.bundle };
}

export interface PrescribedService {
  activityid: Id;
  typologyid: Id;
}

/** The services of a prescription; nothing when the platform does not answer. */
export async function fetchPrescription(
  KIV: Kiv,
  code: string,
  idnumber: string,
): Promise<ResponseEnvelope<ListReturn<PrescribedService>> | undefined> {
  const answer = await answerOrNothing(KIV, {
    searchPath: `prescriptions/${pathSegment(code)}/users/${pathSegment(idnumber)}`,
    ajax: { options: { method: "GET" } },
  });
  return answer as ResponseEnvelope<ListReturn<PrescribedService>> | undefined;
}

/** The first day with free times, in the clinic's format; nothing when the platform cannot tell. */
export async function fetchFirstDate(KIV: Kiv): Promise<string | undefined> {
  const answer = await ask<{ formatted_start_date?: string }>(KIV, "availabilities/_firstdate", {});
  return answer.result === "OK" ? answer.return?.formatted_start_date : undefined;
}

export interface LastVisit {
  resourceid?: Id;
  resources_consumerids?: Id[];
}

/** The patient's last appointment in a group of services. */
export async function fetchLastVisit(
  KIV: Kiv,
  userid: Id,
  typologyid: string,
  byConsumerid: boolean,
): Promise<LastVisit | undefined> {
  const { RES_APPROVED, RES_TO_APPROVE, RES_USER_CONFIRMED, RES_COMPLETED } = KIV.constants;
  const answer = await ask<ListReturn<LastVisit>>(KIV, "reservations", {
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
  return answer.result === "OK" ? itemsOf(answer.return)[0] : undefined;
}
