/*
 * Checks what happens after a recovery code is submitted, by dispatching the real
 * `verifyForgotCode` thunk on a real recovery store while `ajaxRest` returns prepared envelopes.
 * The first test varies the stored values and whether the user is still on the page, then looks at
 * the session, the page change and the return route. The second plays a lost response followed by
 * rejections, so the order of its answers matters.
 */
import { expect, test, vi } from "vitest";
import { markPageAsLeft } from "../../../core/page/page-left-check.ts";
import { NO_RESPONSE_EXCEPTION } from "../../../core/requests/requests.ts";
import { createTestWindowStore } from "../../../core/testing.ts";
import { fakeKivWithPageHelpers } from "../../../shell/testing.ts";
import { createForgotStore, verifyForgotCode } from "./store.ts";

// Each row holds the title, the values in storage, the expected `changePage` calls, the first
// names passed to `saveFamilyAfterLogin`, and whether the user leaves during the request.
test.each<[string, Record<string, unknown>, string[][], string[], boolean?]>([
  ["opens the page that sets a new password", {}, [["profile", "profile/expired"]], []],
  [
    "opens the new password page even if the user came from the profile",
    { anchorPage: "profile", anchorPageRoute: "profile/details" },
    [["profile", "profile/expired"]],
    [],
  ],
  [
    "first adds the family member that was saved before the sign-in",
    { familyToAdd: { fname: "Zoe", savedAt: Date.now() / 1000 } },
    [],
    ["Zoe"],
  ],
  ["does not sign in a user who has left the page", {}, [], [], true],
])(
  "signing in with a recovery code %s",
  async (_case, savedValues, expectedPages, expectedFamilyMembers, hasLeftPage = false) => {
    const setSession = vi.fn();
    const changePage = vi.fn();
    // This mock never calls its callback. The family case therefore expects no page change, and
    // the temporary return route stays in storage.
    const saveFamilyAfterLogin = vi.fn();
    const localStorage = createTestWindowStore(savedValues);
    const response = { result: "OK", sessionid: "s1", return: { email: "ana@clinic.example" } };
    const { KIV } = fakeKivWithPageHelpers({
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
        ajaxRest: async () => response,
      },
    });
    KIV.commands.setHandlers({ "KIV:clearAlert": () => {}, "KIV:alert": () => {} });
    // The promise is not awaited yet. The thunk runs synchronously up to its request, so its
    // request context exists before the page is marked as left.
    const verification = createForgotStore(KIV).dispatch(verifyForgotCode(KIV, "123456"));
    if (hasLeftPage) markPageAsLeft();
    await verification;
    expect(setSession).toHaveBeenCalledTimes(hasLeftPage ? 0 : 1);
    expect(changePage.mock.calls).toEqual(expectedPages);
    expect(saveFamilyAfterLogin.mock.calls.map(([familyMember]) => familyMember.fname)).toEqual(expectedFamilyMembers);
    // With a family member, the route is the next page, saved before the callback could restore
    // the old one. Otherwise it must be unchanged.
    expect(localStorage.get("anchorPageRoute")).toBe(
      expectedFamilyMembers.length ? "profile/expired" : savedValues.anchorPageRoute,
    );
  },
);

test("sends a new code if the previous one was accepted but its response was lost", async () => {
  // The first submit takes the first answer. The second takes two, because the rejection makes the
  // thunk request a new code. That leaves one for the third.
  const responses = [
    { result: "ERROR", exception: NO_RESPONSE_EXCEPTION },
    { result: "ERROR", exception: "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS" },
    { result: "OK", is_new_otp_flow: 1 },
    { result: "ERROR", exception: "VELQUIN_FORGOT_PASSWORD_MAX_ATTEMPTS" },
  ];
  const { KIV } = fakeKivWithPageHelpers({
    members: {
      localStorage: createTestWindowStore(),
      getLoggedUserId: () => undefined,
      isLoggedIn: () => false,
      isKioskKiv: () => false,
      ajaxRest: async () => responses.shift(),
    },
  });
  KIV.commands.setHandlers({ "KIV:clearAlert": () => {}, "KIV:alert": () => {} });
  const store = createForgotStore(KIV);
  const submitCode = () => store.dispatch(verifyForgotCode(KIV, "123456"));
  await submitCode();
  await submitCode();
  expect([responses.length, store.getState().view]).toEqual([1, "FORGOT_VCODE_VIEW"]);
  await submitCode();
  // The new code has cleared the memory of the lost response, so the same exception now counts as
  // real.
  expect(store.getState().view).toBe("FORGOT_MAX_ATTEMPTS_VIEW");
});
