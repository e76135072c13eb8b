/*
 * Drives the request form through its store and a test KIV, without rendering a page.
 * openRequestForm puts the request, the route and the catalogue's answers into KIV before it
 * creates the store and loads the fields, so a test that uses it starts from a loaded form. Tests
 * of leaving and returning save the form and create a second store with the same KIV, so what
 * comes back has passed through KIV. Server answers are set in `responses`.
 */
import { expect, test } from "vitest";
import { replaceDocuments } from "../../../kit/clinic/documents-slice.ts";
import { getBookableUsers } from "../../../scheduling/store/index.ts";
import { findUnsentForm } from "../../../scheduling/unsent-forms.ts";
import type { DeferredRequest } from "../../../services/deferred-requests.ts";
import { createBookingKiv } from "../testing.ts";
import { bookDeferred, uploadAppRequestDocuments } from "./book-deferred.ts";
import { selectBookableUser } from "./request-actions.ts";
import { loadRequestForm, saveRequestForm } from "./request-form.ts";
import { createDeferredPageStore, setCustomFieldsValue } from "./store.ts";

type KivArguments = Parameters<typeof createBookingKiv>;
/**
 * Policy 2, the default, makes a field required: custom_0 and custom_1 below get an error while
 * empty. custom_2 has policy 1 and does not stop the request.
 */
const createFieldSetting = (type: number, policy: number | string = 2, enabled: number | string = "1") => ({
  enabled,
  policy,
  properties: { type },
});
const createListHandler =
  (...records: object[]) =>
  () => {
    const models = records.map((fields) => ({
      get: (name: string) => Reflect.get(fields, name),
      toJSON: () => fields,
    }));
    // The records are in the list from the start and fetch adds nothing, so code may read them
    // before or after it awaits the fetch. The cast lets this partial list pass as whatever a
    // handler has to return.
    return Object.assign(models, { fetch: async () => ({ result: "OK" }) }) as never;
  };
const createCatalogueHandlers = (fields: object) => ({
  "activity:entities:new": createListHandler(fields),
  "insurance:entities:new": createListHandler({ insuranceid: 3, insurance_title: "Cassa" }),
});

async function openRequestForm(request: DeferredRequest, catalogueFields: object = {}, ...kivArguments: KivArguments) {
  const app = createBookingKiv(...kivArguments);
  const { KIV, page } = app;
  KIV.config.set({ lang: "en" });
  page.route = "availabilities/deferred/query/a%3D1";
  KIV.localStorage.set("deferredObject", request);
  KIV.reqres.setHandlers(createCatalogueHandlers({ activityid: request.activityid, ...catalogueFields }));
  // The id "77" belongs to no bookable user, so the first one is selected; later expectations show
  // that this is user "5".
  const store = createDeferredPageStore(KIV, request, "77");
  await store.dispatch(loadRequestForm(KIV));
  return { ...app, store };
}

const settingsWithFields = {
  customsReservationConfigurations: {
    custom_0: createFieldSetting(2),
    custom_1: createFieldSetting(6),
    custom_2: createFieldSetting(6, 1),
  },
};
const request = { activityid: "12", activityTitle: "Check", res_custom_policy: ["custom_0", "custom_2"] };

test("loads the name of the service from the catalogue if a link contains only its id", async () => {
  const { store } = await openRequestForm(
    { activityid: "12", activityTitle: "" },
    { res_custom_policy: [], activityTitle: "Check" },
  );
  expect(store.getState().global).toMatchObject({
    deferredObject: { activityTitle: "Check" },
    summaryInfo: { activity: "Check" },
  });
});

test.each([
  ["translated after a change of language", "it", "Visita", "Cassa"],
  ["unchanged if the language is the same", "en", "Check", "Fund"],
])("the names of a request's service and insurance are %s", async (_, lang, activityTitle, insuranceTitle) => {
  // The id is text here and a number in the catalogue. In the first case "Cassa" is found only if
  // "3" and 3 count as equal.
  const requestWithInsurance = { ...request, lang, insuranceid: "3", insuranceTitle: "Fund" };
  const { store } = await openRequestForm(requestWithInsurance, { activityTitle: "Visita" });
  // Both cases end with lang "en", the configured language. The catalogue offers "Visita" and
  // "Cassa" in both, so the second case proves that names already in the right language are left
  // alone.
  expect(store.getState().global).toMatchObject({
    deferredObject: { activityTitle, insuranceTitle, lang: "en", res_custom_policy: request.res_custom_policy },
    summaryInfo: { activity: activityTitle },
  });
});

test("selects the user if the URL contains an unknown patient", async () => {
  const { store, KIV } = await openRequestForm(request);
  expect(store.getState().userSelect.selectedUser).toEqual(getBookableUsers(KIV)[0]);
});

test("sends a survey only for the patient who has filled it in, and restores it for them", async () => {
  const requestWithSurvey = {
    ...request,
    res_custom_policy: ["custom_3"],
    res_custom_survey_field: { custom_3: "s1" },
  };
  const settings = { customsReservationConfigurations: { custom_3: createFieldSetting(5) } };
  const { KIV, store } = await openRequestForm(requestWithSurvey, {}, settings);
  const getSurveyValue = (state = store.getState()) => state.requestFields.data?.customFields.custom_3?.data;
  // Belongs to user "5", the one selected after loading; switching to "6" has to hide the value
  // without losing it.
  store.dispatch(setCustomFieldsValue({ key: "custom_3", value: "pain" }));
  store.dispatch(selectBookableUser(KIV, "6"));
  expect(getSurveyValue()).toBeNull();
  store.dispatch(selectBookableUser(KIV, "5"));
  expect(getSurveyValue()).toBe("pain");

  // The user adds a patient on another page, which leads back here.
  saveRequestForm(KIV, store.getState());
  // Starts with "6" selected, as if that were the patient just added, so the survey of "5" must
  // stay hidden until "5" is chosen again.
  const storeAfterReturn = createDeferredPageStore(KIV, requestWithSurvey, "6");
  await storeAfterReturn.dispatch(loadRequestForm(KIV));
  expect(getSurveyValue(storeAfterReturn.getState())).toBeNull();
  storeAfterReturn.dispatch(selectBookableUser(KIV, "5"));
  expect(getSurveyValue(storeAfterReturn.getState())).toBe("pain");
});

test("restores the uploaded files if another search gives the service's id as a number", async () => {
  const { KIV, store } = await openRequestForm(request, {}, settingsWithFields);
  const files = [{ id: "custom_0", downloadid: "1", token: "", filename: "referral.pdf" }];
  store.dispatch(replaceDocuments(files));
  saveRequestForm(KIV, store.getState());
  // The form was saved for the id "12"; the number 12 must lead to the same form, here for the
  // same user "5".
  const storeAfterReturn = createDeferredPageStore(KIV, { ...request, activityid: 12 }, "5");
  await storeAfterReturn.dispatch(loadRequestForm(KIV));
  expect(storeAfterReturn.getState().uploadDocument.documents.data).toEqual(files);
});

test("sends nothing before required fields are filled in, and keeps the values after a refusal", async () => {
  const requestWithFields = { ...request, res_custom_policy: ["custom_0", "custom_1", "custom_2"] };
  const { KIV, store, sentRequests, responses, openedPages, alerts } = await openRequestForm(
    requestWithFields,
    {},
    settingsWithFields,
  );
  await store.dispatch(bookDeferred(KIV));
  expect(sentRequests).toEqual([]);
  expect(store.getState().requestFields.data?.customFields.custom_0?.error).toBeTruthy();

  expect(store.getState().requestFields.data?.customFields.custom_1?.error).toBeTruthy();

  store.dispatch(setCustomFieldsValue({ key: "custom_0", value: "Yes" }));
  store.dispatch(setCustomFieldsValue({ key: "custom_1", value: true }));
  responses["POST activities/12/_apprequest"] = { result: "ERROR", msg: "No" };
  await store.dispatch(bookDeferred(KIV));
  // After the refusal the user stays on the page, and both the request and the typed values remain
  // stored for another attempt.
  expect([openedPages, alerts]).toMatchObject([[], [{ type: "danger", msg: "No" }]]);
  expect(KIV.localStorage.get("deferredObject")).toMatchObject({ activityid: "12" });
  expect(findUnsentForm(KIV, "request")).toMatchObject({ values: { customFields: { custom_0: "Yes" } } });

  responses["POST activities/12/_apprequest"] = { result: "OK", return: "r1" };
  await store.dispatch(bookDeferred(KIV));
  // The last request is checked because the refused attempt was sent too. For custom_1, true goes
  // out as "1"; custom_2, which nobody answered, goes out as "0".
  expect(sentRequests.at(-1)?.data).toMatchObject({
    custom_0: "Yes",
    custom_1: "1",
    custom_2: "0",
    requested_for_userid: "5",
    phone: "",
  });
  expect(openedPages).toMatchObject([["search", null, { alert: { type: "success" } }]]);
  expect(KIV.localStorage.has("deferredObject")).toBe(false);
});

test.each([
  [
    "gets the form's URL from the catalogue",
    { kivBookabilityOptions: { deferredTarget: "clinic.example" } },
    "clinic.example",
  ],
  ["becomes a normal request if the catalogue has no URL", {}, undefined],
])("a request for a service with the clinic's own form %s", async (_, catalogueFields, formUrl) => {
  const { store } = await openRequestForm(
    { activityid: "12", kivBookability: 3 },
    { res_custom_policy: [], ...catalogueFields },
  );
  const { deferredObject } = store.getState().global;
  expect(deferredObject.kivBookabilityOptions?.deferredTarget).toBe(formUrl);
  // With a form URL the value 3 stays; without one it becomes null, which is what turns the
  // request into a normal one.
  expect(deferredObject.kivBookability).toBe(formUrl ? 3 : null);
});

test("uploads each document and reports missing ones", async () => {
  const { KIV, sentRequests, responses } = createBookingKiv();
  // One answer for each of the two files: the first upload fails, and the second must be sent all
  // the same.
  const uploadResponses = [{ result: "ERROR" as const }, { result: "OK" as const }];
  responses["POST apprequest"] = () => uploadResponses.shift() ?? "lost";
  const files = [{ filename: "a" }, { filename: "b" }];
  expect(await uploadAppRequestDocuments(KIV, files, "../7")).toMatchObject({ isAnyMissing: true });
  // The slash in "../7" is encoded as %2F, so the id stays one segment of the path.
  expect(sentRequests.map(({ path, data }) => [path, data.filename])).toEqual([
    ["apprequest/..%2F7/downloads", "a"],
    ["apprequest/..%2F7/downloads", "b"],
  ]);
  // Without a request id the two files count as missing; with no files there is nothing to miss,
  // even without an id.
  expect(await uploadAppRequestDocuments(KIV, files, undefined)).toMatchObject({ isAnyMissing: true });
  expect(await uploadAppRequestDocuments(KIV, [], undefined)).toMatchObject({ isAnyMissing: false });
});
