/*
 * Builds an app for tests of sessions, in which sessions, stores and user records run their real
 * code while the platform, the configuration and the device are replaced by fixed answers.
 * Requests are answered from a table, and page changes and sent logins are recorded for the test
 * to inspect. Calling it clears the browser's storage, so an app created earlier in the same test
 * loses what it had stored.
 */
import { vi } from "vitest";
import { registerUserRecords, type UserFields } from "../../records/user.ts";
import type { Kiv } from "../kiv.ts";
import { createNavigationMembers } from "../navigation/navigation.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { createResponseCacheMembers } from "../requests/response-cache.ts";
import { StorageModel } from "../storage/key-value-store.ts";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { createUserAccessorMembers } from "../user-accessors.ts";
import { loginModule } from "./login.ts";
import { createSessionMembers } from "./sessions.ts";

interface FakeSessionOptions {
  settings?: Record<string, unknown>;
  /** Responses of the platform by function name or path. A missing one makes the request fail. */
  responses?: Record<string, ResponseEnvelope & { [field: string]: unknown }>;
  querystring?: Record<string, string>;
  /**
   * Decides whether login data is stored at all, since `setLoginData` refuses it outside the phone
   * app.
   */
  isPhoneApp?: boolean;
}

/** Creates an app with real sessions, stores and user records, but with fixed responses and recorded page changes. */
export function fakeKivWithSession({
  settings = {},
  responses = {},
  querystring = {},
  isPhoneApp = false,
}: FakeSessionOptions = {}) {
  const changePage = vi.fn();
  const storedPasswords = new Map<string, string>();
  const sentLogins: Record<string, unknown>[] = [];
  // Serves both `ajax` and `ajaxRest`. The function name selects the response, or the path if
  // there is none.
  const request = vi.fn(async ({ fetch_fn, searchPath, ajax }) => {
    if (fetch_fn === "login") sentLogins.push(ajax.data);
    const response = responses[fetch_fn ?? searchPath];
    // Rejects without an error object, so callers must not expect one when the platform gives no
    // answer.
    if (!response) throw undefined;
    return response;
  });
  const load = async () => ({ register() {} });
  const KIV: Kiv = fakeKiv({
    pages: { agenda: { load }, patients: { load } },
    querystring,
    config: {
      get: (name: string) => ({ dbName: "demo", lang: "en" })[name],
      getInstanceConfig: (name: string) => settings[name],
      isMobileApp: () => isPhoneApp,
      areCookiesEnabled: () => true,
      isPortalInstance: () => false,
    },
    bridge: {
      credentials: {
        get: async (name: string) => storedPasswords.get(name),
        // The map changes as soon as this is called, before the promise resolves. `setLoginData`
        // does not wait for it, yet a read right afterwards finds the password.
        set: async (name: string, secret: string) => storedPasswords.set(name, secret),
        remove: async (name: string) => storedPasswords.delete(name),
      },
      cookies: { clear: async () => {} },
    },
    MAM: { getDeviceDatas: () => ({ device_model: "phone" }) },
    TM: { blockLoading: vi.fn(), unblockLoading: vi.fn() },
    mainRegion: {},
    log: () => {},
    retryLoad: <Code>(load: () => Promise<Code>) => load(),
  });
  registerUserRecords(KIV);
  // Later objects win, so the fixed members at the end replace those of the same name from the
  // create functions. All arguments are evaluated before anything is assigned, so `loginModule`
  // and the create functions receive `KIV` without each other's members.
  Object.assign(
    KIV,
    createUserAccessorMembers(KIV),
    createNavigationMembers(KIV),
    createResponseCacheMembers(),
    createSessionMembers(KIV),
    {
      state: { loggedUser: KIV.request("user:entity:new") },
      LM: loginModule(KIV),
      checkAjaxResponse: (response: ResponseEnvelope) => response,
      ajax: request,
      ajaxRest: request,
      changePage,
      startSubApp: vi.fn(),
      mainRegion: { reset: vi.fn() },
      getCurrentPage: () => "login",
      // Tests replace this before `setSession` when a session must begin on another route.
      getCurrentRoute: () => "login",
      getFirstActivePage: () => ({ page: "search", route: "" }),
    },
  );
  // The tests of a file share the web storage, so it is emptied before the new stores are created.
  localStorage.clear();
  sessionStorage.clear();
  KIV.permanentLocalStorage = new StorageModel({ id: "KIV.permanent.demo", type: "localStorage" });
  KIV.localStorage = createTestWindowStore();

  /** Returns the page and route of the latest page change as one text, such as "agenda agenda/day". */
  const getOpenedPage = () => changePage.mock.lastCall?.slice(0, 2).filter(Boolean).join(" ");
  // A `userid` in `user` replaces the 7. No login data is passed on, so tests that need it call
  // `setLoginData` themselves.
  const signIn = (user: Partial<UserFields> = {}, sessionid = "s1") =>
    KIV.setSession(sessionid, { userid: 7, ...user });
  return { KIV, changePage, getOpenedPage, sentLogins, signIn };
}
