import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { ApiStatus } from "../../../core/requests/api-status.ts";
import { replaceDocuments } from "../../../kit/clinic/documents-slice.ts";
import { updateBookingDraft } from "../../../scheduling/booking-draft.ts";
import { fetchService } from "../../../scheduling/deferred/catalogue-names.ts";
import { findDeferredRequestDraft, omitPrefilledContacts } from "../../../scheduling/deferred/request-draft.ts";
import { formatShortServiceNames } from "../../../scheduling/deferred/send-request.ts";
import { hasClinicForm } from "../../../scheduling/deferred/start-request.ts";
import type { BookingField } from "../../../scheduling/store/index.ts";
import { saveUnsentForm } from "../../../scheduling/unsent-forms.ts";
import type { DeferredRequest } from "../../../services/deferred-requests.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { buildCommunicationFields, buildCustomFields, buildPrescriptionPolicyFields } from "../booking-data.ts";
import {
  buildSummaryInfo,
  type DeferredState,
  type DeferredThunk,
  type FieldSet,
  hasRequestFormValues,
  type RequestFields,
  setRequestAndSummary,
  setRequestFields,
  switchSurveys,
} from "./store.ts";

const pickServiceTitles = (service: DeferredRequest) => pickKeys(service, ["activityTitle", "typologyTitle"]);

/**
 * Fetches the titles of the request's insurances in the current language. Insurances that are not found keep their
 * title.
 */
async function fetchRequestInsuranceTitles(KIV: Kiv, request: DeferredRequest): Promise<DeferredRequest> {
  const insuranceids = { insuranceTitle: request.insuranceid, originInsuranceTitle: request.originInsuranceid };
  if (Object.values(insuranceids).every(empty)) return {};
  const insurances = KIV.request("insurance:entities:new");
  await insurances.fetch(KIV, { background: true }).catch(KIV.log);
  const findTitle = (id: unknown) =>
    insurances.find((insurance) => String(insurance.get("insuranceid")) === String(id))?.get("insurance_title");
  const titleEntries = Object.entries(insuranceids).map(([name, id]) => [name, findTitle(id)]);
  return Object.fromEntries(titleEntries.filter(([, title]) => !empty(title)));
}

/**
 * Adds the service's data from the clinic's catalogue if they are missing or in another language. A missing URL of the
 * clinic's own form must also come from there, because patient data is sent to that URL.
 */
async function addCatalogueData(KIV: Kiv, request: DeferredRequest): Promise<DeferredRequest> {
  const lang = KIV.config.get("lang");
  const isOtherLanguage = request.lang !== undefined && request.lang !== lang;
  const hasFormUrl = !empty(request.kivBookabilityOptions?.deferredTarget) || !empty(request.app_request_url);
  const isComplete = request.res_custom_policy !== undefined && (!hasClinicForm(request) || hasFormUrl);
  const isInsuranceTitleMissing = empty(request.insuranceTitle) && !empty(request.insuranceid);
  if (isComplete && !isOtherLanguage && !isInsuranceTitleMissing) return request;
  const service = await fetchService(KIV, request.activityid);
  const completedRequest = {
    ...pickKeys(service, ["res_custom_policy", "res_custom_survey_field"]),
    ...request,
    // Adds the names of the service if they are in another language or missing. A link may contain only the service's
    // id.
    ...((isOtherLanguage || empty(request.activityTitle)) && pickServiceTitles(service)),
    ...((isOtherLanguage || isInsuranceTitleMissing) && (await fetchRequestInsuranceTitles(KIV, request))),
    ...(isOtherLanguage && {
      lang,
      others: await Promise.all(
        (request.others ?? []).map(async (otherService) => ({
          ...otherService,
          ...pickServiceTitles(await fetchService(KIV, otherService.activityid)),
        })),
      ),
    }),
  };
  if (!hasClinicForm(request) || hasFormUrl) return completedRequest;
  const formOptions = service.kivBookabilityOptions;
  // Without a URL for the clinic's own form, the request is sent to the platform as usual.
  const formFields = empty(formOptions?.deferredTarget)
    ? { kivBookability: null }
    : { kivBookabilityOptions: formOptions };
  return { ...completedRequest, ...formFields };
}

/** The typed values by field set and field name. */
type FormValues = Record<keyof RequestFields, Record<string, unknown>>;

/**
 * Creates the fields with their saved values. Uses each field's name as its id, because saved files refer to that id.
 */
const createFieldSet = (
  fields: Record<string, BookingField | undefined>,
  values: Record<string, unknown> = {},
): FieldSet =>
  Object.fromEntries(
    Object.entries(fields).flatMap(([id, field]) =>
      field ? [[id, { ...field, id, data: id in values ? values[id] : field.data }]] : [],
    ),
  );

/** Creates the form's fields. Staff get no fields for prescription and contacts. */
function createRequestFields(KIV: Kiv, request: DeferredRequest, values?: FormValues): RequestFields {
  const isPatient = !KIV.isAdminLoggedIn();
  const prescription = isPatient ? buildPrescriptionPolicyFields(KIV, request) : {};
  const contactFields = isPatient ? buildCommunicationFields(KIV, request) : {};
  return {
    customFields: createFieldSet(buildCustomFields(KIV, request), values?.customFields),
    prescriptionPolicyFields: createFieldSet(prescription, values?.prescriptionPolicyFields),
    communicationFields: createFieldSet(contactFields, values?.communicationFields),
  };
}

/** Saves the form for a user who returns to it. */
export function saveRequestForm(KIV: Kiv, state: DeferredState, ownerid?: Id): void {
  const { requestFields, userSelect, uploadDocument, global } = state;
  const { data, hadValuesBefore, surveysByUserid } = requestFields;
  if (!data) return;
  const { isResultUnknown, deferredObject, phoneCallId } = global;
  const { activityid } = deferredObject;
  const getValues = (fields: FieldSet) =>
    Object.fromEntries(Object.entries(fields).map(([key, field]) => [key, field.data]));
  const formValues: FormValues = {
    customFields: getValues(data.customFields),
    prescriptionPolicyFields: getValues(data.prescriptionPolicyFields),
    communicationFields: omitPrefilledContacts(KIV, getValues(data.communicationFields)),
  };
  // Leaves the request of the next phone call, which staff may already have begun.
  if (KIV.localStorage.findUserSection(ownerid)?.get("phoneCallId") === phoneCallId)
    updateBookingDraft(KIV, { request: deferredObject }, ownerid);
  const { id: patientId, name } = userSelect.selectedUser ?? {};
  const work =
    hasRequestFormValues(state) && !isResultUnknown
      ? ({
          kind: "request",
          route: `availabilities/deferred${patientId ? `/user/${encodePathSegment(patientId)}` : ""}`,
          subjectName: [name, formatShortServiceNames(deferredObject)].filter(Boolean).join(", "),
          request: deferredObject,
        } as const)
      : undefined;
  const formDraft = {
    activityid,
    patientId,
    values: formValues,
    isResultUnknown,
    hadValuesBefore,
    valuesOfOtherPatients: surveysByUserid,
    phoneCallId,
    work,
  };
  saveUnsentForm(KIV, "request", patientId, formDraft, uploadDocument.documents.data, ownerid);
}

/** Saves nothing while the request is being sent or after that. Otherwise a reload might send it again. */
export const saveRequestFormUnlessSending =
  (KIV: Kiv): DeferredThunk =>
  (_, getState) => {
    const state = getState();
    const { status } = state.global.bookDeferredApi;
    if (status !== ApiStatus.pending && status !== ApiStatus.fulfilled) saveRequestForm(KIV, state);
  };

/** Loads the fields that the clinic wants, and fills in the saved values. */
export const loadRequestForm =
  (KIV: Kiv): DeferredThunk<Promise<void>> =>
  async (dispatch, getState) => {
    dispatch(setRequestFields({ data: null, getRequestFieldsApi: { status: ApiStatus.pending, error: null } }));
    try {
      const request = await addCatalogueData(KIV, getState().global.deferredObject);
      const savedForm = findDeferredRequestDraft<FormValues>(KIV, request);
      const savedValues = savedForm?.values;
      // Compares the patients, because the user may have added a family member on another page and returned with that
      // patient.
      const currentUserid = getState().userSelect.selectedUser?.id;
      const isOtherPatient = String(savedForm?.patientId) !== String(currentUserid);
      const hadValuesBefore = Boolean(savedForm && (isOtherPatient || savedForm.hadValuesBefore));
      const data = createRequestFields(KIV, request, savedValues);
      dispatch(setRequestAndSummary({ deferredObject: request, summaryInfo: buildSummaryInfo(KIV, request) }));
      if (savedForm) {
        KIV.phoneCallForms?.moveFromPhoneCall(savedForm.phoneCallId);
        dispatch(replaceDocuments(savedForm.uploads?.files ?? []));
      }
      const getRequestFieldsApi = { status: ApiStatus.fulfilled, error: null };
      dispatch(
        setRequestFields({
          data,
          getRequestFieldsApi,
          hadValuesBefore,
          surveysByUserid: savedForm?.valuesOfOtherPatients,
        }),
      );
      if (savedForm && isOtherPatient && !KIV.isAdminLoggedIn()) {
        dispatch(
          switchSurveys({ previousUserid: savedForm.patientId, nextUserid: currentUserid, hadValues: hadValuesBefore }),
        );
      }
    } catch (failure) {
      const error = failure instanceof Error ? failure.message : "";
      dispatch(setRequestFields({ data: null, getRequestFieldsApi: { status: ApiStatus.rejected, error } }));
    }
  };
