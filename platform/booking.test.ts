// @vitest-environment node
import qs from "qs";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { type Platform, startPlatform } from "./start-platform.ts";
import { createTestClient, FRIDAY_MORNING, getRecord, getResults, type ResponseBody } from "./testing.ts";

/**
 * Ids and activityPrice are strings, while online_activityPrice and the timestamps, in seconds,
 * are numbers. The index signature lets tests read further fields, such as insuranceid or
 * portal_activityid, as unknown.
 */
interface Slot {
  id: string;
  start_date: string;
  startTime: string;
  start_datetime_timestamp: number;
  start_date_timestamp: number;
  end_datetime_timestamp: number;
  resourceid: string;
  areaid: string;
  activityid: string;
  activityPrice: string;
  online_activityPrice: number;
  reserved: number;
  machid: string;
  [field: string]: unknown;
}

let platform: Platform;
/**
 * The client takes a function instead of the platform itself, because the variable is still empty
 * here and gets a new value before each test.
 */
const { call, rest, signIn } = createTestClient(() => platform);

beforeEach(async () => {
  // Keeps the test output quiet: the app prints mistakes to console.error, and many tests provoke
  // refusals on purpose.
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Port 0 lets the system pick a free port. The clock stands still at one moment, so the fixed
  // dates in the searches below keep their meaning.
  platform = await startPlatform({ port: 0, skipsResponseVariants: true, now: () => new Date(FRIDAY_MORNING) });
});

afterEach(() => platform.close());

/**
 * Throws if the response holds no results, so a refused search fails the test here instead of
 * passing for an empty list.
 */
const getSlots = (response: ResponseBody): Slot[] =>
  (response.return as { results: { availabilities: Slot[] } }).results.availabilities;

const search = async (query: string, session = "") => getSlots(await rest("GET", `availabilities?${query}`, session));

/**
 * Stops with the query in the message, so that a test without a free slot doesn't fail later on an
 * undefined value.
 */
const findFirstSlot = async (query: string, session = ""): Promise<Slot> => {
  const [first] = await search(query, session);
  if (!first) throw new Error(`Nothing is free for ${query}.`);
  return first;
};

/**
 * Removes the slot's id and some descriptive fields, and sends the rest back as the booking. The
 * other fields are spread last, so a test can replace the default patient 1001 or any field of the
 * slot.
 */
const createBookingData = (
  { id: _, preparation, description, coupon, discount, payment_required, ...slot }: Slot,
  otherFields = {},
) => ({
  ...slot,
  userid: "1001",
  ...otherFields,
});

/**
 * A slot that is kept by the clinic goes to another resource, "reserved", than an ordinary one.
 */
const book = (session: string, slot: Slot, otherFields: object = {}) =>
  rest("POST", slot.reserved ? "reserved" : "reservations", session, createBookingData(slot, otherFields));

describe("the slot search", () => {
  it("returns one week of slots in order and with stable ids, for each insurance unless the search names one", async () => {
    const slots = await search("activityid=301&typologyid=&resourceid=&areaid=&start_date=&mergerType=B&distance=30");
    const starts = slots.map((slot) => slot.start_datetime_timestamp);
    // Sorts a copy, since sort works in place and would otherwise compare the array with itself.
    expect(starts).toEqual([...starts].sort((a, b) => a - b));
    expect(starts[0]).toBeGreaterThan(platform.clinic.wallSeconds());
    // The week, 604,800 seconds, is counted from the date of the first slot and not from its time
    // of day.
    expect((starts.at(-1) ?? 0) - (slots[0]?.start_date_timestamp ?? 0)).toBeLessThan(7 * 86_400);
    expect(new Set(slots.map((slot) => slot.id)).size).toBe(slots.length);
    expect(slots.every((slot) => /^[\w-]+$/.test(slot.id))).toBe(true);
    // This search omits the empty parameters of the first one and must still return equal slots,
    // ids included. That shows both that empty means not set and that ids don't change between
    // searches.
    expect(await search("activityid=301&areaid=1")).toEqual(slots.filter((slot) => slot.areaid === "1"));

    const laterSlots = await search("activityid=301&start_date=10/03/2026&minTime=600&maxTime=660");
    expect(laterSlots[0]?.start_date).toBe("10/03/2026");
    // The times are minutes after midnight: 600 is 10:00 and 660 is 11:00. Service 301 lasts 20
    // minutes, which gives the steps, and the upper limit itself is still included. The set is
    // needed because a time appears once for each insurance and doctor.
    expect([...new Set(laterSlots.map((slot) => slot.startTime))].sort()).toEqual(["10:00", "10:20", "10:40", "11:00"]);
    // A date far beyond the calendar gives an empty list, not an error.
    expect(await search("activityid=301&start_date=10/03/2028")).toEqual([]);
    const slotsWithInsurance = await search("activityid=301&insuranceid=2");
    // The search without an insurance contains the slots of insurance 2 unchanged, among those of
    // the others.
    expect(slots.filter((slot) => slot.insuranceid === "2")).toEqual(slotsWithInsurance);
    expect(slotsWithInsurance.length).toBeLessThan(slots.length);
  });

  it("omits booked slots, and slots that another active session has locked", async () => {
    const [patient, otherSession] = [await signIn("patient@demo.example"), await signIn("jacopo.villa@demo.example")];
    const slot = await findFirstSlot("activityid=301");
    const searchSlotIds = async (session: string) => (await search("activityid=301", session)).map((slot) => slot.id);
    // Sends a form-encoded body, as the app does.
    expect(await rest("POST", "availabilities/_lock", patient, qs.stringify(slot))).toMatchObject({ result: "OK" });
    // A lock hides the slot from other sessions only; its holder must still find it to finish the
    // booking.
    expect([
      (await searchSlotIds(patient)).includes(slot.id),
      (await searchSlotIds(otherSession)).includes(slot.id),
    ]).toEqual([true, false]);
    // A second session of the same patient, so that logging out ends this one and leaves the first
    // with its lock.
    const endedSession = await signIn("patient@demo.example");
    // Searched as the other patient, who can't see the slot locked above, so this is a different
    // one.
    const laterSlot = (await search("activityid=301", otherSession))[0];
    await rest("POST", "availabilities/_lock", endedSession, qs.stringify(laterSlot ?? {}));
    expect(await searchSlotIds(otherSession)).not.toContain(laterSlot?.id);
    // Logging out releases the lock, and the slot comes back for the others.
    await call("GET", `/json.php?fn=logout&sessionid=${endedSession}`);
    expect(await searchSlotIds(otherSession)).toContain(laterSlot?.id);
    expect(await rest("POST", "reservations", patient, qs.stringify(createBookingData(slot)))).toMatchObject({
      result: "OK",
    });
    // Unlike a lock, a booking removes the slot for the patient who made it too.
    expect(await searchSlotIds(patient)).not.toContain(slot.id);
  });

  it("returns reserved slots only to the front desk, and lets nobody else book them", async () => {
    const operator = await signIn("operator@demo.example");
    const patient = await signIn("patient@demo.example");
    // Both sessions ask for reserved slots with this same query, so the difference in the results
    // comes from the role alone.
    const query = "activityid=201&resourceid=302&return_reserved=1";
    expect((await search(query, patient)).some((slot) => slot.reserved)).toBe(false);
    const reservedSlot = (await search(query, operator)).find((slot) => slot.reserved);
    if (!reservedSlot) throw new Error("No time is kept.");
    // Service 201 asks custom_0. Answering it rules out a refusal for a missing answer and leaves
    // the conflict as the reason.
    expect(await book(patient, reservedSlot, { custom_0: "No" })).toMatchObject({
      exception: "VELQUIN_RESERVATION_CONFLICT",
    });
    // The operator gives no answer to custom_0 and still succeeds; a later test covers the setting
    // that changes this.
    const bookingResponse = await book(operator, reservedSlot);
    expect(bookingResponse).toMatchObject({
      additional_return: {
        reservations: { [String(bookingResponse.resid)]: { reserved: 1, owner_name: "Anna Rinaldi" } },
      },
    });
  });

  it("returns alternatives when no slot matches the criteria", async () => {
    // Area 2 is only a preselection here, so the search may widen and marks that with fallbacked.
    // The bypass parameter below turns this off, and the same search comes back empty.
    const prefilteredQuery = "activityid=801&areaid=2&prefiltered_area=1";
    expect(await rest("GET", `availabilities?${prefilteredQuery}`)).toMatchObject({ fallbacked: 1 });
    expect(await search(`${prefilteredQuery}&bypass_availabilities_fallback=true`)).toEqual([]);
    // Service 303 is booked by request, so an empty list is its normal result, and kivBookability
    // tells it apart from a service without free times.
    expect(await rest("GET", "availabilities?activityid=303")).toMatchObject({
      return: { results: { availabilities: [] } },
      additional_data: { kivBookability: 2 },
    });
    // For this insurance the response also names an alternative, paying oneself, which the last
    // check shows to have an earlier date.
    const publicInsuranceResponse = await rest("GET", "availabilities?activityid=201&insuranceid=6");
    expect(publicInsuranceResponse.additional_data).toMatchObject({
      insurance_comparison_insurance_title: "I pay myself",
    });
    expect(getSlots(publicInsuranceResponse)[0]).toMatchObject({
      insurance_isHiddenResource: 1,
      insurance_isHiddenPrice: 1,
    });
    expect((await findFirstSlot("activityid=201")).start_date_timestamp).toBeLessThan(
      getSlots(publicInsuranceResponse)[0]?.start_date_timestamp ?? 0,
    );
  });

  it("combines several services into consecutive slots, and continues with the next page", async () => {
    // Only the second service is tied to a resource, 309; the first may be with anybody in the
    // area.
    const activities = [{ activityid: "101" }, { activityid: "201", resourceids: ["309"] }];
    // The first call sends no nextResults. Later ones hand back the value from the previous page
    // as it came, which is why its type is unknown.
    const searchSolutions = async (nextResults?: unknown) => {
      const response = await rest("POST", "availabilities?areaid=1&mergerType=B", "", { activities, nextResults });
      return response.return as { solutions: { solutionid: string; availabilities: Slot[] }[]; nextResults: unknown };
    };
    const firstPage = await searchSolutions();
    expect(firstPage.solutions.length).toBeGreaterThan(0);
    for (const { availabilities } of firstPage.solutions) {
      const [firstSlot, secondSlot] = availabilities;
      expect([firstSlot?.activityid, secondSlot?.activityid, secondSlot?.resourceid]).toEqual(["101", "201", "309"]);
      // The second appointment may start the moment the first ends, but not before, and must be on
      // the same day.
      expect(secondSlot?.start_datetime_timestamp).toBeGreaterThanOrEqual(firstSlot?.end_datetime_timestamp ?? 0);
      expect(secondSlot?.start_date).toBe(firstSlot?.start_date);
    }
    const secondPage = await searchSolutions(firstPage.nextResults);
    // The ids of both pages are checked together, so a solution repeated on the second page would
    // make the set smaller than the list.
    const solutionIds = [...firstPage.solutions, ...secondPage.solutions].map((solution) => solution.solutionid);
    expect(new Set(solutionIds).size).toBe(solutionIds.length);
    expect(secondPage.solutions.length).toBeGreaterThan(0);
  });

  it("returns as many bookable slots as the control `slotLoad` requests", async () => {
    platform.control({ slotLoad: 2000 });
    const slots = await search("activityid=301");
    // Counts pairs of resource and start, because the same time is listed again for each insurance
    // and the plain length could be higher.
    expect(new Set(slots.map((slot) => `${slot.resourceid} ${slot.start_datetime_timestamp}`)).size).toBe(2000);
    const lastSlot = slots.at(-1);
    // Books the very last slot to show that the added ones are real. If there were none, the
    // expression would be undefined and the check would fail.
    expect(lastSlot && (await book(await signIn("patient@demo.example"), lastSlot))).toMatchObject({ result: "OK" });
    // Zero returns to the ordinary calendar, which for one insurance holds fewer than 200 slots a
    // week.
    platform.control({ slotLoad: 0 });
    expect((await search("activityid=301&insuranceid=1")).length).toBeLessThan(200);
  });
});

it("returns the exception or the field errors that explain a refused booking", async () => {
  const session = await signIn("patient@demo.example");
  // Here 2 makes the phone number compulsory, as the first case shows by omitting it. With 1 the
  // email address may be missing, but one that is given is checked: "anna" is refused.
  platform.control({ settings: { addReservationAdditionalFields: { communicationPhone: 2, communicationEmail: 1 } } });
  const phoneFields = { communication_phone: "+39 320 555 1001" };
  // Takes the last slot on the first day that has any. The conflict cases depend on this position,
  // so another slot of the same service may well be accepted.
  const findLastSlotOfDay = async (query: string) => {
    const slots = await search(`${query}&insuranceid=1`);
    return slots.filter((slot) => slot.start_date === slots[0]?.start_date).at(-1) as Slot;
  };
  // All the slots are found while this array is built, before the loop sends the first booking.
  // Most cases include the phone number so that its absence doesn't hide the error they are about.
  // The limits come from the service list: 503 takes patients from 14 to 60, and 205 wants a
  // stored card. The summary is one character over the 1000 allowed.
  const cases: [slot: Slot, otherFields: object, expected: object][] = [
    [await findFirstSlot("activityid=301"), {}, { return: { communication_phone: expect.any(String) } }],
    [
      await findFirstSlot("activityid=101"),
      { ...phoneFields, communication_email: "anna", custom_0: "1", summary: "x".repeat(1001) },
      {
        exception: "VELQUIN_VALIDATION_ERROR",
        return: {
          communication_email: "Please check this contact.",
          custom_0: expect.any(String),
          summary: expect.stringContaining("1000"),
        },
      },
    ],
    [
      await findFirstSlot("activityid=801"),
      { ...phoneFields, custom_2: "0" },
      { return: { custom_2: "Please answer this question." } },
    ],
    [
      await findFirstSlot("activityid=301&insuranceid=5"),
      { ...phoneFields, insurance_card_number: "1234567" },
      { return: { insurance_card_number: "The number has 8 digits." } },
    ],
    [
      await findFirstSlot("activityid=301&insuranceid=7"),
      { ...phoneFields, insurance_card_number: "AU-1188" },
      { return: { insurance_card_number: expect.stringContaining("expired") } },
    ],
    [
      await findFirstSlot("activityid=301"),
      { ...phoneFields, couponid: "2" },
      { exception: "VELQUIN_VALIDATION_ERROR", return: {} },
    ],
    [
      await findFirstSlot("activityid=503"),
      { ...phoneFields, userid: "1003" },
      { exception: "VELQUIN_AGE_LIMIT_VIOLATION" },
    ],
    [await findFirstSlot("activityid=205"), phoneFields, { exception: "", msg: expect.stringContaining("card") }],
    [
      await findLastSlotOfDay("activityid=702&resourceid=308"),
      phoneFields,
      { exception: "MEMBER_RESERVATION_CONFLICT_ERROR" },
    ],
    [
      await findLastSlotOfDay("activityid=504&resourceid=310"),
      phoneFields,
      { exception: "PROVIDER_RESERVATION_CONFLICT_ERROR" },
    ],
    [
      await findLastSlotOfDay("activityid=102&resourceid=309"),
      phoneFields,
      { exception: "VELQUIN_RESERVATION_RED_SEMAPHORE" },
    ],
  ];
  for (const [slot, otherFields, expected] of cases) {
    expect(await book(session, slot, otherFields)).toMatchObject({ result: "ERROR", ...expected });
  }
  // After this refusal the slot is no longer offered, so the same search ends with another one. A
  // patient who searches again doesn't run into the same refusal.
  const nextLastSlot = await findLastSlotOfDay("activityid=102&resourceid=309");
  expect(nextLastSlot.id).not.toBe(cases.at(-1)?.[0].id);

  // Service 107 refuses the first search of each minute. The clock stands still, so the second
  // search falls in the same minute and passes.
  const busyServicePath = "availabilities?activityid=107";
  expect(await rest("GET", busyServicePath)).toMatchObject({ exception: "VELQUIN_MAX_API_THROUGHPUT_REACHED" });
  expect(await rest("GET", busyServicePath)).toMatchObject({ result: "OK" });

  const exceptions: unknown[] = [];
  for (let attempt = 0; attempt < 4; attempt++) {
    // Searches again for each attempt, because the slot just booked is no longer free. A
    // successful response has no exception, so three bookings give undefined and the fourth
    // exceeds the limit.
    exceptions.push((await book(session, await findFirstSlot("activityid=404"), phoneFields)).exception);
  }
  expect(exceptions).toEqual([undefined, undefined, undefined, "VELQUIN_MAX_RES_BOOKED_ONLINE"]);
});

it("lets patients below the trust threshold book only services that are paid online", async () => {
  platform.control({ settings: { trustabilityMinThreshold: 50 } });
  const session = await signIn("hugo.bianchi@demo.example");
  // Service 104 requires online payment and 102 doesn't offer it, so the two differ in just what
  // the threshold looks at.
  const [prepaidSlot, otherSlot] = [
    await findFirstSlot("activityid=104", session),
    await findFirstSlot("activityid=102", session),
  ];
  // The patient's own id, 1010, replaces the default 1001 of createBookingData.
  expect(await book(session, otherSlot, { userid: "1010" })).toMatchObject({ result: "ERROR" });
  expect(await book(session, prepaidSlot, { userid: "1010" })).toMatchObject({ result: "OK" });
});

it("accepts Italian answers to booking questions", async () => {
  const session = await signIn("patient@demo.example");
  const slot = await findFirstSlot("activityid=201");
  // A refused answer leaves the slot free, so the next line can book the same one with an accepted
  // answer.
  expect(await book(session, slot, { custom_0: "Ja" })).toMatchObject({ return: { custom_0: expect.any(String) } });
  expect(await book(session, slot, { custom_0: "Sì" })).toMatchObject({ result: "OK" });
});

it("requires operators to answer compulsory booking questions only if this is set in their account", async () => {
  const operator = await signIn("operator@demo.example");
  const slot = await findFirstSlot("activityid=101");
  // Changes the account after signing in, so the running session must pick up the new value. The
  // refused booking doesn't use up the slot, and the same request succeeds once the flag is 0.
  platform.control({ people: { "201": { is_operator_use_same_compulsory_rules: 1 } } });
  expect(await book(operator, slot)).toMatchObject({ return: { custom_0: expect.any(String) } });
  platform.control({ people: { "201": { is_operator_use_same_compulsory_rules: 0 } } });
  expect(await book(operator, slot)).toMatchObject({ result: "OK" });
});

it("subtracts a coupon from the slot's price, and returns the reduced price for the appointment", async () => {
  const session = await signIn("patient@demo.example");
  const slot = await findFirstSlot("activityid=302&insuranceid=2");
  // The online price contains 33.00 for the service, 4.50 for photographs, and five percent of 33.00 for a second
  // reading.
  expect(slot).toMatchObject({ activityPrice: "33.00", online_activityPrice: 39.15 });
  // The coupon check wants times in minutes after midnight, 540 for 09:00 and 570 for 09:30, not
  // the text in the slot's startTime. The price sent is the one before surcharges, 33.00.
  const validateCoupon = (code: string) =>
    rest("POST", "coupons/_validate", session, {
      code,
      start_date: slot.start_date_timestamp,
      startTime: 540,
      endTime: 570,
      resourceid: slot.resourceid,
      activityid: slot.activityid,
      userid: "1001",
      activity_price: slot.activityPrice,
    });
  expect(await validateCoupon("HEART15")).toMatchObject({ result: "ERROR" });
  // Type 1 is an amount in the currency. It comes off the full online price, surcharges included:
  // 39.15 - 5 = 34.15.
  const couponResponse = await validateCoupon("once5");
  expect(couponResponse.return).toMatchObject({
    discounted_type: 1,
    discounted_amount: 5,
    online_activityPrice: 34.15,
  });
  // The coupon's fields are spread over the slot's, so the booking carries the reduced price. The
  // appointment then returns it as text, "34.15", where the slot had a number.
  const bookingResponse = await book(session, { ...slot, ...(couponResponse.return as object) }, { payment_status: 0 });
  expect(bookingResponse).toMatchObject({
    additional_return: {
      reservations: {
        [String(bookingResponse.resid)]: { online_activityPrice: "34.15", payment_status: 0, is_pending: 0 },
      },
    },
  });
  // The booking has used the coupon, so the same request that succeeded above is now refused.
  expect(await validateCoupon("once5")).toMatchObject({ result: "ERROR" });
});

it("finds slots for an appointment by its id, without a service, and reschedules it", async () => {
  const session = await signIn("patient@demo.example");
  const { resid } = await book(session, await findFirstSlot("activityid=403"));
  // The search names no service and must take it from the appointment. The last slot is chosen so
  // that the new time differs from the first one, which was booked.
  const newSlot = (await search(`reservationid=${resid}&userid=1001`, session)).at(-1);
  expect(newSlot?.activityid).toBe("403");
  expect(await rest("PUT", `reservations/${resid}`, session, newSlot && createBookingData(newSlot))).toMatchObject({
    additional_return: { reservations: { [String(resid)]: { startTime: newSlot?.startTime, is_pending: 0 } } },
  });
  // Without a session the id of an appointment isn't enough to search with it.
  expect(await rest("GET", `availabilities?reservationid=${resid}`)).toMatchObject({ result: "ERROR" });
});

it("offers the slot of a cancelled appointment to a patient on the waiting list", async () => {
  const [patient, otherSession] = [await signIn("patient@demo.example"), await signIn("jacopo.villa@demo.example")];
  // One resource and one insurance keep each time from appearing twice, so the first slot and the
  // fifth, laterSlots[3], are truly different times.
  const [earlySlot, ...laterSlots] = await search("activityid=202&resourceid=302&insuranceid=1&start_date=09/02/2026");
  if (!earlySlot || !laterSlots[3]) throw new Error("Too few free times.");
  const earlyBooking = await book(otherSession, earlySlot, { userid: "1012" });
  // The patient books the later time and joins the waiting list by sending the machid of that
  // slot.
  const { resid } = await book(patient, laterSlots[3], { waiting_list: laterSlots[3].machid });
  // This cancellation is what triggers the offer, so the later booking with its waiting list entry
  // has to exist before it.
  await rest("DELETE", `reservations/${earlyBooking.resid}`, otherSession);
  const futureAppointments = getResults<Slot>(await rest("GET", "reservations?userid=1001&futureRes=true", patient));
  // The offer is an appointment of its own, whose replaceable_resid points to the later one that
  // the patient still holds.
  const offeredAppointment = futureAppointments.find((appointment) => appointment.replaceable_resid === resid);
  expect(offeredAppointment).toMatchObject({
    startTime: earlySlot.startTime,
    replace_reservation_text: expect.any(String),
  });
  const replaceData = { replaceable_resid: resid };
  // The address names the offered appointment and the body the one to give up; swapping them would
  // ask for the opposite.
  expect(await rest("PUT", `reservations/${offeredAppointment?.resid}/_replace`, patient, replaceData)).toMatchObject({
    result: "OK",
  });
  // The old appointment can still be read after the exchange, now with is_pending 3.
  expect(getRecord(await rest("GET", `reservations?userid=1001&resid=${resid}`, patient))).toMatchObject({
    is_pending: 3,
  });
});

it("stores each insurance card once, together with its photos", async () => {
  const session = await signIn("patient@demo.example");
  const picture = "data:image/png;base64,iVBORw0KGgo=";
  const card = { userid: "1002", insuranceid: "7", holder: "Leo Rinaldi", number: "AU-7", expiration: "31/12/2027" };
  const addCard = (otherFields: object) =>
    rest("POST", "users_policy_subscriptions", session, { ...card, ...otherFields });
  const photos = { front_img_content: picture, rear_img_content: picture };
  // This insurance needs photos of the card, so the same data without them is refused.
  expect(await addCard({})).toMatchObject({ result: "ERROR" });
  const { return: id } = await addCard(photos);
  expect(await addCard(photos)).toMatchObject({ exception: "VELQUIN_USER_POLICY_SUBSCRIPTION_DUPLICATE" });
  const listCards = async () => getResults(await rest("GET", "users_policy_subscriptions?userid=1002", session));
  // Matching an array also compares its length, so this shows that neither the refused card nor
  // the duplicate was stored.
  expect(await listCards()).toMatchObject([{ policy_subscriptionid: id, is_expired: 0, expiration: "31/12/2027" }]);
  const path = `users_policy_subscriptions/${id}`;
  expect(await rest("GET", `${path}/_img_rear`, session)).toMatchObject({ return: { body: picture } });
  // A session of another patient can't delete the card, even with the right id. The owner's
  // request below does, and the list is empty.
  expect(await rest("DELETE", path, await signIn("jacopo.villa@demo.example"))).toMatchObject({ result: "ERROR" });
  await rest("DELETE", path, session);
  expect(await listCards()).toEqual([]);
});

it("in a portal, returns slots with the ids of their clinic, and refuses bookings with the portal's ids", async () => {
  platform.control({ settings: { isPortal: 1 } });
  const session = await signIn("patient@demo.example");
  // Each area belongs to another clinic of the portal, so the same search must lead to the ids of
  // two clinics.
  for (const [areaid, clinic] of [
    ["1", "clinic_verona"],
    ["3", "clinic_padova"],
  ] as const) {
    const slot = await findFirstSlot(`activityid=301&insuranceid=2&areaid=${areaid}`);
    expect(slot).toMatchObject({ portal_activityid: "301", portal_insuranceid: "2", member_name: clinic });
    // Puts the portal's service id in place of the clinic's and leaves the other ids alone. This
    // mixture must be refused, while the unchanged slot is accepted below.
    const mixedIdsResponse = await book(session, slot, { activityid: slot.portal_activityid });
    expect(mixedIdsResponse.exception).toBe("VELQUIN_RESERVATION_CONFLICT");
    expect((await rest("POST", "availabilities/_lock", session, slot)).result).toBe("OK");
    const { resid } = await book(session, slot);
    // The clinic's name is part of the appointment's id, as in "12@clinic_verona", and the id is
    // used whole in the next request.
    expect(resid).toMatch(new RegExp(`^\\d+@${clinic}$`));
    const appointment = getRecord(await rest("GET", `reservations?resid=${resid}`, session));
    // The stored appointment gives the service by the portal's id, 301, but the insurance by the
    // clinic's id, with the portal's id in a separate field.
    expect(appointment).toMatchObject({ activityid: "301", insuranceid: slot.insuranceid, portal_insuranceid: "2" });
  }
});
