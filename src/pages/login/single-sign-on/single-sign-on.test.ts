/*
 * Checks which external sign-ins are offered, how provider URLs and app links are treated, which
 * messages follow a password request, and which event opens the sign-in form. The cases run
 * against a fake KIV whose settings, query and members are plain inputs, so no server is needed.
 * The longest case runs `spidFromApp` down to the form's submit, with the request and the submit
 * itself replaced by fakes.
 */
import { expect, test, vi } from "vitest";
import { fakeKivWithPageHelpers } from "../../../shell/testing.ts";
import { getSentPasswordMessageIds } from "../sent-password/message-ids.ts";
import { getExternalSignIns, type ServiceProviderSettings } from "./external-sign-in-options.ts";
import { findAppLink } from "./insurer-sign-in.ts";
import { openSignInWithMessage } from "./open-sign-in.ts";
import { appendParameters, spidFromApp } from "./provider-redirect.ts";

/**
 * `members` is spread last, so a case can replace the silent `log` or the query as well as add
 * members.
 */
const createClinicKiv = (serviceProvider: ServiceProviderSettings, querystring = {}, members = {}) =>
  fakeKivWithPageHelpers({
    settings: { singleSignOn: { serviceProvider } },
    members: { querystring, log: () => {}, ...members },
  }).KIV;

const createSamlProvider = (text: string, kiv: 0 | 1 = 1) => ({
  enabled: 1 as const,
  button: { text, visibility: { kiv } },
});

test("offers the visible SAML buttons only if the URL asks for them", () => {
  const providers = { saml2: [createSamlProvider("hidden", 0), createSamlProvider("shown")] };
  expect(getExternalSignIns(createClinicKiv(providers, { sso: "saml2" })).samlButtons.map(({ text }) => text)).toEqual([
    "shown",
  ]);
  // The same providers without `sso=saml2` in the query: the settings alone must not turn the SAML
  // sign-in on.
  expect(getExternalSignIns(createClinicKiv(providers)).loginWithSaml).toBe(false);
});

test.each([
  ["no public identity providers if they are turned off", 0, {}, 0],
  ["no public identity providers in test mode", 1, {}, 0],
  ["public identity providers in test mode if the URL requests them", 1, { forceValidationSpid: "1" }, 1],
  ["public identity providers if they are turned on", 2, {}, 1],
] as const)("offers %s", (_state, enabled, query, count) => {
  const KIV = createClinicKiv({ spid: { enabled, spidIdpAvailable: ["one"] } }, query);
  expect(getExternalSignIns(KIV).spidProviders).toHaveLength(count);
});

test("appends parameters to a URL with or without a query", () => {
  const params = [{ key: "a", value: "1 &" }];
  // `URLSearchParams` writes a blank as `+` and `&` as `%26`, so the value `1 &` cannot be taken
  // for the start of another parameter.
  expect(appendParameters("https://idp.example/sso", params)).toBe("https://idp.example/sso?a=1+%26");
  expect(appendParameters("https://idp.example/sso?to=x", params)).toBe("https://idp.example/sso?to=x&a=1+%26");
});

test.each([
  ["an app link", "zevidodavarerodo://?sessionid=1", "zevidodavarerodo://?sessionid=1"],
  ["an app link after 'http://'", "http://zevidodavarerodo://?sessionid=1", "zevidodavarerodo://?sessionid=1"],
  [
    "no app link inside a query parameter",
    "https://elsewhere.example/?next=zevidodavarerodo://?sessionid=1",
    undefined,
  ],
  ["no link with the URL scheme of another app", "clinic://?sessionid=1", undefined],
])("finds %s", (_, url, link) => expect(findAppLink(url)).toBe(link));

// A second argument takes the place of the default scheme instead of adding to it, so the link
// that the cases above accept is refused here.
test("recognises only the URL scheme of the app's own build", () => {
  expect(findAppLink("clinic://?a=1", "clinic")).toBe("clinic://?a=1");
  expect(findAppLink("zevidodavarerodo://?a=1", "clinic")).toBeUndefined();
});

test.each([
  ["posts the phone app's parameters to a known provider", "https://idp.example/sso?relay=2", true],
  ["posts no parameters to an unknown provider", "https://idp.example.evil.example/sso", false],
  ["runs no script instead of posting parameters", "javascript:alert(1)", false],
])("%s", async (_, url, isAllowed) => {
  const submit = vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(() => {});
  // The spy sits on the shared prototype, so a submit counted in one row must not be carried into
  // the next.
  submit.mockClear();
  const response = { return: { method: "POST", url: "https://idp.example/sso", params: [] } };
  const KIV = createClinicKiv(
    { spid: { enabled: 2, spidIdpAvailable: ["one"] } },
    {},
    {
      ajaxRest: async () => response,
      // A last page other than `login` serves as the page after the sign-in, so the fake needs no
      // first menu page.
      getLastPage: () => "search",
      getLastPageRoute: () => "",
      loadingRegion: { reset: vi.fn() },
    },
  );
  const alert = vi.fn();
  KIV.commands.setHandlers({ "KIV:alert:danger": alert });
  await spidFromApp(KIV, { url, params: [] });
  // Exactly one of the two must happen: the form is submitted once without an alert, or the alert
  // appears once and nothing is posted.
  expect([submit.mock.calls.length, alert.mock.calls.length]).toEqual(isAllowed ? [1, 0] : [0, 1]);
});

// The attempt may be text or a number: `"2"` still selects the second waiting message. The medium
// matters too, as a third attempt by e-mail has a message and one by SMS has none.
test.each([
  [{ status: "waiting" }, ["forgot-first-waiting-attempt"]],
  [{ status: "waiting", attempt: "2" }, ["forgot-second-waiting-attempt"]],
  [{ status: "register", media: "sms", attempt: 1 }, ["forgot-first-attempt-registration", "forgot-first-attempt"]],
  [{ media: "sms", attempt: 3 }, []],
  [{ media: "email", attempt: 3 }, ["forgot-third-attempt"]],
  [{ media: "email", attempt: 1 }, ["forgot-email-attempt"]],
  [{ status: "duplicates", media: "sms", attempt: 1 }, []],
  [{}, []],
])("after a password was requested with the result %j, shows the messages %j", (options, blocks) =>
  expect(getSentPasswordMessageIds(options)).toEqual(blocks),
);

test.each([
  ["demo", "login:index"],
  ["qv_portal_orvessa", "login:index:forced"],
] as const)(
  "in the clinic %s, the event %s opens the sign-in form that shows the message about a new password",
  (dbName, event) => {
    // The database name is the only thing that differs between the rows, so it alone decides which
    // event is triggered.
    const { KIV } = fakeKivWithPageHelpers({ members: { getDbName: () => dbName } });
    const onSignInOpened = vi.fn();
    KIV.on(event, onSignInOpened);
    openSignInWithMessage(KIV, { phone: "1" });
    expect(onSignInOpened).toHaveBeenCalledWith({ phone: "1" });
  },
);
