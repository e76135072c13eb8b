/*
 * Drives the payment page from its opening to where the patient ends up, under fake timers and
 * with scripted replies. A test lists the replies by method and path, opens the page, presses the
 * button through FakeView and lets time pass with settled. It then reads what was requested,
 * shown, visited and kept in the store. FakeView.way, provided and afterRefusal are shared by the
 * tests: the hooks reset the first and the last, while whoever changes provided has to put it
 * back.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { windowStore } from "../../core/testing.ts";
import { t } from "../../phrases/translator.ts";
import { findUnderWay, rememberUnderWay } from "../../services/payments-under-way.ts";
import { defaultUtilities, POST_TO_PLATFORM, type ProviderModule, WAIT_FOR_PROVIDER } from "./contract.ts";
import { leavePaymentPage, openPayment } from "./controller.ts";
import { ok, paymentKiv, refused, withStatus } from "./testing.ts";
import { Pay } from "./view/pay-view.ts";

/** Pays at the press of its button; `data.way` says how. */
class FakeView extends Pay {
  /**
   * Read at each call of rightSubmitMethod, so a test may still change it when the page is already
   * open.
   */
  static way: 1 | 2 = POST_TO_PLATFORM;
  override template = "payment-page";

  /**
   * Nothing is sent unless mayPay answers true; a second click made during the first one's check
   * has to get false.
   */
  override async submitClicked(): Promise<void> {
    if (await this.mayPay()) this.submit();
  }
  /**
   * Sends without asking mayPay again, which lets a test play a further step or a card that was
   * typed for long. What is passed in overrides the fields of the model.
   */
  submit(more: object = {}): void {
    this.trigger("form:submit", { ...this.paymentModel, payment_method_nonce: "once", ...more });
  }
}

/**
 * Counts how often the provider gets the page back, which happens for a further step as well as
 * for a refusal.
 */
const afterRefusal = vi.fn();
const provider: ProviderModule = {
  ProviderView: { View: FakeView },
  ProviderUtilities: {
    ...defaultUtilities,
    rightSubmitMethod: () => FakeView.way,
    actionAfterErrorAlert: afterRefusal,
  },
};
let provided: ProviderModule | undefined = provider;
// Vitest moves this call above the imports. That works because provided is read only when
// loadProvider runs, and so a test can also change it.
vi.mock("./providers/index.ts", () => ({ loadProvider: async () => provided }));

const GET = "GET reservations/12";
const PAY = "POST reservations/12/_pay";
const MINUTE = 60_000;

/**
 * Even an advance by zero lets pending promises run on, which is enough for a chain of answered
 * requests; pauses between two looks need real amounts of time.
 */
const settled = (time = 0) => vi.advanceTimersByTimeAsync(time);

/**
 * Opens the reservation 12 of patient 7, unpaid unless the replies say otherwise. An app can be
 * passed in to bring other members, or a store that an earlier page has filled.
 */
async function opened(replies: ReturnType<typeof paymentKiv>["replies"] = {}, app = paymentKiv()) {
  Object.assign(app.replies, { [GET]: [withStatus(0)] }, replies);
  openPayment(app.KIV, "reservation", "12", "7");
  await settled();
  return { ...app, view: app.KIV.mainRegion.currentView as FakeView };
}

// The clock has to be fake before a page opens, since attempts are dated with it and the waits run
// on it.
beforeEach(() => {
  vi.useFakeTimers();
  FakeView.way = POST_TO_PLATFORM;
  afterRefusal.mockClear();
});
// The page is left while the timers are still fake, so that no wait of this test runs on into the
// next.
afterEach(() => {
  leavePaymentPage();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

// The second click comes while the first is still being checked, the third when the payment is
// done: press leads on from neither step.
test("a double click charges once, and the appointment tells of it", async () => {
  const app = await opened({ [PAY]: [ok(undefined, "Thank you")] });
  app.view.submitClicked();
  app.view.submitClicked();
  await settled();
  app.view.submitClicked();
  await settled();
  expect(app.calls("POST")).toEqual([PAY]);
  expect(app.visits).toEqual([["appointment", "12", "7", { type: "success", msg: "Thank you" }]]);
  // An accepted payment is forgotten, so no entry is left that would make a later visit look for
  // it.
  expect(app.stored).toEqual({});
});

const gone = refused("NOT_FOUND", "No such visit");

// The link names patient 7. With the same user logged in, the clinic's reason stands alone; with
// user 8 the hint at another account is added to it.
test.each([
  ["the clinic has refused", "7", gone, "Kiv Payment Refused Title", "No such visit"],
  [
    "a link may be another one's",
    "8",
    gone,
    "Kiv Payment Refused Title",
    "No such visit Kiv Payment Of Another Account",
  ],
  ["nobody has answered", "7", "lost" as const, "Page Failed Title", "Kiv Payment Not Loaded"],
])("a page that cannot open says that %s", async (_, own, reply, title, reason) => {
  const members = { pages: {}, getLoggedUserId: () => own };
  const { alerts } = await opened({ [GET]: [reply] }, paymentKiv({ members }));
  expect(document.querySelector("main h1")?.textContent?.trim()).toBe(t(title));
  expect(alerts.map(({ msg }) => msg)).toEqual([reason]);
});

// Paying by a link drops the stored card, unless a schemaUrl in the query marks the patient's own
// app. The checkbox follows the card: staff get no card id and a hidden checkbox, [undefined,
// true].
test.each([
  ["a patient", {}, {}, true],
  ["a patient's own phone app", { isFromAuthModePayment: () => true }, { schemaUrl: "tretigli" }, true],
  ["whoever pays by a link", { isFromAuthModePayment: () => true }, {}, false],
  ["staff", { isAdminLoggedIn: () => true }, {}, false],
])("%s: whether the account's card pays, and can be replaced", async (_, members, query, isKept) => {
  const card = { user_payment: { user_paymentid: "3", last_four: "4417" } };
  const { view } = await opened({ [GET]: [withStatus(0, card)] }, paymentKiv({ members, query }));
  const { hideSaveMethodCheckbox } = view.serializeData();
  expect([view.paymentModel.user_paymentid, hideSaveMethodCheckbox]).toEqual([isKept ? "3" : undefined, !isKept]);
});

// The list needs the patient's id, 7, and not that of the appointment.
test("who pays later comes to the appointments of the visit's patient", async () => {
  const { view, visits } = await opened();
  view.clearPayment();
  expect(visits).toEqual([["list", "7"]]);
});

test("what was paid in another window is not paid again", async () => {
  // The first reply opens the page, the second answers the check at the press. State 2 there ends
  // the attempt before anything is posted.
  const app = await opened({ [GET]: [withStatus(0), withStatus(2)] });
  app.view.submitClicked();
  await settled();
  expect([app.calls("POST"), app.visits[0]?.[0]]).toEqual([[], "appointment"]);
});

test("an appointment that the clinic has cancelled meanwhile is not paid", async () => {
  // The payment state stays 0, so is_pending alone has to stop the payment. The patient lands in
  // the list instead of at the appointment.
  const cancelled = { is_pending: 4, activityTitle: "Eye check" };
  const app = await opened({ [GET]: [withStatus(0), withStatus(0, cancelled)] });
  app.view.submitClicked();
  await settled();
  const alert = { type: "warning", msg: expect.stringMatching(/Eye check.*: Kiv Reservation Cancelled/) };
  expect([app.calls("POST"), app.visits]).toEqual([[], [["list", "7", alert, true]]]);
});

// The press finds 60 where the page shows another amount: it warns and opens the page anew without
// charging.
test("nobody pays another price than the one on the page", async () => {
  const dearer = withStatus(0, { online_activityPrice: 60 });
  const app = await opened({ [GET]: [withStatus(0), dearer] });
  app.view.submitClicked();
  await settled();
  expect([app.calls("POST"), app.alerts.length]).toEqual([[], 1]);
  // Opening anew builds another view, so the one in app.view is out of date from here on.
  const anew = app.KIV.mainRegion.currentView as FakeView;
  expect(anew.paymentModel.amount).toBe(60);
  // Page and record now both say 60, and this press goes through to the charge.
  anew.submitClicked();
  await settled();
  expect(app.calls("POST")).toEqual([PAY]);
});

test("a record that always names another price is opened anew once", async () => {
  // The page keeps its old price while each check says 60. The first press hands 60 on to the
  // reopened page as a known amount, so the second press pays instead of opening the page again
  // without end.
  const [page, behind] = [withStatus(0), withStatus(0, { online_activityPrice: 60 })];
  const app = await opened({ [GET]: [page, behind, page, behind] });
  app.view.submitClicked();
  await settled();
  (app.KIV.mainRegion.currentView as FakeView).submitClicked();
  await settled();
  expect(app.calls("POST")).toEqual([PAY]);
});

test("whoever is at the provider's page in another window hears of it before paying here", async () => {
  const app = await opened();
  // Written straight into the store, as another window would leave it. Its time is later than the
  // known attempt, which counts as 0 at first, and so the patient is warned.
  app.stored.payments_under_way = { "reservation/12": [{ by: "provider", ownerid: "7", at: Date.now() }] };
  app.view.submitClicked();
  await settled();
  expect([app.calls("POST"), app.alerts]).toEqual([[], [expect.objectContaining({ type: "warning" })]]);
  // The warning has made the entry's time the known attempt. The entry is no newer than that now,
  // and the press goes on to the charge.
  app.view.submitClicked();
  await settled();
  expect(app.calls("POST")).toEqual([PAY]);
});

test("whoever types a card while another window has gone to the provider hears of it, and is not charged yet", async () => {
  const app = await opened();
  // With an empty submit the press gets as far as the step provider and stays there, as with a
  // card form that is being filled in.
  app.view.submit = () => {};
  app.view.submitClicked();
  await settled(1000);
  rememberUnderWay(app.KIV, "reservation/12", "provider");
  // The view's own submit is empty by now, so the one that sends is taken from the prototype.
  const type = FakeView.prototype.submit.bind(app.view);
  type();
  await settled(1000);
  expect([app.calls("POST"), app.alerts.at(-1)?.msg]).toEqual([[], "Kiv Payment Left For Provider"]);
  // The bank refuses this card; the other window may still have paid.
  app.replies[PAY] = [refused("CARD_REFUSED")];
  type();
  await settled();
  // The refusal removes this window's attempt only. The other window's entry has to outlive it, or
  // nobody would be warned of that payment any more.
  expect([app.calls("POST"), findUnderWay(app.KIV, "reservation/12")?.by]).toEqual([[PAY], "provider"]);
});

test("a further step charges nothing once another window has paid", async () => {
  // The ok() is there to be left over: the look before the further step finds state 2, which holds
  // up even a payment already begun.
  const app = await opened({ [PAY]: [refused("VELQUIN_PAYMENT_STATUS_ONGOING"), ok()] });
  app.view.submitClicked();
  await settled();
  app.replies[GET] = [withStatus(2)];
  app.view.submit({ payment_ongoing: 1 });
  await settled();
  expect([app.calls("POST"), app.visits.length]).toEqual([[PAY], 1]);
});

test("a payment that was refused for want of a session is not looked for afterwards", async () => {
  let isLoggedIn = true;
  // The check answers undefined for a lost session and marks the user as logged out, all in one
  // go.
  const checkAjaxResponse = (answer: ResponseEnvelope) => {
    if (answer.exception !== "VELQUIN_NOT_LOGGED_IN") return answer;
    isLoggedIn = false;
    return undefined;
  };
  const app = await opened(
    { [PAY]: [refused("VELQUIN_NOT_LOGGED_IN")] },
    paymentKiv({ members: { isLoggedIn: () => isLoggedIn, checkAjaxResponse } }),
  );
  app.view.submitClicked();
  await settled();
  // A refusal is still an answer, so the entry of the sending is removed; with nobody logged in,
  // sendAlone then stops before it shows or opens anything.
  expect([app.stored, app.visits, app.alerts]).toEqual([{}, [], []]);
});

test("a window waits for what another one is sending", async () => {
  const app = await opened();
  // An entry by "sent" means that a charge may be on its way. The press keeps looking instead of
  // posting, and state 2 then leads to the appointment.
  app.stored.payments_under_way = { "reservation/12": [{ by: "sent", ownerid: "7", at: Date.now() }] };
  app.view.submitClicked();
  await settled(5000);
  app.replies[GET] = [withStatus(2)];
  await settled(5000);
  expect([app.calls("POST"), app.visits.length]).toEqual([[], 1]);
});

test("a payment whose answer nobody gets any more does not keep the next person from paying", async () => {
  // Runs the callback at once and returns its promise; the lock counts as held for as long as that
  // promise is pending.
  const request = vi.fn((_name: string, _options: LockOptions, run: () => Promise<unknown>) => run());
  vi.stubGlobal("navigator", { locks: { request } });
  const app = await opened();
  const { ajaxRest } = app.KIV;
  app.KIV.ajaxRest = ((options: RequestOptions) => {
    if (options.ajax?.options?.method !== "POST") return ajaxRest(options);
    // The request itself never settles, so this call is the only thing that can end the lock.
    options.onWithheld?.();
    return new Promise(() => {});
  }) as typeof ajaxRest;
  app.view.submitClicked();
  await settled();
  const isFree = vi.fn();
  // The first result is the promise of the sending's lock. That it resolves means the next window
  // gets its turn.
  request.mock.results[0]?.value.then(isFree);
  await settled();
  vi.unstubAllGlobals();
  expect(isFree).toHaveBeenCalled();
});

test("after a refusal the patient pays with another card", async () => {
  const app = await opened({ [PAY]: [refused("CARD_REFUSED", "Your bank refuses."), ok()] });
  app.view.submitClicked();
  await settled();
  expect(app.alerts).toMatchObject([{ type: "danger", msg: "Your bank refuses." }]);
  // The refusal leads from sending back to provider: the patient stays on the page, and a new
  // press is allowed from there.
  expect([afterRefusal.mock.calls.length, app.visits]).toEqual([1, []]);
  app.view.submitClicked();
  await settled();
  expect([app.calls("POST").length, app.visits.length]).toEqual([2, 1]);
});

test("a refusal is no failure when an earlier request has charged", async () => {
  const app = await opened({
    [GET]: [withStatus(0), withStatus(0), withStatus(0), withStatus(2)],
    [PAY]: [refused("VELQUIN_RESERVATION_ERROR")],
  });
  app.view.submitClicked();
  await settled();
  expect(app.visits).toEqual([["appointment", "12", "7", expect.objectContaining({ type: "success" })]]);
});

test("a lost answer is looked up: the payment has arrived", async () => {
  // These serve the opening, the press, the look before the sending and the first look after the
  // lost answer. The fifth look comes after a pause and finds the payment.
  const unpaid = [withStatus(0), withStatus(0), withStatus(0), withStatus(0)];
  const app = await opened({ [GET]: [...unpaid, withStatus(2)], [PAY]: ["lost"] });
  app.view.submitClicked();
  await settled();
  expect(app.visits).toEqual([]);
  await settled(4000);
  expect(app.visits[0]?.[3]).toMatchObject({ type: "success" });
  expect(app.calls("POST")).toHaveLength(1);
});

test("only when the payment surely has not arrived can the patient pay again", async () => {
  const app = await opened({ [PAY]: ["lost", ok()] });
  app.view.submitClicked();
  await settled(15_000);
  // After 15 seconds the step is still unknown, from where a press does not lead on.
  app.view.submitClicked();
  await settled(10_000);
  expect(app.calls("POST")).toHaveLength(1);
  await settled(10_000);
  expect(app.alerts.at(-1)).toMatchObject({ type: "warning" });
  // The grace has passed with the platform answering "unpaid" throughout, so missing has led back
  // to provider and this press charges again.
  app.view.submitClicked();
  await settled();
  expect([app.calls("POST").length, app.visits.length]).toEqual([2, 1]);
});

test("without a connection the page offers to look again, and not to pay", async () => {
  const app = await opened({ [GET]: [withStatus(0), withStatus(0), withStatus(0), "lost"], [PAY]: ["lost"] });
  app.view.submitClicked();
  // Without any reply findOut gives up after PATIENCE, and with a button instead of the step
  // missing. The step stays unknown, so the press that follows does nothing.
  await settled(MINUTE);
  app.view.submitClicked();
  await settled();
  expect(app.calls("POST")).toHaveLength(1);
  app.replies[GET] = [withStatus(2)];
  app.view.find<HTMLButtonElement>(".qv-payment__unknown button")?.click();
  await settled();
  expect(app.visits).toHaveLength(1);
});

test("a reload while a payment is being sent asks the platform before it offers to pay", async () => {
  const first = await opened({ [PAY]: ["lost"] });
  first.view.submitClicked();
  await settled(1000);
  leavePaymentPage();

  const second = paymentKiv();
  // The store is all that the second page gets from the first. The entry in it sends the page
  // looking before it lets anybody pay.
  Object.assign(second.stored, first.stored);
  const app = await opened({ [GET]: [withStatus(0), withStatus(0), withStatus(1)] }, second);
  app.view.submitClicked();
  await settled(MINUTE);
  // State 1 is enough here: what is known as submitted must not be charged a second time.
  expect([app.calls("POST"), app.visits.length]).toEqual([[], 1]);
});

test("nothing is charged while nobody can tell whether it is paid", async () => {
  // The third look, the one just before the sending, gets no reply. The step goes back to provider
  // with an alert and without a charge, and the next press finds the platform answering again.
  const app = await opened({ [GET]: [withStatus(0), withStatus(0), "lost", withStatus(0)], [PAY]: [ok()] });
  app.view.submitClicked();
  await settled();
  expect([app.calls("POST"), app.alerts.at(-1)?.type]).toEqual([[], "danger"]);
  app.view.submitClicked();
  await settled();
  expect([app.calls("POST").length, app.visits.length]).toEqual([1, 1]);
});

test("a further step that is refused leaves nothing paid, though the platform still calls it submitted", async () => {
  const app = await opened({ [PAY]: [refused("VELQUIN_PAYMENT_STATUS_ONGOING"), refused("BANK", "Not confirmed")] });
  app.view.submitClicked();
  await settled();
  // After a first attempt, state 1 would lead to the appointment. After a further step only state
  // 2 does, so the patient reads the refusal.
  app.replies[GET] = [withStatus(1)];
  app.view.submit({ payment_ongoing: 1 });
  await settled();
  expect([app.visits, app.alerts.at(-1)?.msg]).toEqual([[], "Not confirmed"]);
});

// The columns are the end that the provider reports, the payment state at the platform, the type
// of the alert and what stays remembered. "close" with state 2 shows that the platform's word
// counts for more than the provider's.
test.each([
  ["error", 0, "danger", undefined],
  ["close", 0, "warning", undefined],
  ["close", 2, "success", undefined],
  // The clinic will hear of it.
  ["success", 0, "success", "paid"],
] as const)("the provider's %s in state %s leads to the truth", async (end, state, type, remembered) => {
  const app = await opened();
  FakeView.way = WAIT_FOR_PROVIDER;
  app.view.submit = () => {};
  app.view.submitClicked();
  await settled();
  app.view.trigger("payment:handOver");
  app.replies[GET] = [withStatus(state)];
  app.view.trigger("form:iframe:submit", end);
  // The first report has already moved the step to unknown, where a second one leads nowhere;
  // otherwise there would be two visits.
  app.view.trigger("form:iframe:submit", end);
  await settled();
  expect(app.visits).toEqual([expect.arrayContaining(["appointment", expect.objectContaining({ type })])]);
  // Only a success that the platform has not confirmed keeps its entry, which stops the next visit
  // from paying again.
  expect(findUnderWay(app.KIV, "reservation/12")?.by).toBe(remembered);
});

test("what the provider has taken in another window is not paid again, before the clinic has heard of it either", async () => {
  const app = await opened();
  rememberUnderWay(app.KIV, "reservation/12", "paid");
  app.view.submitClicked();
  await settled();
  openPayment(app.KIV, "reservation", "12", "7");
  await settled();
  // Expected twice, once for the press and once for opening the page anew. The "paid" entry is
  // enough both times, although the platform still answers 0.
  const confirming = ["appointment", "12", "7", { type: "success", msg: "Kiv Payment Being Confirmed" }, true];
  expect([app.calls("POST"), app.visits]).toEqual([[], [confirming, confirming]]);
});

test("what the provider calls an error is looked up until the platform can tell", async () => {
  const app = await opened();
  app.view.submit = () => {};
  app.view.submitClicked();
  await settled();
  app.replies[GET] = ["lost"];
  // An error ends the page only if the platform can be asked. Here no reply comes, so the report
  // goes over into findOut.
  app.view.trigger("form:iframe:submit", "error");
  await settled(MINUTE);
  expect([app.visits, app.alerts]).toEqual([[], []]);
  // The patience has long run out, but findOut looks first and compares the time afterwards, so a
  // single good reply is enough.
  app.replies[GET] = [withStatus(2)];
  app.view.find<HTMLButtonElement>(".qv-payment__unknown button")?.click();
  await settled();
  expect(app.visits).toEqual([["appointment", "12", "7", expect.objectContaining({ type: "success" })]]);
});

test("who has paid for an appointment that was cancelled meanwhile hears of the money", async () => {
  // Paid goes before cancelled: state 2 leads to the appointment with a warning about the money,
  // and not to the list as for an unpaid one.
  const app = await opened({ [GET]: [withStatus(0), withStatus(2, { is_pending: 3 })] });
  app.view.submitClicked();
  await settled();
  const alert = { type: "warning", msg: "Kiv Payment Of Cancelled Received" };
  expect(app.visits).toEqual([["appointment", "12", "7", alert, true]]);
});

test("where there is nothing to pay online the appointment says so", async () => {
  const unpayable = withStatus(0, { payment_required: 0, payment_method: "" });
  // The provider is missing only while the page opens. It is put back before the expectation, so
  // that a failure here cannot spoil the tests that follow.
  provided = undefined;
  const app = await opened({ [GET]: [unpayable] });
  provided = provider;
  expect([app.visits[0]?.[0], app.visits[0]?.[3]]).toEqual([
    "appointment",
    { type: "warning", msg: "Payment Forbidden Unverified Patient" },
  ]);
});

test("a document whose payment was given back is paid like any other, and a lost answer is looked up", async () => {
  const app = paymentKiv();
  const document = (payment_status: number) => ok({ downloadid: "9", price: "12.00", payment_status });
  // State 3 has to count as unpaid twice: it lets the payment begin, and after the lost answer it
  // is no sign that the money has arrived.
  app.replies["GET downloads/9"] = [document(3)];
  app.replies["POST downloads/9/_pay"] = ["lost"];
  // Called directly, because opened() is bound to the reservation.
  openPayment(app.KIV, "document", "9", "7");
  await settled();
  (app.KIV.mainRegion.currentView as FakeView).submitClicked();
  await settled(5000);
  expect([app.calls("POST"), app.visits]).toEqual([["POST downloads/9/_pay"], []]);
  app.replies["GET downloads/9"] = [document(2)];
  await settled(5000);
  expect(app.visits[0]?.[2]).toBe("user/7/documents/9");
});

// Both ends lead to a kiosk page that carries the id of the appointment, 12: "payment" once it is
// paid, "unpaid" when the patient gives up.
test("on a kiosk the payment ends with the page that signs the patient out", async () => {
  const app = await opened({ [PAY]: [ok()] }, paymentKiv({ members: { isKioskKiv: () => "7" } }));
  app.view.submitClicked();
  await settled();
  expect(app.visits).toEqual([["page", "availabilities", "kiosk/payment/12", { alert: expect.any(Object) }]]);
  app.view.clearPayment();
  expect(app.visits.at(-1)?.slice(0, 3)).toEqual(["page", "availabilities", "kiosk/unpaid/12"]);
});

test("a further step of the provider belongs to the same payment", async () => {
  const app = await opened({ [PAY]: [refused("VELQUIN_PAYMENT_STATUS_ONGOING"), ok()] });
  app.view.submitClicked();
  await settled();
  // The provider is told of the further step through the same call as of a refusal, but the
  // patient sees no alert.
  expect([app.alerts, afterRefusal.mock.calls.length]).toEqual([[], 1]);
  // The platform calls it submitted by now.
  app.replies[GET] = [withStatus(1)];
  app.view.submit({ payment_ongoing: 1 });
  await settled();
  expect([app.calls("POST").length, app.visits.length]).toEqual([2, 1]);
});

// The columns are the reply to the charge, with undefined for leaving before it, then the payment
// state from that moment on and the text that the patient gets.
test.each<[string, ResponseEnvelope | "lost" | undefined, number, string]>([
  ["nothing was sent yet", undefined, 0, "Kiv Payment Left Early"],
  ["the clinic accepts", ok(undefined, "Thank you"), 2, "Thank you"],
  ["the bank refuses", refused("CARD_REFUSED", "Card refused"), 0, "Card refused"],
  ["the bank asks for more", refused("VELQUIN_PAYMENT_STATUS_ONGOING"), 0, "Kiv Payment Unfinished"],
  ["the answer to a payment is lost", "lost", 2, "Transaction Ok Title"],
  ["the payment is lost", "lost", 0, "Kiv Payment Not Received"],
])("whoever has left the page before %s stays where they are, and hears of it", async (_, reply, state, told) => {
  const app = await opened({ [PAY]: [reply ?? ok()] });
  const leave = () => {
    app.page.route = "reservations";
  };
  const { ajaxRest } = app.KIV;
  app.KIV.ajaxRest = ((options: RequestOptions) => {
    // The patient leaves at the very moment the charge goes out, after the checks before it have
    // passed.
    if (options.ajax?.options?.method === "POST") {
      leave();
      app.replies[GET] = [withStatus(state)];
    }
    return ajaxRest(options);
  }) as typeof ajaxRest;
  app.view.submitClicked();
  // Leaving right after the press comes before the first check has been answered, so nothing is
  // posted.
  if (!reply) leave();
  await settled(30 * MINUTE);
  // The patient reads this on another page, so the text has to name the clinic and the visit.
  const msg = expect.stringMatching(new RegExp(`^Cardiology: Visit, .*: ${told}$`));
  expect([app.calls("POST").length, app.visits, app.alerts]).toEqual([
    reply ? 1 : 0,
    [],
    [expect.objectContaining({ msg })],
  ]);
});

const ofPerson = () => paymentKiv({ members: { localStorage: windowStore({}, "7") } });

test.each([
  ["the platform was away for long", () => settled(10 * MINUTE)],
  [
    "the phone has slept",
    () => {
      // This moves the clock without running a timer, as sleep does: the next look finds that an
      // hour has gone by.
      vi.setSystemTime(Date.now() + 60 * MINUTE);
      return settled(MINUTE);
    },
  ],
])("whoever has left the page hears of the payment also when %s", async (_, passTime) => {
  const app = await opened({ [PAY]: ["lost"] }, ofPerson());
  app.view.submitClicked();
  await settled();
  app.page.route = "reservations";
  app.replies[GET] = ["lost"];
  await passTime();
  expect(app.alerts).toMatchObject([{ msg: expect.stringMatching(/: Kiv Payment Unknown Text$/) }]);
  app.replies[GET] = [withStatus(2)];
  // The message that the outcome is unknown does not end the search. State 2 brings a second
  // message, and only then is the entry dropped.
  await settled(MINUTE);
  expect(app.alerts.slice(1)).toMatchObject([
    { type: "success", msg: expect.stringMatching(/: Transaction Ok Title$/) },
  ]);
  expect([app.calls("POST").length, findUnderWay(app.KIV, "reservation/12")]).toEqual([1, undefined]);
});

test("a phone that ends the app on the payment's page can tell of it afterwards, as long as it is unknown", async () => {
  vi.stubGlobal("KIV_globals", { fromMobileApp: true });
  const app = await opened({ [PAY]: [refused("CARD_REFUSED"), "lost"] }, ofPerson());
  app.view.submitClicked();
  await settled();
  // The note is made before the request and renewed after an answer. The refusal has removed the
  // attempt by then, so no note remains.
  expect(app.stored.changes).toEqual([]);
  app.view.submit();
  await settled();
  // Without an answer the note stays, with the ids needed to ask about the payment after a new
  // start.
  expect(app.stored.changes).toMatchObject([{ kind: "sentPayment", data: { id: "12", userid: "7" } }]);
  app.replies[GET] = [withStatus(2)];
  await settled(5000);
  app.view.destroy();
  expect(app.stored.changes).toEqual([]);
});

// The times fit a look every five seconds: the cancellation shows at the first look, a second
// reply at ten seconds.
test.each([
  ["the state changes", [withStatus(0), withStatus(2)], 10_000, ["appointment", "12", "7", null]],
  [
    "the clinic cancels",
    [withStatus(0, { is_pending: 4 })],
    5000,
    ["list", "7", expect.objectContaining({ type: "warning" }), true],
  ],
  ["the time is up", [withStatus(0)], 20 * MINUTE, ["appointment", "12", "7", null]],
  ["the network comes back", ["lost", withStatus(2)], 10_000, ["appointment", "12", "7", null]],
] as const)("waits for the provider until %s", async (_case, answers, time, visit) => {
  FakeView.way = WAIT_FOR_PROVIDER;
  const app = await opened();
  app.view.submitClicked();
  await settled();
  app.replies[GET] = [...answers];
  // One second before the expected time nobody may have been led away; the half hour after it
  // shows that one visit follows and no more.
  await settled(time - 1000);
  expect(app.visits).toEqual([]);
  await settled(30 * MINUTE);
  expect(app.visits).toEqual([visit]);
  // The provider takes the money by itself, so the platform is asked but never told to charge.
  expect(app.calls("POST")).toEqual([]);
});

test("a card entered for once is charged in place of the stored one, and never stored", async () => {
  const stored = withStatus(0, { user_payment: { user_paymentid: "44", card_type: "VISA" } });
  const app = await opened({ [GET]: [stored], [PAY]: ["lost"] });
  expect(app.view.paymentModel).toMatchObject({ user_paymentid: "44", user_payment: { card_type: "visa" } });
  app.view.submitClicked();
  await settled();
  const { data } = app.sent.find(({ call }) => call === PAY) ?? {};
  expect(data).toMatchObject({ payment_method_nonce: "once", resid: "12", amount: "45.00" });
  // The stored card's id must not go along with the new card, or the request would name two cards.
  for (const name of ["user_paymentid", "return", "notify_url", "business"]) expect(data).not.toHaveProperty(name);
  // The lost answer keeps the entry in the store, which gives the search for the card's nonce
  // something to look through.
  expect(Object.keys(app.stored)).toHaveLength(1);
  expect(JSON.stringify(app.stored)).not.toContain("once");
});
