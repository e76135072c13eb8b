import { vi } from "vitest";
import { registerUserRecords, type UserFields } from "../../records/user.ts";
import { accessorMembers } from "../accessors.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { StorageModel } from "../memory/storage.ts";
import { navigationMembers } from "../navigation/navigation.ts";
import { responseCacheMembers } from "../requests/response-cache.ts";
import { fakeKiv, windowStore } from "../testing.ts";
import { loginModule } from "./login.ts";
import { sessionMembers } from "./sessions.ts";

interface Situation {
  settings?: Record<string, unknown>;
  /** Answers of the platform by function name or path; an error is a failed exchange. */
  answers?: Record<string, ResponseEnvelope & { [field: string]: unknown }>;
  querystring?: Record<string, string>;
  isPhoneApp?: boolean;
}

/** Real sessions, stores and user record, with a platform that gives the set answers and page changes that are noted. */
export function sessionKiv({ settings = {}, answers = {}, querystring = {}, isPhoneApp = false }: Situation = {}) {
  const changePage = vi.fn();
  const secrets = new Map<string, string>();
  const sent: Record<string, unknown>[] = [];
  const request = vi.fn(async ({ fetch_fn, searchPath, ajax }) => {
    if (fetch_fn === "login") sent.push(ajax.data);
    const answer = answers[fetch_fn ?? searchPath];
    if (!answer) throw undefined;
    return answer;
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
        get: async (name: string) => secrets.get(name),
        set: async (name: string, secret: string) => secrets.set(name, secret),
        remove: async (name: string) => secrets.delete(name),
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
  Object.assign(KIV, accessorMembers(KIV), navigationMembers(KIV), responseCacheMembers(), sessionMembers(KIV), {
    state: { loggedUser: KIV.request("user:entity:new") },
    LM: loginModule(KIV),
    checkAjaxResponse: (answer: ResponseEnvelope) => answer,
    ajax: request,
    ajaxRest: request,
    changePage,
    startSubApp: vi.fn(),
    mainRegion: { reset: vi.fn() },
    getCurrentPage: () => "login",
    getCurrentRoute: () => "login",
    getFirstActivePage: () => ({ page: "search", route: "" }),
  });
  localStorage.clear();
  sessionStorage.clear();
  KIV.permanentLocalStorage = new StorageModel({ id: "KIV.permanent.demo", type: "localStorage" });
  KIV.localStorage = windowStore();

  /** Page and route of the latest page change. */
  const place = () => changePage.mock.lastCall?.slice(0, 2).filter(Boolean).join(" ");
  const signIn = (user: Partial<UserFields> = {}, sessionid = "s1") =>
    KIV.setSession(sessionid, { userid: 7, ...user });
  return { KIV, changePage, place, sent, signIn };
}
