import { expect, test } from "vitest";
import type { DeferredObject } from "../../../services/deferred.ts";
import { getBookableUsers } from "../../../visit/store/index.ts";
import { bookingKiv } from "../testing.ts";
import { choosePerson } from "./leaving.ts";
import { getRequestFields, keepRequest } from "./opening.ts";
import { bookDeferred, uploadAppRequestDocuments } from "./sending.ts";
import { createDeferredPageStore, setCustomFieldsValue } from "./store.ts";

type Setup = Parameters<typeof bookingKiv>;
const question = (type: number, policy: number | string = 2, enabled: number | string = "1") => ({
  enabled,
  policy,
  properties: { type },
});
const listOf =
  (...records: object[]) =>
  () => {
    const items = records.map((fields) => ({ get: (name: string) => Reflect.get(fields, name), toJSON: () => fields }));
    return Object.assign(items, { fetch: async () => ({ result: "OK" }) }) as never;
  };
const catalogue = (fields: object) => ({
  "activity:entities:new": listOf(fields),
  "insurance:entities:new": listOf({ insuranceid: 3, insurance_title: "Cassa" }),
});

async function open(request: DeferredObject, known: object = {}, ...setup: Setup) {
  const harness = bookingKiv(...setup);
  const { KIV, page } = harness;
  KIV.config.set({ lang: "en" });
  page.route = "availabilities/deferred/query/a%3D1";
  KIV.localStorage.set("deferredObject", request);
  KIV.reqres.setHandlers(catalogue({ activityid: request.activityid, ...known }));
  const store = createDeferredPageStore(KIV, request, "77");
  await store.dispatch(getRequestFields(KIV));
  return { ...harness, store };
}

const asked = {
  customsReservationConfigurations: { custom_0: question(2), custom_1: question(6), custom_2: question(6, 1) },
};
const request = { activityid: "12", activityTitle: "Check", res_custom_policy: ["custom_0", "custom_2"] };

test("a link's request that has only the service's number gets its name from the catalogue", async () => {
  const { store } = await open(
    { activityid: "12", activityTitle: "" },
    { res_custom_policy: [], activityTitle: "Check" },
  );
  expect(store.getState().global).toMatchObject({
    deferredObject: { activityTitle: "Check" },
    summaryInfo: { activity: "Check" },
  });
});

test.each([
  ["named anew after a change of language", "it", "Visita", "Cassa"],
  ["left as they were named in the same one", "en", "Check", "Fund"],
])("service and insurance of a request are %s", async (_, lang, activityTitle, insuranceTitle) => {
  const insured = { ...request, lang, insuranceid: "3", insuranceTitle: "Fund" };
  const { store } = await open(insured, { activityTitle: "Visita" });
  expect(store.getState().global).toMatchObject({
    deferredObject: { activityTitle, insuranceTitle, lang: "en", res_custom_policy: request.res_custom_policy },
    summaryInfo: { activity: activityTitle },
  });
});

test("an unknown person in the address leaves the request to the patient", async () => {
  const { store, KIV } = await open(request);
  expect(store.getState().userSelect.selectedUser).toEqual(getBookableUsers(KIV)[0]);
});

test("a questionnaire is sent only for whoever has answered it, and is there again for them", async () => {
  const surveyed = { ...request, res_custom_policy: ["custom_3"], res_custom_survey_field: { custom_3: "s1" } };
  const settings = { customsReservationConfigurations: { custom_3: question(5) } };
  const { KIV, store } = await open(surveyed, {}, settings);
  const answer = (state = store.getState()) => state.requestFields.data?.customFields.custom_3?.data;
  store.dispatch(setCustomFieldsValue({ key: "custom_3", value: "pain" }));
  store.dispatch(choosePerson(KIV, "6"));
  expect(answer()).toBeNull();
  store.dispatch(choosePerson(KIV, "5"));
  expect(answer()).toBe("pain");

  // Somebody is added on another page, which leads back here for them.
  keepRequest(KIV, store.getState());
  const back = createDeferredPageStore(KIV, surveyed, "6");
  await back.dispatch(getRequestFields(KIV));
  expect(answer(back.getState())).toBeNull();
  back.dispatch(choosePerson(KIV, "5"));
  expect(answer(back.getState())).toBe("pain");
});

test("nothing is sent before the clinic's questions are answered; a refusal keeps the answers", async () => {
  const questions = { ...request, res_custom_policy: ["custom_0", "custom_1", "custom_2"] };
  const { KIV, store, sent, replies, visits, alerts } = await open(questions, {}, asked);
  await store.dispatch(bookDeferred(KIV));
  expect(sent).toEqual([]);
  expect(store.getState().requestFields.data?.customFields.custom_0?.error).toBeTruthy();

  expect(store.getState().requestFields.data?.customFields.custom_1?.error).toBeTruthy();

  store.dispatch(setCustomFieldsValue({ key: "custom_0", value: "Yes" }));
  // As the checkbox says it.
  store.dispatch(setCustomFieldsValue({ key: "custom_1", value: true }));
  replies["POST activities/12/_apprequest"] = { result: "ERROR", msg: "No" };
  await store.dispatch(bookDeferred(KIV));
  expect([visits, alerts]).toMatchObject([[], [{ type: "danger", msg: "No" }]]);
  expect(KIV.localStorage.get("deferredObject")).toMatchObject({ activityid: "12" });
  expect(KIV.localStorage.get("deferredAnswers")).toMatchObject({ answers: { customFields: { custom_0: "Yes" } } });

  replies["POST activities/12/_apprequest"] = { result: "OK", return: "r1" };
  await store.dispatch(bookDeferred(KIV));
  expect(sent.at(-1)?.data).toMatchObject({
    custom_0: "Yes",
    custom_1: "1",
    custom_2: "0",
    requested_for_userid: "5",
    phone: "",
  });
  expect(visits).toMatchObject([["search", null, { alert: { type: "success" } }]]);
  expect(KIV.localStorage.has("deferredObject")).toBe(false);
});

test.each([
  ["the catalogue's address", { kivBookabilityOptions: { deferredTarget: "clinic.example" } }, "clinic.example"],
  ["no form when the catalogue knows none", {}, undefined],
])("a request from the clinic's own page leads to %s", async (_, known, target) => {
  const { store } = await open({ activityid: "12", kivBookability: 3 }, { res_custom_policy: [], ...known });
  const { deferredObject } = store.getState().global;
  expect(deferredObject.kivBookabilityOptions?.deferredTarget).toBe(target);
  expect(deferredObject.kivBookability).toBe(target ? 3 : null);
});

test("each document is sent, and any that the clinic lacks is told of", async () => {
  const { KIV, sent, replies } = bookingKiv();
  const answers = [{ result: "ERROR" as const }, { result: "OK" as const }];
  replies["POST apprequest"] = () => answers.shift() ?? "lost";
  const files = [{ filename: "a" }, { filename: "b" }];
  expect(await uploadAppRequestDocuments(KIV, files, "../7")).toMatchObject({ isAnyMissing: true });
  expect(sent.map(({ path, data }) => [path, data.filename])).toEqual([
    ["apprequest/..%2F7/downloads", "a"],
    ["apprequest/..%2F7/downloads", "b"],
  ]);
  expect(await uploadAppRequestDocuments(KIV, files, undefined)).toMatchObject({ isAnyMissing: true });
  expect(await uploadAppRequestDocuments(KIV, [], undefined)).toMatchObject({ isAnyMissing: false });
});
