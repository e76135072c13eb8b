/*
 * Checks what the result handlers for reservations, documents and payment requests do after a
 * payment: which page they open, what they pass back to the phone app and when polling may stop.
 * createHandlers builds a new fake app for each case, whose openedPages and payRequestEvents
 * record the effects inside the browser. The shared appUrlParams instead holds the query of the
 * last URL given to the mocked replaceWithUrl, so it has to be cleared before each test. The last
 * two tests skip the handlers: they build the payment request view directly, and run
 * payRequestDone on a fake clock with queued responses.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import * as pageProblem from "../../../core/navigation/error-page.ts";
import * as leavePage from "../../../core/navigation/leave-page.ts";
import type { PayableRecord } from "../payment-types.ts";
import { DEFAULT_PROVIDER_UTILITIES, type ProviderModule } from "../provider-contract.ts";
import { createPaymentRequestView, payRequestDone } from "../request-result/payment-request-result.ts";
import { ResponseFailed, ResponsePending, ResponseSuccess } from "../request-result/payment-request-result-views.ts";
import { appointment, createErrorResponse, createOkResponse, createPaymentKiv } from "../testing.ts";
import { createDocumentResultHandlers } from "./document.ts";
import { createRequestResultHandlers } from "./request.ts";
import { createReservationResultHandlers } from "./reservation.ts";
import type { CreateResultHandlers } from "./result-handlers.ts";

const provider = { ProviderUtilities: DEFAULT_PROVIDER_UTILITIES } as ProviderModule;
/**
 * Only the check of the reservation response differs from the default utilities. Its table row
 * also sets is_pending to 4, which alone would open the appointment with a warning, so the row
 * proves that missing provider data take precedence.
 */
const providerWithoutData = {
  ProviderUtilities: { ...DEFAULT_PROVIDER_UTILITIES, checkReservationResponse: () => false },
} as unknown as ProviderModule;
/**
 * Both flags are set because findPhoneAppScheme asks isAuthModeEnabled for documents and
 * isFromAuthModePayment for the other kinds. One object therefore serves both.
 */
const phoneAppMembers = { isFromAuthModePayment: () => true, isAuthModeEnabled: () => true };
/**
 * The flags alone are not enough: without a schemaUrl that passes isAppScheme, the page shows the
 * result itself.
 */
const schemaQuery = { schemaUrl: "tretigli" };

/**
 * Stays undefined as long as no URL was opened, which the tests use to tell "did not leave the
 * page" from "left with certain parameters".
 */
let appUrlParams: URLSearchParams | undefined;
beforeEach(() => {
  appUrlParams = undefined;
  // Splitting at "?" keeps the query whole, because createPhoneAppUrl encodes each value and a
  // question mark in a message becomes %3F.
  vi.spyOn(leavePage, "replaceWithUrl").mockImplementation((url) => {
    appUrlParams = new URLSearchParams(url.split("?")[1]);
  });
});
afterEach(() => void vi.restoreAllMocks());

/**
 * The ids are fixed: "12" is the record and "7" the user. They come back in the expectations
 * below, for example as resid "12" or in the route dossier/user/7/episodes/5.
 */
const createHandlers = (
  createResultHandlers: CreateResultHandlers,
  entity: PayableRecord,
  options: Parameters<typeof createPaymentKiv>[0] = {},
) => {
  const app = createPaymentKiv(options);
  const payRequestEvents: unknown[][] = [];
  // Keeps each event's arguments as one array, so index 2 in a later assertion is the third
  // argument, the result.
  app.KIV.on("payment:payRequest", (...details) => void payRequestEvents.push(details));
  return { ...app, payRequestEvents, resultHandlers: createResultHandlers(app.KIV, entity, "12", "7") };
};

// Each row holds the case, the fields that replace those of the payable appointment, the provider,
// the expected page and the alert type. An undefined page means that the patient stays. Status
// values occur as numbers and as strings, such as 4 and "6".
test.each<[string, PayableRecord, ProviderModule, string | undefined, string?]>([
  ["stays open if the appointment can be paid", {}, provider, undefined],
  [
    "opens the list of appointments if the provider's data are missing",
    { is_pending: 4 },
    providerWithoutData,
    "list",
    "danger",
  ],
  [
    "opens the list of appointments if the appointment does not exist",
    { resid: "", payment_required: null },
    provider,
    "list",
    "danger",
  ],
  ["opens the appointment if the clinic has cancelled it", { is_pending: 4 }, provider, "appointment", "warning"],
  ["opens the appointment if the patient has missed it", { is_pending: "6" }, provider, "appointment", "warning"],
  [
    "opens the list of appointments if the insurance pays",
    { insurance_payment_disabled: 1 },
    provider,
    "list",
    "warning",
  ],
  [
    "opens the appointment if it is free of charge",
    { activityPrice: "0.00", online_activityPrice: "" },
    provider,
    "appointment",
    "success",
  ],
  ["opens the appointment if it need not be paid online", { payment_required: 0 }, provider, "appointment", "warning"],
  ["opens the appointment if it is already paid", { payment_status: 1 }, provider, "appointment", "success"],
])("the payment page %s", (_case, fields, providerModule, expectedPage, type) => {
  const { resultHandlers, openedPages } = createHandlers(createReservationResultHandlers, {
    ...appointment,
    ...fields,
  });
  expect(resultHandlers.redirectIfNotPayable(providerModule)).toBe(expectedPage !== undefined);
  // Compares the whole list, so a handler that opens a second page fails too.
  expect(openedPages.map(([openedPage]) => openedPage)).toEqual(expectedPage ? [expectedPage] : []);
  // Searches the whole entry for the alert, so the row need not know at which position the page
  // receives it.
  if (type) expect(openedPages[0]).toContainEqual(expect.objectContaining({ type }));
});

test.each([
  ["VELQUIN_RESERVATION_ERROR", "opens the list of appointments", "list", "warning"],
  ["VELQUIN_PAYMENT_LEGACY_ERROR", "opens the appointment", "appointment", "warning"],
  ["CARD_REFUSED", "lets the patient try again", undefined, "danger"],
])(
  "after the error %s of an appointment, %s in a browser, or returns to the phone app",
  (exception, _case, expectedPage, type) => {
    const browserCase = createHandlers(createReservationResultHandlers, appointment);
    expect(browserCase.resultHandlers.onRefused(createErrorResponse(exception))).toBe(expectedPage !== undefined);
    expect(browserCase.openedPages[0]?.[0]).toBe(expectedPage);
    const appCase = createHandlers(createReservationResultHandlers, appointment, {
      members: phoneAppMembers,
      query: schemaQuery,
    });
    // Even CARD_REFUSED returns true here, although it keeps the patient on the page in a browser,
    // because control goes back to the phone app.
    expect(appCase.resultHandlers.onRefused(createErrorResponse(exception))).toBe(true);
    // The response is "error" for all three exceptions, so only alertType tells the app a warning
    // from a refusal.
    expect([appCase.openedPages, appUrlParams?.get("response"), appUrlParams?.get("alertType")]).toEqual([
      [],
      "error",
      type,
    ]);
  },
);

test("returns to the phone app after the payment, but not with an unsafe URL scheme", () => {
  createHandlers(createReservationResultHandlers, appointment, {
    members: phoneAppMembers,
    query: schemaQuery,
  }).resultHandlers.onPaid("Thanks & bye");
  // The ampersand in the message must arrive intact. Unencoded, it would end alertMsg after
  // "Thanks ".
  expect(Object.fromEntries(appUrlParams ?? [])).toMatchObject({
    response: "success",
    alertMsg: "Thanks & bye",
    resid: "12",
  });
  // The first half has filled this variable, and beforeEach does not run within a test. Without
  // the reset, the check below would see the old URL.
  appUrlParams = undefined;
  const unsafeSchemeCase = createHandlers(createReservationResultHandlers, appointment, {
    members: phoneAppMembers,
    query: { schemaUrl: "javascript" },
  });
  unsafeSchemeCase.resultHandlers.onPaid();
  expect([appUrlParams, unsafeSchemeCase.openedPages[0]?.[0]]).toEqual([undefined, "appointment"]);
});

/**
 * The status is 0, so this document still has to be paid. Its episodeid "5" and downloadid "12"
 * let the tests see which of the two a handler uses.
 */
const paidDocument: PayableRecord = { downloadid: "12", episodeid: "5", price: "9", payment_status: 0 };

test.each([
  ["E_VELQUIN_DOWNLOAD_EXPIRED", "opens its episode", "dossier/user/7/episodes/5"],
  ["CARD_REFUSED", "lets the patient try again", undefined],
])("after the error %s of a document, %s", (exception, _case, route) => {
  const { resultHandlers, openedPages } = createHandlers(createDocumentResultHandlers, paidDocument);
  expect(resultHandlers.onRefused(createErrorResponse(exception))).toBe(route !== undefined);
  expect(openedPages[0]?.[2]).toBe(route);
  // The patient can open the payment page again, because the clinic may accept the next attempt.
  expect(resultHandlers.redirectIfNotPayable(provider)).toBe(false);
});

test("waits until a document is paid and can be opened", () => {
  const { resultHandlers } = createHandlers(createDocumentResultHandlers, paidDocument);
  // Only the first record ends the wait: it is downloadable and its status "2" counts although it
  // is a string. Status 1 is not enough, and neither is a record that cannot be downloaded yet.
  const records = [
    { is_downloadable: 1, payment_status: "2" },
    { is_downloadable: 1, payment_status: 1 },
    { is_downloadable: 0, payment_status: 5 },
  ] as const;
  expect(records.map((record) => resultHandlers.shouldStopWaiting(record))).toEqual([true, false, false]);
});

test("shows the result on the page if the phone app does not open", () => {
  // Must come before onPaid, because the fallback is scheduled with setTimeout, 2000 ms later in
  // returnToOpener.
  vi.useFakeTimers();
  const { resultHandlers, openedPages } = createHandlers(createReservationResultHandlers, appointment, {
    members: phoneAppMembers,
    query: schemaQuery,
  });
  resultHandlers.onPaid();
  expect(openedPages).toEqual([]);
  vi.runAllTimers();
  // Restores the clock before the assertion, so that a failure does not leave fake timers to the
  // following tests. restoreAllMocks does not reset them.
  vi.useRealTimers();
  expect(openedPages).toEqual([["appointment", "12", "7", expect.objectContaining({ type: "success" })]]);
});

test("returns to the document's episode in the phone app if the patient closes the provider's page", () => {
  createHandlers(createDocumentResultHandlers, paidDocument, {
    members: phoneAppMembers,
    query: schemaQuery,
  }).resultHandlers.onProviderResult("close");
  // A missing id is written as the text "null". After an unfinished payment the app gets the
  // episode and no document, as in the cancel URL of getReturnUrls.
  expect(Object.fromEntries(appUrlParams ?? [])).toMatchObject({
    alertType: "warning",
    episodeid: "5",
    downloadid: "null",
  });
});

test.each([
  ["E_VELQUIN_REQUEST_EXPIRED", "shows that the payment has failed", "failed"],
  ["CARD_REFUSED", "lets the patient try again", undefined],
])("after the error %s of a payment request, %s", (exception, _case, expectedResult) => {
  const { resultHandlers, payRequestEvents } = createHandlers(createRequestResultHandlers, { payment_status: 0 });
  expect(resultHandlers.onRefused(createErrorResponse(exception))).toBe(expectedResult !== undefined);
  expect(payRequestEvents[0]?.[2]).toBe(expectedResult);
  expect(resultHandlers.redirectIfNotPayable(provider)).toBe(false);
});

test("waits until the status of a payment request changes", () => {
  const { resultHandlers } = createHandlers(createRequestResultHandlers, { payment_status: 0 });
  // Compared with status 0, the string "0" is no change, whereas null is one, just as in
  // hasPaymentStatusChanged.
  const statuses = ["0", 0, null, 1, 2];
  expect(statuses.map((payment_status) => resultHandlers.shouldStopWaiting({ payment_status }))).toEqual([
    false,
    false,
    true,
    true,
    true,
  ]);
});

// The platform's status outranks the response in the URL: with "failed", status 1 still shows
// Pending and 2 shows Success. Status 0 leaves the decision to the response, isPending and
// refusal. Both class and title are checked, because Pending occurs in two different views.
test.each([
  ["the payment was successful", "success", 2, ResponseSuccess, /Success/],
  ["the payment is pending until the clinic has received it", "success", 1, ResponseSuccess, /Pending/],
  ["the request is unpaid if no payment has started", "success", 0, ResponsePending, /Open/],
  [
    "the payment is pending if it has started in this browser",
    "success",
    0,
    ResponseSuccess,
    /Pending/,
    { isPending: true },
  ],
  ["the payment was refunded", "success", 3, ResponseSuccess, /Refunded/],
  ["the payment is pending if its status is unknown", "success", null, ResponsePending, /Pending/, { isPending: true }],
  [
    "the payment has failed if the request can no longer be paid",
    "success",
    0,
    ResponseFailed,
    /Failed/,
    { refusal: "Too late" },
  ],
  ["the payment has failed", "failed", 0, ResponseFailed, /Failed/],
  ["the payment is pending, although the URL says that it has failed", "failed", 1, ResponseSuccess, /Pending/],
  ["the payment was successful, although the URL says that it has failed", "failed", 2, ResponseSuccess, /Success/],
  ["the payment has failed if the request does not exist", "success", undefined, ResponseFailed, /Failed/],
] as const)(
  "the page of a payment request shows that %s",
  (_case, response, payment_status, View, title, options: { isPending?: boolean; refusal?: string } = {}) => {
    // An undefined status stands for a request that does not exist, while null is a request whose
    // status is unknown.
    const request = payment_status === undefined ? undefined : { payment_status, created: 1, price: "5" };
    const view = createPaymentRequestView(createPaymentKiv().KIV, request, response, { pay: () => {}, ...options });
    expect(view).toBeInstanceOf(View);
    expect(view.render().find("h1")?.textContent).toMatch(title);
  },
);

test("updates the page when a payment request is confirmed, and shows an error page if loading fails", async () => {
  vi.useFakeTimers();
  const app = createPaymentKiv();
  const getTitle = () => document.querySelector("h1")?.textContent;
  const createStatusResponse = (payment_status: number) => createOkResponse({ payment_status, created: 1, price: "5" });
  // Responses are used in order. "lost" makes the first call fail, the second call starts with
  // status 0, and polling then gets 1 (Pending) and 2 (Success).
  app.responses["GET payment_requests/9"] = [
    "lost",
    createStatusResponse(0),
    createStatusResponse(1),
    createStatusResponse(2),
  ];
  const showFailedPageSpy = vi.spyOn(pageProblem, "showErrorPage").mockImplementation(() => {});
  await payRequestDone(app.KIV, "9", "7", "success");
  expect([showFailedPageSpy.mock.calls.length, getTitle()]).toEqual([1, undefined]);
  // Not awaited, so that the test can move the fake clock while the call is at work.
  payRequestDone(app.KIV, "9", "7", "success");
  // The async variant also lets promises settle between timers, which polling needs because each
  // round waits for a response.
  await vi.advanceTimersByTimeAsync(6000);
  expect(getTitle()).toMatch(/Pending/);
  await vi.advanceTimersByTimeAsync(6000);
  expect(getTitle()).toMatch(/Success/);
  vi.useRealTimers();
});
