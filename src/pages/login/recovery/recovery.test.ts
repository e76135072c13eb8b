import { expect, test, vi } from "vitest";
import { noteLeftPage } from "../../../core/page/left-page.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { windowStore } from "../../../core/testing.ts";
import { shellKiv } from "../../../shell/testing.ts";
import { createForgotStore, verifyForgotCode } from "./store.ts";

test.each<[string, Record<string, unknown>, string[][], string[], boolean?]>([
  ["leads to a new password", {}, [["profile", "profile/expired"]], []],
  [
    "leads to a new password before the profile",
    { anchorPage: "profile", anchorPageRoute: "profile/details" },
    [["profile", "profile/expired"]],
    [],
  ],
  [
    "saves the relative who waited for it, before the new password",
    { familyToAdd: { fname: "Zoe", keptAt: Date.now() / 1000 } },
    [],
    ["Zoe"],
  ],
  ["signs nobody in who has gone on", {}, [], [], true],
])("a sign-in with a recovery code %s", async (_case, kept, changes, saved, isLeft = false) => {
  const setSession = vi.fn();
  const changePage = vi.fn();
  const saveFamilyAfterLogin = vi.fn();
  const localStorage = windowStore(kept);
  const answer = { result: "OK", sessionid: "s1", return: { email: "ana@clinic.example" } };
  const { KIV } = shellKiv({
    members: {
      localStorage,
      changePage,
      setSession,
      getSessionid: () => undefined,
      getLoggedUserId: () => undefined,
      isLoggedIn: () => false,
      isKioskKiv: () => false,
      resetSessionCookies: vi.fn(),
      LM: { saveFamilyAfterLogin },
      ajaxRest: async () => answer,
    },
  });
  KIV.commands.setHandlers({ "KIV:clearAlert": () => {}, "KIV:alert": () => {} });
  const verifying = createForgotStore(KIV).dispatch(verifyForgotCode(KIV, "123456"));
  if (isLeft) noteLeftPage();
  await verifying;
  expect(setSession).toHaveBeenCalledTimes(isLeft ? 0 : 1);
  expect(changePage.mock.calls).toEqual(changes);
  expect(saveFamilyAfterLogin.mock.calls.map(([relative]) => relative.fname)).toEqual(saved);
  expect(localStorage.get("anchorPageRoute")).toBe(saved.length ? "profile/expired" : kept.anchorPageRoute);
});

test("a code that was taken, and whose answer was lost, is replaced by another one", async () => {
  const answers = [
    { result: "ERROR", exception: NO_ANSWER },
    { result: "ERROR", exception: "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS" },
    { result: "OK", is_new_otp_flow: 1 },
    { result: "ERROR", exception: "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS" },
  ];
  const { KIV } = shellKiv({
    members: {
      localStorage: windowStore(),
      getLoggedUserId: () => undefined,
      isLoggedIn: () => false,
      isKioskKiv: () => false,
      ajaxRest: async () => answers.shift(),
    },
  });
  KIV.commands.setHandlers({ "KIV:clearAlert": () => {}, "KIV:alert": () => {} });
  const store = createForgotStore(KIV);
  const type = () => store.dispatch(verifyForgotCode(KIV, "123456"));
  await type();
  await type();
  expect([answers.length, store.getState().view]).toEqual([1, "FORGOT_VCODE_VIEW"]);
  await type();
  expect(store.getState().view).toBe("FORGOT_MAX_ATTEMPTS_VIEW");
});
