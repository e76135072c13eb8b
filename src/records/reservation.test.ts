/*
 * Runs the appointment records against a fake `KIV` whose `ajaxRest` is a mock, so a test can
 * dictate the platform's answer and inspect the request. Records and lists come from
 * `KIV.request`, which works because `registerReservationRecords` installs its handlers once
 * before the tests. A typical test sets the answer, saves or cancels a record, then checks the
 * request, the fields of the record and the events it triggered. The login state, the page's query
 * string and the mocks are shared, and are set back before each test.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import { fakeKiv } from "../core/testing.ts";
import { getReservationFieldsFromResponse, type ReservationFields, registerReservationRecords } from "./reservation.ts";

const ajaxRest = vi.fn();
/**
 * An empty string means that no compulsory field is missing, so the form passes unless a test
 * returns a title. The declared parameters give the recorded calls a type, from which the slot ids
 * are read below.
 */
const validateCustomReservationFields = vi.fn((_keys?: unknown, _slot?: unknown) => "");
let isStaff: boolean;
let querystring: Record<string, string>;
const KIV = fakeKiv({
  ajaxRest,
  // Reads the variable at the time of the call, so a test can switch to staff after the records
  // are registered.
  isAdminLoggedIn: () => isStaff,
  config: { getInstanceConfig: () => undefined },
  TM: { validatePrescriptionFields: () => ({}), validateCustomReservationFields },
});
registerReservationRecords(KIV);

// `mockReset` also forgets earlier requests, so `mock.calls[0]` is the first request of the
// current test. The validator only gets its return value back: its recorded calls pile up across
// tests.
beforeEach(() => {
  isStaff = false;
  querystring = {};
  // The handlers hold on to this one `KIV`, so its property is replaced rather than the object.
  // Tests can then write to `querystring` directly.
  Object.assign(KIV, { querystring });
  ajaxRest.mockReset();
  validateCustomReservationFields.mockReturnValue("");
});

const mockResponse = (response: ResponseEnvelope) => ajaxRest.mockResolvedValue(response);
const createReservation = (fields: ReservationFields = {}) => {
  const record = KIV.request("reservation:entity:new").set(fields);
  const receivedEvents: unknown[][] = [];
  // Listens to both events at once. The name of the event is not recorded, but the second argument
  // tells them apart: the whole response for "sync", the platform's message for "invalid".
  record.on("sync invalid", (...args: unknown[]) => receivedEvents.push(args));
  return { record, receivedEvents };
};

describe("booking", () => {
  it("sends nothing while required fields are missing", () => {
    validateCustomReservationFields.mockReturnValue("Allergies");
    const { record } = createReservation();
    // The result is `false` itself and not a promise, because the form is checked before anything
    // asynchronous starts.
    expect(record.save({ res_custom_policy: "a" })).toBe(false);
    expect(record.validationError).toEqual({ userid: "User is required.", missing_custom_fields: "Allergies" });
    expect(ajaxRest).not.toHaveBeenCalled();

    // The checks of a booking form do not apply to an existing appointment.
    validateCustomReservationFields.mockClear();
    // `mockClear` keeps the return value "Allergies", and `{}` has no user. Two errors would
    // appear here if the `resid` did not make `validate` stop at once.
    expect(createReservation({ id: 7, resid: 7 }).record.validate({})).toBeUndefined();
    expect(validateCustomReservationFields).not.toHaveBeenCalled();
  });

  it("saves the platform's data in the new appointment", async () => {
    querystring.reservation_tags = "spring";
    const response = {
      result: "OK",
      return: 7,
      additional_return: { reservations: { 7: { resid: 7, areaTitle: "Centre" } }, messages: { 7: ["Bring it"] } },
    } as const;
    mockResponse(response);
    const { record, receivedEvents } = createReservation();
    // `toBe` demands the very object that the platform answered with, not a copy.
    expect(await record.save({ userid: 3, activityid: 1 })).toBe(response);
    expect(ajaxRest.mock.calls[0]?.[0]).toMatchObject({
      searchPath: "reservations",
      ajax: { options: { method: "POST" }, data: { userid: 3, activityid: 1, tags: "spring" } },
    });
    // The message comes from a separate map in the response, where it is found under the same key
    // 7 as the appointment.
    expect(record.toJSON()).toMatchObject({ id: 7, areaTitle: "Centre", messages: ["Bring it"] });
    expect(receivedEvents).toEqual([[record, response]]);
  });

  // In the first two rows `additional_return` is absent or empty, so the fields come from the top
  // level of the response. In the third it has content, but none under the returned id 7, so
  // nothing may be taken from appointment 8.
  it.each([
    [
      "the response's own fields if it contains no appointment",
      { return: 7, warnings: "Fasting", execution_time: 2 },
      { resid: 7, warnings: "Fasting", sincro_on: 0 },
    ],
    [
      "the response's own value of `sincro_on` if there is one",
      { return: 7, sincro_on: 1, additional_return: {} },
      { resid: 7, sincro_on: 1 },
    ],
    [
      "no fields if the response contains only another appointment",
      { return: 7, additional_return: { reservations: { 8: { resid: 8 } } } },
      {},
    ],
  ])("getReservationFieldsFromResponse returns %s", (_, response, fields) => {
    // `toEqual` also fails on surplus fields, which proves that `result`, `return` and
    // `execution_time` are filtered out.
    expect(getReservationFieldsFromResponse({ result: "OK", ...response })).toEqual(fields);
  });

  it('triggers the event "invalid" after a refusal, and keeps the record unchanged', async () => {
    // The refusal carries an id on purpose: if it were copied to the record, `isNew()` would
    // become false.
    mockResponse({ result: "ERROR", msg: "Taken", return: 9 });
    const { record, receivedEvents } = createReservation();
    await record.save({ userid: 3 });
    expect(receivedEvents).toEqual([[record, "Taken"]]);
    expect(record.isNew()).toBe(true);
  });

  it("changes an existing appointment without checking the form", async () => {
    mockResponse({ result: "OK", return: "7@a/b" });
    const { record } = createReservation({ resid: "7@a/b" });
    // The id goes into the path, where "/" becomes "%2F" and "@" stays, and is absent from the
    // body. Without a user in the data, a new booking would have failed the check.
    await record.save({ id: "7@a/b", is_pending: 5 });
    expect(ajaxRest.mock.calls[0]?.[0]).toEqual({
      searchPath: "reservations/7@a%2Fb",
      ajax: { options: { method: "PUT" }, data: { is_pending: 5 } },
      preventThrowException: true,
    });
  });
});

describe("cancelling", () => {
  // The columns are the title, the fields before the cancellation, whether staff cancel, and the
  // fields expected afterwards. In the first row a patient cancels with payment status 2, which
  // becomes 4, while `is_pending` becomes 3. Staff get 4 for `is_pending` instead. The last two
  // rows expect the payment status to stay as it was.
  it.each([
    [
      "marks the refund as submitted if the payment provider refunds later",
      { payment_status: 2, payment_method: "adyen" },
      false,
      { is_pending: 3, payment_status: 4 },
    ],
    [
      "by staff marks the payment as refunded if the payment provider refunds at once",
      { payment_status: "5", payment_method: "paypal" },
      true,
      { is_pending: 4, payment_status: 3 },
    ],
    [
      "does not change the status of a payment that has not arrived",
      { payment_status: 1, payment_method: "adyen" },
      false,
      { is_pending: 3, payment_status: 1 },
    ],
    [
      "sets no payment status if nothing was paid",
      { payment_status: null },
      false,
      { is_pending: 3, payment_status: null },
    ],
  ])("%s", async (_, fields, isCancelledByStaff, expectedFields) => {
    isStaff = isCancelledByStaff;
    // The answer contains no fields, so the new statuses must be worked out by the record itself.
    mockResponse({ result: "OK" });
    const { record } = createReservation({ resid: 7, ...fields });
    await record.cancel();
    expect(record.toJSON()).toMatchObject(expectedFields);
    expect(record.isCancelled()).toBe(true);
  });

  it("keeps the appointment if the platform refuses the cancellation", async () => {
    const refusal = { result: "ERROR", msg: "Too late" } as const;
    mockResponse(refusal);
    const { record, receivedEvents } = createReservation({ resid: 7, payment_status: 2 });
    // A refusal resolves the promise with the response instead of rejecting it.
    expect(await record.cancel("ill")).toBe(refusal);
    expect(record.toJSON()).toMatchObject({ is_pending: 0, payment_status: 2 });
    expect(receivedEvents).toEqual([[record, "Too late"]]);
  });

  // The second row shows that `reserved: 0` still sends `reserved_legacyid` but keeps the normal
  // path. Only the third row, with "1", switches to the path built from that id.
  it.each([
    [{ resid: 7 }, "reservations/7", { resid: 7, reason: "ill" }],
    [
      { resid: 7, reserved: 0, reserved_legacyid: "L/1", bundle_setid: 4 } as const,
      "reservations/7",
      { resid: 7, reserved_legacyid: "L/1", bundle_setid: 4, reason: "ill" },
    ],
    [
      { resid: 7, reserved: "1", reserved_legacyid: "L/1" } as const,
      "reserved/L%2F1",
      { resid: 7, reserved_legacyid: "L/1", reason: "ill" },
    ],
  ])("sends the ids of the appointment %o", async (fields, searchPath, query) => {
    mockResponse({ result: "OK" });
    await createReservation(fields).record.cancel("ill");
    expect(ajaxRest.mock.calls[0]?.[0]).toMatchObject({ searchPath, ajax: { options: { method: "DELETE" } } });
    expect(ajaxRest.mock.calls[0]?.[0].querystring).toEqual(query);
  });
});

describe("a list of appointments", () => {
  // Dates are written day first: appointments 1 and 3 are on 2 January, and 2 is on 1 February.
  // The statuses mix strings and numbers to cover both forms.
  const createList = () => {
    const reservations = KIV.request("reservation:entities:new");
    reservations.add([
      { resid: 1, is_pending: "3", start_date: "02/01/2026", startTime: "09:00" },
      { resid: 2, is_pending: 0, start_date: "01/02/2026", startTime: "08:00" },
      { resid: 3, is_pending: "5", start_date: "02/01/2026", startTime: "08:30" },
    ]);
    return reservations;
  };
  const getIds = (reservations: Iterable<{ id: unknown }>) => [...reservations].map(({ id }) => id);

  it("is ordered by time, not alphabetically", () => {
    // Compared as text, "01/02/2026" would come first and put appointment 2 in front.
    expect(getIds(createList().orderBy("start_date"))).toEqual([3, 1, 2]);
    // Sorting by `startTime` takes the date into account too. By the clock alone, the descending
    // order would be 1, 3, 2.
    expect(getIds(createList().orderBy("startTime", "DESC"))).toEqual([2, 1, 3]);
  });

  it("returns new lists filtered by status and by time", () => {
    const all = createList();
    // Months count from 0, so this is 2 January at 09:00, exactly when appointment 1 starts. That
    // tests the boundary, which belongs to the later part.
    const limit = new Date(2026, 0, 2, 9).getTime();
    expect(getIds(all.filterActiveReservations())).toEqual([2, 3]);
    expect(getIds(all.filterCancelledReservations())).toEqual([1]);
    expect(getIds(all.filterByStatus([5]))).toEqual([3]);
    expect(getIds(all.filterByTimestamp(limit, true))).toEqual([1, 2]);
    expect(getIds(all.filterByTimestamp(limit, false))).toEqual([3]);
    expect(all).toHaveLength(3);
  });
});

describe("booking several slots at once", () => {
  // Only the second slot lacks a user.
  const slots = [{ userid: 3, multiple_tmp_id: "a" }, { multiple_tmp_id: "b" }];

  it("checks all slots and sends nothing while one is incomplete", () => {
    const multipleReservations = KIV.request("multiple_reservations:entities:new").load(slots);
    expect(multipleReservations).toHaveLength(2);
    expect(multipleReservations.save(slots, {})).toBe(false);
    expect(multipleReservations.validationError).toEqual({ userid: "User is required." });
    // Takes the last two calls because those of earlier tests are still recorded.
    expect(validateCustomReservationFields.mock.calls.slice(-2).map(([, slot]) => slot)).toEqual(["a", "b"]);
    expect(ajaxRest).not.toHaveBeenCalled();
  });

  it("books them in one request, and rejects if the platform refuses", async () => {
    const refusal = { result: "ERROR", msg: "Taken" } as const;
    mockResponse(refusal);
    const multipleReservations = KIV.request("multiple_reservations:entities:new");
    // Passes only the complete slot, so the check succeeds and the refusal comes from the
    // platform.
    await expect(multipleReservations.save(slots.slice(0, 1), { lead: 1 })).rejects.toBe(refusal);
    expect(ajaxRest.mock.calls[0]?.[0]).toMatchObject({
      querystring: { lead: 1 },
      ajax: { data: { availabilities: [{ userid: 3, multiple_tmp_id: "a" }] } },
    });
  });
});
