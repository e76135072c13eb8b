import { afterEach, beforeEach, expect, test, vi } from "vitest";
import * as leaving from "../../../core/navigation/leave-page.ts";
import * as pageProblem from "../../../core/navigation/page-problem.ts";
import { defaultUtilities, type ProviderModule } from "../contract.ts";
import type { PaymentEntity } from "../model.ts";
import { outcomeView, payRequestDone } from "../outcome/request-outcome.ts";
import { ResponseFailed, ResponsePending, ResponseSuccess } from "../outcome/views.ts";
import { appointment, ok, paymentKiv, refused } from "../testing.ts";
import { documentEnds } from "./document.ts";
import type { EndsOf } from "./ends.ts";
import { requestEnds } from "./request.ts";
import { reservationEnds } from "./reservation.ts";

const provider = { ProviderUtilities: defaultUtilities } as ProviderModule;
const unable = {
  ProviderUtilities: { ...defaultUtilities, checkReservationResponse: () => false },
} as unknown as ProviderModule;
const fromApp = { isFromAuthModePayment: () => true, isAuthModeEnabled: () => true };
const schema = { schemaUrl: "tretigli" };

let returned: URLSearchParams | undefined;
beforeEach(() => {
  returned = undefined;
  vi.spyOn(leaving, "leavePageFor").mockImplementation((address) => {
    returned = new URLSearchParams(address.split("?")[1]);
  });
});
afterEach(() => void vi.restoreAllMocks());

const endsWith = (make: EndsOf, entity: PaymentEntity, options: Parameters<typeof paymentKiv>[0] = {}) => {
  const app = paymentKiv(options);
  const requests: unknown[][] = [];
  app.KIV.on("payment:payRequest", (...details) => void requests.push(details));
  return { ...app, requests, ends: make(app.KIV, entity, "12", "7") };
};

test.each<[string, PaymentEntity, ProviderModule, string | undefined, string?]>([
  ["can be paid", {}, provider, undefined],
  ["its provider cannot serve", { is_pending: 4 }, unable, "list", "danger"],
  ["does not exist", { resid: "", payment_required: null }, provider, "list", "danger"],
  ["the clinic has cancelled", { is_pending: 4 }, provider, "appointment", "warning"],
  ["the patient has missed", { is_pending: "6" }, provider, "appointment", "warning"],
  ["the insurance pays", { insurance_payment_disabled: 1 }, provider, "list", "warning"],
  ["is free", { activityPrice: "0.00", online_activityPrice: "" }, provider, "appointment", "success"],
  ["need not be paid online", { payment_required: 0 }, provider, "appointment", "warning"],
  ["is paid", { payment_status: 1 }, provider, "appointment", "success"],
])("an appointment that %s", (_case, fields, module, place, type) => {
  const { ends, visits } = endsWith(reservationEnds, { ...appointment, ...fields });
  expect(ends.turnsAway(module)).toBe(place !== undefined);
  expect(visits.map(([where]) => where)).toEqual(place ? [place] : []);
  if (type) expect(visits[0]).toContainEqual(expect.objectContaining({ type }));
});

test.each([
  ["VELQUIN_RESERVATION_ERROR", "list", "warning"],
  ["VELQUIN_PAYMENT_LEGACY_ERROR", "appointment", "warning"],
  ["CARD_REFUSED", undefined, "danger"],
])("the refusal %s of an appointment", (exception, place, type) => {
  const inBrowser = endsWith(reservationEnds, appointment);
  expect(inBrowser.ends.refused(refused(exception))).toBe(place !== undefined);
  expect(inBrowser.visits[0]?.[0]).toBe(place);
  const forApp = endsWith(reservationEnds, appointment, { members: fromApp, query: schema });
  expect(forApp.ends.refused(refused(exception))).toBe(true);
  expect([forApp.visits, returned?.get("response"), returned?.get("alertType")]).toEqual([[], "error", type]);
});

test("a payment that the phone app has opened ends in the app, with an unsafe scheme on the page", () => {
  endsWith(reservationEnds, appointment, { members: fromApp, query: schema }).ends.paid("Thanks & bye");
  expect(Object.fromEntries(returned ?? [])).toMatchObject({
    response: "success",
    alertMsg: "Thanks & bye",
    resid: "12",
  });
  returned = undefined;
  const unsafe = endsWith(reservationEnds, appointment, { members: fromApp, query: { schemaUrl: "javascript" } });
  unsafe.ends.paid();
  expect([returned, unsafe.visits[0]?.[0]]).toEqual([undefined, "appointment"]);
});

const paidDocument: PaymentEntity = { downloadid: "12", episodeid: "5", price: "9", payment_status: 0 };

test.each([
  ["E_VELQUIN_DOWNLOAD_EXPIRED", "dossier/user/7/episodes/5"],
  ["CARD_REFUSED", undefined],
])("the refusal %s of a document", (exception, route) => {
  const { ends, visits } = endsWith(documentEnds, paidDocument);
  expect(ends.refused(refused(exception))).toBe(route !== undefined);
  expect(visits[0]?.[2]).toBe(route);
  // The clinic may take it the next time.
  expect(ends.turnsAway(provider)).toBe(false);
});

test("a document is there once it can be opened and is paid", () => {
  const { ends } = endsWith(documentEnds, paidDocument);
  const states = [
    { is_downloadable: 1, payment_status: "2" },
    { is_downloadable: 1, payment_status: 1 },
    { is_downloadable: 0, payment_status: 5 },
  ] as const;
  expect(states.map((state) => ends.endsWait(state))).toEqual([true, false, false]);
});

test("an outcome that the phone app does not take over is shown on the page", () => {
  vi.useFakeTimers();
  const { ends, visits } = endsWith(reservationEnds, appointment, { members: fromApp, query: schema });
  ends.paid();
  expect(visits).toEqual([]);
  vi.runAllTimers();
  vi.useRealTimers();
  expect(visits).toEqual([["appointment", "12", "7", expect.objectContaining({ type: "success" })]]);
});

test("closing the provider's page of a document in the phone app names its episode", () => {
  endsWith(documentEnds, paidDocument, { members: fromApp, query: schema }).ends.reported("close");
  expect(Object.fromEntries(returned ?? [])).toMatchObject({
    alertType: "warning",
    episodeid: "5",
    downloadid: "null",
  });
});

test.each([
  ["E_VELQUIN_REQUEST_EXPIRED", "failed"],
  ["CARD_REFUSED", undefined],
])("the refusal %s of a payment request", (exception, outcome) => {
  const { ends, requests } = endsWith(requestEnds, { payment_status: 0 });
  expect(ends.refused(refused(exception))).toBe(outcome !== undefined);
  expect(requests[0]?.[2]).toBe(outcome);
  expect(ends.turnsAway(provider)).toBe(false);
});

test("waits for a payment request until its state changes", () => {
  const { ends } = endsWith(requestEnds, { payment_status: 0 });
  const states = ["0", 0, null, 1, 2];
  expect(states.map((payment_status) => ends.endsWait({ payment_status }))).toEqual([false, false, true, true, true]);
});

test.each([
  ["success", 2, ResponseSuccess, /Success/],
  ["success", 1, ResponseSuccess, /Pending/],
  ["success", 0, ResponsePending, /Open/],
  ["success", 0, ResponseSuccess, /Pending/, { isUnderWay: true }],
  ["success", 3, ResponseSuccess, /Refunded/],
  ["success", null, ResponsePending, /Pending/, { isUnderWay: true }],
  ["success", 0, ResponseFailed, /Failed/, { refusal: "Too late" }],
  ["failed", 0, ResponseFailed, /Failed/],
  ["failed", 1, ResponseSuccess, /Pending/],
  ["failed", 2, ResponseSuccess, /Success/],
  ["success", undefined, ResponseFailed, /Failed/],
] as const)(
  'the page "%s" of a request in state %s tells the truth',
  (response, payment_status, View, title, known: { isUnderWay?: boolean; refusal?: string } = {}) => {
    const request = payment_status === undefined ? undefined : { payment_status, created: 1, price: "5" };
    const view = outcomeView(paymentKiv().KIV, request, response, { pay: () => {}, ...known });
    expect(view).toBeInstanceOf(View);
    expect(view.render().find("h1")?.textContent).toMatch(title);
  },
);

test("a payment request shows its confirmation when it comes, and no failure while nobody can tell", async () => {
  vi.useFakeTimers();
  const app = paymentKiv();
  const title = () => document.querySelector("h1")?.textContent;
  const request = (payment_status: number) => ok({ payment_status, created: 1, price: "5" });
  app.replies["GET payment_requests/9"] = ["lost", request(0), request(1), request(2)];
  const failedPage = vi.spyOn(pageProblem, "showFailedPage").mockImplementation(() => {});
  await payRequestDone(app.KIV, "9", "7", "success");
  expect([failedPage.mock.calls.length, title()]).toEqual([1, undefined]);
  payRequestDone(app.KIV, "9", "7", "success");
  await vi.advanceTimersByTimeAsync(6000);
  expect(title()).toMatch(/Pending/);
  await vi.advanceTimersByTimeAsync(6000);
  expect(title()).toMatch(/Success/);
  vi.useRealTimers();
});
