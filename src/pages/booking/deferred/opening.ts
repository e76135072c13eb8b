import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { restoreDocuments } from "../../../kit/clinic/upload-document.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import {
  findAnswers,
  keepAnswers,
  takeFilesOfAnswers,
  withoutOwnContacts,
} from "../../../visit/deferred/kept-answers.ts";
import { findService } from "../../../visit/deferred/service.ts";
import { hasOwnForm } from "../../../visit/deferred/starting.ts";
import type { BookingField } from "../../../visit/store/index.ts";
import { changeVisit } from "../../../visit/visit.ts";
import { buildCommunicationFields, buildCustomFields, buildPrescriptionPolicyFields } from "../booking-data.ts";
import {
  buildSummaryInfo,
  type DeferredAction,
  type DeferredState,
  type FieldSet,
  hasAnswers,
  passAnswersOn,
  type RequestFields,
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

/** Field → what was typed. */
type Typed = Record<keyof RequestFields, Record<string, unknown>>;

/** Fields go by their names here, which chosen files are kept by. */
const filledIn = (fields: Record<string, BookingField | undefined>, typed: Record<string, unknown> = {}): FieldSet =>
  Object.fromEntries(
    Object.entries(fields).flatMap(([id, field]) =>
      field ? [[id, { ...field, id, data: id in typed ? typed[id] : field.data }]] : [],
    ),
  );

/** Staff are asked for neither prescription nor contacts. */
function fieldsFor(KIV: Kiv, request: DeferredObject, typed?: Typed): RequestFields {
  const isPatient = !KIV.isAdminLoggedIn();
  const prescription = isPatient ? buildPrescriptionPolicyFields(KIV, request) : {};
  const contacts = isPatient ? buildCommunicationFields(KIV, request) : {};
  return {
    customFields: filledIn(buildCustomFields(KIV, request), typed?.customFields),
    prescriptionPolicyFields: filledIn(prescription, typed?.prescriptionPolicyFields),
    communicationFields: filledIn(contacts, typed?.communicationFields),
  };
}

/** Keeps the form for whoever comes back to it. */
export function keepRequest(KIV: Kiv, state: DeferredState, ownerid?: Id): void {
  const { requestFields, userSelect, uploadDocument, global } = state;
  const { data, isAnsweredBefore, ofOthers } = requestFields;
  if (!data) return;
  const { isUnanswered, deferredObject } = global;
  const { activityid } = deferredObject;
  const typed = (fields: FieldSet) =>
    Object.fromEntries(Object.entries(fields).map(([key, field]) => [key, field.data]));
  const answers: Typed = {
    customFields: typed(data.customFields),
    prescriptionPolicyFields: typed(data.prescriptionPolicyFields),
    communicationFields: withoutOwnContacts(KIV, typed(data.communicationFields)),
  };
  changeVisit(KIV, { request: deferredObject }, ownerid);
  const requestedFor = userSelect.selectedUser?.id;
  const call = KIV.localStorage.get("call");
  const work = hasAnswers(state) ? ({ kind: "request", route: "availabilities/deferred", call } as const) : undefined;
  const form = { activityid, requestedFor, answers, isUnanswered, isAnsweredBefore, ofOthers, work };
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
      const left = findAnswers<Typed>(KIV, request);
      const typed = left?.answers;
      // Somebody may have been added on the way.
      const next = getState().userSelect.selectedUser?.id;
      const isOther = String(left?.requestedFor) !== String(next);
      const isAnsweredBefore = Boolean(left && (isOther || left.isAnsweredBefore));
      const data = fieldsFor(KIV, request, typed);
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
