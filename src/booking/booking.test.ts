/*
 * Checks the way of a booking from the summary to the appointment, by dispatching the real actions
 * and then reading the requests sent, the pages visited, the alerts and the booking step. `opened`
 * shows the summary of slot "s1". A test then sets `replies` by method and path, dispatches `book`
 * and lets faked time pass with `settled`. A reply has to be set before the action that asks for
 * it. Several tests drop the store and open the summary again, to see which bookings go on and
 * which must wait for the patient.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  type AvailabilitiesStore,
  type BookingStep,
  setBookingMode,
  setContactPhone,
  setPrivacy,
  setReservationNote,
} from "../availabilities/index.ts";
import type { Kiv } from "../core/kiv.ts";
import { restoreDocuments } from "../kit/upload-document.ts";
import { book } from "./book.ts";
import { showBookingSummary } from "./controller.tsx";
import { cancelRetry, findOut, retryInsert } from "./insert.ts";
import { type BookingEvent, nextStep } from "./steps.ts";
import { bookingKiv, route, slot, withSlots } from "./testing.ts";

beforeEach(() => {
  vi.useFakeTimers();
  // A call that goes past the prepared replies fails like a broken connection and never reaches a
  // network.
  vi.stubGlobal("fetch", () => Promise.reject(new TypeError("Failed to fetch")));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Reads the store anew, because the one that `opened` returned is out of use once a test has
 * dropped it.
 */
function currentStore(KIV: Kiv): AvailabilitiesStore {
  const { store } = KIV.AvailabilitiesApp;
  if (!store) throw new Error("There is no store");
  return store;
}

/**
 * The clock is faked, so code that waits for a timer goes on only when this moves it. The async
 * form also lets promises settle between the timers.
 */
const settled = () => vi.advanceTimersByTimeAsync(10_000);

/**
 * `fields` change the reservation record, while `beside` changes the answer around it, such as
 * `sincro_on`. The key 900 and `resid` name the same appointment, which the tests expect as "900"
 * in the visits.
 */
const accepted = (fields: object = {}, beside: object = {}) => ({
  result: "OK" as const,
  resid: "900",
  sincro_on: 0,
  additional_return: {
    reservations: { 900: { resid: "900", is_pending: 0, msg: "Booked", online_activityPrice: "0", ...fields } },
  },
  ...beside,
});
const refused = (exception: string, more: object = {}) => ({
  result: "ERROR" as const,
  exception,
  msg: "Not possible",
  ...more,
});

/** A patient who has chosen the slot "s1" and sees its summary. */
async function opened(...given: Parameters<typeof bookingKiv>) {
  const app = bookingKiv(...given);
  const store = withSlots(app, slot());
  const open = async (query: Record<string, unknown> = { activityid: "12" }, id = "s1") => {
    // Not awaited, since the action may wait for a timer that only `settled` moves on.
    void showBookingSummary(app.KIV, { id, isMultiple: false, querystring_obj: query });
    await settled();
  };
  await open();
  return {
    ...app,
    store,
    open,
    // `posts` and `step` are functions so that they read the state at the time of the call. `step`
    // and `book` stay bound to this first store, even after `comeBack` has put another in its
    // place.
    posts: () => app.sent.filter(({ method }) => method === "POST"),
    step: () => store.getState().bookingStep,
    book: async () => {
      void store.dispatch(book(app.KIV));
      await settled();
    },
    /** Another page has ended this one's state, and the patient comes back. */
    comeBack: async (query?: Record<string, unknown>) => {
      // Whatever was held only in the store is lost here, so a booking that goes on afterwards was
      // kept elsewhere, such as in `localStorage`.
      app.KIV.AvailabilitiesApp.store = undefined;
      await open(query);
      return currentStore(app.KIV);
    },
  };
}

it("leads a booking on only along the drawn edges", () => {
  // `undefined` means that the event leads nowhere from that step, which is what stops a second
  // "book" while the first is being sent or its outcome is unknown.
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
  // Step and event stand on both sides so that a failing row names itself in the message.
  for (const [step, event, next] of ways) expect([step, event, nextStep(step, event)]).toEqual([step, event, next]);
});

describe("a patient who books", () => {
  it("sends one request, however often the button is pressed, and sees the appointment", async () => {
    const app = await opened();
    app.replies["POST reservations"] = accepted();
    app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    // Not awaited, so the next press comes while this booking is still under way. The third press
    // comes after it has ended, and the count of one request covers both cases.
    void app.store.dispatch(book(app.KIV));
    await app.book();
    await app.book();
    expect(app.posts()).toHaveLength(1);
    const [request] = app.posts();
    // The note was stored under "412", the same id that goes out as `client_availabilityid`, and
    // its text becomes `summary`.
    expect(request?.data).toMatchObject({ userid: "5", client_availabilityid: "412", summary: "Knee" });
    expect(request?.data).not.toHaveProperty("id");
    expect(app.visits).toEqual([["900", "5", { type: "success", msg: "Booked" }]]);
    expect(app.KIV.localStorage.get("last_reservation_added")).toMatchObject({ id: "900" });
    expect(app.step()).toBe("booked");
  });

  it("is led on after the platform's OK, whatever fails then", async () => {
    // Both calls that throw belong to the work after the booking. The appointment exists by then,
    // so the patient must still be led to it, without an alert that looks like a refusal.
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

  // The columns are the title, the booking mode, changes to the record, changes beside it, and the
  // payment page, or `undefined` where the appointment's page comes first. A price of "0.50" must
  // count as something to pay, though its whole part is 0. A pending appointment is paid at once
  // only in the row with `payment_required`.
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
    // With the wait inside `book`, thirty seconds of faked time pass before the first visit is
    // read.
    await settled();
    await settled();
    if (payment) expect(app.visits[0]?.slice(0, 2)).toEqual(["payment", payment]);
    else expect(app.visits[0]?.[0]).toBe("900");
  });

  it("is not sent off without a required field, and is led to it", async () => {
    const app = await opened({ addReservationAdditionalFields: { communicationPhone: 2 } }, {}, { phone: "" });
    const section = document.body.appendChild(document.createElement("div"));
    // The element bears the id that the store gave the phone field, and its `scrollIntoView` is a
    // spy, which shows that the patient was led to this very section.
    section.id = app.store.getState().bookingData.communication_phone?.id ?? "";
    section.scrollIntoView = vi.fn();
    await app.book();
    expect(app.posts()).toEqual([]);
    expect(app.store.getState().bookingData.communication_phone?.error).toBe(true);
    expect(section.scrollIntoView).toHaveBeenCalled();
    // The error from the first press must not block the second once the field is filled in.
    app.store.dispatch(setContactPhone("333 1234567"));
    await app.book();
    expect(app.posts()).toHaveLength(1);
  });

  it("does not book after leaving the summary while the profile was being checked", async () => {
    const app = await opened({ forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1 });
    await app.open({ activityid: "12", userid: "6" });
    // The route changes while the profile's answer is on its way, as if the patient had left in
    // that moment. The booking has to look at the route again after the answer, before it sends
    // anything.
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
  // The last two columns are the pages visited and the alerts shown. In the last row no retries
  // are configured, so a crowded platform is handled like an unknown refusal and no dialog is
  // offered.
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
    expect(app.alerts.map((alert) => (alert as { msg: string }).msg)).toEqual(alerts);
    // Compares by identity: only the first row passes the `faults` object itself, so only there
    // may the phone field be marked.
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
    // The kept results are emptied, so the slot that is gone cannot be offered from them again.
    expect(app.store.getState().availabilities.rawResponse).toEqual([]);
    expect(app.alerts).toHaveLength(1);
  });

  it("for too much to do is the patient's to decide on first, and ends after the allowed tries", async () => {
    const rule = { insert_reservation: { enableRetryClient: 1, maxRetryClientAttempts: 2 } };
    const goToLastPage = vi.fn();
    const app = await opened({ apiConcurrentTroughputLimit: rule }, { goToLastPage });
    app.replies["POST reservations"] = refused("VELQUIN_MAX_API_THROUGHPUT_REACHED");
    await app.book();
    expect(app.step()).toBe("crowded");
    // The loader has to be off while the dialog waits, and no retry may go out before the patient
    // agrees.
    expect(app.store.getState()).toMatchObject({ loader: false, retryInsertReservation: { showDialog: true } });
    expect(app.posts()).toHaveLength(1);
    void app.store.dispatch(retryInsert(app.KIV));
    void app.store.dispatch(retryInsert(app.KIV));
    await settled();
    // The first request and the two allowed retries make three. Pressing twice must not add more,
    // and `goToLastPage` is called once, when the tries are used up.
    expect(app.posts()).toHaveLength(3);
    expect(goToLastPage).toHaveBeenCalledTimes(1);
    expect(app.step()).toBe("form");

    const other = await opened({ apiConcurrentTroughputLimit: rule }, { goToLastPage });
    other.replies["POST reservations"] = refused("VELQUIN_MAX_API_THROUGHPUT_REACHED");
    await other.book();
    // Cancelling leaves it at the one request and opens the form again.
    other.store.dispatch(cancelRetry(other.KIV));
    await settled();
    expect(other.posts()).toHaveLength(1);
    expect(other.step()).toBe("form");
  });
});

describe("a connection that breaks while the booking is sent", () => {
  // `activityid` and `resourceid` are left out, because the tests add them to decide whether the
  // listed appointment is the one just sent: activity 12 with resource 7 is, activity 13 is not.
  const inList = { resid: "900", is_pending: 0, start_date: "28/03/2026", startTime: "09:00" };
  const list = (...found: object[]) => ({ result: "OK" as const, return: { results: found } });

  it("shows the appointment when there is one", async () => {
    const app = await opened();
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = list({ ...inList, activityid: "12", resourceid: "7" });
    await app.book();
    expect(app.visits[0]?.slice(0, 2)).toEqual(["900", "5"]);
    expect(app.posts()).toHaveLength(1);
  });

  it("lets the patient book again only once it is known that there is none", async () => {
    const app = await opened();
    app.replies["POST reservations"] = "lost";
    // With this answer lost too, nobody knows whether the appointment exists. The step stays
    // "unknown", and a further press sends nothing, since that could book twice.
    app.replies["GET reservations"] = "lost";
    await app.book();
    expect(app.step()).toBe("unknown");
    expect(app.store.getState().loader).toBe(false);
    await app.book();
    expect(app.posts()).toHaveLength(1);

    // An appointment at the same time but for activity 13 is not the lost one. The search has now
    // been answered, so the form opens again, with an alert.
    app.replies["GET reservations"] = list({ ...inList, activityid: "13", resourceid: "7" });
    void app.store.dispatch(findOut(app.KIV));
    await settled();
    expect(app.step()).toBe("form");
    expect(app.alerts).toHaveLength(1);

    // The lost request arrived late after all, so that the slot is taken: by this patient.
    app.replies["POST reservations"] = refused("VELQUIN_RESERVATION_CONFLICT");
    // The conflict is compared with the patient's own appointments. Activity 12 matches, so the
    // patient is led to 900.
    app.replies["GET reservations"] = list({ ...inList, activityid: "12", resourceid: "7" });
    await app.book();
    expect(app.visits[0]?.[0]).toBe("900");
  });

  it("is looked into first when the page was loaded again meanwhile", async () => {
    const app = await opened();
    // This promise never settles, so the booking is still being sent when the page's state is
    // dropped.
    app.replies["POST reservations"] = () => new Promise(() => {});
    await app.book();
    // The slot is no longer among the free ones, yet the appointment has to be found without it.
    app.replies["GET availabilities"] = list();
    app.replies["GET reservations"] = list({ ...inList, activityid: "12", resourceid: "7" });
    await app.comeBack();
    expect(app.visits[0]?.[0]).toBe("900");
    expect(app.posts()).toHaveLength(1);
  });
});

describe("a booking that the profile interrupts", () => {
  const card = { payment_method_required: 1, online_activityPrice: 0 } as const;
  const atCardPage = async () => {
    const app = await opened();
    // `opened` has already shown the usual slot, so its store is dropped before the slot that
    // needs a card is put in place.
    app.KIV.AvailabilitiesApp.store = undefined;
    const store = withSlots(app, slot(card));
    await app.open();
    app.replies["POST reservations"] = accepted();
    void store.dispatch(book(app.KIV));
    await settled();
    expect(app.visits[0]?.slice(0, 2)).toEqual(["profile", "profile/payment_method"]);
    expect(app.posts()).toEqual([]);
    // This `store` replaces the one from `opened`, but `app.step` and `app.book` still use the old
    // one. Tests that start here dispatch on this store or on the one from `comeBack`.
    return { ...app, store };
  };

  it("goes on by itself once a card is stored", async () => {
    const app = await atCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    await app.comeBack();
    expect(app.posts()).toHaveLength(1);
    // The first visit was the card page, so the appointment is the second.
    expect(app.visits[1]?.[0]).toBe("900");
  });

  it("shows the form, and books nothing, when no card was stored", async () => {
    const app = await atCardPage();
    const store = await app.comeBack();
    expect(app.posts()).toEqual([]);
    expect(store.getState()).toMatchObject({ loader: false, bookingStep: "form" });
    // Nor does it go on later, from another visit.
    app.fields.user_payment = { user_paymentid: 1 };
    // The first return has used up the interrupted booking. A card stored later must not set it
    // off again.
    await app.comeBack();
    expect(app.posts()).toEqual([]);
  });

  it("goes on neither for another slot nor for another person", async () => {
    const app = await atCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    app.replies["GET availabilities"] = { result: "OK", return: { results: { availabilities: [slot({ id: "s2" })] } } };
    // Route, reply and opened id all have to name "s2", so that only the slot differs from the
    // interrupted booking.
    app.page.route = route("s2");
    app.KIV.AvailabilitiesApp.store = undefined;
    await app.open({}, "s2");
    expect(app.posts()).toEqual([]);

    const other = await atCardPage();
    other.fields.user_payment = { user_paymentid: 1 };
    other.KIV.getLoggedUserId = () => "77";
    const store = await other.comeBack();
    expect(other.posts()).toEqual([]);
    // The form must belong to the person now signed in, and not to patient 5, for whom the booking
    // was kept.
    expect(store.getState().bookingData.userid).toBe("77");
  });

  it("stays for the relative whom it was for, and keeps what was filled in", async () => {
    const settings = { forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1 };
    // A field is still missing from the profile, so `book` leads to the profile page before it
    // sends anything.
    const app = await opened(settings, { getProfileFieldToUpdate: () => ["kivEmail"] });
    await app.open({ activityid: "12", userid: "6" });
    app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    app.replies["GET users/6"] = { result: "OK", return: { memberid: "6" } };
    await app.book();
    expect(app.visits[0]?.slice(0, 2)).toEqual(["profile", "profile/complete/6"]);
    const relative = { activityid: "12", userid: "6" };
    const back = await app.comeBack(relative);
    // The note survives the change of store. Without the flag set below, coming back shows the
    // form and sends nothing.
    expect(back.getState().bookingData.summary?.["412"]?.data).toBe("Knee");
    void back.dispatch(book(app.KIV));
    await settled();
    app.KIV.localStorage.set("complete_profile_flow_proceed", true);
    app.replies["POST reservations"] = accepted();
    await app.comeBack(relative);
    // Comparing the whole list also proves that neither of the two interrupted presses sent a
    // request.
    expect(app.posts().map(({ data }) => data.userid)).toEqual(["6"]);
    expect(app.visits.at(-1)?.slice(0, 2)).toEqual(["900", "6"]);
  });

  it("asks for its files again when they did not survive", async () => {
    const app = await atCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    const kept = app.KIV.localStorage.get<object>("summaryBookingData");
    // The kept booking now names a file without its content. The card is stored, so only the file
    // can hold the booking back here.
    app.KIV.localStorage.set("summaryBookingData", { ...kept, files: ["letter"] });
    await app.comeBack();
    expect(app.posts()).toEqual([]);
    expect(app.alerts).toHaveLength(1);
  });
});

it("sends chosen files to the new appointment, and tells when one is refused", async () => {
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
  // The question has no file yet, so this press must send nothing.
  await press();
  expect(posts()).toEqual([]);

  const id = store.getState().bookingData.customFields?.["412"]?.custom_1?.id;
  // The document is tied to the question by the id that the store gave the field, so that id has
  // to be read first.
  store.dispatch(restoreDocuments([{ downloadid: "1", token: "", id, filename: "a.pdf", content: "data:," }]));
  app.replies["POST reservations/900/downloads"] = refused("VELQUIN_FILE");
  app.replies["POST reservations"] = accepted();
  await press();
  // The booking is the first request and the upload the second, because the upload's path contains
  // the new appointment's id, 900. A refused file leaves the appointment in place and turns its
  // message into a warning.
  expect(posts()[1]?.data).toMatchObject({ filename: "a.pdf", custom_field: "custom_1" });
  expect(app.visits[0]?.[2]).toMatchObject({ type: "warning" });
});

it("sends a visitor to sign in, and nothing else", async () => {
  const app = bookingKiv();
  // Set before the summary is shown, which is why this test does without `opened`.
  app.page.isLoggedIn = false;
  withSlots(app, slot());
  void showBookingSummary(app.KIV, { id: "s1", isMultiple: false, querystring_obj: {} });
  await settled();
  expect(app.visits).toEqual([["login", null, "availabilities", route("s1")]]);
});

it("needs the consent that portals ask for", async () => {
  const app = await opened({ isPortal: 1, portal2privacy: 1 });
  await app.book();
  expect(app.posts()).toEqual([]);
  app.store.dispatch(setPrivacy(true));
  await app.book();
  // This is the first request in the list, so the press without consent sent none.
  expect(app.posts()[0]?.data.privacy).toBe(true);
});
