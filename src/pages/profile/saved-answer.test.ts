/*
 * Tests the two steps that follow a save of personal data. `settledAnswer` looks up the stored
 * record when an answer is lost or says too little, and `readSavedAnswer` turns an answer into an
 * alert, a page change or marked fields. The tests run the steps separately, with a fake platform
 * for the first and recording mocks for the second.
 */
import { expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../core/envelope.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { fakeKiv } from "../../core/testing.ts";
import { readSavedAnswer, settledAnswer } from "./saved-answer.ts";

const code = "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED";
const closed = "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED";
const info = { type: "info", msg: "Text" };

const lost = { result: "ERROR", exception: NO_ANSWER } as const;

// The columns are the name, the answer, the sent data, the stored record and the expected part of
// the result. With "+391" stored, an empty `validated` turns a lost answer or a plain "OK" into
// the code exception, while 5 leaves the "OK" as it is.
it.each<[string, ResponseEnvelope, object, object | undefined, Partial<ResponseEnvelope>]>([
  ["arrived", lost, { city: "Roma" }, { city: "Roma" }, { result: "OK" }],
  ["not arrived", lost, { city: "Roma" }, { city: "Pisa" }, { ...lost, msg: "Kiv Profile Change Unknown" }],
  ["not to be looked up", lost, { city: "Roma" }, undefined, { ...lost, msg: "Kiv Profile Change Unknown" }],
  ["arrived with a new number", lost, { phone: "+391" }, { phone: "+391", validated: "" }, { exception: code }],
  ["saved once more", { result: "OK" }, { phone: "+391" }, { phone: "+391", validated: "" }, { exception: code }],
  ["accepted", { result: "OK" }, { phone: "+391" }, { phone: "+391", validated: 5 }, { result: "OK" }],
])(
  "a change whose answer was lost, or says too little, is looked up: %s",
  async (_, answer, data, stored, expected) => {
    const KIV = fakeKiv({
      isValidationEnabled: () => true,
      // A string, although the tests pass the number 1. `settledAnswer` compares both as strings,
      // so the data still count as the user's own.
      getLoggedUserId: () => "1",
      updateLoggedUserData: vi.fn(),
      ajaxRest: async () => ({ result: "OK", return: stored }),
    });
    expect(await settledAnswer(KIV, 1, answer, { ...data })).toMatchObject(expected);
  },
);

it("whoever has left the form is not told that the changes still stand there", async () => {
  const KIV = fakeKiv({ getLoggedUserId: () => "1", isValidationEnabled: () => false, ajaxRest: async () => lost });
  // Only `isHere` matters here. The table above passes no outcome, which counts as being at the
  // form and gives the "Unknown" text instead.
  const outcome = { isHere: () => false, isOurs: () => true, tell: () => {} };
  expect(await settledAnswer(KIV, 1, lost, { city: "Roma" }, outcome)).toMatchObject({
    msg: "Kiv Profile Change Unseen",
  });
});

// In `expected`, `stored` and `alert` describe the return value, `led` the page changes, `told`
// the text of a danger alert and `errors` the marked fields.
it.each<[string, Partial<ResponseEnvelope>, boolean, object]>([
  ["accepted", { result: "OK" }, true, { stored: true, alert: { type: "success", msg: "Text" } }],
  ["a code for the user", { exception: code }, true, { stored: false, led: [["login", "vcode", { alert: info }]] }],
  ["a code for somebody else", { exception: code }, false, { stored: true, alert: info }],
  ["the health record closed", { exception: closed }, true, { stored: true, alert: info }],
  ["a duplicate", { exception: "VELQUIN_USER_DUPLICATE", return: [{ user_id: 1 }] }, true, { told: "Taken" }],
  ["a refused field", { return: { cp: "Wrong" } }, true, { told: "Text", errors: { cp: "Wrong" } }],
])("%s", (_, answer, isOwn, expected) => {
  const [changePage, alert] = [vi.fn(), vi.fn()];
  const KIV = fakeKiv({
    changePage,
    permanentLocalStorage: { set: () => {} },
    config: { getInstanceConfig: () => "" },
  });
  KIV.commands.setHandler("KIV:alert", alert);
  const form = { showErrors: vi.fn(), markSaved: vi.fn(), clearPassword: vi.fn(), sendAgain: vi.fn() };
  // A row overrides only what it needs, so all but the accepted one keep the result "ERROR".
  const given: ResponseEnvelope = { result: "ERROR", msg: "Text", ...answer };
  const saved = readSavedAnswer(KIV, given, { isOwn, duplicateText: "Taken", form });
  const { stored, led = [], alert: shown, told, errors } = expected as Record<string, never>;
  // A code for the user also gives `isStored: false`, although the data are stored, because the
  // screen has already moved to the code page and the caller has nothing left to do.
  expect(saved).toEqual(stored ? { isStored: true, alert: shown } : { isStored: false });
  expect(changePage.mock.calls).toEqual(led);
  // Only the refusals have `told`. The other rows must mark the form as saved, including the one
  // that leads to the code page.
  expect(form.markSaved).toHaveBeenCalledTimes(told ? 0 : 1);
  expect(alert.mock.calls).toEqual(told ? [[{ type: "danger", msg: told }]] : []);
  // The duplicate has no `errors`, so this also proves that its list of users is not shown as
  // field errors.
  expect(form.showErrors.mock.calls).toEqual(errors ? [[errors]] : []);
});
