import { beforeEach, describe, expect, test, vi } from "vitest";
import type { UserFields } from "../../records/user.ts";
import { View } from "../../screen/index.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import { keepDraft, NEW_RELATIVE, readDraft } from "../memory/drafts.ts";
import { openChanges } from "../page/open-changes.ts";
import { NO_ANSWER } from "../requests/requests.ts";
import { sessionKiv } from "./session-testing.ts";
// Comes late in the app; on a busy machine a test would wait too long for it.
import "../../pages/profile/relatives/add-waiting.ts";

const data = { user: "ana", password: "secret" };
const accepted = (user: Partial<UserFields> = {}) => ({
  login: { result: "OK" as const, sessionid: "s1", return: { userid: 7, is_admin: 0, ...user } },
});

beforeEach(() => {
  window.KIV_globals = {};
  openChanges.clear();
  vi.spyOn(window, "alert").mockImplementation(() => {});
});

describe("after signing in, the way leads", () => {
  const code = { externalUserOTPValidation: { enabled: 1 } };

  test.each<[string, Record<string, unknown>, Partial<UserFields>, string, boolean]>([
    ["to the first active page", {}, {}, "search", false],
    ["to a new password", {}, { pwd_expired: 1 }, "profile profile/expired", false],
    ["to the one-time code before a new password", code, { pwd_expired: 1 }, "login otp", true],
    ["to the validation of a contact", { validation_required: 0 }, {}, "login vcode", false],
    ["to a contact before the code that goes there", { ...code, validation_required: 0 }, {}, "login vcode", true],
    ["to the one-time code", code, { validated: 5 }, "login otp", true],
    ["to the patients, for an operator", code, { is_admin: 4 }, "patients query/&", false],
  ])("%s", async (_case, settings, user, expected, owesCode) => {
    const { KIV, place } = sessionKiv({ settings, answers: accepted(user) });
    await KIV.LM.doLogin(data);
    expect(place()).toBe(expected);
    expect(KIV.isLoginCodePending()).toBe(owesCode);
    KIV.resetSession();
    expect(KIV.isLoginCodePending()).toBe(false);
  });

  test("to the appointments from the advanced options, without an old route", async () => {
    const { KIV, place } = sessionKiv({ answers: accepted() });
    KIV.setLastPage("profile", "profile/advanced_options");
    KIV.localStorage.set("anchorPageRoute", "print/5");
    await KIV.LM.doLogin(data);
    expect(place()).toBe("reservations");
  });

  test.each([0, 4])("to the page that was chosen meanwhile (is_admin %i)", async (is_admin) => {
    const { KIV, place } = sessionKiv({ answers: accepted({ is_admin }) });
    const signingIn = KIV.LM.doLogin(data);
    Object.assign(KIV, { isPageOpening: true, openedPage: { page: "agenda", route: "agenda/day" } });
    await signingIn;
    expect(place()).toBe("agenda agenda/day");
  });
});

describe("a relative who waits for the holder of a contact", () => {
  const relative = { fname: "Leo", lname: "Ruiz", privacy: 1, phone: "+39 333 444 5556" } as const;
  const children = (answer: ResponseEnvelope) => ({ "users/7/children": answer });
  const added = children({ result: "OK", return: { memberid: 12 } });

  async function signIn(user: Partial<UserFields>, answers: object, settings = {}) {
    const session = sessionKiv({ settings, answers: { ...accepted(user), ...answers } });
    await session.KIV.LM.doLogin(data, null, relative);
    await vi.waitFor(() => expect(session.changePage).toHaveBeenCalled());
    return { ...session, alert: session.changePage.mock.lastCall?.[2]?.alert };
  }

  test("joins that family", async () => {
    const { KIV, place, alert } = await signIn({ phone: "3334445556" }, added);
    expect(KIV.getLoggedUserDataField("parents")).toEqual({ 12: "Leo Ruiz" });
    // The number is the holder's, who may change it.
    expect(KIV.getLoggedUserDataField("parents_info")?.[12]).not.toHaveProperty("phone");
    expect([place(), alert?.type]).toEqual(["profile", "success"]);
  });

  const born = { ...relative, birthday: "03/05/2001" };
  const family = { parents: { 5: "Leo Ruiz" } };
  test.each<[string, Partial<UserFields>, string | undefined, boolean, string]>([
    ["the holder", { fname: "LEO", lname: "Ruiz" }, undefined, false, "search"],
    [
      "the holder with a mistyped birthday",
      { fname: "Leo", lname: "Ruiz", birthday: "05/03/2001" },
      "same",
      false,
      "search",
    ],
    ["the holder's namesake", { fname: "Leo", lname: "Ruiz", birthday: "01/02/1960" }, "other", true, "profile"],
    ["in the family already", family, "same", false, "profile"],
    ["a namesake in the family", family, "other", true, "profile"],
    ["perhaps in the family", family, undefined, false, "profile profile/family/new"],
  ])("who is %s is added only as somebody else", async (_, user, press, isAdded, page) => {
    const answers = { ...accepted({ phone: "3334445556", ...user }), ...(added as object) };
    const { KIV, changePage, place } = sessionKiv({ answers });
    let question: View | undefined;
    KIV.commands.setHandlers({
      "KIV:dialog:show": (view) => {
        question = view as View;
        if (press) question.trigger("answer", press);
        else question.destroy();
      },
      "KIV:dialog:destroy": () => {},
    });
    await KIV.LM.doLogin(data, null, born);
    await vi.waitFor(() => expect(changePage).toHaveBeenCalled());
    expect([Object.keys(KIV.getLoggedUserDataField("parents") ?? {}).includes("12"), place()]).toEqual([isAdded, page]);
    expect(question !== undefined).toBe(!(user.fname === "LEO"));
  });

  test.each([
    ["another patient's", { phone: "3339998887", email: "ana@clinic.example" }],
    ["a patient's without contacts", {}],
    ["an operator's", { phone: "3334445556", is_admin: 4 }],
  ])("does not join %s", async (_whose, user) => {
    const { KIV } = await signIn(user, added);
    expect(KIV.getLoggedUserDataField("parents")).toEqual({});
    expect(JSON.stringify({ ...sessionStorage })).not.toContain("Leo");
  });

  test.each<[string, ResponseEnvelope, object, string, string | undefined]>([
    [
      "without an answer, which looks for them first",
      { result: "ERROR", exception: NO_ANSWER, msg: "Not reachable" },
      {},
      "profile profile/family/new",
      "Kiv Change Unknown",
    ],
    ["once refused", { result: "ERROR", msg: "Known already" }, {}, "profile profile/family/new", "Known already"],
    [
      "until the sign-in code is given",
      added["users/7/children"],
      { externalUserOTPValidation: { enabled: 1 } },
      "login otp",
      undefined,
    ],
  ])("waits in the form %s", async (_until, answer, settings, page, msg) => {
    const { KIV, place, alert } = await signIn({ phone: "3334445556" }, children(answer), settings);
    expect([place(), alert?.msg]).toEqual([page, msg]);
    expect(readDraft(KIV, NEW_RELATIVE)).toMatchObject({ fname: "Leo" });
    expect(KIV.getLoggedUserDataField("parents")).toEqual({});
  });
});

test("the rights that come beside the user belong to the user", async () => {
  const answer = {
    ...accepted({ is_admin: 4 }).login,
    is_allowed_to_create_patient: 1,
    session: { idle_expiration: 5 },
  };
  const { KIV } = sessionKiv({ answers: { login: answer } });
  await KIV.LM.doLogin(data);
  expect(KIV.getLoggedUserData()).toMatchObject({ is_allowed_to_create_patient: 1, session: { idle_expiration: 5 } });
});

test("a chosen slot is dropped for a person whom the clinic does not trust yet", async () => {
  const settings = { trustabilityMinThreshold: "10" };
  for (const [trustability, isKept] of [
    ["9", false],
    ["10", true],
  ] as const) {
    const { KIV } = sessionKiv({ settings, answers: accepted({ trustability }) });
    KIV.localStorage.set("last_availabilities_searched", []);
    await KIV.LM.doLogin(data);
    expect(KIV.localStorage.has("last_availabilities_searched")).toBe(isKept);
  }
});

describe("a refused sign-in", () => {
  const refused = { login: { result: "ERROR" as const, msg: "Wrong password" } };

  test("is told on the form", async () => {
    const { KIV, changePage } = sessionKiv({ answers: refused });
    const form = new View();
    const told = vi.fn();
    form.on("form:data:invalid", told);
    KIV.LM.doLogin(data, form);
    await vi.waitFor(() => expect(told.mock.lastCall).toMatchObject([{ msg: "Wrong password" }]));
    expect(changePage).not.toHaveBeenCalled();
  });

  const broken = { login: { result: "EXCEPTION" as const, exception: "PROVIDER_EXCEPTION", msg: "Timeout" } };
  test.each([
    ["Wrong password", refused],
    ["Kiv not allowed", broken],
  ])("is told by an alert on the sign-in page where there is no form: %s", async (msg, answers) => {
    const { KIV, changePage } = sessionKiv({ answers });
    KIV.LM.doLogin(data, null, null, true);
    await vi.waitFor(() => expect(changePage.mock.lastCall?.[2]).toEqual({ alert: { type: "danger", msg } }));
  });

  test("answers false to the app's own attempt, also without an answer", async () => {
    for (const answers of [refused, {}]) {
      expect(await sessionKiv({ answers }).KIV.LM.doLogin(data, null, null, true, true)).toBe(false);
    }
  });
});

test("the phone app signs in by itself, and still asks for a code that was owed", async () => {
  const settings = { externalUserOTPValidation: { enabled: 1 } };
  const { KIV, sent } = sessionKiv({ settings, answers: accepted(), isPhoneApp: true });
  await KIV.LM.doLogin(data);
  const kept = await KIV.getLoginDataWithPassword();
  expect(JSON.stringify(localStorage)).not.toContain("secret");
  expect(await KIV.LM.checkPasswordStored("secret")).toBe(true);
  expect(await KIV.LM.checkPasswordStored("other")).toBe(false);
  const { get } = KIV.bridge.credentials;
  KIV.bridge.credentials.get = () => Promise.reject(new Error("The device's keys have changed"));
  await expect(KIV.LM.checkPasswordStored("secret")).rejects.toThrow();
  KIV.bridge.credentials.get = get;

  KIV.resetSession();
  await expect(KIV.LM.checkPasswordStored("secret")).rejects.toThrow();
  expect(await KIV.LM.doLogin(kept ?? {}, null, null, true, true)).toBe(true);
  expect(sent[1]).toMatchObject({ user: "ana", password: "secret" });
  expect(sent[1]).not.toHaveProperty("loginCodePending");
  expect(KIV.isLoginCodePending()).toBe(true);

  KIV.acceptLoginCode();
  expect((await KIV.getLoginDataWithPassword())?.loginCodePending).toBeUndefined();
});

test("a link that signs in somebody else leaves them nothing of the person before", async () => {
  const { KIV, signIn, place } = sessionKiv({ answers: accepted(), isPhoneApp: true });
  const { startSubApp, mainRegion } = KIV;
  signIn({ userid: 99 }, "s0");
  KIV.localStorage.set({ anchorPage: "availabilities", searchObjects: [{ activityTitle: "Fertility advice" }] });
  expect(await KIV.LM.doLogin({ sessionid: "s1" }, null, null, true, true)).toBe(true);
  expect([KIV.getLoggedUserId(), KIV.localStorage.has("searchObjects"), place()]).toEqual([7, false, undefined]);
  expect([startSubApp, mainRegion.reset].map((end) => vi.mocked(end).mock.calls)).toEqual([[[]], [[]]]);

  await KIV.LM.doLogin({ sessionid: "s1" }, null, null, true, true);
  expect(mainRegion.reset).toHaveBeenCalledOnce();
});

test("while nobody knows whom a link has signed in, the page of the person before is gone", async () => {
  const answers: Parameters<typeof sessionKiv>[0] = { answers: {} };
  const { KIV, signIn } = sessionKiv(answers);
  const asked: (() => void)[] = [];
  KIV.commands.setHandlers({ "KIV:alert": (alert) => void (alert?.tryAgain && asked.push(alert.tryAgain)) });
  signIn({ userid: 99 }, "s0");
  const coming = KIV.LM.doLogin({ sessionid: "s1" }, null, null, true);
  await vi.waitFor(() => expect(asked).toHaveLength(1));
  expect(KIV.mainRegion.reset).toHaveBeenCalled();
  Object.assign(answers.answers ?? {}, accepted());
  asked[0]?.();
  expect([await coming, KIV.getLoggedUserId()]).toEqual([true, 7]);
});

test("the late answer to a sign-out does not sign out who has signed in since", async () => {
  const { KIV, signIn } = sessionKiv({ answers: { logout: { result: "OK" } } });
  signIn({ userid: 99 }, "s0");
  const leaving = KIV.LM.doLogout();
  signIn({ userid: 7 }, "s1");
  await leaving;
  expect(KIV.getLoggedUserId()).toBe(7);
});

test("signing out leaves for the sign-in page, and a refusal keeps the session", async () => {
  const done = sessionKiv({ answers: { logout: { result: "OK" } } });
  done.signIn();
  done.KIV.setLastPage("search", "search");
  done.KIV.localStorage.set({ anchorPage: "availabilities", anchorPageRoute: "query/activityid=5/summary/9" });
  done.KIV.localStorage.set("last_availabilities_searched", []);
  keepDraft(done.KIV, "contact", { message: "My allergy" });
  expect(await done.KIV.LM.doLogout(false, { type: "info" })).toBe(true);
  expect(done.changePage.mock.lastCall).toEqual(["login", null, { alert: { type: "info" }, force: true }]);
  expect([done.KIV.isLoggedIn(), done.KIV.getLastPage()]).toEqual([false, ""]);
  // Nor does the next person learn what this one was about to book.
  for (const key of ["anchorPage", "anchorPageRoute", "last_availabilities_searched"] as const) {
    expect(done.KIV.localStorage.has(key)).toBe(false);
  }
  expect(JSON.stringify({ ...sessionStorage })).not.toContain("allergy");

  // The session had ended by itself.
  const late = sessionKiv({ answers: { logout: { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" } } });
  late.signIn();
  late.KIV.localStorage.set("anchorPage", "availabilities");
  expect(await late.KIV.LM.doLogout(false, { type: "info" })).toBe(true);
  expect(late.changePage.mock.lastCall?.[2]).toMatchObject({ alert: { type: "info" } });
  expect([late.KIV.isLoggedIn(), late.KIV.localStorage.has("anchorPage")]).toEqual([false, false]);

  // Whoever leaves a device without connection leaves nothing there either, also not for its next start.
  const lost = sessionKiv({ answers: { logout: { result: "ERROR", exception: NO_ANSWER, msg: "No connection" } } });
  lost.signIn();
  // biome-ignore lint/suspicious/noDocumentCookie: the platform sets it like this
  document.cookie = "sessionid=s1; path=/";
  expect(await lost.KIV.LM.doLogout()).toBe(true);
  expect([lost.KIV.isLoggedIn(), lost.place(), document.cookie]).toEqual([false, "login", ""]);

  const refused = sessionKiv({ answers: { logout: { result: "ERROR", msg: "Not now, it&#39;s late" } } });
  refused.signIn();
  expect(await refused.KIV.LM.doLogout()).toBe(false);
  expect(window.alert).toHaveBeenCalledWith("Not now, it's late");
  expect([refused.KIV.isLoggedIn(), refused.place()]).toEqual([true, undefined]);
});
