import { beforeEach, expect, it, vi } from "vitest";
import { markPageAsLeft } from "../../../core/page/page-left-check.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import type { FormValues } from "../form/types.ts";
import { saveEditedProfile } from "./save-edited-profile.ts";

const form = { values: {}, showErrors: vi.fn(), markSaved: vi.fn(), clearPassword: vi.fn(), sendAgain: vi.fn() };
const successResponse: ResponseEnvelope = { result: "OK", msg: "Saved" };

beforeEach(() => vi.clearAllMocks());

const createSubmission = (changes: FormValues) => ({ values: changes, changes });

/** Records the steps of a save in their order. */
function createClinic({
  passwordResponse = successResponse,
  profileResponse = successResponse as ResponseEnvelope | null,
  language = "",
} = {}) {
  const steps: unknown[][] = [];
  const createStepRecorder =
    (name: string) =>
    (...details: unknown[]) =>
      void steps.push([name, ...details]);
  const user = {
    updatePassword: async (data: object) => {
      createStepRecorder("password")(data);
      return passwordResponse;
    },
    save: (data: object) => {
      createStepRecorder("save")(data);
      return profileResponse ? Promise.resolve(profileResponse) : Promise.reject();
    },
  };
  const KIV = fakeKiv({
    localStorage: createTestWindowStore({}, "1"),
    getLoggedUser: () => user,
    getLoggedUserId: () => 1,
    getLoggedUserData: () => ({}),
    getLoginData: () => undefined,
    isValidationEnabled: () => false,
    checkUserLanguage: () => language || undefined,
    getCurrentPage: () => "profile",
    getCurrentRoute: () => "profile/edit",
    changePage: createStepRecorder("page"),
    TM: { blockLoading: vi.fn(), unblockLoading: vi.fn() },
    config: { getInstanceConfig: () => "" },
  });
  KIV.commands.setHandler("KIV:alert", (alert) => createStepRecorder("alert")(alert?.type, alert?.msg));
  KIV.on("profile:edit", () => {
    createStepRecorder("reopen")();
    KIV.trigger("route:action");
  });
  KIV.on("header:show", createStepRecorder("header"));
  return { KIV, steps };
}

it("shows a warning if nothing has changed", async () => {
  const { KIV, steps } = createClinic();
  await saveEditedProfile(KIV, createSubmission({}), form);
  expect(steps).toEqual([["alert", "warning", "KIV Edit Profile No Information Has Changed"]]);
});

it("changes only the password, and clears its field", async () => {
  const { KIV, steps } = createClinic();
  await saveEditedProfile(KIV, createSubmission({ password: "New1" }), form);
  expect(steps).toEqual([
    ["password", { password: "New1" }],
    ["reopen"],
    ["alert", "success", "Password Update Completed"],
  ]);
  expect(form.clearPassword).toHaveBeenCalled();
});

it.each<[string, ResponseEnvelope, string, string]>([
  ["a refused password", { result: "ERROR", msg: "Too old" }, "danger", "Too old"],
  [
    "a password whose result is unknown",
    { result: "ERROR", exception: "NO_ANSWER", msg: "Not reachable" },
    "warning",
    "Kiv Expired Password Update Unknown",
  ],
])("saves nothing else after %s", async (_, passwordResponse, type, msg) => {
  const { KIV, steps } = createClinic({ passwordResponse });
  await saveEditedProfile(KIV, createSubmission({ password: "Old1", city: "Roma" }), form);
  expect(steps).toEqual([
    ["password", { password: "Old1" }],
    ["alert", type, msg],
  ]);
  expect(form.clearPassword).not.toHaveBeenCalled();
});

it("clears an accepted password even if the other data are refused, so that it is not sent again", async () => {
  const { KIV } = createClinic({ profileResponse: { result: "ERROR", msg: "No" } });
  await saveEditedProfile(KIV, createSubmission({ password: "New1", city: "Roma" }), form);
  expect(form.clearPassword).toHaveBeenCalled();
  expect(form.markSaved).not.toHaveBeenCalled();
});

it("after saving, opens the profile again and updates the name in the header", async () => {
  const { KIV, steps } = createClinic();
  await saveEditedProfile(KIV, createSubmission({ lname: "Neri", otherphone: " " }), form);
  expect(steps).toEqual([
    ["save", { lname: "Neri", otherphone: "null" }],
    ["header"],
    ["reopen"],
    ["alert", "success", "Saved"],
  ]);
});

it("only shows an alert if the user has left the page", async () => {
  const { KIV, steps } = createClinic();
  const savingPromise = saveEditedProfile(KIV, createSubmission({ city: "Roma" }), form);
  markPageAsLeft();
  await savingPromise;
  expect(steps).toEqual([
    ["save", { city: "Roma" }],
    ["alert", "success", expect.stringMatching(/: Saved$/)],
  ]);
});

it("switches to the language that the user has chosen", async () => {
  const { KIV, steps } = createClinic({ language: "it" });
  await saveEditedProfile(KIV, createSubmission({ language: "it" }), form);
  const options = { alert: { type: "success", msg: "Saved" }, language: "it" };
  expect(steps.at(-1)).toEqual(["page", "profile", "profile/edit", options]);
});

it("keeps the form if there is no response", async () => {
  const { KIV, steps } = createClinic({ profileResponse: null });
  await saveEditedProfile(KIV, createSubmission({ city: "Roma" }), form);
  expect(steps).toEqual([["save", { city: "Roma" }]]);
  expect(KIV.TM.unblockLoading).toHaveBeenCalled();
  expect(form.markSaved).not.toHaveBeenCalled();
});
