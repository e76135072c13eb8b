import { describe, expect, it, vi } from "vitest";
import { awaitOutcome } from "../../core/page/outcome.ts";
import { restoreDocuments } from "../../kit/clinic/upload-document.ts";
import { wordAsClinic } from "../../phrases/translator.ts";
import {
  type BookingStep,
  setBookingData,
  setBookingMode,
  setContactPhone,
  setPrivacy,
  setReservationNote,
} from "../../visit/store/index.ts";
import { afterBooking } from "./after-booking.ts";
import { book } from "./book.ts";
import { showBookingSummary } from "./controller.tsx";
import { cancelRetry, retryInsert } from "./insert.ts";
import { type BookingEvent, nextStep } from "./steps.ts";
import {
  accepted,
  bookingKiv,
  justBooked,
  opened,
  refused,
  route,
  settled,
  slot,
  withFakeTimers,
  withSlots,
} from "./testing.ts";

withFakeTimers();

// A clinic's own words name the time as its settings do.
wordAsClinic({ "Payment Time Advance": "Pay within %{0}" });

it("leads a booking on only along the drawn edges", () => {
  const ways: [BookingStep, BookingEvent, BookingStep | undefined][] = [
    ["checking", "book", undefined],
    ["sending", "book", undefined],
    ["sending", "resume", undefined],
    ["unknown", "book", undefined],
    ["crowded", "book", undefined],
    ["booked", "book", undefined],
    ["booked", "send", undefined],
    ["booked", "open", "form"],
    ["unknown", "missing", "form"],
  ];
  for (const [step, event, next] of ways) expect([step, event, nextStep(step, event)]).toEqual([step, event, next]);
});

describe("a patient who books", () => {
  it("sends one request, however often the button is pressed, and sees the appointment", async () => {
    const app = await opened();
    app.replies["POST reservations"] = accepted();
    app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    void app.store.dispatch(book(app.KIV));
    await app.book();
    await app.book();
    expect(app.posts()).toHaveLength(1);
    const [request] = app.posts();
    expect(request?.data).toMatchObject({ userid: "5", client_availabilityid: "412", summary: "Knee" });
    expect(request?.data).not.toHaveProperty("id");
    expect(app.visits).toEqual([["900", "5", { type: "success", msg: "Booked", matter: "visit:900" }]]);
    expect(app.KIV.localStorage.get("last_reservation_added")).toMatchObject({ id: "900" });
    expect(app.step()).toBe("booked");
  });

  it("is led on after the platform's OK, whatever fails then", async () => {
    const broken = () => {
      throw new Error("broken");
    };
    const app = await opened(
      {},
      { clearResponseCacheItemsByJsonFn: broken, log: () => {}, updateLoggedUserData: broken },
    );
    app.replies["POST reservations"] = accepted();
    await app.book();
    expect(app.visits).toHaveLength(1);
    expect(app.alerts).toEqual([]);
  });

  it.each([
    ["online at once", "PAY", { online_activityPrice: "0.50" }, {}, "pay/900/userid/5"],
    ["nothing, for a free appointment", "PAY", { online_activityPrice: 0 }, {}, undefined],
    ["at the centre", "BOOK", { online_activityPrice: "30" }, {}, undefined],
    ["in advance", "PAY", { online_activityPrice: "30", is_pending: 1, payment_required: 2 }, {}, "pay/900/userid/5"],
    ["later, once the clinic has approved it", "PAY", { online_activityPrice: "30", is_pending: 1 }, {}, undefined],
    ["later, once the clinic's system knows it", "PAY", { online_activityPrice: "30" }, { sincro_on: 1 }, undefined],
  ] as const)("pays %s", async (_, mode, fields, beside, payment) => {
    const app = await opened();
    app.replies["POST reservations"] = accepted(fields, beside);
    app.store.dispatch(setBookingMode(mode));
    await app.book();
    await settled();
    await settled();
    if (payment) expect(app.visits[0]?.slice(0, 2)).toEqual(["payment", payment]);
    else expect(app.visits[0]?.[0]).toBe("900");
  });

  it.each([
    ["that it has", { enabled: 1, advance: "24 hours" }, "Pay within 24 hours"],
    ["and none that is switched off", { enabled: 0, advance: "24 hours" }, "Payment Time Left"],
    ["and none without a time", { enabled: 1 }, "Payment Time Left"],
  ])("that must be paid leads to the payment, with the clinic's deadline %s", async (_, rule, msg) => {
    const app = await opened({ price: 0, reservationPaymentPolicy: { patientCancellationIfNotPaidWithin: rule } });
    app.KIV.AvailabilitiesApp.store = undefined;
    const prepaid = { payment_required: 2, online_activityPrice: "30" } as const;
    const store = withSlots(app, slot(prepaid));
    await app.open();
    app.replies["POST reservations"] = accepted({
      ...prepaid,
      ...justBooked,
      is_pending: 1,
      payment_expiration_from_start_time: 24,
    });
    void store.dispatch(book(app.KIV));
    await settled();
    expect(app.visits[0]).toMatchObject(["payment", "pay/900/userid/5", { alert: { msg } }]);
  });

  it("that the patient still has to pay is not simply booked for staff", async () => {
    const patientCancellationIfNotPaidWithin = { enabled: 1, advance: "24 hours" };
    const policy = { reservationPaymentPolicy: { patientCancellationIfNotPaidWithin } };
    const app = await opened(policy, { isAdminLoggedIn: () => true });
    const answer = accepted({ ...justBooked, payment_required: 2, activityPrice: "30", is_pending: 1 });
    await app.store.dispatch(afterBooking(app.KIV, app.store.getState(), answer, awaitOutcome(app.KIV, { about: "" })));
    expect(app.visits[0]?.[2]).toMatchObject({ type: "warning", msg: expect.stringMatching(/Pay within 24 hours$/) });
  });

  it.each([
    ["the only one of several that is paid in advance", [1, 2], "pay/902/userid/5"],
    ["nothing at once where more are, which are chosen from the list", [2, 2], undefined],
    ["nothing at once where none is", [1, 1], undefined],
  ])("pays %s", async (_, required, payment) => {
    const goToMyReservations = vi.fn();
    const app = await opened({}, { goToMyReservations });
    const slots = required.map((payment_required, at) =>
      slot({ client_availabilityid: `4${at}`, activityPrice: 30, payment_required, preparation: "Come fasting" }),
    );
    const booking = { ...app.store.getState(), isMultiple: true, selectedAvailabilities: slots };
    const answer = { result: "OK", msg: "Booked", client_return: { 40: "901", 41: "902" } } as const;
    const outcome = awaitOutcome(app.KIV, { about: "" });
    void app.store.dispatch(afterBooking(app.KIV, booking, answer, outcome));
    const told = () => JSON.stringify([app.visits, goToMyReservations.mock.calls]);
    await vi.waitFor(() => expect(told()).toContain("Come fasting"));
    expect([app.visits[0]?.[1], goToMyReservations.mock.calls.length]).toEqual([payment, payment ? 0 : 1]);
  });

  it("for which a coupon has left nothing to pay asks for no payment in time", async () => {
    const patientCancellationIfNotPaidWithin = { enabled: 1, advance: "24 hours" };
    const app = await opened({ price: 0, reservationPaymentPolicy: { patientCancellationIfNotPaidWithin } });
    const free = { payment_required: 2, couponid: 3, online_activityPrice: 0 } as const;
    app.replies["POST reservations"] = accepted({
      ...free,
      ...justBooked,
      is_pending: 1,
      payment_expiration_from_start_time: 24,
    });
    await app.book();
    await settled();
    expect(app.visits[0]?.[0]).toBe("900");
    expect(app.visits[0]?.[2]).not.toMatchObject({ msg: expect.stringContaining("Pay within") });
  });

  it.each([
    ["their own visit", {}, undefined, { preSelectLastBookedInsurance: "", preSelectLastBookedArea: { areaid: "3" } }],
    ["their child's", {}, "6", {}],
    ["that of a caller at the front desk", { isAdminLoggedIn: () => true }, "77", {}],
  ])("finds insurance and place of %s in their next search, or nothing", async (_, members, userid, expected) => {
    const app = await opened({ preSelectLastBookedInsurance: 1, kivPrefilterFavoriteLocation: 1 }, members);
    const updateLoggedUserData = vi.spyOn(app.KIV, "updateLoggedUserData");
    if (userid) app.store.dispatch(setBookingData({ ...app.store.getState().bookingData, userid }));
    app.replies["POST reservations"] = accepted();
    await app.book();
    expect(app.posts()).toHaveLength(1);
    expect(Object.assign({}, ...updateLoggedUserData.mock.calls.flat())).toEqual(expected);
  });

  it("is not sent off without a required field, and is led to it", async () => {
    const app = await opened({ addReservationAdditionalFields: { communicationPhone: 2 } }, {}, { phone: "" });
    const section = document.body.appendChild(document.createElement("div"));
    section.id = app.store.getState().bookingData.communication_phone?.id ?? "";
    section.scrollIntoView = vi.fn();
    await app.book();
    expect(app.posts()).toEqual([]);
    expect(app.store.getState().bookingData.communication_phone?.error).toBe(true);
    expect(section.scrollIntoView).toHaveBeenCalled();
    app.store.dispatch(setContactPhone("333 1234567"));
    await app.book();
    expect(app.posts()).toHaveLength(1);
  });

  it("does not book after leaving the summary while the profile was being checked", async () => {
    const app = await opened({ forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1 });
    await app.open({ activityid: "12", userid: "6" });
    app.replies["GET users/6"] = () => {
      app.page.route = "availabilities/query/activityid%3D12";
      return { result: "OK", return: { memberid: "6" } };
    };
    await app.book();
    expect(app.posts()).toEqual([]);
    expect(app.step()).toBe("form");
  });
});

describe("a refusal", () => {
  const faults = { return: { custom_7: "?", communication_phone: "?" } };
  it.each([
    ["marks the fields that the form has", "VELQUIN_VALIDATION_ERROR", faults, [], []],
    ["tells what no field can show", "VELQUIN_VALIDATION_ERROR", { return: { other: "?" } }, [], ["Not possible"]],
    ["tells of the patient's age", "VELQUIN_AGE_LIMIT_VIOLATION", {}, [], ["Not possible"]],
    ["leads to the appointments at their limit", "VELQUIN_MAX_RES_BOOKED_ONLINE", {}, ["reservations"], []],
    ["leads back to the search for other reasons", "SOMETHING", {}, ["search"], []],
    ["of a crowded platform without retries is one of these", "VELQUIN_MAX_API_THROUGHPUT_REACHED", {}, ["search"], []],
  ])("%s", async (_, exception, more, pages, alerts) => {
    const app = await opened({ addReservationAdditionalFields: { communicationPhone: 1 } });
    app.replies["POST reservations"] = refused(exception, more);
    await app.book();
    expect(app.visits.map(([page]) => page)).toEqual(pages);
    // What was searched for is still chosen there.
    if (pages[0] === "search") expect(app.visits[0]?.[1]).toContain("activityid%3D12");
    expect(app.alerts.map((alert) => (alert as { msg: string }).msg)).toEqual(alerts);
    expect(Boolean(app.store.getState().bookingData.communication_phone?.error)).toBe(more === faults);
    expect(app.step()).toBe("form");
  });

  it("shows other times of the same search when the slot is gone", async () => {
    const app = await opened();
    app.replies["POST reservations"] = refused("PROVIDER_RESERVATION_CONFLICT_ERROR");
    const searched: string[] = [];
    app.KIV.on("availabilities:show", (query) => searched.push(query));
    await app.book();
    expect(searched).toEqual([expect.stringContaining("activityid=12")]);
    expect(app.sent.at(-1)).toMatchObject({ method: "GET", path: "availabilities" });
    expect(app.alerts).toHaveLength(1);
  });

  it("for too much to do is the patient's to decide on first, and ends after the allowed tries", async () => {
    const rule = { insert_reservation: { enableRetryClient: 1, maxRetryClientAttempts: 2 } };
    const goToLastPage = vi.fn();
    const app = await opened({ apiConcurrentTroughputLimit: rule }, { goToLastPage });
    app.replies["POST reservations"] = refused("VELQUIN_MAX_API_THROUGHPUT_REACHED");
    await app.book();
    expect(app.step()).toBe("crowded");
    expect(app.store.getState()).toMatchObject({ loader: false, retryInsertReservation: { showDialog: true } });
    expect(app.posts()).toHaveLength(1);
    void app.store.dispatch(retryInsert(app.KIV));
    void app.store.dispatch(retryInsert(app.KIV));
    await settled();
    expect(app.posts()).toHaveLength(3);
    expect(goToLastPage).toHaveBeenCalledTimes(1);
    expect(app.step()).toBe("form");

    const other = await opened({ apiConcurrentTroughputLimit: rule }, { goToLastPage });
    other.replies["POST reservations"] = refused("VELQUIN_MAX_API_THROUGHPUT_REACHED");
    await other.book();
    other.store.dispatch(cancelRetry(other.KIV));
    await settled();
    expect(other.posts()).toHaveLength(1);
    expect(other.step()).toBe("form");
  });
});

it.each([
  ["is refused", refused("VELQUIN_FILE"), 1, "Booked a.pdf: Not possible"],
  ["is lost", "lost" as const, 0, "Booked KIV Summary Upload Document Error"],
  ["has arrived, though its answer is lost", "lost" as const, 1, "Booked"],
  ["may have arrived, which nobody can tell", "lost" as const, undefined, "Booked Kiv Booking Files Unknown"],
])("sends chosen files to the new appointment, and tells what is missing: one %s", async (_, reply, stored, msg) => {
  const question = { enabled: 1, policy: 2, properties: { type: 4 } };
  const app = bookingKiv({ customsReservationConfigurations: { custom_1: question } });
  const store = withSlots(app, slot({ res_custom_policy: ["custom_1"] }));
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: {} });
  await settled();
  const press = async () => {
    void store.dispatch(book(app.KIV));
    await settled();
  };
  const posts = () => app.sent.filter(({ method }) => method === "POST");
  await press();
  expect(posts()).toEqual([]);

  const id = store.getState().bookingData.customFields?.["412"]?.custom_1?.id;
  store.dispatch(restoreDocuments([{ downloadid: "1", token: "", id, filename: "a.pdf", content: "data:," }]));
  app.replies["POST reservations/900/downloads"] = reply;
  app.replies["GET reservations/900/downloads"] =
    stored === undefined ? "lost" : { result: "OK", return: { results: Array(stored).fill({}) } };
  app.replies["POST reservations"] = accepted();
  await press();
  expect(posts()[1]?.data).toMatchObject({ filename: "a.pdf", custom_field: "custom_1" });
  expect(app.visits[0]?.[2]).toMatchObject({ msg });
});

it("sends a visitor to sign in, and nothing else", async () => {
  const app = bookingKiv();
  app.page.isLoggedIn = false;
  withSlots(app, slot());
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: {} });
  await settled();
  expect(app.visits).toEqual([
    ["login", null, { anchor: { page: "availabilities", route: route("s1") }, replace: true }],
  ]);
});

it("needs the consent that portals ask for", async () => {
  const app = await opened({ isPortal: 1, portal2privacy: 1 });
  await app.book();
  expect(app.posts()).toEqual([]);
  app.store.dispatch(setPrivacy(true));
  await app.book();
  expect(app.posts()[0]?.data.privacy).toBe(true);
});
