/*
 * Checks what becomes of a booking that is interrupted: by a lost answer, a reload, a new search,
 * another window, another person signing in or a detour to the profile. A fake app is driven
 * through `book`, `comeBack`, `reload` and `open`, while its `replies` table decides per request
 * what the platform answers, so a reply has to be set before the step that asks for it. After a
 * lost or refused POST, the list from `GET reservations` decides how the booking ends. The results
 * are read from the booking step, the pages opened (`visits`), the `alerts` and the requests sent.
 * What outlasts a page lies in the window's own storage, in its memory, or in the permanent
 * storage that windows share.
 */
import { describe, expect, it, vi } from "vitest";
import { noteLeftPage } from "../../core/page/left-page.ts";
import { windowStore } from "../../core/testing.ts";
import { restoreDocuments } from "../../kit/clinic/upload-document.ts";
import { fetchAvailabilities, setReservationNote } from "../../visit/store/index.ts";
import { found } from "../../visit/testing.ts";
import type { KeptForm } from "../../visit/visit.ts";
import { book } from "./book.ts";
import { showBookingSummary } from "./controller.tsx";
import { type Booked, endingOf } from "./finding.ts";
import { findOut, leaveUnknown } from "./insert.ts";
import { keepOpenForm } from "./kept-booking.ts";
import { accepted, bookingKiv, opened, refused, route, settled, slot, withFakeTimers, withSlots } from "./testing.ts";

// Tests below move the clock by two and by forty minutes with `advanceTimersByTimeAsync`, which
// works only on mocked timers.
withFakeTimers();

// `undefined` means that the list could not be read, `[]` that it was read and holds no match. An
// unread list stays "unknown" whatever the flags say, and an entry wins even over a refusal. With
// an empty list a refusal counts before the colleague: `[], true, true` is "refused", and only
// `[], false, true` is "unseen".
it.each<[string, Booked, boolean, boolean]>([
  ["unknown", undefined, false, false],
  // A refusal may be that of a second try: the first one may have arrived.
  ["unknown", undefined, true, true],
  ["booked", [["412", { resid: "900" }]], true, true],
  ["refused", [], true, true],
  ["unseen", [], false, true],
  ["missing", [], false, false],
])("a booking is %s after the list holds %j of it", (ending, found, isRefused, isWithColleague) => {
  expect(endingOf(found, isRefused, isWithColleague)).toBe(ending);
});

describe("a connection that breaks while the booking is sent", () => {
  // Service and resource are left out here, so that a test can complete the entry either as the
  // visit that was sent or as another one at the same time.
  const inList = { resid: "900", memberid: "5", is_pending: 0, start_date: "28/03/2026", startTime: "09:00" };
  const booked = { ...inList, activityid: "12", resourceid: "7" };
  // Without arguments this is a list that was read and is empty, which is an answer. The reply
  // "lost" is none, and the two must lead to different steps.
  const list = (...found: object[]) => ({ result: "OK" as const, return: { results: found } });

  it("shows the appointment when there is one", async () => {
    const app = await opened();
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = list(booked);
    await app.book();
    expect(app.visits[0]?.slice(0, 2)).toEqual(["900", "5"]);
    expect(app.posts()).toHaveLength(1);
  });

  it("tells of several appointments that were found, also to whoever looks a while later", async () => {
    const goToMyReservations = vi.fn();
    const app = await opened({}, { goToMyReservations });
    const at9 = { userid: "5", activityid: "12", resourceid: "7", start_date: "28/03/2026", startTime: "09:00" };
    const requests = { 412: at9, 413: { ...at9, startTime: "10:00" } };
    // Written straight into the shared storage, as if an earlier page had sent it. Having no `at`,
    // it counts as sent just now and passes the limit of 24 hours, and `ownerid` has to be the
    // person signed in, or `findSent` would leave it out.
    app.KIV.permanentLocalStorage.set("bookings_without_answer", [{ ownerid: "5", id: "s1", requests }]);
    app.replies["GET reservations"] = list(booked, { ...booked, resid: "901", startTime: "10:00" });
    await app.comeBack();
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

  it("lets the patient book again only once it is known that there is none", async () => {
    const app = await opened();
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = "lost";
    await app.book();
    expect(app.step()).toBe("unknown");
    expect(app.store.getState().loader).toBe(false);
    // Pressing the button again in the step "unknown" must send nothing, because the first request
    // may have arrived. Hence the count of posts stays at one.
    await app.book();
    expect(app.posts()).toHaveLength(1);

    // Same person, time and resource, but service 13 instead of 12: this entry is not the visit
    // that was sent, so the list counts as holding none and the form opens again.
    app.replies["GET reservations"] = list({ ...inList, activityid: "13", resourceid: "7" });
    void app.store.dispatch(findOut(app.KIV));
    await settled();
    expect(app.step()).toBe("form");
    expect(app.alerts).toHaveLength(1);

    // The lost request arrived late after all, so that the slot is taken: by this patient.
    app.replies["POST reservations"] = refused("VELQUIN_RESERVATION_CONFLICT");
    app.replies["GET reservations"] = list(booked);
    await app.book();
    expect(app.visits[0]?.[0]).toBe("900");
  });

  // Each row changes a single field of the entry that would match, and that is enough for it not
  // to count. The refusal then stands: no appointment is opened and the patient can choose again.
  it.each([
    ["a visit at another time of the day", { startTime: "10:00" }],
    ["a relative's visit at the same time", { memberid: "6" }],
    ["a cancelled visit", { is_pending: 3 }],
  ])("takes %s for no answer", async (_, other) => {
    const app = await opened();
    app.replies["POST reservations"] = refused("VELQUIN_RESERVATION_CONFLICT");
    app.replies["GET reservations"] = list({ ...booked, ...other });
    await app.book();
    expect(app.step()).toBe("form");
    expect(app.visits).toEqual([]);
    expect(app.alerts).toMatchObject([{ msg: "Kiv Slot Already Taken" }]);
  });

  it("offers hope where the session that held the time has ended", async () => {
    let sessionid = "first";
    const app = await opened({}, { getSessionid: () => sessionid });
    await app.open();
    // `getSessionid` reads this variable at each call, so the time is opened under one session and
    // sent under another. That difference alone turns the message for the same refusal from
    // "Already Taken" into "Still Held".
    sessionid = "second";
    app.replies["POST reservations"] = refused("VELQUIN_RESERVATION_CONFLICT");
    app.replies["GET reservations"] = list();
    await app.book();
    expect(app.alerts).toMatchObject([{ msg: "Kiv Slot Still Held" }]);
  });

  it("finds the appointment where free times are named by twelve hours", async () => {
    const app = await opened();
    app.KIV.AvailabilitiesApp.store = undefined;
    // The slot says "02:00pm" and the list says "14:00". Compared as plain text they would differ,
    // and the patient would be told that nothing was booked.
    const store = withSlots(app, slot({ startTime: "02:00pm" }));
    await app.open();
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = list({ ...booked, startTime: "14:00" });
    void store.dispatch(book(app.KIV));
    await settled();
    expect(app.visits[0]?.[0]).toBe("900");
  });

  it("leaves open what a doctor cannot see, who has booked with a colleague", async () => {
    const staff = { isAdminLoggedIn: () => true, isResourceLoggedIn: () => true };
    const app = await opened({}, staff);
    await app.open({ activityid: "12", userid: "6" });
    app.replies["POST reservations"] = "lost";
    // The same empty list that opens the form again for a patient proves nothing here: the step
    // stays "unknown" and nobody is alerted. Only `leaveUnknown` leads back to the form.
    app.replies["GET reservations"] = list();
    await app.book();
    expect([app.step(), app.alerts]).toEqual(["unknown", []]);
    app.store.dispatch(leaveUnknown(app.KIV));
    expect(app.step()).toBe("form");

    // A refusal settles what the empty list alone could not. The list is still empty, yet now the
    // doctor is told that the slot is taken.
    app.replies["POST reservations"] = refused("VELQUIN_RESERVATION_CONFLICT");
    await app.open({ activityid: "12", userid: "6" });
    await app.book();
    expect(app.alerts).toMatchObject([{ msg: "Kiv Slot Already Taken" }]);
  });

  it("keeps what was written to the clinic until it is known that nothing was booked", async () => {
    const app = await opened();
    app.store.dispatch(setReservationNote({ id: "412", text: "Allergic to penicillin" }));
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = "lost";
    await app.book();
    // The form is open in the step "unknown" at this moment. `keepOpenForm` has to accept that
    // step as well as "form", or the note would be lost with the page.
    app.store.dispatch(keepOpenForm(app.KIV));
    app.replies["GET reservations"] = list();
    const back = (await app.comeBack()).getState();
    expect([back.bookingStep, back.bookingData.summary?.["412"]?.data]).toEqual(["form", "Allergic to penicillin"]);
  });

  it("does not keep a phone waiting that has no connection left", async () => {
    const app = await opened();
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = "lost";
    await app.book();
    expect(app.store.getState()).toMatchObject({ bookingStep: "unknown", loader: false });
  });

  it("is looked into first when the page was loaded again meanwhile", async () => {
    const app = await opened();
    // A promise that never settles stands for a request cut off by the reload. Whatever the next
    // page knows of the booking must therefore have been stored before any answer came.
    app.replies["POST reservations"] = () => new Promise(() => {});
    await app.book();
    // No free times come back, so the slot itself cannot be found again. The way to the
    // appointment has to come from the stored booking.
    app.replies["GET availabilities"] = list();
    app.replies["GET reservations"] = list(booked);
    await app.reload();
    expect(app.visits[0]?.[0]).toBe("900");
    expect(app.posts()).toHaveLength(1);
  });

  it("is looked into first when another time is chosen after a new search", async () => {
    const app = await opened();
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = "lost";
    await app.book();
    const next = await app.comeBack({ activityid: "13" }, "s2");
    // The search is for s2 at 10:00, but the page shows the open booking of 09:00 until its fate
    // is known.
    expect(next.getState()).toMatchObject({ bookingStep: "unknown", selectedAvailabilities: [{ startTime: "09:00" }] });

    app.replies["GET reservations"] = list();
    void next.dispatch(findOut(app.KIV));
    await settled();
    // Once the list shows that nothing was booked, the time chosen last comes back, under its own
    // id and at 10:00, ready to be filled in.
    expect(next.getState()).toMatchObject({
      bookingStep: "form",
      loader: false,
      id: "s2",
      selectedAvailabilities: [{ startTime: "10:00" }],
    });

    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = "lost";
    void next.dispatch(book(app.KIV));
    await settled();
    // The entry is now at 10:00 and so matches only the second booking. The two posts in all are
    // the one for 09:00 and the one for 10:00; neither was repeated.
    app.replies["GET reservations"] = list({ ...inList, startTime: "10:00", activityid: "12", resourceid: "7" });
    await app.comeBack({ activityid: "13" }, "s1");
    expect(app.visits[0]?.[0]).toBe("900");
    expect(app.posts()).toHaveLength(2);
  });
});

describe("a booking whose patient has gone on", () => {
  const booked = { resid: "900", memberid: "5", activityid: "12", resourceid: "7", is_pending: 0 };
  const at9 = { ...booked, start_date: "28/03/2026", startTime: "09:00" };

  it("is found, and not made again at another time, when it arrives after all", async () => {
    const app = await opened();
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = { result: "OK", return: { results: [] } };
    await app.book();
    expect([app.step(), app.alerts.length]).toEqual(["form", 1]);
    // The patient has already been told that there is no appointment, but the booking must still
    // be remembered: a request can arrive late, and a search for another time then has to find it.
    app.replies["GET reservations"] = { result: "OK", return: { results: [at9] } };
    await app.comeBack({ activityid: "13" }, "s2");
    expect(app.visits[0]?.[0]).toBe("900");
    expect(app.posts()).toHaveLength(1);
  });

  it("is found, and not made again, though the front desk has booked for another caller since", async () => {
    const app = await opened({}, { isAdminLoggedIn: () => true });
    const searchFor = (userid: string) => ({ activityid: "12", userid });
    await app.open(searchFor("5"));
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = { result: "OK", return: { results: [] } };
    await app.book();
    app.replies["POST reservations"] = accepted();
    // Booking for patient 6 must not clear away what was sent for patient 5. Sent bookings are
    // named by patient and id, here "5/s1" and "6/s2", and visits are compared with the patient
    // included, so the first one stays.
    void (await app.comeBack(searchFor("6"), "s2")).dispatch(book(app.KIV));
    await settled();
    app.replies["GET reservations"] = { result: "OK", return: { results: [at9] } };
    await app.comeBack(searchFor("5"), "s1");
    expect(app.visits.at(-1)?.slice(0, 2)).toEqual(["900", "5"]);
    expect(app.posts().map(({ data }) => data.userid)).toEqual(["5", "6"]);
  });

  it("is looked into first in another window of the same person, who is told once", async () => {
    const app = await opened();
    app.store.dispatch(setReservationNote({ id: "412", text: "Allergic to penicillin" }));
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = "lost";
    await app.book();
    // Shared storage outlives the window, so `asSent` keeps only the fields of the slot, the
    // patient and the request numbers. What the patient wrote must not get there.
    expect(JSON.stringify(app.KIV.permanentLocalStorage.attributes)).not.toContain("penicillin");
    // A fresh store for the same person 5 plays the second window: it has neither the form nor the
    // page that sent the booking. Only `permanentLocalStorage` is still the same.
    app.KIV.localStorage = windowStore({}, "5");
    app.replies["GET reservations"] = { result: "OK", return: { results: [at9] } };
    await app.comeBack({}, "s2");
    expect(app.visits).toMatchObject([
      ["900", expect.anything(), { msg: expect.stringMatching(/.+: Kiv Booking Found$/) }],
    ]);
    // The person has heard of the booking on the first return, so the second one with the same
    // search goes straight to the form instead of leading away again.
    const next = await app.comeBack({}, "s2");
    expect(next.getState()).toMatchObject({ bookingStep: "form", id: "s2" });
    expect(app.posts()).toHaveLength(1);
  });

  it("leaves it to another window that is still sending to hear of it", async () => {
    const app = await opened();
    const { permanentLocalStorage: shared } = app.KIV;
    const visit = { userid: "6", activityid: "12", resourceid: "7", start_date: "28/03/2026", startTime: "09:00" };
    shared.set("bookings_without_answer", [{ ownerid: "5", id: "s9", requests: { 412: visit } }]);
    app.replies["GET reservations"] = { result: "OK", return: { results: [{ ...at9, memberid: "6" }] } };
    const request = async (_name: string, _options: LockOptions, run: () => Promise<unknown>) => {
      // While this window waits for the lock, the other one gets its answer and removes the entry.
      // The entry therefore has to be read again once the lock is held: the list does contain a
      // matching visit, and going by the earlier reading would open it.
      shared.unset("bookings_without_answer");
      return run();
    };
    vi.stubGlobal("navigator", { onLine: true, locks: { request } });
    const next = await app.comeBack({}, "s2");
    expect([next.getState().bookingStep, app.visits]).toEqual(["form", []]);
  });

  it("is over once the same time was booked in another search, where it has another name", async () => {
    const app = await opened();
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = { result: "OK", return: { results: [] } };
    await app.book();
    app.KIV.AvailabilitiesApp.store = undefined;
    const store = withSlots(app, slot({ id: "s7" }), slot({ id: "s8", startTime: "11:00" }));
    await app.open({}, "s7");
    app.replies["POST reservations"] = accepted();
    // The time is the same as the one sent before, but its id is s7 instead of s1, so the names
    // "5/s1" and "5/s7" differ. `keepSent` drops the earlier entry because `isPartOf` compares
    // person, service, date and time. Otherwise the search for 11:00 below would lead to the
    // appointment at 09:00.
    void store.dispatch(book(app.KIV));
    await settled();
    expect(app.visits).toHaveLength(1);
    app.replies["GET reservations"] = { result: "OK", return: { results: [at9] } };
    app.KIV.AvailabilitiesApp.store = undefined;
    const next = withSlots(app, slot({ id: "s8", startTime: "11:00" }));
    await app.open({}, "s8");
    expect([app.visits.length, next.getState().bookingStep]).toEqual([1, "form"]);
  });

  it("lets the front desk go on with the next caller in the same list", async () => {
    const app = await opened({}, { isAdminLoggedIn: () => true });
    await app.open({ activityid: "12", userid: "5" });
    app.replies["POST reservations"] = () => new Promise(() => {});
    await app.book();
    noteLeftPage();
    await app.open({ activityid: "12", userid: "6" }, "s2");
    const next = app.KIV.AvailabilitiesApp.store?.getState();
    const form = { bookingStep: "form", loader: false, bookingData: { userid: "6" } };
    expect(next).toMatchObject({ ...form, selectedAvailabilities: [{ startTime: "10:00" }] });
    // The page left behind keeps its own store and goes on sending, while
    // `AvailabilitiesApp.store` already belongs to the next caller. Sharing one state would block
    // the new form with the old loader.
    expect(app.step()).toBe("sending");
  });

  it("leads nobody away, and keeps nobody else waiting", async () => {
    const app = await opened();
    let answer = (_: ReturnType<typeof accepted>) => {};
    app.replies["POST reservations"] = () =>
      new Promise((resolve) => {
        answer = resolve;
      });
    await app.book();
    noteLeftPage();
    const { getLoggedUserId, localStorage } = app.KIV;
    // Swapping both the user id and the window's storage plays another person signing in while the
    // request is still under way.
    Object.assign(app.KIV, { getLoggedUserId: () => "77", localStorage: windowStore() });
    const next = await app.comeBack({}, "s2");
    expect(next.getState()).toMatchObject({ bookingStep: "form", loader: false, bookingData: { userid: "77" } });

    // The first person is back before the answer arrives. As the page was left, the answer may
    // only be told in an alert and must not open the appointment.
    Object.assign(app.KIV, { getLoggedUserId, localStorage });
    answer(accepted());
    await settled();
    expect(app.visits).toEqual([]);
    expect(app.alerts).toMatchObject([{ type: "success", msg: expect.stringContaining(": Booked") }]);
  });
});

it.each([
  ["before it is known that no answer comes", "POST reservations"],
  ["while it is being looked for", "GET reservations"],
])("nobody who signs in %s hears of the booking, or is asked for it", async (_, call) => {
  const app = await opened();
  let lose = () => {};
  app.replies["POST reservations"] = "lost";
  app.replies["GET reservations"] = "lost";
  // This has to follow the two "lost" replies, because it replaces one of them with a request that
  // stays open until `lose` is called.
  app.replies[call] = () =>
    new Promise((resolve) => {
      lose = () => resolve("lost");
    });
  await app.book();
  noteLeftPage();
  const next = windowStore({}, "77");
  Object.assign(app.KIV, { getLoggedUserId: () => "77", localStorage: next });
  // Emptied after the change of person, so that whatever is found at the end was caused by the
  // late loss alone.
  app.sent.length = 0;
  app.alerts.length = 0;
  lose();
  // Two minutes give further tries that wait on a timer the chance to run, so the empty lists
  // below also cover those.
  await vi.advanceTimersByTimeAsync(120_000);
  expect([app.sent, app.alerts, next.get("changes") ?? []]).toEqual([[], [], []]);
});

describe("a booking with a file whose answer was lost", () => {
  const at9 = { resid: "900", memberid: "5", activityid: "12", resourceid: "7", startTime: "09:00" };
  const found = { result: "OK" as const, return: { results: [{ ...at9, is_pending: 0, start_date: "28/03/2026" }] } };
  const lost = async () => {
    const question = { enabled: 1, policy: 1, properties: { type: 4 } };
    const app = bookingKiv({ customsReservationConfigurations: { custom_1: question } });
    const store = withSlots(app, slot({ res_custom_policy: ["custom_1"] }));
    const open = async (id: string) => {
      void showBookingSummary(app.KIV, { id, isMultiple: false, querystring_obj: {} });
      await settled();
    };
    await open("s1");
    // A file belongs to its question by the field's id. That id exists only once the form has been
    // opened, so it is read from the store before the document is put in.
    const id = store.getState().bookingData.customFields?.["412"]?.custom_1?.id;
    store.dispatch(restoreDocuments([{ downloadid: "1", token: "", id, filename: "a.pdf", content: "data:," }]));
    app.replies["POST reservations/900/downloads"] = { result: "OK" };
    app.replies["POST reservations"] = "lost";
    app.replies["GET reservations"] = "lost";
    void store.dispatch(book(app.KIV));
    await settled();
    const uploads = () => app.sent.filter(({ method, path }) => method === "POST" && path.endsWith("/downloads"));
    return { ...app, store, open, uploads };
  };

  it("is finished once, however often the patient has looked again", async () => {
    const { KIV, store, replies, open, uploads, alerts } = await lost();
    for (let tries = 0; tries < 2; tries += 1) {
      void store.dispatch(findOut(KIV));
      await settled();
    }
    // Another search knows of it, too.
    KIV.AvailabilitiesApp.store = undefined;
    await open("s2");
    noteLeftPage();
    alerts.length = 0;
    replies["GET reservations"] = found;
    // Two looks by hand and another search have all ended without an answer by now. However many
    // of them wait for the connection, this one event may lead to a single upload and a single
    // alert.
    window.dispatchEvent(new Event("online"));
    await settled();
    expect(uploads()).toMatchObject([{ data: { filename: "a.pdf" } }]);
    expect(alerts).toMatchObject([{ type: "success" }]);
  });

  it("tells after a reload that the file is not there", async () => {
    const app = await lost();
    // The sending page, with its files, is kept in memory only, and removing it has the effect of
    // a reload. The stored entry says no more than `hasFiles`, so the appointment can be shown but
    // the patient must be warned about the file.
    app.KIV.localStorage.memory.unset("bookingPages");
    app.KIV.AvailabilitiesApp.store = undefined;
    app.replies["GET reservations"] = found;
    await app.open("s1");
    expect(app.uploads()).toEqual([]);
    const msg = "Kiv Booking Found KIV Summary Upload Document Error";
    expect(app.visits).toMatchObject([["900", "5", { type: "warning", msg }]]);
  });
});

describe("a booking that the profile interrupts", () => {
  const card = { payment_method_required: 1, online_activityPrice: 0 } as const;
  // Brings a booking to the point where the profile asks for a card. Nothing has been posted by
  // then, so any post that a test counts later was sent after the return.
  const atCardPage = async () => {
    const app = await opened();
    app.KIV.AvailabilitiesApp.store = undefined;
    const store = withSlots(app, slot(card));
    await app.open();
    app.replies["POST reservations"] = accepted();
    void store.dispatch(book(app.KIV));
    await settled();
    expect(app.visits[0]?.slice(0, 2)).toEqual(["profile", "profile/payment_method"]);
    expect(app.posts()).toEqual([]);
    return { ...app, store };
  };

  it("goes on by itself once a card is stored", async () => {
    const app = await atCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    await app.comeBack();
    expect(app.posts()).toHaveLength(1);
    expect(app.visits[1]?.[0]).toBe("900");
  });

  it("shows the form, and books nothing, when no card was stored", async () => {
    const app = await atCardPage();
    const store = await app.comeBack();
    expect(app.posts()).toEqual([]);
    expect(store.getState()).toMatchObject({ loader: false, bookingStep: "form" });
    // Nor does it go on later, from another visit.
    app.fields.user_payment = { user_paymentid: 1 };
    // `takeRequestsToSend` removes the kept requests and the go-ahead on the first return, whether
    // or not they are used. A card stored afterwards finds nothing left to send.
    await app.comeBack();
    expect(app.posts()).toEqual([]);
  });

  it("does not go on once the patient has forgotten about it", async () => {
    const app = await atCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    // Consent lasts 30 minutes. After 40 the age is 2,400,000 ms against a limit of 1,800,000, so
    // the kept requests are dropped and the form is shown.
    await vi.advanceTimersByTimeAsync(40 * 60_000);
    const store = await app.comeBack();
    expect(app.posts()).toEqual([]);
    expect(store.getState()).toMatchObject({ loader: false, bookingStep: "form" });
  });

  it("goes on neither for another slot nor for another person", async () => {
    const app = await atCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    app.replies["GET availabilities"] = { result: "OK", return: { results: { availabilities: [slot({ id: "s2" })] } } };
    // The requests were kept for a route ending in "/summary/s1". This one ends in "/summary/s2",
    // so `takeRequestsToSend` returns nothing although a card is there.
    app.page.route = route("s2");
    app.KIV.AvailabilitiesApp.store = undefined;
    await app.open({}, "s2");
    expect(app.posts()).toEqual([]);

    const other = await atCardPage();
    other.fields.user_payment = { user_paymentid: 1 };
    other.KIV.getLoggedUserId = () => "77";
    const store = await other.comeBack();
    expect(other.posts()).toEqual([]);
    expect(store.getState().bookingData.userid).toBe("77");
  });

  it("stays for the relative whom it was for, and keeps what was filled in", async () => {
    const settings = { forceUserDataUpdateIfNewCompulsoryFieldsOrPrivacyNotGiven: 1 };
    const app = await opened(settings, { getProfileFieldToUpdate: () => ["kivEmail"] });
    await app.open({ activityid: "12", userid: "6" });
    app.store.dispatch(setReservationNote({ id: "412", text: "Knee" }));
    app.replies["GET users/6"] = { result: "OK", return: { memberid: "6" } };
    await app.book();
    expect(app.visits[0]?.slice(0, 2)).toEqual(["profile", "profile/complete/6"]);
    const relative = { activityid: "12", userid: "6" };
    const back = await app.comeBack(relative);
    expect(back.getState().bookingData.summary?.["412"]?.data).toBe("Knee");
    // The return before this had no go-ahead and used up the kept requests while it refilled the
    // form. Booking again stores them anew, so that the next return has something to send.
    void back.dispatch(book(app.KIV));
    await settled();
    // This is the go-ahead that `proceedOnReturn` sets. Without it a return only refills the form,
    // as the one above did.
    app.KIV.localStorage.set("complete_profile_flow_proceed", true);
    app.replies["POST reservations"] = accepted();
    await app.comeBack(relative);
    expect(app.posts().map(({ data }) => data.userid)).toEqual(["6"]);
    expect(app.visits.at(-1)?.slice(0, 2)).toEqual(["900", "6"]);
  });

  it("asks for its files again when they did not survive", async () => {
    const app = await atCardPage();
    app.fields.user_payment = { user_paymentid: 1 };
    const kept = app.KIV.localStorage.get("summaryBookingData");
    // The form names a file for which no document is kept. `takeKeptBooking` then gives back one
    // file id and no document, and the booking must stop and ask instead of going out without the
    // letter.
    app.KIV.localStorage.set("summaryBookingData", { ...(kept as KeptForm), files: ["letter"] });
    await app.comeBack();
    expect(app.posts()).toEqual([]);
    expect(app.alerts).toHaveLength(1);
  });
});

describe("a chosen time after a change of language", () => {
  // The answer after the change of language, with the slot retitled. Extra fields make it differ
  // from the chosen one: with `insuranceid` "2" it is no longer the same offer, so the earlier
  // title stays.
  const inItalian = (fields = {}) => found([slot({ activityTitle: "Visita", ...fields })]) as never;

  it.each([
    ["is named in the new one", inItalian(), "Visita"],
    ["stays when it is found no more", found([]) as never, "Visit"],
    ["stays when another insurance would pay", inItalian({ insuranceid: "2" }), "Visit"],
  ])("%s", async (_, answer, activityTitle) => {
    const app = await opened();
    const store = withSlots(app, slot({ activityTitle: "Visit" }));
    await store.dispatch(fetchAvailabilities(app.KIV));
    await app.open();
    app.replies["GET availabilities"] = answer;
    app.KIV.config.set({ lang: "it" });
    const after = await app.comeBack();
    // The chosen time s1 survives in each row, even where the new list is empty; only its title
    // may change.
    expect(after.getState().selectedAvailabilities).toMatchObject([{ id: "s1", activityTitle }]);
  });
});
