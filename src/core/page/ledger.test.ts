/*
 * Runs `makeChange` against a fake app and a fake clock, to check what becomes of a change whose
 * answer is lost. The tests steer it through a few shared variables: `stored` decides what a look
 * finds, `userid` who is signed in, and `send` what the platform answers. The results are read
 * from `told`, `session` and `openChanges`. A typical test leaves a change open with
 * `afterSilence`, alters `stored` or `userid`, then moves the clock or gives a sign and checks
 * what was said and sent.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { pause } from "../../utilities/pending.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { HandledException } from "../requests/answer-check.ts";
import { fakeKiv } from "../testing.ts";
import type { AlertOptions } from "./commands.ts";
import { type ChangeKind, makeChange } from "./ledger.ts";
import { noteLeftPage } from "./left-page.ts";
import { type ChangeState, openChanges } from "./open-changes.ts";

/**
 * Stands for a request that got no answer, so the change may or may not have been made. An `ERROR`
 * without this exception, such as "Too late" further down, counts as a refusal instead.
 */
const silence: ResponseEnvelope = { result: "ERROR", exception: "NO_ANSWER", msg: "Offline" };

describe("the ledger", () => {
  /** What the clinic has; nothing while it is out of reach. */
  let stored: string[] | undefined;
  // Holds what is written to the fake local storage, so a test can read the saved entries, plant
  // some, or carry them over a reload.
  let session: Record<string, unknown>;
  let told: (AlertOptions | undefined)[];
  // An empty string means signed out. The fake app reads this at each call, so a test can change
  // the person in the middle of a change.
  let userid: string;
  let KIV: Kiv;

  const kind: ChangeKind<{ text: string }, string> = {
    name: "note",
    touches: "documents",
    // Has three outcomes: undefined while `stored` is undefined, so nobody can tell; `isMade`
    // false for an empty list, which is still an answer; and `isMade` true once the text is in it.
    look: async (_, { text }) => stored && { isMade: stored.includes(text), now: text },
  };
  const messages = () => told.map((alert) => alert?.msg);

  // `openChanges` belongs to its module and outlives a test, so it must be emptied here. Resetting
  // `send` also drops answers that were queued but not used.
  beforeEach(() => {
    vi.useFakeTimers();
    send.mockReset();
    stored = [];
    session = {};
    openChanges.clear();
    told = [];
    userid = "1";
    KIV = fakeKiv({
      getLoggedUserId: () => userid || undefined,
      isLoggedIn: () => userid !== "",
      isKioskKiv: () => false,
      clearResponseCacheItemsByJsonFn: () => {},
      localStorage: {
        get: (key: string) => session[key],
        set: (key: string, value: unknown) => void Object.assign(session, { [key]: value }),
        unset: (key: string) => void delete session[key],
        // Hands out the same storage whoever is asked for. The test about signing out replaces
        // this to return nothing.
        of: () => KIV.localStorage,
      },
    });
    KIV.commands.setHandlers({ "KIV:alert": (alert) => void told.push(alert) });
  });
  afterEach(() => void vi.useRealTimers());

  const send = vi.fn<() => Promise<ResponseEnvelope>>();

  const change = (of = kind, text = "A", matter = "note:1") =>
    makeChange(KIV, of, { matter, about: `Note ${text}`, data: { text }, send });

  // Leaves one change open as unknown and adds one message to `told`. It also leaves `stored`
  // undefined, so a test must set it again before a look can find out anything.
  async function afterSilence(of = kind) {
    stored = undefined;
    send.mockResolvedValueOnce(silence);
    expect((await change(of)).state).toBe("unknown");
  }

  it.each<[string, string[] | undefined, ChangeState, AlertOptions["type"]]>([
    ["is found", ["A"], "made", "success"],
    ["is missing", [], "notMade", "warning"],
    ["cannot be looked for", undefined, "unknown", "warning"],
  ])("looks for a change without an answer, which %s", async (_, found, state, type) => {
    stored = found;
    send.mockResolvedValueOnce(silence);
    const sending = change();
    await vi.advanceTimersByTimeAsync(3000);
    expect([(await sending).state, told.map((alert) => alert?.type)]).toEqual([state, [type]]);
    // Only an unknown change stays in the list; one that was found or found missing is settled and
    // leaves it.
    expect(openChanges.get("note:1")?.state).toBe(state === "unknown" ? "unknown" : undefined);
  });

  it.each<[string, () => void]>([
    ["after a while", () => {}],
    ["when the device is online", () => void window.dispatchEvent(new Event("online"))],
    ["when another call is answered", () => void KIV.trigger("platform:back")],
    ["when the page is looked at", () => void document.dispatchEvent(new Event("visibilitychange"))],
  ])("keeps looking for what is unknown, %s", async (name, sign) => {
    // Also where its message goes by itself as long as somebody waits for it.
    await afterSilence({ ...kind, words: () => ({ ignoreTimeout: false }) });
    // By now it waits longer between its looks.
    await vi.advanceTimersByTimeAsync(80_000);
    // Still the single first message after 80 seconds: looks that find out nothing stay silent.
    expect(messages()).toEqual(["Kiv Change Unknown"]);
    stored = ["A"];
    sign();
    // A sign must start a look at once, so 1 ms is enough for it. Without one, the next planned
    // look has to come within a minute.
    await vi.advanceTimersByTimeAsync(name === "after a while" ? 60_000 : 1);
    expect(told.at(-1)).toMatchObject({ type: "success", matter: "note:1", ignoreTimeout: true });
    expect(session).toEqual({ changes: [] });
  });

  it.each([
    ["whoever has made it, also signed out", "", 1],
    ["nobody who has signed in since", "2", 0],
  ])("gives what follows from a change to %s", async (_, reader, times) => {
    const [onMade, onKnown] = [vi.fn(), vi.fn()];
    // Switches the person before the answer arrives, so the follow-ups are decided by who is there
    // then, not by who sent the change.
    send.mockImplementationOnce(async () => {
      userid = reader;
      return { result: "OK" };
    });
    const data = { text: "A" };
    await makeChange(KIV, { ...kind, onMade }, { matter: "note:1", about: "Note A", data, send, onKnown });
    expect([onMade.mock.calls.length, onKnown.mock.calls.length]).toEqual([times, times]);
  });

  it("tells a person who has gone on by its name, and nobody else", async () => {
    await afterSilence();
    noteLeftPage();
    userid = "2";
    stored = ["A"];
    await vi.advanceTimersByTimeAsync(60_000);
    expect(told).toHaveLength(1);

    userid = "1";
    await afterSilence();
    noteLeftPage();
    stored = ["A"];
    await vi.advanceTimersByTimeAsync(60_000);
    expect(told.at(-1)).toMatchObject({ msg: "Note A: Kiv Change Arrived", isOfLeftPage: true });
  });

  it("waits for a person whose session the clinic has ended, and for nobody who has signed out", async () => {
    await afterSilence();
    stored = ["A"];
    userid = "";
    // The storage can still be had here, so the result is kept while nobody is signed in, and it
    // is told within 1 ms of the next `session:set`.
    await vi.advanceTimersByTimeAsync(200_000);
    expect(told).toHaveLength(1);
    userid = "1";
    KIV.vent.trigger("session:set");
    await vi.advanceTimersByTimeAsync(1);
    expect(messages()).toEqual(["Kiv Change Unknown", "Note A: Kiv Change Arrived"]);

    await afterSilence();
    stored = ["A"];
    userid = "";
    KIV.localStorage.of = () => undefined;
    await vi.advanceTimersByTimeAsync(60_000);
    userid = "1";
    KIV.vent.trigger("session:set");
    await vi.advanceTimersByTimeAsync(60_000);
    // Two messages from the first half and the "unknown" of the second change. Its arrival is not
    // told, even after the same person has signed in again, because `of` returned nothing.
    expect(told).toHaveLength(3);
  });

  it.each<[string, boolean]>([
    ["as the request has noticed", true],
    ["as nobody has noticed yet", false],
  ])("tells a person whose session the clinic has ended that nothing was changed, %s", async (_, isNoticed) => {
    const answer = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" } as const;
    KIV.checkAjaxResponse = () => {
      userid = "";
      throw new HandledException(answer);
    };
    // When noticed, the check throws inside the request, so `send` rejects. Otherwise `send`
    // resolves with the plain answer, and the session has not ended yet at that point. Both ways
    // must lead to the same single message.
    send.mockImplementationOnce(async () => (isNoticed ? (KIV.checkAjaxResponse(answer) ?? answer) : answer));
    expect((await change()).state).toBe("notMade");
    expect(told).toMatchObject([{ type: "warning", msg: "Kiv Change Not Made", isOfLeftPage: true }]);
  });

  it("tells the next visitor of a kiosk nothing of the one before", async () => {
    userid = "";
    await afterSilence();
    stored = ["A"];
    // Nobody is signed in before or after, so `userid` cannot tell the two visitors apart; the
    // changed `whose` of the storage does.
    Object.assign(KIV.localStorage, { whose: "2" });
    await vi.advanceTimersByTimeAsync(60_000);
    expect(messages()).toEqual(["Kiv Change Unknown"]);
  });

  it("looks before it sends again what may have been made, and makes nothing new as long as nobody can tell", async () => {
    await afterSilence();
    stored = ["A"];
    expect((await change()).state).toBe("made");
    // The look found "A", so the repeated change counts as made without a second request.
    expect(send).toHaveBeenCalledOnce();

    const making = { ...kind, isNew: true, isSame: () => true };
    await afterSilence(making);
    const again = change(making);
    await vi.advanceTimersByTimeAsync(3000);
    // The two requests are those of the two silent first tries; the repeat of a new entry added
    // none.
    expect([(await again).state, send.mock.calls.length]).toEqual(["unknown", 2]);
    stored = ["A"];
    send.mockResolvedValueOnce({ result: "OK" });
    expect((await change(making, "A, corrected")).state).toBe("made");
    // The second argument is the `now` that the look returned for the first try. It lets the
    // correction "A, corrected" build on the "A" that had arrived.
    expect(send).toHaveBeenLastCalledWith(expect.anything(), "A");
  });

  // Its own look never finds it made, so a result of "made" can only come from an answer to
  // `send`.
  const another = { ...kind, name: "removal", look: async () => stored && { isMade: false } };
  it.each<[string, ChangeKind<{ text: string }, string>, string, string]>([
    ["corrected", kind, "B", "note:1"],
    ["something else is done to it", another, "A", "note:1"],
    ["the next one is entered", { ...kind, isNew: true, isBeside: () => true }, "B", "note:2"],
  ])("sends nothing else as long as nobody can tell, when what was sent is then %s", async (_, next, text, matter) => {
    const [show, made] = [vi.fn(), { ...kind, isNew: next.isNew }];
    stored = undefined;
    send.mockResolvedValueOnce(silence);
    await makeChange(KIV, made, { matter: "note:1", about: "Note A", data: { text: "A" }, send, show });
    // Forgets earlier calls, so that the check below covers only the late arrival.
    show.mockClear();
    expect((await change(next, text, matter)).state).toBe("notMade");
    expect([messages().at(-1), send.mock.calls.length]).toEqual(["Kiv Change Waits", 1]);
    stored = ["A"];
    KIV.trigger("platform:back");
    await vi.advanceTimersByTimeAsync(1);
    // Whoever has entered something else since must not take that for saved, nor be led away from it.
    expect([messages().at(-1), show.mock.calls]).toEqual(["Note A: Kiv Change Arrived Kiv Change Held Back", []]);
    send.mockResolvedValueOnce({ result: "OK" });
    expect((await change(next, text, matter)).state).toBe("made");
    // The earlier change is settled by now, so the request goes out without a `now` from a look.
    expect(send).toHaveBeenLastCalledWith(expect.anything(), undefined);
  });

  it("calls made what the platform accepts late, though the next change had found it missing", async () => {
    const accepted = { result: "OK" } as const;
    // The first request takes 30 seconds and the second is answered at once. `stored` stays empty,
    // so a look for "A" reports it missing, and only its own late answer can make it "made".
    send.mockImplementationOnce(() => pause(30_000).then(() => accepted)).mockResolvedValueOnce(accepted);
    const first = change(kind, "A");
    const next = change(kind, "B");
    await vi.advanceTimersByTimeAsync(30_000);
    expect([(await next).state, (await first).state]).toEqual(["made", "made"]);
    expect(told.map((alert) => alert?.type)).toEqual(["success", "success"]);
  });

  it("does not call unsent what is being sent again", async () => {
    const making = { ...kind, isNew: true, isBeside: () => true };
    await afterSilence(making);
    expect((await change(making, "B", "note:2")).state).toBe("notMade");
    stored = ["A"];
    send.mockResolvedValueOnce({ result: "OK" });
    expect((await change(making, "B", "note:2")).state).toBe("made");
    // The last message is the success of "B". The one before it must lack "Kiv Change Held Back",
    // because "B" is on its way by then.
    expect(messages().at(-2)).toBe("Note A: Kiv Change Arrived");
  });

  it.each([
    ["the same", "A", "note:1"],
    ["another one", "B", "note:2"],
  ])(
    "lets %s be sent after a while when nobody can ever tell what has become of the first",
    async (_, text, matter) => {
      const making = { ...kind, isNew: true };
      await afterSilence(making);
      // `stored` is still undefined after these eleven minutes, so it is the time passed, not a
      // look, that lifts the block.
      await vi.advanceTimersByTimeAsync(11 * 60_000);
      send.mockResolvedValueOnce({ result: "OK" });
      expect((await change(making, text, matter)).state).toBe("made");
    },
  );

  it("does not send what was chosen in ignorance of an earlier change, which has arrived after all", async () => {
    await afterSilence();
    stored = ["A"];
    expect((await change(another)).state).toBe("notMade");
    expect([messages().at(-1), send.mock.calls.length]).toEqual(["Kiv Change Arrived Kiv Change Held Back", 1]);
  });

  it("goes on looking for what was left open before a reload, also when the next change is quicker than the start", async () => {
    const entry = { kind: "note", matter: "note:7", about: "Note A", data: { text: "A" }, state: "unknown" };
    // Only the storage knows this entry, as `openChanges` is empty and nothing has resumed it. The
    // change to the same matter must therefore read it first, or it would send "B" over an open
    // "A".
    session.changes = [{ ...entry, ownerid: "1", at: Date.now() }];
    stored = undefined;
    expect((await change(kind, "B", "note:7")).state).toBe("notMade");
    stored = ["A"];
    await vi.advanceTimersByTimeAsync(3000);
    expect(messages().at(-1)).toBe("Note A: Kiv Change Arrived Kiv Change Held Back");
  });

  it("sends nothing in the name of whoever has signed in while the earlier change was looked for", async () => {
    await afterSilence();
    const look = async () => {
      userid = "2";
      return { isMade: false };
    };
    // Plants a copy of the open entry under a kind whose look changes the person. That look
    // reports the change missing, which would clear the way for sending, so only the new `userid`
    // can stop it.
    Object.assign(session, { changes: [{ ...openChanges.get("note:1"), kind: "late", matter: "note:8" }] });
    const state = (await change({ ...kind, name: "late", look }, "B", "note:8")).state;
    expect([state, send.mock.calls.length, messages().length]).toEqual(["notMade", 1, 1]);
  });

  it("holds nothing back that stands elsewhere", async () => {
    await afterSilence();
    send.mockResolvedValueOnce({ result: "OK" });
    expect((await change(kind, "B", "note:2")).state).toBe("made");
  });

  it("forgets at once what was refused", async () => {
    send.mockResolvedValue({ result: "ERROR", msg: "Too late" });
    const making = { ...kind, isNew: true };
    await change(making);
    stored = ["A"];
    await change(making);
    // `stored` holds "A" before the second try, so a look would have called it made. Two requests
    // prove that the refused change left nothing to look for.
    expect([send.mock.calls.length, openChanges.size]).toEqual([2, 0]);
  });

  it("leaves it to the latest change of a matter to speak", async () => {
    await afterSilence();
    stored = undefined;
    send.mockResolvedValueOnce({ result: "ERROR", msg: "Too late" });
    expect((await change()).state).toBe("refused");
    stored = ["A"];
    await vi.advanceTimersByTimeAsync(60_000);
    // The first change is found at last, but says nothing, since the refusal was the latest word
    // on this matter.
    expect(messages()).toEqual(["Kiv Change Unknown", "Too late"]);
  });

  it("finds out after a reload, by the entry alone", async () => {
    send.mockReturnValueOnce(new Promise(() => {}));
    void change();
    await vi.advanceTimersByTimeAsync(0);
    // Copies the entries as a reload would, keeping plain data only; a function among them would
    // make the copy fail.
    session = structuredClone(session);
    stored = ["A"];
    // The import below then loads a fresh ledger with no open changes in memory, so it has to work
    // from `session` and the kind looked up by its name, "note".
    vi.resetModules();
    const { resumeChanges } = await import("./ledger.ts");
    await resumeChanges(KIV, { note: async () => kind });
    await vi.advanceTimersByTimeAsync(0);
    expect([messages(), session]).toEqual([["Note A: Kiv Change Arrived"], { changes: [] }]);
  });
});
