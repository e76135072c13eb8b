/*
 * Runs the payment page from opening to the page that follows it, against scripted platform
 * responses and a fake provider, to prove that a patient is not charged twice and learns the
 * result. `openTestPaymentPage` scripts the responses and opens the page; a test then clicks or
 * triggers a provider event, and advances the fake clock so that pending requests and timers can
 * finish. The outcome is read from the POST requests, opened pages, alerts and stored values. For
 * each request, responses are used in order and the last one repeats, so the position in a list
 * decides which check receives it. The hooks reset the clock, the submit method and stubbed
 * globals between tests, but not `loadedProvider`.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { createTestWindowStore } from "../../core/testing.ts";
import { findPendingPayment, savePendingPayment } from "../../services/pending-payments.ts";
import { t } from "../../translations/translator.ts";
import { markPaymentPageAsLeft, openPaymentPage } from "./open-payment-page.ts";
import {
  DEFAULT_PROVIDER_UTILITIES,
  POST_TO_PLATFORM,
  type ProviderModule,
  WAIT_FOR_PROVIDER,
} from "./provider-contract.ts";
import { createErrorResponse, createOkResponse, createPaymentKiv, createPaymentStatusResponse } from "./testing.ts";
import { Pay } from "./view/pay-view.ts";

/**
 * A fake provider page that pays as soon as its button is tapped. The provider's `rightSubmitMethod` returns
 * `submitMethod`.
 */
class FakeView extends Pay {
  /**
   * Static, because `rightSubmitMethod` reads it at each call. A test can therefore change it even
   * after the page has opened.
   */
  static submitMethod: 1 | 2 = POST_TO_PLATFORM;
  override template = "payment-page";

  /**
   * Charges only if `prepareForPayment` allows it. When it finds that the record is already paid,
   * cancelled or has another price, it resolves to a falsy value and nothing is submitted.
   */
  override async submitClicked(): Promise<void> {
    if (await this.prepareForPayment()) this.submit();
  }
  /**
   * Hands the payment data to the page as a provider form would. `additionalData` comes last so
   * that it can override the model or mark a further step with `payment_ongoing`. A test that
   * calls this directly skips `prepareForPayment`, so only the checks made on "form:submit"
   * remain.
   */
  submit(additionalData: object = {}): void {
    this.trigger("form:submit", { ...this.paymentModel, payment_method_nonce: "once", ...additionalData });
  }
}

const onPaymentError = vi.fn();
const provider: ProviderModule = {
  ProviderView: { View: FakeView },
  ProviderUtilities: {
    ...DEFAULT_PROVIDER_UTILITIES,
    // Has to stay a function: a plain value would fix the submit method when the module loads.
    rightSubmitMethod: () => FakeView.submitMethod,
    actionAfterErrorAlert: onPaymentError,
  },
};
/**
 * Undefined if no provider can be loaded. A test that changes it has to restore it, because no
 * hook does.
 */
let loadedProvider: ProviderModule | undefined = provider;
// Vitest hoists this call above the imports. That works because `loadedProvider` is read only when
// `loadProvider` is called, and it is initialized by then.
vi.mock("./providers/index.ts", () => ({ loadProvider: async () => loadedProvider }));

const STATUS_REQUEST = "GET reservations/12";
const PAY_REQUEST = "POST reservations/12/_pay";
const MINUTE_MS = 60_000;

/**
 * Even a time of 0 is useful: it runs the timers that are due and lets pending promises settle
 * without moving the clock on.
 */
const advanceTime = (time = 0) => vi.advanceTimersByTimeAsync(time);

/**
 * Opens the payment page for reservation 12 of user 7 and waits until its first requests have
 * settled. If the page cannot be opened, `view` is not a `FakeView` despite the cast, so such
 * tests look only at alerts, opened pages or the document.
 */
async function openTestPaymentPage(
  responses: ReturnType<typeof createPaymentKiv>["responses"] = {},
  app = createPaymentKiv(),
) {
  // A list passed by the test replaces the default list for the same request; the two are not
  // merged. Without a list of its own, a test gets a record that stays unpaid.
  Object.assign(app.responses, { [STATUS_REQUEST]: [createPaymentStatusResponse(0)] }, responses);
  openPaymentPage(app.KIV, "reservation", "12", "7");
  await advanceTime();
  // The copy is shallow, so a later change to `app.responses` or `app.storedValues` still reaches
  // the running page. `view` is the view at this moment: after a reload of the page, read
  // `KIV.mainRegion.currentView` again.
  return { ...app, view: app.KIV.mainRegion.currentView as FakeView };
}

beforeEach(() => {
  vi.useFakeTimers();
  FakeView.submitMethod = POST_TO_PLATFORM;
  onPaymentError.mockClear();
});
afterEach(() => {
  // The module that opens the page outlives a single test, so the page has to count as left before
  // the next test opens its own.
  markPaymentPageAsLeft();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

// The first two clicks happen before any check has finished, the third after the payment has
// succeeded. Only one of them may lead to a POST. The empty storage shows that the note about the
// payment under way is removed after success.
test("charges once after a double click, and then shows the appointment", async () => {
  const app = await openTestPaymentPage({ [PAY_REQUEST]: [createOkResponse(undefined, "Thank you")] });
  app.view.submitClicked();
  app.view.submitClicked();
  await advanceTime();
  app.view.submitClicked();
  await advanceTime();
  expect(app.getCalls("POST")).toEqual([PAY_REQUEST]);
  expect(app.openedPages).toEqual([["appointment", "12", "7", { type: "success", msg: "Thank you" }]]);
  expect(app.storedValues).toEqual({});
});

const notFoundError = createErrorResponse("NOT_FOUND", "No such visit");

// The second case differs from the first only in the signed-in user: the link is for user 7, but
// user 8 is signed in. The patient then also reads that the payment may belong to another account.
test.each([
  ["the clinic has refused the request", "7", notFoundError, "Kiv Payment Refused Title", "No such visit"],
  [
    "the link may be for another user",
    "8",
    notFoundError,
    "Kiv Payment Refused Title",
    "No such visit Kiv Payment Of Another Account",
  ],
  ["there was no response", "7", "lost" as const, "Page Failed Title", "Kiv Payment Not Loaded"],
])("explains why the payment page cannot be opened: %s", async (_, signedInUserId, response, title, reason) => {
  const members = { pages: {}, getLoggedUserId: () => signedInUserId };
  const { alerts } = await openTestPaymentPage({ [STATUS_REQUEST]: [response] }, createPaymentKiv({ members }));
  expect(document.querySelector("main h1")?.textContent?.trim()).toBe(t(title));
  expect(alerts.map(({ msg }) => msg)).toEqual([reason]);
});

// `isFromAuthModePayment` is true for the phone app as well as for a payment link. Only the
// `schemaUrl` in the query tells them apart, so both have to be tested.
test.each([
  ["a patient can", {}, {}, true],
  ["a patient in the phone app can", { isFromAuthModePayment: () => true }, { schemaUrl: "tretigli" }, true],
  ["the user of a payment link cannot", { isFromAuthModePayment: () => true }, {}, false],
  ["staff cannot", { isAdminLoggedIn: () => true }, {}, false],
])("%s use and store a card", async (_, members, query, isCardUsable) => {
  const cardFields = { user_payment: { user_paymentid: "3", last_four: "4417" } };
  const { view } = await openTestPaymentPage(
    { [STATUS_REQUEST]: [createPaymentStatusResponse(0, cardFields)] },
    createPaymentKiv({ members, query }),
  );
  const { hideSaveMethodCheckbox } = view.serializeData();
  // Both have to change together: a user who may not use the stored card must not be offered to
  // store a new one either.
  expect([view.paymentModel.user_paymentid, hideSaveMethodCheckbox]).toEqual([
    isCardUsable ? "3" : undefined,
    !isCardUsable,
  ]);
});

test("returns to the patient's appointments if the payment is postponed", async () => {
  const { view, openedPages } = await openTestPaymentPage();
  view.clearPayment();
  expect(openedPages).toEqual([["list", "7"]]);
});

// The first response opens the page, and the second answers the check after the click. The page
// still believes that the payment is open, so only this check prevents a second charge.
test("does not charge again if another window has paid", async () => {
  const app = await openTestPaymentPage({
    [STATUS_REQUEST]: [createPaymentStatusResponse(0), createPaymentStatusResponse(2)],
  });
  app.view.submitClicked();
  await advanceTime();
  expect([app.getCalls("POST"), app.openedPages[0]?.[0]]).toEqual([[], "appointment"]);
});

// The appointment is still valid when the page opens, and its cancellation arrives only with the
// check after the click. The patient is then sent to the list with a warning that names the
// appointment.
test("does not charge for an appointment that was cancelled meanwhile", async () => {
  const cancelledFields = { is_pending: 4, activityTitle: "Eye check" };
  const app = await openTestPaymentPage({
    [STATUS_REQUEST]: [createPaymentStatusResponse(0), createPaymentStatusResponse(0, cancelledFields)],
  });
  app.view.submitClicked();
  await advanceTime();
  const alert = { type: "warning", msg: expect.stringMatching(/Eye check.*: Kiv Reservation Cancelled/) };
  expect([app.getCalls("POST"), app.openedPages]).toEqual([[], [["list", "7", alert, true]]]);
});

// The page shows 45.00, but the check after the click reports 60. Nothing is charged; the patient
// gets an alert and a new page with 60, and only a click on that page pays.
test("charges only the price that the page shows", async () => {
  const higherPrice = createPaymentStatusResponse(0, { online_activityPrice: 60 });
  const app = await openTestPaymentPage({ [STATUS_REQUEST]: [createPaymentStatusResponse(0), higherPrice] });
  app.view.submitClicked();
  await advanceTime();
  expect([app.getCalls("POST"), app.alerts.length]).toEqual([[], 1]);
  // The reload has replaced the view, so `app.view` would still be the page with the old price.
  const newView = app.KIV.mainRegion.currentView as FakeView;
  expect(newView.paymentModel.amount).toBe(60);
  newView.submitClicked();
  await advanceTime();
  expect(app.getCalls("POST")).toEqual([PAY_REQUEST]);
});

// The responses alternate: the page opens with 45 and the check finds 60, so the page reloads; it
// shows 45 again and the check finds 60 again. The second difference has to be accepted, as
// otherwise the page would reload forever and the patient could not pay.
test("reloads the page only once if its price always differs from the record's", async () => {
  const [shownRecord, changedRecord] = [
    createPaymentStatusResponse(0),
    createPaymentStatusResponse(0, { online_activityPrice: 60 }),
  ];
  const app = await openTestPaymentPage({ [STATUS_REQUEST]: [shownRecord, changedRecord, shownRecord, changedRecord] });
  app.view.submitClicked();
  await advanceTime();
  (app.KIV.mainRegion.currentView as FakeView).submitClicked();
  await advanceTime();
  expect(app.getCalls("POST")).toEqual([PAY_REQUEST]);
});

test("warns the patient if another window is on the provider's page", async () => {
  const app = await openTestPaymentPage();
  // Windows learn of each other's payments through this storage, under a key of record kind and
  // id. The step "provider" means that the patient may have left that page without paying, so the
  // first click only warns and the second one pays.
  app.storedValues.payments_under_way = {
    "reservation/12": [{ step: "provider", ownerid: "7", startedAt: Date.now() }],
  };
  app.view.submitClicked();
  await advanceTime();
  expect([app.getCalls("POST"), app.alerts]).toEqual([[], [expect.objectContaining({ type: "warning" })]]);
  app.view.submitClicked();
  await advanceTime();
  expect(app.getCalls("POST")).toEqual([PAY_REQUEST]);
});

test("warns before charging if another window has opened the provider's page meanwhile", async () => {
  const app = await openTestPaymentPage();
  // Keeps the page in the state between `prepareForPayment` and the sending of the card, as when a
  // patient is still typing the card number.
  app.view.submit = () => {};
  app.view.submitClicked();
  await advanceTime(1000);
  // Written through the same storage as this window's own entry, but a second later, so that it
  // counts as the newer payment of another window.
  savePendingPayment(app.KIV, "reservation/12", "provider");
  // Taken from the prototype, because the view's own `submit` has just been replaced by an empty
  // function.
  const submitCard = FakeView.prototype.submit.bind(app.view);
  submitCard();
  await advanceTime(1000);
  expect([app.getCalls("POST"), app.alerts.at(-1)?.msg]).toEqual([[], "Kiv Payment Left For Provider"]);
  // The bank refuses this card, but the payment of the other window may still succeed.
  app.responses[PAY_REQUEST] = [createErrorResponse("CARD_REFUSED")];
  submitCard();
  await advanceTime();
  expect([app.getCalls("POST"), findPendingPayment(app.KIV, "reservation/12")?.step]).toEqual([
    [PAY_REQUEST],
    "provider",
  ]);
});

// A further step must still check for a completed payment. The first POST is answered with
// "ongoing", then status 2 arrives, so the second step opens the next page and sends no POST.
test("charges nothing in a further step if another window has paid", async () => {
  const app = await openTestPaymentPage({
    [PAY_REQUEST]: [createErrorResponse("VELQUIN_PAYMENT_STATUS_ONGOING"), createOkResponse()],
  });
  app.view.submitClicked();
  await advanceTime();
  app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(2)];
  app.view.submit({ payment_ongoing: 1 });
  await advanceTime();
  expect([app.getCalls("POST"), app.openedPages.length]).toEqual([[PAY_REQUEST], 1]);
});

test("does not check a payment that was refused because the session had expired", async () => {
  let isLoggedIn = true;
  // Ends the session and swallows the response, so the payment code gets no refusal to show. It
  // must then drop its stored entry and stay silent, since a signed-out user can no longer query
  // the payment.
  const checkAjaxResponse = (response: ResponseEnvelope) => {
    if (response.exception !== "VELQUIN_NOT_LOGGED_IN") return response;
    isLoggedIn = false;
    return undefined;
  };
  const app = await openTestPaymentPage(
    { [PAY_REQUEST]: [createErrorResponse("VELQUIN_NOT_LOGGED_IN")] },
    createPaymentKiv({ members: { isLoggedIn: () => isLoggedIn, checkAjaxResponse } }),
  );
  app.view.submitClicked();
  await advanceTime();
  expect([app.storedValues, app.openedPages, app.alerts]).toEqual([{}, [], []]);
});

// Unlike the step "provider", "sent" means that a charge may be in progress, so a click waits and
// does not merely warn. Once the platform reports status 2, the page moves on without a POST of
// its own.
test("waits while another window is sending a payment", async () => {
  const app = await openTestPaymentPage();
  app.storedValues.payments_under_way = { "reservation/12": [{ step: "sent", ownerid: "7", startedAt: Date.now() }] };
  app.view.submitClicked();
  await advanceTime(5000);
  app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(2)];
  await advanceTime(5000);
  expect([app.getCalls("POST"), app.openedPages.length]).toEqual([[], 1]);
});

test("releases the payment's lock when the response is discarded, so that the next user can pay", async () => {
  // Runs the callback at once and returns its promise. As with the real Web Locks API, the lock is
  // held until that promise settles.
  const request = vi.fn((_name: string, _options: LockOptions, run: () => Promise<unknown>) => run());
  vi.stubGlobal("navigator", { locks: { request } });
  const app = await openTestPaymentPage();
  const { ajaxRest } = app.KIV;
  app.KIV.ajaxRest = ((options: RequestOptions) => {
    // Status requests pass through; only the payment itself is intercepted.
    if (options.ajax?.options?.method !== "POST") return ajaxRest(options);
    options.onResponseDiscarded?.();
    // This promise never settles, so the lock can be released only by `onResponseDiscarded`. If
    // the payment code merely awaited the request, the lock would stay held and block every later
    // payment of this record.
    return new Promise(() => {});
  }) as typeof ajaxRest;
  app.view.submitClicked();
  await advanceTime();
  const onLockReleased = vi.fn();
  request.mock.results[0]?.value.then(onLockReleased);
  await advanceTime();
  vi.unstubAllGlobals();
  expect(onLockReleased).toHaveBeenCalled();
});

// After a definite refusal with an unpaid status, the page stays open, the provider is told once
// so that it can reset its form, and the next click may send a second POST.
test("lets the patient pay with another card after a refusal", async () => {
  const app = await openTestPaymentPage({
    [PAY_REQUEST]: [createErrorResponse("CARD_REFUSED", "Your bank refuses."), createOkResponse()],
  });
  app.view.submitClicked();
  await advanceTime();
  expect(app.alerts).toMatchObject([{ type: "danger", msg: "Your bank refuses." }]);
  expect([onPaymentError.mock.calls.length, app.openedPages]).toEqual([1, []]);
  app.view.submitClicked();
  await advanceTime();
  expect([app.getCalls("POST").length, app.openedPages.length]).toEqual([2, 1]);
});

// The responses answer, in order, the opening of the page, the check in `prepareForPayment`, the
// check just before the POST, and the check after the refusal. Only the last one has status 2, so
// a refusal alone must not be shown as a failure.
test("shows success after a refusal if an earlier request has charged the patient", async () => {
  const app = await openTestPaymentPage({
    [STATUS_REQUEST]: [
      createPaymentStatusResponse(0),
      createPaymentStatusResponse(0),
      createPaymentStatusResponse(0),
      createPaymentStatusResponse(2),
    ],
    [PAY_REQUEST]: [createErrorResponse("VELQUIN_RESERVATION_ERROR")],
  });
  app.view.submitClicked();
  await advanceTime();
  expect(app.openedPages).toEqual([["appointment", "12", "7", expect.objectContaining({ type: "success" })]]);
});

// The fourth status response answers the first check after the lost POST and is still unpaid, so
// no page opens yet. The fifth arrives within four seconds and proves the payment. The POST itself
// must not be repeated to find this out.
test("finds a successful payment after a lost response", async () => {
  const unpaidResponses = [
    createPaymentStatusResponse(0),
    createPaymentStatusResponse(0),
    createPaymentStatusResponse(0),
    createPaymentStatusResponse(0),
  ];
  const app = await openTestPaymentPage({
    [STATUS_REQUEST]: [...unpaidResponses, createPaymentStatusResponse(2)],
    [PAY_REQUEST]: ["lost"],
  });
  app.view.submitClicked();
  await advanceTime();
  expect(app.openedPages).toEqual([]);
  await advanceTime(4000);
  expect(app.openedPages[0]?.[3]).toMatchObject({ type: "success" });
  expect(app.getCalls("POST")).toHaveLength(1);
});

// The status stays unpaid after the lost request. A click after 15 seconds and the time up to 25
// seconds must not cause another POST, since the first may still be processed. By 35 seconds the
// payment counts as failed, a warning appears, and the next click pays.
test("lets the patient pay again only after the payment has surely failed", async () => {
  const app = await openTestPaymentPage({ [PAY_REQUEST]: ["lost", createOkResponse()] });
  app.view.submitClicked();
  await advanceTime(15_000);
  app.view.submitClicked();
  await advanceTime(10_000);
  expect(app.getCalls("POST")).toHaveLength(1);
  await advanceTime(10_000);
  expect(app.alerts.at(-1)).toMatchObject({ type: "warning" });
  app.view.submitClicked();
  await advanceTime();
  expect([app.getCalls("POST").length, app.openedPages.length]).toEqual([2, 1]);
});

// Without any response after the lost POST, time alone proves nothing: even after a minute a click
// must not pay. The button only repeats the status check, which then finds the payment.
test("offers to check again, but not to pay, without a connection", async () => {
  const app = await openTestPaymentPage({
    [STATUS_REQUEST]: [
      createPaymentStatusResponse(0),
      createPaymentStatusResponse(0),
      createPaymentStatusResponse(0),
      "lost",
    ],
    [PAY_REQUEST]: ["lost"],
  });
  app.view.submitClicked();
  await advanceTime(MINUTE_MS);
  app.view.submitClicked();
  await advanceTime();
  expect(app.getCalls("POST")).toHaveLength(1);
  app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(2)];
  app.view.find<HTMLButtonElement>(".qv-payment__unknown button")?.click();
  await advanceTime();
  expect(app.openedPages).toHaveLength(1);
});

test("checks the platform after a reload before the patient can pay", async () => {
  const appBeforeReload = await openTestPaymentPage({ [PAY_REQUEST]: ["lost"] });
  appBeforeReload.view.submitClicked();
  await advanceTime(1000);
  // Module state survives in a test, unlike in a reloaded browser tab, so the first page has to be
  // ended explicitly.
  markPaymentPageAsLeft();

  const appAfterReload = createPaymentKiv();
  // Only the stored values are carried over, as browser storage would be. The entry of the lost
  // payment is what makes the new page check before it charges. Status 1 is enough to end the
  // payment without a POST.
  Object.assign(appAfterReload.storedValues, appBeforeReload.storedValues);
  const app = await openTestPaymentPage(
    {
      [STATUS_REQUEST]: [
        createPaymentStatusResponse(0),
        createPaymentStatusResponse(0),
        createPaymentStatusResponse(1),
      ],
    },
    appAfterReload,
  );
  app.view.submitClicked();
  await advanceTime(MINUTE_MS);
  expect([app.getCalls("POST"), app.openedPages.length]).toEqual([[], 1]);
});

// The third response, lost, belongs to the check directly before the POST. An unknown status must
// block the charge just as a paid one does, but nothing has been sent yet, so the next click may
// pay as usual.
test("charges nothing while the payment status is unknown", async () => {
  const app = await openTestPaymentPage({
    [STATUS_REQUEST]: [
      createPaymentStatusResponse(0),
      createPaymentStatusResponse(0),
      "lost",
      createPaymentStatusResponse(0),
    ],
    [PAY_REQUEST]: [createOkResponse()],
  });
  app.view.submitClicked();
  await advanceTime();
  expect([app.getCalls("POST"), app.alerts.at(-1)?.type]).toEqual([[], "danger"]);
  app.view.submitClicked();
  await advanceTime();
  expect([app.getCalls("POST").length, app.openedPages.length]).toEqual([1, 1]);
});

// Status 1 can stem from the first step and therefore does not prove that the further step
// succeeded. The refusal has to be shown, whereas status 2 would outweigh it.
test("shows an error if a further step is refused, although the platform reports the payment as submitted", async () => {
  const app = await openTestPaymentPage({
    [PAY_REQUEST]: [
      createErrorResponse("VELQUIN_PAYMENT_STATUS_ONGOING"),
      createErrorResponse("BANK", "Not confirmed"),
    ],
  });
  app.view.submitClicked();
  await advanceTime();
  app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(1)];
  app.view.submit({ payment_ongoing: 1 });
  await advanceTime();
  expect([app.openedPages, app.alerts.at(-1)?.msg]).toEqual([[], "Not confirmed"]);
});

// The platform's status decides over the reported result: "close" with status 2 is a success. In
// the last case the provider reports success while the status is still 0; the entry then stays
// stored as "paid", so that the patient cannot be charged again before the clinic receives the
// money.
test.each([
  ["that it has failed", "error", 0, "danger", undefined],
  ["that it was cancelled", "close", 0, "warning", undefined],
  ["its success, although the patient has closed the provider's page", "close", 2, "success", undefined],
  ["its success, although the clinic will receive it later", "success", 0, "success", "paid"],
] as const)(
  "after a payment at the provider, shows %s (reported result '%s', payment status %s)",
  async (_, reportedResult, paymentStatus, type, pendingStep) => {
    const app = await openTestPaymentPage();
    FakeView.submitMethod = WAIT_FOR_PROVIDER;
    app.view.submit = () => {};
    app.view.submitClicked();
    await advanceTime();
    app.view.trigger("payment:handOver");
    app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(paymentStatus)];
    app.view.trigger("form:iframe:submit", reportedResult);
    // A provider may report its result twice. The second report must not open another page.
    app.view.trigger("form:iframe:submit", reportedResult);
    await advanceTime();
    expect(app.openedPages).toEqual([expect.arrayContaining(["appointment", expect.objectContaining({ type })])]);
    expect(findPendingPayment(app.KIV, "reservation/12")?.step).toBe(pendingStep);
  },
);

// The platform still reports the record as unpaid, so only the stored "paid" entry prevents a new
// charge. It has to work in both places: for a click on the open page and when the page is opened
// again. Hence the two identical entries.
test("does not charge again after a payment at the provider, even before the clinic has received it", async () => {
  const app = await openTestPaymentPage();
  savePendingPayment(app.KIV, "reservation/12", "paid");
  app.view.submitClicked();
  await advanceTime();
  openPaymentPage(app.KIV, "reservation", "12", "7");
  await advanceTime();
  const confirmingPage = ["appointment", "12", "7", { type: "success", msg: "Kiv Payment Being Confirmed" }, true];
  expect([app.getCalls("POST"), app.openedPages]).toEqual([[], [confirmingPage, confirmingPage]]);
});

// An "error" from the provider is not believed before the platform confirms it. While its
// responses are lost, the patient sees neither a failure nor another page, and here the payment
// turns out to have succeeded.
test("checks an error of the provider until the platform responds", async () => {
  const app = await openTestPaymentPage();
  app.view.submit = () => {};
  app.view.submitClicked();
  await advanceTime();
  app.responses[STATUS_REQUEST] = ["lost"];
  app.view.trigger("form:iframe:submit", "error");
  await advanceTime(MINUTE_MS);
  expect([app.openedPages, app.alerts]).toEqual([[], []]);
  app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(2)];
  app.view.find<HTMLButtonElement>(".qv-payment__unknown button")?.click();
  await advanceTime();
  expect(app.openedPages).toEqual([["appointment", "12", "7", expect.objectContaining({ type: "success" })]]);
});

// A cancelled appointment normally leads to the list, but with status 2 money has been received.
// The patient has to learn this, so the appointment opens with a warning of its own.
test("tells the patient that the payment was received if the appointment was cancelled meanwhile", async () => {
  const app = await openTestPaymentPage({
    [STATUS_REQUEST]: [createPaymentStatusResponse(0), createPaymentStatusResponse(2, { is_pending: 3 })],
  });
  app.view.submitClicked();
  await advanceTime();
  const alert = { type: "warning", msg: "Kiv Payment Of Cancelled Received" };
  expect(app.openedPages).toEqual([["appointment", "12", "7", alert, true]]);
});

test("opens the appointment with an explanation if it cannot be paid online", async () => {
  const unpayableResponse = createPaymentStatusResponse(0, { payment_required: 0, payment_method: "" });
  loadedProvider = undefined;
  const app = await openTestPaymentPage({ [STATUS_REQUEST]: [unpayableResponse] });
  // Restored before the assertion, so that a failure here does not leave the later tests without a
  // provider.
  loadedProvider = provider;
  expect([app.openedPages[0]?.[0], app.openedPages[0]?.[3]]).toEqual([
    "appointment",
    { type: "warning", msg: "Payment Forbidden Unverified Patient" },
  ]);
});

// Status 3 must not count as paid, or a refunded document could not be bought again. The document
// uses other request paths than a reservation, but a lost response is followed by the same
// repeated checks.
test("lets the patient pay for a document again after a refund, and checks a lost response", async () => {
  const app = createPaymentKiv();
  const createDocumentResponse = (payment_status: number) =>
    createOkResponse({ downloadid: "9", price: "12.00", payment_status });
  app.responses["GET downloads/9"] = [createDocumentResponse(3)];
  app.responses["POST downloads/9/_pay"] = ["lost"];
  openPaymentPage(app.KIV, "document", "9", "7");
  await advanceTime();
  (app.KIV.mainRegion.currentView as FakeView).submitClicked();
  await advanceTime(5000);
  expect([app.getCalls("POST"), app.openedPages]).toEqual([["POST downloads/9/_pay"], []]);
  app.responses["GET downloads/9"] = [createDocumentResponse(2)];
  await advanceTime(5000);
  expect(app.openedPages[0]?.[2]).toBe("user/7/documents/9");
});

// On a kiosk, both the paid and the postponed payment have to end on a kiosk page instead of the
// patient's appointment or list, because the next person uses the same device.
test("ends a kiosk payment with the page that signs the patient out", async () => {
  const app = await openTestPaymentPage(
    { [PAY_REQUEST]: [createOkResponse()] },
    createPaymentKiv({ members: { isKioskKiv: () => "7" } }),
  );
  app.view.submitClicked();
  await advanceTime();
  expect(app.openedPages).toEqual([["page", "availabilities", "kiosk/payment/12", { alert: expect.any(Object) }]]);
  app.view.clearPayment();
  expect(app.openedPages.at(-1)?.slice(0, 3)).toEqual(["page", "availabilities", "kiosk/unpaid/12"]);
});

// The response "ongoing" is no failure, so no alert appears, but the provider is still called back
// to start its next step. Status 1 would normally end the payment; `payment_ongoing` lets the
// second POST through.
test("continues a payment that needs a further step, although the platform reports it as submitted", async () => {
  const app = await openTestPaymentPage({
    [PAY_REQUEST]: [createErrorResponse("VELQUIN_PAYMENT_STATUS_ONGOING"), createOkResponse()],
  });
  app.view.submitClicked();
  await advanceTime();
  expect([app.alerts, onPaymentError.mock.calls.length]).toEqual([[], 1]);
  // The platform now reports the payment as submitted.
  app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(1)];
  app.view.submit({ payment_ongoing: 1 });
  await advanceTime();
  expect([app.getCalls("POST").length, app.openedPages.length]).toEqual([2, 1]);
});

// An undefined response means that the patient leaves before anything is sent. In the other cases
// the patient leaves while the POST is under way, and the payment status is what the platform
// reports afterwards.
test.each<[string, ResponseEnvelope | "lost" | undefined, number, string, object?]>([
  ["anything was sent", undefined, 0, "Kiv Payment Left Early"],
  ["the clinic accepts", createOkResponse(undefined, "Thank you"), 2, "Thank you"],
  ["the bank refuses", createErrorResponse("CARD_REFUSED", "Card refused"), 0, "Card refused"],
  [
    "the bank requires another step",
    createErrorResponse("VELQUIN_PAYMENT_STATUS_ONGOING"),
    0,
    "Kiv Payment Unfinished",
  ],
  ["the response to a successful payment is lost", "lost", 2, "Transaction Ok Title"],
  ["the request is lost", "lost", 0, "Kiv Payment Not Received"],
  [
    "the request is lost and the appointment is cancelled",
    "lost",
    0,
    "Kiv Reservation Cancelled Payment Denied",
    { is_pending: 4 },
  ],
])(
  "notifies a patient who has left the page before %s, without opening another page",
  async (_, response, paymentStatus, expectedText, otherFields) => {
    const app = await openTestPaymentPage({ [PAY_REQUEST]: [response ?? createOkResponse()] });
    const leavePage = () => {
      app.page.route = "reservations";
    };
    const { ajaxRest } = app.KIV;
    // Leaves the page at the moment of the POST, after all checks before it have passed. Leaving
    // earlier would stop the payment and test the first case instead.
    app.KIV.ajaxRest = ((options: RequestOptions) => {
      if (options.ajax?.options?.method === "POST") {
        leavePage();
        app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(paymentStatus, otherFields)];
      }
      return ajaxRest(options);
    }) as typeof ajaxRest;
    app.view.submitClicked();
    if (!response) leavePage();
    // Long enough for the repeated checks after a lost request to come to an end, and for a
    // surplus second notification to show up.
    await advanceTime(30 * MINUTE_MS);
    // The patient is on another page by now, so the message has to name the appointment it is
    // about.
    const msg = expect.stringMatching(new RegExp(`^Cardiology: Visit, .*: ${expectedText}$`));
    expect([app.getCalls("POST").length, app.openedPages, app.alerts]).toEqual([
      response ? 1 : 0,
      [],
      [expect.objectContaining({ msg })],
    ]);
  },
);

const createKivWithUserStorage = () => createPaymentKiv({ members: { localStorage: createTestWindowStore({}, "7") } });

// Both cases must end the same way: first one notice that the result is unknown, then, because the
// checks go on, a second one with the real result. After that the stored entry is gone.
test.each([
  ["the platform is unreachable for a long time", () => advanceTime(10 * MINUTE_MS)],
  [
    "the phone was asleep",
    () => {
      // Moves the clock without running timers, as when a device sleeps. Code that counted its
      // checks instead of comparing times would not notice the lost hour.
      vi.setSystemTime(Date.now() + 60 * MINUTE_MS);
      return advanceTime(MINUTE_MS);
    },
  ],
])("notifies a patient who has left the page even if %s", async (_, passTime) => {
  const app = await openTestPaymentPage({ [PAY_REQUEST]: ["lost"] }, createKivWithUserStorage());
  app.view.submitClicked();
  await advanceTime();
  app.page.route = "reservations";
  app.responses[STATUS_REQUEST] = ["lost"];
  await passTime();
  expect(app.alerts).toMatchObject([{ msg: expect.stringMatching(/: Kiv Payment Unknown Text$/) }]);
  app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(2)];
  await advanceTime(MINUTE_MS);
  expect(app.alerts.slice(1)).toMatchObject([
    { type: "success", msg: expect.stringMatching(/: Transaction Ok Title$/) },
  ]);
  expect([app.getCalls("POST").length, findPendingPayment(app.KIV, "reservation/12")]).toEqual([1, undefined]);
});

// A refused card has a known result, so nothing is left to check after a restart. Only the lost
// response leaves a saved change, with the record and user ids needed to query the status. It has
// to disappear once the result is known, or the app would check a finished payment again.
test("saves a payment with an unknown result, so that the app can check it after a restart", async () => {
  vi.stubGlobal("KIV_globals", { fromMobileApp: true });
  const app = await openTestPaymentPage(
    { [PAY_REQUEST]: [createErrorResponse("CARD_REFUSED"), "lost"] },
    createKivWithUserStorage(),
  );
  app.view.submitClicked();
  await advanceTime();
  expect(app.storedValues.changes).toEqual([]);
  app.view.submit();
  await advanceTime();
  expect(app.storedValues.changes).toMatchObject([{ kind: "paymentChange", data: { id: "12", userid: "7" } }]);
  app.responses[STATUS_REQUEST] = [createPaymentStatusResponse(2)];
  await advanceTime(5000);
  app.view.destroy();
  expect(app.storedValues.changes).toEqual([]);
});

// The provider's page reports nothing here, so only the repeated status checks can end the wait.
// For example, with an unpaid and then a paid response the page opens at about 10 seconds, after
// the second check. A lost response uses up one check but does not stop the waiting.
test.each([
  [
    "the payment status changes",
    [createPaymentStatusResponse(0), createPaymentStatusResponse(2)],
    10_000,
    ["appointment", "12", "7", null],
  ],
  [
    "the clinic cancels the appointment",
    [createPaymentStatusResponse(0, { is_pending: 4 })],
    5000,
    ["list", "7", expect.objectContaining({ type: "warning" }), true],
  ],
  ["the time is up", [createPaymentStatusResponse(0)], 20 * MINUTE_MS, ["appointment", "12", "7", null]],
  [
    "the payment status changes, even if a response is lost before",
    ["lost", createPaymentStatusResponse(2)],
    10_000,
    ["appointment", "12", "7", null],
  ],
] as const)("waits for the provider until %s", async (_case, responses, time, expectedPage) => {
  FakeView.submitMethod = WAIT_FOR_PROVIDER;
  const app = await openTestPaymentPage();
  app.view.submitClicked();
  await advanceTime();
  app.responses[STATUS_REQUEST] = [...responses];
  // Proves that the page does not move on too early. The long wait after it proves that it opens
  // exactly one page and that the checks then stop.
  await advanceTime(time - 1000);
  expect(app.openedPages).toEqual([]);
  await advanceTime(30 * MINUTE_MS);
  expect(app.openedPages).toEqual([expectedPage]);
  expect(app.getCalls("POST")).toEqual([]);
});

// The lost response keeps the stored entry in place, so that the test can inspect it.
test("charges a card entered for one payment instead of the stored one, and does not store it", async () => {
  const storedCard = createPaymentStatusResponse(0, { user_payment: { user_paymentid: "44", card_type: "VISA" } });
  const app = await openTestPaymentPage({ [STATUS_REQUEST]: [storedCard], [PAY_REQUEST]: ["lost"] });
  expect(app.view.paymentModel).toMatchObject({ user_paymentid: "44", user_payment: { card_type: "visa" } });
  app.view.submitClicked();
  await advanceTime();
  const { data } = app.sentRequests.find(({ call }) => call === PAY_REQUEST) ?? {};
  expect(data).toMatchObject({ payment_method_nonce: "once", resid: "12", amount: "45.00" });
  // A remaining `user_paymentid` would ask for the stored card to be charged instead of the
  // entered one. The other fields are absent from the platform's request too.
  for (const name of ["user_paymentid", "return", "notify_url", "business"]) expect(data).not.toHaveProperty(name);
  expect(Object.keys(app.storedValues)).toHaveLength(1);
  // The single stored entry only notes that a payment is under way. The one-time value of the card
  // must not get into storage, where it would outlive the payment.
  expect(JSON.stringify(app.storedValues)).not.toContain("once");
});
