/*
 * Checks `submitChange` against a simulated platform whose state the tests alter between steps.
 * `send` supplies the response to a request, `platformRecords` what a check finds, `sessionValues`
 * what the store holds and `userid` who is signed in; `shownAlerts` collects what the user is
 * told. Many tests first lose a response, so that the change stays `unknown`, then alter this
 * state and raise an event or advance the fake clock until a check settles it. `pendingChanges`
 * outlives a test, so it is cleared before each one.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { sleep } from "../../utilities/promises.ts";
import type { Kiv } from "../kiv.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { HandledException } from "../requests/response-check.ts";
import { fakeKiv } from "../testing.ts";
import { type ChangeKind, submitChange } from "./change-tracker.ts";
import type { AlertOptions } from "./commands.ts";
import { markPageAsLeft } from "./page-left-check.ts";
import { type ChangeState, pendingChanges } from "./pending-changes.ts";

const NO_RESPONSE_ENVELOPE: ResponseEnvelope = { result: "ERROR", exception: "NO_ANSWER", msg: "Offline" };

describe("change tracker", () => {
  /** The records on the platform; undefined while it cannot be reached. */
  let platformRecords: string[] | undefined;
  // The fake store reads this variable on each call, so a test may replace the whole object, as
  // the reload test does.
  let sessionValues: Record<string, unknown>;
  let shownAlerts: (AlertOptions | undefined)[];
  let userid: string;
  let KIV: Kiv;

  const kind: ChangeKind<{ text: string }, string> = {
    name: "note",
    invalidates: "documents",
    // An unreachable platform yields `undefined`, which leaves the result open. An empty list is
    // truthy and so gives a firm `isMade: false`. `currentRecord` echoes the text that was
    // checked, which lets a test see whose data the check used.
    check: async (_, { text }) => platformRecords && { isMade: platformRecords.includes(text), currentRecord: text },
  };
  const getMessages = () => shownAlerts.map((alert) => alert?.msg);

  beforeEach(() => {
    vi.useFakeTimers();
    // Drops queued responses and also lasting ones, such as a refusal set with
    // `mockResolvedValue`, which would otherwise answer later tests.
    send.mockReset();
    platformRecords = [];
    sessionValues = {};
    pendingChanges.clear();
    shownAlerts = [];
    userid = "1";
    KIV = fakeKiv({
      getLoggedUserId: () => userid || undefined,
      isLoggedIn: () => userid !== "",
      isKioskKiv: () => false,
      clearResponseCacheItemsByJsonFn: () => {},
      localStorage: {
        get: (key: string) => sessionValues[key],
        set: (key: string, value: unknown) => void Object.assign(sessionValues, { [key]: value }),
        unset: (key: string) => void delete sessionValues[key],
        // Returns the same store for any owner, so stored changes are found whoever is signed in.
        // A test that returns `undefined` instead simulates a sign-out.
        findUserSection: () => KIV.localStorage,
      },
    });
    KIV.commands.setHandlers({ "KIV:alert": (alert) => void shownAlerts.push(alert) });
  });
  afterEach(() => void vi.useRealTimers());

  const send = vi.fn<() => Promise<ResponseEnvelope>>();

  const submit = (changeKind = kind, text = "A", subject = "note:1") =>
    submitChange(KIV, changeKind, { subject, subjectName: `Note ${text}`, data: { text }, send });

  // Loses the response and makes the check fail too, so that the change is left `unknown`. The
  // platform stays unreachable afterwards; a test that wants a result sets `platformRecords`
  // itself.
  async function submitWithoutResponse(changeKind = kind) {
    platformRecords = undefined;
    send.mockResolvedValueOnce(NO_RESPONSE_ENVELOPE);
    expect((await submit(changeKind)).state).toBe("unknown");
  }

  it.each<[string, string[] | undefined, ChangeState, AlertOptions["type"]]>([
    ["success if the platform has made the change", ["A"], "made", "success"],
    ["a warning if the platform has not made the change", [], "notMade", "warning"],
    ["a warning if the platform cannot be reached", undefined, "unknown", "warning"],
  ])("checks a change without a response, and reports %s", async (_, records, state, type) => {
    platformRecords = records;
    send.mockResolvedValueOnce(NO_RESPONSE_ENVELOPE);
    const resultPromise = submit();
    // The promise is awaited only afterwards, because under fake timers a pause within the
    // submission would never end by itself.
    await vi.advanceTimersByTimeAsync(3000);
    expect([(await resultPromise).state, shownAlerts.map((alert) => alert?.type)]).toEqual([state, [type]]);
    // Only an open result stays pending; `made` and `notMade` both leave no entry.
    expect(pendingChanges.get("note:1")?.state).toBe(state === "unknown" ? "unknown" : undefined);
  });

  it.each<[string, () => void]>([
    ["after a while", () => {}],
    ["when the device is online", () => void window.dispatchEvent(new Event("online"))],
    ["when another request succeeds", () => void KIV.trigger("platform:back")],
    ["when the window becomes visible", () => void document.dispatchEvent(new Event("visibilitychange"))],
  ])("checks a pending change again %s", async (name, triggerCheck) => {
    // The alerts of this kind of change can close automatically. The alert about a late result must stay open, because
    // the user no longer waits for it.
    await submitWithoutResponse({ ...kind, getAlert: () => ({ ignoreTimeout: false }) });
    // The delays between the checks have grown by now.
    await vi.advanceTimersByTimeAsync(80_000);
    expect(getMessages()).toEqual(["Kiv Change Unknown"]);
    platformRecords = ["A"];
    triggerCheck();
    // One millisecond is enough for the three events, which shows that they start the check
    // themselves. Only the first row waits for a timer.
    await vi.advanceTimersByTimeAsync(name === "after a while" ? 60_000 : 1);
    expect(shownAlerts.at(-1)).toMatchObject({ type: "success", subject: "note:1", ignoreTimeout: true });
    expect(sessionValues).toEqual({ changes: [] });
  });

  it.each([
    ["runs for the user who has made the change, even after the sign-out", "", 1],
    ["does not run for another user who has signed in since", "2", 0],
  ])("the callback after a change %s", async (_, nextUserid, callCount) => {
    const [onMade, onOutcomeKnown] = [vi.fn(), vi.fn()];
    send.mockImplementationOnce(async () => {
      // The user changes while the request is under way, so the response arrives in another
      // session than the one that sent it.
      userid = nextUserid;
      return { result: "OK" };
    });
    const data = { text: "A" };
    await submitChange(
      KIV,
      { ...kind, onMade },
      { subject: "note:1", subjectName: "Note A", data, send, onOutcomeKnown },
    );
    expect([onMade.mock.calls.length, onOutcomeKnown.mock.calls.length]).toEqual([callCount, callCount]);
  });

  it("adds the subject's name to the alert after a page change, and shows no alert to another user", async () => {
    await submitWithoutResponse();
    markPageAsLeft();
    userid = "2";
    platformRecords = ["A"];
    await vi.advanceTimersByTimeAsync(60_000);
    expect(shownAlerts).toHaveLength(1);

    userid = "1";
    await submitWithoutResponse();
    markPageAsLeft();
    platformRecords = ["A"];
    await vi.advanceTimersByTimeAsync(60_000);
    expect(shownAlerts.at(-1)).toMatchObject({ msg: "Note A: Kiv Change Arrived", isFromPreviousPage: true });
  });

  it("resumes the checks after an expired session, but not after a sign-out", async () => {
    await submitWithoutResponse();
    platformRecords = ["A"];
    userid = "";
    await vi.advanceTimersByTimeAsync(200_000);
    expect(shownAlerts).toHaveLength(1);
    userid = "1";
    KIV.vent.trigger("session:set");
    await vi.advanceTimersByTimeAsync(1);
    expect(getMessages()).toEqual(["Kiv Change Unknown", "Note A: Kiv Change Arrived"]);

    await submitWithoutResponse();
    platformRecords = ["A"];
    userid = "";
    // The user's section no longer exists, which is what distinguishes a sign-out here from the
    // expired session above.
    KIV.localStorage.findUserSection = () => undefined;
    await vi.advanceTimersByTimeAsync(60_000);
    userid = "1";
    KIV.vent.trigger("session:set");
    await vi.advanceTimersByTimeAsync(60_000);
    // Two alerts come from the first half, and the third is the new warning. The second change is
    // not reported as arrived, although the same user is back.
    expect(shownAlerts).toHaveLength(3);
  });

  it.each<[string, boolean]>([
    ["throws the platform's exception", true],
    ["returns the platform's exception", false],
  ])("warns that an expired session has prevented the change if the request %s", async (_, isHandledByRequest) => {
    const sessionLostResponse = { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" } as const;
    KIV.checkAjaxResponse = () => {
      userid = "";
      throw new HandledException(sessionLostResponse);
    };
    // In the first row the request runs the check itself, which throws, so the promise rejects. In
    // the second it resolves with the exception as an ordinary response. Both must end alike, as
    // `notMade`.
    send.mockImplementationOnce(async () =>
      isHandledByRequest ? (KIV.checkAjaxResponse(sessionLostResponse) ?? sessionLostResponse) : sessionLostResponse,
    );
    expect((await submit()).state).toBe("notMade");
    expect(shownAlerts).toMatchObject([{ type: "warning", msg: "Kiv Change Not Made", isFromPreviousPage: true }]);
  });

  it("shows no alerts to the next visitor of a kiosk", async () => {
    userid = "";
    await submitWithoutResponse();
    platformRecords = ["A"];
    // Neither visitor has a user id, so only the owner of the store tells them apart.
    Object.assign(KIV.localStorage, { ownerKey: "2" });
    await vi.advanceTimersByTimeAsync(60_000);
    expect(getMessages()).toEqual(["Kiv Change Unknown"]);
  });

  it("checks an earlier attempt before it sends a change again, and creates no second record while the first is pending", async () => {
    await submitWithoutResponse();
    platformRecords = ["A"];
    expect((await submit()).state).toBe("made");
    expect(send).toHaveBeenCalledOnce();

    const creationKind = { ...kind, createsRecord: true, isSameChange: () => true };
    await submitWithoutResponse(creationKind);
    // The platform is still unreachable, so the first creation may exist, and sending it again
    // could create a second record. The attempt therefore stays `unknown`, and `send` keeps its
    // two calls, one for each lost response.
    const secondAttempt = submit(creationKind);
    await vi.advanceTimersByTimeAsync(3000);
    expect([(await secondAttempt).state, send.mock.calls.length]).toEqual(["unknown", 2]);
    platformRecords = ["A"];
    send.mockResolvedValueOnce({ result: "OK" });
    expect((await submit(creationKind, "A, corrected")).state).toBe("made");
    // The second argument is the `currentRecord` of the check. It is `A`, not `A, corrected`, so
    // the check used the data of the first attempt, and the request learns which record exists
    // already.
    expect(send).toHaveBeenLastCalledWith(expect.anything(), "A");
  });

  const removalKind = { ...kind, name: "removal", check: async () => platformRecords && { isMade: false } };
  it.each<[string, ChangeKind<{ text: string }, string>, string, string]>([
    ["a correction", kind, "B", "note:1"],
    ["another kind of change to the same record", removalKind, "A", "note:1"],
    [
      "a new record that a check could mistake for it",
      { ...kind, createsRecord: true, isEasilyConfused: () => true },
      "B",
      "note:2",
    ],
  ])("while a change is pending, blocks %s", async (_, nextKind, text, subject) => {
    // Either both changes create a record or neither does, so the third row compares two
    // creations.
    const [show, firstKind] = [vi.fn(), { ...kind, createsRecord: nextKind.createsRecord }];
    platformRecords = undefined;
    send.mockResolvedValueOnce(NO_RESPONSE_ENVELOPE);
    await submitChange(KIV, firstKind, { subject: "note:1", subjectName: "Note A", data: { text: "A" }, send, show });
    // Forgets calls from the first submission, so that the expectation on `show` below counts only
    // later ones.
    show.mockClear();
    expect((await submit(nextKind, text, subject)).state).toBe("notMade");
    expect([getMessages().at(-1), send.mock.calls.length]).toEqual(["Kiv Change Waits", 1]);
    platformRecords = ["A"];
    KIV.trigger("platform:back");
    await vi.advanceTimersByTimeAsync(1);
    // `show` is not called, because it could open another page, and the user would lose the values of the blocked
    // change. The alert says that these were not saved.
    expect([getMessages().at(-1), show.mock.calls]).toEqual(["Note A: Kiv Change Arrived Kiv Change Held Back", []]);
    send.mockResolvedValueOnce({ result: "OK" });
    expect((await submit(nextKind, text, subject)).state).toBe("made");
    // The earlier change is settled by now, so this one goes out as a new change, without a record
    // from a check.
    expect(send).toHaveBeenLastCalledWith(expect.anything(), undefined);
  });

  it("reports the success of a slow change, although a check before the next change did not find its record", async () => {
    const acceptedResponse = { result: "OK" } as const;
    send
      .mockImplementationOnce(() => sleep(30_000).then(() => acceptedResponse))
      .mockResolvedValueOnce(acceptedResponse);
    const firstChange = submit(kind, "A");
    // Starts while the first request is still waiting for its 30 s. The platform lists no records,
    // so a check of `A` answers that it was not made, which must not overrule the later response.
    const secondChange = submit(kind, "B");
    await vi.advanceTimersByTimeAsync(30_000);
    expect([(await secondChange).state, (await firstChange).state]).toEqual(["made", "made"]);
    expect(shownAlerts.map((alert) => alert?.type)).toEqual(["success", "success"]);
  });

  it("does not say that a blocked change was not saved if the user is sending it again", async () => {
    const creationKind = { ...kind, createsRecord: true, isEasilyConfused: () => true };
    await submitWithoutResponse(creationKind);
    expect((await submit(creationKind, "B", "note:2")).state).toBe("notMade");
    platformRecords = ["A"];
    send.mockResolvedValueOnce({ result: "OK" });
    expect((await submit(creationKind, "B", "note:2")).state).toBe("made");
    // Second to last, because the success of `B` follows. The text lacks `Kiv Change Held Back`,
    // since `B` is on its way after all.
    expect(getMessages().at(-2)).toBe("Note A: Kiv Change Arrived");
  });

  it.each([
    ["to the same record", "A", "note:1"],
    ["to another record", "B", "note:2"],
  ])("allows a change %s after ten minutes if the result of the first stays unknown", async (_, text, subject) => {
    const creationKind = { ...kind, createsRecord: true };
    await submitWithoutResponse(creationKind);
    // Eleven minutes exceed the limit of ten. The platform stays unreachable throughout, so only
    // the elapsed time lifts the block.
    await vi.advanceTimersByTimeAsync(11 * 60_000);
    send.mockResolvedValueOnce({ result: "OK" });
    expect((await submit(creationKind, text, subject)).state).toBe("made");
  });

  it("does not send a change if the user has not seen that an earlier one succeeded", async () => {
    await submitWithoutResponse();
    platformRecords = ["A"];
    expect((await submit(removalKind)).state).toBe("notMade");
    // The removal was requested before the user knew that the note had been saved, so the user is
    // told first and `send` gets no second call.
    expect([getMessages().at(-1), send.mock.calls.length]).toEqual(["Kiv Change Arrived Kiv Change Held Back", 1]);
  });

  it("resumes the checks after a reload, even if the next change comes before the start has finished", async () => {
    const savedChange = {
      kind: "note",
      subject: "note:7",
      subjectName: "Note A",
      data: { text: "A" },
      state: "unknown",
    };
    // Only the store holds this change, as after a reload, because `pendingChanges` was cleared.
    // Its owner is the signed-in user, `1`.
    sessionValues.changes = [{ ...savedChange, ownerid: "1", sentAt: Date.now() }];
    platformRecords = undefined;
    expect((await submit(kind, "B", "note:7")).state).toBe("notMade");
    platformRecords = ["A"];
    await vi.advanceTimersByTimeAsync(3000);
    expect(getMessages().at(-1)).toBe("Note A: Kiv Change Arrived Kiv Change Held Back");
  });

  it("sends nothing if another user has signed in during the check", async () => {
    await submitWithoutResponse();
    const switchUserDuringCheck = async () => {
      userid = "2";
      return { isMade: false };
    };
    // The copied entry is only in the store and bears the kind `late`, so that submitting to
    // `note:8` runs the check that switches the user.
    Object.assign(sessionValues, { changes: [{ ...pendingChanges.get("note:1"), kind: "late", subject: "note:8" }] });
    const state = (await submit({ ...kind, name: "late", check: switchUserDuringCheck }, "B", "note:8")).state;
    expect([state, send.mock.calls.length, getMessages().length]).toEqual(["notMade", 1, 1]);
  });

  it("does not block changes to other records", async () => {
    await submitWithoutResponse();
    send.mockResolvedValueOnce({ result: "OK" });
    // `kind` has no `isEasilyConfused`, so the open change to `note:1` does not matter to
    // `note:2`.
    expect((await submit(kind, "B", "note:2")).state).toBe("made");
  });

  it("does not save a refused change as pending", async () => {
    send.mockResolvedValue({ result: "ERROR", msg: "Too late" });
    const creationKind = { ...kind, createsRecord: true };
    await submit(creationKind);
    platformRecords = ["A"];
    await submit(creationKind);
    // Both attempts were sent: a refusal is a definite answer, so the second is not taken for a
    // repeat of an open change, although the platform lists `A` by then.
    expect([send.mock.calls.length, pendingChanges.size]).toEqual([2, 0]);
  });

  it("shows alerts only for the latest change to a subject", async () => {
    await submitWithoutResponse();
    platformRecords = undefined;
    send.mockResolvedValueOnce({ result: "ERROR", msg: "Too late" });
    expect((await submit()).state).toBe("refused");
    platformRecords = ["A"];
    await vi.advanceTimersByTimeAsync(60_000);
    // The platform lists `A` by then, but the refusal of the later attempt stays the last word on
    // `note:1`.
    expect(getMessages()).toEqual(["Kiv Change Unknown", "Too late"]);
  });

  it("checks a change after a reload, using only the stored data", async () => {
    send.mockReturnValueOnce(new Promise(() => {}));
    void submit();
    await vi.advanceTimersByTimeAsync(0);
    // `structuredClone` throws on functions, so this also proves that the stored change is plain
    // data.
    sessionValues = structuredClone(sessionValues);
    platformRecords = ["A"];
    // The import below then loads a fresh module without the state of the old one. The stored name
    // `note` is what leads back to the kind.
    vi.resetModules();
    const { resumePendingChanges } = await import("./change-tracker.ts");
    await resumePendingChanges(KIV, { note: async () => kind });
    await vi.advanceTimersByTimeAsync(0);
    expect([getMessages(), sessionValues]).toEqual([["Note A: Kiv Change Arrived"], { changes: [] }]);
  });
});
