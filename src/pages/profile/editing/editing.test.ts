import { beforeEach, expect, it, vi } from "vitest";
import type { ResponseEnvelope } from "../../../core/envelope.ts";
import { noteLeftPage } from "../../../core/page/left-page.ts";
import { fakeKiv, windowStore } from "../../../core/testing.ts";
import type { FormValues } from "../form/types.ts";
import { saveEditedProfile } from "./save.ts";

const form = { showErrors: vi.fn(), markSaved: vi.fn(), clearPassword: vi.fn(), sendAgain: vi.fn() };
const accepted: ResponseEnvelope = { result: "OK", msg: "Saved" };

beforeEach(() => vi.clearAllMocks());

const changed = (changes: FormValues) => ({ values: changes, changes });

/** The steps that a save has taken, in their order. */
function clinic({ password = accepted, profile = accepted as ResponseEnvelope | null, language = "" } = {}) {
  const steps: unknown[][] = [];
  const step =
    (name: string) =>
    (...details: unknown[]) =>
      void steps.push([name, ...details]);
  const user = {
    updatePassword: async (data: object) => {
      step("password")(data);
      return password;
    },
    save: (data: object) => {
      step("save")(data);
      return profile ? Promise.resolve(profile) : Promise.reject();
    },
  };
  const KIV = fakeKiv({
    localStorage: windowStore({}, "1"),
    getLoggedUser: () => user,
    getLoggedUserId: () => 1,
    getLoggedUserData: () => ({}),
    getLoginData: () => undefined,
    isValidationEnabled: () => false,
    checkUserLanguage: () => language || undefined,
    getCurrentPage: () => "profile",
    getCurrentRoute: () => "profile/edit",
    changePage: step("page"),
    TM: { blockLoading: vi.fn(), unblockLoading: vi.fn() },
    config: { getInstanceConfig: () => "" },
  });
  KIV.commands.setHandler("KIV:alert", (alert) => step("alert")(alert?.type, alert?.msg));
  KIV.on("profile:edit", () => {
    step("reopen")();
    KIV.trigger("route:action");
  });
  KIV.on("header:show", step("header"));
  return { KIV, steps };
}

it("says so when nothing has changed", async () => {
  const { KIV, steps } = clinic();
  await saveEditedProfile(KIV, changed({}), form);
  expect(steps).toEqual([["alert", "warning", "KIV Edit Profile No Information Has Changed"]]);
});

it("changes only the password, and empties its field", async () => {
  const { KIV, steps } = clinic();
  await saveEditedProfile(KIV, changed({ password: "New1" }), form);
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
    "one that may have been stored",
    { result: "ERROR", exception: "NO_ANSWER", msg: "Not reachable" },
    "warning",
    "Kiv Expired Password Update Unknown",
  ],
])("saves nothing else after %s", async (_, password, type, msg) => {
  const { KIV, steps } = clinic({ password });
  await saveEditedProfile(KIV, changed({ password: "Old1", city: "Roma" }), form);
  expect(steps).toEqual([
    ["password", { password: "Old1" }],
    ["alert", type, msg],
  ]);
  expect(form.clearPassword).not.toHaveBeenCalled();
});

it("does not send an accepted password again when the rest is refused", async () => {
  const { KIV } = clinic({ profile: { result: "ERROR", msg: "No" } });
  await saveEditedProfile(KIV, changed({ password: "New1", city: "Roma" }), form);
  expect(form.clearPassword).toHaveBeenCalled();
  expect(form.markSaved).not.toHaveBeenCalled();
});

it("opens the page afresh, with the new name above it", async () => {
  const { KIV, steps } = clinic();
  await saveEditedProfile(KIV, changed({ lname: "Neri", otherphone: " " }), form);
  expect(steps).toEqual([
    ["save", { lname: "Neri", otherphone: "null" }],
    ["header"],
    ["reopen"],
    ["alert", "success", "Saved"],
  ]);
});

it("leaves whoever has gone elsewhere meanwhile where they are", async () => {
  const { KIV, steps } = clinic();
  const saving = saveEditedProfile(KIV, changed({ city: "Roma" }), form);
  noteLeftPage();
  await saving;
  expect(steps).toEqual([
    ["save", { city: "Roma" }],
    ["alert", "success", expect.stringMatching(/: Saved$/)],
  ]);
});

it("goes on in the language that the person has chosen", async () => {
  const { KIV, steps } = clinic({ language: "it" });
  await saveEditedProfile(KIV, changed({ language: "it" }), form);
  const options = { alert: { type: "success", msg: "Saved" }, language: "it" };
  expect(steps.at(-1)).toEqual(["page", "profile", "profile/edit", options]);
});

it("leaves the form as it is when there is no answer", async () => {
  const { KIV, steps } = clinic({ profile: null });
  await saveEditedProfile(KIV, changed({ city: "Roma" }), form);
  expect(steps).toEqual([["save", { city: "Roma" }]]);
  expect(KIV.TM.unblockLoading).toHaveBeenCalled();
  expect(form.markSaved).not.toHaveBeenCalled();
});
