/*
 * Tests the operations of the appointment page, together with helpers for note drafts, the video
 * call and the prescription services, against a fake `KIV` without a server. REST requests wait in
 * `pendingRequests` until a test answers them through `respondTo`, so the test controls the order
 * of responses and can lose or fail one. Appointment lists take another way, through
 * `fetchReservations` and `foundReservations`, and messages to the doctor collect in `alerts`.
 * These variables are shared by the whole file and reset before each test, so the tests cannot run
 * concurrently. An empty `pendingRequests` at the end shows that no unexpected request was sent.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { Kiv } from "../../../core/kiv.ts";
import { pendingChanges } from "../../../core/page/pending-changes.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { getPageGlobals } from "../../../core/start/globals.ts";
import { StorageModel } from "../../../core/storage/key-value-store.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { fakeKivWithPageHelpers } from "../../../shell/testing.ts";
import { createNoteFromObservation } from "./note.ts";
import { createNoteDraftStorage } from "./notes/note-drafts.ts";
import { createSummaryStore } from "./store.ts";
import { createSummaryOperations } from "./summary-operations.ts";
import { isInVideoWindow } from "./video-outcome.tsx";
import { createWidgetOptions } from "./widgets/osigu.ts";
import { isPrescriptionProviderAvailable } from "./widgets/prescription-script.ts";

/**
 * `request` joins method and path, as in "PUT observations/1". Query strings are not part of it,
 * so every reading of the notes is "GET observations".
 */
interface PendingRequest {
  request: string;
  data?: Record<string, unknown>;
  respond(response: Partial<ResponseEnvelope> | undefined): void;
}

/**
 * Takes place on 4 February 2026, the day on which `beforeEach` sets the clock, because the "eu"
 * format puts the day first. `isHiddenArea: 2` makes it a video appointment.
 */
const reservation: ReservationFields = {
  resid: "7",
  memberid: "1001",
  fname: "Anna",
  lname: "Rinaldi",
  start_date: "04/02/2026",
  startTime: "10:00",
  isHiddenArea: 2,
};
/**
 * A response that was lost: the request may or may not have taken effect. It differs from
 * answering with undefined, which rejects the promise.
 */
const NO_RESPONSE_RESULT = { result: "ERROR", exception: NO_RESPONSE_EXCEPTION } as const;
const createObservation = (observationid: string, body: string) => ({ observationid, body, created: 1770000000 });

let pendingRequests: PendingRequest[];
let alerts: { type?: string; msg?: string }[];
let foundReservations: ReservationFields[];
let fetchReservations: () => Promise<{ result: string }>;

/**
 * Settings passed by a test override the defaults. The signed-in doctor always has the id "301",
 * so an appointment with another `resourceid` belongs to a colleague.
 */
function createClinicKiv(settings: Record<string, unknown> = {}): Kiv {
  const { KIV } = fakeKivWithPageHelpers({
    settings: { timeZone: "UTC", dateFormat: "eu", defaultMeetingGateway: "demo", ...settings },
    config: { isPortalInstance: () => false },
    members: {
      isLoggedIn: () => true,
      isAdminLoggedIn: () => true,
      isOneTimeUser: () => false,
      isValidationEnabled: () => false,
      getSessionid: () => "s1",
      getLoggedUserDataField: () => undefined,
      permanentLocalStorage: new StorageModel({ id: "browser", type: "localStorage" }),
      loadingRegion: { show() {}, reset() {} },
      getLoggedUserId: () => "301",
      clearResponseCacheItemsByJsonFn: vi.fn(),
      // The promise stays open until the test calls `respond`. Code that awaits a request the test
      // does not answer therefore hangs, and the test times out.
      ajaxRest: ({ searchPath, ajax }: { searchPath: string; ajax: { options: { method: string }; data?: object } }) =>
        new Promise((resolve, reject) => {
          // Rejects the promise without a reason, as after an exception that was already shown in an alert.
          const respond: PendingRequest["respond"] = (response) => (response ? resolve(response) : reject());
          pendingRequests.push({ request: `${ajax.options.method} ${searchPath}`, data: { ...ajax.data }, respond });
        }),
    },
  });
  // Clearing does nothing here, so `alerts` keeps every message of the test, including those the
  // real page would have removed.
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void alerts.push(alert ?? {}), "KIV:clearAlert": () => {} });
  // Reads both variables at the time of the call, so a test can change what the clinic answers
  // between two fetches with the same `KIV`.
  KIV.reqres.setHandlers({
    "reservation:entities:new": (() => ({
      fetch: () => fetchReservations(),
      toJSON: () => foundReservations,
    })) as never,
  });
  return KIV;
}

const respondTo = async (request: string, response?: Partial<ResponseEnvelope>) => {
  // The request may be sent only after other asynchronous steps, so this waits for it and fails if
  // it never comes.
  await vi.waitFor(() => expect(pendingRequests.map((pendingRequest) => pendingRequest.request)).toContain(request));
  // Removes only the first match. Two identical requests need two calls, and are answered in the
  // order in which they were sent.
  pendingRequests
    .splice(
      pendingRequests.findIndex((pendingRequest) => pendingRequest.request === request),
      1,
    )[0]
    ?.respond(response);
  // Lets the code that was waiting for the response run on before the test continues.
  await vi.advanceTimersByTimeAsync(0);
};

/**
 * Takes a `KIV` from tests that must prepare something first, such as stored drafts, and otherwise
 * makes a new one.
 */
async function openPage(KIV = createClinicKiv()) {
  const store = createSummaryStore("7");
  const operations = createSummaryOperations(KIV, store);
  // Not awaited, because the fetch ends only when the notes are answered, which happens in the
  // next step. Awaiting it here would block the test.
  operations.fetchReservationIfNeeded();
  await respondTo("GET observations", { result: "OK", return: { results: [createObservation("1", "Old")] } });
  return { store, operations, getNoteTexts: () => store.getState().resourceNotes.data.map(({ body }) => body) };
}

beforeEach(() => {
  // The fake clock also moves on with real time, so waits that a test does not advance itself come
  // to an end.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  // Half an hour before the appointment starts, which the tests of the video call rely on.
  vi.setSystemTime("2026-02-04T09:30:00Z");
  pendingRequests = [];
  // Lives in another module and so outlasts a test. A change left open by one test could otherwise
  // affect the next.
  pendingChanges.clear();
  alerts = [];
  foundReservations = [reservation];
  fetchReservations = async () => ({ result: "OK" });
  // Vitest runs the returned function after each test.
  return () => vi.useRealTimers();
});

it("checks whether a new note was saved if the response is lost, and never creates it twice", async () => {
  const { operations, getNoteTexts } = await openPage();
  const isFirstSaved = operations.addResourceNote("Rash\non the left arm");
  await respondTo("POST observations", NO_RESPONSE_RESULT);
  // The saved text has a space where the doctor typed a line break. The note must still be
  // recognised as the same one, or it would count as not saved.
  const savedNotes = [createObservation("1", "Old"), createObservation("2", "Rash on the left arm")];
  await respondTo("GET observations", { result: "OK", return: { results: savedNotes } });
  expect([await isFirstSaved, getNoteTexts()]).toEqual([true, ["Old", "Rash on the left arm"]]);

  // This time the check gets no response either, so the note's fate stays unknown: the call
  // answers false and the doctor gets the test's first alert.
  const isSecondSaved = operations.addResourceNote("Second");
  await respondTo("POST observations", NO_RESPONSE_RESULT);
  await respondTo("GET observations", NO_RESPONSE_RESULT);
  expect([await isSecondSaved, alerts.length]).toEqual([false, 1]);
  // The retry reads the notes before sending anything. It finds "Second" there and succeeds
  // without a POST, which the empty `pendingRequests` confirms.
  const isRetrySaved = operations.addResourceNote("Second");
  await respondTo("GET observations", {
    result: "OK",
    return: { results: [...savedNotes, createObservation("3", "Second")] },
  });
  expect([await isRetrySaved, getNoteTexts(), pendingRequests]).toEqual([
    true,
    ["Old", "Rash on the left arm", "Second"],
    [],
  ]);
});

it("creates a second note instead of overwriting a first one that was saved late", async () => {
  // Makes the appointment the signed-in doctor's own, since "301" is their id.
  foundReservations = [{ ...reservation, resourceid: "301" }];
  const { operations, getNoteTexts } = await openPage();
  const isFirstSaved = operations.addResourceNote("First");
  await respondTo("POST observations", NO_RESPONSE_RESULT);
  await respondTo("GET observations", NO_RESPONSE_RESULT);
  expect(await isFirstSaved).toBe(false);
  const savedNotes = {
    result: "OK",
    return: { results: [createObservation("1", "Old"), createObservation("2", "First")] },
  } as const;
  // Three seconds later the notes are read again without a call from the test. That brings in
  // "First", whose saving could not be confirmed before.
  await vi.advanceTimersByTimeAsync(3000);
  await respondTo("GET observations", savedNotes);
  await respondTo("GET observations", savedNotes);
  expect(getNoteTexts()).toEqual(["Old", "First"]);
  // Reads the notes first, as after any unconfirmed save, but finds no "Second" and so creates it.
  // "First" must remain as a note of its own.
  const isSecondSaved = operations.addResourceNote("Second");
  await respondTo("GET observations", savedNotes);
  await respondTo("POST observations", { result: "OK", return: createObservation("3", "Second") });
  expect([await isSecondSaved, getNoteTexts()]).toEqual([true, ["Old", "First", "Second"]]);
});

it("keeps only those drafts that the clinic has not saved", async () => {
  const KIV = createClinicKiv();
  const drafts = createNoteDraftStorage(KIV, "7");
  const existingNote = createNoteFromObservation(KIV, createObservation("1", "Old"));
  drafts.save("Old, changed", existingNote);
  // This draft of a new note has the same text as the saved note "1", so it counts as saved and is
  // dropped. The changed draft of note "1" differs from the saved text and stays.
  drafts.save("Old");
  await openPage(KIV);
  expect([drafts.load(), drafts.load(existingNote)]).toEqual([undefined, "Old, changed"]);
});

it("moves the draft of a deleted note to a new note", async () => {
  const KIV = createClinicKiv();
  const drafts = createNoteDraftStorage(KIV, "7");
  drafts.save("New");
  // `openPage` answers with note "1" only, so note "2" counts as deleted. Its draft is appended to
  // the draft of the new note on a line of its own, so neither text is lost.
  const deletedNote = createNoteFromObservation(KIV, createObservation("2", "Otitis"));
  drafts.save("Otitis left", deletedNote);
  // The id "70" begins with "7". Its draft must not be mistaken for one of appointment "7".
  createNoteDraftStorage(KIV, "70").save("Another visit");
  await openPage(KIV);
  expect([drafts.load(), drafts.load(deletedNote)]).toEqual(["New\nOtitis left", undefined]);
});

it("shows the year of a note from an earlier year", () => {
  // `created` counts seconds, while `getTime` returns milliseconds. Noon keeps the day the same
  // where the local time is some hours away from UTC.
  const getNoteDate = (day: string) =>
    createNoteFromObservation(createClinicKiv(), {
      ...createObservation("1", ""),
      created: new Date(`${day}T12:00`).getTime() / 1000,
    }).createDate;
  // Replaces the timers of `beforeEach` and fakes only the date, since nothing here waits. The
  // current year is 2026, so only the note from 2024 shows its year.
  vi.useFakeTimers({ now: new Date("2026-02-04T09:00:00Z"), toFake: ["Date"] });
  expect([getNoteDate("2026-01-15"), getNoteDate("2024-01-15")]).toEqual([
    "Thursday 15 January",
    "Monday 15 January 2024",
  ]);
  vi.useRealTimers();
});

it("shows a colleague's version of a note before overwriting it", async () => {
  const { operations, getNoteTexts } = await openPage();
  // The second argument is the text from which the doctor started editing. If the clinic now has
  // another text, a colleague has changed the note.
  const save = () => operations.updateResourceNote({ id: "1", body: "Mine", createDate: "", owner: 0 }, "Old");
  const colleaguesVersion = { result: "OK", return: { results: [createObservation("1", "Theirs")] } } as const;
  const first = save();
  await respondTo("GET observations", colleaguesVersion);
  // Nothing was written: the call answers false, no PUT is waiting, and the page now shows the
  // colleague's text.
  expect([await first, getNoteTexts(), pendingRequests]).toEqual([false, ["Theirs"], []]);
  // The same call succeeds now, because the doctor has seen "Theirs" and chosen to save all the
  // same. A third version would have to be shown first.
  const second = save();
  await respondTo("GET observations", colleaguesVersion);
  await respondTo("PUT observations/1", { result: "OK", return: createObservation("1", "Mine") });
  expect([await second, getNoteTexts()]).toEqual([true, ["Mine"]]);
});

it("leaves the notes unchanged after a refusal or an exception, and shows the refusal's message", async () => {
  const { operations, getNoteTexts, store } = await openPage();
  const refusedNote = operations.addResourceNote("New");
  await respondTo("POST observations", { result: "ERROR", msg: "No" });
  const failedDeletion = operations.deleteResourceNote("1");
  // Without a response the promise is rejected, so the code reads the notes to learn whether the
  // deletion took effect. Note "1" is still there, so the answer is false.
  await respondTo("DELETE observations/1");
  await respondTo("GET observations", { result: "OK", return: { results: [createObservation("1", "Old")] } });
  // Only the refusal adds an alert. The exception adds none, because such an exception has already
  // been shown elsewhere.
  expect([await refusedNote, await failedDeletion, getNoteTexts(), alerts]).toEqual([
    false,
    false,
    ["Old"],
    [expect.objectContaining({ type: "danger", msg: "No" })],
  ]);
  expect(store.getState().resourceNotes.loader).toBe(false);
});

it("shows no loader during a silent refresh, and keeps a note that was added meanwhile", async () => {
  const { operations, getNoteTexts, store } = await openPage();
  operations.fetchReservationIfNeeded(true);
  // The refresh is now waiting for the notes, so the new note is added while an older question is
  // still open.
  await vi.waitFor(() => expect(pendingRequests).toHaveLength(1));
  expect(store.getState()).toMatchObject({ reservation: { isFetching: false }, resourceNotes: { loader: false } });
  const addition = operations.addResourceNote("New");
  await respondTo("POST observations", { result: "OK", return: createObservation("2", "New") });
  await addition;
  // This answer does not contain the note "New", which was saved while the refresh was under way.
  // Replacing the list with it would make the note vanish from the page.
  await respondTo("GET observations", { result: "OK", return: { results: [createObservation("1", "Old")] } });
  expect(getNoteTexts()).toEqual(["Old", "New"]);
});

it("stops loading if the appointment is not found, but a silent refresh keeps the shown one", async () => {
  const { operations, store } = await openPage();
  // Two records for one id are as useless as none, because the page cannot tell which one is
  // meant. A silent refresh ignores them, while a visible fetch ends loading and alerts the
  // doctor.
  foundReservations = [reservation, reservation];
  await operations.fetchReservationIfNeeded(true);
  expect([store.getState().reservation.data, alerts]).toEqual([reservation, []]);
  await operations.fetchReservationIfNeeded();
  expect([store.getState().reservation.isFetching, alerts.length]).toEqual([false, 1]);
});

it("does not report an appointment as missing if the doctor has just booked it with a colleague", async () => {
  const KIV = createClinicKiv();
  foundReservations = [];
  // "302" is a colleague and "301" the doctor. Only an appointment of their own counts as missing.
  // Neither case raises an alert, because no appointment was on show and the page itself gives the
  // reason.
  for (const [resourceid, isMissing] of [
    ["302", false],
    ["301", true],
  ] as const) {
    KIV.localStorage.set("last_reservation_added", { resid: "7", resourceid });
    const store = createSummaryStore("7");
    await createSummaryOperations(KIV, store).fetchReservationIfNeeded();
    expect([Boolean(store.getState().reservation.failureText), alerts]).toEqual([isMissing, []]);
  }
});

it("finishes loading even if a silent refresh is requested meanwhile", async () => {
  const { operations, store } = await openPage();
  // Filled in as soon as the promise is created, since its executor runs at once. The empty
  // function only gives the variable a value before that.
  let respondToList = () => {};
  const list = new Promise<{ result: string }>((resolve) => {
    respondToList = () => resolve({ result: "OK" });
  });
  fetchReservations = () => list;
  const loading = operations.fetchReservationIfNeeded();
  expect(store.getState().reservation.isFetching).toBe(true);
  // Returns although the list is still unanswered, so the silent refresh gives way to the visible
  // fetch. If it took over, the spinner might never be switched off.
  await operations.fetchReservationIfNeeded(true);
  respondToList();
  await respondTo("GET observations", { result: "OK", return: { results: [] } });
  await loading;
  expect(store.getState().reservation.isFetching).toBe(false);
});

it("reports the actual result of a cancellation whose response was lost, and closes the dialog", async () => {
  const { operations, store } = await openPage();
  const cancellation = operations.cancelReservation();
  expect(store.getState().cancelReservationRequest).toBe(true);
  await respondTo("DELETE reservations/7", NO_RESPONSE_RESULT);
  // The check after the lost response goes through `ajaxRest`, unlike the page's own fetch. It
  // finds the appointment cancelled, so the doctor hears of a success.
  await respondTo("GET reservations", { result: "OK", return: [{ ...reservation, is_pending: 4 }] });
  await cancellation;
  expect(alerts).toMatchObject([{ type: "success", msg: expect.stringMatching(/^Anna Rinaldi/) }]);
  // The page shows the cancelled status without fetching the appointment again.
  expect(store.getState().reservation.data.is_pending).toBe(4);

  // Undoes the cancellation at the clinic, because the dialog opens only for an appointment that
  // still stands.
  foundReservations = [reservation];
  await operations.setCancelReservationDialogVisibility(true);
  expect(store.getState().dialogCancelReservationVisibility).toBe(true);
  const failedCancellation = operations.cancelReservation();
  // Both the cancellation and the check fail, so the result stays unknown. The loader and the
  // dialog must be closed even then, or the page would remain blocked.
  await respondTo("DELETE reservations/7");
  await respondTo("GET reservations", NO_RESPONSE_RESULT);
  await failedCancellation;
  expect(store.getState()).toMatchObject({
    cancelReservationRequest: false,
    dialogCancelReservationVisibility: false,
  });
});

it("shows that an appointment is completed even if it cannot be fetched again", async () => {
  const { operations, store } = await openPage();
  const completion = operations.updateReservations({ is_pending: 5 });
  // The PUT is sent only after the appointment has been read again. Waiting for it ensures that
  // this reading succeeds before the next line makes later ones fail.
  await vi.waitFor(() => expect(pendingRequests).toHaveLength(1));
  fetchReservations = async () => Promise.reject();
  await respondTo("PUT reservations/7", { result: "OK" });
  await completion;
  // The failed refresh must neither undo the status 5 that the page took from the successful
  // change nor add a second alert.
  await operations.fetchReservationIfNeeded(true);
  expect(alerts).toMatchObject([{ type: "success", msg: "Anna Rinaldi: Kiv Visit Held Stored" }]);
  expect(store.getState()).toMatchObject({ reservation: { data: { is_pending: 5 } }, updateReservationRequest: false });
});

it("does not mark a rescheduled appointment as no-show", async () => {
  const { operations, store } = await openPage();
  // The page still shows 4 February while the clinic already has the 5th. Nobody has missed the
  // new time, so no PUT may be sent.
  foundReservations = [{ ...reservation, start_date: "05/02/2026" }];
  await operations.updateReservations({ is_pending: 6 });
  expect([pendingRequests, alerts]).toMatchObject([
    [],
    [{ type: "warning", msg: expect.stringContaining("KIV Summary Moved") }],
  ]);
  expect(store.getState().updateReservationRequest).toBe(false);
});

it("tells a doctor whose session ends while marking a no-show that nothing was changed", async () => {
  const KIV = createClinicKiv();
  const { operations } = await openPage(KIV);
  // The session ends during the check that comes before the change. The rejection has no reason,
  // so the doctor would learn nothing without the extra warning.
  fetchReservations = async () => {
    KIV.isLoggedIn = () => false;
    throw undefined;
  };
  await operations.updateReservations({ is_pending: 6 });
  expect([pendingRequests, alerts]).toMatchObject([
    [],
    [{ type: "warning", msg: expect.stringContaining("Kiv Change Not Made") }],
  ]);
});

it("removes the message about a rescheduled appointment when it is cancelled", async () => {
  const KIV = createClinicKiv();
  const clearedSubjects: string[] = [];
  // The event names a subject whose earlier messages no longer hold. It must equal the `subject`
  // of the alert, here "Anna Rinaldi", for the right message to go.
  KIV.on("change:begins", (subject) => void clearedSubjects.push(subject));
  const { operations } = await openPage(KIV);
  const refreshWith = async (changedFields: ReservationFields) => {
    foundReservations = [{ ...reservation, ...changedFields }];
    const refresh = operations.fetchReservationIfNeeded(true);
    await respondTo("GET observations", { result: "OK", return: { results: [] } });
    await refresh;
  };
  await refreshWith({ start_date: "05/02/2026" });
  expect([alerts, clearedSubjects]).toMatchObject([[{ msg: "KIV Summary Moved", subject: "Anna Rinaldi" }], []]);
  // The date changes again, but the appointment is cancelled as well. That adds no second message
  // about the move, only the event that withdraws the first one.
  await refreshWith({ start_date: "06/02/2026", is_pending: 3 });
  expect([alerts.length, clearedSubjects]).toEqual([1, ["Anna Rinaldi"]]);
});

it("tells the doctor only once that a colleague has taken over the appointment", async () => {
  const { operations, store } = await openPage();
  foundReservations = [];
  await operations.fetchReservationIfNeeded(true);
  // The page refreshes itself repeatedly, so the second empty answer must not repeat the warning.
  // The record stays on the page, as the last expectation shows.
  await operations.fetchReservationIfNeeded(true);
  expect(alerts).toMatchObject([{ type: "warning", msg: "KIV Summary Gone" }]);
  expect(store.getState().reservation.data.resid).toBe("7");
});

// The clock stands at 09:30. A start at 10:30 is exactly an hour away and counts, 10:31 does not,
// and 00:10 was over nine hours ago, which shows that a late start sets no limit.
it.each<[string, ReservationFields, boolean]>([
  ["shown from an hour before the start", { startTime: "10:30" }, true],
  ["hidden more than an hour before the start", { startTime: "10:31" }, false],
  ["shown long after the start", { startTime: "00:10" }, true],
  ["hidden after the meeting has ended", { meeting_status: 2 }, false],
  ["hidden for a cancelled appointment", { is_pending: 3 }, false],
  ["hidden for an appointment at the clinic", { isHiddenArea: 0 }, false],
])("the patient's presence in the video call is %s", (_, fields, isShown) => {
  expect(isInVideoWindow(createClinicKiv(), { ...reservation, ...fields })).toBe(isShown);
});

it("offers a prescription service only if it needs no script or the page contains the script", () => {
  const isAvailable = (provider: string, use_sandbox = 0) =>
    isPrescriptionProviderAvailable(createClinicKiv({ prescriptionSoftwares: { osigu: { use_sandbox } } }), provider);
  // Only the regular script is on the page, so Osigu is available but its test system is not.
  // Memed lacks its script, and Nexodata needs none.
  getPageGlobals().prescriptionScripts = { osigu: { src: "https://osigu.example/widget.js" } };
  const availability = [isAvailable("osigu"), isAvailable("osigu", 1), isAvailable("memed"), isAvailable("nexodata")];
  expect(availability).toEqual([true, false, false, true]);
});

it("uses the access to the prescription service that the clinic has set, and passes contacts only if doctors see them", () => {
  getPageGlobals().prescriptionScripts = {
    osigu: { clientId: "standard", clientSecret: "s" },
    "osigu-sandbox": { clientId: "sandbox", clientSecret: "s" },
  };
  const getOptions = (osigu: object, patientContactDataVisibility = 1) =>
    createWidgetOptions(createClinicKiv({ prescriptionSoftwares: { osigu }, patientContactDataVisibility }), "L", {
      ...reservation,
      phone: "+5255 +5212",
      birthday: "12/04/1984",
    });
  const ownAccess = { apikey_frontend: "own", apisecret_frontend: "s" };
  // The clinic's own access counts only with both key and secret, so a key alone falls back to the
  // standard one. With `use_sandbox` the sandbox access wins even over a complete own one.
  const clientIds = [ownAccess, { ...ownAccess, use_sandbox: 1 }, { apikey_frontend: "own" }, {}].map(
    (access) => getOptions(access).clientId,
  );
  expect(clientIds).toEqual(["own", "sandbox", "standard", "standard"]);
  // Only the leading "+52" is removed, and the second number stays as it was written: "+5255
  // +5212" becomes "55 +5212". Without the contact setting, the phone number and the birthday are
  // both passed as empty.
  expect(getOptions({}).patient).toMatchObject({ phoneNumber: "55 +5212", sex: "MALE", surnames: "Rinaldi" });
  expect(getOptions({}, 0).patient).toMatchObject({ phoneNumber: "", dateOfBirth: "" });
});

it("closes the cancellation dialog when the appointment is rescheduled", async () => {
  const { store, operations } = await openPage();
  await operations.setCancelReservationDialogVisibility(true);
  // Not awaited, because the refresh goes on to wait for the notes, which this test never answers.
  // Advancing the clock by 0 is enough for the appointment to arrive.
  void operations.fetchReservationIfNeeded(true);
  await vi.advanceTimersByTimeAsync(0);
  // A refresh that finds the same time leaves the dialog open. Only the move to 11:00 closes it,
  // since the question was about the old time.
  expect(store.getState().dialogCancelReservationVisibility).toBe(true);
  foundReservations = [{ ...reservation, startTime: "11:00" }];
  void operations.fetchReservationIfNeeded(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(store.getState().dialogCancelReservationVisibility).toBe(false);
});

// The first case writes the time as "10:00am" where the page has "10:00", so the times must be
// compared by meaning and not as text. The status "4" comes as a string for the same reason.
it.each<[string, ReservationFields[], string | undefined]>([
  ["calls the patient in if the appointment is unchanged", [{ ...reservation, startTime: "10:00am" }], undefined],
  [
    "warns the doctor instead of calling the patient in if the appointment has been cancelled",
    [{ ...reservation, is_pending: "4" }],
    "warning",
  ],
  [
    "warns the doctor instead of calling the patient in if the appointment has been rescheduled",
    [{ ...reservation, start_date: "05/02/2026" }],
    "warning",
  ],
  ["shows an error instead of calling the patient in if the appointment is not found", [], "danger"],
])("%s", async (_, currentReservations, expectedAlertType) => {
  const { operations, store } = await openPage();
  foundReservations = currentReservations;
  const patientCall = operations.callPatient();
  // Only the unchanged appointment may lead to a message. In the other cases a POST would stay
  // unanswered, and the next line would wait until the test times out.
  if (!expectedAlertType) await respondTo("POST reservations/7/_sendmessage", { result: "OK", msg: "Called" });
  await patientCall;
  expect([alerts.map(({ type }) => type), pendingRequests]).toEqual([[expectedAlertType ?? "success"], []]);
  expect(store.getState().callPatientLoader).toBe(false);
});
