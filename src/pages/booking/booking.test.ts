/*
 * Runs the booking flow from the summary to the page that opens afterwards, against a fake
 * platform whose replies are set in app.responses by method and path. Most tests open a summary,
 * set the reply to "POST reservations", book, and then compare the sent requests, opened pages,
 * alerts and booking step. A few pass a ready response straight to handleBookingSuccess, which
 * leaves out the request. The settings given to openSummary or createBookingKiv stand for the
 * clinic's configuration, so each test chooses the rules it needs.
 */
import { describe, expect, it, vi } from "vitest";
import { createRequestContext } from "../../core/page/request-context.ts";
import { replaceDocuments } from "../../kit/clinic/documents-slice.ts";
import {
  type BookingStep,
  setBookingData,
  setBookingMode,
  setContactPhone,
  setPrivacy,
  setReservationNote,
} from "../../scheduling/store/index.ts";
import { addClinicTranslations } from "../../translations/translator.ts";
import { book } from "./book.ts";
import { type BookingEvent, getStepAfterEvent } from "./booking-steps.ts";
import { handleBookingSuccess } from "./booking-success.ts";
import { cancelRetry, retryInsert } from "./insert-reservation.ts";
import { showBookingSummary } from "./show-booking-summary.tsx";
import {
  createBookingKiv,
  createRefusal,
  createStoreWithSlots,
  createSuccess,
  installFakeTimers,
  openSummary,
  route,
  slot,
  unpaidFields,
  waitForResponses,
} from "./testing.ts";

// Called outside the describe blocks, so that it also covers the tests at the top level.
installFakeTimers();

// This clinic's own translation contains the payment deadline.
addClinicTranslations({ "Payment Time Advance": "Pay within %{0}" });

it("changes the booking step only by allowed transitions", () => {
  // Each row holds the current step, an event and the expected next step, where undefined means
  // that the step does not allow the event. A booked appointment, for example, accepts "open" and
  // returns to "form", but refuses "book" and "send", so the same form cannot be sent twice.
  const transitions: [BookingStep, BookingEvent, BookingStep | undefined][] = [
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
  // The step and the event stand on both sides of the comparison only so that a failing row can be
  // recognised in the message.
  for (const [step, event, nextStep] of transitions)
    expect([step, event, getStepAfterEvent(step, event)]).toEqual([step, event, nextStep]);
});

describe("a booking", () => {
  it("sends one request after several clicks, and opens the appointment", async () => {
    const app = await openSummary();
    app.responses["POST reservations"] = createSuccess();
    app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    // The first booking is not awaited, so the next click can come while it is still running. The
    // step has to block the later clicks, because the clicks themselves are not held back here.
    void app.store.dispatch(book(app.KIV));
    await app.book();
    await app.book();
    expect(app.getPostRequests()).toHaveLength(1);
    const [request] = app.getPostRequests();
    expect(request?.data).toMatchObject({ userid: "5", client_availabilityid: "412", summary: "Knee" });
    // The slot's id 412 travels as client_availabilityid, and the request must not carry an id of
    // its own. The appointment's id 900 appears only after the response, in the opened page and in
    // local storage.
    expect(request?.data).not.toHaveProperty("id");
    expect(app.openedPages).toEqual([["900", "5", { type: "success", msg: "Booked", subject: "visit:900" }]]);
    expect(app.KIV.localStorage.get("last_reservation_added")).toMatchObject({ id: "900" });
    expect(app.getStep()).toBe("booked");
  });

  it("opens the appointment even if later steps fail", async () => {
    // Throws at once when called, and stands in for two members that the booking uses besides the
    // request itself.
    const fail = () => {
      throw new Error("broken");
    };
    const app = await openSummary(
      {},
      { clearResponseCacheItemsByJsonFn: fail, log: () => {}, updateLoggedUserData: fail },
    );
    app.responses["POST reservations"] = createSuccess();
    await app.book();
    // The appointment already exists when these members fail. An alert or a page that stays closed
    // would make the patient believe that the booking had failed.
    expect(app.openedPages).toHaveLength(1);
    expect(app.alerts).toEqual([]);
  });

  // The columns are the title, the booking mode, fields of the appointment, other fields of the
  // response and the expected payment route, where undefined means the appointment's own page.
  // Payment opens only in PAY mode with a price above zero, and "0.50" makes sure that a price
  // below one does not count as free. With is_pending 1 payment has to wait, unless
  // payment_required is 2; sincro_on 1 delays it too.
  it.each([
    ["online at once", "PAY", { online_activityPrice: "0.50" }, {}, "pay/900/userid/5"],
    ["nothing for an appointment that is free of charge", "PAY", { online_activityPrice: 0 }, {}, undefined],
    ["at the centre", "BOOK", { online_activityPrice: "30" }, {}, undefined],
    ["in advance", "PAY", { online_activityPrice: "30", is_pending: 1, payment_required: 2 }, {}, "pay/900/userid/5"],
    [
      "later, after the clinic has approved the appointment",
      "PAY",
      { online_activityPrice: "30", is_pending: 1 },
      {},
      undefined,
    ],
    [
      "later, after the clinic's own system has received the appointment",
      "PAY",
      { online_activityPrice: "30" },
      { sincro_on: 1 },
      undefined,
    ],
  ] as const)("lets the patient pay %s", async (_, mode, fields, responseFields, paymentRoute) => {
    const app = await openSummary();
    app.responses["POST reservations"] = createSuccess(fields, responseFields);
    app.store.dispatch(setBookingMode(mode));
    await app.book();
    // Waits twice, so that work started by the first round of responses can also finish before the
    // opened pages are read.
    await waitForResponses();
    await waitForResponses();
    // The slice leaves out the third entry, the page's options, which these cases do not compare.
    if (paymentRoute) expect(app.openedPages[0]?.slice(0, 2)).toEqual(["payment", paymentRoute]);
    else expect(app.openedPages[0]?.[0]).toBe("900");
  });

  // The period counts only if the rule is enabled and has an advance: "24 hours" with enabled 1
  // gives "Pay within 24 hours" through the translation added above. With enabled 0, or without an
  // advance, the message is "Payment Time Left".
  it.each([
    ["with the clinic's deadline", { enabled: 1, advance: "24 hours" }, "Pay within 24 hours"],
    ["without a deadline that the clinic has disabled", { enabled: 0, advance: "24 hours" }, "Payment Time Left"],
    ["without a deadline if the clinic has set no period", { enabled: 1 }, "Payment Time Left"],
  ])("of a prepaid appointment opens the payment page %s", async (_, rule, msg) => {
    const app = await openSummary({ price: 0, reservationPaymentPolicy: { patientCancellationIfNotPaidWithin: rule } });
    // Drops the store left by openSummary before another one with a prepaid slot is created. The
    // booking below is dispatched to that second store.
    app.KIV.AvailabilitiesApp.store = undefined;
    const prepaidFields = { payment_required: 2, online_activityPrice: "30" } as const;
    const slotsStore = createStoreWithSlots(app, slot(prepaidFields));
    await app.openSlot();
    // The appointment is pending, but payment_required 2 still leads to the payment page at once,
    // as in the "in advance" case above.
    app.responses["POST reservations"] = createSuccess({
      ...prepaidFields,
      ...unpaidFields,
      is_pending: 1,
      payment_expiration_from_start_time: 24,
    });
    void slotsStore.dispatch(book(app.KIV));
    await waitForResponses();
    expect(app.openedPages[0]).toMatchObject(["payment", "pay/900/userid/5", { alert: { msg } }]);
  });

  it("warns staff that the patient still has to pay", async () => {
    const patientCancellationIfNotPaidWithin = { enabled: 1, advance: "24 hours" };
    const policy = { reservationPaymentPolicy: { patientCancellationIfNotPaidWithin } };
    const app = await openSummary(policy, { isAdminLoggedIn: () => true });
    const response = createSuccess({ ...unpaidFields, payment_required: 2, activityPrice: "30", is_pending: 1 });
    // Passes a response directly to the success handler, so no request is needed and only the
    // handling for a signed-in administrator is tested.
    await app.store.dispatch(
      handleBookingSuccess(app.KIV, app.store.getState(), response, createRequestContext(app.KIV, { subjectName: "" })),
    );
    // The third entry holds the page's options. The pattern is tied to the end of the text, so
    // other words may come before the deadline.
    expect(app.openedPages[0]?.[2]).toMatchObject({
      type: "warning",
      msg: expect.stringMatching(/Pay within 24 hours$/),
    });
  });

  // The two numbers are the payment_required values of the two slots, and 2 means prepaid. With
  // [1, 2] only the second slot must be prepaid, so the payment page opens for its appointment,
  // 902. With none or both there is no single appointment to pay for, and the list opens instead.
  it.each([
    ["opens the payment page if only one of them must be prepaid", [1, 2], "pay/902/userid/5"],
    ["opens the list of appointments if both must be prepaid", [2, 2], undefined],
    ["opens the list of appointments if none must be prepaid", [1, 1], undefined],
  ])("of two appointments %s", async (_, paymentRequirements, paymentRoute) => {
    const goToMyReservations = vi.fn();
    const app = await openSummary({}, { goToMyReservations });
    // The index gives the slots the ids 40 and 41, which must match the keys of client_return
    // below: 40 leads to appointment 901 and 41 to 902.
    const slots = paymentRequirements.map((payment_required, index) =>
      slot({ client_availabilityid: `4${index}`, activityPrice: 30, payment_required, preparation: "Come fasting" }),
    );
    const bookingState = { ...app.store.getState(), isMultiple: true, selectedAvailabilities: slots };
    const response = { result: "OK", msg: "Booked", client_return: { 40: "901", 41: "902" } } as const;
    const requestContext = createRequestContext(app.KIV, { subjectName: "" });
    void app.store.dispatch(handleBookingSuccess(app.KIV, bookingState, response, requestContext));
    // The preparation text can arrive in the options of an opened page or in the arguments of
    // goToMyReservations, depending on the row, so both are searched as one text.
    const getOpenedPagesText = () => JSON.stringify([app.openedPages, goToMyReservations.mock.calls]);
    // The handler was not awaited, so this repeats the check until the text has arrived.
    await vi.waitFor(() => expect(getOpenedPagesText()).toContain("Come fasting"));
    // Compares both destinations together: either a payment route and no call for the list, or no
    // route and exactly one call.
    expect([app.openedPages[0]?.[1], goToMyReservations.mock.calls.length]).toEqual([
      paymentRoute,
      paymentRoute ? 0 : 1,
    ]);
  });

  it("shows no payment deadline if a coupon covers the whole price", async () => {
    const patientCancellationIfNotPaidWithin = { enabled: 1, advance: "24 hours" };
    const app = await openSummary({ price: 0, reservationPaymentPolicy: { patientCancellationIfNotPaidWithin } });
    // These fields differ from the prepaid case above only in the coupon and the price of 0. The
    // response is still unpaid and pending with a period of 24, so it is not enough to look at
    // payment_required when choosing the message.
    const freeFields = { payment_required: 2, couponid: 3, online_activityPrice: 0 } as const;
    app.responses["POST reservations"] = createSuccess({
      ...freeFields,
      ...unpaidFields,
      is_pending: 1,
      payment_expiration_from_start_time: 24,
    });
    await app.book();
    await waitForResponses();
    expect(app.openedPages[0]?.[0]).toBe("900");
    expect(app.openedPages[0]?.[2]).not.toMatchObject({ msg: expect.stringContaining("Pay within") });
  });

  // The userid column replaces the patient in the form; undefined keeps the signed-in user. The
  // last column is everything that the booking should store in the user's data.
  it.each([
    [
      "preselects the patient's insurance and location in the next search",
      {},
      undefined,
      { preSelectLastBookedInsurance: "", preSelectLastBookedArea: { areaid: "3" } },
    ],
    ["for a child changes nothing in the parent's next search", {}, "6", {}],
    ["by the front desk changes nothing in the next search", { isAdminLoggedIn: () => true }, "77", {}],
  ])("%s", async (_, members, userid, expected) => {
    // Both settings are on in all three rows, so an unchanged result can come only from who books
    // or for whom.
    const app = await openSummary({ preSelectLastBookedInsurance: 1, kivPrefilterFavoriteLocation: 1 }, members);
    // The spy still calls the real method and only records its arguments.
    const updateLoggedUserData = vi.spyOn(app.KIV, "updateLoggedUserData");
    if (userid) app.store.dispatch(setBookingData({ ...app.store.getState().bookingData, userid }));
    app.responses["POST reservations"] = createSuccess();
    await app.book();
    expect(app.getPostRequests()).toHaveLength(1);
    // Merges the arguments of all calls into one object, so the split into calls does not matter.
    // Without a call the result is {}, as the last two rows expect.
    expect(Object.assign({}, ...updateLoggedUserData.mock.calls.flat())).toEqual(expected);
  });

  it("is not sent without a required field, and scrolls to that field", async () => {
    // The value 2 makes the phone number compulsory, and the empty phone leaves nothing to fill in
    // beforehand.
    const app = await openSummary({ addReservationAdditionalFields: { communicationPhone: 2 } }, {}, { phone: "" });
    const fieldElement = document.body.appendChild(document.createElement("div"));
    // The test does not render the form, so it adds an element with the field's id for the
    // scrolling to find.
    fieldElement.id = app.store.getState().bookingData.communication_phone?.id ?? "";
    fieldElement.scrollIntoView = vi.fn();
    await app.book();
    expect(app.getPostRequests()).toEqual([]);
    expect(app.store.getState().bookingData.communication_phone?.error).toBe(true);
    expect(fieldElement.scrollIntoView).toHaveBeenCalled();
    // Filling in the number must be enough to book, so the failed attempt may not leave the form
    // blocked.
    app.store.dispatch(setContactPhone("333 1234567"));
    await app.book();
    expect(app.getPostRequests()).toHaveLength(1);
  });

  it("is cancelled if the user leaves the summary while the profile is checked", async () => {
    const app = await openSummary({ forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1 });
    await app.openSlot({ activityid: "12", userid: "6" });
    // The reply is a function, so the route changes exactly while the profile request is being
    // answered. The reply itself is OK; the booking must stop because the user is no longer on the
    // summary.
    app.responses["GET users/6"] = () => {
      app.page.route = "availabilities/query/activityid%3D12";
      return { result: "OK", return: { memberid: "6" } };
    };
    await app.book();
    expect(app.getPostRequests()).toEqual([]);
    expect(app.getStep()).toBe("form");
  });
});

describe("a refused booking", () => {
  // One row uses this object, and the test below compares by identity to find the row that expects
  // an error at the phone field.
  const faultyFields = { return: { custom_7: "?", communication_phone: "?" } };
  // The columns are the title, the refusal's code, other fields of the response, the names of the
  // opened pages and the alert texts. Each refusal must lead to exactly the listed pages and
  // alerts, so an error shown at a field brings no alert as well.
  it.each([
    ["shows an error at a rejected field", "VELQUIN_VALIDATION_ERROR", faultyFields, [], []],
    [
      "shows an alert if the form does not contain the rejected field",
      "VELQUIN_VALIDATION_ERROR",
      { return: { other: "?" } },
      [],
      ["Not possible"],
    ],
    ["shows an alert if the patient's age is not allowed", "VELQUIN_AGE_LIMIT_VIOLATION", {}, [], ["Not possible"]],
    [
      "opens the list of appointments if the patient has too many",
      "VELQUIN_MAX_RES_BOOKED_ONLINE",
      {},
      ["reservations"],
      [],
    ],
    ["opens the search after any other error", "SOMETHING", {}, ["search"], []],
    [
      "opens the search if the platform is too busy and the clinic allows no retries",
      "VELQUIN_MAX_API_THROUGHPUT_REACHED",
      {},
      ["search"],
      [],
    ],
  ])("%s", async (_, exception, responseFields, pages, alerts) => {
    // The value 1 adds the phone field without making it compulsory, so the request is sent and
    // the platform's refusal can mark the field.
    const app = await openSummary({ addReservationAdditionalFields: { communicationPhone: 1 } });
    app.responses["POST reservations"] = createRefusal(exception, responseFields);
    await app.book();
    expect(app.openedPages.map(([page]) => page)).toEqual(pages);
    // The search page still has the criteria of the booking.
    if (pages[0] === "search") expect(app.openedPages[0]?.[1]).toContain("activityid%3D12");
    expect(app.alerts.map((alert) => (alert as { msg: string }).msg)).toEqual(alerts);
    expect(Boolean(app.store.getState().bookingData.communication_phone?.error)).toBe(responseFields === faultyFields);
    // After a refusal the step must be "form" again, because no other step in the transition table
    // above accepts a new booking.
    expect(app.getStep()).toBe("form");
  });

  it("shows other slots of the same search if the slot is taken", async () => {
    const app = await openSummary();
    app.responses["POST reservations"] = createRefusal("PROVIDER_RESERVATION_CONFLICT_ERROR");
    const searchQueries: string[] = [];
    // Collects the queries of the event that shows search results, so that a second, unwanted
    // search would be noticed too.
    app.KIV.on("availabilities:show", (query) => searchQueries.push(query));
    await app.book();
    expect(searchQueries).toEqual([expect.stringContaining("activityid=12")]);
    // The last request must be the search, which proves that the slots are loaded again after the
    // refusal.
    expect(app.sentRequests.at(-1)).toMatchObject({ method: "GET", path: "availabilities" });
    expect(app.alerts).toHaveLength(1);
  });

  it("offers a retry if the platform is too busy, and stops after the allowed number of retries", async () => {
    // The limit of 2 counts retries and not the first attempt, so three requests can be sent in
    // total.
    const rule = { insert_reservation: { enableRetryClient: 1, maxRetryClientAttempts: 2 } };
    const goToLastPage = vi.fn();
    const app = await openSummary({ apiConcurrentTroughputLimit: rule }, { goToLastPage });
    app.responses["POST reservations"] = createRefusal("VELQUIN_MAX_API_THROUGHPUT_REACHED");
    await app.book();
    expect(app.getStep()).toBe("crowded");
    // The loader must be off while the dialog waits for the user's answer.
    expect(app.store.getState()).toMatchObject({ loader: false, retryInsertReservation: { showDialog: true } });
    expect(app.getPostRequests()).toHaveLength(1);
    // Both retries are started before waiting, and each one sends a request: 1 first attempt + 2
    // retries = 3. The refusal of the last one ends the booking and leaves the page once.
    void app.store.dispatch(retryInsert(app.KIV));
    void app.store.dispatch(retryInsert(app.KIV));
    await waitForResponses();
    expect(app.getPostRequests()).toHaveLength(3);
    expect(goToLastPage).toHaveBeenCalledTimes(1);
    expect(app.getStep()).toBe("form");

    // The first app has used up its retries, so cancelling is tested with another one. The calls
    // of the shared goToLastPage are counted before this point.
    const otherApp = await openSummary({ apiConcurrentTroughputLimit: rule }, { goToLastPage });
    otherApp.responses["POST reservations"] = createRefusal("VELQUIN_MAX_API_THROUGHPUT_REACHED");
    await otherApp.book();
    otherApp.store.dispatch(cancelRetry(otherApp.KIV));
    await waitForResponses();
    expect(otherApp.getPostRequests()).toHaveLength(1);
    expect(otherApp.getStep()).toBe("form");
  });
});

// The columns are the title, the reply to the upload, the number of files that the platform then
// lists, and the message. After a lost reply that list decides: 1 means arrived, 0 means missing,
// and undefined means that the list is lost too. A refusal brings a warning although the list has
// one file.
it.each([
  ["warns if a file is refused", createRefusal("VELQUIN_FILE"), 1, "Booked a.pdf: Not possible"],
  ["warns if a file has not arrived", "lost" as const, 0, "Booked KIV Summary Upload Document Error"],
  ["does not warn if a file has arrived, although the response is lost", "lost" as const, 1, "Booked"],
  [
    "warns if the app cannot find out whether a file has arrived",
    "lost" as const,
    undefined,
    "Booked Kiv Booking Files Unknown",
  ],
])("uploads files to the new appointment, and %s", async (_, uploadResponse, storedCount, msg) => {
  const uploadField = { enabled: 1, policy: 2, properties: { type: 4 } };
  const app = createBookingKiv({ customsReservationConfigurations: { custom_1: uploadField } });
  // The field needs both parts: its configuration above and its name in the slot's
  // res_custom_policy.
  const store = createStoreWithSlots(app, slot({ res_custom_policy: ["custom_1"] }));
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: {} });
  await waitForResponses();
  const clickBook = async () => {
    void store.dispatch(book(app.KIV));
    await waitForResponses();
  };
  const getPostRequests = () => app.sentRequests.filter(({ method }) => method === "POST");
  // The first click has no file yet, and the compulsory upload field must stop it before anything
  // is sent.
  await clickBook();
  expect(getPostRequests()).toEqual([]);

  // Custom fields are grouped by slot id. The document must carry the id that the form gave to
  // this field, otherwise the two cannot be matched.
  const id = store.getState().bookingData.customFields?.["412"]?.custom_1?.id;
  store.dispatch(replaceDocuments([{ downloadid: "1", token: "", id, filename: "a.pdf", content: "data:," }]));
  app.responses["POST reservations/900/downloads"] = uploadResponse;
  app.responses["GET reservations/900/downloads"] =
    storedCount === undefined ? "lost" : { result: "OK", return: { results: Array(storedCount).fill({}) } };
  app.responses["POST reservations"] = createSuccess();
  await clickBook();
  // The first POST creates the appointment and the second uploads the file. This order is needed
  // because the upload path contains the new id, 900.
  expect(getPostRequests()[1]?.data).toMatchObject({ filename: "a.pdf", custom_field: "custom_1" });
  expect(app.openedPages[0]?.[2]).toMatchObject({ msg });
});

it("only redirects a visitor to the sign-in page", async () => {
  const app = createBookingKiv();
  app.page.isLoggedIn = false;
  createStoreWithSlots(app, slot());
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: {} });
  await waitForResponses();
  // The whole list is compared, so nothing else may open. The anchor holds the route of this same
  // summary, s1.
  expect(app.openedPages).toEqual([
    ["login", null, { anchor: { page: "availabilities", route: route("s1") }, replace: true }],
  ]);
});

it("requires the privacy consent on a portal", async () => {
  const app = await openSummary({ isPortal: 1, portal2privacy: 1 });
  await app.book();
  // Nothing may be sent before the consent is given, and afterwards the request itself must carry
  // it.
  expect(app.getPostRequests()).toEqual([]);
  app.store.dispatch(setPrivacy(true));
  await app.book();
  expect(app.getPostRequests()[0]?.data.privacy).toBe(true);
});
