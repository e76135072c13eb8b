/*
 * Tests what the patient sees and what may stop a payment: refund terms, prices, titles, the
 * billing address, the time limit and the provider's URL. The first half calls the data and
 * address functions directly and compares their results. The second half queues platform replies
 * in `app.responses` under the method and path of the request, runs a check, and then reads the
 * result from `app.alerts`, `getCalls` or `sentRequests`. The last two tests show a small subclass
 * of `Pay`, because they need the rendered page.
 */
import { expect, test, vi } from "vitest";
import { extendPhrases } from "../../../translations/translator.ts";
import type { PayableRecord } from "../payment-types.ts";
import { appointment, createOkResponse, createPaymentKiv } from "../testing.ts";
import { convertSuggestedAddress, createBillingFormFields } from "./billing-address.ts";
import { Pay } from "./pay-view.ts";
import { checkPaymentTimeout, saveBillingInformation } from "./payment-checks.ts";
import { getPaymentTemplateData } from "./template-data.ts";

/**
 * Builds the template data of a reservation. `entity` overrides fields of the shared appointment,
 * `members` replaces methods of the `Kiv` object, and `settings` sets configuration values, so a
 * test names just what differs from the defaults.
 */
const getShownData = (entity: PayableRecord, members = {}, settings = {}) => {
  const { KIV } = createPaymentKiv({ members, settings });
  return getPaymentTemplateData(KIV, {
    payment_model: {},
    isCompletePayment: true,
    type: "reservation",
    model: { ...appointment, ...entity },
  });
};

const createRefundTier = (cancellation_advance: number, refund_percent: number) => ({
  cancellation_advance,
  refund_percent,
});

const conektaFields = { payment_method: "conekta" };
/**
 * Adds the checkout type to the same provider. `getRefundTerms` needs both this type and enabled
 * links before it shows the text for links, so `conektaFields` alone must still give the normal
 * terms.
 */
const paymentLinkFields = { ...conektaFields, payment_checkout_type: "payment_link" };
/**
 * A single tier of 100 percent with no advance applies until the start of the appointment. There
 * is no deadline to explain, so the list of terms is empty.
 */
const fullRefundPolicy = { refund_cancel_policy_fromConfig: [createRefundTier(0, 100)] };

test.each([
  [
    "that a cancellation refunds half of the price, until a day before the appointment",
    30,
    {},
    ["50 % 13/05/2030 10:00"],
  ],
  [
    "that a cancellation refunds the full price, until two days before the appointment",
    72,
    {},
    ["100 % 12/05/2030 10:00"],
  ],
  ["that a cancellation refunds nothing, because it is too late", 10, {}, ["nothing"]],
  [
    "the normal refund terms if the payment is not made by link, although the provider offers links",
    72,
    conektaFields,
    ["100 % 12/05/2030 10:00"],
  ],
  ["no refund terms if a cancellation always refunds the full price", 10, fullRefundPolicy, []],
  [
    "that payments by link are not refunded, even if the clinic always refunds other payments",
    10,
    { ...paymentLinkFields, ...fullRefundPolicy },
    ["not by link"],
  ],
  ["no refund terms if the payment is optional", 30, { payment_required: 1 }, []],
])("shows %s", (_case, hoursBefore, changedFields, expectedTerms) => {
  // Sets the clock relative to 08:00 UTC on 14 May 2030, which the expected texts show as 10:00
  // local time. With 30 hours left, the 24-hour tier still applies and its deadline is 13 May
  // 10:00. With 72 hours left, the 48-hour tier applies until 12 May 10:00. With 10 hours left,
  // just the tier of 0 percent remains.
  vi.useFakeTimers({ now: new Date(Date.UTC(2030, 4, 14, 8) - hoursBefore * 3_600_000) });
  // Short phrases make the inserted values visible: first the percentage, then the two parts of
  // the deadline. The partial and total texts look alike here, so the percentage tells the cases
  // apart.
  extendPhrases({
    "Kiv Partial Refund Within": "%{0} % %{1} %{2}",
    "Kiv Total Refund Within": "%{0} % %{1} %{2}",
    "Kiv Refund Percent 0 Payment": "nothing",
    "Pay Link Refund Policy Booking Description": "not by link",
  });
  const refund_cancel_policy_fromConfig = [createRefundTier(0, 0), createRefundTier(24, 50), createRefundTier(48, 100)];
  const policy = { onlineReservationPaymentRefund: 1, payment_required: 2, refund_cancel_policy_fromConfig };
  // The row's fields come last and therefore replace the policy, for example `payment_required: 1`
  // makes the payment optional. Links are enabled in every row, so the checkout type decides
  // whether the text for links appears.
  const data = getShownData({ ...policy, ...changedFields }, {}, { enablePayByLink: 1 });
  // Restores the real clock before the assertion, because a failed `expect` throws and would leave
  // the fake clock running for later tests.
  vi.useRealTimers();
  expect(data.refundTerms).toEqual(expectedTerms);
});

test("shows surcharges and discounts next to the price", () => {
  // The two types cover both notations: type 1 is an amount of money, shown as "+€ 4.50", and type
  // 0 is a percentage, shown as "+5%". The amounts are given once as a string and once as a
  // number, and both must work.
  const surcharges = [
    { label: "Photographs", type: 1, amount: "4.50" },
    { label: "Reading", type: 0, amount: 5 },
  ];
  const data = getShownData({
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
  // The discount is hidden from a logged-in administrator. The check is for a missing property, so
  // an undefined or empty `discountAmount` would fail too.
  expect(getShownData({ discount: "5", discounted_amount: 10 }, { isAdminLoggedIn: () => true })).not.toHaveProperty(
    "discountAmount",
  );
  expect(getShownData({}).showDiscountSurcharges).toBe(false);
});

test.each([
  ["at the clinic", {}, "at Centro"],
  ["by video", { isHiddenArea: "2" }, "KIV KEZ111 Payment Title Remote Meeting"],
  ["by telephone", { isHiddenArea: 1 }, "KIV KEZ111 Payment Title Remote Base"],
])(
  "the title says that an appointment takes place %s if it was booked on the clinic's own page",
  (_case, fields, label) => {
    // Only the title for the clinic gets a phrase, since it must prove that the area's name is
    // inserted. The other two rows expect the untranslated key, which is enough to show which
    // title was chosen.
    extendPhrases({ "KIV KEZ111 Payment Title Not Remote": "at %{0}" });
    const data = getShownData({ areaTitle: "Centro", ...fields }, { isFromKEZ111: () => true });
    expect(data.kez111ReservationLabel).toBe(label);
  },
);

test.each([
  ["if the patient may store cards", true, {}, true],
  ["unless the patient is not certified and may not store cards", false, {}, false],
  ["unless the clinic stores no cards", true, { data_5: "1" }, false],
])("offers to store the card on Redsys' page, %s", (_case, isUserCertified, payment_data, expected) => {
  const { KIV } = createPaymentKiv({ members: { getLoggedUser: () => ({ isUserCertified: () => isUserCertified }) } });
  // Turns off the permission for external users, so that the certification alone decides whether
  // this patient may store cards.
  KIV.config.isExternalUserAllowed = () => false;
  const model = { ...appointment, payment_data };
  const payment_model = { method: "redsys" };
  expect(getPaymentTemplateData(KIV, { payment_model, model, isCompletePayment: true }).canRedsysSavePayment).toBe(
    expected,
  );
});

test("removes scripts from the clinic's payment terms", () => {
  expect(getShownData({ textPaymentTerm: '<b onclick="x()">Terms</b><script>x()</script>' }).textPaymentTerm).toBe(
    "<b>Terms</b>",
  );
});

const createAddressComponent = (long_name: string, ...types: string[]) => ({ long_name, types });
/**
 * Names each field after the first component type in its list. "route street_number" becomes a
 * field named `route` that accepts both parts, which is why the test below reads `route` from the
 * result.
 */
const createAddressFields = (...componentTypeLists: string[]) =>
  componentTypeLists.map((componentTypes) => ({ name: componentTypes.split(" ")[0] ?? "", parts: componentTypes }));

test.each([
  [
    "number and street",
    createAddressFields("route street_number"),
    [createAddressComponent("5", "street_number"), createAddressComponent("Via Roma", "route")],
    "Via Roma, 5",
  ],
  [
    "only the street, if it already contains the number",
    createAddressFields("route street_number"),
    [createAddressComponent("1", "street_number"), createAddressComponent("Via 1 Maggio", "route")],
    "Via 1 Maggio",
  ],
  [
    "only the street, if the field is not for the number",
    createAddressFields("route"),
    [createAddressComponent("5", "street_number"), createAddressComponent("Via Roma", "route")],
    "Via Roma",
  ],
  ["nothing, if no address was selected", createAddressFields("route"), undefined, ""],
])("from a suggested address, fills in %s", (_case, addressFields, components, expected) => {
  // The suggestions list the number before the street, yet "Via Roma, 5" is expected, so the
  // result must not simply follow the order of the components.
  expect(convertSuggestedAddress(addressFields, components).route).toBe(expected);
});

test("uses the sublocality if a suggested address has no neighborhood", () => {
  const addressFields = [{ name: "neighborhood", parts: "neighborhood" }];
  expect(convertSuggestedAddress(addressFields, [createAddressComponent("Centro", "sublocality_level_1")])).toEqual({
    neighborhood: "Centro",
  });
});

test.each([
  [{ defaultPrefix: "+39" }, "address cp city province country"],
  [{ defaultPrefix: "+39", showStreetNumberInAddress: "1" }, "address street_number cp city province country"],
  [{ defaultPrefix: "+55" }, "address cp neighborhood city region country"],
])("with the settings %j, shows the address fields '%s'", (settings, expectedNames) => {
  // The prefix changes the set of fields and not just their labels: "+55" asks for a neighborhood
  // and a region, while "+39" asks for a province. The order is compared as well.
  const formFields = createBillingFormFields(createPaymentKiv({ settings }).KIV, { address: "Via Roma 5" });
  expect(formFields.map(({ name }) => name).join(" ")).toBe(expectedNames);
  expect(formFields[0]?.value).toBe("Via Roma 5");
});

const billingAddress = { address: "Via Roma 5", cp: "37121", city: "Verona", province: "VR", country: "Italy" };
const billingFormSettings = { kivShowAddressFieldsInPaymentSummary: "1", defaultPrefix: "+39", kivValidateZipCode: 1 };

test.each([
  ["saves a complete billing address", {}, {}, true, 1],
  ["shows an error instead of saving an incomplete billing address", {}, { city: " " }, false, 0],
  ["shows an error instead of saving a wrong postal code", {}, { cp: "371" }, false, 0],
  [
    "saves nothing if the form has no address fields",
    { kivShowAddressFieldsInPaymentSummary: 0 },
    { city: "" },
    true,
    0,
  ],
])("%s", async (_case, settings, changedFields, isSaved, requestCount) => {
  const app = createPaymentKiv({ settings: { ...billingFormSettings, ...settings } });
  for (const [name, value] of Object.entries({ ...billingAddress, ...changedFields })) {
    // The inputs go straight into the document, because `saveBillingInformation` looks them up by
    // name there and needs no view. It takes the first match, so no older input with the same name
    // may come before them. The city " " is trimmed to an empty string and counts as missing.
    document.body.append(Object.assign(document.createElement("input"), { name, value }));
  }
  // The reply is available in every row. A count of 0 therefore means that the check ended before
  // the request, not that the request failed.
  app.responses["PUT users/7"] = [createOkResponse({})];
  // Array elements are evaluated from left to right, so the requests are counted after the save
  // has finished.
  expect([await saveBillingInformation(app.KIV, "7"), app.getCalls("PUT").length]).toEqual([isSaved, requestCount]);
  expect(app.alerts).toHaveLength(isSaved ? 0 : 1);
});

test("stops the payment if the platform refuses the billing address", async () => {
  const app = createPaymentKiv({ settings: billingFormSettings });
  for (const [name, value] of Object.entries(billingAddress)) {
    document.body.append(Object.assign(document.createElement("input"), { name, value }));
  }
  app.responses["PUT users/7"] = [{ result: "ERROR", msg: "Unknown town" }];
  // The address passes all local checks, so the refusal can only come from the reply. `false` is
  // what makes `prepareForPayment` stop.
  expect(await saveBillingInformation(app.KIV, "7")).toBe(false);
  expect(app.alerts[0]).toMatchObject({ type: "danger" });
});

test.each([
  ["returns no alert for an optional payment", 1, [], null],
  ["returns no alert within the time limit", 2, [createOkResponse()], null],
  ["returns the platform's alert after the time limit", 2, [{ result: "ERROR" as const, msg: "Too late" }], "Too late"],
  ["returns 'unknown' if there is no response about the time limit", 2, ["lost" as const], "unknown"],
])("%s", async (_case, payment_required, replies, msg) => {
  const app = createPaymentKiv();
  // The optional payment has no reply queued, because `checkPaymentTimeout` returns null for it
  // before sending anything.
  app.responses["PUT reservations/12/_payment_timeout"] = replies;
  const alert = await checkPaymentTimeout(app.KIV, "reservation", { ...appointment, payment_required });
  // Reduces the three kinds of result to one comparable value: "unknown" stays as it is, an alert
  // becomes its message, and null stays null.
  expect(alert === "unknown" ? alert : (alert?.msg ?? null)).toEqual(msg);
});

test("lets the patient select a region from the clinic's list on a separate page", async () => {
  class Page extends Pay {
    override template = "payment-page";
    override submitClicked() {}
  }
  // The postal code check is off, so the short code "1" in the patient's data cannot stop the save
  // at the end.
  const settings = { ...billingFormSettings, defaultPrefix: "+55", kivValidateZipCode: 0 };
  const app = createPaymentKiv({ settings });
  // `showBillingForm` reads the list of regions from the "instance" entry. Other names return
  // undefined.
  app.KIV.config.get = ((name: string) => (name === "instance" ? { regions: ["Bahia", "Ceará"] } : undefined)) as never;
  Object.assign(app.KIV.TM, {
    resizeFrameForSearch() {},
    scrollTop() {},
    getScrollPosition: () => 0,
    setScrollPosition() {},
  });
  const patientData = {
    address: "Rua A",
    cp: "1",
    city: "Salvador",
    neighborhood: "Centro",
    country: "BR",
    region: "Bahia",
  };
  app.responses["GET users/7"] = [createOkResponse(patientData)];
  app.responses["PUT users/7"] = [createOkResponse({})];
  const view = new Page(app.KIV, {
    payment_model: {},
    userid: "7",
    type: "reservation",
    model: appointment,
    isCompletePayment: true,
  });
  app.KIV.mainRegion.show(view, "never ages");
  const getRegionLink = () => view.find(".nestedPageLink");
  // The form appears only after the patient's record has loaded, so the test has to wait. ":
  // Bahia" also proves that the stored region was preselected in the list.
  await vi.waitFor(() => expect(getRegionLink()?.textContent).toMatch(/: Bahia/));
  getRegionLink()?.click();
  expect(view.find<HTMLElement>("#billing_information_regions [data-nested-page]")?.style.display).toBe("");
  view.find<HTMLInputElement>('[value="Ceará"]')?.click();
  expect(view.find("#regionField")?.textContent).toBe(": Ceará");
  // An empty `display` means that no inline style hides the element. The region list was visible
  // after the click on the link, and selecting a region must bring the payment page back.
  expect(view.find<HTMLElement>(".qv-payment__page")?.style.display).toBe("");
  expect(await saveBillingInformation(app.KIV, "7")).toBe(true);
  // The PUT request must contain all six address fields, not just the changed one. The region
  // comes from the selected radio button, and the others keep their loaded values.
  expect(app.sentRequests.at(-1)?.data).toEqual({ ...patientData, region: "Ceará" });
});

test("does not submit a form without a valid provider URL, and tells the patient", () => {
  class Page extends Pay {
    override template = "payment-page";
    override submitClicked() {
      // Sets the step directly instead of running `prepareForPayment`, and does so again for every
      // click. The progress then permits each attempt, and the URL check alone decides.
      this.progress.step = "provider";
      this.openProviderPage(this.find<HTMLFormElement>("form"));
    }
    /**
     * Replaces the real submit, which would leave the page, and counts the calls.
     */
    override submitForm = vi.fn();
  }
  const app = createPaymentKiv();
  const view = new Page(app.KIV, { payment_model: {} });
  app.KIV.mainRegion.show(view, "never ages");
  for (const action of ["", "/pay", "http://provider.example/pay", "https://provider.example/pay"]) {
    // Puts in a new form for each address, so that `find` cannot return the previous one.
    view.find("#payment_container")?.replaceChildren(document.createElement("form"));
    view.find("form")?.setAttribute("action", action);
    view.submitClicked();
  }
  // Only the https address is submitted. The empty, relative and http addresses each show one
  // alert, which gives one call and three alerts.
  expect([view.submitForm.mock.calls.length, app.alerts.length]).toEqual([1, 3]);
});
