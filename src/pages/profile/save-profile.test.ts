/*
 * Tests how a profile save ends for the user, and which fields the next save has to send.
 * `createClinic` fakes the session, the platform's record and the form, and its `save` runs
 * `saveUserChanges` with a given response. It then reports the alerts, the alerts passed to the
 * next page and the opened page, so one comparison covers all three ways out. The last test relies
 * on the pending change that an unanswered save leaves behind, which is why that shared list is
 * cleared before each test.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { pendingChanges } from "../../core/page/pending-changes.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { fakeKivWithSession } from "../../core/session/session-testing.ts";
import type { FormValues } from "./form/types.ts";
import { familyMemberDataChange, ownDataChange } from "./profile-changes.ts";
import { getFieldsToSend, saveUserChanges } from "./save-profile.ts";

/**
 * A response with this exception counts as saved although its result is "ERROR". It opens the code
 * page only for the signed-in user's own data.
 */
const codeSentException = "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED";
const noResponse = { result: "ERROR", exception: "NO_ANSWER" } as const;

beforeEach(() => {
  // Must be active before a save starts, so that its waits use the fake clock that `save` moves
  // forward.
  vi.useFakeTimers();
  // The list is shared by the whole module. An entry left over for user 7 would add its fields to
  // the result of `getFieldsToSend` in a later test.
  pendingChanges.clear();
});
afterEach(() => void vi.useRealTimers());

/**
 * Signs in a user of a clinic that verifies new contacts. `platformRecord` is undefined if the record cannot be
 * fetched.
 */
function createClinic(platformRecord: object | undefined) {
  const { KIV, getOpenedPage: getOpenPage, signIn } = fakeKivWithSession({ settings: { validation_required: 0 } });
  signIn({ validated: 5, city: "Verona", parents: { 8: "Leo Neri" } });
  KIV.isValidationEnabled = () => true;
  // Answers every request with the same record, whatever was asked. The save's own response comes
  // from `send` instead, so a test can lose the response while the record already contains the
  // data.
  KIV.ajaxRest = (async (_: RequestOptions) =>
    platformRecord ? { result: "OK", return: platformRecord } : noResponse) as unknown as typeof KIV.ajaxRest;
  const alerts: unknown[] = [];
  KIV.commands.setHandler("KIV:alert", (alert) => void alerts.push([alert?.type, alert?.msg]));
  // `markSaved` returns undefined by default, which means no new input, so a successful save may
  // open the next page.
  const form = { values: {}, showErrors: vi.fn(), markSaved: vi.fn(), clearPassword: vi.fn(), sendAgain: vi.fn() };
  const save = async (data: FormValues, response: ResponseEnvelope, userid = 7) => {
    const openNextPage = vi.fn();
    const kind = userid === 7 ? ownDataChange : familyMemberDataChange;
    const savingPromise = saveUserChanges(KIV, kind, {
      userid,
      subjectName: "Ana",
      data,
      form,
      send: async () => response,
      openNextPage,
    });
    // The save is started without `await`, because it could not finish while the fake clock stands
    // still. Waiting for the promise first would block the test before the clock moves.
    await vi.advanceTimersByTimeAsync(3000);
    await savingPromise;
    return {
      alerts,
      nextPageAlerts: openNextPage.mock.calls.map(([alert]) => [alert.type, alert.msg]),
      openPage: getOpenPage() ?? "",
    };
  };
  return { KIV, form, save };
}

const createRefusal = (fields: Partial<ResponseEnvelope>): ResponseEnvelope => ({
  result: "ERROR",
  msg: "Text",
  ...fields,
});

// The columns are the name, the sent data, the response, the platform's record, the expected
// differences and the user id. The phone cases turn on `validated`: with "1" saved and `validated`
// empty the code page opens, but with 6 the next page does.
it.each<[string, FormValues, ResponseEnvelope, object, object, number?]>([
  [
    "and opens the next page if the data are accepted",
    { city: "Roma" },
    { result: "OK", msg: "Saved" },
    {},
    { nextPageAlerts: [["success", "Saved"]] },
  ],
  [
    "and opens the next page if the response is lost, but the platform's record contains the data",
    { city: "Roma" },
    noResponse,
    { city: "Roma" },
    { nextPageAlerts: [["success", "Kiv Changes Saved"]] },
  ],
  [
    "and asks for the code that confirms a new phone number",
    { phone: "1" },
    createRefusal({ exception: codeSentException }),
    {},
    { openPage: "login vcode" },
  ],
  [
    "and asks for the code even if the response about a new phone number is lost",
    { phone: "1" },
    noResponse,
    { phone: "1", validated: "" },
    { openPage: "login vcode" },
  ],
  [
    "and asks for the code if an unconfirmed phone number is saved again",
    { phone: "1" },
    { result: "OK" },
    { phone: "1", validated: "" },
    { openPage: "login vcode" },
  ],
  [
    "and opens the next page if the new phone number is already confirmed",
    { phone: "1" },
    { result: "OK", msg: "Saved" },
    { validated: 6 },
    { nextPageAlerts: [["success", "Saved"]] },
  ],
  [
    "and asks for no code if the phone number is a family member's",
    { phone: "1" },
    createRefusal({ exception: codeSentException }),
    {},
    { nextPageAlerts: [["info", "Text"]] },
    8,
  ],
])("marks the form as saved %s", async (_, data, response, platformRecord, expected, userid) => {
  const { form, save } = createClinic(platformRecord);
  // The defaults stand for "nothing happened", and `expected` overrides some of them. A case that
  // names only `openPage` therefore also proves that no alert appeared and no next page opened. A
  // missing user id becomes 7 through the default parameter.
  expect(await save(data, response, userid)).toEqual({ alerts: [], nextPageAlerts: [], openPage: "", ...expected });
  expect(form.markSaved).toHaveBeenCalledOnce();
});

it.each<[string, ResponseEnvelope, string, object[]]>([
  [
    "a duplicate",
    createRefusal({ exception: "VELQUIN_USER_DUPLICATE", return: [{ user_id: 1 }] }),
    "User Update Unique Matching",
    [],
  ],
  ["a refused field", createRefusal({ return: { city: "Wrong" } }), "Text", [{ city: "Wrong" }]],
])("shows why data were refused, and marks the fields: %s", async (_, response, text, errors) => {
  const { form, save } = createClinic({ city: "Verona" });
  expect(await save({ city: "Roma" }, response)).toMatchObject({ alerts: [["danger", text]], nextPageAlerts: [] });
  // `flat` lists the arguments of all calls, so an empty list means that `showErrors` was not
  // called at all, as for the duplicate.
  expect(form.showErrors.mock.calls.flat()).toEqual(errors);
  expect(form.markSaved).not.toHaveBeenCalled();
});

it("keeps the form open if the user has typed more meanwhile", async () => {
  const { form, save } = createClinic({ city: "Roma" });
  // Simulates input typed during the save. `saveUserChanges` keeps this return value and then
  // shows the alert on the page instead of calling `openNextPage`.
  form.markSaved.mockReturnValue(true);
  expect(await save({ city: "Roma" }, noResponse)).toMatchObject({
    alerts: [["success", "Kiv Changes Saved"]],
    nextPageAlerts: [],
  });
});

it("sends all fields again whose previous save got no response, even if they have their old values", async () => {
  // Without a record the lookup fails too, so the result of the save stays open and its fields
  // remain pending.
  const { KIV, save } = createClinic(undefined);
  await save({ city: "Roma", cp: "00100" }, noResponse);
  const values = { city: "Verona", cp: "00100", lname: "Ruiz", phone: "2" };
  // `city` and `cp` are pending and go out with their current values, so "Verona" is sent although
  // it is the old city. `phone` comes from the changes, and `lname` is left out because it is
  // neither pending nor changed.
  expect(getFieldsToSend(KIV, 7, { values, changes: { phone: "2" } })).toEqual({
    city: "Verona",
    cp: "00100",
    phone: "2",
  });
  // Pending changes are found by person, so those of user 7 add nothing for user 8.
  expect(getFieldsToSend(KIV, 8, { values, changes: {} })).toEqual({});
});
