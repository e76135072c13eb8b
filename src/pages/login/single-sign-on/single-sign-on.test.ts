import { expect, test, vi } from "vitest";
import { shellKiv } from "../../../shell/testing.ts";
import { shownBlocks } from "../sent-password/messages.ts";
import { appLinkIn } from "./external-login.ts";
import { type ServiceProviders, waysIn } from "./offer.ts";
import { tellOnSignIn } from "./portal.ts";
import { addressWith, spidFromApp } from "./redirection.ts";

const clinic = (serviceProvider: ServiceProviders, querystring = {}, members = {}) =>
  shellKiv({ settings: { singleSignOn: { serviceProvider } }, members: { querystring, log: () => {}, ...members } })
    .KIV;

const saml = (text: string, kiv: 0 | 1 = 1) => ({ enabled: 1 as const, button: { text, visibility: { kiv } } });

test("staff sign on where the address asks for it, by the shown buttons only", () => {
  const providers = { saml2: [saml("hidden", 0), saml("shown")] };
  expect(waysIn(clinic(providers, { sso: "saml2" })).samlButtons.map(({ text }) => text)).toEqual(["shown"]);
  expect(waysIn(clinic(providers)).loginWithSaml).toBe(false);
});

test.each([
  ["off", 0, {}, 0],
  ["on trial", 1, {}, 0],
  ["on trial, for those who try it", 1, { forceValidationSpid: "1" }, 1],
  ["on", 2, {}, 1],
] as const)("a public identity that is %s", (_state, enabled, query, count) => {
  const KIV = clinic({ spid: { enabled, spidIdpAvailable: ["one"] } }, query);
  expect(waysIn(KIV).spidProviders).toHaveLength(count);
});

test("parameters go behind those that the provider's address has", () => {
  const params = [{ key: "a", value: "1 &" }];
  expect(addressWith("https://idp.example/sso", params)).toBe("https://idp.example/sso?a=1+%26");
  expect(addressWith("https://idp.example/sso?to=x", params)).toBe("https://idp.example/sso?to=x&a=1+%26");
});

test.each([
  ["zevidodavarerodo://?sessionid=1", "zevidodavarerodo://?sessionid=1"],
  ["http://zevidodavarerodo://?sessionid=1", "zevidodavarerodo://?sessionid=1"],
  ["https://elsewhere.example/?next=zevidodavarerodo://?sessionid=1", undefined],
  ["clinic://?sessionid=1", undefined],
])("the link %s", (address, link) => expect(appLinkIn(address)).toBe(link));

test("a build with a scheme of its own watches for that one", () => {
  expect(appLinkIn("clinic://?a=1", "clinic")).toBe("clinic://?a=1");
  expect(appLinkIn("zevidodavarerodo://?a=1", "clinic")).toBeUndefined();
});

test.each([
  ["https://idp.example/sso?relay=2", true],
  ["https://idp.example.evil.example/sso", false],
  ["javascript:alert(1)", false],
])("the phone app may have %s posted to: %s", async (url, allowed) => {
  const submit = vi.spyOn(HTMLFormElement.prototype, "submit").mockImplementation(() => {});
  submit.mockClear();
  const answer = { return: { method: "POST", url: "https://idp.example/sso", params: [] } };
  const KIV = clinic(
    { spid: { enabled: 2, spidIdpAvailable: ["one"] } },
    {},
    {
      ajaxRest: async () => answer,
      getLastPage: () => "search",
      getLastPageRoute: () => "",
      loadingRegion: { reset: vi.fn() },
    },
  );
  const alert = vi.fn();
  KIV.commands.setHandlers({ "KIV:alert:danger": alert });
  await spidFromApp(KIV, { url, params: [] });
  expect([submit.mock.calls.length, alert.mock.calls.length]).toEqual(allowed ? [1, 0] : [0, 1]);
});

test.each([
  [{ status: "waiting" }, ["forgot-first-waiting-attempt"]],
  [{ status: "waiting", attempt: "2" }, ["forgot-second-waiting-attempt"]],
  [{ status: "register", media: "sms", attempt: 1 }, ["forgot-first-attempt-registration", "forgot-first-attempt"]],
  [{ media: "sms", attempt: 3 }, []],
  [{ media: "email", attempt: 3 }, ["forgot-third-attempt"]],
  [{ media: "email", attempt: 1 }, ["forgot-email-attempt"]],
  [{ status: "duplicates", media: "sms", attempt: 1 }, []],
  [{}, []],
])("what became of a sent password: %j", (options, blocks) => expect(shownBlocks(options)).toEqual(blocks));

test.each([
  ["demo", "login:index"],
  ["qv_portal_orvessa", "login:index:forced"],
] as const)("in %s a new password is told of on the form that tells it", (dbName, event) => {
  const { KIV } = shellKiv({ members: { getDbName: () => dbName } });
  const told = vi.fn();
  KIV.on(event, told);
  tellOnSignIn(KIV, { phone: "1" });
  expect(told).toHaveBeenCalledWith({ phone: "1" });
});
