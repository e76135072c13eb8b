import { beforeEach, expect, test, vi } from "vitest";
import type { View } from "../../../screen/index.ts";
import { type ShellState, shellKiv } from "../../../shell/testing.ts";
import type { Availability } from "../../../visit/slot.ts";
import { panelTitleKey, type SignInParameters } from "./context.ts";
import { signInController } from "./controller.ts";
// These come late in the app; on a busy machine a test would wait too long for it.
import "../sent-password/controls.ts";
import "./promises.ts";
import "../single-sign-on/portal-forms.ts";
import "../../../kit/markup.ts";

beforeEach(() => {
  window.scrollTo = vi.fn();
});

function opened(state: ShellState = {}, parameters?: SignInParameters) {
  const doLogin = vi.fn();
  const changePage = vi.fn();
  let page: View | undefined;
  const show = (view: View) => {
    page = view.render();
    document.body.replaceChildren(view.el);
    view.show();
  };
  const members = {
    mainRegion: { show },
    LM: { doLogin },
    changePage,
    forceNavigate: () => {},
    querystring: {},
    getCurrentPage: () => "login",
    getCurrentRoute: () => "login",
    ...state.members,
  };
  const { KIV, store } = shellKiv({ ...state, members });
  const alerts: unknown[] = [];
  const dialogs: unknown[] = [];
  KIV.commands.setHandlers({
    "KIV:alert": (alert) => alerts.push(alert?.type),
    "KIV:alert:danger": () => alerts.push("danger"),
    "KIV:clearAlert": () => {},
    "KIV:dialog:show": (dialog) => dialogs.push(dialog),
  });
  signInController(KIV).login(parameters);
  const view = page as unknown as View;
  const field = (name: string) => page?.find<HTMLInputElement>(`[name="${name}"]`);
  const submit = (values: Record<string, string>) => {
    for (const [name, value] of Object.entries(values)) Object.assign(field(name) ?? {}, { value });
    view.find("#loginButton")?.click();
  };
  return { KIV, store, view, field, submit, doLogin, changePage, alerts, dialogs };
}

test("the promise to add a relative ends with the half hour that they wait, and keeps a typed password", async () => {
  vi.useFakeTimers();
  const keptAt = Date.now() / 1000;
  const familyToAdd = { fname: "Leo", phone: "2", keptAt };
  const { view, field } = opened({ stored: { familyToAdd } });
  const promise = () => view.find(".qv-reminder");
  await vi.dynamicImportSettled();
  Object.assign(field("password") ?? {}, { value: "secret" });
  vi.advanceTimersByTime(29 * 60_000);
  expect(promise()).not.toBeNull();
  vi.advanceTimersByTime(2 * 60_000);
  expect([promise(), field("password")?.value]).toEqual([null, "secret"]);
  vi.useRealTimers();
});

test("what was typed goes to the sign-in without the blank that phones add to a name; empty fields are named", () => {
  const { submit, doLogin, alerts, field, view } = opened();
  submit({ user: "ana@clinic.it ", password: "  " });
  expect(doLogin).not.toHaveBeenCalled();
  expect(alerts).toEqual(["danger"]);
  expect(document.activeElement).toBe(field("password"));
  expect(field("password")?.getAttribute("aria-invalid")).toBe("true");
  expect(field("user")?.hasAttribute("aria-invalid")).toBe(false);

  submit({ password: " secret " });
  expect(doLogin).toHaveBeenCalledWith({ user: "ana@clinic.it", password: " secret " }, view, null, false);
  expect(view.find(".help-inline")).toBeNull();

  // The account has the number as the registration has written it. A document's number stays.
  submit({ user: "0039 320 555 7788" });
  expect(doLogin.mock.lastCall?.[0].user).toBe("+393205557788");
  submit({ user: "00123456789" });
  expect(doLogin.mock.lastCall?.[0].user).toBe("00123456789");
});

test("a refusal is told on the form and keeps what was typed", async () => {
  const { view, submit, changePage, field } = opened();
  const isShown = (id: string) => !view.find(`#${id}`)?.classList.contains("qv-hide");
  submit({ user: "ana@clinic.it", password: "wrong" });
  view.trigger("form:data:invalid", { result: "OK" });
  expect([isShown("login-alert-div"), isShown("login-alert-div-custom")]).toEqual([true, false]);
  expect(field("password")?.getAttribute("aria-describedby")).toBe("login-alert-div");
  expect(field("password")?.value).toBe("wrong");
  const hint = "Kiv Number From Abroad";
  expect(view.find("#login-alert-div")?.textContent).not.toContain(hint);
  submit({ user: "0170 1234567", password: "wrong" });
  view.trigger("form:data:invalid", { result: "OK" });
  expect(view.find("#login-alert-div")?.textContent).toContain(hint);

  const blocked = {
    exception: "VELQUIN_CONNECTION_BLOCKING_CREDENTIALS",
    msg: "Wait <b>5 minutes</b><img src=x onerror=alert(1)>",
  };
  view.trigger("form:data:invalid", blocked);
  expect([isShown("login-alert-div"), isShown("login-alert-div-custom")]).toEqual([false, true]);
  await vi.waitFor(() => expect(view.find("#login-alert-div-custom-text b")?.textContent).toBe("5 minutes"));
  expect(view.find("#login-alert-div-custom-text img[onerror]")).toBeNull();

  view.trigger("form:data:invalid", { ...blocked, msg: "L&#39;accesso &egrave; bloccato" });
  expect(view.find("#login-alert-div-custom-text")?.textContent).toBe("L'accesso è bloccato");

  view.trigger("form:data:invalid", { exception: "VELQUIN_PASSWORD_EXPIRED", return: "17" });
  expect(changePage).toHaveBeenCalledWith("profile", "profile/renew-password/17");
});

test("a kiosk keeps no refused password for whoever is next", () => {
  const { view, submit, field } = opened({ members: { isKioskKiv: () => "7" } });
  submit({ user: "ana@clinic.it", password: "wrong" });
  view.trigger("form:data:invalid", { result: "ERROR" });
  expect([field("user")?.value, field("password")?.value]).toEqual(["ana@clinic.it", ""]);
});

const keptAt = Date.now() / 1000;

test.each([
  ["the one who registered before the one who asked for a password", { fromRegister: "+39 1" }, {}, "+39 1"],
  [
    "a waiting relative's address first",
    { fromRegister: "x", familyToAdd: { phone: "2", email: "e", keptAt } },
    { kivMobile: 2 },
    "2",
  ],
  [
    "the relative's e-mail where that is compulsory",
    { familyToAdd: { phone: "2", email: "e", keptAt } },
    { kivEmail: 2 },
    "e",
  ],
  ["the one who asked for a password", {}, {}, "forgot"],
])("the user field holds %s", (_who, stored, userInfoPolicy, expected) => {
  const { field, store } = opened({ stored, settings: { userInfoPolicy } }, { fromForgot: "forgot" });
  expect(field("user")?.value).toBe(expected);
  expect(store.has("fromRegister")).toBe(false);
  expect(store.has("familyToAdd")).toBe("familyToAdd" in stored);
});

test("a relative who has waited too long, or is not wanted now, is forgotten", () => {
  const relative = { fname: "Vera", lname: "Sartori", phone: "2" };
  const late = opened({ stored: { familyToAdd: { ...relative, keptAt: keptAt - 7200 } } });
  expect([late.view.find(".js-forget-relative"), late.store.has("familyToAdd")]).toEqual([null, false]);
  const { view, store } = opened({ stored: { familyToAdd: { ...relative, keptAt } } });
  view.find(".js-forget-relative")?.click();
  expect(store.has("familyToAdd")).toBe(false);
});

test("the chosen time's service is named as long as the sign-in leads to it, and only when it can be named", () => {
  const last_availability_searchObject = { typologyTitle: "Eyes", activityTitle: "Check" };
  const stored = {
    last_availability_selected: { id: 1 } as Availability,
    last_availability_searchObject,
    anchorPage: "availabilities",
    anchorPageRoute: "availabilities/query/a%3D1/summary/1",
  };
  const isNamed = (differing: Partial<typeof stored>) =>
    opened({ stored: { ...stored, ...differing } }).view.find(".qv-reminder") !== null;
  expect(isNamed({})).toBe(true);
  expect(isNamed({ last_availability_searchObject: { ...last_availability_searchObject, activityTitle: "" } })).toBe(
    false,
  );
  expect(isNamed({ anchorPage: "dossier", anchorPageRoute: "dossier" })).toBe(false);
});

test("whoever comes after a doctor whose note is not saved reads that something waits, and until when", () => {
  const { KIV } = opened({ members: { getLoggedUserId: () => "301" } });
  const words = { kind: "note", route: "agenda/7001/summary" } as const;
  const note = { at: Date.now() / 1000, words, values: { text: "Insulin" } };
  KIV.localStorage.wordsOf("301", true)?.set("drafts", { note });
  const reminder = () => document.querySelector(".qv-reminder")?.textContent;
  signInController(KIV).login();
  expect(reminder()).toBeUndefined();
  KIV.localStorage.passOn("");
  signInController(KIV).login();
  expect(reminder()).toContain("Kiv Unsaved Waits");
  expect(reminder()).not.toContain("Insulin");
});

test.each([
  ["availabilities", "x", "Kiv Login Panel Book Tab"],
  ["reservations", "reservations/cancel", "Kiv Login Panel Cancel Tab"],
  ["reservations", "reservations/list", "Kiv Login Panel Reservations Tab"],
  ["reservations", "", "New Kiv Login Panel"],
  ["downloads", "x", "New Kiv Login Panel"],
])("the heading for someone from %s (%s)", (page, route, key) => {
  expect(panelTitleKey({ page, route }, false)).toBe(key);
  expect(panelTitleKey({ page, route }, true)).toBe(`${key} Family Member`);
});

test.each([
  ["availabilities", "deferred/query/a%3D1"],
  ["availabilities", "availabilities/deferred/query/a%3D1"],
  ["search", "deferred"],
])("whoever asks the clinic to contact them signs in for that (%s, %s)", (page, route) => {
  expect(panelTitleKey({ page, route }, true)).toBe("Kiv Login Deferred");
});

test("registering and recovering need the clinic's messages", () => {
  const config = { isAllowedGuestRegistration: () => true };
  const off = opened({ config, settings: { notify: 0 } });
  off.view.find(".forgot-trigger")?.click();
  off.view.find(".js-GoToPage")?.click();
  expect(off.alerts).toEqual(["warning", "warning"]);
  expect(off.changePage).not.toHaveBeenCalled();

  const on = opened({ config, settings: { notify: 1 } });
  const recover = vi.fn();
  on.KIV.on("login:forgot", recover);
  Object.assign(on.field("user") ?? {}, { value: "ana" });
  on.view.find(".forgot-trigger")?.click();
  on.view.find(".js-GoToPage")?.click();
  expect(recover).toHaveBeenCalledWith({ username: "ana" });
  // Whoever comes back finds the name.
  expect(on.KIV.localStorage.get("forgotPasswordOptions")).toEqual({ phone: "ana" });
  expect(on.changePage).toHaveBeenCalledWith("profile", "register");
});

test.each([
  ["a booking leaves its summary out", "availabilities/q/summary/1", "availabilities", "availabilities/q"],
  ["a request leads to its search", "deferred/query/q", "search", "query/q"],
  ["a request for somebody does too", "availabilities/deferred/user/7/query/q", "search", "query/q"],
])("the way back from %s", (_, anchorPageRoute, page, route) => {
  const back = vi.fn();
  const { changePage, KIV } = opened({
    stored: { anchorPage: "availabilities", anchorPageRoute },
    members: { trigger: back },
  });
  expect(KIV.localStorage.get("anchorPage")).toBe("availabilities");
  const [, , action] = back.mock.calls.find(([name]) => name === "showBack") ?? [];
  action();
  expect(changePage).toHaveBeenCalledWith(page, route);
});

test("a third field is asked for only where the clinic names it", () => {
  const factor = (placeholder: string) =>
    opened({ settings: { legacyAuthenticationFactor: { enabled: 1, placeholder } } }).field(
      "legacy_authentication_factor",
    );
  expect(factor("Card number")).not.toBeNull();
  expect(factor("  ")).toBeNull();
});

test("an insurer's clinic leads to the insurer's accounts, unless the password form is asked for", async () => {
  const members = { getDbName: () => "qv_portal_orvessa" };
  const portal = opened({ members });
  await vi.waitFor(() => expect(portal.field("password")).toBeNull());
  document.querySelector<HTMLElement>("#ot_registration")?.click();
  expect(portal.changePage).toHaveBeenCalledWith("profile", "profile/ot_registration");
  expect(opened({ members }, { forced: true }).field("password")).not.toBeNull();
});

test("a contact that somebody else uses opens the question for another one", async () => {
  const { dialogs } = opened({ stored: { fromRegister: "1" } }, { status: "duplicates" });
  await vi.waitFor(() => expect(dialogs).toHaveLength(1));
  const dialog = (dialogs[0] as View).render();
  expect(dialog.find("#newNumberDuplicate")?.classList.contains("qv-hide")).toBe(false);
  expect(document.querySelector("#inputUserAddress")).not.toBeNull();
  expect(document.querySelector(".qv-sent-password")).toBeNull();

  const stranger = opened({}, { status: "duplicates" });
  await vi.waitFor(() => expect(stranger.alerts).toEqual(["danger"]));
  expect(stranger.dialogs).toEqual([]);
});

test("a sent password is told of however often the page is loaded again", async () => {
  const sent = { status: "", media: "sms", attempt: 1, translate1: "On its way" };
  const interrupted = opened({ members: { retryLoad: () => new Promise(() => {}) } }, sent);
  let stored = interrupted.store.attributes;
  for (const _ of ["for its code", "by a phone whose owner was reading the message"]) {
    document.body.replaceChildren();
    const { store } = opened({ stored });
    await vi.waitFor(() => expect(document.querySelector(".qv-sent-password")?.textContent).toContain("On its way"));
    stored = { ...store.attributes };
  }
});
