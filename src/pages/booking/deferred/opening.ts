import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { restoreDocuments } from "../../../kit/clinic/upload-document.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { getAreaConfiguration } from "../../../visit/area-configuration.ts";
import {
  findAnswers,
  keepAnswers,
  takeFilesOfAnswers,
  withoutOwnContacts,
} from "../../../visit/deferred/kept-answers.ts";
import { findService } from "../../../visit/deferred/service.ts";
import { hasOwnForm } from "../../../visit/deferred/starting.ts";
import { changeVisit } from "../../../visit/visit.ts";
import {
  buildCommunicationFields,
  buildCustomFields,
  buildPrescriptionPolicyFields,
  type FieldSet,
  type RequestFields,
} from "./fields.ts";
import {
  buildSummaryInfo,
  type DeferredAction,
  type DeferredState,
  passAnswersOn,
  setDeferredObject,
  setRequestFields,
} from "./store.ts";

const namesOf = (service: DeferredObject) => pickKeys(service, ["activityTitle", "typologyTitle"]);

/** The insurances in the language of now; what the list does not have, or nobody can tell, keeps its name. */
async function insuranceNames(KIV: Kiv, request: DeferredObject): Promise<DeferredObject> {
  const wanted = { insuranceTitle: request.insuranceid, originInsuranceTitle: request.originInsuranceid };
  if (Object.values(wanted).every(empty)) return {};
  const insurances = KIV.request("insurance:entities:new");
  await insurances.fetch(KIV, { background: true }).catch(KIV.log);
  const nameOf = (id: unknown) =>
    insurances.find((one) => String(one.get("insuranceid")) === String(id))?.get("insurance_title");
  const names = Object.entries(wanted).map(([name, id]) => [name, nameOf(id)]);
  return Object.fromEntries(names.filter(([, title]) => !empty(title)));
}

/**
 * Adds what the clinic's catalogue knows of the service. Only the catalogue says where the clinic's own form is: a
 * patient's data is posted there.
 */
async function completeRequest(KIV: Kiv, request: DeferredObject): Promise<DeferredObject> {
  const lang = KIV.config.get("lang");
  const isForeign = request.lang !== undefined && request.lang !== lang;
  const hasTarget = !empty(request.kivBookabilityOptions?.deferredTarget) || !empty(request.app_request_url);
  const isKnown = request.res_custom_policy !== undefined && (!hasOwnForm(request) || hasTarget);
  const isPayerUnnamed = empty(request.insuranceTitle) && !empty(request.insuranceid);
  if (isKnown && !isForeign && !isPayerUnnamed) return request;
  const record = await findService(KIV, request.activityid);
  const known = {
    ...pickKeys(record, ["res_custom_policy", "res_custom_survey_field"]),
    ...request,
    // A link may name the service by its number only; patient and clinic want to read what is asked for.
    ...((isForeign || empty(request.activityTitle)) && namesOf(record)),
    ...((isForeign || isPayerUnnamed) && (await insuranceNames(KIV, request))),
    ...(isForeign && {
      lang,
      others: await Promise.all(
        (request.others ?? []).map(async (one) => ({ ...one, ...namesOf(await findService(KIV, one.activityid)) })),
      ),
    }),
  };
  if (!hasOwnForm(request) || hasTarget) return known;
  const target = record.kivBookabilityOptions;
  // Without an address, the clinic gets the request in the ordinary way.
  const way = empty(target?.deferredTarget) ? { kivBookability: null } : { kivBookabilityOptions: target };
  return { ...known, ...way };
}

const keysOf = (policy: unknown): string[] =>
  Array.isArray(policy)
    ? policy.map(String)
    : String(policy ?? "")
        .split(",")
        .map((key) => key.trim());

function fieldsFor(KIV: Kiv, request: DeferredObject): RequestFields {
  const configuration = <Key extends Parameters<typeof getAreaConfiguration>[1]>(key: Key) =>
    getAreaConfiguration(KIV, key, request.areaid);
  const keys = keysOf(request.res_custom_policy);
  const questions = Object.entries(configuration("customsReservationConfigurations") ?? {});
  const asked = Object.fromEntries(questions.filter(([key]) => keys.includes(key)));
  const surveys = (request.res_custom_survey_field ?? {}) as Record<string, Id | undefined>;
  return {
    customFields: buildCustomFields(KIV, asked, surveys, request.kivBookability),
    prescriptionPolicyFields: buildPrescriptionPolicyFields(KIV, configuration("prescriptionPolicy")),
    communicationFields: buildCommunicationFields(KIV, configuration("addReservationAdditionalFields")),
  };
}

const setNames = ["customFields", "prescriptionPolicyFields", "communicationFields"] as const;
/** Field → what was typed. */
type Typed = Record<(typeof setNames)[number], Record<string, unknown>>;

const mapSets = <Value>(convert: (name: (typeof setNames)[number]) => Value) =>
  Object.fromEntries(setNames.map((name) => [name, convert(name)])) as Record<(typeof setNames)[number], Value>;

const refill = (fields: FieldSet, typed: Record<string, unknown> = {}): FieldSet =>
  Object.fromEntries(
    Object.entries(fields).map(([key, field]) => [key, key in typed ? { ...field, value: typed[key] } : field]),
  );

/** Keeps the form for whoever comes back to it. */
export function keepRequest(KIV: Kiv, state: DeferredState, ownerid?: Id): void {
  const { requestFields, userSelect, uploadDocument, global } = state;
  const { data, isAnsweredBefore, ofOthers } = requestFields;
  if (!data) return;
  const { isUnanswered, deferredObject } = global;
  const { activityid } = deferredObject;
  const answers: Typed = mapSets((name) =>
    withoutOwnContacts(KIV, Object.fromEntries(Object.entries(data[name]).map(([key, { value }]) => [key, value]))),
  );
  changeVisit(KIV, { request: deferredObject }, ownerid);
  const requestedFor = userSelect.selectedUser?.id;
  const form = { activityid, requestedFor, answers, isUnanswered, isAnsweredBefore, ofOthers };
  keepAnswers(KIV, form, ownerid, uploadDocument.documents.data);
}

/** A request that is on its way must not be sent again by a reload. */
export const keepOpenRequest =
  (KIV: Kiv): DeferredAction =>
  (_, getState) => {
    const state = getState();
    if (state.global.bookDeferredApi.status !== ApiStatus.pending) keepRequest(KIV, state);
  };

export const forgetFiles = ({ localStorage }: Kiv, ownerid?: Id): void =>
  void localStorage.of(ownerid)?.memory.unset("requestFiles");

/** Finds out what the clinic wants to know, and fills in what the patient has typed before. */
export const getRequestFields =
  (KIV: Kiv): DeferredAction<Promise<void>> =>
  async (dispatch, getState) => {
    dispatch(setRequestFields({ data: null, getRequestFieldsApi: { status: ApiStatus.pending, error: null } }));
    try {
      const request = await completeRequest(KIV, getState().global.deferredObject);
      const fields = fieldsFor(KIV, request);
      const left = findAnswers<Typed>(KIV, request);
      const typed = left?.answers;
      // Somebody may have been added on the way.
      const next = getState().userSelect.selectedUser?.id;
      const isOther = String(left?.requestedFor) !== String(next);
      const isAnsweredBefore = Boolean(left && (isOther || left.isAnsweredBefore));
      const data = mapSets((name) => refill(fields[name], typed?.[name]));
      dispatch(setDeferredObject({ deferredObject: request, summaryInfo: buildSummaryInfo(KIV, request) }));
      const files = takeFilesOfAnswers(KIV, request);
      // Files go with the answers: those of the patient before are for nobody else.
      if (typed && files) dispatch(restoreDocuments(files));
      const getRequestFieldsApi = { status: ApiStatus.fulfilled, error: null };
      dispatch(setRequestFields({ data, getRequestFieldsApi, isAnsweredBefore, ofOthers: left?.ofOthers }));
      if (left && isOther && !KIV.isAdminLoggedIn()) {
        dispatch(passAnswersOn({ before: left.requestedFor, next, isAnswered: isAnsweredBefore }));
      }
    } catch (failure) {
      const error = failure instanceof Error ? failure.message : "";
      dispatch(setRequestFields({ data: null, getRequestFieldsApi: { status: ApiStatus.rejected, error } }));
    }
  };
