/*
 * Checks what becomes of a half-filled or half-sent booking when something under it changes: the
 * slot, the patient, the search, the loaded page, or the moment an answer arrives. Tests build a
 * fake app with `opened()` or `bookingKiv()`, put canned answers into `replies` under keys such as
 * "POST reservations", and then act through the store or by opening a slot. What happened is read
 * back from the store and from `sent`, `posts()`, `visits` and `alerts`. An answer has to be in
 * `replies` before the step that asks for it, and `await settled()` lets unawaited work go on
 * before the next look. Calling `keepBooking` and then coming back stands for a reload or a
 * return, so what is found afterwards was kept outside the old store.
 */
import { describe, expect, it, vi } from "vitest";
import { setSelectedUser } from "../../kit/clinic/patient-search.ts";
import { restoreDocuments } from "../../kit/clinic/upload-document.ts";
import { isBooked, keptPrescription, setPrescriptionSearch } from "../../records/prescription-search.ts";
import { chooseRequest } from "../../staff/linked-request.ts";
import { pause } from "../../utilities/pending.ts";
import { pickKeys } from "../../utilities/record-keys.ts";
import { forgetLastSearch } from "../../visit/last-search.ts";
import { slotsOf } from "../../visit/slot.ts";
import {
  type AvailabilitiesState,
  searches,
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
} from "../../visit/store/index.ts";
import { found, slotAt } from "../../visit/testing.ts";
import { findWritten, keepWritten, nameOfWritten } from "../../visit/written.ts";
import { book } from "./book.ts";
import { makeBookingField } from "./booking-data.ts";
import { showBookingSummary } from "./controller.tsx";
import { validateCoupon } from "./coupon/coupon.ts";
import { keepBooking, rememberBooked } from "./kept-booking.ts";
import { followRequest, selectPatient } from "./patient/choose-patient.ts";
import { selectStaffsPatient } from "./patient/staffs-choice.ts";
import { buildRequests } from "./reservation-request.ts";
import { isPaidByPrescription, isPrescriptionLeftOut, isPrescriptionOfOther, isPrescriptionUnused } from "./rules.ts";
import { accepted, bookingKiv, opened, refused, settled, slot, withFakeTimers, withSlots } from "./testing.ts";

// Called at module level and not inside a test, so it covers all the suites below.
withFakeTimers();

/** An answer that arrives when the test says so. */
function late<Answer>() {
  // The empty function only satisfies the type checker until the promise exists. A Promise runs
  // its executor synchronously, so `arrive` is already the real `resolve` when `late` returns.
  let arrive = (_: Answer) => {};
  const answer = new Promise<Answer>((resolve) => {
    arrive = resolve;
  });
  // `reply` hands out the same promise whenever it is called, so a request stays open until the
  // test calls `arrive`. That one resolves it and then waits for `settled()`, so a test can check
  // the outcome right after awaiting it.
  return {
    reply: () => answer,
    arrive: (value: Answer) => {
      arrive(value);
      return settled();
    },
  };
}

it("whoever goes back while a time is booked finds the others at once, and none that it excludes", async () => {
  const app = await opened();
  // Both start at 09:15 and differ in their resource. Only the one with resource 8, "s3", may be
  // left at the end; its twin with the default resource has to vanish together with the booked
  // "s1".
  const others = [slotAt("2026-03-28 09:15"), slotAt("2026-03-28 09:15", { id: "s3", resourceid: "8" })];
  const before = app.store.getState().availabilities.rawResponse;
  // The answers already in the store are handed over again together with the new one, since "s1"
  // and "s2" have to be in the list as well.
  app.store.dispatch(searches.main.setAnswers([...before, found(others)]));
  const answer = late<ReturnType<typeof accepted>>();
  app.replies["POST reservations"] = answer.reply;
  const times = () =>
    app.store
      .getState()
      .availabilities.rawResponse.flatMap(slotsOf)
      .map(({ id }) => id);
  await app.book();
  // The route is changed while the POST is still open, which is the moment the patient goes back.
  // The list has to be there already, without a search running.
  app.page.route = "availabilities/query/activityid%3D12";
  expect(app.store.getState().isSearching).toBe(false);

  // The time itself leads back to the booking, without asking whether it is free.
  const shown = vi.spyOn(app.KIV, "trigger");
  // A spy from `vi.spyOn` still calls the real method, so the app reacts to the event as usual
  // while the call is recorded. The count of one POST afterwards shows that going back to "s1" did
  // not book it a second time.
  await app.store.dispatch(selectAvailability(app.KIV, "s1"));
  expect(shown).toHaveBeenCalledWith("availabilities:summary", "s1");
  expect(app.posts()).toHaveLength(1);

  // Only now is the booking known to have succeeded, and the list is checked after that: "s1" and
  // the 09:15 on the same resource are gone, "s2" and "s3" remain.
  await answer.arrive(accepted());
  expect(times()).toEqual(["s2", "s3"]);
});

describe("another slot that the patient opens", () => {
  it("waits until it is known what has become of the booking before it", async () => {
    const app = await opened();
    const answer = late<ReturnType<typeof refused>>();
    app.replies["POST reservations"] = answer.reply;
    await app.book();
    await app.open({}, "s2");
    // "s2" has been opened, yet the store must still hold "s1" in its sending step. Switching
    // earlier would let the answer for "s1" land on the form for "s2".
    expect(app.store.getState()).toMatchObject({ id: "s1", bookingStep: "sending" });
    await answer.arrive(refused("VELQUIN_MAX_RES_BOOKED_ONLINE"));
    expect(app.store.getState()).toMatchObject({ id: "s2", bookingStep: "form", loader: false });
    // Nobody is taken away from the new one.
    expect(app.visits).toEqual([]);
    // The patient is still told, once, that the first booking was refused, although the form on
    // screen is now another one.
    expect(app.alerts).toHaveLength(1);
  });

  it("also in another search, and leads to the appointment that was made", async () => {
    const app = await opened();
    const answer = late<ReturnType<typeof accepted>>();
    app.replies["POST reservations"] = answer.reply;
    await app.book();
    // Coming back with another activity gives a new store, which does not know the open booking
    // from its own state. It has to stay empty, with no slot selected, until the answer is there.
    const next = await app.comeBack({ activityid: "13" }, "s2");
    expect(next.getState()).toMatchObject({ id: null, selectedAvailabilities: [] });
    // The page waits for the answer that is under way and does not ask the platform for a list of
    // appointments to find out.
    expect(app.sent.filter(({ path, method }) => method === "GET" && path === "reservations")).toEqual([]);
    await answer.arrive(accepted());
    expect(app.visits[0]?.[0]).toBe("900");
    expect(app.posts()).toHaveLength(1);
  });

  it("ends the wait for a crowded platform", async () => {
    // Up to two retries are allowed here, so the first refusal alone does not end the attempt. The
    // dialog being closed and the count staying at one POST show that opening "s2" has ended the
    // wait.
    const insert_reservation = { enableRetryClient: 1, maxRetryClientAttempts: 2 };
    const app = await opened({ apiConcurrentTroughputLimit: { insert_reservation } });
    app.replies["POST reservations"] = refused("VELQUIN_MAX_API_THROUGHPUT_REACHED");
    await app.book();
    await app.open({}, "s2");
    expect(app.store.getState()).toMatchObject({ bookingStep: "form", retryInsertReservation: { showDialog: false } });
    expect(app.posts()).toHaveLength(1);
  });

  // The flag decides how the first booking ends: with 0 it reaches the step "booked", with 1 the
  // patient is "away". Neither end may block the next slot.
  it.each([
    ["after a booking", 0, "booked"],
    ["instead of storing a card", 1, "away"],
  ] as const)("can be booked %s", async (_, payment_method_required, step) => {
    const app = await opened();
    app.store.dispatch(updateSelectedAvailability({ id: "412", data: { payment_method_required } }));
    app.replies["POST reservations"] = accepted();
    await app.book();
    expect(app.step()).toBe(step);
    await app.open({}, "s2");
    await app.book();
    // The last POST is looked at, not the number of them, so the check does not depend on what the
    // first booking sent. 10:00 is the start of "s2".
    expect(app.posts().at(-1)?.data.startTime).toBe("10:00");
  });

  it("does not get the coupon that was being checked for the one before", async () => {
    const app = await opened();
    const answer = late<object & { result: "OK" }>();
    app.replies["POST coupons/_validate"] = answer.reply;
    // Not awaited on purpose: the validation cannot finish before `answer.arrive` is called
    // further down, so an `await` here would hang the test.
    void app.store.dispatch(validateCoupon(app.KIV, "TEN"));
    await app.open({}, "s2");
    await answer.arrive({ result: "OK", return: { couponid: "c1", online_activityPrice: 1 } } as { result: "OK" });
    // The late answer has two ways to do harm, and both are checked: it could leave the coupon
    // field loading, or put `couponid` on "s2", for which nobody entered the code.
    expect(app.store.getState()).toMatchObject({ previousAvailability: null, coupon: { isLoading: false } });
    expect(app.store.getState().selectedAvailabilities[0]).not.toHaveProperty("couponid");
  });
});

// The last column is the coupon expected on the slot visited second. After that visit "s2" is
// opened once more, and the coupon must be back in all three cases, also after "s3", where it was
// not in use.
it.each([
  ["is asked about again after a reload", "s2", "c1"],
  ["is asked about again at another time", "s1", "c1"],
  ["waits unused at a time whose page shows none", "s3", undefined],
])("a coupon in use %s", async (_, id, couponid) => {
  const app = await opened();
  const paid = { ...slot(), activityPrice: 48, payment_required: 1 };
  // Same price and payment rule as the others, but the price is hidden by the insurance. Such a
  // page shows no coupon, so one in use elsewhere must not be applied there unseen.
  const byInsurance = slotAt("2026-03-28 11:00", { ...paid, id: "s3", insurance_isHiddenPrice: 1 });
  let store = withSlots(app, paid, slotAt("2026-03-28 10:00", { ...paid, id: "s2" }), byInsurance);
  app.replies["POST coupons/_validate"] = { result: "OK", return: { couponid: "c1", online_activityPrice: 1 } };
  // The booking is kept from the current store before `comeBack` replaces it; the other way round
  // there would be nothing to restore. `store` is reassigned so that the next visit keeps the
  // state of the latest page and not of the first one.
  const visit = async (time: string) => {
    store.dispatch(keepBooking(app.KIV));
    store = await app.comeBack({ activityid: "12" }, time);
    return store.getState().selectedAvailabilities[0]?.couponid;
  };
  await visit("s2");
  await store.dispatch(validateCoupon(app.KIV, "TEN"));
  expect(await visit(id)).toBe(couponid);
  expect(await visit("s2")).toBe("c1");
});

// The visit already costs 45 after its own discount. A coupon price of 48 or 45 is turned down,
// the price stays 45 and an error is set; 40 is lower, so "c1" is taken and the price becomes 40.
// An equal price does not count as cheaper.
it.each([
  ["dearer", 48, undefined],
  ["no cheaper", 45, undefined],
  ["cheaper", 40, "c1"],
])("a coupon that makes a discounted visit %s leads to the lower price", async (_, price, couponid) => {
  const app = await opened();
  const chosen = () => app.store.getState().selectedAvailabilities[0];
  const discounted = { activityPrice: 50, discounted_amount: 10, online_activityPrice: 45 };
  app.store.dispatch(updateSelectedAvailability({ id: chosen()?.client_availabilityid ?? "", data: discounted }));
  const coupon = { couponid: "c1", discounted_amount: 2, online_activityPrice: price };
  app.replies["POST coupons/_validate"] = { result: "OK", return: coupon };
  void app.store.dispatch(validateCoupon(app.KIV, "TEN"));
  await settled();
  expect(chosen()).toMatchObject({ online_activityPrice: Math.min(price, 45) });
  // Coupon and error are compared as a pair: an error has to be there exactly when no coupon was
  // applied.
  expect([chosen()?.couponid, app.store.getState().coupon.error]).toEqual([couponid, !couponid]);
});

it("an answer goes along to another time, but not to a place that asks in its own way", async () => {
  // Both variants offer the same two options and differ only in their order. That is enough to
  // count as another way of asking.
  const question = (options: string) => ({
    customsReservationConfigurations: { custom_0: { enabled: 1, policy: 2, properties: { type: 2, options } } },
  });
  // Settings by area are looked up under the database name, which is why `getDbName` returns
  // "clinic" below. Area 9 has its own version of `custom_0`; areas 3 and 4 fall back to the
  // general one.
  const areasConfigurations = { clinic: { 9: question("No,Yes") } };
  const app = await opened({ ...question("Yes,No"), areasConfigurations }, { getDbName: () => "clinic" });
  const openAt = async (id: string, areaid: string) => {
    // The old store is dropped first, so that an answer found afterwards comes from what
    // `keepBooking` has kept and not from leftover state.
    app.KIV.AvailabilitiesApp.store = undefined;
    const store = withSlots(app, slot({ id, areaid, res_custom_policy: ["custom_0"] }));
    await app.open({ activityid: "12" }, id);
    return store;
  };
  const store = await openAt("s1", "3");
  store.dispatch(setCustomFields({ id: "412", name: "custom_0", data: "Yes" }));
  store.dispatch(keepBooking(app.KIV));
  const answerAt = async (id: string, areaid: string) => {
    const { bookingData } = (await openAt(id, areaid)).getState();
    // What was found is read before this, and the booking is kept again here, so the next place is
    // opened from the state of this one and not from that of the first.
    app.KIV.AvailabilitiesApp.store?.dispatch(keepBooking(app.KIV));
    return bookingData.customFields?.["412"]?.custom_0?.data;
  };
  // The elements are awaited one after the other. "Yes" was given in area 3, goes along to area 4,
  // and is null in area 9, which asks differently.
  expect([await answerAt("s2", "4"), await answerAt("s3", "9")]).toEqual(["Yes", null]);
});

it("on a portal, the consent to one clinic's terms is none to another's", async () => {
  const app = await opened({ isPortal: 1, portal2privacy: 1 });
  // Reports the consent found on opening, and only then gives it and keeps the booking. So a
  // result of true can only come from an earlier call: the first visit to "north" finds false, the
  // second true, and "south" false although consent was given twice before.
  const isAgreedAt = async (id: string, member_name: string) => {
    app.KIV.AvailabilitiesApp.store = undefined;
    const store = withSlots(app, slot({ id, member_name }));
    await app.open({ activityid: "12" }, id);
    const { data } = store.getState().bookingData.privacy ?? {};
    store.dispatch(setPrivacy(true));
    store.dispatch(keepBooking(app.KIV));
    return data;
  };
  const agreed = [await isAgreedAt("s3", "north"), await isAgreedAt("s4", "north"), await isAgreedAt("s5", "south")];
  expect(agreed).toEqual([false, true, false]);
});

it.each([
  ["the same time", "s1"],
  ["another one", "s2"],
])("contacts of the profile are taken from there again for %s, and what was typed stays", async (_, id) => {
  // The phone is left as the profile filled it in, while the email is typed over. When both change
  // in the profile, the phone follows to "+392" and the typed email stays.
  const asked = { addReservationAdditionalFields: { communicationPhone: 1, communicationEmail: 1 } };
  const app = await opened(asked, {}, { phone: "+391" });
  app.store.dispatch(setContactEmail("leo@demo.example"));
  app.store.dispatch(keepBooking(app.KIV));
  Object.assign(app.fields, { phone: "+392", email: "new@demo.example" });
  const { communication_phone, communication_email } = (await app.comeBack({}, id)).getState().bookingData;
  expect([communication_phone?.data, communication_email?.data]).toEqual(["+392", "leo@demo.example"]);
});

// The patient has chosen "BOOK" at the first time. With `payment_required` 1 that choice is still
// possible at "s2" and stays; with 2 it is not, and the mode becomes "PAY".
it.each([
  ["stays chosen", 1, "BOOK"],
  ["gives way where that time is paid in advance", 2, "PAY"],
])("paying at the clinic, at another time, %s", async (_, payment_required, mode) => {
  const app = await opened();
  app.store.dispatch(setBookingMode("BOOK"));
  app.store.dispatch(keepBooking(app.KIV));
  app.KIV.AvailabilitiesApp.store = undefined;
  const store = withSlots(app, slot({ id: "s2", payment_required, activityPrice: 20 }));
  await app.open({ activityid: "12" }, "s2");
  expect(store.getState().bookingMode).toBe(mode);
});

describe("another person", () => {
  // The third value is the coupon expected for the second person, the fourth whether an error is
  // shown. The first person has "c1" in both cases.
  it.each([
    ["as well", { result: "OK" as const, return: { couponid: "c2", online_activityPrice: 8 } }, "c2", false],
    ["no longer", refused("VELQUIN_COUPON"), undefined, true],
  ])("gets the coupon only if it holds for that one %s", async (_, answer, couponid, error) => {
    const app = await opened();
    app.replies["POST coupons/_validate"] = { result: "OK", return: { couponid: "c1", online_activityPrice: 1 } };
    void app.store.dispatch(validateCoupon(app.KIV, "TEN"));
    await settled();
    app.replies["POST coupons/_validate"] = answer;
    // The coupon has to disappear at once, before the platform has answered for the new person.
    // Otherwise "6" could book at a price that was granted to somebody else. The reply is
    // exchanged before this line because the change of patient itself asks again, with the same
    // code.
    app.store.dispatch(selectPatient(app.KIV, "6"));
    expect(app.store.getState().selectedAvailabilities[0]).not.toHaveProperty("couponid");
    await settled();
    expect(app.posts().at(-1)?.data).toMatchObject({ code: "TEN", userid: "6" });
    expect(app.store.getState().selectedAvailabilities[0]?.couponid).toBe(couponid);
    expect(app.store.getState().coupon.error).toBe(error);
  });

  it("has a card and a questionnaire of their own, which are there again for whoever goes back to them", async () => {
    const question = (type: number) => ({ enabled: 1, policy: 1, properties: { type } });
    const app = await opened({ customsReservationConfigurations: { custom_0: question(0), custom_1: question(5) } });
    const asked = { res_custom_policy: ["custom_0", "custom_1"], res_custom_survey_field: { custom_1: "77" } };
    app.KIV.AvailabilitiesApp.store = undefined;
    // `withSlots` returns a new store, and the steps below use `app.store`, so the one from
    // `opened()` has to be replaced.
    Object.assign(app, { store: withSlots(app, slot({ ...asked, insurance_card_auth_enabled: 1 })) });
    await app.open();
    app.store.dispatch(setBookingUserId(null));
    app.store.dispatch(setCustomFields({ id: "412", name: "custom_0", data: "a" }));
    // Gives three values in a fixed order: the plain answer, the questionnaire and the card
    // number. The plain answer goes along from person to person; the other two belong to one
    // person.
    const given = ({ bookingData }: AvailabilitiesState) => {
      const fields = bookingData.customFields?.["412"];
      return [fields?.custom_0?.data, fields?.custom_1?.data, bookingData.insurance_card_number?.data];
    };
    app.store.dispatch(setInsuranceCardNumber("111"));
    // Answer and card were entered while no patient was chosen, so the first one chosen takes both
    // over.
    app.store.dispatch(selectPatient(app.KIV, "5"));
    expect(given(app.store.getState())).toEqual(["a", null, "111"]);
    app.store.dispatch(setCustomFields({ id: "412", name: "custom_1", data: { pain: 7 } }));
    app.store.dispatch(selectPatient(app.KIV, "6"));
    expect(given(app.store.getState())).toEqual(["a", null, ""]);
    // The whole request is searched as text, so an answer or card of the other person is noticed
    // under whatever field it might be sent.
    expect(JSON.stringify(buildRequests(app.KIV, app.store.getState()))).not.toMatch(/pain|111/);
    // The page is loaded anew before the slip is noticed.
    app.store.dispatch(keepBooking(app.KIV));
    const store = await app.comeBack({ activityid: "12", userid: "6" });
    store.dispatch(selectPatient(app.KIV, "5"));
    // After the reload "5" gets questionnaire and card back, and "6" again finds neither. What was
    // kept is therefore filed by person and not just for the last one chosen.
    expect(given(store.getState())).toEqual(["a", { pain: 7 }, "111"]);
    store.dispatch(selectPatient(app.KIV, "6"));
    expect(given(store.getState())).toEqual(["a", null, ""]);
  });

  // The card 111 was entered at a slot with insurance "2". At "s2" it is offered again if that
  // slot has insurance "2" too, and left empty for "3". The note "Knee" does not depend on the
  // insurance and comes back both times.
  it.each([
    ["with the same insurance", "2", "111"],
    ["with another one", "3", ""],
  ])("whom staff choose again %s finds the card that belongs to it", async (_, insuranceid, number) => {
    const app = await opened({}, { isAdminLoggedIn: () => true });
    const openAt = async (id: string, paid: string) => {
      app.KIV.AvailabilitiesApp.store = undefined;
      const store = withSlots(app, slot({ id, insuranceid: paid, insurance_card_auth_enabled: 1 }));
      await app.open({ activityid: "12" }, id);
      store.dispatch(selectStaffsPatient(app.KIV, "6"));
      return store;
    };
    const before = await openAt("s1", "2");
    before.dispatch(setInsuranceCardNumber("111"));
    before.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    // There is no `keepBooking` in this test. Deselecting the patient is the step after which card
    // and note must be found again, although `openAt` then starts with a new store.
    before.dispatch(selectStaffsPatient(app.KIV, null));
    const { insurance_card_number, summary } = (await openAt("s2", insuranceid)).getState().bookingData;
    expect([insurance_card_number?.data, summary?.["412"]?.data]).toEqual([number, "Knee"]);
  });

  // The second value is the patient who was set when the note was written. A note written about
  // "5" must not reach "6"; one written with nobody chosen goes to whoever is chosen next.
  it.each([
    ["nothing that staff noted about the patient before", "5", ""],
    ["what staff noted before they chose anybody", null, "Allergic to latex"],
  ])("gets %s", async (_, before, note) => {
    const app = await opened({}, { isAdminLoggedIn: () => true });
    const noted = makeBookingField("Allergic to latex");
    // The same text is put into a custom field as well, because notes can sit there too and have
    // to follow the same rule.
    const answers = { custom_0: makeBookingField<unknown>("Allergic to latex", { type: 0 }) };
    app.store.dispatch(setBookingData({ userid: before, summary: { 412: noted }, customFields: { 412: answers } }));
    // A document is there only in the case with an earlier patient, and it has to be gone after
    // the change like the note.
    app.store.dispatch(restoreDocuments(note ? [] : [{ downloadid: "1", token: "", id: "custom_1" }]));
    app.store.dispatch(selectStaffsPatient(app.KIV, null));
    app.store.dispatch(selectStaffsPatient(app.KIV, "6"));
    const { bookingData, uploadDocument } = app.store.getState();
    expect(bookingData.summary?.["412"]?.data).toBe(note);
    expect(bookingData.customFields?.["412"]?.custom_0?.data ?? "").toBe(note);
    expect(uploadDocument.documents.data).toEqual([]);
  });

  it.each([
    ["in a visit of their own", "", ""],
    ["who was added to the family for this visit", "availabilities", "Knee"],
  ])("%s finds what was written about the one before: %s", async (_, anchorPage, note) => {
    const app = await opened();
    app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    app.store.dispatch(keepBooking(app.KIV));
    // This mark tells the two cases apart. With "availabilities" the new person was added in the
    // middle of this visit, so the note moves along; without it the person starts with an empty
    // form.
    app.KIV.localStorage.set({ anchorPage });
    const back = await app.comeBack({ activityid: "12", userid: "6" });
    expect(back.getState().bookingData.summary?.["412"]?.data).toBe(note);
  });

  // Only the first case returns to the same slot, with no patient named and within the same
  // search. Changing one of these three is enough to lose the note, since staff may by then be
  // talking to somebody else.
  it.each([
    ["in the same form", undefined, "s1", false, "Knee"],
    ["at another time, perhaps for another caller", undefined, "s2", false, ""],
    ["for the next caller", "6", "s1", false, ""],
    ["after a new search", undefined, "s1", true, ""],
  ])("what staff write before they choose a patient is found %s", async (_, userid, id, isNewSearch, note) => {
    const app = await opened({}, { isAdminLoggedIn: () => true });
    // The user is set to null before the note is written, so that the note belongs to nobody yet.
    // The other booking data is spread in because it has to survive.
    app.store.dispatch(setBookingData({ ...app.store.getState().bookingData, userid: null }));
    app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    app.store.dispatch(keepBooking(app.KIV));
    if (isNewSearch) forgetLastSearch(app.KIV);
    const back = await app.comeBack({ activityid: "12", userid }, id);
    // Comparing the list of values also checks that there is exactly one note field, which is
    // empty when nothing was found.
    expect(Object.values(back.getState().bookingData.summary ?? {}).map(({ data }) => data)).toEqual([note]);
  });

  it("is booked for only by the own family, whatever the address says", async () => {
    const app = await opened();
    await app.open({ userid: "6" });
    expect(app.store.getState().bookingData.userid).toBe("6");
    // "6" belongs to the family and is accepted, "99" does not. The form then falls back to "5",
    // the user who is logged in, instead of keeping "6" from the address before.
    await app.open({ userid: "99" });
    expect(app.store.getState().bookingData.userid).toBe("5");
  });

  it("named by the address wins over the one whom staff have chosen before", async () => {
    const app = await opened({}, { isAdminLoggedIn: () => true });
    const patient = { firstRow: "Ana", secondRow: "", memberid: "5", raw: { memberid: "5" } };
    app.store.dispatch(setSelectedUser(patient));
    // Unlike a patient, staff may open the page for "99". The earlier choice has to be cleared
    // along with it, or the form would show one patient and book for another.
    await app.open({ userid: "99" });
    expect(app.store.getState()).toMatchObject({
      bookingData: { userid: "99" },
      searchPatient: { selectedUser: null },
    });
  });
});

it("finds the appointment when the time is taken by the same person, in another window", async () => {
  const app = await opened();
  const mine = {
    resid: "900",
    memberid: "5",
    is_pending: 0,
    start_date: "28/03/2026",
    startTime: "09:00",
    activityid: "12",
    resourceid: "7",
  };
  app.replies["POST reservations"] = refused("VELQUIN_RESERVATION_CONFLICT");
  // The refusal alone does not say who holds the slot, so the person's appointments are fetched.
  // This one agrees in person, day, time, activity and resource, though its day is written
  // 28/03/2026, and the patient is led to it.
  app.replies["GET reservations"] = { result: "OK", return: { results: [mine] } };
  await app.book();
  expect(app.visits[0]?.slice(0, 2)).toEqual(["900", "5"]);
});

it("does not end in a waiting page, whatever the platform writes beside a refusal", async () => {
  const app = await opened();
  // The refusal carries a `return` beside its error, as a successful answer does. It must still be
  // handled as a refusal: the form is back, nothing is loading, and one alert is shown.
  app.replies["POST reservations"] = refused("VELQUIN_VALIDATION_ERROR", { return: "" });
  await app.book();
  expect(app.store.getState()).toMatchObject({ loader: false, bookingStep: "form" });
  expect(app.alerts).toHaveLength(1);
});

/**
 * The number is written in lower case and with a space on purpose. Profiles in the tests below
 * have "ANNA1", which has to count as the same one.
 */
const PRESCRIPTION = { prescription_code: "050A1", user_idnumber: "ann a1" };

// The two middle columns are the patient named by the link and the document of the logged-in user.
// "LEO6" is comparable and different, so the prescription stays out. "YA123" differs too, but with
// `idtype` "3" it is a passport, which proves nothing about the number on the prescription, so
// that one goes along.
it.each([
  ["its own patient", "5", { idnumber: "ANNA1" }, PRESCRIPTION],
  ["nobody else, though a link names that one", "6", { idnumber: "ANNA1" }, {}],
  ["nobody whose number is another", "5", { idnumber: "LEO6", idtype: "1" }, {}],
  ["somebody of whom only a passport is known", "5", { idnumber: "YA123", idtype: "3" }, PRESCRIPTION],
])("a prescription goes with %s", async (_, userid, document, expected) => {
  // The clinic need not let patients book for their family.
  const app = bookingKiv({ allowFamilies: 0 }, {}, document);
  const store = withSlots(app, slot({ insurance_prescription_code_enabled: 1 }));
  app.KIV.AvailabilitiesApp.searchObject?.set({ prescription_code: "050A1", user_idnumber: "ann a1" });
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: { userid } });
  await settled();
  app.replies["POST reservations"] = accepted();
  void store.dispatch(book(app.KIV));
  await settled();
  const { data } = app.sent.find(({ method }) => method === "POST") ?? {};
  expect(data).toMatchObject({ userid });
  // Only the two prescription keys are picked and compared exactly, so an empty object means that
  // neither was sent.
  expect(pickKeys(data ?? {}, ["prescription_code", "user_idnumber"])).toEqual(expected);
  // The rule that decides whether the prescription pays has to agree with what was really sent.
  expect(isPaidByPrescription(app.KIV, store.getState())).toBe("prescription_code" in expected);
});

// The last column is what the request must contain, apart from the correction made below. An
// insurance that takes none still gets the code, but not the id number; a prescription for
// activity 13 leaves the field empty at this slot for 12.
it.each([
  ["in the search", 1, "12", PRESCRIPTION],
  ["on its own page", 1, "12", PRESCRIPTION],
  ["in the search, for an insurance that takes none", 0, "12", { prescription_code: "050A1" }],
  ["on its own page, for an insurance that takes none", 0, "12", { prescription_code: "050A1" }],
  ["on its own page, for another service", 1, "13", { prescription_code: "" }],
] as const)(
  "the number of a prescription typed %s is not asked for again",
  async (place, isTaken, covered, expected) => {
    // Because of this setting the code is expected even where the insurance takes none. The next
    // test leaves it out and expects neither code nor number in that case.
    const settings = { prescriptionPolicy: { kivCode: 1 } };
    const app = bookingKiv(settings, {}, { idnumber: "ANNA1" });
    const store = withSlots(app, slot({ activityid: "12", insurance_prescription_code_enabled: isTaken }));
    // A prescription can come from two sources: the search itself, or the separate prescription
    // search, which also lists the services it covers.
    if (place.startsWith("in the search")) app.KIV.AvailabilitiesApp.searchObject?.set(PRESCRIPTION);
    else setPrescriptionSearch(app.KIV, { ...PRESCRIPTION, activities: [{ activityid: covered }] });
    void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: {} });
    await settled();
    const typed = () => store.getState().bookingData.prescription_code?.data;
    const own = expected.prescription_code;
    expect(typed()).toBe(own);
    // The code belongs to the patient whose number matches. It is emptied for "6" and is back for
    // "5" without being typed again.
    store.dispatch(selectPatient(app.KIV, "6"));
    expect(typed()).toBe("");
    store.dispatch(selectPatient(app.KIV, "5"));
    expect(typed()).toBe(own);
    // What is corrected there is what counts.
    const corrected = own && "050A2";
    store.dispatch(setPrescriptionCode(corrected));
    app.replies["POST reservations"] = accepted();
    void store.dispatch(book(app.KIV));
    await settled();
    const { data } = app.sent.find(({ method }) => method === "POST") ?? {};
    const sent = { ...expected, prescription_code: corrected };
    expect(pickKeys(data ?? {}, ["prescription_code", "user_idnumber"])).toEqual(sent);
  },
);

it.each([
  ["is used up where its insurance pays", 1, PRESCRIPTION],
  ["stays valid where the patient pays alone", 0, {}],
] as const)("a prescription %s", async (_, isTaken, expected) => {
  const app = bookingKiv({}, {}, { idnumber: "ANNA1" });
  const store = withSlots(app, slot({ activityid: "12", insurance_prescription_code_enabled: isTaken }));
  setPrescriptionSearch(app.KIV, { ...PRESCRIPTION, activities: [{ activityid: "12" }] });
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: {} });
  await settled();
  // Asked before booking, since this is what the patient is told beforehand: the prescription is
  // unused exactly when the insurance does not take it.
  expect(isPrescriptionUnused(app.KIV, store.getState().selectedAvailabilities)).toBe(!isTaken);
  app.replies["POST reservations"] = accepted();
  void store.dispatch(book(app.KIV));
  await settled();
  const { data = {} } = app.sent.find(({ method }) => method === "POST") ?? {};
  expect(pickKeys(data, ["prescription_code", "user_idnumber"])).toEqual(expected);
  // After booking, the kept prescription has a service marked as booked only if it was sent.
  // Marked wrongly, it could no longer be used for the visit it was meant for.
  expect(keptPrescription(app.KIV)?.activities?.some(isBooked)).toBe(Boolean(isTaken));
});

// The search is made for "5" in all cases. An unknown number, here an empty one, is accepted only
// for that patient; for "6" it is no proof, so nothing is sent. "anna1" matches "ANN A1" despite
// case and space.
it.each([
  ["the patient who has its number", "6", "anna1", { prescription_code: "050A1", user_idnumber: "ANN A1" }],
  ["nobody with another one", "6", "LEO6", {}],
  ["the patient it was searched for, whose number nobody knows", "5", "", { prescription_code: "050A1" }],
  ["no other one whose number nobody knows", "6", "", {}],
])("staff book with a prescription for %s", async (_, memberid, idnumber, expected) => {
  const app = bookingKiv({}, { isAdminLoggedIn: () => true });
  const store = withSlots(app, slot({ insurance_prescription_code_enabled: 1 }));
  app.KIV.AvailabilitiesApp.searchObject?.set({ prescription_code: "050A1", user_idnumber: "ANN A1" });
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: { userid: "5" } });
  await settled();
  // The patient's record is put into the store before the patient is selected, because its
  // `idnumber` is what the prescription is compared with.
  store.dispatch(setSelectedUser({ firstRow: "", secondRow: "", memberid, raw: { memberid, idnumber } }));
  store.dispatch(selectStaffsPatient(app.KIV, memberid));
  // The patient's record was opened, and leads back here.
  store.dispatch(keepBooking(app.KIV));
  app.KIV.localStorage.set({ anchorPage: "availabilities" });
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: { userid: memberid } });
  await settled();
  app.replies["POST reservations"] = accepted();
  void store.dispatch(book(app.KIV));
  await settled();
  const { data } = app.sent.find(({ method }) => method === "POST") ?? {};
  expect(data).toMatchObject({ userid: memberid, ...expected });
  // `toMatchObject` ignores additional keys, so with an empty expectation it would pass even if
  // the code had been sent. Its absence needs a check of its own.
  expect("prescription_code" in (data ?? {})).toBe("prescription_code" in expected);
});

/** Staff put a visit together that a request's link has opened. */
function answeringKiv() {
  const custom_0 = { enabled: 1, policy: 1, properties: { type: 0 } };
  const app = bookingKiv({ customsReservationConfigurations: { custom_0 } }, { isAdminLoggedIn: () => true });
  // Both entries get the same id: the request that is open, and the one that belongs to the
  // current call. Tests call this again to move on to another request.
  const answer = (booking_requestid: string) =>
    app.KIV.localStorage.set({ openRequest: { booking_requestid }, requestOfCall: { booking_requestid } });
  // Request "9" is stored before the slots and the store are set up, so it is there from the
  // start.
  answer("9");
  return { ...app, answer, store: withSlots(app, slot({ res_custom_policy: ["custom_0"] })) };
}

// `choices` are the decisions staff take in turn: false means the visit is for something else,
// true that it answers the request. The last one counts, so false followed by true gives the same
// result as no decision at all.
it.each([
  ["with the visit that its link has opened", [], ["Penicillin", "9"]],
  ["not with one for something else", [false], [undefined, undefined]],
  ["with one that they had taken for something else", [false, true], ["Penicillin", "9"]],
])("staff answer a request from the website %s", async (_, choices, expected) => {
  const { KIV, replies, sent, store } = answeringKiv();
  // Staff choose while the platform is still being asked.
  replies["GET booking_requests/9"] = () =>
    pause(1000).then(() => ({ result: "OK", return: { custom_0: "Penicillin" } }));
  replies["POST reservations"] = accepted();
  void showBookingSummary(KIV, { id: "s1", isMultiple: false, querystring_obj: { userid: "5" } });
  await settled();
  store.dispatch(selectStaffsPatient(KIV, null));
  store.dispatch(selectStaffsPatient(KIV, "6"));
  for (const isAnswered of choices) {
    chooseRequest(KIV, { booking_requestid: "9" }, isAnswered);
    // Not awaited, so the second decision can be taken while the first is still being followed. An
    // outcome that arrives late must not overrule the newer one.
    void store.dispatch(followRequest(KIV));
  }
  await settled();
  void store.dispatch(book(KIV));
  await settled();
  const { data } = sent.find(({ method }) => method === "POST") ?? {};
  expect([data?.custom_0, data?.booking_requestid]).toEqual(expected);
  // A booked request is done and no longer open. One that the visit did not answer has to stay, so
  // that staff can still deal with it.
  expect(KIV.localStorage.has("openRequest")).toBe(expected[1] === undefined);
});

it("what one request from the website has answered is never booked for another whose answers do not come", async () => {
  const { KIV, replies, answer, store } = answeringKiv();
  replies["GET booking_requests/9"] = { result: "OK", return: { custom_0: "Penicillin" } };
  replies["GET booking_requests/10"] = { result: "ERROR" };
  const follow = () => store.dispatch(followRequest(KIV));
  // Returns the answer of the first service together with the flag that says whether the request's
  // answers are lacking.
  const told = () => {
    const { customFields, lacksAnswers } = store.getState().bookingData;
    return [Object.values(customFields ?? {})[0]?.custom_0?.data, lacksAnswers];
  };
  void showBookingSummary(KIV, { id: "s1", isMultiple: false, querystring_obj: { userid: "5" } });
  await settled();
  expect(told()).toEqual(["Penicillin", false]);
  // The same request now fails. What it had answered before is still its own, so "Penicillin"
  // stays and nothing counts as lacking.
  replies["GET booking_requests/9"] = { result: "ERROR" };
  await follow();
  expect(told()).toEqual(["Penicillin", false]);
  answer("10");
  // For request "10" the answer of "9" has to go, and the flag is set. The second round makes sure
  // that another failed try neither brings the old answer back nor clears the flag.
  for (let tries = 0; tries < 2; tries++) {
    await follow();
    expect(told()).toEqual([null, true]);
  }
});

it("a request from the website waits while the booking of an earlier caller is answered", () => {
  const { KIV, store } = answeringKiv();
  // The booking that becomes known here is for "6", from a call before this one. Remembering it
  // clears up after that caller only, so `requestOfCall` has to remain.
  rememberBooked(KIV, { ...store.getState(), bookingData: { userid: "6" } }, ["900"]);
  expect(KIV.localStorage.has("requestOfCall")).toBe(true);
});

it.each([
  ["goes with its booking, however late that is known", "s1", false],
  ["of the next visit stays, when an earlier booking is known", "s2", true],
])("what staff have written %s", (_, id, stays) => {
  const app = bookingKiv({}, { isAdminLoggedIn: () => true });
  const state = { ...withSlots(app, slot()).getState(), id: "s1", bookingData: { userid: "6" } };
  // The name is made of the kind, the patient and the services, not of the slot. Two visits of "6"
  // for the same service therefore share it, and only the kept `id` can tell them apart.
  const name = nameOfWritten(app.KIV, "booking", "6", [state.selectedAvailabilities[0]?.activityid]) ?? "";
  keepWritten(app.KIV, name, { id }, []);
  // The booking is for "s1". Text written at "s1" went with it and is removed; text written at
  // "s2" belongs to the next visit and stays, although it has the same name.
  rememberBooked(app.KIV, state, ["900"], false);
  expect(findWritten(app.KIV, name) !== undefined).toBe(stays);
});

it.each([
  ["its own patient, who has to bring it", "ANN A1", [true, false]],
  ["another patient", "LEO6", [false, true]],
])("a set of services says that it is booked without the prescription, also for %s", (_, idnumber, expected) => {
  const app = bookingKiv({}, { isAdminLoggedIn: () => true });
  app.KIV.AvailabilitiesApp.searchObject?.set({ prescription_code: "050A1", user_idnumber: "ANN A1" });
  const selectedUser = { firstRow: "", secondRow: "", memberid: "6", raw: { memberid: "6", idnumber } };
  // Of the two services only "s2" has an insurance that takes a prescription, so the set as a
  // whole is booked without it.
  const state = {
    ...withSlots(app, slot()).getState(),
    isMultiple: true,
    selectedAvailabilities: [slot(), slot({ id: "s2", insurance_prescription_code_enabled: 1 })],
    bookingData: { userid: "6" },
  };
  const chosen = { ...state, searchPatient: { ...state.searchPatient, selectedUser } };
  // Exactly one of the two notices applies. With "ANN A1" the prescription is the patient's own
  // and merely left out; with "LEO6" it belongs to somebody else, and saying that it was left out
  // would mislead.
  expect([isPrescriptionLeftOut(app.KIV, chosen), isPrescriptionOfOther(app.KIV, chosen)]).toEqual(expected);
});
