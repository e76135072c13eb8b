/*
 * Tests the operations of the summary page, and some helpers around them, against a simulated
 * clinic. Requests do not answer by themselves: each waits in a shared list until the test answers
 * it, which lets a test lose an answer, delay it or change the data in between. The reservation
 * list is separate and comes from two variables that a test may replace at any time. Most tests
 * open the page with one note, start an operation without awaiting it, answer its requests in the
 * expected order and then compare result, store and alerts. The shared variables are set anew
 * before each test.
 */
import { beforeEach, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { StorageModel } from "../../../core/memory/storage.ts";
import { openChanges } from "../../../core/page/open-changes.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { shellKiv } from "../../../shell/testing.ts";
import { resourceNote } from "./note.ts";
import { noteDrafts } from "./notes/drafts.ts";
import { summaryOperations } from "./operations.ts";
import { createSummaryStore } from "./store.ts";
import { isInVideoWindow } from "./video.tsx";
import { osiguOptions } from "./widgets/osigu.ts";

/**
 * One request that the code under test has sent and that waits for its answer.
 */
interface Call {
  call: string;
  data?: Record<string, unknown>;
  /**
   * Undefined rejects the request; anything else resolves it, including an envelope with an error.
   */
  answer(given: Partial<ResponseEnvelope> | undefined): void;
}

/**
 * Tests spread this and override single fields. The start is half an hour after the time the clock
 * is set to.
 */
const visit: ReservationFields = {
  resid: "7",
  memberid: "1001",
  fname: "Anna",
  lname: "Rinaldi",
  start_date: "04/02/2026",
  startTime: "10:00",
  isHiddenArea: 2,
};
/**
 * The envelope of a request whose answer never came. Unlike a refusal, it leaves open whether the
 * clinic has carried out the change.
 */
const lost = { result: "ERROR", exception: NO_ANSWER } as const;
/**
 * The creation time is in seconds, not milliseconds; this one falls on 2 February 2026, two days
 * before the test clock.
 */
const note = (observationid: string, body: string) => ({ observationid, body, created: 1770000000 });

/**
 * Holds only unanswered requests, as answerNext removes those it answers. Comparing it with an
 * empty list therefore proves that nothing further was sent.
 */
let calls: Call[];
let alerts: { type?: string; msg?: string }[];
/**
 * What the search for the reservation yields. Exactly one entry counts as found.
 */
let found: ReservationFields[];
let fetchList: () => Promise<{ result: string }>;

/**
 * Builds the application object with a logged-in doctor. The given settings are spread last and so
 * win over the defaults.
 */
function clinic(settings: Record<string, unknown> = {}): Kiv {
  const { KIV } = shellKiv({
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
      // Tests compare this id with the resourceid of a visit to tell the doctor's own visits from
      // those of a colleague.
      getLoggedUserId: () => "301",
      clearResponseCacheItemsByJsonFn: vi.fn(),
      // The promise stays pending until the test calls answer, so the test alone decides the order
      // in which answers arrive.
      ajaxRest: ({ searchPath, ajax }: { searchPath: string; ajax: { options: { method: string }; data?: object } }) =>
        new Promise((resolve, reject) => {
          // An exception rejects: the person has been told.
          const answer: Call["answer"] = (given) => (given ? resolve(given) : reject());
          calls.push({ call: `${ajax.options.method} ${searchPath}`, data: { ...ajax.data }, answer });
        }),
    },
  });
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void alerts.push(alert ?? {}), "KIV:clearAlert": () => {} });
  // Both functions read the shared variables when they are called, so a test can change found or
  // fetchList after the page has been opened.
  KIV.reqres.setHandlers({
    "reservation:entities:new": (() => ({ fetch: () => fetchList(), toJSON: () => found })) as never,
  });
  return KIV;
}

/**
 * Waits for the request first, because an operation may do other asynchronous work before it sends
 * one. If the request never comes, the expectation fails here, naming the call.
 */
const answerNext = async (call: string, given?: Partial<ResponseEnvelope>) => {
  await vi.waitFor(() => expect(calls.map((one) => one.call)).toContain(call));
  // Takes the oldest request with this label out of the list, so a second one of the same kind
  // needs an answer of its own.
  calls
    .splice(
      calls.findIndex((one) => one.call === call),
      1,
    )[0]
    ?.answer(given);
  // Lets the code that waits for the answer run on before the test continues.
  await vi.advanceTimersByTimeAsync(0);
};

/**
 * Opens the page with the single note "Old". A test that has to prepare drafts or listeners before
 * the notes load passes its own KIV.
 */
async function openPage(KIV = clinic()) {
  const store = createSummaryStore("7");
  const operations = summaryOperations(KIV, store);
  operations.fetchReservationIfNeeded();
  await answerNext("GET observations", { result: "OK", return: { results: [note("1", "Old")] } });
  // A function, so that each call reads the notes as they are then.
  return { store, operations, bodies: () => store.getState().resourceNotes.data.map(({ body }) => body) };
}

beforeEach(() => {
  // The simulated clock also moves on with real time, so waiting code does not stand still between
  // explicit advances.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  vi.setSystemTime("2026-02-04T09:30:00Z");
  calls = [];
  // Shared by the whole module; a change left unsettled by one test would otherwise be taken up by
  // the next.
  openChanges.clear();
  alerts = [];
  found = [visit];
  fetchList = async () => ({ result: "OK" });
  // Vitest runs the returned function after each test.
  return () => vi.useRealTimers();
});

it("a new note whose answer is lost is looked up, and never written twice", async () => {
  const { operations, bodies } = await openPage();
  const arrived = operations.addResourceNote("Rash\non the left arm");
  await answerNext("POST observations", lost);
  // The line break comes back as a space, and the note must still be recognised as the one that
  // was sent.
  const stored = [note("1", "Old"), note("2", "Rash on the left arm")];
  await answerNext("GET observations", { result: "OK", return: { results: stored } });
  expect([await arrived, bodies()]).toEqual([true, ["Old", "Rash on the left arm"]]);

  // Here the lookup is lost as well, so the outcome stays unknown: the save reports false, with
  // one alert.
  const unknown = operations.addResourceNote("Second");
  await answerNext("POST observations", lost);
  await answerNext("GET observations", lost);
  expect([await unknown, alerts.length]).toEqual([false, 1]);
  // The same text again starts with a lookup instead of a second POST. The note is found there,
  // and the empty list of calls shows that it was not written twice.
  const again = operations.addResourceNote("Second");
  await answerNext("GET observations", { result: "OK", return: { results: [...stored, note("3", "Second")] } });
  expect([await again, bodies(), calls]).toEqual([true, ["Old", "Rash on the left arm", "Second"], []]);
});

it("what is written after a note that has arrived late never takes its place", async () => {
  // The id of the logged-in user, which makes this the doctor's own visit.
  found = [{ ...visit, resourceid: "301" }];
  const { operations, bodies } = await openPage();
  const late = operations.addResourceNote("First");
  await answerNext("POST observations", lost);
  await answerNext("GET observations", lost);
  expect(await late).toBe(false);
  const stored = { result: "OK", return: { results: [note("1", "Old"), note("2", "First")] } } as const;
  // The list is asked for again within these three seconds without any action by the user, and
  // this is how the late note gets into the store.
  await vi.advanceTimersByTimeAsync(3000);
  await answerNext("GET observations", stored);
  await answerNext("GET observations", stored);
  expect(bodies()).toEqual(["Old", "First"]);
  // "First" is not mistaken for the new text: after the lookup a POST follows, and the result has
  // three notes instead of two.
  const next = operations.addResourceNote("Second");
  await answerNext("GET observations", stored);
  await answerNext("POST observations", { result: "OK", return: note("3", "Second") });
  expect([await next, bodies()]).toEqual([true, ["Old", "First", "Second"]]);
});

// The loaded list contains "Old". The draft of a new note with just this text is dropped, while
// the changed text of note 1 differs from the stored one and stays.
it("what was being saved when the page was left is unsaved only where the clinic does not have it", async () => {
  const KIV = clinic();
  const drafts = noteDrafts(KIV, "7");
  const old = resourceNote(KIV, note("1", "Old"));
  drafts.keep("Old, changed", old);
  // Without a note as second argument, the text is kept as the draft of a new note.
  drafts.keep("Old");
  await openPage(KIV);
  expect([drafts.read(), drafts.read(old)]).toEqual([undefined, "Old, changed"]);
});

it("what was to change a note that is deleted meanwhile goes on as a new one", async () => {
  const KIV = clinic();
  const drafts = noteDrafts(KIV, "7");
  drafts.keep("New");
  // Note 2 is missing from the list that openPage delivers, so it counts as deleted.
  const deleted = resourceNote(KIV, note("2", "Otitis"));
  drafts.keep("Otitis left", deleted);
  // The id 70 begins with 7, so this also checks that the drafts of one visit do not get into
  // those of another.
  noteDrafts(KIV, "70").keep("Another visit");
  await openPage(KIV);
  // The orphaned text is appended to the existing draft on a new line, and its old place is
  // emptied.
  expect([drafts.read(), drafts.read(deleted)]).toEqual(["New\nOtitis left", undefined]);
});

it("a note of an earlier year says which year", () => {
  // Noon leaves room on both sides, so that a difference in time zone is less likely to move the
  // note to another day. The division turns milliseconds into seconds.
  const written = (day: string) =>
    resourceNote(clinic(), { ...note("1", ""), created: new Date(`${day}T12:00`).getTime() / 1000 }).createDate;
  vi.useFakeTimers({ now: new Date("2026-02-04T09:00:00Z"), toFake: ["Date"] });
  expect([written("2026-01-15"), written("2024-01-15")]).toEqual(["Thursday 15 January", "Monday 15 January 2024"]);
  vi.useRealTimers();
});

// The first save finds "Theirs" where the user started from "Old": nothing is sent, and the store
// takes the other text. The second save with the same arguments goes through, since the user has
// been shown that text by then.
it("what was written elsewhere since is told before it is replaced", async () => {
  const { operations, bodies } = await openPage();
  const save = () => operations.updateResourceNote({ id: "1", body: "Mine", createDate: "", owner: 0 }, "Old");
  const theirs = { result: "OK", return: { results: [note("1", "Theirs")] } } as const;
  const first = save();
  await answerNext("GET observations", theirs);
  expect([await first, bodies(), calls]).toEqual([false, ["Theirs"], []]);
  const second = save();
  await answerNext("GET observations", theirs);
  await answerNext("PUT observations/1", { result: "OK", return: note("1", "Mine") });
  expect([await second, bodies()]).toEqual([true, ["Mine"]]);
});

// The refusal is final and raises the alert. After the exception the list is read to see whether
// note 1 is gone; it is still there, so the deletion counts as failed, without a second alert.
it("a refusal and an exception leave the notes as they are, and the page hears of both", async () => {
  const { operations, bodies, store } = await openPage();
  const refused = operations.addResourceNote("New");
  await answerNext("POST observations", { result: "ERROR", msg: "No" });
  const stopped = operations.deleteResourceNote("1");
  await answerNext("DELETE observations/1");
  await answerNext("GET observations", { result: "OK", return: { results: [note("1", "Old")] } });
  expect([await refused, await stopped, bodies(), alerts]).toEqual([
    false,
    false,
    ["Old"],
    [expect.objectContaining({ type: "danger", msg: "No" })],
  ]);
  expect(store.getState().resourceNotes.loader).toBe(false);
});

it("a silent refresh shows no loader, and its late list does not take a new note away", async () => {
  const { operations, bodies, store } = await openPage();
  operations.fetchReservationIfNeeded(true);
  // Makes sure that the old list has been asked for before the new note is added; the other order
  // would not test the overlap.
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  expect(store.getState()).toMatchObject({ reservation: { isFetching: false }, resourceNotes: { loader: false } });
  const saving = operations.addResourceNote("New");
  await answerNext("POST observations", { result: "OK", return: note("2", "New") });
  await saving;
  // This list was requested before the POST and lacks "New", which must survive it.
  await answerNext("GET observations", { result: "OK", return: { results: [note("1", "Old")] } });
  expect(bodies()).toEqual(["Old", "New"]);
});

it("an appointment that is not found ends the waiting, and a silent refresh keeps what stands there", async () => {
  const { operations, store } = await openPage();
  // Two matches are as useless as none. The silent refresh ignores them, whereas the open one ends
  // the waiting and tells the user.
  found = [visit, visit];
  await operations.fetchReservationIfNeeded(true);
  expect([store.getState().reservation.data, alerts]).toEqual([visit, []]);
  await operations.fetchReservationIfNeeded();
  expect([store.getState().reservation.isFetching, alerts.length]).toEqual([false, 1]);
});

// The search finds nothing in either round. A booking just made for doctor 302 explains that to
// doctor 301, so no failure is set; one made for 301 should have been found, so it is.
it("an appointment that a doctor has just booked with a colleague is not called missing", async () => {
  const KIV = clinic();
  found = [];
  for (const [resourceid, isMissing] of [
    ["302", false],
    ["301", true],
  ] as const) {
    // Written before the operations run, since it is what they have to go by when the search is
    // empty.
    KIV.localStorage.set("last_reservation_added", { resid: "7", resourceid });
    const store = createSummaryStore("7");
    await summaryOperations(KIV, store).fetchReservationIfNeeded();
    expect([Boolean(store.getState().reservation.failure), alerts]).toEqual([isMissing, []]);
  }
});

it("what has changed elsewhere while the page loads anew does not keep it waiting", async () => {
  const { operations, store } = await openPage();
  // A placeholder for the type checker; the promise below replaces it at once, as its function
  // runs synchronously.
  let answerList = () => {};
  const list = new Promise<{ result: string }>((resolve) => {
    answerList = () => resolve({ result: "OK" });
  });
  fetchList = () => list;
  const loading = operations.fetchReservationIfNeeded();
  expect(store.getState().reservation.isFetching).toBe(true);
  // Has to finish while the list is still held back, otherwise the test would hang here.
  await operations.fetchReservationIfNeeded(true);
  answerList();
  await answerNext("GET observations", { result: "OK", return: { results: [] } });
  await loading;
  expect(store.getState().reservation.isFetching).toBe(false);
});

// A lost answer is followed by a look at the reservation itself. In the first half it shows the
// visit as cancelled, so success is reported; in the second this look fails too, and the request
// flag and dialog must still be reset.
it("a cancellation without an answer is told as it is, and its dialog can be closed", async () => {
  const { operations, store } = await openPage();
  const cancelling = operations.cancelReservation();
  expect(store.getState().cancelReservationRequest).toBe(true);
  await answerNext("DELETE reservations/7", lost);
  await answerNext("GET reservations/7", { result: "OK", return: { ...visit, is_pending: 4 } });
  await cancelling;
  expect(alerts).toMatchObject([{ type: "success", msg: expect.stringMatching(/^Anna Rinaldi/) }]);
  // The page shows it although it was not read again.
  expect(store.getState().reservation.data.is_pending).toBe(4);

  found = [visit];
  await operations.setCancelReservationDialogVisibility(true);
  expect(store.getState().dialogCancelReservationVisibility).toBe(true);
  const stopped = operations.cancelReservation();
  await answerNext("DELETE reservations/7");
  await answerNext("GET reservations/7", lost);
  await stopped;
  expect(store.getState()).toMatchObject({
    cancelReservationRequest: false,
    dialogCancelReservationVisibility: false,
  });
});

it("a visit whose end was stored says so, though it cannot be read again", async () => {
  const { operations, store } = await openPage();
  const ending = operations.updateReservations({ is_pending: 5 });
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  // Reading fails only from here on, after the PUT has gone out, so the change itself is not
  // affected.
  fetchList = async () => Promise.reject();
  await answerNext("PUT reservations/7", { result: "OK" });
  await ending;
  await operations.fetchReservationIfNeeded(true);
  expect(alerts).toMatchObject([{ type: "success", msg: "Anna Rinaldi: Kiv Visit Held Stored" }]);
  // The stored status is in the page although no later reading succeeded.
  expect(store.getState()).toMatchObject({ reservation: { data: { is_pending: 5 } }, updateReservationRequest: false });
});

// The page still shows 4 February, but the list already says 5 February. The change stops before
// any request is sent and a warning explains why.
it("a visit that was moved a moment ago is not marked as missed", async () => {
  const { operations, store } = await openPage();
  found = [{ ...visit, start_date: "05/02/2026" }];
  await operations.updateReservations({ is_pending: 6 });
  expect([calls, alerts]).toMatchObject([[], [{ type: "warning", msg: expect.stringContaining("KIV Summary Moved") }]]);
  expect(store.getState().updateReservationRequest).toBe(false);
});

it("whoever is signed out by the clinic while they mark a visit as missed reads that it is not", async () => {
  const KIV = clinic();
  const { operations } = await openPage(KIV);
  fetchList = async () => {
    // Logs the user out in the middle of the reading, so the failure that follows meets a user who
    // is no longer signed in.
    KIV.isLoggedIn = () => false;
    throw undefined;
  };
  await operations.updateReservations({ is_pending: 6 });
  expect([calls, alerts]).toMatchObject([
    [],
    [{ type: "warning", msg: expect.stringContaining("Kiv Change Not Made") }],
  ]);
});

it("that a visit was moved is said only as long as it is not cancelled", async () => {
  const KIV = clinic();
  const dropped: string[] = [];
  // Collects the matters for which a new change is announced; an entry here means that the earlier
  // message on that matter is out of date.
  KIV.on("change:begins", (matter) => void dropped.push(matter));
  const { operations } = await openPage(KIV);
  const readAgain = async (now: ReservationFields) => {
    found = [{ ...visit, ...now }];
    const reading = operations.fetchReservationIfNeeded(true);
    await answerNext("GET observations", { result: "OK", return: { results: [] } });
    await reading;
  };
  await readAgain({ start_date: "05/02/2026" });
  expect([alerts, dropped]).toMatchObject([[{ msg: "KIV Summary Moved", matter: "Anna Rinaldi" }], []]);
  // Moved and cancelled at once: no second message about the move appears, and the first is
  // withdrawn through the event.
  await readAgain({ start_date: "06/02/2026", is_pending: 3 });
  expect([alerts.length, dropped]).toEqual([1, ["Anna Rinaldi"]]);
});

// An empty result is told, unlike the two matches further up. The second refresh gives the same
// result and must stay quiet, and the visit remains on the page.
it("a doctor whose open visit has gone to a colleague hears it once", async () => {
  const { operations, store } = await openPage();
  found = [];
  await operations.fetchReservationIfNeeded(true);
  await operations.fetchReservationIfNeeded(true);
  expect(alerts).toMatchObject([{ type: "warning", msg: "KIV Summary Gone" }]);
  expect(store.getState().reservation.data.resid).toBe("7");
});

// The clock stands at 09:30, so 10:30 is exactly 60 minutes away and just inside, while 10:31 is
// one minute too early. A start at 00:10 is over nine hours past and still counts. The last three
// rows each change one field that rules watching out.
it.each<[string, ReservationFields, boolean]>([
  ["an hour before the start", { startTime: "10:30" }, true],
  ["earlier", { startTime: "10:31" }, false],
  ["long after the start", { startTime: "00:10" }, true],
  ["once the meeting has ended", { meeting_status: 2 }, false],
  ["of a cancelled visit", { is_pending: 3 }, false],
  ["of a visit at the clinic", { isHiddenArea: 0 }, false],
])("the waiting room is watched %s: %s", (_, fields, isWatched) => {
  expect(isInVideoWindow(clinic(), { ...visit, ...fields })).toBe(isWatched);
});

it("the prescription service gets the access that belongs to it, and contacts only where doctors see them", () => {
  const scripts = {
    osigu: { clientId: "standard", clientSecret: "s" },
    "osigu-sandbox": { clientId: "sandbox", clientSecret: "s" },
  };
  // Contacts are visible unless a test passes 0.
  const optionsFor = (osigu: object, patientContactDataVisibility = 1) =>
    osiguOptions(
      clinic({ prescriptionScripts: scripts, prescriptionSoftwares: { osigu }, patientContactDataVisibility }),
      "L",
      { ...visit, phone: "+5255 +5212", birthday: "12/04/1984" },
    );
  const own = { apikey_frontend: "own", apisecret_frontend: "s" };
  // The clinic's own access is used only with both key and secret; the key alone falls back to the
  // standard one. With the sandbox switched on, the sandbox access wins even over a complete own
  // one.
  const clients = [own, { ...own, use_sandbox: 1 }, { apikey_frontend: "own" }, {}].map(
    (access) => optionsFor(access).clientId,
  );
  expect(clients).toEqual(["own", "sandbox", "standard", "standard"]);
  // Only the leading +52 is cut off, while the same digits in the second number stay.
  expect(optionsFor({}).patient).toMatchObject({ phoneNumber: "55 +5212", sex: "MALE", surnames: "Rinaldi" });
  expect(optionsFor({}, 0).patient).toMatchObject({ phoneNumber: "", dateOfBirth: "" });
});

it("the question before a cancellation goes once the appointment has another time", async () => {
  const { store, operations } = await openPage();
  await operations.setCancelReservationDialogVisibility(true);
  // The notes these refreshes ask for are left unanswered, so they are started without await and
  // the timers are advanced instead. Nothing has changed yet, and the question stays.
  void operations.fetchReservationIfNeeded(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(store.getState().dialogCancelReservationVisibility).toBe(true);
  found = [{ ...visit, startTime: "11:00" }];
  void operations.fetchReservationIfNeeded(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(store.getState().dialogCancelReservationVisibility).toBe(false);
});

// The first row writes the time as 10:00am and the second gives the status as a string; both must
// be read like the plain forms.
it.each<[string, ReservationFields[], string | undefined]>([
  ["stands as shown", [{ ...visit, startTime: "10:00am" }], undefined],
  ["has been cancelled", [{ ...visit, is_pending: "4" }], "warning"],
  ["has been moved", [{ ...visit, start_date: "05/02/2026" }], "warning"],
  ["is not found", [], "danger"],
])("a patient whose appointment %s is called in, or the doctor hears why not", async (_, now, told) => {
  const { operations, store } = await openPage();
  found = now;
  const called = operations.callPatient();
  // A message to the patient is expected only if the appointment stands. In the other rows the
  // empty list of calls proves that none was sent.
  if (!told) await answerNext("POST reservations/7/_sendmessage", { result: "OK", msg: "Called" });
  await called;
  expect([alerts.map(({ type }) => type), calls]).toEqual([[told ?? "success"], []]);
  expect(store.getState().callPatientLoader).toBe(false);
});
