/*
 * Checks the booking form from chosen slots to the requests that are sent, together with prices,
 * coupons and what is reported after a booking. Most tests make an app with `bookingKiv` from
 * settings and overridden session methods, and a store with `withSlots`. Form data built from the
 * slots goes into the store with `setBookingData`, and the validation, request and patient
 * functions then work on that state. Replies of the platform are keyed by method and path and have
 * to be in `app.replies` before the call that needs them. What was sent is read from `app.sent`.
 */
import { describe, expect, it, vi } from "vitest";
import { showPrice, sumInCents } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { routeForUser } from "../../utilities/query.ts";
import { setBookingData, setSelectedAvailabilities } from "../../visit/store/index.ts";
import { addReservationCallback } from "./booking-callback.ts";
import {
  buildBookingData,
  buildCustomFields,
  buildPrescriptionPolicyFields,
  makeBookingField,
  withClientIds,
} from "./booking-data.ts";
import { deleteCoupon, validateCoupon } from "./coupon/coupon.ts";
import { followRequest, selectPatient } from "./patient/choose-patient.ts";
import { hasRequiredFields } from "./patient/notices.tsx";
import { buildRequests } from "./reservation-request.ts";
import { cashPrice, getInitialBookingMode, hasOnlinePriceDetails, isPriceVisible, totalPrice } from "./rules.ts";
import { bookingKiv, route, slot, withSlots } from "./testing.ts";
import { findFailures } from "./validation.ts";

const operator = { isAdminLoggedIn: () => true, isOperatorNotResourceLoggedIn: () => true };
/**
 * Builds the form for patient "5". The last argument tells the builder whether several slots are
 * booked together, in which case it leaves out the prescription.
 */
const build = (KIV: Kiv, ...slots: ReturnType<typeof slot>[]) =>
  buildBookingData(KIV, "5", withClientIds(slots), slots.length > 1);

// Typology 1 with activity 23 and typology 12 with activity 3 both give "123" when joined without
// a separator. Answers and requests are keyed by this id, so equal ids would make one slot
// overwrite the other.
it("tells the slots of a booking apart", () => {
  const runTogether = [slot({ typologyid: "1", activityid: "23" }), slot({ typologyid: "12", activityid: "3" })];
  expect(new Set(withClientIds(runTogether).map((one) => one.client_availabilityid)).size).toBe(2);
});

/**
 * By default a question is enabled and has policy 2, which patients must answer. Policy 1 makes it
 * optional, and policy 0 leaves it out. The numbers may also come as text.
 */
const question = (type: number, policy: number | string = 2, enabled: number | string = 1) => ({
  enabled,
  policy,
  properties: { type },
});

describe("the clinic's questions", () => {
  const allKinds = Object.fromEntries([0, 1, 2, 3, 4, 5, 6, 9].map((type) => [`custom_${type}`, question(type)]));

  // The digits in the last column are the types that remain. Type 5 needs a questionnaire named by
  // the service, type 4 is the file upload, and type 9 is dropped in every row.
  it.each([
    ["only such as can be answered", {}, {}, "0 1 2 3 4 6"],
    ["a questionnaire that the service names", {}, { res_custom_survey_field: { custom_5: "s1" } }, "0 1 2 3 4 5 6"],
    ["no files where the clinic has a form of its own", {}, { kivBookability: "3" }, "0 1 2 3 6"],
    ["no files from an operator who may not send any", operator, {}, "0 1 2 3 6"],
    ["a list written as one text", {}, { res_custom_policy: "custom_0, custom_2" }, "0 2"],
  ])("%s", (_, members, service, expected) => {
    const { KIV } = bookingKiv({ customsReservationConfigurations: allKinds }, members);
    // `service` is spread last, so the row with a text list replaces the array of all kinds.
    // "custom_0, custom_2" also has a blank after the comma, which must not become part of the
    // second name.
    const fields = buildCustomFields(KIV, { res_custom_policy: Object.keys(allKinds), ...service });
    expect(Object.keys(fields).join(" ").replaceAll("custom_", "")).toBe(expected);
  });

  it.each([
    ["a patient", {}, true],
    ["staff", operator, false],
    ["staff who follow the patients' rules", { ...operator, getLoggedUserDataField: () => 1 }, true],
  ])("have to be answered by %s only where the rules say so", (_, members, required) => {
    // Only `a` can be required, and `b` stays as an optional question. `c` is left out by its
    // policy and `d` because it is disabled. The "0" of `d` is text, which is truthy in
    // JavaScript, so a plain truth check would keep the question.
    const settings = { a: question(0), b: question(0, "1"), c: question(0, 0), d: question(0, 2, "0") };
    const { KIV } = bookingKiv({ customsReservationConfigurations: settings }, members);
    const fields = buildCustomFields(KIV, { res_custom_policy: Object.keys(settings) });
    expect(fields).toMatchObject({ a: { required }, b: { required: false } });
    // `toMatchObject` ignores additional keys, so only this line proves that `c` and `d` are gone.
    expect(Object.keys(fields)).toEqual(["a", "b"]);
  });
});

it.each([
  ["as the clinic wants it", {}, "code doctor priority summary"],
  [
    "without the public priority where the clinic has its own",
    { kivPriorityOptions: "High,Low" },
    "code doctor summary",
  ],
])("asks for the prescription %s", (_, settings, expected) => {
  const prescriptionPolicy = { kivSummary: 1, kivPriority: 2, kivDoctor: "1", kivCode: 2 };
  const { KIV } = bookingKiv({ ...settings, prescriptionPolicy });
  // A name whose field is undefined counts as not asked for. The expected order differs from that
  // of the settings, because the builder decides the order of the fields.
  const fields = Object.entries(buildPrescriptionPolicyFields(KIV, {})).filter(([, field]) => field);
  expect(fields.map(([name]) => name.replace("prescription_", "")).join(" ")).toBe(expected);
});

describe("the form", () => {
  const settings = {
    customsReservationConfigurations: {
      custom_0: question(0),
      custom_1: question(5),
      custom_2: question(4, 1),
      custom_3: question(1, 0),
    },
    prescriptionPolicy: { kivCode: 2, kivPriority: 2 },
    addReservationAdditionalFields: { communicationEmail: 2 },
  };
  // Holds numbers both as numbers and as text, as in the digit count "8", which has to become the
  // number 8 in the validation rule.
  const asked = slot({
    res_custom_policy: ["custom_0", "custom_1", "custom_2", "custom_3"],
    res_custom_survey_field: { custom_1: "77" },
    insurance_card_auth_enabled: 1,
    insurance_card_auth_digit_number: "8",
    kivClientsWaitingList: 1,
    kivClientsWaitingListDefaultValue: 1,
  });

  it("asks a patient for what the clinic wants for this slot", async () => {
    // The slash in the id must be encoded as %2F. Otherwise it would split the path, and the reply
    // below would not match the request.
    const app = bookingKiv(settings, { querystring: { booking_requestid: "a/b" } });
    app.replies["GET booking_requests/a%2Fb"] = { result: "OK", return: { custom_0: "Daily" } };
    const store = withSlots(app, asked);
    store.dispatch(setBookingData(build(app.KIV, asked)));
    // Runs after the form is in the store, because the answer "Daily" from the earlier request is
    // filled into the existing question, which keeps its type and its required flag.
    await store.dispatch(followRequest(app.KIV));
    const data = store.getState().bookingData;
    expect(data).toMatchObject({
      userid: "5",
      waiting_list: { required: false, data: true },
      insurance_card_number: { required: true, validation: { type: "length", rule: "=", value: 8 } },
      communication_email: { required: true, data: "ana@demo.example" },
      prescription_code: { required: true },
      prescription_priority: { required: true },
      customFields: {
        412: {
          custom_0: { required: true, data: "Daily", type: 0 },
          custom_1: { required: true, type: 5, options: { surveyid: "77" } },
          custom_2: { required: false, type: 4 },
        },
      },
    });
    expect(data).not.toHaveProperty("communication_phone");
    expect(data).not.toHaveProperty("privacy");
    expect(data.customFields?.["412"]).not.toHaveProperty("custom_3");
  });

  // The same slot gives staff an optional `custom_0` and no file question. The second slot, with
  // activity 13, gets the id 413, and the summary has one entry for each slot.
  it("asks staff for less, and several appointments for no prescription", () => {
    const staff = build(bookingKiv(settings, operator).KIV, asked);
    expect(staff.customFields?.["412"]).toMatchObject({ custom_0: { required: false } });
    expect(staff.customFields?.["412"]).not.toHaveProperty("custom_2");
    expect(staff).not.toHaveProperty("prescription_code");
    expect(staff).not.toHaveProperty("communication_email");
    const several = build(bookingKiv(settings).KIV, asked, slot({ activityid: "13" }));
    expect(several).not.toHaveProperty("prescription_code");
    expect(Object.keys(several.summary ?? {})).toEqual(["412", "413"]);
  });

  // The same data can count differently by type: "0" answers a question of type 0 but means an
  // unticked box for type 6.
  it.each([
    ["0 answers a question", "customFields", { type: 0 }, "0", true],
    ["blanks do not", "customFields", { type: 1 }, "  ", false],
    ["nor for a contact", "communication_phone", {}, "  ", false],
    ["an unticked consent does not", "customFields", { type: 6 }, false, false],
    ["nor one that the platform writes as 0", "customFields", { type: 6 }, "0", false],
    [
      "7 digits of 8",
      "insurance_card_number",
      { validation: { type: "length", rule: "=", value: 8 } },
      "1234567",
      false,
    ],
    ["all 8", "insurance_card_number", { validation: { type: "length", rule: "=", value: 8 } }, "12345678", true],
  ] as const)("checks required fields: %s", (_, name, more, data, isComplete) => {
    const field = makeBookingField<unknown>(data, { required: true, ...more });
    const store = withSlots(bookingKiv(), slot());
    store.dispatch(
      setBookingData(name === "customFields" ? { [name]: { 412: { custom_0: field } } } : { [name]: field }),
    );
    expect(findFailures(store.getState())).toHaveLength(isComplete ? 0 : 1);
    // Tells only whether the form has required fields of the kinds that it looks at, so the result
    // is the same for complete and missing answers. The insurance card number does not count here.
    expect(hasRequiredFields(store.getState())).toBe(name !== "insurance_card_number");
  });
});

// JavaScript lists integer-like keys in ascending order, so `customFields` yields 412 before 901
// however it is written. The failures must follow the order of the chosen slots instead, which is
// 901 and then 412.
it("leads to the first missing answer on the page, whatever the numbers of the services", () => {
  const store = withSlots(bookingKiv(), slot());
  const missing = { custom_0: makeBookingField("", { required: true }) };
  store.dispatch(
    setSelectedAvailabilities(["901", "412"].map((client_availabilityid) => slot({ client_availabilityid }))),
  );
  const second = { custom_0: makeBookingField("", { required: true }) };
  store.dispatch(setBookingData({ customFields: { 412: second, 901: missing } }));
  expect(findFailures(store.getState()).map(({ id }) => id)).toEqual([missing.custom_0.id, second.custom_0.id]);
});

it("sends the slot with its answers, and nothing that is only for show", () => {
  const { KIV, replies } = bookingKiv({}, { querystring: { lead_id: "9", reservation_tags: "spring" } });
  const store = withSlots({ KIV, replies } as ReturnType<typeof bookingKiv>, slot());
  const chosen = slot({ payment_required: 2, payment_method: "paypal", coupon: 1, couponid: "c1", province: "VR" });
  const state = {
    ...store.getState(),
    selectedAvailabilities: withClientIds([chosen]),
    bookingMode: "PAY" as const,
    bookingData: {
      userid: "6",
      waiting_list: makeBookingField<unknown>(true),
      customFields: { 412: { custom_0: makeBookingField<unknown>(true, { type: 6 }) } },
    },
  };
  const { 412: request } = buildRequests(KIV, state);
  // A ticked box is sent as "1", and `reservation_tags` from the address is sent as `tags`. The
  // payment fields belong to the mode "PAY": the same slot sent with "BOOK" below has no
  // `payment_status`.
  expect(request).toMatchObject({
    userid: "6",
    couponid: "c1",
    custom_0: "1",
    waiting_list: "m7",
    payment_status: 0,
    is_pending: 1,
    isExternalPayment: true,
    lead_id: "9",
    tags: "spring",
  });
  // `couponid` is sent, but the `coupon` flag of the slot is not.
  for (const name of ["payment_method", "coupon", "province", "kiv_insurance_comparison_flow"]) {
    expect(request).not.toHaveProperty(name);
  }
  const { 412: later } = buildRequests(KIV, { ...state, bookingMode: "BOOK" });
  expect(later).toMatchObject({ isExternalPayment: false });
  expect(later).not.toHaveProperty("payment_status");
});

it("counts money in cents and hides what the clinic or the insurer hides", () => {
  const { KIV } = bookingKiv();
  expect(showPrice(KIV, "20.5")).toBe("€\u00a020.50");
  expect(showPrice(KIV, 35)).toBe("€\u00a035");
  expect(showPrice(KIV, "from 40")).toBe("€\u00a0from 40");
  // Adding 0.1 and 0.2 as floating-point numbers gives slightly more than 0.3, so amounts are
  // summed in cents. Null and empty text count as zero.
  expect(sumInCents([0.1, "0.2", null, ""])).toBe(30);
  const surcharges = [
    { label: "a", total: "2.90" },
    { label: "b", total: 3 },
  ];
  // 50.50 plus the surcharges 2.90 and 3.00 is 56.40, hence 5640 cents.
  expect(cashPrice(slot({ activityPrice: 50.5, surcharges }))).toBe(5640);
  expect(hasOnlinePriceDetails(slot({ surcharges, online_activityPrice: 0 }))).toBe(true);
  const inAdvance = slot({
    activityPrice: 30,
    discounted_amount: 10,
    online_activityPrice: "27.00",
    payment_required: 2,
  });
  // The slot to be paid in advance counts with its online price of 27.00, not with 30 or with 30
  // less the discount. The other counts with its cash price including surcharges, so the total is
  // 8340 cents.
  expect(totalPrice([slot({ activityPrice: "50.5", surcharges }), inAdvance])).toBe(5640 + 2700);

  const priced = slot({ activityPrice: "20", payment_required: 1 });
  expect(getInitialBookingMode(KIV, false, [priced])).toBe("PAY");
  expect(getInitialBookingMode(KIV, true, [priced])).toBe("BOOK");
  expect(isPriceVisible(KIV, { ...priced, insurance_isHiddenPrice: 1 })).toBe(false);
  expect(isPriceVisible(bookingKiv({ price: "0" }).KIV, priced)).toBe(false);
});

it("keeps another person's card out of the booking, and the choice in the address", () => {
  const app = bookingKiv();
  const store = withSlots(app, slot());
  store.dispatch(setBookingData({ userid: "5", insurance_card_number: makeBookingField<unknown>("12345678") }));
  store.dispatch(selectPatient(app.KIV, "6"));
  expect(store.getState()).toMatchObject({
    bookingData: { userid: "6", insurance_card_number: { data: "" } },
    querystring: { userid: "6" },
  });
  // The search is one encoded segment of the route, in which %3D stands for "=" and %26 for "&".
  // Passing null as the user takes `userid` out again and leaves the route as it was.
  expect(app.page.route).toBe(route("s1", "activityid%3D12%26userid%3D6"));
  expect(routeForUser(app.page.route, null)).toBe(route("s1"));
});

it("redeems a coupon with the slot's clock time, and leaves no trace of it when it goes", async () => {
  const app = bookingKiv();
  const store = withSlots(app, slot());
  const chosen = withClientIds([slot({ startTime: "02:30pm", endTime: "03:00pm", activityPrice: 20 })]);
  store.dispatch(setSelectedAvailabilities(chosen));
  app.replies["POST coupons/_validate"] = { result: "ERROR" };
  await store.dispatch(validateCoupon(app.KIV, "X"));
  // The times are sent as minutes since midnight: 02:30pm is 14 × 60 + 30 = 870, and 03:00pm is
  // 900.
  expect(app.sent.at(-1)?.data).toMatchObject({ code: "X", startTime: 870, endTime: 900 });
  expect(store.getState().coupon).toMatchObject({ error: true, isLoading: false });

  const coupon = { couponid: "c1", online_activityPrice: 18, payment_required: 2 };
  app.replies["POST coupons/_validate"] = { result: "OK", return: coupon };
  await store.dispatch(validateCoupon(app.KIV, "Y"));
  // The slot takes over the coupon's id but ends with `payment_required` 0, although the reply
  // says 2.
  expect(store.getState().selectedAvailabilities[0]).toMatchObject({ couponid: "c1", payment_required: 0 });
  store.dispatch(deleteCoupon(app.KIV));
  // Compares with the slots from before the coupon, so a price or id left over from it would fail
  // here.
  expect(store.getState().selectedAvailabilities).toEqual(chosen);
});

it("tells the clinic's page of a booking, and its analytics nothing about the patient", async () => {
  const sendMessageToParentFrame = vi.fn();
  const hooks = {
    kivAddReservationCallback: "done()",
    kivAddReservationCallbackTarget: 0,
    kivAddReservationGoogleAnalyticsCallback: "a('event_callback'); b('event_callback')",
    kivAnalytics: { googleAnalytics: { id: "T1" } },
  };
  const members = { sendMessageToParentFrame, fromMobileApp: () => "demo", fromBackOffice: () => "1" };
  const app = bookingKiv(hooks, members);
  const reservation = { resid: "900", activityTitle: "Check-up", description: "Fasting", online_activityPrice: "12.5" };
  addReservationCallback(app.KIV, reservation);
  // The entries are added asynchronously, so the check is repeated until it passes. Each booking
  // adds two entries to the same list, which is why four are expected after the second one.
  await vi.waitFor(() => expect(window.dataLayer).toHaveLength(2));
  const resp = { ...reservation, isUser: 1, userFname: "Ana", activityNotice: "Fasting", resourceNotice: "" };
  expect(sendMessageToParentFrame).toHaveBeenCalledWith({
    fn: "addReservationCallback",
    resp: expect.objectContaining(resp),
  });
  expect(JSON.stringify(window.dataLayer)).not.toMatch(/Ana|Check-up/);
  // Calling the callback of the first entry sends one more event, of type 11, after the two of
  // type 10.
  window.dataLayer?.[0]?.event_callback("s1");
  const events = app.sent.map(({ data }) => [data.eventType, data.application]);
  expect(events).toEqual([10, 10, 11].map((type) => [type, 12]));

  // An empty online price falls back to the normal price, and the text "40.00" is reported as the
  // number 40.
  addReservationCallback(app.KIV, { resid: "901", activityPrice: "40.00", online_activityPrice: "" });
  await vi.waitFor(() => expect(window.dataLayer?.map(({ value }) => value)).toEqual([12.5, 12.5, 40, 40]));

  // Clears the calls from the bookings above, because the new app shares this mock. A callback
  // setting of nothing but white space then counts as none, and no message is sent.
  sendMessageToParentFrame.mockClear();
  addReservationCallback(bookingKiv({ kivAddReservationCallback: " \n  " }, members).KIV, reservation);
  expect(sendMessageToParentFrame).not.toHaveBeenCalled();
});
