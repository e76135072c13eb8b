import Backbone from "backbone";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { validateForgotOtp } from "../../pages/login/requests.ts";
import { validateStrength } from "../../pages/profile/password/strength.ts";
import { confirmDossierPrivacyRequest, verifyDossierOtpRequest, verifyLoginOtp } from "../../records/user-requests.ts";
import { tellRefusal } from "../../shell/refusals.ts";
import { ConfigModel } from "../config/config.ts";
import type { ResponseEnvelope } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";
import { noteLeftPage } from "../page/left-page.ts";
import { awaitOutcome } from "../page/outcome.ts";
import { fakeKiv, windowStore } from "../testing.ts";
import { answerCheckMembers, HandledException } from "./answer-check.ts";
import { BaseCollection, BaseModel } from "./base-records.ts";
import { checked } from "./certain-answer.ts";
import type { RequestOptions } from "./requests.ts";
import { requestMembers } from "./requests.ts";
import { responseCache } from "./response-cache.ts";
import { createTransport } from "./transport.ts";

const confirm = vi.fn(async () => 1);
const alerts = vi.fn();
let sessionid: string | undefined;
let userid: number | undefined;
let isBackOfficeUser: boolean;
let KIV: Kiv;

beforeEach(() => {
  sessionid = undefined;
  userid = undefined;
  isBackOfficeUser = false;
  alerts.mockReset();
  confirm.mockClear();
  responseCache.clear();
  window.KIV_globals = { dbName: "demo", hostname: "clinic.example" };
  KIV = fakeKiv({
    environment: "production",
    querystring: {},
    state: { networkReachability: true },
    bridge: { dialogs: { confirm } },
    TM: { blockLoading: vi.fn(), unblockLoading: vi.fn(), updateVisibility: vi.fn() },
    localStorage: windowStore(),
    getSessionid: () => sessionid,
    isLoggedIn: () => sessionid !== undefined,
    isOneTimeUser: () => false,
    getLoggedUserId: () => userid,
    isAdminLoggedIn: () => isBackOfficeUser,
    isAuthModeEnabled: () => false,
    isKioskKiv: () => false,
    mainRegion: { currentView: {} },
    getCurrentPage: () => "reservations",
    getCurrentRoute: () => "reservations/print/5",
    resetSession: vi.fn(),
    getLoginData: () => undefined,
    changePage: vi.fn(),
  });
  KIV.config = new ConfigModel(KIV, { lang: "en" });
  Object.assign(KIV, answerCheckMembers(KIV), requestMembers(KIV));
  KIV.commands.setHandlers({ "KIV:alert": alerts, "KIV:alert:danger": alerts });
  Backbone.ajax = createTransport(KIV) as unknown as typeof Backbone.ajax;
});

const answering = (body: unknown, status = 200) => {
  const text = typeof body === "string" ? body : JSON.stringify(body);
  const fetched = vi.fn(async (_address: string, _init: RequestInit) => new Response(text, { status }));
  vi.stubGlobal("fetch", fetched);
  return fetched;
};

const unreachable = () =>
  vi.stubGlobal(
    "fetch",
    vi.fn(async () => {
      throw new TypeError("Failed to fetch");
    }),
  );

const browserIs = (online: boolean) => vi.spyOn(navigator, "onLine", "get").mockReturnValue(online);

const phoneAppOffline = () => {
  vi.spyOn(KIV.config, "isMobileApp").mockReturnValue(true);
  KIV.state.networkReachability = false;
};

const PENDING = "pending";
type Outcome = typeof PENDING | { resolved: unknown } | { rejected: unknown };

/** What the caller has heard by the time that everything which can settle has settled. */
const outcomeOf = (promise: Promise<unknown>): Promise<Outcome> =>
  Promise.race([
    promise.then(
      (resolved): Outcome => ({ resolved }),
      (rejected): Outcome => ({ rejected }),
    ),
    new Promise<Outcome>((resolve) => setTimeout(() => resolve(PENDING), 15)),
  ]);

class Place extends BaseModel<{ id: number; areaid: number; title: string }> {
  override readonly searchPath = "areas/12";
  override getIdFieldName() {
    return "areaid";
  }
}
class Places extends BaseCollection<Place> {
  override readonly searchPath = "areas";
  override get model() {
    return Place;
  }
}

const rest: RequestOptions = { searchPath: "areas/12", ajax: { options: { method: "GET" } } };
const callers = {
  ajax: (options: RequestOptions) => KIV.ajax({ fetch_fn: "search_area", ...options }),
  ajaxRest: (options: RequestOptions) => KIV.ajaxRest({ ...rest, ...options }),
  record: (options: RequestOptions) => new Place().fetch(KIV, options),
  list: (options: RequestOptions) => new Places().fetch(KIV, options),
};
type Caller = keyof typeof callers;

const ok = { result: "OK", return: { id: "12", areaid: "12" } };
const refused = { result: "ERROR", msg: "No" };
const exception = { result: "EXCEPTION", exception: "SOMETHING", msg: "Broken" };
const maintenance = { result: "EXCEPTION", exception: "VELQUIN_SERVICE_NOT_ALLOWED" };
const noAnswer = { resolved: expect.objectContaining({ result: "ERROR", exception: "NO_ANSWER" }) };
const nothing = { resolved: undefined };
const rejected = { rejected: undefined };
const handled = { rejected: expect.any(HandledException) };
const resolved = (answer: ResponseEnvelope | object) => ({ resolved: answer });
const bypass = { bypassCheckResponse: true };
const alone = { handlesNoAnswer: true };
const insist = { preventThrowException: true };

describe("what a caller hears", () => {
  const same = (ajax: unknown, others: unknown) => ({ ajax, ajaxRest: others, record: others, list: others });
  const all = (outcome: unknown) => same(outcome, outcome);

  const connectionLostOnTheWay = () => {
    const online = browserIs(true);
    vi.stubGlobal("fetch", async () => {
      online.mockReturnValue(false);
      throw new TypeError("Failed to fetch");
    });
  };

  const rows: [string, () => unknown, RequestOptions, Record<Caller, unknown>][] = [
    ["an accepted request", () => answering(ok), {}, all(resolved(ok))],
    ["a refusal", () => answering(refused), {}, all(resolved(refused))],
    ["an exception", () => answering(exception), {}, all(PENDING)],
    [
      "an exception, insisting on an end",
      () => answering(exception),
      insist,
      { ajax: rejected, ajaxRest: rejected, record: handled, list: handled },
    ],
    [
      "an exception, examining it alone",
      () => answering(exception),
      bypass,
      { ...all(PENDING), ajaxRest: resolved(exception) },
    ],
    ["maintenance", () => answering(maintenance), {}, same(nothing, resolved(maintenance))],
    ["HTTP error with a refusal", () => answering(refused, 400), {}, same({ rejected: refused }, resolved(refused))],
    ["HTTP error with an exception", () => answering(exception, 500), {}, same({ rejected: exception }, PENDING)],
    [
      "HTTP error with an exception, insisting on an end",
      () => answering(exception, 500),
      insist,
      same({ rejected: exception }, rejected),
    ],
    [
      "HTTP error with an exception, examining it alone",
      () => answering(exception, 500),
      bypass,
      same({ rejected: exception }, resolved(exception)),
    ],
    ["no connection", unreachable, {}, same(rejected, noAnswer)],
    ["no connection, examining it alone", unreachable, bypass, same(rejected, noAnswer)],
    ["an answer that is not JSON", () => answering("<html>Bad gateway</html>"), {}, same(rejected, noAnswer)],
    ["an empty answer", () => answering("", 502), {}, same(rejected, noAnswer)],
    ["an empty answer where one will do", () => answering(""), { acceptsEmptyAnswer: true }, all(resolved({}))],
    ["HTTP error without a word", () => answering("", 502), { acceptsEmptyAnswer: true }, same(rejected, noAnswer)],
    ["a browser offline before sending", () => browserIs(false), {}, same(rejected, noAnswer)],
    ["a connection lost on the way", connectionLostOnTheWay, {}, all(PENDING)],
    ["a connection lost on the way, insisting on an end", connectionLostOnTheWay, insist, same(rejected, noAnswer)],
    ["a phone app offline", phoneAppOffline, {}, all(PENDING)],
    ["a phone app offline, speaking of it alone", phoneAppOffline, alone, same(rejected, noAnswer)],
    ["a connection lost on the way, speaking of it alone", connectionLostOnTheWay, alone, same(rejected, noAnswer)],
    ["an exception behind the page", () => answering(exception), { background: true }, all(resolved(exception))],
  ];
  const cases = rows.flatMap(([situation, arrange, options, outcomes]) =>
    (Object.keys(callers) as Caller[]).map((caller) => ({
      situation,
      caller,
      arrange,
      options,
      outcome: outcomes[caller],
    })),
  );

  it.each(cases)("$caller: $situation", async ({ arrange, caller, options, outcome }) => {
    arrange();
    expect(await outcomeOf(callers[caller](options))).toEqual(outcome);
  });

  const recover = () => validateForgotOtp(KIV, "ana", { key: "", value: null }, "1", awaitOutcome(KIV, { about: "" }));
  it.each<[string, () => unknown, () => Promise<unknown>]>([
    ["the sign-in's code", connectionLostOnTheWay, () => verifyLoginOtp(KIV, 7, "123456")],
    ["a recovery code", connectionLostOnTheWay, () => recover()],
    ["the record's code", connectionLostOnTheWay, () => verifyDossierOtpRequest(KIV, 7, "123456")],
    ["the record's terms", connectionLostOnTheWay, () => confirmDossierPrivacyRequest(KIV, 7)],
    ["a password's check", connectionLostOnTheWay, () => validateStrength(KIV, "quercia-27", "admin")],
    ["the record's terms", () => answering(exception), () => confirmDossierPrivacyRequest(KIV, 7)],
  ])("a form that waits with %s can be used again after a failure", async (_, arrange, send) => {
    arrange();
    expect(await outcomeOf(send())).not.toBe(PENDING);
  });

  it.each([
    ["an unreachable service", unreachable, "Service Not Reachable"],
    ["an answer that is not JSON", () => answering("<html>"), "Service Not Reachable"],
    ["a browser offline before sending", () => browserIs(false), "Network Down"],
    ["a connection lost on the way", connectionLostOnTheWay, "Network Down"],
  ])("tells the person about %s once, with a way on", async (_, arrange, msg) => {
    arrange();
    await outcomeOf(KIV.ajaxRest(rest));
    const alert = { type: "danger", msg, showReloadPage: true, untilOnline: msg === "Network Down" || undefined };
    expect(alerts.mock.calls).toEqual([[alert]]);
  });

  it.each([
    ["an unreachable service", unreachable],
    ["a browser offline before sending", () => browserIs(false)],
    ["a connection lost on the way", connectionLostOnTheWay],
    ["a phone app offline", phoneAppOffline],
  ])("leaves the person in peace with %s when it is asked again and again", async (_, arrange) => {
    arrange();
    await outcomeOf(KIV.ajaxRest({ ...rest, background: true }));
    await new Promise((resolve) => setTimeout(resolve));
    expect([alerts.mock.calls, confirm.mock.calls]).toEqual([[], []]);
  });

  it("touches nothing for an exception behind the page", async () => {
    answering({ result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" });
    await outcomeOf(KIV.ajax({ fetch_fn: "check_recache", background: true }));
    expect([alerts.mock.calls, vi.mocked(KIV.resetSession).mock.calls]).toEqual([[], []]);
  });

  it("keeps the new session when the answer belongs to the one before", async () => {
    sessionid = "old";
    answering({ result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" });
    for (const caller of Object.values(callers)) {
      sessionid = "old";
      const outcome = outcomeOf(caller({}));
      sessionid = "new";
      expect(await outcome).toBe(PENDING);
    }
    expect(KIV.resetSession).not.toHaveBeenCalled();
    await outcomeOf(KIV.ajaxRest(rest));
    expect(KIV.resetSession).toHaveBeenCalledOnce();
  });

  it("keeps the new session also when the caller has the answer checked by itself", async () => {
    sessionid = "old";
    answering({ result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" }, 401);
    const answer = await KIV.ajaxRest({ ...rest, ...bypass });
    sessionid = "new";
    expect(checked(KIV, answer)).toBeUndefined();
    tellRefusal(KIV, answer, "danger");
    expect(KIV.resetSession).not.toHaveBeenCalled();
    sessionid = "old";
    checked(KIV, answer);
    expect(KIV.resetSession).toHaveBeenCalledOnce();
  });

  it("says in the same words that the clinic's system has failed when a page examines the answer by itself", () => {
    tellRefusal(KIV, { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "Timeout" }, "danger");
    tellRefusal(KIV, { result: "ERROR", exception: "VELQUIN_VALIDATION_ERROR", msg: "Too short" }, "danger");
    expect(alerts.mock.calls.map(([alert]) => alert.msg)).toEqual(["Kiv not allowed", "Too short"]);
  });

  it("hides the loading mask whatever comes back", async () => {
    const loading = { enabled: true, replace_main_region: true, options: { text: "Wait" } };
    for (const arrange of [() => answering(ok), () => answering(exception), unreachable]) {
      vi.mocked(KIV.TM.blockLoading).mockClear();
      vi.mocked(KIV.TM.unblockLoading).mockClear();
      arrange();
      await outcomeOf(KIV.ajaxRest({ ...rest, loading }));
      expect(KIV.TM.blockLoading).toHaveBeenCalledExactlyOnceWith(loading.options, true);
      expect(vi.mocked(KIV.TM.unblockLoading).mock.calls[0]).toEqual([true]);
    }
  });
});

describe("a phone app that is offline", () => {
  it.each([
    ["logout", { session: 1, dialogs: 0 }],
    ["start_new_kiv", { session: 0, dialogs: 0 }],
    ["search_user", { session: 0, dialogs: 1 }],
  ])("does not send %s", async (fetch_fn, expected) => {
    phoneAppOffline();
    const fetched = answering(ok);
    await outcomeOf(KIV.ajax({ fetch_fn }));
    expect(fetched).not.toHaveBeenCalled();
    expect(KIV.resetSession).toHaveBeenCalledTimes(expected.session);
    expect(confirm).toHaveBeenCalledTimes(expected.dialogs);
  });
});

describe("what is sent", () => {
  const sent = (fetched: ReturnType<typeof answering>) => {
    const [address = "", init = {}] = fetched.mock.calls[0] ?? [];
    return { address, query: [...new URL(address).searchParams.entries()], init, headers: new Headers(init.headers) };
  };

  it("names the function first, then the defaults, then the data of a GET", async () => {
    sessionid = "s1";
    const fetched = answering(ok);
    await KIV.ajax({ fetch_fn: "search_reviews_data", ajax: { data: { page: 2 } } });
    const { address, query, init } = sent(fetched);
    expect(address).toMatch(/^https:\/\/clinic\.example\/json\.php\?fn=search_reviews_data&dbName=demo&/);
    expect(query.map(([name]) => name)).toEqual(["fn", "dbName", "version", "lang", "sessionid", "client", "page"]);
    // After a reload the cookie alone tells whose session it is.
    expect(init.credentials).toBe("include");
  });

  it("starts without a session id", async () => {
    sessionid = "s1";
    const fetched = answering(ok);
    await KIV.ajax({ fetch_fn: "start_new_kiv" });
    expect(sent(fetched).address).not.toContain("sessionid");
  });

  it("repeats the session and the sign-in token of a POST in the address", async () => {
    const fetched = answering(ok);
    const data = { sessionid: "s2", ots_token: "t&1", user: "Ana Ruiz" };
    await KIV.ajaxRest({ fetch_fn: "login", ajax: { options: { method: "POST" }, data } });
    const { query, init, headers } = sent(fetched);
    expect(query.filter(([name]) => name in data)).toEqual([
      ["sessionid", "s2"],
      ["ots_token", "t&1"],
    ]);
    expect(init).toMatchObject({ method: "POST", body: "sessionid=s2&ots_token=t%261&user=Ana+Ruiz" });
    expect(headers.get("Content-Type")).toBe("application/x-www-form-urlencoded");
  });

  it("addresses a resource, with the bearer unless told otherwise", async () => {
    sessionid = "s1";
    const fetched = answering(ok);
    const request: RequestOptions = { ...rest, searchPath: "reservations", querystring: { userid: 7 } };
    await KIV.ajaxRest(request);
    const { address, query, headers } = sent(fetched);
    expect(address).toMatch(/^https:\/\/clinic\.example\/api\/v3\/demo\/reservations\?userid=7&/);
    expect(query.map(([name]) => name)).toEqual(["userid", "version", "lang", "application", "client"]);
    expect(headers.get("Authorization")).toBe("Bearer s1");
    expect(request.querystring).toEqual({ userid: 7 });

    fetched.mockClear();
    await KIV.ajaxRest(request, false);
    expect(sent(fetched).headers.has("Authorization")).toBe(false);
  });

  it("sends JSON or uploaded form data when asked to", async () => {
    const fetched = answering(ok);
    const options = { method: "PUT", contentType: "application/json" } as const;
    await KIV.ajaxRest({ searchPath: "users/1", ajax: { options, data: { a: [1] } } });
    expect(sent(fetched).init.body).toBe('{"a":[1]}');
    fetched.mockClear();
    const upload = new FormData();
    await KIV.ajaxRest({ searchPath: "users/1", ajax: { options: { method: "POST" }, data: upload } });
    expect(sent(fetched).init.body).toBe(upload);
  });

  it("refuses a request that names nothing or no method", () => {
    const fetched = answering(ok);
    expect(() => KIV.ajaxRest({})).toThrow("You have to pass one parameter between searchPath and fetch_fn");
    const loading = { enabled: true };
    expect(() => KIV.ajaxRest({ searchPath: "users", loading })).toThrow('The "method" parameter is missing.');
    expect(KIV.TM.blockLoading).not.toHaveBeenCalled();
    expect(fetched).not.toHaveBeenCalled();
  });
});

describe("kept answers", () => {
  const areas = (options: RequestOptions = {}) =>
    KIV.ajaxRest({ searchPath: "areas", ajax: { options: { method: "GET" } }, ...options });

  it("serves a catalogue list once fetched, until it is stale, asked for again or dropped", async () => {
    vi.useFakeTimers({ toFake: ["Date"] });
    const fetched = answering(ok);
    const first = await areas();
    first.return = "changed by a page";
    expect(await areas()).toEqual(ok);
    expect(fetched).toHaveBeenCalledTimes(1);
    await areas({ nocache: 1 });
    expect(fetched).toHaveBeenCalledTimes(2);
    vi.setSystemTime(Date.now() + 3_601_000);
    await areas();
    expect(fetched).toHaveBeenCalledTimes(3);
    const [key = ""] = Object.keys(responseCache.entries);
    expect(key).toContain("/areas");
    responseCache.clearItem(key);
    await areas();
    expect(fetched).toHaveBeenCalledTimes(4);
    vi.useRealTimers();
  });

  it("never serves an operator's list to a patient, nor the reverse", async () => {
    isBackOfficeUser = true;
    sessionid = "operator";
    answering({ result: "OK", return: "with hidden entries" });
    await areas();
    isBackOfficeUser = false;
    sessionid = "patient";
    answering({ result: "OK", return: "public" });
    expect((await areas()).return).toBe("public");
    isBackOfficeUser = true;
    sessionid = "operator";
    expect((await areas()).return).toBe("with hidden entries");
  });

  it("keeps no refusal, and nothing that tells of a person", async () => {
    answering(refused);
    await areas();
    answering(ok);
    expect(await areas()).toEqual(ok);
    const stored = localStorage.getItem(responseCache.getLocalStorageKey());
    await areas({ querystring: { user_idnumber: "RNLNNA80A41H501X", prescription_code: "1900A4000000001" } });
    expect(localStorage.getItem(responseCache.getLocalStorageKey())).toBe(stored);
  });

  it("reads nothing that another build has kept", async () => {
    const fetched = answering(ok);
    await areas();
    const key = responseCache.getLocalStorageKey();
    const kept = JSON.parse(localStorage.getItem(key) ?? "");
    localStorage.setItem(key, JSON.stringify({ ...kept, build: "older.js" }));
    await areas();
    expect(fetched).toHaveBeenCalledTimes(2);
  });
});

describe("suggestions of patients", () => {
  it("shows the fields that the clinic chose, and a refusal's message", () => {
    KIV.config.set({ instance: { configs: { usersDynamicSearchFields: "fname, lname,phone" } } });
    const { preProcess } = KIV.getSearchDynamicUsersAjaxObject();
    Object.assign(KIV.TM, { unblockTypeheadLoading: vi.fn() });
    const results = [
      { memberid: 7, fname: "Ana", lname: "Ruiz", phone: "" },
      { memberid: 8, fname: "Leo", social_name: "Lea", lname: "Sun", phone: "12345" },
    ];
    expect(preProcess({ result: "OK", return: { results } })).toEqual([
      { id: 7, text: "Ana  Ruiz" },
      { id: 8, text: "Leo/Lea Sun 12345" },
    ]);
    expect(preProcess(refused as ResponseEnvelope)).toEqual([{ id: "client", text: "No" }]);
  });
});

describe("a failure that comes after the person has left the page", () => {
  const refused = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "No" };

  it.each([
    ["of what the page wanted to show is not told", "GET", true, 0],
    ["of a change is told", "POST", true, 1],
    ["is told while the page stands", "GET", false, 1],
  ] as const)("%s", async (_, method, leaves, told) => {
    for (const fail of [() => answering(refused), unreachable]) {
      alerts.mockClear();
      fail();
      KIV.ajaxRest({ searchPath: "reservations", ajax: { options: { method } } });
      if (leaves) noteLeftPage();
      await new Promise((resolve) => setTimeout(resolve, 10));
      expect(alerts).toHaveBeenCalledTimes(told);
    }
  });
});

describe("a late answer, once somebody else has signed in", () => {
  it.each([
    ["to a change is nobody's", "POST", 8, PENDING],
    ["to a list may be awaited by both", "GET", 8, resolved(ok)],
    ["to a change reaches the same person", "POST", 7, resolved(ok)],
    ["to a change ends what waits for it after a sign-out", "POST", undefined, resolved(ok)],
  ] as const)("%s", async (_, method, next, expected) => {
    answering(ok);
    userid = 7;
    const onWithheld = vi.fn();
    const answer = KIV.ajaxRest({ searchPath: "users/7/children", ajax: { options: { method } }, onWithheld });
    userid = next;
    expect(await outcomeOf(answer)).toEqual(expected);
    expect(onWithheld).toHaveBeenCalledTimes(expected === PENDING ? 1 : 0);
  });
});
