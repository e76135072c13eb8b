/*
 * Tests what a payer sees and what happens before the payment goes to a provider: refund terms,
 * price parts, labels, billing address, timeout check and the final hand-over of the form. The
 * display tests go through the helper shown, which builds template data from a sample appointment.
 * The billing tests put real inputs into the document, since saveBillingInformation is given only
 * the KIV and a user id. Requests are answered from app.replies, keyed by method and path, and the
 * tests then read app.calls, app.sent and app.alerts to see what was done.
 */
import { expect, test, vi } from "vitest";
import { extendPhrases } from "../../../phrases/translator.ts";
import type { PaymentEntity } from "../model.ts";
import { appointment, ok, paymentKiv } from "../testing.ts";
import { checkPaymentTimeout, saveBillingInformation } from "./before-payment.ts";
import { billingFields, filledFromPlace } from "./billing.ts";
import { Pay } from "./pay-view.ts";
import { templateData } from "./template-data.ts";

/**
 * The entity is laid over the sample appointment, so each case states only what differs from it.
 */
const shown = (entity: PaymentEntity, members = {}, settings = {}) => {
  const { KIV } = paymentKiv({ members, settings });
  return templateData(KIV, {
    payment_model: {},
    isCompletePayment: true,
    type: "reservation",
    model: { ...appointment, ...entity },
  });
};

const tier = (cancellation_advance: number, refund_percent: number) => ({ cancellation_advance, refund_percent });

const conekta = { payment_method: "conekta" };
/**
 * A single tier without any advance that returns everything: the case in which no refund text is
 * expected.
 */
const always = { refund_cancel_policy_fromConfig: [tier(0, 100)] };

test.each([
  ["half of the price, until a day before", 30, {}, ["50 % 13/05/2030 10:00"]],
  ["all of it, until two days before", 72, {}, ["100 % 12/05/2030 10:00"]],
  ["nothing any more", 10, {}, ["nothing"]],
  ["nothing of what is paid by a link, else all of it", 72, conekta, ["not by link", "100 % 12/05/2030 10:00"]],
  ["everything at any time", 10, always, []],
  ["everything at any time but for links", 10, { ...conekta, ...always }, ["not by link"]],
  ["what an optional payment does not say", 30, { payment_required: 1 }, []],
])("whoever pays reads that a cancellation gives back %s", (_case, hours, changes, terms) => {
  // Months count from 0, so 4 is May. The clock stands the given number of hours before 14 May
  // 08:00 UTC: 30 hours give 13 May 02:00 UTC. The expected 10:00 is the same moment on the
  // clinic's clock, two hours ahead.
  vi.useFakeTimers({ now: new Date(Date.UTC(2030, 4, 14, 8) - hours * 3_600_000) });
  // These phrases print their arguments bare, so that the expected strings show the percentage,
  // date and time in the order in which they are passed.
  extendPhrases({
    "Kiv Partial Refund Within": "%{0} % %{1} %{2}",
    "Kiv Total Refund Within": "%{0} % %{1} %{2}",
    "Kiv Refund Percent 0 Payment": "nothing",
    "Pay Link Refund Policy Booking Description": "not by link",
  });
  const refund_cancel_policy_fromConfig = [tier(0, 0), tier(24, 50), tier(48, 100)];
  // The changes of a case are spread after this policy, so a case can replace the tiers or make
  // the payment optional.
  const policy = { onlineReservationPaymentRefund: 1, payment_required: 2, refund_cancel_policy_fromConfig };
  const data = shown({ ...policy, ...changes }, {}, { enablePayByLink: 1 });
  // Restored before the assertion, so that a failing expectation does not leave the fake clock on
  // for later tests.
  vi.useRealTimers();
  expect(data.refundTerms).toEqual(terms);
});

test("a price that is made of parts is shown with them", () => {
  // The two types differ in how the amount is written: type 1 as money, type 0 as a percentage.
  // One amount is a string and the other a number, and both must be accepted.
  const surcharges = [
    { label: "Photographs", type: 1, amount: "4.50" },
    { label: "Reading", type: 0, amount: 5 },
  ];
  const data = shown({
    surcharges,
    discount: "5",
    discounted_amount: 10,
    discounted_type: 0,
    discounted_label: "Online",
  });
  expect(data).toMatchObject({
    price: "€\u00a045",
    showDiscountSurcharges: true,
    discountAmount: "-10%",
    discountedLabel: "Online",
    additional_surcharges: [
      { label: "Photographs", amount: "+€\u00a04.50" },
      { label: "Reading", amount: "+5%" },
    ],
  });
  // The same discount must leave no key at all for a logged-in admin, not merely an undefined
  // value.
  expect(shown({ discount: "5", discounted_amount: 10 }, { isAdminLoggedIn: () => true })).not.toHaveProperty(
    "discountAmount",
  );
  expect(shown({}).showDiscountSurcharges).toBe(false);
});

test.each([
  ["at its place", {}, "at Centro"],
  ["by video", { isHiddenArea: "2" }, "KIV KEZ111 Payment Title Remote Meeting"],
  ["by telephone", { isHiddenArea: 1 }, "KIV KEZ111 Payment Title Remote Base"],
])("whoever comes from the clinic's own booking page pays for a visit %s", (_case, fields, label) => {
  // Only the on-site phrase is given a text. The other two cases expect the phrase's key itself as
  // the label.
  extendPhrases({ "KIV KEZ111 Payment Title Not Remote": "at %{0}" });
  const data = shown({ areaTitle: "Centro", ...fields }, { isFromKEZ111: () => true });
  expect(data.kez111ReservationLabel).toBe(label);
});

test("terms of the clinic's own cannot run anything", () => {
  // The harmless tag stays while its event handler goes, and the script goes together with its
  // content.
  expect(shown({ textPaymentTerm: '<b onclick="x()">Terms</b><script>x()</script>' }).textPaymentTerm).toBe(
    "<b>Terms</b>",
  );
});

const part = (long_name: string, ...types: string[]) => ({ long_name, types });
/**
 * Each field is named after the first word of its parts: "route street_number" gives a field
 * called route that is filled from both.
 */
const fields = (...parts: string[]) => parts.map((each) => ({ name: each.split(" ")[0] ?? "", parts: each }));

test.each([
  [
    "number and street",
    fields("route street_number"),
    [part("5", "street_number"), part("Via Roma", "route")],
    "Via Roma, 5",
  ],
  [
    "a number that the street holds",
    fields("route street_number"),
    [part("1", "street_number"), part("Via 1 Maggio", "route")],
    "Via 1 Maggio",
  ],
  ["the street alone", fields("route"), [part("5", "street_number"), part("Via Roma", "route")], "Via Roma"],
  ["nothing without a choice", fields("route"), undefined, ""],
])("a suggested address gives %s", (_case, given, components, expected) => {
  // The number is appended after a comma only if the field asks for it and the street does not
  // hold it already: "Via 1 Maggio" with number 1 stays as it is. Without components the field is
  // an empty string.
  expect(filledFromPlace(given, components).route).toBe(expected);
});

test("a district without a name of its own takes that of the part of town", () => {
  // The field asks for neighborhood, yet the only component given is a sublocality_level_1, which
  // has to stand in for it.
  const given = [{ name: "neighborhood", parts: "neighborhood" }];
  expect(filledFromPlace(given, [part("Centro", "sublocality_level_1")])).toEqual({ neighborhood: "Centro" });
});

test.each([
  [{ defaultPrefix: "+39" }, "address cp city province country"],
  [{ defaultPrefix: "+39", showStreetNumberInAddress: "1" }, "address street_number cp city province country"],
  [{ defaultPrefix: "+55" }, "address cp neighborhood city region country"],
])("with %j the address has its fields", (settings, names) => {
  // The prefix decides which fields there are and in which order, so the names are compared as one
  // joined string.
  const list = billingFields(paymentKiv({ settings }).KIV, { address: "Via Roma 5" });
  expect(list.map(({ name }) => name).join(" ")).toBe(names);
  expect(list[0]?.value).toBe("Via Roma 5");
});

const address = { address: "Via Roma 5", cp: "37121", city: "Verona", province: "VR", country: "Italy" };
const withForm = { kivShowAddressFieldsInPaymentSummary: "1", defaultPrefix: "+39", kivValidateZipCode: 1 };

// The last two columns are whether the payment may go on and how many PUT requests that takes. A
// form that is not asked for lets the payment go on without a request, even with an empty city.
test.each([
  ["is stored", {}, {}, true, 1],
  ["is not complete", {}, { city: " " }, false, 0],
  ["has a wrong postal code", {}, { cp: "371" }, false, 0],
  ["is not asked for", { kivShowAddressFieldsInPaymentSummary: 0 }, { city: "" }, true, 0],
])("a billing address that %s", async (_case, settings, changes, mayPay, requests) => {
  const app = paymentKiv({ settings: { ...withForm, ...settings } });
  // The changes come last, so a case spoils one field of an address that is otherwise complete. A
  // city of one space must count as empty.
  for (const [name, value] of Object.entries({ ...address, ...changes })) {
    document.body.append(Object.assign(document.createElement("input"), { name, value }));
  }
  app.replies["PUT users/7"] = [ok({})];
  expect([await saveBillingInformation(app.KIV, "7"), app.calls("PUT").length]).toEqual([mayPay, requests]);
  expect(app.alerts).toHaveLength(mayPay ? 0 : 1);
});

test("a billing address that the platform refuses stops the payment", async () => {
  const app = paymentKiv({ settings: withForm });
  for (const [name, value] of Object.entries(address)) {
    document.body.append(Object.assign(document.createElement("input"), { name, value }));
  }
  // The fields are all valid here, so the refusal can only come from the platform's answer.
  app.replies["PUT users/7"] = [{ result: "ERROR", msg: "Unknown town" }];
  expect(await saveBillingInformation(app.KIV, "7")).toBe(false);
  expect(app.alerts[0]).toMatchObject({ type: "danger" });
});

// The optional payment has no replies queued, and no alert is expected for it. A lost answer is
// expected as the plain string "unknown", not as an alert with a msg.
test.each([
  ["an optional payment", 1, [], null],
  ["enough time", 2, [ok()], null],
  ["too late", 2, [{ result: "ERROR" as const, msg: "Too late" }], "Too late"],
  ["no answer", 2, ["lost" as const], "unknown"],
])("%s is told before paying", async (_case, payment_required, replies, msg) => {
  const app = paymentKiv();
  app.replies["PUT reservations/12/_payment_timeout"] = replies;
  const alert = await checkPaymentTimeout(app.KIV, "reservation", { ...appointment, payment_required });
  // Brings the three kinds of result to one comparable value: the string as it is, the msg of an
  // alert, or null where there is no alert.
  expect(alert === "unknown" ? alert : (alert?.msg ?? null)).toEqual(msg);
});

test("a region is chosen from the clinic's list, on a page of its own", async () => {
  class Page extends Pay {
    override template = "payment-page";
    override submitClicked() {}
  }
  const settings = { ...withForm, defaultPrefix: "+55", kivValidateZipCode: 0 };
  const app = paymentKiv({ settings });
  // Only "instance" gets a value, with the two regions to choose from; any other name reads as
  // undefined.
  app.KIV.config.get = ((name: string) => (name === "instance" ? { regions: ["Bahia", "Ceará"] } : undefined)) as never;
  Object.assign(app.KIV.TM, {
    resizeFrameForSearch() {},
    scrollTop() {},
    getScrollPosition: () => 0,
    setScrollPosition() {},
  });
  const known = { address: "Rua A", cp: "1", city: "Salvador", neighborhood: "Centro", country: "BR", region: "Bahia" };
  app.replies["GET users/7"] = [ok(known)];
  app.replies["PUT users/7"] = [ok({})];
  const view = new Page(app.KIV, {
    payment_model: {},
    userid: "7",
    type: "reservation",
    model: appointment,
    isCompletePayment: true,
  });
  app.KIV.mainRegion.show(view, "never ages");
  const link = () => view.find(".nestedPageLink");
  // The link shows the stored region only once the answer to GET users/7 has been filled in, so
  // clicking has to wait for it.
  await vi.waitFor(() => expect(link()?.textContent).toMatch(/: Bahia/));
  link()?.click();
  expect(view.find<HTMLElement>("#billing_information_regions [data-nested-page]")?.style.display).toBe("");
  view.find<HTMLInputElement>('[value="Ceará"]')?.click();
  expect(view.find("#regionField")?.textContent).toBe(": Ceará");
  expect(view.find<HTMLElement>(".qv-payment__page")?.style.display).toBe("");
  expect(await saveBillingInformation(app.KIV, "7")).toBe(true);
  // The whole address is sent again, with the region as the only field that changed.
  expect(app.sent.at(-1)?.data).toEqual({ ...known, region: "Ceará" });
});

test("a form without an address of the provider leads nowhere, and the patient is told", () => {
  class Page extends Pay {
    override template = "payment-page";
    override submitClicked() {
      this.progress.step = "provider";
      this.handOver(this.find<HTMLFormElement>("form"), send);
    }
  }
  const send = vi.fn();
  const app = paymentKiv();
  const view = new Page(app.KIV, { payment_model: {} });
  app.KIV.mainRegion.show(view, "never ages");
  // An empty action, a relative one and plain http are each refused with an alert. Only the https
  // address reaches send, hence one call and three alerts.
  for (const action of ["", "/pay", "http://provider.example/pay", "https://provider.example/pay"]) {
    view.find("#payment_container")?.replaceChildren(document.createElement("form"));
    view.find("form")?.setAttribute("action", action);
    view.submitClicked();
  }
  expect([send.mock.calls.length, app.alerts.length]).toEqual([1, 3]);
});
