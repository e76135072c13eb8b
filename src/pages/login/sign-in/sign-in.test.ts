/*
 * Runs the real sign-in controller, view and template data against a fake KIV and checks what the
 * user would see in the document. Nearly every test opens the page through `openSignIn`, which
 * seeds the storage, calls `login` and returns the mocks together with the store, so that a test
 * can act on the form and then look at both sides. Answers to a sign-in are simulated by
 * triggering `form:data:invalid` on the view, because `doLogin` is a mock that never replies.
 * Screens whose code is loaded on demand appear later than the call, so those tests wait for them.
 * Texts are compared as translation keys.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { View } from "../../../framework/index.ts";
import type { Availability } from "../../../scheduling/slot.ts";
import { type FakeKivOptions, fakeKivWithPageHelpers } from "../../../shell/testing.ts";
import { createSignInController } from "./sign-in-controller.ts";
import { getSignInTitleKey, type SignInParameters } from "./sign-in-template-data.ts";
// Loads code in advance that the app loads on demand. Otherwise a test could exceed its timeout on a slow machine.
import "../sent-password/sent-password.ts";
import "./family-reminder.ts";
import "../single-sign-on/portal-forms.ts";
import "../../../kit/sanitize-html.ts";

// A new stub before each test, so that code that scrolls needs no real layout and no recorded
// calls pass from one test to the next.
beforeEach(() => {
  window.scrollTo = vi.fn();
});

/**
 * Opens the page once and returns handles to it. `view` is captured as soon as `login` returns, so
 * it fits only pages that are shown at once. `findField` reads `page` at each call and therefore
 * also follows a page that is shown later.
 */
function openSignIn(options: FakeKivOptions = {}, parameters?: SignInParameters) {
  const doLogin = vi.fn();
  const changePage = vi.fn();
  let page: View | undefined;
  // The element must be in the document before `view.show()`, because showing the view moves the
  // focus, and an element outside the document cannot take it. The previous view is only replaced
  // here, without a call to destroy it.
  const show = (view: View) => {
    page = view.render();
    document.body.replaceChildren(view.el);
    view.show();
  };
  // Defaults for the members that the page calls. `options.members` is spread last, so a test can
  // replace any of them.
  const members = {
    mainRegion: { show },
    LM: { doLogin },
    changePage,
    // Does nothing, so a requested reload leaves the current view in place and a test can still
    // inspect it and the store.
    forceNavigate: () => {},
    querystring: {},
    getCurrentPage: () => "login",
    getCurrentRoute: () => "login",
    ...options.members,
  };
  // The merged `members` must follow the spread of `options`, otherwise the test's own members
  // would replace the defaults instead of adding to them.
  const { KIV, store } = fakeKivWithPageHelpers({ ...options, members });
  const alerts: unknown[] = [];
  const dialogs: unknown[] = [];
  // Records only the kind of each alert. `KIV:clearAlert` leaves the list alone, so `alerts` keeps
  // everything since the page was opened.
  KIV.commands.setHandlers({
    "KIV:alert": (alert) => alerts.push(alert?.type),
    "KIV:alert:danger": () => alerts.push("danger"),
    "KIV:clearAlert": () => {},
    "KIV:dialog:show": (dialog) => dialogs.push(dialog),
  });
  createSignInController(KIV).login(parameters);
  const view = page as unknown as View;
  const findField = (name: string) => page?.find<HTMLInputElement>(`[name="${name}"]`);
  // Sets only the fields that are named, and the others keep what an earlier call typed. The click
  // goes through the form's own submit event, so the view's check and normalization both run.
  const submit = (values: Record<string, string>) => {
    for (const [name, value] of Object.entries(values)) Object.assign(findField(name) ?? {}, { value });
    view.find("#loginButton")?.click();
  };
  return { KIV, store, view, findField, submit, doLogin, changePage, alerts, dialogs };
}

test("removes the reminder about a family member after half an hour, but keeps a typed password", async () => {
  // The clock must be faked before the page opens, so that both the interval and the age of the
  // entry follow `advanceTimersByTime`.
  vi.useFakeTimers();
  const savedAt = Date.now() / 1000;
  const familyToAdd = { fname: "Leo", phone: "2", savedAt };
  const { view, findField } = openSignIn({ stored: { familyToAdd } });
  const findFamilyReminderElement = () => view.find(".qv-reminder");
  // The interval starts only after the reminder's code has been imported. Without this wait, the
  // clock could advance before there is a timer.
  await vi.dynamicImportSettled();
  // The typed value now differs from `defaultValue`, so the expiry removes just the reminder. With
  // untouched fields the code would ask for a reload instead.
  Object.assign(findField("password") ?? {}, { value: "secret" });
  vi.advanceTimersByTime(29 * 60_000);
  expect(findFamilyReminderElement()).not.toBeNull();
  // Brings the total to 31 minutes. The check runs every 10 seconds, so one has certainly taken
  // place after the half hour.
  vi.advanceTimersByTime(2 * 60_000);
  expect([findFamilyReminderElement(), findField("password")?.value]).toEqual([null, "secret"]);
  vi.useRealTimers();
});

test("trims and normalizes the username before the sign-in, and marks empty fields", () => {
  const { submit, doLogin, alerts, findField, view } = openSignIn();
  // A password of blanks counts as missing, because the check trims it. Only the username is
  // filled, so the focus and the error mark belong to the password field.
  submit({ user: "ana@clinic.it ", password: "  " });
  expect(doLogin).not.toHaveBeenCalled();
  expect(alerts).toEqual(["danger"]);
  expect(document.activeElement).toBe(findField("password"));
  expect(findField("password")?.getAttribute("aria-invalid")).toBe("true");
  expect(findField("user")?.hasAttribute("aria-invalid")).toBe(false);

  // The username field still holds its trailing blank from the first attempt. The blank is removed
  // from the username, while the password is passed on exactly as typed. The `null` is the family
  // member, as none is stored.
  submit({ password: " secret " });
  expect(doLogin).toHaveBeenCalledWith({ user: "ana@clinic.it", password: " secret " }, view, null, false);
  expect(view.find(".help-inline")).toBeNull();

  // Phone numbers get the format of the account. Identity numbers stay unchanged.
  submit({ user: "0039 320 555 7788" });
  expect(doLogin.mock.lastCall?.[0].user).toBe("+393205557788");
  // This number also starts with 00, so the prefix alone must not turn a username into an
  // international phone number.
  submit({ user: "00123456789" });
  expect(doLogin.mock.lastCall?.[0].user).toBe("00123456789");
});

test("shows the error on the form and keeps the typed values when the sign-in fails", async () => {
  const { view, submit, changePage, findField } = openSignIn();
  const isShown = (id: string) => !view.find(`#${id}`)?.classList.contains("qv-hide");
  submit({ user: "ana@clinic.it", password: "wrong" });
  // A response without an exception leads to the general message. The password stays, because this
  // is not a kiosk.
  view.trigger("form:data:invalid", { result: "OK" });
  expect([isShown("login-alert-div"), isShown("login-alert-div-custom")]).toEqual([true, false]);
  expect(findField("password")?.getAttribute("aria-describedby")).toBe("login-alert-div");
  expect(findField("password")?.value).toBe("wrong");
  const hint = "Kiv Number From Abroad";
  expect(view.find("#login-alert-div")?.textContent).not.toContain(hint);
  // A phone number without a country code adds the hint to the message. The email address above
  // did not.
  submit({ user: "0170 1234567", password: "wrong" });
  view.trigger("form:data:invalid", { result: "OK" });
  expect(view.find("#login-alert-div")?.textContent).toContain(hint);

  // The exception is one of those whose message comes from the platform. Its markup is partly
  // kept: the bold text stays, but the image with an event handler must not reach the page.
  const blockedResponse = {
    exception: "VELQUIN_CONNECTION_BLOCKING_CREDENTIALS",
    msg: "Wait <b>5 minutes</b><img src=x onerror=alert(1)>",
  };
  view.trigger("form:data:invalid", blockedResponse);
  expect([isShown("login-alert-div"), isShown("login-alert-div-custom")]).toEqual([false, true]);
  // The message is inserted asynchronously, whereas the switch between the two alerts has already
  // happened.
  await vi.waitFor(() => expect(view.find("#login-alert-div-custom-text b")?.textContent).toBe("5 minutes"));
  expect(view.find("#login-alert-div-custom-text img[onerror]")).toBeNull();

  view.trigger("form:data:invalid", { ...blockedResponse, msg: "L&#39;accesso &egrave; bloccato" });
  expect(view.find("#login-alert-div-custom-text")?.textContent).toBe("L'accesso è bloccato");

  // An expired password opens the renewal page instead of an error. The user's id is taken from
  // the `return` field of the response.
  view.trigger("form:data:invalid", { exception: "VELQUIN_PASSWORD_EXPIRED", return: "17" });
  expect(changePage).toHaveBeenCalledWith("profile", "profile/renew-password/17");
});

// Any truthy result of `isKioskKiv` counts as a kiosk. Only the password is cleared, and the
// username stays for another attempt.
test("clears a wrong password on a kiosk", () => {
  const { view, submit, findField } = openSignIn({ members: { isKioskKiv: () => "7" } });
  submit({ user: "ana@clinic.it", password: "wrong" });
  view.trigger("form:data:invalid", { result: "ERROR" });
  expect([findField("user")?.value, findField("password")?.value]).toEqual(["ana@clinic.it", ""]);
});

/**
 * In seconds, as the stored entries expect. It is read once when the tests are loaded, so entries
 * with this time are still fresh below.
 */
const savedAt = Date.now() / 1000;

// The first name that is not empty wins, in the order of `knownNames`. In the second row the
// family member's "2" therefore comes before the registered "x", and "forgot" is used only when
// nothing earlier is known.
test.each([
  ["the registered contact rather than the one that requested a password", { fromRegister: "+39 1" }, {}, "+39 1"],
  [
    "the family member's phone number if the clinic requires it",
    { fromRegister: "x", familyToAdd: { phone: "2", email: "e", savedAt } },
    { kivMobile: 2 },
    "2",
  ],
  [
    "the family member's email if the clinic requires it",
    { familyToAdd: { phone: "2", email: "e", savedAt } },
    { kivEmail: 2 },
    "e",
  ],
  ["the contact that requested a password", {}, {}, "forgot"],
])("prefills the username with %s", (_who, storedValues, userInfoPolicy, expected) => {
  const { findField, store } = openSignIn(
    { stored: storedValues, settings: { userInfoPolicy } },
    { fromForgot: "forgot" },
  );
  expect(findField("user")?.value).toBe(expected);
  expect(store.has("fromRegister")).toBe(false);
  // The family member must stay stored, unlike `fromRegister`, because the controller reads it
  // again when the form is submitted.
  expect(store.has("familyToAdd")).toBe("familyToAdd" in storedValues);
});

test("deletes a saved family member when the entry expires or the user removes it", () => {
  const familyMember = { fname: "Vera", lname: "Sartori", phone: "2" };
  // Saved two hours ago, so the entry has expired. Opening the page is enough to delete it,
  // without a click.
  const expiredReminder = openSignIn({ stored: { familyToAdd: { ...familyMember, savedAt: savedAt - 7200 } } });
  expect([expiredReminder.view.find(".js-forget-relative"), expiredReminder.store.has("familyToAdd")]).toEqual([
    null,
    false,
  ]);
  const { view, store } = openSignIn({ stored: { familyToAdd: { ...familyMember, savedAt } } });
  view.find(".js-forget-relative")?.click();
  expect(store.has("familyToAdd")).toBe(false);
});

test("names the service of a booking only if the sign-in returns to this booking and the service's name is known", () => {
  const last_availability_searchObject = { typologyTitle: "Eyes", activityTitle: "Check" };
  const storedValues = {
    last_availability_selected: { id: 1 } as Availability,
    last_availability_searchObject,
    anchorPage: "availabilities",
    anchorPageRoute: "availabilities/query/a%3D1/summary/1",
  };
  // Opens a new page for each variation. Nothing else that causes a reminder is stored, so any
  // `.qv-reminder` must be the one about the booking.
  const isServiceShown = (changedValues: Partial<typeof storedValues>) =>
    openSignIn({ stored: { ...storedValues, ...changedValues } }).view.find(".qv-reminder") !== null;
  expect(isServiceShown({})).toBe(true);
  expect(
    isServiceShown({ last_availability_searchObject: { ...last_availability_searchObject, activityTitle: "" } }),
  ).toBe(false);
  expect(isServiceShown({ anchorPage: "dossier", anchorPageRoute: "dossier" })).toBe(false);
});

test("tells the next user until when an unsaved note is kept, without showing its text", () => {
  const { KIV } = openSignIn({ members: { getLoggedUserId: () => "301" } });
  const noteInfo = { kind: "note", route: "agenda/7001/summary" } as const;
  const note = { savedAt: Date.now() / 1000, freeText: noteInfo, values: { text: "Insulin" } };
  KIV.localStorage.getFreeTextSection("301", true)?.set("drafts", { note });
  const getReminderText = () => document.querySelector(".qv-reminder")?.textContent;
  // Opens the page again on the same KIV, so that it sees the note stored above. The note belongs
  // to the current owner of the storage, so there is no notice yet.
  createSignInController(KIV).login();
  expect(getReminderText()).toBeUndefined();
  // From here on the note belongs to another user, which is what makes the notice appear.
  KIV.localStorage.switchOwner("");
  createSignInController(KIV).login();
  expect(getReminderText()).toContain("Kiv Unsaved Waits");
  expect(getReminderText()).not.toContain("Insulin");
});

// An empty route gives the general title even for a known page, because both page and route are
// needed to choose a specific one.
test.each([
  ["availabilities", "x", "Kiv Login Panel Book Tab"],
  ["reservations", "reservations/cancel", "Kiv Login Panel Cancel Tab"],
  ["reservations", "reservations/list", "Kiv Login Panel Reservations Tab"],
  ["reservations", "", "New Kiv Login Panel"],
  ["downloads", "x", "New Kiv Login Panel"],
])("a sign-in that was required by the page %s (route '%s') has the title '%s'", (page, route, key) => {
  expect(getSignInTitleKey({ page, route }, false)).toBe(key);
  expect(getSignInTitleKey({ page, route }, true)).toBe(`${key} Family Member`);
});

test.each([
  ["availabilities", "deferred/query/a%3D1"],
  ["availabilities", "availabilities/deferred/query/a%3D1"],
  ["search", "deferred"],
])("a sign-in that was required by a deferred request has its own title (page %s, route '%s')", (page, route) => {
  // The route is tested before the page, so "availabilities" does not lead to the booking title.
  // This title gets no family suffix, although families are allowed here.
  expect(getSignInTitleKey({ page, route }, true)).toBe("Kiv Login Deferred");
});

test("blocks registration and password recovery if the clinic sends no messages", () => {
  const config = { isAllowedGuestRegistration: () => true };
  // Guest registration is allowed in both halves of the test, so that the link to register exists
  // and only `notify` makes the difference.
  const signInWithoutMessages = openSignIn({ config, settings: { notify: 0 } });
  signInWithoutMessages.view.find(".forgot-trigger")?.click();
  signInWithoutMessages.view.find(".js-GoToPage")?.click();
  expect(signInWithoutMessages.alerts).toEqual(["warning", "warning"]);
  expect(signInWithoutMessages.changePage).not.toHaveBeenCalled();

  const signInWithMessages = openSignIn({ config, settings: { notify: 1 } });
  const recover = vi.fn();
  signInWithMessages.KIV.on("login:forgot", recover);
  Object.assign(signInWithMessages.findField("user") ?? {}, { value: "ana" });
  signInWithMessages.view.find(".forgot-trigger")?.click();
  signInWithMessages.view.find(".js-GoToPage")?.click();
  // The saved object below also has a `fromRegister` key with the value undefined, which `toEqual`
  // ignores.
  expect(recover).toHaveBeenCalledWith({ username: "ana" });
  // The sign-in page shows the typed username again when the user returns.
  expect(signInWithMessages.KIV.localStorage.get("forgotPasswordOptions")).toEqual({ phone: "ana" });
  expect(signInWithMessages.changePage).toHaveBeenCalledWith("profile", "register");
});

// A booking loses everything from "/summary" on. A deferred request keeps only its "query/q" part,
// so the third row also drops "user/7".
test.each([
  ["the summary of a booking", "availabilities/q/summary/1", "availabilities", "availabilities/q"],
  ["a deferred request", "deferred/query/q", "search", "query/q"],
  ["a deferred request for another person", "availabilities/deferred/user/7/query/q", "search", "query/q"],
])("if %s has required the sign-in, the back button opens the route $3", (_, anchorPageRoute, page, route) => {
  const trigger = vi.fn();
  const { changePage, KIV } = openSignIn({
    stored: { anchorPage: "availabilities", anchorPageRoute },
    members: { trigger },
  });
  expect(KIV.localStorage.get("anchorPage")).toBe("availabilities");
  // The third argument of `showBack` is the callback that the view passes in `onShow`. Calling it
  // stands for a press on the back button.
  const [, , action] = trigger.mock.calls.find(([name]) => name === "showBack") ?? [];
  action();
  expect(changePage).toHaveBeenCalledWith(page, route);
});

test("shows the additional field only if the clinic has set its label", () => {
  const findAdditionalField = (placeholder: string) =>
    openSignIn({ settings: { legacyAuthenticationFactor: { enabled: 1, placeholder } } }).findField(
      "legacy_authentication_factor",
    );
  expect(findAdditionalField("Card number")).not.toBeNull();
  // The label is trimmed before use, so blanks count as no label even though the field is enabled.
  expect(findAdditionalField("  ")).toBeNull();
});

test("shows the insurer's sign-in in its clinics, unless the password form is forced", async () => {
  const members = { getDbName: () => "qv_portal_orvessa" };
  const portal = openSignIn({ members });
  // While no page is shown, `findField` returns undefined, which is not null. The wait therefore
  // ends only once a page without a password field is there.
  await vi.waitFor(() => expect(portal.findField("password")).toBeNull());
  document.querySelector<HTMLElement>("#ot_registration")?.click();
  expect(portal.changePage).toHaveBeenCalledWith("profile", "profile/ot_registration");
  // `forced` skips the portal's screen, so the form is there at once and needs no wait.
  expect(openSignIn({ members }, { forced: true }).findField("password")).not.toBeNull();
});

test("asks for another contact if the registered one is already in use", async () => {
  // The status sends the controller through the screen that loads on demand, and the dialog opens
  // when the form is shown. The form stays behind it.
  const { dialogs } = openSignIn({ stored: { fromRegister: "1" } }, { status: "duplicates" });
  await vi.waitFor(() => expect(dialogs).toHaveLength(1));
  const dialog = (dialogs[0] as View).render();
  expect(dialog.find("#newNumberDuplicate")?.classList.contains("qv-hide")).toBe(false);
  expect(document.querySelector("#inputUserAddress")).not.toBeNull();
  expect(document.querySelector(".qv-sent-password")).toBeNull();

  // Without a registered contact there is nothing to correct, so an alert takes the place of the
  // dialog.
  const unknownContactSignIn = openSignIn({}, { status: "duplicates" });
  await vi.waitFor(() => expect(unknownContactSignIn.alerts).toEqual(["danger"]));
  expect(unknownContactSignIn.dialogs).toEqual([]);
});

test("shows the message about a sent password again after each reload", async () => {
  const sentPasswordParameters = { status: "", media: "sms", attempt: 1, translate1: "On its way" };
  // This `retryLoad` never settles, so the screen never opens. The message survives only because
  // the controller stores the parameters before it starts loading.
  const firstSignIn = openSignIn({ members: { retryLoad: () => new Promise(() => {}) } }, sentPasswordParameters);
  let storedValues = firstSignIn.store.attributes;
  for (const _ of ["reloaded because code is missing", "reloaded by the phone"]) {
    // Removes the earlier page, so that the wait below cannot be satisfied by its message.
    document.body.replaceChildren();
    // Opened without parameters, so the message can come only from the storage. The second round
    // uses what the first one left there, which shows that the entry is stored again after it was
    // taken.
    const { store } = openSignIn({ stored: storedValues });
    await vi.waitFor(() => expect(document.querySelector(".qv-sent-password")?.textContent).toContain("On its way"));
    storedValues = { ...store.attributes };
  }
});
