/*
 * Exercises the booking flow where the answer to a reservation request is lost, refused, late or
 * interrupted by a reload, a change of user or a detour to the profile. Tests put canned answers
 * into app.responses under keys of method and path, trigger a booking, and then read the step,
 * alerts, opened pages and sent requests. Answers have to be set before the action that asks for
 * them, and replacing one between two actions models a server whose state has changed. Counting
 * POST requests shows that nothing was booked twice. What survives between visits lives in the
 * window's storage and in permanentLocalStorage, which several tests edit or swap to imitate
 * another window or user.
 */
import { describe, expect, it, vi } from "vitest";
import { markPageAsLeft } from "../../core/page/page-left-check.ts";
import { HandledException } from "../../core/requests/response-check.ts";
import { createTestWindowStore } from "../../core/testing.ts";
import { replaceDocuments } from "../../kit/clinic/documents-slice.ts";
import type { SavedBookingForm } from "../../scheduling/booking-draft.ts";
import { fetchAvailabilities, setReservationNote } from "../../scheduling/store/index.ts";
import { createSlotResponse } from "../../scheduling/testing.ts";
import { findUnsentForm, saveUnsentForm } from "../../scheduling/unsent-forms.ts";
import { book } from "./book.ts";
import { type FoundAppointments, getBookingResult } from "./check-booking.ts";
import { checkPendingBooking, leavePendingBooking } from "./insert-reservation.ts";
import { saveFormAndSearch, saveFormUnlessSending } from "./saved-booking.ts";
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
  waitForResponses,
} from "./testing.ts";

// Runs at module level, so it covers all tests below. The tests that advance the clock by two or
// by forty minutes depend on it.
installFakeTimers();

// The columns are the expected result, the title, the found appointments, whether the request was
// refused, and whether the calendar is a colleague's. The rows fix the precedence: undefined (no
// list) differs from an empty list, and a found appointment outweighs a refusal. With an empty
// list, a refusal outweighs the colleague's calendar: [] with true and true gives "refused", while
// [] with false and true gives "unseen".
it.each<[string, string, FoundAppointments, boolean, boolean]>([
  ["unknown", "the appointments cannot be checked", undefined, false, false],
  // The refusal may belong to a second attempt, while the first one was successful.
  ["unknown", "the appointments cannot be checked after a refusal", undefined, true, true],
  ["booked", "the list contains the appointment, even after a refusal", [["412", { resid: "900" }]], true, true],
  ["refused", "the list does not contain the appointment after a refusal", [], true, true],
  ["unseen", "the appointment would be in a colleague's calendar, which the doctor cannot see", [], false, true],
  ["missing", "the list does not contain the appointment", [], false, false],
])("the result of a booking is '%s' if %s", (expectedResult, _, appointments, isRefused, isInColleagueCalendar) => {
  expect(getBookingResult(appointments, isRefused, isInColleagueCalendar)).toBe(expectedResult);
});

describe("a booking without a response", () => {
  // Leaves out activityid and resourceid so that a test can build a list entry for another
  // activity. bookedAppointment adds the values 12 and 7, which belong to the slot that these
  // tests book.
  const listedFields = { resid: "900", memberid: "5", is_pending: 0, start_date: "28/03/2026", startTime: "09:00" };
  const bookedAppointment = { ...listedFields, activityid: "12", resourceid: "7" };
  const createListResponse = (...appointments: object[]) => ({
    result: "OK" as const,
    return: { results: appointments },
  });

  it("opens the appointment if the list contains it", async () => {
    const app = await openSummary();
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = createListResponse(bookedAppointment);
    await app.book();
    // The list entry supplies the id of the appointment and its member, since the lost answer
    // could not. One POST means that the app looked the appointment up instead of sending the
    // request again.
    expect(app.openedPages[0]?.slice(0, 2)).toEqual(["900", "5"]);
    expect(app.getPostRequests()).toHaveLength(1);
  });

  it("lists all found appointments in the alert if the user returns later", async () => {
    const goToMyReservations = vi.fn();
    const app = await openSummary({}, { goToMyReservations });
    const requestFields = {
      userid: "5",
      activityid: "12",
      resourceid: "7",
      start_date: "28/03/2026",
      startTime: "09:00",
    };
    // One unanswered booking can cover several slots, keyed by slot number. Here 412 is at 09:00
    // and 413 at 10:00, and the list below holds a match for each, 900 and 901. The user therefore
    // gets a single message naming both times on the page of reservations.
    const requests = { 412: requestFields, 413: { ...requestFields, startTime: "10:00" } };
    // Writes the record directly into permanent storage, as if an earlier visit had left it. Its
    // ownerid is the id of the current user, which is also the first argument expected in the call
    // below.
    app.KIV.permanentLocalStorage.set("bookings_without_answer", [{ ownerid: "5", id: "s1", requests }]);
    app.responses["GET reservations"] = createListResponse(bookedAppointment, {
      ...bookedAppointment,
      resid: "901",
      startTime: "10:00",
    });
    await app.returnToSummary();
    await vi.waitFor(() => expect(goToMyReservations).toHaveBeenCalled());
    expect(goToMyReservations.mock.calls).toMatchObject([
      [
        "5",
        {
          type: "success",
          msg: expect.stringMatching(/^Kiv Bookings Found .*, 09:00; .*, 10:00\.$/),
          ignoreTimeout: true,
        },
      ],
    ]);
  });

  it("can only be repeated after the app has found out that no appointment exists", async () => {
    const app = await openSummary();
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = "lost";
    await app.book();
    expect(app.getStep()).toBe("unknown");
    expect(app.store.getState().loader).toBe(false);
    // Booking again in the step "unknown" must send nothing, because the first request may have
    // succeeded. The count of POST requests therefore stays at 1.
    await app.book();
    expect(app.getPostRequests()).toHaveLength(1);

    // This entry agrees in member, date, time and resource but has activity 13 instead of 12. It
    // is no match, so the check ends with the knowledge that no appointment exists, and the form
    // opens again with one alert.
    app.responses["GET reservations"] = createListResponse({ ...listedFields, activityid: "13", resourceid: "7" });
    void app.store.dispatch(checkPendingBooking(app.KIV));
    await waitForResponses();
    expect(app.getStep()).toBe("form");
    expect(app.alerts).toHaveLength(1);

    // The lost request has arrived late after all, so this patient's own appointment blocks the slot.
    app.responses["POST reservations"] = createRefusal("VELQUIN_RESERVATION_CONFLICT");
    app.responses["GET reservations"] = createListResponse(bookedAppointment);
    await app.book();
    expect(app.openedPages[0]?.[0]).toBe("900");
  });

  // Each row changes one field of an appointment that would otherwise match, so a failing row
  // points to the field that the comparison ignores. Because the request was refused and nothing
  // matches, the user has to see the message about a taken slot, and no page may open.
  it.each([
    ["an appointment at another time of the day", { startTime: "10:00" }],
    ["a relative's appointment at the same time", { memberid: "6" }],
    ["a cancelled appointment", { is_pending: 3 }],
  ])("does not mistake %s for its appointment", async (_, otherFields) => {
    const app = await openSummary();
    app.responses["POST reservations"] = createRefusal("VELQUIN_RESERVATION_CONFLICT");
    app.responses["GET reservations"] = createListResponse({ ...bookedAppointment, ...otherFields });
    await app.book();
    expect(app.getStep()).toBe("form");
    expect(app.openedPages).toEqual([]);
    expect(app.alerts).toMatchObject([{ msg: "Kiv Slot Already Taken" }]);
  });

  it("says that the slot may become free if an expired session still holds it", async () => {
    // getSessionid reads this variable at each call. The slot is opened under "first" and booked
    // under "second", and this difference turns the usual message about a taken slot into the one
    // about a slot that is still held. The list stays empty, so the conflict cannot come from the
    // patient's own appointment.
    let sessionid = "first";
    const app = await openSummary({}, { getSessionid: () => sessionid });
    await app.openSlot();
    sessionid = "second";
    app.responses["POST reservations"] = createRefusal("VELQUIN_RESERVATION_CONFLICT");
    app.responses["GET reservations"] = createListResponse();
    await app.book();
    expect(app.alerts).toMatchObject([{ msg: "Kiv Slot Still Held" }]);
  });

  it("finds its appointment if slots have 12-hour times", async () => {
    const app = await openSummary();
    app.KIV.AvailabilitiesApp.store = undefined;
    // The slot says 02:00pm while the list says 14:00. The two have to be brought to one notation
    // before they are compared, otherwise the existing appointment would count as missing and the
    // patient could book it twice. The booking is dispatched on this new store, not through
    // app.book.
    const store = createStoreWithSlots(app, slot({ startTime: "02:00pm" }));
    await app.openSlot();
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = createListResponse({ ...bookedAppointment, startTime: "14:00" });
    void store.dispatch(book(app.KIV));
    await waitForResponses();
    expect(app.openedPages[0]?.[0]).toBe("900");
  });

  it("stays unknown for a doctor who has booked for a colleague", async () => {
    const doctorMembers = { isAdminLoggedIn: () => true, isResourceLoggedIn: () => true };
    const app = await openSummary({}, doctorMembers);
    await app.openSlot({ activityid: "12", userid: "6" });
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = createListResponse();
    await app.book();
    // An empty list proves nothing here, because the appointment would be in a calendar that the
    // doctor cannot see. The step stays "unknown" without an alert until the doctor leaves it by
    // leavePendingBooking.
    expect([app.getStep(), app.alerts]).toEqual(["unknown", []]);
    app.store.dispatch(leavePendingBooking(app.KIV));
    expect(app.getStep()).toBe("form");

    // With the same empty list, a refusal does settle the matter: the slot is reported as taken.
    // This is the "refused" row of the table above, which wins over the colleague's calendar.
    app.responses["POST reservations"] = createRefusal("VELQUIN_RESERVATION_CONFLICT");
    await app.openSlot({ activityid: "12", userid: "6" });
    await app.book();
    expect(app.alerts).toMatchObject([{ msg: "Kiv Slot Already Taken" }]);
  });

  it("restores the patient's note if nothing was booked", async () => {
    const app = await openSummary();
    app.store.dispatch(setReservationNote({ id: "412", text: "Allergic to penicillin" }));
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = "lost";
    await app.book();
    // The check has failed as well, so the step is "unknown" and no longer "sending" when the form
    // is saved. The later return finds an empty list, which ends the pending booking and has to
    // bring back the note along with the form.
    app.store.dispatch(saveFormUnlessSending(app.KIV));
    app.responses["GET reservations"] = createListResponse();
    const stateAfterReturn = (await app.returnToSummary()).getState();
    expect([stateAfterReturn.bookingStep, stateAfterReturn.bookingData.summary?.["412"]?.data]).toEqual([
      "form",
      "Allergic to penicillin",
    ]);
  });

  it("restores the patient's note if the session had expired", async () => {
    const app = await openSummary();
    app.store.dispatch(setReservationNote({ id: "412", text: "Allergic to penicillin" }));
    app.responses["POST reservations"] = createRefusal("VELQUIN_NOT_LOGGED_IN");
    app.responses["GET reservations"] = createListResponse();
    // Simulates the end of the session, at which the page saves its form.
    app.KIV.checkAjaxResponse = () => {
      app.store.dispatch(saveFormAndSearch(app.KIV));
      app.page.isLoggedIn = false;
      throw new HandledException(createRefusal("VELQUIN_NOT_LOGGED_IN"));
    };
    await app.book();
    app.page.isLoggedIn = true;
    const { bookingData } = (await app.returnToSummary()).getState();
    expect(bookingData.summary?.["412"]?.data).toBe("Allergic to penicillin");
  });

  it("hides the loader if there is no connection", async () => {
    const app = await openSummary();
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = "lost";
    await app.book();
    expect(app.store.getState()).toMatchObject({ bookingStep: "unknown", loader: false });
  });

  it("opens its appointment after a reload, and is not sent again", async () => {
    const app = await openSummary();
    // A promise that does not settle stands for a request still open when the page reloads: the
    // app sees neither an answer nor a failure. After the reload it has to rely on what it stored
    // before sending.
    app.responses["POST reservations"] = () => new Promise(() => {});
    await app.book();
    // The search no longer returns the slot after the reload. The appointment has to be recognised
    // from the stored request and the list of reservations, without the slot itself.
    app.responses["GET availabilities"] = createListResponse();
    app.responses["GET reservations"] = createListResponse(bookedAppointment);
    await app.reload();
    expect(app.openedPages[0]?.[0]).toBe("900");
    expect(app.getPostRequests()).toHaveLength(1);
  });

  it("is checked before the patient can book a slot of another search", async () => {
    const app = await openSummary();
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = "lost";
    await app.book();
    // The user opens s2, but the store shows the 09:00 slot of the unanswered booking. The open
    // question comes first, and s2 with its 10:00 slot appears once an empty list has answered it.
    const nextStore = await app.returnToSummary({ activityid: "13" }, "s2");
    expect(nextStore.getState()).toMatchObject({
      bookingStep: "unknown",
      selectedAvailabilities: [{ startTime: "09:00" }],
    });

    app.responses["GET reservations"] = createListResponse();
    void nextStore.dispatch(checkPendingBooking(app.KIV));
    await waitForResponses();
    expect(nextStore.getState()).toMatchObject({
      bookingStep: "form",
      loader: false,
      id: "s2",
      selectedAvailabilities: [{ startTime: "10:00" }],
    });

    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = "lost";
    void nextStore.dispatch(book(app.KIV));
    await waitForResponses();
    // Now the booking of s2 is the unanswered one, and the user returns to s1. The search criteria
    // say activity 13 while the entry has activity 12, so the match cannot depend on the criteria
    // of the search. Two POST requests are right here, one for each slot.
    app.responses["GET reservations"] = createListResponse({
      ...listedFields,
      startTime: "10:00",
      activityid: "12",
      resourceid: "7",
    });
    await app.returnToSummary({ activityid: "13" }, "s1");
    expect(app.openedPages[0]?.[0]).toBe("900");
    expect(app.getPostRequests()).toHaveLength(2);
  });
});

describe("a booking whose patient has left the page", () => {
  const listedFields = { resid: "900", memberid: "5", activityid: "12", resourceid: "7", is_pending: 0 };
  const bookedAppointment = { ...listedFields, start_date: "28/03/2026", startTime: "09:00" };

  it("opens its appointment instead of another slot if the platform has created it late", async () => {
    const app = await openSummary();
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = { result: "OK", return: { results: [] } };
    await app.book();
    // The empty list has sent the user back to the form with one alert, yet the booking is still
    // remembered. That is what lets the next visit, for another slot, find the appointment that
    // appeared late.
    expect([app.getStep(), app.alerts.length]).toEqual(["form", 1]);
    app.responses["GET reservations"] = { result: "OK", return: { results: [bookedAppointment] } };
    await app.returnToSummary({ activityid: "13" }, "s2");
    expect(app.openedPages[0]?.[0]).toBe("900");
    expect(app.getPostRequests()).toHaveLength(1);
  });

  it("opens an appointment that was created late, even if staff have booked for another caller since", async () => {
    const app = await openSummary({}, { isAdminLoggedIn: () => true });
    const createCriteria = (userid: string) => ({ activityid: "12", userid });
    await app.openSlot(createCriteria("5"));
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = { result: "OK", return: { results: [] } };
    await app.book();
    app.responses["POST reservations"] = createSuccess();
    // A successful booking for user 6 may remove its own record but not the one of user 5.
    // Otherwise the return to user 5 would show an empty form and invite a second booking of the
    // same appointment.
    void (await app.returnToSummary(createCriteria("6"), "s2")).dispatch(book(app.KIV));
    await waitForResponses();
    app.responses["GET reservations"] = { result: "OK", return: { results: [bookedAppointment] } };
    await app.returnToSummary(createCriteria("5"), "s1");
    expect(app.openedPages.at(-1)?.slice(0, 2)).toEqual(["900", "5"]);
    expect(app.getPostRequests().map(({ data }) => data.userid)).toEqual(["5", "6"]);
  });

  it("is checked in another window of the same user, who is notified once", async () => {
    const app = await openSummary();
    app.store.dispatch(setReservationNote({ id: "412", text: "Allergic to penicillin" }));
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = "lost";
    await app.book();
    // Permanent storage is shared between windows, so the record kept there must not contain the
    // patient's note. It needs just the fields that identify the appointment.
    expect(JSON.stringify(app.KIV.permanentLocalStorage.attributes)).not.toContain("penicillin");
    // A fresh window store for the same user imitates a second window, while permanentLocalStorage
    // stays as it was. The booking can therefore be found through the shared record alone.
    app.KIV.localStorage = createTestWindowStore({}, "5");
    app.responses["GET reservations"] = { result: "OK", return: { results: [bookedAppointment] } };
    await app.returnToSummary({}, "s2");
    expect(app.openedPages).toMatchObject([
      ["900", expect.anything(), { msg: expect.stringMatching(/.+: Kiv Booking Found$/) }],
    ]);
    const nextStore = await app.returnToSummary({}, "s2");
    expect(nextStore.getState()).toMatchObject({ bookingStep: "form", id: "s2" });
    expect(app.getPostRequests()).toHaveLength(1);
  });

  it("is ignored if another window was still sending it and has received the response", async () => {
    const app = await openSummary();
    const { permanentLocalStorage: permanentStorage } = app.KIV;
    const requestFields = {
      userid: "6",
      activityid: "12",
      resourceid: "7",
      start_date: "28/03/2026",
      startTime: "09:00",
    };
    permanentStorage.set("bookings_without_answer", [{ ownerid: "5", id: "s9", requests: { 412: requestFields } }]);
    app.responses["GET reservations"] = {
      result: "OK",
      return: { results: [{ ...bookedAppointment, memberid: "6" }] },
    };
    // Imitates waiting for a lock that the sending window holds: by the time the callback runs,
    // that window has its answer and has removed the record. The list contains an appointment that
    // matches the removed record, so the app would open it if it used a copy read before the lock
    // was granted.
    const request = async (_name: string, _options: LockOptions, run: () => Promise<unknown>) => {
      permanentStorage.unset("bookings_without_answer");
      return run();
    };
    vi.stubGlobal("navigator", { onLine: true, locks: { request } });
    const nextStore = await app.returnToSummary({}, "s2");
    expect([nextStore.getState().bookingStep, app.openedPages]).toEqual(["form", []]);
  });

  it("is not checked again after the same slot was booked from another search, with another id", async () => {
    const app = await openSummary();
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = { result: "OK", return: { results: [] } };
    await app.book();
    app.KIV.AvailabilitiesApp.store = undefined;
    // Slot s7 is the 09:00 slot under another id. Its successful booking has to clear the record
    // left by s1, so records must be compared by the details of the slot and not by id. If the old
    // record survived, opening s8 would find appointment 900 and open a second page.
    const store = createStoreWithSlots(app, slot({ id: "s7" }), slot({ id: "s8", startTime: "11:00" }));
    await app.openSlot({}, "s7");
    app.responses["POST reservations"] = createSuccess();
    void store.dispatch(book(app.KIV));
    await waitForResponses();
    expect(app.openedPages).toHaveLength(1);
    app.responses["GET reservations"] = { result: "OK", return: { results: [bookedAppointment] } };
    app.KIV.AvailabilitiesApp.store = undefined;
    const nextStore = createStoreWithSlots(app, slot({ id: "s8", startTime: "11:00" }));
    await app.openSlot({}, "s8");
    expect([app.openedPages.length, nextStore.getState().bookingStep]).toEqual([1, "form"]);
  });

  it("lets staff book another slot of the same list for the next caller", async () => {
    const app = await openSummary({}, { isAdminLoggedIn: () => true });
    await app.openSlot({ activityid: "12", userid: "5" });
    app.responses["POST reservations"] = () => new Promise(() => {});
    await app.book();
    markPageAsLeft();
    await app.openSlot({ activityid: "12", userid: "6" }, "s2");
    const nextState = app.KIV.AvailabilitiesApp.store?.getState();
    const expectedForm = { bookingStep: "form", loader: false, bookingData: { userid: "6" } };
    expect(nextState).toMatchObject({ ...expectedForm, selectedAvailabilities: [{ startTime: "10:00" }] });
    // app.getStep still reads the first store, whose request is open, while nextState comes from
    // the store that replaced it. The two bookings must not share their state, or the next
    // caller's form would be blocked by the loader.
    expect(app.getStep()).toBe("sending");
  });

  it("neither redirects the user nor blocks another user", async () => {
    const app = await openSummary();
    // A placeholder until the POST is made, when it is replaced by the resolver of that request.
    // The test can then deliver the answer at a moment of its choice.
    let respond = (_: ReturnType<typeof createSuccess>) => {};
    app.responses["POST reservations"] = () =>
      new Promise((resolve) => {
        respond = resolve;
      });
    await app.book();
    markPageAsLeft();
    const { getLoggedUserId, localStorage } = app.KIV;
    Object.assign(app.KIV, { getLoggedUserId: () => "77", localStorage: createTestWindowStore() });
    const nextStore = await app.returnToSummary({}, "s2");
    expect(nextStore.getState()).toMatchObject({ bookingStep: "form", loader: false, bookingData: { userid: "77" } });

    // The first user is back before the answer arrives. As the page of the booking has been left,
    // success is reported by an alert, and no appointment page may open over what the user is
    // doing now.
    Object.assign(app.KIV, { getLoggedUserId, localStorage });
    respond(createSuccess());
    await waitForResponses();
    expect(app.openedPages).toEqual([]);
    expect(app.alerts).toMatchObject([{ type: "success", msg: expect.stringContaining(": Booked") }]);
  });
});

it.each([
  ["before the app knows that the response is lost", "POST reservations"],
  ["while the app checks the list of appointments", "GET reservations"],
])("a user who signs in %s is not notified about the previous user's booking", async (_, requestName) => {
  const app = await openSummary();
  let loseResponse = () => {};
  app.responses["POST reservations"] = "lost";
  app.responses["GET reservations"] = "lost";
  // Overrides one of the two lost answers, so the named request stays open until loseResponse is
  // called. In the first row the POST itself hangs. In the second the POST is lost at once and the
  // check of the list hangs.
  app.responses[requestName] = () =>
    new Promise((resolve) => {
      loseResponse = () => resolve("lost");
    });
  await app.book();
  markPageAsLeft();
  const nextStorage = createTestWindowStore({}, "77");
  Object.assign(app.KIV, { getLoggedUserId: () => "77", localStorage: nextStorage });
  // Empties both arrays in place after the change of user, so that whatever they contain at the
  // end was caused by the previous user's booking.
  app.sentRequests.length = 0;
  app.alerts.length = 0;
  loseResponse();
  // Two minutes of simulated time give delayed checks a chance to run. Without this wait, the test
  // could pass merely because a repeated request was not yet due.
  await vi.advanceTimersByTimeAsync(120_000);
  expect([app.sentRequests, app.alerts, nextStorage.get("changes") ?? []]).toEqual([[], [], []]);
});

describe("a booking with a file and without a response", () => {
  const appointment = { resid: "900", memberid: "5", activityid: "12", resourceid: "7", startTime: "09:00" };
  const listResponse = {
    result: "OK" as const,
    return: { results: [{ ...appointment, is_pending: 0, start_date: "28/03/2026" }] },
  };
  const loseBookingWithFile = async () => {
    const uploadField = { enabled: 1, policy: 1, properties: { type: 4 } };
    const app = createBookingKiv({ customsReservationConfigurations: { custom_1: uploadField } });
    const store = createStoreWithSlots(app, slot({ res_custom_policy: ["custom_1"] }));
    const openSlot = async (id: string) => {
      void showBookingSummary(app.KIV, { id, isMultiple: false, querystring_obj: {} });
      await waitForResponses();
    };
    await openSlot("s1");
    // The id of the upload field is read from the form after the slot has been opened, and the
    // document is stored under the same id. This links the file to the booking of slot 412.
    const id = store.getState().bookingData.customFields?.["412"]?.custom_1?.id;
    store.dispatch(replaceDocuments([{ downloadid: "1", token: "", id, filename: "a.pdf", content: "data:," }]));
    app.responses["POST reservations/900/downloads"] = { result: "OK" };
    app.responses["POST reservations"] = "lost";
    app.responses["GET reservations"] = "lost";
    void store.dispatch(book(app.KIV));
    await waitForResponses();
    const getUploads = () =>
      app.sentRequests.filter(({ method, path }) => method === "POST" && path.endsWith("/downloads"));
    return { ...app, store, open: openSlot, getUploads };
  };

  it("uploads the file once, even after several checks", async () => {
    const { KIV, store, responses, open, getUploads, alerts } = await loseBookingWithFile();
    // Both checks fail because the list is still lost. If every check arranged its own upload, the
    // file would be sent several times once the appointment is found, so the test expects exactly
    // one upload.
    for (let attempt = 0; attempt < 2; attempt += 1) {
      void store.dispatch(checkPendingBooking(KIV));
      await waitForResponses();
    }
    // Opening another slot checks the booking too.
    KIV.AvailabilitiesApp.store = undefined;
    await open("s2");
    markPageAsLeft();
    alerts.length = 0;
    responses["GET reservations"] = listResponse;
    // The page has been left, so no visit triggers the check; the return of the connection does.
    // The alerts were emptied before, which leaves the success message as the single expected one.
    window.dispatchEvent(new Event("online"));
    await waitForResponses();
    expect(getUploads()).toMatchObject([{ data: { filename: "a.pdf" } }]);
    expect(alerts).toMatchObject([{ type: "success" }]);
  });

  it("warns after a reload that the file is missing", async () => {
    const app = await loseBookingWithFile();
    // The file is held in the memory of the page, which a reload clears, while the record of the
    // booking survives. The appointment is found, but there is nothing to upload, so the message
    // has to be a warning instead of a plain success.
    app.KIV.localStorage.memory.unset("bookingPages");
    app.KIV.AvailabilitiesApp.store = undefined;
    app.responses["GET reservations"] = listResponse;
    await app.open("s1");
    expect(app.getUploads()).toEqual([]);
    const msg = "Kiv Booking Found KIV Summary Upload Document Error";
    expect(app.openedPages).toMatchObject([["900", "5", { type: "warning", msg }]]);
  });
});

describe("a booking that needs a step in the profile", () => {
  const cardFields = { payment_method_required: 1, online_activityPrice: 0 } as const;
  // Brings the booking to the point where the user is sent to the payment page. No POST may have
  // been made yet, because the reservation waits for the card. The success answer is already in
  // place, so a booking that resumes can complete.
  const openCardPage = async () => {
    const app = await openSummary();
    app.KIV.AvailabilitiesApp.store = undefined;
    const store = createStoreWithSlots(app, slot(cardFields));
    await app.openSlot();
    app.responses["POST reservations"] = createSuccess();
    void store.dispatch(book(app.KIV));
    await waitForResponses();
    expect(app.openedPages[0]?.slice(0, 2)).toEqual(["profile", "profile/payment_method"]);
    expect(app.getPostRequests()).toEqual([]);
    return { ...app, store };
  };

  it("resumes automatically once a card is saved", async () => {
    const app = await openCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    await app.returnToSummary();
    expect(app.getPostRequests()).toHaveLength(1);
    expect(app.openedPages[1]?.[0]).toBe("900");
  });

  it("shows the form and sends nothing if no card was saved", async () => {
    const app = await openCardPage();
    const store = await app.returnToSummary();
    // The first return without a card uses up the intention to resume. A card saved later must not
    // trigger a booking that the user no longer expects, which the second return below verifies.
    expect(app.getPostRequests()).toEqual([]);
    expect(store.getState()).toMatchObject({ loader: false, bookingStep: "form" });
    // The booking does not resume later either, after another visit to the profile.
    app.fields.user_payment = { user_paymentid: 1 };
    await app.returnToSummary();
    expect(app.getPostRequests()).toEqual([]);
  });

  it("does not resume after a long time", async () => {
    const app = await openCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    // Forty minutes pass before the return. The saved card alone is not enough to resume: the old
    // intention has expired, and the user gets the form and has to confirm the booking again.
    await vi.advanceTimersByTimeAsync(40 * 60_000);
    const store = await app.returnToSummary();
    expect(app.getPostRequests()).toEqual([]);
    expect(store.getState()).toMatchObject({ loader: false, bookingStep: "form" });
  });

  it("resumes neither for another slot nor for another user", async () => {
    const app = await openCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    app.responses["GET availabilities"] = {
      result: "OK",
      return: { results: { availabilities: [slot({ id: "s2" })] } },
    };
    app.page.route = route("s2");
    app.KIV.AvailabilitiesApp.store = undefined;
    await app.openSlot({}, "s2");
    expect(app.getPostRequests()).toEqual([]);

    // Starts again from a fresh payment page, so the first half cannot influence the result. This
    // time the slot is the same and the user differs, and the form must belong to user 77.
    const otherApp = await openCardPage();
    otherApp.fields.user_payment = { user_paymentid: 1 };
    otherApp.KIV.getLoggedUserId = () => "77";
    const store = await otherApp.returnToSummary();
    expect(otherApp.getPostRequests()).toEqual([]);
    expect(store.getState().bookingData.userid).toBe("77");
  });

  it("keeps the chosen family member and the form's values", async () => {
    const settings = { forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1 };
    const app = await openSummary(settings, { getProfileFieldToUpdate: () => ["kivEmail"] });
    await app.openSlot({ activityid: "12", userid: "6" });
    app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    app.responses["GET users/6"] = { result: "OK", return: { memberid: "6" } };
    await app.book();
    expect(app.openedPages[0]?.slice(0, 2)).toEqual(["profile", "profile/complete/6"]);
    const familyMemberCriteria = { activityid: "12", userid: "6" };
    const storeAfterReturn = await app.returnToSummary(familyMemberCriteria);
    // The first return has no sign that the profile was completed, so the form comes back with its
    // note and nothing is sent. The user books again and is sent to the profile once more. After
    // the flag is set, the next return resumes, which leaves a single POST, for user 6.
    expect(storeAfterReturn.getState().bookingData.summary?.["412"]?.data).toBe("Knee");
    void storeAfterReturn.dispatch(book(app.KIV));
    await waitForResponses();
    app.KIV.localStorage.set("complete_profile_flow_proceed", true);
    app.responses["POST reservations"] = createSuccess();
    await app.returnToSummary(familyMemberCriteria);
    expect(app.getPostRequests().map(({ data }) => data.userid)).toEqual(["6"]);
    expect(app.openedPages.at(-1)?.slice(0, 2)).toEqual(["900", "6"]);
  });

  it("asks for its files again if they are lost", async () => {
    const app = await openCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    const savedForm = findUnsentForm(app.KIV, "booking") as SavedBookingForm;
    // Saves the form again with the name of a file but an empty list as the last argument, as if
    // the file itself had been lost. Resuming would book without the letter, so the app has to
    // stop and alert the user.
    saveUnsentForm(app.KIV, "booking", "5", { ...savedForm, files: ["letter"] }, []);
    await app.returnToSummary();
    expect(app.getPostRequests()).toEqual([]);
    expect(app.alerts).toHaveLength(1);
  });
});

describe("a chosen slot after a change of language", () => {
  const createItalianResponse = (fields = {}) =>
    createSlotResponse([slot({ activityTitle: "Visita", ...fields })]) as never;

  // The new title is taken over if the response contains the same slot for the same insurance. In
  // the third row the id matches but the insurance differs, so the slot keeps the title "Visit"
  // instead of taking details from another offer.
  it.each([
    ["gets its title in the new language", createItalianResponse(), "Visita"],
    ["keeps its title if the new response does not contain the slot", createSlotResponse([]) as never, "Visit"],
    [
      "keeps its title if the new response contains the slot only for another insurance",
      createItalianResponse({ insuranceid: "2" }),
      "Visit",
    ],
  ])("%s", async (_, searchResponse, activityTitle) => {
    const app = await openSummary();
    const store = createStoreWithSlots(app, slot({ activityTitle: "Visit" }));
    // The search is loaded and the slot chosen before the language changes. The return then has to
    // match the chosen slot with the new response, and keep the choice even if that response is
    // empty.
    await store.dispatch(fetchAvailabilities(app.KIV));
    await app.openSlot();
    app.responses["GET availabilities"] = searchResponse;
    app.KIV.config.set({ lang: "it" });
    const storeAfterReturn = await app.returnToSummary();
    expect(storeAfterReturn.getState().selectedAvailabilities).toMatchObject([{ id: "s1", activityTitle }]);
  });
});
