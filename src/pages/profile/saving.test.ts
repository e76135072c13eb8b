/*
 * Runs saveChanges against a fake session and checks where the person ends up: led on by goOn,
 * kept at the form with an alert, or sent to the page for the code. The helper clinic sets what a
 * look-up of the record returns, while each save brings its own answer, so a save can lose its
 * answer though the data are stored. The last test also checks that an unsettled save adds its
 * fields to the next one. Saves leave entries in the shared openChanges, which therefore has to be
 * emptied between tests.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../core/envelope.ts";
import { openChanges } from "../../core/page/open-changes.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { sessionKiv } from "../../core/session/session-testing.ts";
import { ownData, relativeData } from "./changes.ts";
import type { FormValues } from "./form/types.ts";
import { changesOf, saveChanges } from "./saving.ts";

const code = "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED";
/**
 * Serves both as the answer to a save and, in a clinic without a stored record, as the answer to
 * every look-up.
 */
const lost = { result: "ERROR", exception: "NO_ANSWER" } as const;

beforeEach(() => {
  vi.useFakeTimers();
  // The last test leaves an unsettled save of person 7 behind. Without this line, changesOf could
  // find such an entry in another test.
  openChanges.clear();
});
afterEach(() => void vi.useRealTimers());

/** Somebody signed in whose clinic wants new contacts confirmed; `stored` is the platform's record, if it can be had. */
function clinic(stored: object | undefined) {
  const { KIV, place, signIn } = sessionKiv({ settings: { validation_required: 0 } });
  signIn({ validated: 5, city: "Verona", parents: { 8: "Leo Neri" } });
  KIV.isValidationEnabled = () => true;
  // Gives the same answer to any request. The save itself does not pass through here, because its
  // answer comes from `send` below; this one is for looking up the record afterwards.
  KIV.ajaxRest = (async (_: RequestOptions) =>
    stored ? { result: "OK", return: stored } : lost) as unknown as typeof KIV.ajaxRest;
  const told: unknown[] = [];
  KIV.commands.setHandler("KIV:alert", (alert) => void told.push([alert?.type, alert?.msg]));
  const form = { showErrors: vi.fn(), markSaved: vi.fn(), clearPassword: vi.fn(), sendAgain: vi.fn() };
  const save = async (data: FormValues, answer: ResponseEnvelope, userid = 7) => {
    const goOn = vi.fn();
    // Person 7 saves as themselves, and any other id as a relative.
    const kind = userid === 7 ? ownData : relativeData;
    const saving = saveChanges(KIV, kind, { userid, about: "Ana", data, form, send: async () => answer, goOn });
    // Fake timers do not move by themselves. The save is started first, then the clock goes on by
    // three seconds, and only then is the promise awaited; awaiting it at once would hang on any
    // timer inside the save.
    await vi.advanceTimersByTimeAsync(3000);
    await saving;
    return { told, wentOn: goOn.mock.calls.map(([alert]) => [alert.type, alert.msg]), place: place() ?? "" };
  };
  return { KIV, form, save };
}

const refused = (fields: Partial<ResponseEnvelope>): ResponseEnvelope => ({ result: "ERROR", msg: "Text", ...fields });

// The columns are the name, the data sent, the answer to the save, the record found by a look-up,
// what differs from the quiet default result, and the person's id if it is not 7. In "saved once
// more" the answer is a plain yes, but the record has an empty `validated`, so the person must
// still go to the code; with `validated: 6` they go on.
it.each<[string, FormValues, ResponseEnvelope, object, object, number?]>([
  ["accepted", { city: "Roma" }, { result: "OK", msg: "Saved" }, {}, { wentOn: [["success", "Saved"]] }],
  [
    "found after a lost answer",
    { city: "Roma" },
    lost,
    { city: "Roma" },
    { wentOn: [["success", "Kiv Changes Saved"]] },
  ],
  [
    "given a new number, which waits for its code",
    { phone: "1" },
    refused({ exception: code }),
    {},
    { place: "login vcode" },
  ],
  ["the same without an answer", { phone: "1" }, lost, { phone: "1", validated: "" }, { place: "login vcode" }],
  [
    "the same, saved once more",
    { phone: "1" },
    { result: "OK" },
    { phone: "1", validated: "" },
    { place: "login vcode" },
  ],
  [
    "given a number that is confirmed",
    { phone: "1" },
    { result: "OK", msg: "Saved" },
    { validated: 6 },
    { wentOn: [["success", "Saved"]] },
  ],
  [
    "a relative's, whose contact nobody confirms",
    { phone: "1" },
    refused({ exception: code }),
    {},
    { wentOn: [["info", "Text"]] },
    8,
  ],
])("data are stored: %s", async (_, data, answer, stored, expected, userid) => {
  const { form, save } = clinic(stored);
  // The row's expectation overrides the defaults, so a row that names only a place also proves
  // that no alert was told and goOn was not called.
  expect(await save(data, answer, userid)).toEqual({ told: [], wentOn: [], place: "", ...expected });
  expect(form.markSaved).toHaveBeenCalledOnce();
});

it.each<[string, ResponseEnvelope, string, object[]]>([
  [
    "a duplicate",
    refused({ exception: "VELQUIN_USER_DUPLICATE", return: [{ user_id: 1 }] }),
    "User Update Unique Matching",
    [],
  ],
  ["a refused field", refused({ return: { city: "Wrong" } }), "Text", [{ city: "Wrong" }]],
])("says why data are refused, and marks the fields: %s", async (_, answer, text, errors) => {
  const { form, save } = clinic({ city: "Verona" });
  expect(await save({ city: "Roma" }, answer)).toMatchObject({ told: [["danger", text]], wentOn: [] });
  // An empty list means that showErrors was not called at all, as for a duplicate, whose `return`
  // holds no field errors.
  expect(form.showErrors.mock.calls.flat()).toEqual(errors);
  expect(form.markSaved).not.toHaveBeenCalled();
});

it("leaves whoever has typed more meanwhile in front of the form", async () => {
  const { form, save } = clinic({ city: "Roma" });
  // True means that the form holds newer input. saveChanges then tells the alert in place and does
  // not call goOn.
  form.markSaved.mockReturnValue(true);
  expect(await save({ city: "Roma" }, lost)).toMatchObject({ told: [["success", "Kiv Changes Saved"]], wentOn: [] });
});

it("sends along what an unanswered save may have changed, also when it stands as it was before", async () => {
  const { KIV, save } = clinic(undefined);
  // The look-up gets no answer either, so nothing settles this save and its two fields stay open.
  await save({ city: "Roma", cp: "00100" }, lost);
  const values = { city: "Verona", cp: "00100", lname: "Ruiz", phone: "2" };
  // `city` and `cp` come from the open save, `phone` from the new changes. `lname` is in neither
  // and is left out, and `city` is sent though it equals the session's value.
  expect(changesOf(KIV, 7, { values, changes: { phone: "2" } })).toEqual({ city: "Verona", cp: "00100", phone: "2" });
  // Open saves are kept by person, so that of person 7 adds nothing for person 8.
  expect(changesOf(KIV, 8, { values, changes: {} })).toEqual({});
});
