/*
 * Checks the booking page's rules, from the fields that a slot's settings produce to the values
 * sent to the platform and the callbacks after a booking. Most tests build an app with
 * `createBookingKiv`, whose arguments set the clinic's settings and replace members, and those
 * that need state add a store with slots. They then call the real functions or dispatch the real
 * actions, and read the result from the returned object, the store, the route or the recorded
 * requests. Prepared responses must be set before the action that requests them. Custom fields,
 * notes and requests are keyed by a slot's client id, such as 412.
 */
import { describe, expect, it, vi } from "vitest";
import { formatPrice, sumInCents } from "../../core/formats/money.ts";
import type { Kiv } from "../../core/kiv.ts";
import { setBookingData, setSelectedAvailabilities } from "../../scheduling/store/index.ts";
import { getRouteWithPatient } from "../../utilities/query.ts";
import { addReservationCallback } from "./booking-callback.ts";
import {
  addClientAvailabilityIds,
  buildBookingData,
  buildCustomFields,
  buildPrescriptionPolicyFields,
  makeBookingField,
} from "./booking-data.ts";
import { deleteCoupon, validateCoupon } from "./coupon/coupon.ts";
import { hasRequiredFields } from "./patient/booking-form-sections.tsx";
import { fillWebsiteRequestValues, selectPatient } from "./patient/select-patient.ts";
import { buildReservationRequests } from "./reservation-request.ts";
import {
  getInitialBookingMode,
  getPriceAtClinic,
  getTotalPrice,
  hasOnlinePriceDetails,
  isPriceVisible,
} from "./rules.ts";
import { createBookingKiv, createStoreWithSlots, route, slot } from "./testing.ts";
import { findMissingFields } from "./validation.ts";

/**
 * Passed as members of the app, these turn the user into staff, for whom the rules on required
 * fields and uploads differ.
 */
const operatorMembers = { isAdminLoggedIn: () => true, isOperatorNotResourceLoggedIn: () => true };
/**
 * Client ids are added first, because the custom fields and notes in the result are grouped by
 * them. The last argument is true from two slots on, which leaves out the prescription fields.
 */
const buildFields = (KIV: Kiv, ...slots: ReturnType<typeof slot>[]) =>
  buildBookingData(KIV, "5", addClientAvailabilityIds(slots), slots.length > 1);

it("gives slots with similar ids different client ids", () => {
  // Joined without a separator, both pairs of ids give the same text: "1" + "23" and "12" + "3"
  // are both "123".
  const slotsWithSimilarIds = [
    slot({ typologyid: "1", activityid: "23" }),
    slot({ typologyid: "12", activityid: "3" }),
  ];
  // A set drops duplicates, so its size is 2 only if the two ids differ.
  expect(new Set(addClientAvailabilityIds(slotsWithSimilarIds).map((slot) => slot.client_availabilityid)).size).toBe(2);
});

/**
 * Policy 2 makes a field required for patients, 1 makes it optional and 0 leaves it out. A field
 * that is not enabled is left out whatever its policy is. Numbers and numeric text both occur, so
 * the tests mix them.
 */
const createFieldSetting = (type: number, policy: number | string = 2, enabled: number | string = 1) => ({
  enabled,
  policy,
  properties: { type },
});

describe("the clinic's own fields", () => {
  // The number in each name is the field's type, so the names in a result show which types were
  // kept. Type 9 stands for a type that the form does not know.
  const fieldsOfAllTypes = Object.fromEntries(
    [0, 1, 2, 3, 4, 5, 6, 9].map((type) => [`custom_${type}`, createFieldSetting(type)]),
  );

  // Each row gives the app's members, the service's own data and the types that must remain. In
  // the first row 9 is dropped as unknown and 5 because the service has no survey id. The rows
  // without uploads lack type 4.
  it.each([
    ["contain neither unknown types nor a survey without an id", {}, {}, "0 1 2 3 4 6"],
    [
      "contain a survey if the service has its id",
      {},
      { res_custom_survey_field: { custom_5: "s1" } },
      "0 1 2 3 4 5 6",
    ],
    ["contain no uploads if the clinic has its own form for this service", {}, { kivBookability: "3" }, "0 1 2 3 6"],
    ["contain no uploads for an operator who may not upload documents", operatorMembers, {}, "0 1 2 3 6"],
    ["can be listed in one text, separated by commas", {}, { res_custom_policy: "custom_0, custom_2" }, "0 2"],
  ])("%s", (_, members, service, expected) => {
    const { KIV } = createBookingKiv({ customsReservationConfigurations: fieldsOfAllTypes }, members);
    // The service's data comes last, so that a row can replace the list of field names. The last
    // row does this with a text instead of an array.
    const fields = buildCustomFields(KIV, { res_custom_policy: Object.keys(fieldsOfAllTypes), ...service });
    // Comparing one joined text checks the order of the fields as well as their presence:
    // `custom_0` and `custom_2` become "0 2".
    expect(Object.keys(fields).join(" ").replaceAll("custom_", "")).toBe(expected);
  });

  it.each([
    ["required for a patient", {}, true],
    ["optional for staff", operatorMembers, false],
    [
      "required for staff who must follow the patients' rules",
      { ...operatorMembers, getLoggedUserDataField: () => 1 },
      true,
    ],
  ])("that the clinic has marked as required are %s", (_, members, required) => {
    // Only `a` and `b` may survive: `c` has policy 0, and `d` is disabled by the text "0", which
    // is truthy in JavaScript and so needs more than a plain truth check.
    const settings = {
      a: createFieldSetting(0),
      b: createFieldSetting(0, "1"),
      c: createFieldSetting(0, 0),
      d: createFieldSetting(0, 2, "0"),
    };
    const { KIV } = createBookingKiv({ customsReservationConfigurations: settings }, members);
    const fields = buildCustomFields(KIV, { res_custom_policy: Object.keys(settings) });
    expect(fields).toMatchObject({ a: { required }, b: { required: false } });
    // `toMatchObject` ignores additional keys, so the exact list of keys is what proves that `c`
    // and `d` are absent.
    expect(Object.keys(fields)).toEqual(["a", "b"]);
  });
});

it.each([
  ["that the clinic has enabled", {}, "code doctor priority summary"],
  [
    "without the public priority if the clinic has its own priorities",
    { kivPriorityOptions: "High,Low" },
    "code doctor summary",
  ],
])("creates the prescription fields %s", (_, settings, expected) => {
  const prescriptionPolicy = { kivSummary: 1, kivPriority: 2, kivDoctor: "1", kivCode: 2 };
  const { KIV } = createBookingKiv({ ...settings, prescriptionPolicy });
  // Entries without a field are dropped, so a key whose value is undefined counts as absent.
  const fields = Object.entries(buildPrescriptionPolicyFields(KIV, {})).filter(([, field]) => field);
  // The expected order comes from the function and not from the policy, which names the summary
  // first and the code last.
  expect(fields.map(([name]) => name.replace("prescription_", "")).join(" ")).toBe(expected);
});

describe("the booking form", () => {
  // Each custom field covers another case: required text, a survey, an optional upload, and a
  // field with policy 0 that must stay out although the slot lists it.
  const allSettings = {
    customsReservationConfigurations: {
      custom_0: createFieldSetting(0),
      custom_1: createFieldSetting(5),
      custom_2: createFieldSetting(4, 1),
      custom_3: createFieldSetting(1, 0),
    },
    prescriptionPolicy: { kivCode: 2, kivPriority: 2 },
    addReservationAdditionalFields: { communicationEmail: 2 },
  };
  const slotWithFields = slot({
    res_custom_policy: ["custom_0", "custom_1", "custom_2", "custom_3"],
    res_custom_survey_field: { custom_1: "77" },
    insurance_card_auth_enabled: 1,
    insurance_card_auth_digit_number: "8",
    kivClientsWaitingList: 1,
    kivClientsWaitingListDefaultValue: 1,
  });

  it("has the fields that the clinic wants for this slot", async () => {
    const app = createBookingKiv(allSettings, { querystring: { booking_requestid: "a/b" } });
    // The slash in the id must be encoded as %2F. Otherwise it would split the path, and the
    // request would not match this prepared response.
    app.responses["GET booking_requests/a%2Fb"] = { result: "OK", return: { custom_0: "Daily" } };
    const store = createStoreWithSlots(app, slotWithFields);
    store.dispatch(setBookingData(buildFields(app.KIV, slotWithFields)));
    // Runs after the fields are in the store, because it fills in fields that exist already:
    // `custom_0` receives "Daily" from the website's request.
    await store.dispatch(fillWebsiteRequestValues(app.KIV));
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

  it("has fewer required fields for staff, and no prescription fields for several appointments", () => {
    const staffFields = buildFields(createBookingKiv(allSettings, operatorMembers).KIV, slotWithFields);
    expect(staffFields.customFields?.["412"]).toMatchObject({ custom_0: { required: false } });
    expect(staffFields.customFields?.["412"]).not.toHaveProperty("custom_2");
    expect(staffFields).not.toHaveProperty("prescription_code");
    expect(staffFields).not.toHaveProperty("communication_email");
    // The second service gets the client id 413 beside 412, so the notes below must have one entry
    // for each appointment.
    const fieldsForSeveralSlots = buildFields(
      createBookingKiv(allSettings).KIV,
      slotWithFields,
      slot({ activityid: "13" }),
    );
    expect(fieldsForSeveralSlots).not.toHaveProperty("prescription_code");
    expect(Object.keys(fieldsForSeveralSlots.summary ?? {})).toEqual(["412", "413"]);
  });

  // The text "0" is a value in a field of type 0, but means unticked in a consent of type 6. For
  // the card number the length counts as well: with a required length of 8, "1234567" is still
  // missing.
  it.each([
    ["0 is a value", "customFields", { type: 0 }, "0", true],
    ["blanks are no value", "customFields", { type: 1 }, "  ", false],
    ["blanks are no phone number", "communication_phone", {}, "  ", false],
    ["an unticked consent is missing", "customFields", { type: 6 }, false, false],
    ["a consent is missing if the platform returns it as 0", "customFields", { type: 6 }, "0", false],
    [
      "7 of 8 digits are incomplete",
      "insurance_card_number",
      { validation: { type: "length", rule: "=", value: 8 } },
      "1234567",
      false,
    ],
    [
      "8 of 8 digits are complete",
      "insurance_card_number",
      { validation: { type: "length", rule: "=", value: 8 } },
      "12345678",
      true,
    ],
  ] as const)("checks required fields: %s", (_, name, fieldOptions, data, isComplete) => {
    const requiredField = makeBookingField<unknown>(data, { required: true, ...fieldOptions });
    const store = createStoreWithSlots(createBookingKiv(), slot());
    // Custom fields lie two levels deeper than other fields, under the slot's client id and then
    // the field's name, so they need another shape here.
    store.dispatch(
      setBookingData(
        name === "customFields" ? { [name]: { 412: { custom_0: requiredField } } } : { [name]: requiredField },
      ),
    );
    expect(findMissingFields(store.getState())).toHaveLength(isComplete ? 0 : 1);
    // This result does not depend on whether the field is filled in: it is the same for complete
    // and incomplete values. A required card number alone does not make it true.
    expect(hasRequiredFields(store.getState())).toBe(name !== "insurance_card_number");
  });
});

it("lists missing values in the order of the page, not by the ids of the services", () => {
  const store = createStoreWithSlots(createBookingKiv(), slot());
  const firstFields = { custom_0: makeBookingField("", { required: true }) };
  // The page shows the slots in this order, 901 before 412.
  store.dispatch(
    setSelectedAvailabilities(["901", "412"].map((client_availabilityid) => slot({ client_availabilityid }))),
  );
  const secondFields = { custom_0: makeBookingField("", { required: true }) };
  // JavaScript lists integer-like keys in ascending order, however they were added. A loop over
  // `customFields` would therefore reach 412 first, so the order has to come from the selected
  // slots.
  store.dispatch(setBookingData({ customFields: { 412: secondFields, 901: firstFields } }));
  expect(findMissingFields(store.getState()).map(({ id }) => id)).toEqual([
    firstFields.custom_0.id,
    secondFields.custom_0.id,
  ]);
});

it("sends the slot with the form's values, without fields that are only for display", () => {
  const { KIV, responses } = createBookingKiv({}, { querystring: { lead_id: "9", reservation_tags: "spring" } });
  const store = createStoreWithSlots({ KIV, responses } as ReturnType<typeof createBookingKiv>, slot());
  const chosenSlot = slot({ payment_required: 2, payment_method: "paypal", coupon: 1, couponid: "c1", province: "VR" });
  // The state is built by hand on top of the store's state, so the same values can be sent once as
  // PAY and once as BOOK.
  const state = {
    ...store.getState(),
    selectedAvailabilities: addClientAvailabilityIds([chosenSlot]),
    bookingMode: "PAY" as const,
    bookingData: {
      userid: "6",
      waiting_list: makeBookingField<unknown>(true),
      customFields: { 412: { custom_0: makeBookingField<unknown>(true, { type: 6 }) } },
    },
  };
  const { 412: request } = buildReservationRequests(KIV, state);
  // Values change on their way to the platform: the ticked consent `true` is sent as "1", and
  // `reservation_tags` from the query becomes `tags`.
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
  // The flag `coupon` is only for display and is dropped, while `couponid` above is sent.
  for (const name of ["payment_method", "coupon", "province", "kiv_insurance_comparison_flow"]) {
    expect(request).not.toHaveProperty(name);
  }
  // Only the mode differs from the request above, so the external payment and the payment status
  // must depend on it.
  const { 412: requestToPayLater } = buildReservationRequests(KIV, { ...state, bookingMode: "BOOK" });
  expect(requestToPayLater).toMatchObject({ isExternalPayment: false });
  expect(requestToPayLater).not.toHaveProperty("payment_status");
});

it("calculates prices in cents, and hides prices if clinic or insurance want that", () => {
  const { KIV } = createBookingKiv();
  expect(formatPrice(KIV, "20.5")).toBe("€\u00a020.50");
  expect(formatPrice(KIV, 35)).toBe("€\u00a035");
  expect(formatPrice(KIV, "from 40")).toBe("€\u00a0from 40");
  // As floating-point numbers, 0.1 + 0.2 is slightly more than 0.3. In cents the sum is exactly 10
  // + 20 = 30, and null and empty text add nothing.
  expect(sumInCents([0.1, "0.2", null, ""])).toBe(30);
  const surcharges = [
    { label: "a", total: "2.90" },
    { label: "b", total: 3 },
  ];
  // 50.50 + 2.90 + 3.00 = 56.40, which is 5640 cents.
  expect(getPriceAtClinic(slot({ activityPrice: 50.5, surcharges }))).toBe(5640);
  expect(hasOnlinePriceDetails(slot({ surcharges, online_activityPrice: 0 }))).toBe(true);
  const prepaidSlot = slot({
    activityPrice: 30,
    discounted_amount: 10,
    online_activityPrice: "27.00",
    payment_required: 2,
  });
  // The prepaid slot counts with its online price of 27.00 instead of 30, and the other one with
  // its price at the clinic including surcharges, so the total is 8340 cents.
  expect(getTotalPrice([slot({ activityPrice: "50.5", surcharges }), prepaidSlot])).toBe(5640 + 2700);

  const slotWithPrice = slot({ activityPrice: "20", payment_required: 1 });
  expect(getInitialBookingMode(KIV, false, [slotWithPrice])).toBe("PAY");
  expect(getInitialBookingMode(KIV, true, [slotWithPrice])).toBe("BOOK");
  expect(isPriceVisible(KIV, { ...slotWithPrice, insurance_isHiddenPrice: 1 })).toBe(false);
  expect(isPriceVisible(createBookingKiv({ price: "0" }).KIV, slotWithPrice)).toBe(false);
});

it("deletes the previous patient's card number, and writes the new patient into the URL", () => {
  const app = createBookingKiv();
  const store = createStoreWithSlots(app, slot());
  store.dispatch(setBookingData({ userid: "5", insurance_card_number: makeBookingField<unknown>("12345678") }));
  store.dispatch(selectPatient(app.KIV, "6"));
  // The card number's field stays in the form and only its value is emptied, because the number
  // belongs to the previous patient.
  expect(store.getState()).toMatchObject({
    bookingData: { userid: "6", insurance_card_number: { data: "" } },
    querystring: { userid: "6" },
  });
  // The query is a single encoded part of the route, so = and & appear as %3D and %26. Decoded, it
  // is activityid=12&userid=6.
  expect(app.page.route).toBe(route("s1", "activityid%3D12%26userid%3D6"));
  expect(getRouteWithPatient(app.page.route, null)).toBe(route("s1"));
});

it("redeems a coupon with the slot's time, and restores the slot when the coupon is removed", async () => {
  const app = createBookingKiv();
  const store = createStoreWithSlots(app, slot());
  // The platform expects minutes since midnight: 02:30pm is 14 × 60 + 30 = 870, and 03:00pm is
  // 900.
  const chosenSlots = addClientAvailabilityIds([slot({ startTime: "02:30pm", endTime: "03:00pm", activityPrice: 20 })]);
  store.dispatch(setSelectedAvailabilities(chosenSlots));
  app.responses["POST coupons/_validate"] = { result: "ERROR" };
  await store.dispatch(validateCoupon(app.KIV, "X"));
  expect(app.sentRequests.at(-1)?.data).toMatchObject({ code: "X", startTime: 870, endTime: 900 });
  // A refused coupon must also end the loading state, not only set the error.
  expect(store.getState().coupon).toMatchObject({ error: true, isLoading: false });

  const coupon = { couponid: "c1", online_activityPrice: 18, payment_required: 2 };
  app.responses["POST coupons/_validate"] = { result: "OK", return: coupon };
  await store.dispatch(validateCoupon(app.KIV, "Y"));
  // The coupon's `payment_required` of 2 is not copied as it is: the slot ends up with 0.
  expect(store.getState().selectedAvailabilities[0]).toMatchObject({ couponid: "c1", payment_required: 0 });
  store.dispatch(deleteCoupon(app.KIV));
  // Compares the whole slots, so the coupon's id must be gone and the price and payment fields
  // must have their old values again.
  expect(store.getState().selectedAvailabilities).toEqual(chosenSlots);
});

it("tells the parent page about a booking, and the analytics nothing about the patient", async () => {
  const sendMessageToParentFrame = vi.fn();
  const callbackSettings = {
    kivAddReservationCallback: "done()",
    kivAddReservationCallbackTarget: 0,
    kivAddReservationGoogleAnalyticsCallback: "a('event_callback'); b('event_callback')",
    kivAnalytics: { googleAnalytics: { id: "T1" } },
  };
  const members = { sendMessageToParentFrame, fromMobileApp: () => "demo", fromBackOffice: () => "1" };
  const app = createBookingKiv(callbackSettings, members);
  const reservation = { resid: "900", activityTitle: "Check-up", description: "Fasting", online_activityPrice: "12.5" };
  addReservationCallback(app.KIV, reservation);
  // The entries arrive asynchronously, so the test waits for them. One booking adds two.
  await vi.waitFor(() => expect(window.dataLayer).toHaveLength(2));
  // The parent page receives the patient's first name and the service's description as
  // `activityNotice`. A missing notice is sent as empty text.
  const expectedRecord = { ...reservation, isUser: 1, userFname: "Ana", activityNotice: "Fasting", resourceNotice: "" };
  expect(sendMessageToParentFrame).toHaveBeenCalledWith({
    fn: "addReservationCallback",
    resp: expect.objectContaining(expectedRecord),
  });
  expect(JSON.stringify(window.dataLayer)).not.toMatch(/Ana|Check-up/);
  // Runs the callback of the first entry by hand, as the analytics script would do after sending
  // it. This adds the request of type 11 after the two of type 10.
  window.dataLayer?.[0]?.event_callback("s1");
  const events = app.sentRequests.map(({ data }) => [data.eventType, data.application]);
  expect(events).toEqual([10, 10, 11].map((type) => [type, 12]));

  addReservationCallback(app.KIV, { resid: "901", activityPrice: "40.00", online_activityPrice: "" });
  // `window.dataLayer` still holds the first booking's entries, so the list has four values. The
  // second booking has no online price and therefore reports 40, its price at the clinic.
  await vi.waitFor(() => expect(window.dataLayer?.map(({ value }) => value)).toEqual([12.5, 12.5, 40, 40]));

  // Forgets the calls of the bookings above, which would otherwise make the last check fail.
  sendMessageToParentFrame.mockClear();
  // A callback setting of nothing but blanks and line breaks counts as not set, so the parent page
  // gets no message.
  addReservationCallback(createBookingKiv({ kivAddReservationCallback: " \n  " }, members).KIV, reservation);
  expect(sendMessageToParentFrame).not.toHaveBeenCalled();
});
