/*
 * Tests how a booking form and its pending request survive a change of slot, patient, search,
 * phone call or page. Many tests open a summary in a fake app and change its store. They then
 * either save the form and return in a new store, or send the booking and inspect the recorded
 * requests. Stores share state through the KIV object and its local storage, so a test that needs
 * a fresh form drops KIV.AvailabilitiesApp.store before it creates slots. A response has to be set
 * in app.responses before the action that requests it.
 */
import { describe, expect, it, vi } from "vitest";
import { markPageAsLeft } from "../../core/page/page-left-check.ts";
import { replaceDocuments } from "../../kit/clinic/documents-slice.ts";
import { setSelectedUser } from "../../kit/clinic/patient-search.ts";
import type { PolicySubscription } from "../../records/insurance-card.ts";
import { setSelected } from "../../records/insurance-cards-state.ts";
import {
  findEnteredPrescription,
  isPrescribedServiceBooked,
  savePrescriptionSearch,
} from "../../records/prescription-search.ts";
import type { SavedBookingForm } from "../../scheduling/booking-draft.ts";
import { deletePreviousSearch } from "../../scheduling/previous-search.ts";
import { getSlots } from "../../scheduling/slot.ts";
import {
  type AvailabilitiesState,
  searchActions,
  selectAvailability,
  setBookingData,
  setBookingMode,
  setBookingUserId,
  setContactEmail,
  setCustomFields,
  setInsuranceCardNumber,
  setPrescriptionCode,
  setPrivacy,
  setReservationNote,
  updateSelectedAvailability,
} from "../../scheduling/store/index.ts";
import { createSlot, createSlotResponse } from "../../scheduling/testing.ts";
import { findUnsentForm, saveUnsentForm } from "../../scheduling/unsent-forms.ts";
import { setBookingAnswersWebsiteRequest } from "../../staff/website-request.ts";
import { sleep } from "../../utilities/promises.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import { book } from "./book.ts";
import { makeBookingField } from "./booking-data.ts";
import { sentBookingChange } from "./check-booking.ts";
import { validateCoupon } from "./coupon/coupon.ts";
import { fillWebsiteRequestValues, selectPatient } from "./patient/select-patient.ts";
import { selectPatientAsStaff } from "./patient/staff-patient.ts";
import type { PendingBooking } from "./pending-bookings.ts";
import { buildReservationRequests } from "./reservation-request.ts";
import {
  isInsuranceFromPrescription,
  isOtherPatientsPrescription,
  isPrescriptionIgnoredForMultiple,
  isSearchedPrescriptionUnused,
} from "./rules.ts";
import { completeBooking, saveFormAndSearch } from "./saved-booking.ts";
import { showBookingSummary } from "./show-booking-summary.tsx";
import {
  createBookingKiv,
  createRefusal,
  createStoreWithSlots,
  createSuccess,
  installFakeTimers,
  openSummary,
  slot,
  waitForResponses,
} from "./testing.ts";

// Runs before the tests are defined, because they move the clock by hand: one lets up to an hour
// pass through vi.advanceTimersByTimeAsync, which works only with fake timers.
installFakeTimers();

/** Creates a response that arrives when the test calls `respond`. */
function createDelayedResponse<Response>() {
  // The empty function only gives the variable a value of the right type. A Promise runs its
  // executor synchronously, so the real resolver has replaced it before the helper returns.
  let resolveResponse = (_: Response) => {};
  const response = new Promise<Response>((resolve) => {
    resolveResponse = resolve;
  });
  return {
    // Hands out the same promise on each call, so several requests to one path would all wait for
    // the same respond call.
    getResponse: () => response,
    respond: (value: Response) => {
      resolveResponse(value);
      // Returning this promise lets a test await respond and then check the state, after the app
      // has handled the response.
      return waitForResponses();
    },
  };
}

it("shows the other slots without conflicting ones if the patient goes back during a booking", async () => {
  const app = await openSummary();
  // Both slots start at 09:15, but s3 has resource 8. It is expected to remain after the booking
  // succeeds, which shows that the same time at another resource is no conflict.
  const otherSlots = [createSlot("2026-03-28 09:15"), createSlot("2026-03-28 09:15", { id: "s3", resourceid: "8" })];
  const previousResponses = app.store.getState().availabilities.rawResponse;
  app.store.dispatch(searchActions.main.setResponses([...previousResponses, createSlotResponse(otherSlots)]));
  const response = createDelayedResponse<ReturnType<typeof createSuccess>>();
  app.responses["POST reservations"] = response.getResponse;
  // Reads the store on each call, because the list is compared only after the response has changed
  // it.
  const getSlotIds = () =>
    app.store
      .getState()
      .availabilities.rawResponse.flatMap(getSlots)
      .map(({ id }) => id);
  await app.book();
  // Changing the route while the POST is still unanswered stands for the patient going back during
  // the booking.
  app.page.route = "availabilities/query/activityid%3D12";
  expect(app.store.getState().isSearching).toBe(false);

  // Clicking the slot opens its booking again, without checking whether it is free.
  const triggerSpy = vi.spyOn(app.KIV, "trigger");
  await app.store.dispatch(selectAvailability(app.KIV, "s1"));
  expect(triggerSpy).toHaveBeenCalledWith("availabilities:summary", "s1");
  // The count is still one, so opening the slot again has not sent a second booking while the
  // first is pending.
  expect(app.getPostRequests()).toHaveLength(1);

  await response.respond(createSuccess());
  // The late success still has to update the list, although the patient left the summary before it
  // arrived.
  expect(getSlotIds()).toEqual(["s2", "s3"]);
});

describe("another slot that the patient opens", () => {
  it("waits for the result of the previous booking", async () => {
    const app = await openSummary();
    const response = createDelayedResponse<ReturnType<typeof createRefusal>>();
    app.responses["POST reservations"] = response.getResponse;
    await app.book();
    await app.openSlot({}, "s2");
    // The store still shows s1 as sending although s2 has been opened. Switching at once would let
    // the answer for s1 change the form of s2. The refusal ends the wait, and s2 then takes over
    // as a form.
    expect(app.store.getState()).toMatchObject({ id: "s1", bookingStep: "sending" });
    await response.respond(createRefusal("VELQUIN_MAX_RES_BOOKED_ONLINE"));
    expect(app.store.getState()).toMatchObject({ id: "s2", bookingStep: "form", loader: false });
    // The new slot's page stays open.
    expect(app.openedPages).toEqual([]);
    // The refusal concerns s1, but the patient still has to hear of it while s2 is on the screen.
    expect(app.alerts).toHaveLength(1);
  });

  it("redirects to the appointment of the previous booking, also after another search", async () => {
    const app = await openSummary();
    const response = createDelayedResponse<ReturnType<typeof createSuccess>>();
    app.responses["POST reservations"] = response.getResponse;
    await app.book();
    const nextStore = await app.returnToSummary({ activityid: "13" }, "s2");
    // The new store stays empty while the old booking is undecided: no slot is selected, and the
    // id is null.
    expect(nextStore.getState()).toMatchObject({ id: null, selectedAvailabilities: [] });
    // The pending POST itself will tell the result, so the app is expected not to look up
    // reservations in the meantime.
    expect(app.sentRequests.filter(({ path, method }) => method === "GET" && path === "reservations")).toEqual([]);
    await response.respond(createSuccess());
    expect(app.openedPages[0]?.[0]).toBe("900");
    expect(app.getPostRequests()).toHaveLength(1);
  });

  it("cancels the retries of the previous booking", async () => {
    // These settings allow two retries after a throughput refusal. A second POST would therefore
    // show that a retry for s1 had outlived the change to s2.
    const insert_reservation = { enableRetryClient: 1, maxRetryClientAttempts: 2 };
    const app = await openSummary({ apiConcurrentTroughputLimit: { insert_reservation } });
    app.responses["POST reservations"] = createRefusal("VELQUIN_MAX_API_THROUGHPUT_REACHED");
    await app.book();
    await app.openSlot({}, "s2");
    expect(app.store.getState()).toMatchObject({ bookingStep: "form", retryInsertReservation: { showDialog: false } });
    expect(app.getPostRequests()).toHaveLength(1);
  });

  it.each([
    ["after the previous booking", 0, "booked"],
    ["while the previous booking requires a card", 1, "away"],
  ] as const)("can be booked %s", async (_, payment_method_required, step) => {
    const app = await openSummary();
    // This field alone separates the two rows: with 0 the booking ends in the step "booked", with
    // 1 in the step "away". Neither step may block the next slot.
    app.store.dispatch(updateSelectedAvailability({ id: "412", data: { payment_method_required } }));
    app.responses["POST reservations"] = createSuccess();
    await app.book();
    expect(app.getStep()).toBe(step);
    await app.openSlot({}, "s2");
    await app.book();
    // The first booking has also sent a POST, so the last one is checked. Its start time of 10:00
    // belongs to s2 and proves that the data of s1 was not sent again.
    expect(app.getPostRequests().at(-1)?.data.startTime).toBe("10:00");
  });

  it("does not get a coupon that was checked for the previous slot", async () => {
    const app = await openSummary();
    const response = createDelayedResponse<object & { result: "OK" }>();
    app.responses["POST coupons/_validate"] = response.getResponse;
    // The check is left running, since its response arrives only after s2 is open, and awaiting it
    // here would block the test.
    void app.store.dispatch(validateCoupon(app.KIV, "TEN"));
    await app.openSlot({}, "s2");
    await response.respond({ result: "OK", return: { couponid: "c1", online_activityPrice: 1 } } as { result: "OK" });
    // The late result must still end the loading state, or the coupon field of s2 would keep
    // waiting for a check that belonged to s1.
    expect(app.store.getState()).toMatchObject({ previousAvailability: null, coupon: { isLoading: false } });
    expect(app.store.getState().selectedAvailabilities[0]).not.toHaveProperty("couponid");
  });
});

it.each([
  ["is applied again to the same slot", "s2", "c1"],
  ["is applied to another slot", "s1", "c1"],
  ["is saved, but not applied to a slot with a hidden price", "s3", undefined],
])("a coupon that was used for one slot %s", async (_, id, couponid) => {
  const app = await openSummary();
  // The three slots share this price, so the rows differ only in the slot that is opened and in
  // whether its price is hidden.
  const slotWithPrice = { ...slot(), activityPrice: 48, payment_required: 1 };
  const slotWithHiddenPrice = createSlot("2026-03-28 11:00", {
    ...slotWithPrice,
    id: "s3",
    insurance_isHiddenPrice: 1,
  });
  // The variable is reassigned because each return to the summary creates a new store, and later
  // dispatches must reach that one.
  let store = createStoreWithSlots(
    app,
    slotWithPrice,
    createSlot("2026-03-28 10:00", { ...slotWithPrice, id: "s2" }),
    slotWithHiddenPrice,
  );
  app.responses["POST coupons/_validate"] = { result: "OK", return: { couponid: "c1", online_activityPrice: 1 } };
  const openSlot = async (slotId: string) => {
    // Saving has to come before the return: the new store can get the coupon only from what the
    // old one has saved.
    store.dispatch(saveFormAndSearch(app.KIV));
    store = await app.returnToSummary({ activityid: "12" }, slotId);
    return store.getState().selectedAvailabilities[0]?.couponid;
  };
  await openSlot("s2");
  await store.dispatch(validateCoupon(app.KIV, "TEN"));
  expect(await openSlot(id)).toBe(couponid);
  // In the row for s3 the slot had no coupon a moment ago, yet s2 has it again here. The coupon
  // was therefore kept and merely not applied to the hidden price.
  expect(await openSlot("s2")).toBe("c1");
});

it.each([
  ["is rejected if it would raise the price", 48, undefined],
  ["is rejected if it would not change the price", 45, undefined],
  ["is applied if it lowers the price", 40, "c1"],
])("a coupon for a discounted slot %s", async (_, price, couponid) => {
  const app = await openSummary();
  // Reads the slot afresh each time, because an object taken before the update would still show
  // the old price.
  const getChosenSlot = () => app.store.getState().selectedAvailabilities[0];
  // The price to beat is the online price of 45, not the regular price of 50. A coupon price of 48
  // is below 50 and is still rejected.
  const discountedFields = { activityPrice: 50, discounted_amount: 10, online_activityPrice: 45 };
  app.store.dispatch(
    updateSelectedAvailability({ id: getChosenSlot()?.client_availabilityid ?? "", data: discountedFields }),
  );
  const coupon = { couponid: "c1", discounted_amount: 2, online_activityPrice: price };
  app.responses["POST coupons/_validate"] = { result: "OK", return: coupon };
  void app.store.dispatch(validateCoupon(app.KIV, "TEN"));
  await waitForResponses();
  // The lower price wins: 48 and 45 both leave 45 in place, while 40 replaces it.
  expect(getChosenSlot()).toMatchObject({ online_activityPrice: Math.min(price, 45) });
  // A rejected coupon must leave no id on the slot and must set the error, so the two values are
  // checked as a pair: undefined with true, or "c1" with false.
  expect([getChosenSlot()?.couponid, app.store.getState().coupon.error]).toEqual([couponid, !couponid]);
});

it("restores a field's value at another location only if the field has the same options there", async () => {
  const createChoiceField = (options: string) => ({
    customsReservationConfigurations: { custom_0: { enabled: 1, policy: 2, properties: { type: 2, options } } },
  });
  // Area 9 offers the same two words in the opposite order, which already counts as different
  // options. The key "clinic" matches the value of getDbName below, so this entry applies to the
  // app.
  const areasConfigurations = { clinic: { 9: createChoiceField("No,Yes") } };
  const app = await openSummary({ ...createChoiceField("Yes,No"), areasConfigurations }, { getDbName: () => "clinic" });
  const openSlotAt = async (id: string, areaid: string) => {
    // Dropping the store forces a new form, so a value found in it must come from the saved form
    // and not from memory.
    app.KIV.AvailabilitiesApp.store = undefined;
    const store = createStoreWithSlots(app, slot({ id, areaid, res_custom_policy: ["custom_0"] }));
    await app.openSlot({ activityid: "12" }, id);
    return store;
  };
  const store = await openSlotAt("s1", "3");
  store.dispatch(setCustomFields({ id: "412", name: "custom_0", data: "Yes" }));
  store.dispatch(saveFormAndSearch(app.KIV));
  // Takes the value that the form has right after opening, then saves that form as a user who
  // moves on would. The next location therefore starts from the latest saved form.
  const getFieldValueAt = async (id: string, areaid: string) => {
    const { bookingData } = (await openSlotAt(id, areaid)).getState();
    app.KIV.AvailabilitiesApp.store?.dispatch(saveFormAndSearch(app.KIV));
    return bookingData.customFields?.["412"]?.custom_0?.data;
  };
  // The array items are evaluated in order, so area 4 is opened and saved before area 9. Area 4
  // has no configuration of its own and keeps "Yes"; area 9 starts with null.
  expect([await getFieldValueAt("s2", "4"), await getFieldValueAt("s3", "9")]).toEqual(["Yes", null]);
});

it("asks for consent again at another clinic of a portal", async () => {
  const app = await openSummary({ isPortal: 1, portal2privacy: 1 });
  const openSlotAndConsent = async (id: string, member_name: string) => {
    app.KIV.AvailabilitiesApp.store = undefined;
    const store = createStoreWithSlots(app, slot({ id, member_name }));
    await app.openSlot({ activityid: "12" }, id);
    // Must be read before consent is given below, since it shows whether the form opened with an
    // earlier consent.
    const { data } = store.getState().bookingData.privacy ?? {};
    store.dispatch(setPrivacy(true));
    store.dispatch(saveFormAndSearch(app.KIV));
    return data;
  };
  // The slots have three different ids, so only the clinic can explain the result: the second
  // visit to "north" finds the consent of the first, and "south" starts without one.
  const consents = [
    await openSlotAndConsent("s3", "north"),
    await openSlotAndConsent("s4", "north"),
    await openSlotAndConsent("s5", "south"),
  ];
  expect(consents).toEqual([false, true, false]);
});

it.each([
  ["the same slot", "s1"],
  ["another slot", "s2"],
])("reads contacts from the profile again for %s, but keeps typed ones", async (_, id) => {
  const settings = { addReservationAdditionalFields: { communicationPhone: 1, communicationEmail: 1 } };
  const app = await openSummary(settings, {}, { phone: "+391" });
  // The email is typed, whereas the phone comes from the profile. This difference decides which of
  // the two may change later.
  app.store.dispatch(setContactEmail("leo@demo.example"));
  app.store.dispatch(saveFormAndSearch(app.KIV));
  // Both profile values change, so an unchanged email can only be the typed one. The phone has to
  // follow the profile from "+391" to "+392", or the clinic would get an outdated number.
  Object.assign(app.fields, { phone: "+392", email: "new@demo.example" });
  const { communication_phone, communication_email } = (await app.returnToSummary({}, id)).getState().bookingData;
  expect([communication_phone?.data, communication_email?.data]).toEqual(["+392", "leo@demo.example"]);
});

it.each([
  ["is kept for the next slot", 1, "BOOK"],
  ["is replaced if the next slot must be prepaid", 2, "PAY"],
])("payment at the clinic, chosen for a previous slot, %s", async (_, payment_required, mode) => {
  const app = await openSummary();
  app.store.dispatch(setBookingMode("BOOK"));
  app.store.dispatch(saveFormAndSearch(app.KIV));
  app.KIV.AvailabilitiesApp.store = undefined;
  // With payment_required 1 the saved mode BOOK remains possible. With 2 the slot has to be
  // prepaid, so keeping BOOK would offer a choice that the slot does not allow.
  const store = createStoreWithSlots(app, slot({ id: "s2", payment_required, activityPrice: 20 }));
  await app.openSlot({ activityid: "12" }, "s2");
  expect(store.getState().bookingMode).toBe(mode);
});

describe("another patient", () => {
  it.each([
    [
      "gets the coupon if it is also valid for them",
      { result: "OK" as const, return: { couponid: "c2", online_activityPrice: 8 } },
      "c2",
      false,
    ],
    ["does not get the coupon if it is not valid for them", createRefusal("VELQUIN_COUPON"), undefined, true],
  ])("%s", async (_, response, couponid, error) => {
    const app = await openSummary();
    app.responses["POST coupons/_validate"] = { result: "OK", return: { couponid: "c1", online_activityPrice: 1 } };
    void app.store.dispatch(validateCoupon(app.KIV, "TEN"));
    await waitForResponses();
    // The response has to be replaced before the patient changes, because that change checks the
    // coupon again for the new patient.
    app.responses["POST coupons/_validate"] = response;
    app.store.dispatch(selectPatient(app.KIV, "6"));
    // This runs before the new response arrives. The coupon must be gone at once, so that a price
    // granted to one patient is not shown or sent for another in the meantime.
    expect(app.store.getState().selectedAvailabilities[0]).not.toHaveProperty("couponid");
    await waitForResponses();
    // The code from the first check is sent again with the new userid, without the user typing it
    // a second time.
    expect(app.getPostRequests().at(-1)?.data).toMatchObject({ code: "TEN", userid: "6" });
    expect(app.store.getState().selectedAvailabilities[0]?.couponid).toBe(couponid);
    expect(app.store.getState().coupon.error).toBe(error);
  });

  it("has their own insurance card and survey, which are restored when this patient is selected again", async () => {
    const createField = (type: number) => ({ enabled: 1, policy: 1, properties: { type } });
    const app = await openSummary({
      customsReservationConfigurations: { custom_0: createField(0), custom_1: createField(5) },
    });
    const slotFields = { res_custom_policy: ["custom_0", "custom_1"], res_custom_survey_field: { custom_1: "77" } };
    app.KIV.AvailabilitiesApp.store = undefined;
    // The later steps read app.store, so it is replaced by the store that holds the slot with both
    // custom fields and the card number.
    Object.assign(app, { store: createStoreWithSlots(app, slot({ ...slotFields, insurance_card_auth_enabled: 1 })) });
    await app.openSlot();
    // Starts without a patient, so that the first values are typed before it is known whom they
    // concern.
    app.store.dispatch(setBookingUserId(null));
    app.store.dispatch(setCustomFields({ id: "412", name: "custom_0", data: "a" }));
    // Returns the ordinary field, the survey and the card number in this order. The first is
    // expected to stay the same for all patients, the other two to follow the patient.
    const getValues = ({ bookingData }: AvailabilitiesState) => {
      const fields = bookingData.customFields?.["412"];
      return [fields?.custom_0?.data, fields?.custom_1?.data, bookingData.insurance_card_number?.data];
    };
    app.store.dispatch(setInsuranceCardNumber("111"));
    app.store.dispatch(selectPatient(app.KIV, "5"));
    // The number typed before the selection now belongs to patient 5. Selecting the first patient
    // must not discard it.
    expect(getValues(app.store.getState())).toEqual(["a", null, "111"]);
    app.store.dispatch(setCustomFields({ id: "412", name: "custom_1", data: { pain: 7 } }));
    app.store.dispatch(selectPatient(app.KIV, "6"));
    // Patient 6 keeps the ordinary answer "a" but starts without a survey and card number. The
    // empty values differ: null for the survey, an empty string for the card.
    expect(getValues(app.store.getState())).toEqual(["a", null, ""]);
    // Searches the whole serialized request, so a value of patient 5 would be found in whichever
    // field it had slipped into.
    expect(JSON.stringify(buildReservationRequests(app.KIV, app.store.getState()))).not.toMatch(/pain|111/);
    // The page reloads before the user notices the wrong patient.
    app.store.dispatch(saveFormAndSearch(app.KIV));
    const store = await app.returnToSummary({ activityid: "12", userid: "6" });
    store.dispatch(selectPatient(app.KIV, "5"));
    // The values of patient 5 were out of sight when the form was saved for patient 6. Finding
    // them here shows that the save also covers patients who are not selected at that moment.
    expect(getValues(store.getState())).toEqual(["a", { pain: 7 }, "111"]);
    store.dispatch(selectPatient(app.KIV, "6"));
    expect(getValues(store.getState())).toEqual(["a", null, ""]);
  });

  it.each([
    ["gets back their card number when staff select them again for a slot with the same insurance", "2", "111"],
    ["does not get back their card number when staff select them again for a slot with another insurance", "3", ""],
  ])("%s", async (_, insuranceid, cardNumber) => {
    const app = await openSummary({}, { isAdminLoggedIn: () => true });
    // Creates a fresh form and then selects patient 6 in it, so both visits go through the same
    // steps and differ only in slot and insurance.
    const openSlotWithInsurance = async (id: string, slotInsuranceid: string) => {
      app.KIV.AvailabilitiesApp.store = undefined;
      const store = createStoreWithSlots(
        app,
        slot({ id, insuranceid: slotInsuranceid, insurance_card_auth_enabled: 1 }),
      );
      await app.openSlot({ activityid: "12" }, id);
      store.dispatch(selectPatientAsStaff(app.KIV, "6"));
      return store;
    };
    const firstStore = await openSlotWithInsurance("s1", "2");
    firstStore.dispatch(setInsuranceCardNumber("111"));
    firstStore.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    // Nothing calls saveFormAndSearch in this test. Removing the patient from the booking is what
    // has to set their values aside before the store is dropped.
    firstStore.dispatch(selectPatientAsStaff(app.KIV, null));
    const { insurance_card_number, summary } = (await openSlotWithInsurance("s2", insuranceid)).getState().bookingData;
    // The note returns in both rows, because it concerns the patient. The card number returns only
    // if the second slot also has insurance "2", as a card belongs to one insurance.
    expect([insurance_card_number?.data, summary?.["412"]?.data]).toEqual([cardNumber, "Knee"]);
  });

  it.each([
    ["does not get the note that staff typed about the previous patient", "5", ""],
    ["gets the note that staff typed before selecting a patient", null, "Allergic to latex"],
  ])("%s", async (_, previousUserid, note) => {
    const app = await openSummary({}, { isAdminLoggedIn: () => true });
    const savedNote = makeBookingField("Allergic to latex");
    const savedFields = { custom_0: makeBookingField<unknown>("Allergic to latex", { type: 0 }) };
    // Sets patient, note and custom field together. With userid "5" the texts belong to that
    // patient; with null they were typed before anyone was selected and may pass to the next
    // patient.
    app.store.dispatch(
      setBookingData({ userid: previousUserid, summary: { 412: savedNote }, customFields: { 412: savedFields } }),
    );
    // Only the row with a previous patient starts with a document, which has to disappear together
    // with that patient's texts.
    app.store.dispatch(replaceDocuments(note ? [] : [{ downloadid: "1", token: "", id: "custom_1" }]));
    // Staff first remove the patient and then choose another, so the texts must be judged by who
    // was selected when they were typed, not by the empty selection in between.
    app.store.dispatch(selectPatientAsStaff(app.KIV, null));
    app.store.dispatch(selectPatientAsStaff(app.KIV, "6"));
    const { bookingData, uploadDocument } = app.store.getState();
    expect(bookingData.summary?.["412"]?.data).toBe(note);
    // A cleared custom field may be null or absent, while a cleared note is an empty string. The
    // fallback lets one expected value serve both.
    expect(bookingData.customFields?.["412"]?.custom_0?.data ?? "").toBe(note);
    expect(uploadDocument.documents.data).toEqual([]);
  });

  it.each([
    ["does not get the previous patient's note", "", ""],
    ["gets the previous patient's note if the user has just added them for this booking", "availabilities", "Knee"],
  ])("%s", async (_, anchorPage, note) => {
    const app = await openSummary();
    app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    app.store.dispatch(saveFormAndSearch(app.KIV));
    // The two rows differ only in this entry. The value "availabilities" tells the app that the
    // user left the booking to add a patient, so the new patient is the one the note was meant
    // for.
    app.KIV.localStorage.set({ anchorPage });
    const storeAfterReturn = await app.returnToSummary({ activityid: "12", userid: "6" });
    expect(storeAfterReturn.getState().bookingData.summary?.["412"]?.data).toBe(note);
  });

  it("from the URL must belong to the user's family", async () => {
    const app = await openSummary();
    await app.openSlot({ userid: "6" });
    expect(app.store.getState().bookingData.userid).toBe("6");
    await app.openSlot({ userid: "99" });
    // User 99 is not in the family, so the booking falls back to patient 5. It must not keep 6
    // from the previous opening either.
    expect(app.store.getState().bookingData.userid).toBe("5");
  });

  it("from the URL replaces the patient whom staff had chosen before", async () => {
    const app = await openSummary({}, { isAdminLoggedIn: () => true });
    const patient = { firstRow: "Ana", secondRow: "", memberid: "5", raw: { memberid: "5" } };
    // The search field remembers its own patient apart from the booking. If it kept patient 5
    // while the booking had userid 99, staff would see one patient and book for another.
    app.store.dispatch(setSelectedUser(patient));
    await app.openSlot({ userid: "99" });
    // Staff may book for 99 although a patient's own account could not, because the family rule of
    // the previous test does not apply to them.
    expect(app.store.getState()).toMatchObject({
      bookingData: { userid: "99" },
      searchPatient: { selectedUser: null },
    });
  });
});

it.each([
  ["is restored when they return to the same form", undefined, "s1", false, "Knee"],
  ["does not appear for another slot, which may be for another caller", undefined, "s2", false, ""],
  ["does not appear for the next caller", "6", "s1", false, ""],
  ["is deleted when a new search starts", undefined, "s1", true, ""],
])("a note that staff typed without selecting a patient %s", async (_, userid, id, isNewSearch, note) => {
  const app = await openSummary({}, { isAdminLoggedIn: () => true });
  // Replaces only the userid and keeps the other form data, so the note typed next has no patient
  // to whom it could be attached.
  app.store.dispatch(setBookingData({ ...app.store.getState().bookingData, userid: null }));
  app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
  app.store.dispatch(saveFormAndSearch(app.KIV));
  // The deletion follows the save, so it has something to remove. The slot and the user stay the
  // same in this row, which leaves the new search as the only reason for the empty note.
  if (isNewSearch) deletePreviousSearch(app.KIV);
  const storeAfterReturn = await app.returnToSummary({ activityid: "12", userid }, id);
  // Compares the list of all notes, so a leftover note under another key would also make the test
  // fail.
  expect(Object.values(storeAfterReturn.getState().bookingData.summary ?? {}).map(({ data }) => data)).toEqual([note]);
});

it("opens the appointment if the same user has booked the slot in another window", async () => {
  const app = await openSummary();
  // Has the same patient, start, service and resource as the slot being booked. This lets the app
  // recognise the conflicting reservation as the user's own instead of reporting a lost slot.
  const ownAppointment = {
    resid: "900",
    memberid: "5",
    is_pending: 0,
    start_date: "28/03/2026",
    startTime: "09:00",
    activityid: "12",
    resourceid: "7",
  };
  app.responses["POST reservations"] = createRefusal("VELQUIN_RESERVATION_CONFLICT");
  app.responses["GET reservations"] = { result: "OK", return: { results: [ownAppointment] } };
  await app.book();
  // Only the first two arguments matter here, the appointment and its patient; the others are left
  // out of the comparison.
  expect(app.openedPages[0]?.slice(0, 2)).toEqual(["900", "5"]);
});

it("hides the loader and shows an alert if a refusal does not say which fields are invalid", async () => {
  const app = await openSummary();
  app.responses["POST reservations"] = createRefusal("VELQUIN_VALIDATION_ERROR", { return: "" });
  await app.book();
  expect(app.store.getState()).toMatchObject({ loader: false, bookingStep: "form" });
  // No field can be marked as invalid, so this alert is what tells the user that the booking
  // failed.
  expect(app.alerts).toHaveLength(1);
});

/**
 * The identity number is typed in lower case with a space. It still has to match "ANNA1" in the
 * tests below, so the comparison ignores case and spaces, while the request carries the number as
 * it was typed.
 */
const PRESCRIPTION = { prescription_code: "050A1", user_idnumber: "ann a1" };

// In the second row the signed-in user's number matches, but the booking is for patient 6, so
// nothing may be sent. In the last row the number differs, yet a passport number cannot be
// compared with the one on the prescription and so does not rule the patient out.
it.each([
  ["a prescription that belongs to the patient of the booking", "5", { idnumber: "ANNA1" }, PRESCRIPTION],
  ["no prescription for a family member, even if the URL selects the family member", "6", { idnumber: "ANNA1" }, {}],
  ["no prescription for a user with another identity number", "5", { idnumber: "LEO6", idtype: "1" }, {}],
  [
    "a prescription for a user of whom only the passport number is known",
    "5",
    { idnumber: "YA123", idtype: "3" },
    PRESCRIPTION,
  ],
])("sends %s", async (_, userid, identityDocument, expected) => {
  // The prescription also works if the clinic does not allow booking for family members.
  const app = createBookingKiv({ allowFamilies: 0 }, {}, identityDocument);
  const store = createStoreWithSlots(app, slot({ insurance_prescription_code_enabled: 1 }));
  app.KIV.AvailabilitiesApp.searchObject?.set({ prescription_code: "050A1", user_idnumber: "ann a1" });
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: { userid } });
  await waitForResponses();
  app.responses["POST reservations"] = createSuccess();
  void store.dispatch(book(app.KIV));
  await waitForResponses();
  const { data } = app.sentRequests.find(({ method }) => method === "POST") ?? {};
  expect(data).toMatchObject({ userid });
  // Picks out both fields, because they have to be sent together or not at all: a lone code or a
  // lone identity number would fail the comparison.
  expect(pickKeys(data ?? {}, ["prescription_code", "user_idnumber"])).toEqual(expected);
  // Whether the insurance comes from the prescription has to agree with what was sent, so the
  // expectation is derived from the same object.
  expect(isInsuranceFromPrescription(app.KIV, store.getState())).toBe("prescription_code" in expected);
});

it.each([
  ["in the search is filled in, and sent with the identity number", 1, "12", PRESCRIPTION],
  ["on the prescription page is filled in, and sent with the identity number", 1, "12", PRESCRIPTION],
  [
    "in the search is filled in, but sent without the identity number if the insurance accepts no prescriptions",
    0,
    "12",
    { prescription_code: "050A1" },
  ],
  [
    "on the prescription page is filled in, but sent without the identity number if the insurance accepts no prescriptions",
    0,
    "12",
    { prescription_code: "050A1" },
  ],
  ["on the prescription page is not filled in for another service", 1, "13", { prescription_code: "" }],
] as const)(
  "a prescription code that was typed %s",
  async (caseName, isPrescriptionAccepted, prescribedActivityid, expected) => {
    const settings = { prescriptionPolicy: { kivCode: 1 } };
    const app = createBookingKiv(settings, {}, { idnumber: "ANNA1" });
    const store = createStoreWithSlots(
      app,
      slot({ activityid: "12", insurance_prescription_code_enabled: isPrescriptionAccepted }),
    );
    // The title of the row chooses the setup: a title starting with "in the search" fills the
    // search object, any other saves a prescription page search. Rewording a title can therefore
    // change what its row tests.
    if (caseName.startsWith("in the search")) app.KIV.AvailabilitiesApp.searchObject?.set(PRESCRIPTION);
    else savePrescriptionSearch(app.KIV, { ...PRESCRIPTION, activities: [{ activityid: prescribedActivityid }] });
    void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: {} });
    await waitForResponses();
    const getPrescriptionCode = () => store.getState().bookingData.prescription_code?.data;
    const prescriptionCode = expected.prescription_code;
    // The slot is for service 12. A prescription page search for service 13 does not cover it, so
    // that row expects an empty code; the other rows expect "050A1".
    expect(getPrescriptionCode()).toBe(prescriptionCode);
    store.dispatch(selectPatient(app.KIV, "6"));
    // The code belongs to patient 5, so it must leave the form while patient 6 is selected, and it
    // comes back when 5 is selected again.
    expect(getPrescriptionCode()).toBe("");
    store.dispatch(selectPatient(app.KIV, "5"));
    expect(getPrescriptionCode()).toBe(prescriptionCode);
    // The corrected code replaces the code from the search.
    const correctedCode = prescriptionCode && "050A2";
    // In the row where nothing was filled in, the && expression keeps the empty string, so this
    // dispatch changes nothing. The other rows send "050A2".
    store.dispatch(setPrescriptionCode(correctedCode));
    app.responses["POST reservations"] = createSuccess();
    void store.dispatch(book(app.KIV));
    await waitForResponses();
    const { data } = app.sentRequests.find(({ method }) => method === "POST") ?? {};
    // Only the code differs from the table. The identity number is still expected where the row
    // has one, so correcting the code must not cut its link to the patient.
    const expectedFields = { ...expected, prescription_code: correctedCode };
    expect(pickKeys(data ?? {}, ["prescription_code", "user_idnumber"])).toEqual(expectedFields);
  },
);

it.each([
  ["is sent and then marked as used if the slot's insurance accepts it", 1, PRESCRIPTION],
  ["is neither sent nor marked as used if the slot's insurance does not accept it", 0, {}],
] as const)("a prescription %s", async (_, isPrescriptionAccepted, expected) => {
  const app = createBookingKiv({}, {}, { idnumber: "ANNA1" });
  const store = createStoreWithSlots(
    app,
    slot({ activityid: "12", insurance_prescription_code_enabled: isPrescriptionAccepted }),
  );
  savePrescriptionSearch(app.KIV, { ...PRESCRIPTION, activities: [{ activityid: "12" }] });
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: {} });
  await waitForResponses();
  // Checked before the booking: the prescription counts as unused exactly when the slot's
  // insurance does not accept it.
  expect(isSearchedPrescriptionUnused(app.KIV, store.getState().selectedAvailabilities)).toBe(!isPrescriptionAccepted);
  app.responses["POST reservations"] = createSuccess();
  void store.dispatch(book(app.KIV));
  await waitForResponses();
  const { data = {} } = app.sentRequests.find(({ method }) => method === "POST") ?? {};
  expect(pickKeys(data, ["prescription_code", "user_idnumber"])).toEqual(expected);
  // If the prescription had been deleted, the optional chain would give undefined, which is
  // neither true nor false. The second row therefore also proves that the prescription is still
  // there for a later booking.
  expect(findEnteredPrescription(app.KIV)?.activities?.some(isPrescribedServiceBooked)).toBe(
    Boolean(isPrescriptionAccepted),
  );
});

// The first row matches "anna1" with "ANN A1" despite case and space. If the patient's number is
// unknown, there is nothing to compare, and only the patient for whom the search was made gets the
// prescription.
it.each([
  [
    "a prescription for the patient whose identity number it contains",
    "6",
    "anna1",
    { prescription_code: "050A1", user_idnumber: "ANN A1" },
  ],
  ["no prescription for a patient with another identity number", "6", "LEO6", {}],
  [
    "a prescription for the patient of the search, whose identity number is unknown",
    "5",
    "",
    { prescription_code: "050A1" },
  ],
  ["no prescription for another patient, whose identity number is unknown", "6", "", {}],
])("staff send %s", async (_, memberid, idnumber, expected) => {
  const app = createBookingKiv({}, { isAdminLoggedIn: () => true });
  const store = createStoreWithSlots(app, slot({ insurance_prescription_code_enabled: 1 }));
  app.KIV.AvailabilitiesApp.searchObject?.set({ prescription_code: "050A1", user_idnumber: "ANN A1" });
  // The userid in this first opening makes 5 the patient of the search, which the last two rows
  // rely on.
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: { userid: "5" } });
  await waitForResponses();
  store.dispatch(setSelectedUser({ firstRow: "", secondRow: "", memberid, raw: { memberid, idnumber } }));
  store.dispatch(selectPatientAsStaff(app.KIV, memberid));
  // Staff have opened the patient's record, which leads back to this summary.
  store.dispatch(saveFormAndSearch(app.KIV));
  app.KIV.localStorage.set({ anchorPage: "availabilities" });
  // The query now names the selected patient. For patient 6 without a known number, this must not
  // be taken as a sign that the search was made for them, or they would get the prescription of
  // patient 5.
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: { userid: memberid } });
  await waitForResponses();
  app.responses["POST reservations"] = createSuccess();
  void store.dispatch(book(app.KIV));
  await waitForResponses();
  const { data } = app.sentRequests.find(({ method }) => method === "POST") ?? {};
  expect(data).toMatchObject({ userid: memberid, ...expected });
  // toMatchObject accepts additional fields, so an unwanted code would pass the check above. This
  // line tests its absence.
  expect("prescription_code" in (data ?? {})).toBe("prescription_code" in expected);
});

/** Creates an app in which staff have started a booking from the link of a website request. */
function createWebsiteRequestKiv() {
  const custom_0 = { enabled: 1, policy: 1, properties: { type: 0 } };
  const app = createBookingKiv({ customsReservationConfigurations: { custom_0 } }, { isAdminLoggedIn: () => true });
  // Stores the request under both keys, as the tests look at each of them: one checks
  // lastWebsiteRequest after a booking, another checks callWebsiteRequest.
  const openWebsiteRequest = (booking_requestid: string) =>
    app.KIV.localStorage.set({ lastWebsiteRequest: { booking_requestid }, callWebsiteRequest: { booking_requestid } });
  openWebsiteRequest("9");
  return {
    ...app,
    openWebsiteRequest,
    store: createStoreWithSlots(app, slot({ res_custom_policy: ["custom_0"] })),
  };
}

it.each([
  ["is answered by the booking that its link has opened", [], ["Penicillin", "9"]],
  ["is not answered by a booking that staff have marked as unrelated", [false], [undefined, undefined]],
  ["is answered by a booking that staff had marked as unrelated by mistake", [false, true], ["Penicillin", "9"]],
])("a website request %s", async (_, staffChoices, expected) => {
  const { KIV, responses, sentRequests, store } = createWebsiteRequestKiv();
  // Staff select a patient before the app has loaded the website request.
  responses["GET booking_requests/9"] = () =>
    sleep(1000).then(() => ({ result: "OK", return: { custom_0: "Penicillin" } }));
  responses["POST reservations"] = createSuccess();
  void showBookingSummary(KIV, { id: "s1", isMultiple: false, querystring_obj: { userid: "5" } });
  await waitForResponses();
  // Loading began for patient 5 and ends only after these two changes. The loaded value must reach
  // the form of the patient who is selected by then.
  store.dispatch(selectPatientAsStaff(KIV, null));
  store.dispatch(selectPatientAsStaff(KIV, "6"));
  // An empty list leaves the link's own choice in place. The list [false, true] first detaches the
  // request and then attaches it again, and the last choice has to win.
  for (const isRelated of staffChoices) {
    setBookingAnswersWebsiteRequest(KIV, { booking_requestid: "9" }, isRelated);
    // The form is filled again after each choice, because the choice alone is stored outside the
    // form. The calls are not awaited, so the second can start while the first is still loading.
    void store.dispatch(fillWebsiteRequestValues(KIV));
  }
  await waitForResponses();
  void store.dispatch(book(KIV));
  await waitForResponses();
  const { data } = sentRequests.find(({ method }) => method === "POST") ?? {};
  expect([data?.custom_0, data?.booking_requestid]).toEqual(expected);
  // An answered request is forgotten so that the next booking does not answer it again. An
  // unrelated booking leaves it stored: with [undefined, undefined] the key must still exist.
  expect(KIV.localStorage.has("lastWebsiteRequest")).toBe(expected[1] === undefined);
});

it("removes a website request's values from the form when staff open another one, even if loading fails", async () => {
  const { KIV, responses, openWebsiteRequest, store } = createWebsiteRequestKiv();
  responses["GET booking_requests/9"] = { result: "OK", return: { custom_0: "Penicillin" } };
  responses["GET booking_requests/10"] = { result: "ERROR" };
  const fillFormFromRequest = () => store.dispatch(fillWebsiteRequestValues(KIV));
  // Returns the field and the warning together, since an empty field without a warning would hide
  // from staff that the request could not be loaded.
  const getValueAndWarning = () => {
    const { customFields, isWebsiteRequestMissing } = store.getState().bookingData;
    return [Object.values(customFields ?? {})[0]?.custom_0?.data, isWebsiteRequestMissing];
  };
  void showBookingSummary(KIV, { id: "s1", isMultiple: false, querystring_obj: { userid: "5" } });
  await waitForResponses();
  expect(getValueAndWarning()).toEqual(["Penicillin", false]);
  // From now on request 9 fails. Filling the form again for the same request must keep
  // "Penicillin", because the value already there still belongs to it.
  responses["GET booking_requests/9"] = { result: "ERROR" };
  await fillFormFromRequest();
  expect(getValueAndWarning()).toEqual(["Penicillin", false]);
  openWebsiteRequest("10");
  // The first attempt removes the value of request 9 and shows the warning. The second must not
  // mistake the emptied form for a loaded one and drop the warning.
  for (let attempt = 0; attempt < 2; attempt++) {
    await fillFormFromRequest();
    expect(getValueAndWarning()).toEqual([null, true]);
  }
});

it("keeps a website request when the booking for an earlier caller succeeds", () => {
  const { KIV, store } = createWebsiteRequestKiv();
  // The finished booking has a userid but nothing that ties it to request 9. Its success must
  // therefore leave the request of the current call stored.
  completeBooking(KIV, { ...store.getState(), bookingData: { userid: "6" } }, ["900"]);
  expect(KIV.localStorage.has("callWebsiteRequest")).toBe(true);
});

it.each([
  ["a typed card number", "", true],
  ["no card number that the patient has selected", "111", false],
])("a sign-out asks the patient about %s", async (_, selectedNumber, isAsked) => {
  const app = await openSummary();
  const store = createStoreWithSlots(app, slot({ insurance_card_auth_enabled: 1 }));
  await app.openSlot();
  // Only the number of the selected card matters here, so the cast spares the other fields. In the
  // second row it equals the number set next, which marks that number as selected and not typed.
  store.dispatch(setSelected({ number: selectedNumber } as PolicySubscription));
  store.dispatch(setInsuranceCardNumber("111"));
  store.dispatch(saveFormAndSearch(app.KIV));
  // A card number picked from a list is easily picked again, so only a typed one counts as work
  // that a sign-out would lose.
  expect(findUnsentForm(app.KIV, "booking")?.work !== undefined).toBe(isAsked);
});

describe("what staff have typed", () => {
  const openPatient = async (userid: string) => {
    const app = await openSummary({}, { isAdminLoggedIn: () => true });
    const store = await app.returnToSummary({ activityid: "12", userid });
    store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    // Looks up the store through KIV on each call, because opening another slot can replace the
    // store that was current when the helper was made.
    const getNote = (id = "412") => app.KIV.AvailabilitiesApp.store?.getState().bookingData.summary?.[id]?.data;
    return { ...app, store, getNote };
  };

  it.each([
    ["is deleted when the booking succeeds, even if staff have left the page", createSuccess(), [false, true, false]],
    ["is kept for its patient if the booking is refused", createRefusal("X"), [false, true, true]],
  ])("%s, and other forms of the same phone call are deleted when it is sent", async (_, response, expected) => {
    const { KIV, store, responses } = await openPatient("5");
    const saveFormOfCall = (patient: string, call: string) =>
      saveUnsentForm(KIV, "booking", patient, { ...({} as SavedBookingForm), phoneCallId: call }, []);
    // The current call is "1", so the form of patient 6 belongs to it and is deleted when the
    // booking is sent. The form of patient 7 comes from call "0" and has to stay.
    saveFormOfCall("6", "1");
    saveFormOfCall("7", "0");
    const delayedResponse = createDelayedResponse<ReturnType<typeof createSuccess>>();
    responses["POST reservations"] = delayedResponse.getResponse;
    void store.dispatch(book(KIV));
    await waitForResponses();
    // The next phone call starts and staff leave the page while the response is pending. The
    // result must still be applied to the form of patient 5.
    KIV.localStorage.set("phoneCallId", "2");
    markPageAsLeft();
    await delayedResponse.respond(response as ReturnType<typeof createSuccess>);
    // The order is patients 6, 7 and 5. Only the last value depends on the response: false after a
    // success, true after a refusal, when staff still need what they typed.
    expect(["6", "7", "5"].map((patient) => findUnsentForm(KIV, "booking", patient) !== undefined)).toEqual(expected);
    // A kept form still belongs to call "1", in which it was sent, although call "2" had begun
    // when the refusal arrived.
    expect(findUnsentForm(KIV, "booking", "5")?.phoneCallId).toBe(expected[2] ? "1" : undefined);
  });

  it("is deleted if the app finds out after a reload that the booking has succeeded", async () => {
    const { KIV, store, responses } = await openPatient("5");
    // The response never arrives, as when a reload cuts the request off. The result can then come
    // only from the change recorded in local storage.
    responses["POST reservations"] = () => new Promise(() => {});
    void store.dispatch(book(KIV));
    await waitForResponses();
    // Confirms that a form exists while the booking is pending. Without this check, the last line
    // would also pass if none had ever been saved.
    expect(findUnsentForm(KIV, "booking", "5")).toBeDefined();
    const [sentChange] = KIV.localStorage.get("changes") ?? [];
    // Calls the handler directly with the stored data, just as it has to work after a reload, when
    // the store that sent the booking no longer exists.
    sentBookingChange.onMade?.(KIV, sentChange?.data as PendingBooking);
    expect(findUnsentForm(KIV, "booking", "5")).toBeUndefined();
  });

  it("about an interrupted caller belongs to the phone call in which staff continue", async () => {
    const { KIV, openSlot, getNote } = await openPatient("5");
    saveUnsentForm(KIV, "booking", "6", {} as SavedBookingForm, []);
    KIV.AvailabilitiesApp.store?.dispatch(saveFormAndSearch(KIV));
    KIV.localStorage.set("phoneCallId", "2");
    await openSlot({ activityid: "12", userid: "5" }, "s2");
    // The note follows patient 5 to the new slot. The form of patient 6 now carries call "2",
    // although it was saved before that call began and its patient was not reopened.
    expect([getNote(), findUnsentForm(KIV, "booking", "6")?.phoneCallId]).toEqual(["Knee", "2"]);
  });

  it.each([
    ["is kept, if it is a note, when the patient takes another service in the same call", "5", 10, "Knee"],
    ["does not appear for another patient", "6", 10, ""],
    ["does not appear for another service an hour later", "5", 60, ""],
  ])("%s", async (_, userid, minutes, note) => {
    const app = await openPatient("5");
    app.store.dispatch(saveFormAndSearch(app.KIV));
    // Ten minutes are 600,000 ms and still count as the same visit; sixty are 3,600,000 ms and do
    // not. The phone call id is not changed here, so time alone separates these rows.
    await vi.advanceTimersByTimeAsync(minutes * 60_000);
    app.KIV.AvailabilitiesApp.store = undefined;
    createStoreWithSlots(app, slot({ id: "s3", activityid: "13" }));
    await app.openSlot({ activityid: "13", userid }, "s3");
    // The note was typed under "412", but the slot for service 13 keeps it under "413". A kept
    // note must therefore be moved to the new key, not just left in the saved data.
    expect(app.getNote("413")).toBe(note);
  });
});

it.each([
  ["is reported as not sent, because the patient has to bring it to the clinic", "ANN A1", [true, false]],
  ["is reported as another patient's if the identity numbers differ", "LEO6", [false, true]],
])("with several services, a prescription %s", (_, idnumber, expected) => {
  const app = createBookingKiv({}, { isAdminLoggedIn: () => true });
  app.KIV.AvailabilitiesApp.searchObject?.set({ prescription_code: "050A1", user_idnumber: "ANN A1" });
  const selectedUser = { firstRow: "", secondRow: "", memberid: "6", raw: { memberid: "6", idnumber } };
  // The rules take the state as an argument, so a changed copy is enough and no booking has to be
  // opened. The second slot accepts prescriptions, so having several services is the reason why
  // the prescription is not sent.
  const state = {
    ...createStoreWithSlots(app, slot()).getState(),
    isMultiple: true,
    selectedAvailabilities: [slot(), slot({ id: "s2", insurance_prescription_code_enabled: 1 })],
    bookingData: { userid: "6" },
  };
  const stateWithPatient = { ...state, searchPatient: { ...state.searchPatient, selectedUser } };
  // The two reports exclude each other here. With matching numbers the patient is told to bring
  // the prescription; with "LEO6" that advice would be wrong, so only the mismatch is reported.
  expect([
    isPrescriptionIgnoredForMultiple(app.KIV, stateWithPatient),
    isOtherPatientsPrescription(app.KIV, stateWithPatient),
  ]).toEqual(expected);
});
