/*
 * Tests requests that are sent for later handling, the forms that carry the user to another site,
 * and the password reminder. A fake app gets its settings per test, and a spy on the form's submit
 * method records where a form would go, so nothing leaves the test page. The form tests cover a
 * new window, the app's own window and the phone app's browser. The last group checks the route to
 * return to and the parsing of the answer.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import { fakeKiv } from "../core/testing.ts";
import { createCancelDeferredForm, createDeferredForm, makeDeferredRequest } from "./deferred-requests.ts";
import { extractForgotPasswordOptions, getForgotPasswordAjaxParams } from "./forgot-password.ts";
import { handleFormRedirection, handleSSOFormRedirection } from "./form-posting.ts";

interface SubmittedForm {
  action: string;
  target: string;
}
/**
 * Filled by the spy on submit and emptied before each test, so a test sees its own submissions
 * only.
 */
let submittedForms: SubmittedForm[];

/**
 * Settings feed getInstanceConfig, and inFrame also decides whether the app counts as framed.
 * Members are spread last and can replace any default, config included.
 */
const createClinicKiv = (members: Record<string, unknown> = {}, settings: Record<string, unknown> = {}) => {
  const config = {
    get: () => "es",
    getInstanceConfig: (key: string) => settings[key],
    isMobile: () => false,
    isInIFrame: () => Boolean(settings.inFrame),
  };
  return fakeKiv({
    config,
    environment: "production",
    getDbName: () => "demo",
    isLoggedIn: () => false,
    getLoggedUserId: () => 7,
    changePage: vi.fn(),
    navigate: vi.fn(),
    parentPage: { allowFrameScrolling: vi.fn() },
    ...members,
  });
};

const getFormFields = (form: HTMLFormElement) => Object.fromEntries(new FormData(form));

beforeEach(() => {
  submittedForms = [];
  // A regular function is needed, because the submitted form arrives as this. Action and target
  // are copied at once, since the form is taken out of the document afterwards.
  vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(function (this: HTMLFormElement) {
    submittedForms.push({ action: this.action, target: this.target });
  });
});
afterEach(() => {
  window.KIV_globals = undefined;
  document.body.replaceChildren();
});

describe("a deferred request", () => {
  it("sends all known fields, which extra fields can override", async () => {
    const ajaxRest = vi.fn(async (_options: { ajax: { data: object } }) => ({ result: "OK" }));
    const onDone = vi.fn();
    const deferredRequest = { activityid: "3@demo", activityTitle: "X-ray", insuranceid: 0, resourceid: 4 };
    makeDeferredRequest(
      createClinicKiv({ ajaxRest }),
      { requested_for_userid: 9 },
      true,
      onDone,
      null,
      deferredRequest,
    );
    // The request is answered asynchronously, so the test waits for the callback before it looks
    // at the recorded call.
    await vi.waitFor(() => expect(onDone).toHaveBeenCalledWith({ result: "OK" }));
    expect(ajaxRest).toHaveBeenCalledWith(
      expect.objectContaining({ searchPath: "activities/3@demo/_apprequest", loading: { enabled: true } }),
    );
    const data = ajaxRest.mock.calls[0]?.[0].ajax.data ?? {};
    expect(data).toMatchObject({ activityTitle: "X-ray", resourceid: 4, requested_for_userid: 9 });
    // Titles are present as keys even when the request has none, but ids are left out when empty:
    // insuranceid is 0 and areaid is missing, so neither is sent.
    expect(Object.keys(data)).toEqual(expect.arrayContaining(["typologyTitle", "areaTitle", "areaAddress"]));
    expect(data).not.toHaveProperty("insuranceid");
    expect(data).not.toHaveProperty("areaid");
  });

  it("becomes a form for the clinic's own page", () => {
    const user = { isLoggedIn: () => true, getMainLoggedUserData: () => ({ fname: "Ana", lname_2: "Ruiz" }) };
    const deferredRequest = {
      activityid: 3,
      areaTitle: "Centre",
      kivBookabilityOptions: { deferredTarget: "clinic.example/f" },
    };
    const form = createDeferredForm(createClinicKiv(user), deferredRequest);
    expect(form.action).toBe("https://clinic.example/f");
    expect(getFormFields(form)).toEqual({
      insuranceid: "undefined",
      activityid: "3",
      activityTitle: "undefined",
      typologyTitle: "undefined",
      dbName: "demo",
      lang: "es",
      areaTitle: "Centre",
      from: "web",
      fname: "Ana",
      lname_2: "Ruiz",
    });
    expect(createDeferredForm(createClinicKiv(), { app_request_url: "http://old.example/" }).action).toBe(
      "http://old.example/",
    );
  });

  it("contains the phone app's URL scheme if it is cancelled there", () => {
    // This flag turns the field "from" into "app"; the scheme is sent along with it.
    window.KIV_globals = { fromMobileApp: true, customerConfig: { schemaUrl: "clinic" } };
    const form = createCancelDeferredForm(createClinicKiv(), {
      id: 5,
      fname: "Ana",
      lname: "Ruiz",
      deferred_cancel_url: "c.example",
    });
    expect(getFormFields(form)).toMatchObject({ resid: "5", user_name: "Ana Ruiz", from: "app", schemaUrl: "clinic" });
  });
});

describe("a form that leaves the app", () => {
  // The quotes, the accented letter and the Chinese character reveal errors in escaping or
  // encoding when the form is written out as a page.
  const createForm = (KIV: Kiv) =>
    createDeferredForm(KIV, {
      activityTitle: 'Visit "ñ" 漢',
      kivBookabilityOptions: { deferredTarget: "https://c.example/" },
    });

  // After the name come the settings, whether the browser lets a window open, the expected target
  // and the number of page changes. The app changes its own page only in the first case, where the
  // form goes to a new window.
  it.each([
    ["opens a new window", {}, true, /^form-/, 1],
    ["uses the app's window if the browser blocks new windows", {}, false, /^$/, 0],
    ["uses the app's window if this is set by the clinic", { customDeferredReservationTarget: 1 }, true, /^$/, 0],
    ["allows the frame to scroll", { customDeferredReservationTarget: 1, inFrame: true }, true, /^$/, 0],
  ])("%s", (_name, settings: Record<string, unknown>, opensWindows, target, pageChanges) => {
    const KIV = createClinicKiv({}, settings);
    // The result null is how window.open reports that the browser has blocked the window.
    vi.spyOn(window, "open").mockReturnValue(opensWindows ? ({} as Window) : null);
    handleFormRedirection(KIV, createForm(KIV));
    expect(submittedForms).toEqual([{ action: "https://c.example/", target: expect.stringMatching(target) }]);
    expect(KIV.changePage).toHaveBeenCalledTimes(pageChanges);
    expect(KIV.parentPage.allowFrameScrolling).toHaveBeenCalledTimes(settings.inFrame ? 1 : 0);
    // The form is put into the document only for the submission and has to be gone afterwards, in
    // each of these cases.
    expect(document.forms).toHaveLength(0);
  });

  it("uses the same window for an external sign-in", () => {
    const KIV = createClinicKiv();
    handleSSOFormRedirection(KIV, createForm(KIV));
    expect(submittedForms).toEqual([{ action: "https://c.example/", target: "_self" }]);
  });

  it("is never submitted without an action", () => {
    const KIV = createClinicKiv();
    const showAlert = vi.fn();
    KIV.commands.setHandler("KIV:alert:danger", showAlert);
    // An empty request gives the form no address, so an alert has to appear instead of a
    // submission.
    handleFormRedirection(KIV, createDeferredForm(KIV, {}));
    expect(submittedForms).toEqual([]);
    expect(showAlert).toHaveBeenCalledOnce();
  });

  it("opens with all its values in the phone app's browser, and the home page opens afterwards", () => {
    window.KIV_globals = { fromMobileApp: true };
    // A bare event target is enough here, because the test only needs to send the "exit" event of
    // the opened browser.
    const appBrowser = new EventTarget();
    const open = vi.fn((_url: string) => appBrowser);
    const KIV = createClinicKiv({ bridge: { inAppBrowser: { open } } });
    handleFormRedirection(KIV, createForm(KIV));
    // Base64 text contains no comma, so the split gives exactly the header and the content.
    const [start, content = ""] = open.mock.calls[0]?.[0].split(",") ?? [];
    expect(start).toBe("data:text/html;base64");
    // The function atob returns one character per byte. The bytes have to be decoded as UTF-8
    // afterwards, or "ñ" would turn into two characters.
    const bytes = Uint8Array.from(atob(content), (character) => character.charCodeAt(0));
    const page = new DOMParser().parseFromString(new TextDecoder().decode(bytes), "text/html");
    // The header of the data URL names no character set, so the page has to declare it itself.
    expect(page.querySelector("meta")?.getAttribute("charset")).toBe("utf-8");
    expect(page.forms[0]?.action).toBe("https://c.example/");
    expect(page.querySelector<HTMLInputElement>("[name=activityTitle]")?.value).toBe('Visit "ñ" 漢');
    appBrowser.dispatchEvent(new Event("exit"));
    expect(KIV.changePage).toHaveBeenCalledWith("home");
  });
});

describe("a forgotten password", () => {
  // The last slot search takes precedence over the saved return route: in the third case it exists
  // without a route, and the saved "x" is not used. With neither, the page for a new password is
  // the default.
  it.each([
    ["the page for a new password if no page was open before", {}, "profile/expired"],
    ["the saved return route", { anchorPage: "dossier", anchorPageRoute: "dossier/1" }, "dossier/1"],
    [
      "the page for a new password if the last slot search has no route",
      { anchorPage: "dossier", anchorPageRoute: "x", last_availabilities_additional_parameters: {} },
      "profile/expired",
    ],
    [
      "the route of the last slot search",
      { last_availabilities_additional_parameters: { page_route: { page: "search", route: "search/x" } } },
      "search/x",
    ],
  ])("leads to %s", (_, storedValues, route) => {
    // A minimal store over the row's values; has decides by the key's presence, so an empty object
    // still counts as stored.
    const localStorage = {
      has: (key: string) => key in storedValues,
      get: (key: string) => Reflect.get(storedValues, key),
    };
    const request = getForgotPasswordAjaxParams(createClinicKiv({ localStorage }), { user: "ana" });
    expect(request.ajax?.data).toMatchObject({
      user: "ana",
      return_success: { route },
      return_error: { page: "login" },
    });
  });

  it("extractForgotPasswordOptions parses the platform's response", () => {
    // The flags become words, waiting: 1 the status and sms: 1 the medium, and the missing
    // translations become empty texts.
    expect(extractForgotPasswordOptions({ waiting: 1, sms: 1, attemptNum: 2 })).toEqual({
      status: "waiting",
      media: "sms",
      attempt: 2,
      translate1: "",
      translate2: "",
    });
    // The call is wrapped in a function so that expect can catch the error; a plain string is
    // rejected instead of being read as an empty answer.
    expect(() => extractForgotPasswordOptions("x" as never)).toThrow(TypeError);
  });
});
