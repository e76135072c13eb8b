import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import { StorageModel } from "../../core/session/storage.ts";
import { fakeKiv } from "../../core/testing.ts";
import { startDeferredRequest } from "./starting.ts";

const posted: string[] = [];
beforeEach(() => {
  posted.length = 0;
  vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(function (this: HTMLFormElement) {
    posted.push(this.action);
  });
});

const request = { activityid: "303" };
const ownForm = { ...request, kivBookability: 3, kivBookabilityOptions: { deferredTarget: "clinic.example/form" } };

function open(members: { [Name in keyof Kiv]?: unknown } = {}) {
  const visits: unknown[][] = [];
  const alerts: { type?: string; msg?: string }[] = [];
  const KIV = fakeKiv({
    localStorage: new StorageModel({ id: `request-${Math.random()}`, type: "sessionStorage" }),
    config: {
      isOtuPost: () => false,
      get: () => "en",
      getInstanceConfig: () => undefined,
      isMobile: () => false,
      isInIFrame: () => false,
    },
    log: () => {},
    getDbName: () => "demo",
    isLoggedIn: () => true,
    isKioskKiv: () => false,
    getLoggedUserId: () => "5",
    getMainLoggedUserData: () => ({}),
    getCurrentRoute: () => "availabilities/query/a%3D1/forceQuery/b%3D2",
    changePage: (...visit: unknown[]) => visits.push(visit),
    ajaxRest: async () => ({ result: "OK" }),
    ...members,
  });
  KIV.commands.setHandler("KIV:alert", (alert) => void alerts.push(alert as (typeof alerts)[number]));
  return { KIV, visits, alerts };
}

const visitor = { isLoggedIn: () => false };
const toPage = ["availabilities", "deferred/query/a%3D1"];
const signIn = (page: string, route: string) => ["login", null, { anchor: { page, route } }];

test.each([
  ["over the summary", {}, request, "1", toPage],
  ["over the summary where nothing is said of it", {}, request, undefined, toPage],
  ["a visitor signs in before the summary", visitor, request, 1, signIn("availabilities", "deferred/query/a%3D1")],
  ["a visitor signs in before it is sent", visitor, request, "0", signIn("search", "deferred")],
  ["a visitor signs in before the clinic's form", visitor, ownForm, 0, signIn("search", "deferred")],
])("a request starts: %s", async (_, members, deferredObject, showSummary, expected) => {
  const { KIV, visits } = open(members);
  expect(await startDeferredRequest(KIV, { deferredObject, showSummary })).toBe(false);
  expect(visits).toEqual([expected]);
  expect(KIV.localStorage.get("deferredObject")).toEqual(deferredObject);
  expect(posted).toEqual([]);
});

test("the clinic's own form opens at once for whoever is signed in", async () => {
  const { KIV } = open();
  expect(await startDeferredRequest(KIV, { deferredObject: ownForm, showSummary: 0 })).toBe(true);
  expect(posted).toEqual(["https://clinic.example/form"]);
});

test.each([
  ["accepted", async () => ({ result: "OK" }), true, ["success"]],
  ["taken without a word", async () => undefined, true, ["success"]],
  ["refused", async () => ({ result: "ERROR", msg: "No" }), false, ["danger"]],
  ["lost", async () => ({ result: "ERROR", exception: "NO_ANSWER" }), false, ["warning"]],
  ["an exception that the patient has been told of", () => Promise.reject(), false, []],
])("a request that is sent at once: %s", async (_, ajaxRest, expected, types) => {
  const { KIV, alerts, visits } = open({ ajaxRest });
  expect(await startDeferredRequest(KIV, { deferredObject: request, showSummary: 0 })).toBe(expected);
  expect(alerts.map(({ type }) => type)).toEqual(types);
  expect(visits).toEqual([]);
});

test("on a kiosk a person's turn ends with the request, unless the clinic has refused it", async () => {
  const ajaxRest = vi.fn().mockResolvedValueOnce({ result: "ERROR", msg: "No" }).mockResolvedValue({ result: "OK" });
  const { KIV, visits } = open({ isKioskKiv: () => "7", ajaxRest });
  await startDeferredRequest(KIV, { deferredObject: request, showSummary: 0 });
  expect(visits).toEqual([]);
  await startDeferredRequest(KIV, { deferredObject: request, showSummary: 0 });
  expect(visits).toMatchObject([["availabilities", "kiosk/request", { alert: { type: "success" } }]]);
});
