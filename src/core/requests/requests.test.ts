/*
 * Tests how requests travel from four ways of calling the platform, through the transport and a
 * stubbed `fetch`, back to the caller. `beforeEach` builds a new fake `KIV` with the real
 * configuration, request and response-check members, and tests change `sessionid`, `userid` and
 * `isBackOfficeUser` to imitate a change of user. Many tests first arrange the network and then
 * pass the promise to `getResult`, which lets fake time pass and reports a resolved, rejected or
 * still pending result. The stubs have to be in place before the call, because a request checks
 * the connection as soon as it starts.
 */
import Backbone from "backbone";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { validateForgotOtp } from "../../pages/login/requests.ts";
import { fetchPasswordStrength } from "../../pages/profile/password/password-check.ts";
import { confirmDossierPrivacyRequest, verifyDossierOtpRequest, verifyLoginOtp } from "../../records/user-requests.ts";
import { notifyResponseError } from "../../shell/response-errors.ts";
import { sleep } from "../../utilities/promises.ts";
import { ConfigModel } from "../config/config.ts";
import type { Kiv } from "../kiv.ts";
import { markPageAsLeft } from "../page/page-left-check.ts";
import { createRequestContext } from "../page/request-context.ts";
import type { ResponseEnvelope } from "../platform-data.ts";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { sendAppEvents } from "./app-events.ts";
import { BaseCollection, BaseModel } from "./base-records.ts";
import type { RequestOptions } from "./requests.ts";
import { createRequestMembers } from "./requests.ts";
import { responseCache } from "./response-cache.ts";
import { createResponseCheckMembers, HandledException } from "./response-check.ts";
import { createTransport } from "./transport.ts";
import { checkResponseOrUndefined } from "./unchecked-response.ts";

const confirm = vi.fn(async () => 1);
const showAlert = vi.fn();
/**
 * The fake `KIV` reads these variables through functions, so a test can switch the session or user
 * between sending a request and receiving its response.
 */
let sessionid: string | undefined;
let userid: number | undefined;
let isBackOfficeUser: boolean;
let KIV: Kiv;

beforeEach(() => {
  // Retries and cache expiry depend on time. Fake timers skip the waiting, but a promise that
  // needs a timer settles only if the test advances the clock.
  vi.useFakeTimers();
  sessionid = undefined;
  userid = undefined;
  isBackOfficeUser = false;
  showAlert.mockReset();
  // `mockClear` forgets the calls and keeps the implementation, so `confirm` still resolves with
  // 1.
  confirm.mockClear();
  // The cache is shared by the module, so an entry of one test could otherwise answer a request of
  // the next without `fetch`.
  responseCache.clear();
  // The URL tests expect both values: `hostname` as the host, and `dbName` as a parameter of
  // function calls and as a part of REST paths.
  window.KIV_globals = { dbName: "demo", hostname: "clinic.example" };
  KIV = fakeKiv({
    environment: "production",
    querystring: {},
    state: { networkReachability: true },
    bridge: { dialogs: { confirm } },
    TM: { blockLoading: vi.fn(), unblockLoading: vi.fn(), updateVisibility: vi.fn() },
    localStorage: createTestWindowStore(),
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
  // The configuration and the members take `KIV` as their argument, so they are added after the
  // object exists.
  KIV.config = new ConfigModel(KIV, { lang: "en" });
  Object.assign(KIV, createResponseCheckMembers(KIV), createRequestMembers(KIV));
  // Both alert commands end in the same mock, so a count of its calls covers either.
  KIV.commands.setHandlers({ "KIV:alert": showAlert, "KIV:alert:danger": showAlert });
  // Backbone's own sync sends through `Backbone.ajax`. Pointing it at this transport leads such
  // requests to the stubbed `fetch` too. It is set again before a test because the transport is
  // created for one `KIV`.
  Backbone.ajax = createTransport(KIV) as unknown as typeof Backbone.ajax;
});

afterEach(() => void vi.useRealTimers());

const stubResponse = (body: unknown, status = 200) => {
  // Strings are sent as they are, which allows HTML pages and empty bodies. Everything else
  // becomes JSON.
  const text = typeof body === "string" ? body : JSON.stringify(body);
  // Creates a new Response per call, because a body can be read only once and a request may be
  // fetched twice. The mock is returned for counting calls and reading their arguments.
  const fetchMock = vi.fn(async (_url: string, _init: RequestInit) => new Response(text, { status }));
  vi.stubGlobal("fetch", fetchMock);
  return fetchMock;
};

/**
 * Fails like a server that does not answer, and leaves `navigator.onLine` as it is. While that is
 * true, the sender rejects with an undefined body and does not treat the browser as offline.
 */
const stubUnreachablePlatform = () =>
  vi.stubGlobal(
    "fetch",
    vi.fn(async () => {
      throw new TypeError("Failed to fetch");
    }),
  );

const setOnline = (isOnline: boolean) => vi.spyOn(navigator, "onLine", "get").mockReturnValue(isOnline);

/**
 * The browser is online when `sendRequest` checks it and offline once `fetch` has failed. This
 * reaches the sender's handling of failures, whereas `setOnline(false)` alone stops the request
 * before it is sent.
 */
const loseConnectionWhileSending = () => {
  const online = setOnline(true);
  vi.stubGlobal("fetch", async () => {
    online.mockReturnValue(false);
    throw new TypeError("Failed to fetch");
  });
};

/**
 * Before sending, a phone app is judged by `networkReachability` and not by `navigator.onLine`, so
 * both the kind of app and this flag must change.
 */
const setPhoneAppOffline = () => {
  vi.spyOn(KIV.config, "isMobileApp").mockReturnValue(true);
  KIV.state.networkReachability = false;
};

/**
 * A promise cannot be asked for its state. This value stands for a caller that has received
 * nothing, which several rows below expect as the correct outcome.
 */
const PENDING = "pending";
type CallerResult = typeof PENDING | { resolved: unknown } | { rejected: unknown };

/** Lets enough time pass for a second attempt after a lost connection. */
const waitForRetries = () => vi.advanceTimersByTimeAsync(20_000);

/** Returns what the caller has received when everything has had time to settle. */
async function getResult(promise: Promise<unknown>): Promise<CallerResult> {
  let result: CallerResult = PENDING;
  // Both handlers are attached before time advances, so a rejection counts as handled. If neither
  // runs within the 20 seconds of fake time, `result` keeps its first value.
  promise.then(
    (resolved) => {
      result = { resolved };
    },
    (rejected) => {
      result = { rejected };
    },
  );
  await waitForRetries();
  return result;
}

class ClinicLocation extends BaseModel<{ id: number; areaid: number; title: string }> {
  override readonly searchPath = "areas/12";
  override getIdFieldName() {
    return "areaid";
  }
}
class ClinicLocations extends BaseCollection<ClinicLocation> {
  override readonly searchPath = "areas";
  override get model() {
    return ClinicLocation;
  }
}

const restRequest: RequestOptions = { searchPath: "areas/12", ajax: { options: { method: "GET" } } };
/**
 * The entries are functions because `KIV` is replaced before a test. The options of a row are
 * spread last and not merged deeply: a row with `ajax: { options: { method: "POST" } }` replaces
 * the whole `ajax` of `restRequest`.
 */
const callers = {
  "KIV.ajax": (options: RequestOptions) => KIV.ajax({ fetch_fn: "search_area", ...options }),
  "KIV.ajaxRest": (options: RequestOptions) => KIV.ajaxRest({ ...restRequest, ...options }),
  "BaseModel.fetch": (options: RequestOptions) => new ClinicLocation().fetch(KIV, options),
  "BaseCollection.fetch": (options: RequestOptions) => new ClinicLocations().fetch(KIV, options),
};
type Caller = keyof typeof callers;

const ok = { result: "OK", return: { id: "12", areaid: "12" } };
const refused = { result: "ERROR", msg: "No" };
const exception = { result: "EXCEPTION", exception: "SOMETHING", msg: "Broken" };
const maintenance = { result: "EXCEPTION", exception: "VELQUIN_SERVICE_NOT_ALLOWED" };
/**
 * A missing answer is expected as an ordinary resolved response, so these callers can handle it
 * like a refusal.
 */
const noResponse = { resolved: expect.objectContaining({ result: "ERROR", exception: "NO_ANSWER" }) };
const noResult = { resolved: undefined };
const rejected = { rejected: undefined };
const handledException = { rejected: expect.any(HandledException) };
const createResolved = (response: ResponseEnvelope | object) => ({ resolved: response });
const bypassCheckOptions = { bypassCheckResponse: true };
const handlesNoResponseOptions = { handlesNoResponse: true };
const rejectOptions = { preventThrowException: true };

describe("a request", () => {
  // `KIV.ajax` often ends differently from the other three, which share one result in nearly all
  // rows. After a refusal with the HTTP status 400, for example, it rejects with the body, while
  // the others resolve with it.
  const createExpectedResults = (ajaxResult: unknown, otherResults: unknown) => ({
    "KIV.ajax": ajaxResult,
    "KIV.ajaxRest": otherResults,
    "BaseModel.fetch": otherResults,
    "BaseCollection.fetch": otherResults,
  });
  const createSameResultForAll = (result: unknown) => createExpectedResults(result, result);

  // A row holds the situation, a function that arranges it, the request options and the result for
  // the four callers. The arranging is a function so that it runs inside the test, after
  // `beforeEach`. Several rows differ in one option or status to show its effect: a plain
  // exception leaves the callers pending, with `preventThrowException` they get a rejection, and
  // with `background` they get the exception itself.
  const rows: [string, () => unknown, RequestOptions, Record<Caller, unknown>][] = [
    ["after an accepted request", () => stubResponse(ok), {}, createSameResultForAll(createResolved(ok))],
    ["after a refusal", () => stubResponse(refused), {}, createSameResultForAll(createResolved(refused))],
    ["after an exception", () => stubResponse(exception), {}, createSameResultForAll(PENDING)],
    [
      "after an exception with the option preventThrowException",
      () => stubResponse(exception),
      rejectOptions,
      {
        "KIV.ajax": rejected,
        "KIV.ajaxRest": rejected,
        "BaseModel.fetch": handledException,
        "BaseCollection.fetch": handledException,
      },
    ],
    [
      "after an exception with the option bypassCheckResponse",
      () => stubResponse(exception),
      bypassCheckOptions,
      { ...createSameResultForAll(PENDING), "KIV.ajaxRest": createResolved(exception) },
    ],
    [
      "during maintenance",
      () => stubResponse(maintenance),
      {},
      createExpectedResults(noResult, createResolved(maintenance)),
    ],
    [
      "after a refusal with the HTTP status 400",
      () => stubResponse(refused, 400),
      {},
      createExpectedResults({ rejected: refused }, createResolved(refused)),
    ],
    [
      "after an exception with the HTTP status 500",
      () => stubResponse(exception, 500),
      {},
      createExpectedResults({ rejected: exception }, PENDING),
    ],
    [
      "after an exception with the HTTP status 500 and the option preventThrowException",
      () => stubResponse(exception, 500),
      rejectOptions,
      createExpectedResults({ rejected: exception }, rejected),
    ],
    [
      "after an exception with the HTTP status 500 and the option bypassCheckResponse",
      () => stubResponse(exception, 500),
      bypassCheckOptions,
      createExpectedResults({ rejected: exception }, createResolved(exception)),
    ],
    ["if the platform cannot be reached", stubUnreachablePlatform, {}, createExpectedResults(rejected, noResponse)],
    [
      "if the platform cannot be reached, with the option bypassCheckResponse",
      stubUnreachablePlatform,
      bypassCheckOptions,
      createExpectedResults(rejected, noResponse),
    ],
    [
      "after a response that is not JSON",
      () => stubResponse("<html>Bad gateway</html>"),
      {},
      createExpectedResults(rejected, noResponse),
    ],
    [
      "after an empty response with the HTTP status 502",
      () => stubResponse("", 502),
      {},
      createExpectedResults(rejected, noResponse),
    ],
    [
      "after an empty response with the option acceptsEmptyResponse",
      () => stubResponse(""),
      { acceptsEmptyResponse: true },
      createSameResultForAll(createResolved({})),
    ],
    [
      "after an empty response with the HTTP status 502 and the option acceptsEmptyResponse",
      () => stubResponse("", 502),
      { acceptsEmptyResponse: true },
      createExpectedResults(rejected, noResponse),
    ],
    ["in a browser that is offline", () => setOnline(false), {}, createExpectedResults(rejected, noResponse)],
    [
      "if the connection is lost while sending",
      loseConnectionWhileSending,
      {},
      createExpectedResults(rejected, noResponse),
    ],
    [
      "if the connection is lost while sending a change",
      loseConnectionWhileSending,
      { ajax: { options: { method: "POST" } } },
      createSameResultForAll(PENDING),
    ],
    [
      "if the connection is lost while sending, with the option preventThrowException",
      loseConnectionWhileSending,
      rejectOptions,
      createExpectedResults(rejected, noResponse),
    ],
    ["in a phone app that is offline", setPhoneAppOffline, {}, createSameResultForAll(PENDING)],
    [
      "in a phone app that is offline, with the option handlesNoResponse",
      setPhoneAppOffline,
      handlesNoResponseOptions,
      createExpectedResults(rejected, noResponse),
    ],
    [
      "if the connection is lost while sending, with the option handlesNoResponse",
      loseConnectionWhileSending,
      handlesNoResponseOptions,
      createExpectedResults(rejected, noResponse),
    ],
    [
      "after an exception of a background request",
      () => stubResponse(exception),
      { background: true },
      createSameResultForAll(createResolved(exception)),
    ],
  ];
  // Makes one test per row and caller, so 24 rows and 4 callers give 96 tests and a failure names
  // both. `Object.keys` returns plain strings, hence the cast to `Caller`.
  const cases = rows.flatMap(([situation, arrange, options, expectedResults]) =>
    (Object.keys(callers) as Caller[]).map(
      (caller) => [caller, situation, arrange, options, expectedResults[caller]] as const,
    ),
  );

  it.each(cases)(
    "gives the callers of %s the expected result %s",
    async (caller, _, arrange, options, expectedResult) => {
      arrange();
      expect(await getResult(callers[caller](options))).toEqual(expectedResult);
    },
  );

  // The request context is created when the test runs, since `KIV` has no value yet while the
  // table below is built.
  const sendRecoveryCode = () =>
    validateForgotOtp(KIV, "ana", { key: "", value: null }, "1", createRequestContext(KIV, { subjectName: "" }));
  // By default the sender leaves the promise of a change pending after a lost connection, and a
  // form that waits for it would stay locked. The rows call the functions that the forms use,
  // which have to settle nevertheless.
  it.each<[string, string, () => unknown, () => Promise<unknown>]>([
    ["a lost connection", "the login code", loseConnectionWhileSending, () => verifyLoginOtp(KIV, 7, "123456")],
    ["a lost connection", "a recovery code", loseConnectionWhileSending, () => sendRecoveryCode()],
    [
      "a lost connection",
      "the health record's code",
      loseConnectionWhileSending,
      () => verifyDossierOtpRequest(KIV, 7, "123456"),
    ],
    [
      "a lost connection",
      "the health record's terms",
      loseConnectionWhileSending,
      () => confirmDossierPrivacyRequest(KIV, 7),
    ],
    [
      "a lost connection",
      "a new password",
      loseConnectionWhileSending,
      () => fetchPasswordStrength(KIV, "quercia-27", "admin"),
    ],
    [
      "an exception",
      "the health record's terms",
      () => stubResponse(exception),
      () => confirmDossierPrivacyRequest(KIV, 7),
    ],
  ])("after %s, the form for %s can be used again", async (_failure, _subject, arrange, send) => {
    arrange();
    // Whether the form gets a response or a rejection does not matter here, as long as it gets
    // something.
    expect(await getResult(send())).not.toBe(PENDING);
  });

  it.each([
    ["an unreachable service", stubUnreachablePlatform, "Service Not Reachable"],
    ["a response that is not JSON", () => stubResponse("<html>"), "Service Not Reachable"],
    ["a browser that is offline", () => setOnline(false), "Network Down"],
    ["a connection lost while sending", loseConnectionWhileSending, "Network Down"],
  ])("shows one alert about %s, with a button to reload", async (_, arrange, msg) => {
    arrange();
    await getResult(KIV.ajaxRest(restRequest));
    // `untilOnline` is expected to be true for "Network Down". For the other message the
    // expression gives undefined, and `toEqual` treats such a property like a missing one.
    const alert = { type: "danger", msg, showReloadPage: true, untilOnline: msg === "Network Down" || undefined };
    // Comparing the complete list of calls also fails on a second alert, for example one per
    // attempt.
    expect(showAlert.mock.calls).toEqual([[alert]]);
  });

  it.each([
    ["an unreachable service", stubUnreachablePlatform],
    ["a browser that is offline", () => setOnline(false)],
    ["a connection lost while sending", loseConnectionWhileSending],
    ["a phone app that is offline", setPhoneAppOffline],
  ])("shows no alert about %s if it runs in the background", async (_, arrange) => {
    arrange();
    await getResult(KIV.ajaxRest({ ...restRequest, background: true }));
    // A phone app reports a lost connection through the dialog `confirm` and a browser through an
    // alert, so both have to stay silent.
    expect([showAlert.mock.calls, confirm.mock.calls]).toEqual([[], []]);
  });

  it("keeps the session after an exception of a background request", async () => {
    // The same exception resets the session if the request does not run in the background, as a
    // later test shows.
    stubResponse({ result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" });
    await getResult(KIV.ajax({ fetch_fn: "check_recache", background: true }));
    expect([showAlert.mock.calls, vi.mocked(KIV.resetSession).mock.calls]).toEqual([[], []]);
  });

  it.each([
    ["an exception", () => stubResponse({ result: "EXCEPTION", exception: "HTTP_METHOD_NOT_IMPLEMENTED" })],
    ["a 404 page", () => stubResponse("<h1>Not Found</h1>", 404)],
  ])("keeps the session if the platform refuses an optional request with %s", async (_, arrange) => {
    arrange();
    // The promise is awaited without advancing the clock. A second attempt after a delay would
    // therefore make this test time out.
    const response = await KIV.ajaxRest({ ...restRequest, isOptional: true });
    expect(response).toEqual({ result: "ERROR", msg: "Something Went Wrong" });
    expect([showAlert.mock.calls, vi.mocked(KIV.resetSession).mock.calls]).toEqual([[], []]);
  });

  // Counterpart of the test above. The plain refusal needs three things together: the option, the
  // status 404 and a request that is no change. Each row misses one of them, and the HTML page
  // then counts as no response.
  it.each([
    ["an error page of a proxy", 502, { isOptional: true }],
    ["a page with the HTTP status 200", 200, { isOptional: true }],
    ["a 404 page after a change", 404, { isOptional: true, ajax: { options: { method: "DELETE" } } }],
    ["a 404 page for a request that every platform offers", 404, {}],
  ] as const)("treats %s like a lost response", async (_, status, options) => {
    stubResponse("<h1>Error</h1>", status);
    expect(await getResult(KIV.ajaxRest({ ...restRequest, ...options }))).toEqual(noResponse);
  });

  it("keeps the new session if a response reports the end of the previous one", async () => {
    sessionid = "old";
    stubResponse({ result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" });
    for (const caller of Object.values(callers)) {
      sessionid = "old";
      // The request starts in the session "old", and its response is handled in the session "new".
      // The caller gets nothing, since the exception concerns a session that has already been
      // replaced.
      const resultPromise = getResult(caller({}));
      sessionid = "new";
      expect(await resultPromise).toBe(PENDING);
    }
    expect(KIV.resetSession).not.toHaveBeenCalled();
    // Without a change of session the same exception does reset it, so the expectation above
    // cannot hold merely because the exception is ignored.
    await getResult(KIV.ajaxRest(restRequest));
    expect(KIV.resetSession).toHaveBeenCalledOnce();
  });

  it("keeps the new session also if the caller checks a response to the previous one later", async () => {
    sessionid = "old";
    stubResponse({ result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" }, 401);
    const response = await KIV.ajaxRest({ ...restRequest, ...bypassCheckOptions });
    sessionid = "new";
    // The check gets no session as an argument, so the session that the exception belongs to has
    // to be found through the response itself.
    expect(checkResponseOrUndefined(KIV, response)).toBeUndefined();
    notifyResponseError(KIV, response, "danger");
    expect(KIV.resetSession).not.toHaveBeenCalled();
    // With the first session back, the same response object ends it. This shows that the earlier
    // silence came from the comparison of sessions.
    sessionid = "old";
    checkResponseOrUndefined(KIV, response);
    expect(KIV.resetSession).toHaveBeenCalledOnce();
  });

  it("notifyResponseError shows a general message if the clinic's system has failed, otherwise the platform's message", () => {
    notifyResponseError(KIV, { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "Timeout" }, "danger");
    notifyResponseError(KIV, { result: "ERROR", exception: "VELQUIN_VALIDATION_ERROR", msg: "Too short" }, "danger");
    expect(showAlert.mock.calls.map(([alert]) => alert.msg)).toEqual(["Kiv not allowed", "Too short"]);
  });

  it("hides the loading mask after every response", async () => {
    const loading = { enabled: true, replace_main_region: true, options: { text: "Wait" } };
    for (const arrange of [() => stubResponse(ok), () => stubResponse(exception), stubUnreachablePlatform]) {
      // The three situations share one test, and `beforeEach` does not run inside the loop, so the
      // calls have to be forgotten here.
      vi.mocked(KIV.TM.blockLoading).mockClear();
      vi.mocked(KIV.TM.unblockLoading).mockClear();
      arrange();
      await getResult(KIV.ajaxRest({ ...restRequest, loading }));
      expect(KIV.TM.blockLoading).toHaveBeenCalledExactlyOnceWith(loading.options, true);
      // Looks at the first call and not at the number of calls, so repeated unblocking is allowed.
      // The argument must be the `replace_main_region` with which the page was blocked.
      expect(vi.mocked(KIV.TM.unblockLoading).mock.calls[0]).toEqual([true]);
    }
  });
});

describe("a phone app that is offline", () => {
  it("shows no dialog about an event that the platform only logs", async () => {
    setPhoneAppOffline();
    // The call is not awaited, so the test waits long enough for a dialog that would appear late.
    sendAppEvents(KIV, { eventType: 6 });
    await waitForRetries();
    expect(confirm).not.toHaveBeenCalled();
  });

  // Offline, `logout` still ends the session on the device, `start_new_kiv` does nothing, and an
  // ordinary request tells the user. The numbers are the expected calls of `resetSession` and
  // `confirm`.
  it.each([
    ["logout", { session: 1, dialogs: 0 }],
    ["start_new_kiv", { session: 0, dialogs: 0 }],
    ["search_user", { session: 0, dialogs: 1 }],
  ])("does not send the request %s", async (fetch_fn, expected) => {
    setPhoneAppOffline();
    const fetchMock = stubResponse(ok);
    await getResult(KIV.ajax({ fetch_fn }));
    expect(fetchMock).not.toHaveBeenCalled();
    expect(KIV.resetSession).toHaveBeenCalledTimes(expected.session);
    expect(confirm).toHaveBeenCalledTimes(expected.dialogs);
  });
});

it.each([
  ["renews an expired session", "VELQUIN_NOT_LOGGED_IN", 1],
  ["keeps the session if the platform does not offer a request", "HTTP_METHOD_NOT_IMPLEMENTED", 0],
])("the phone app %s", async (_, code, expectedLogins) => {
  // Uses a new id in each case, because a session is renewed only once.
  sessionid = code;
  const doLogin = vi.fn(async () => true);
  // Replaces the `getLoginData` of `beforeEach`, which returns undefined, so that there is a user
  // who can be signed in again.
  Object.assign(KIV, {
    LM: { doLogin },
    getLoginData: () => ({ user: "ana" }),
    getLoginDataWithPassword: async () => ({ user: "ana", password: "quercia-27" }),
  });
  stubResponse({ result: "EXCEPTION", exception: code });
  await KIV.ajaxRest({ ...restRequest, background: true });
  expect(doLogin).toHaveBeenCalledTimes(expectedLogins);
});

describe("a request without a response", () => {
  // The first call fails after `waitMs` of fake time, and later calls fall back to the accepted
  // response. A second attempt is therefore visible both in the number of calls and in the result.
  const loseFirstResponse = (waitMs = 0) => {
    const fetchMock = stubResponse(ok);
    fetchMock.mockImplementationOnce(async () => {
      await sleep(waitMs);
      throw new TypeError("Failed to fetch");
    });
    return fetchMock;
  };
  const get = { options: { method: "GET" } } as const;

  // The number is the expected count of `fetch` calls, 2 if the lost request is repeated. The
  // method alone does not decide this: three rows use GET for something that must not happen
  // twice, and a search that is sent with POST is not repeated either.
  it.each<[string, RequestOptions, number]>([
    ["a REST path", { searchPath: "users/7", ajax: get }, 2],
    ["the first free day", { searchPath: "availabilities/_firstdate", ajax: get }, 2],
    ["a search function", { fetch_fn: "search_reviews_data" }, 2],
    ["a new code for the health record", { searchPath: "users/7/_dossier_otp", ajax: get }, 1],
    ["a new password for documents", { fetch_fn: "request_downloads", options: get.options }, 1],
    ["a changed booking", { fetch_fn: "replace_reservation", options: get.options }, 1],
    ["a new appointment", { searchPath: "reservations", ajax: { options: { method: "POST" } } }, 1],
    ["a search function that is called with POST", { fetch_fn: "search_user", options: { method: "POST" } }, 1],
  ])("is sent again only if it reads data: %s", async (_, request, expectedCount) => {
    const fetchMock = loseFirstResponse();
    // Rows with `fetch_fn` and no `searchPath` go to the function API, although they are sent with
    // `ajaxRest`.
    const result = await getResult(KIV.ajaxRest(request));
    expect(fetchMock).toHaveBeenCalledTimes(expectedCount);
    expect(result).toEqual(expectedCount === 2 ? createResolved(ok) : noResponse);
  });

  it("is not sent again if it took more than ten seconds", async () => {
    // One millisecond above the limit. `getResult` lets 20 seconds pass, so nearly ten remain in
    // which an unwanted second attempt would show.
    const fetchMock = loseFirstResponse(10_001);
    expect(await getResult(KIV.ajaxRest(restRequest))).toEqual(noResponse);
    expect(fetchMock).toHaveBeenCalledTimes(1);
  });

  it.each([
    ["as soon as the device is online", 3000],
    ["after six seconds, if the device is still offline", 7000],
  ])("is sent again %s", async (_, offlineMs) => {
    const fetchMock = loseFirstResponse();
    const response = KIV.ajaxRest(restRequest);
    // The device goes offline after the request has started. If it were offline before, the sender
    // would reject without calling `fetch`.
    const online = setOnline(false);
    setTimeout(() => online.mockReturnValue(true), offlineMs);
    // Stops one millisecond before the second attempt is due: at 2999 if the device is online
    // again after 3000, and at 5999 if it stays offline until 7000, where the limit of 6000
    // applies.
    await vi.advanceTimersByTimeAsync(Math.min(offlineMs, 6000) - 1);
    expect(fetchMock).toHaveBeenCalledTimes(1);
    // In the second case the repeated request goes out while `navigator.onLine` is still false,
    // and the stubbed `fetch` answers nevertheless.
    expect(await getResult(response)).toEqual(createResolved(ok));
  });
});

describe("the transport", () => {
  const getSentRequest = (fetchMock: ReturnType<typeof stubResponse>) => {
    // Reads the first call, so a test that sends a second request has to clear the mock in
    // between. If nothing was sent, `new URL` throws below and the test fails.
    const [url = "", init = {}] = fetchMock.mock.calls[0] ?? [];
    // The list of pairs keeps the order and duplicates of the parameters, which a plain object
    // would lose. `Headers` makes the names independent of upper and lower case.
    return { url, query: [...new URL(url).searchParams.entries()], init, headers: new Headers(init.headers) };
  };

  it("begins the query of a GET request with the function, followed by the default parameters and the data", async () => {
    sessionid = "s1";
    const fetchMock = stubResponse(ok);
    await KIV.ajax({ fetch_fn: "search_reviews_data", ajax: { data: { page: 2 } } });
    const { url, query, init } = getSentRequest(fetchMock);
    expect(url).toMatch(/^https:\/\/clinic\.example\/json\.php\?fn=search_reviews_data&dbName=demo&/);
    // Compares the complete order of names: `page` comes from the caller's data and stands last,
    // after the defaults.
    expect(query.map(([name]) => name)).toEqual(["fn", "dbName", "version", "lang", "sessionid", "client", "page"]);
    // After a reload only the cookie identifies the session.
    expect(init.credentials).toBe("include");
  });

  it("sends no session id with the start request", async () => {
    // A session exists, so its absence from the URL is due to the start request and not to a
    // missing value.
    sessionid = "s1";
    const fetchMock = stubResponse(ok);
    await KIV.ajax({ fetch_fn: "start_new_kiv" });
    expect(getSentRequest(fetchMock).url).not.toContain("sessionid");
  });

  it("repeats the session and the sign-in token of a POST in the URL", async () => {
    const fetchMock = stubResponse(ok);
    // The "&" in the token and the space in the name show that values are encoded: the body
    // contains `t%261` and `Ana+Ruiz`, while reading the query gives back `t&1`.
    const data = { sessionid: "s2", ots_token: "t&1", user: "Ana Ruiz" };
    await KIV.ajaxRest({ fetch_fn: "login", ajax: { options: { method: "POST" }, data } });
    const { query, init, headers } = getSentRequest(fetchMock);
    // The filter keeps any name that occurs in `data`, so the test would also fail if `user` were
    // repeated in the URL.
    expect(query.filter(([name]) => name in data)).toEqual([
      ["sessionid", "s2"],
      ["ots_token", "t&1"],
    ]);
    expect(init).toMatchObject({ method: "POST", body: "sessionid=s2&ots_token=t%261&user=Ana+Ruiz" });
    expect(headers.get("Content-Type")).toBe("application/x-www-form-urlencoded");
  });

  it("sends a REST request with the bearer token unless disabled", async () => {
    sessionid = "s1";
    const fetchMock = stubResponse(ok);
    const request: RequestOptions = { ...restRequest, searchPath: "reservations", querystring: { userid: 7 } };
    await KIV.ajaxRest(request);
    const { url, query, headers } = getSentRequest(fetchMock);
    expect(url).toMatch(/^https:\/\/clinic\.example\/api\/v3\/demo\/reservations\?userid=7&/);
    // The session is not among the names, because a REST request carries it in the `Authorization`
    // header.
    expect(query.map(([name]) => name)).toEqual(["userid", "version", "lang", "application", "client"]);
    expect(headers.get("Authorization")).toBe("Bearer s1");
    // The defaults end up in the copy that `formatRestOptions` makes, so a caller can send the
    // same request object again, as happens below.
    expect(request.querystring).toEqual({ userid: 7 });

    fetchMock.mockClear();
    // The second argument reaches the transport as `insertAuthBearer`.
    await KIV.ajaxRest(request, false);
    expect(getSentRequest(fetchMock).headers.has("Authorization")).toBe(false);
  });

  it("sends JSON or uploaded form data when asked to", async () => {
    const fetchMock = stubResponse(ok);
    const options = { method: "PUT", contentType: "application/json" } as const;
    await KIV.ajaxRest({ searchPath: "users/1", ajax: { options, data: { a: [1] } } });
    expect(getSentRequest(fetchMock).init.body).toBe('{"a":[1]}');
    fetchMock.mockClear();
    const upload = new FormData();
    await KIV.ajaxRest({ searchPath: "users/1", ajax: { options: { method: "POST" }, data: upload } });
    // `toBe` requires the same FormData object. When `fetch` gets it unchanged, the browser can
    // write the multipart content type with its boundary.
    expect(getSentRequest(fetchMock).init.body).toBe(upload);
  });

  it("throws if a request has no function, path or method", () => {
    const fetchMock = stubResponse(ok);
    // These errors are thrown at once and not as rejections, so the call has to be wrapped in a
    // function.
    expect(() => KIV.ajaxRest({})).toThrow("You have to pass one parameter between searchPath and fetch_fn");
    const loading = { enabled: true };
    expect(() => KIV.ajaxRest({ searchPath: "users", loading })).toThrow('The "method" parameter is missing.');
    // The options are formatted before the loading mask is shown. In the other order the error
    // would leave the page blocked, because the code that removes the mask would not be reached.
    expect(KIV.TM.blockLoading).not.toHaveBeenCalled();
    expect(fetchMock).not.toHaveBeenCalled();
  });
});

describe("the response cache", () => {
  const fetchAreas = (options: RequestOptions = {}) =>
    KIV.ajaxRest({ searchPath: "areas", ajax: { options: { method: "GET" } }, ...options });

  it("returns a cached list until it expires, is deleted or must be fetched again", async () => {
    const fetchMock = stubResponse(ok);
    const firstResponse = await fetchAreas();
    // Changes the object that the first caller has received. The next comparison with `ok` fails
    // if the cache hands out that same object instead of a copy.
    firstResponse.return = "changed by a page";
    expect(await fetchAreas()).toEqual(ok);
    expect(fetchMock).toHaveBeenCalledTimes(1);
    // `nocache` skips the stored response, so the count rises to 2 although the entry has not
    // expired.
    await fetchAreas({ nocache: 1 });
    expect(fetchMock).toHaveBeenCalledTimes(2);
    // One hour and one second later the entry has to count as expired. This moves the date without
    // running any timers.
    vi.setSystemTime(Date.now() + 3_601_000);
    await fetchAreas();
    expect(fetchMock).toHaveBeenCalledTimes(3);
    // The cache was cleared before the test and only this list was fetched, so the first key
    // belongs to it.
    const [key = ""] = Object.keys(responseCache.entries);
    expect(key).toContain("/areas");
    responseCache.clearItem(key);
    await fetchAreas();
    expect(fetchMock).toHaveBeenCalledTimes(4);
  });

  it("never returns an operator's list to a patient, nor a patient's to an operator", async () => {
    isBackOfficeUser = true;
    sessionid = "operator";
    stubResponse({ result: "OK", return: "with hidden entries" });
    await fetchAreas();
    isBackOfficeUser = false;
    sessionid = "patient";
    stubResponse({ result: "OK", return: "public" });
    expect((await fetchAreas()).return).toBe("public");
    isBackOfficeUser = true;
    sessionid = "operator";
    // The stubbed platform now answers "public", so the operator's list can come only from the
    // cache. The patient's request must not have overwritten it.
    expect((await fetchAreas()).return).toBe("with hidden entries");
  });

  it("caches no refusals and no requests with personal data", async () => {
    stubResponse(refused);
    await fetchAreas();
    stubResponse(ok);
    // A cached refusal would be returned here instead of the new response.
    expect(await fetchAreas()).toEqual(ok);
    // The stored text is compared before and after the request, so personal data would show
    // whether it were saved in a key or in an entry.
    const storedCache = localStorage.getItem(responseCache.getLocalStorageKey());
    await fetchAreas({ querystring: { user_idnumber: "RNLNNA80A41H501X", prescription_code: "1900A4000000001" } });
    expect(localStorage.getItem(responseCache.getLocalStorageKey())).toBe(storedCache);
  });

  it("ignores responses that another build has cached", async () => {
    const fetchMock = stubResponse(ok);
    await fetchAreas();
    const key = responseCache.getLocalStorageKey();
    const storedCache = JSON.parse(localStorage.getItem(key) ?? "");
    // Changes nothing but the build in the stored cache. The second call of `fetch` shows that the
    // entry is no longer used, and that the local storage is consulted and not just a copy in
    // memory.
    localStorage.setItem(key, JSON.stringify({ ...storedCache, build: "older.js" }));
    await fetchAreas();
    expect(fetchMock).toHaveBeenCalledTimes(2);
  });
});

describe("suggestions of patients", () => {
  it("show the fields that the clinic has configured, or the message of a refusal", () => {
    // The list has a space after one comma and none after the other, and both forms have to yield
    // the names of the fields.
    KIV.config.set({ instance: { configs: { usersDynamicSearchFields: "fname, lname,phone" } } });
    const { preProcess } = KIV.getSearchDynamicUsersAjaxObject();
    // The fake `TM` from `beforeEach` lacks this method.
    Object.assign(KIV.TM, { unblockTypeheadLoading: vi.fn() });
    const results = [
      { memberid: 7, fname: "Ana", lname: "Ruiz", phone: "" },
      { memberid: 8, fname: "Leo", social_name: "Lea", lname: "Sun", phone: "12345" },
    ];
    // An empty phone number leaves no space at the end, and a `social_name` follows the first name
    // after a slash. Without one, the expected text has two spaces between the names.
    expect(preProcess({ result: "OK", return: { results } })).toEqual([
      { id: 7, text: "Ana  Ruiz" },
      { id: 8, text: "Leo/Lea Sun 12345" },
    ]);
    // A refusal has no results, so its message becomes the single entry of the list, with an id
    // that cannot be confused with a member's number.
    expect(preProcess(refused as ResponseEnvelope)).toEqual([{ id: "client", text: "No" }]);
  });
});

describe("the alert about a failed request", () => {
  const failedResponse = { result: "EXCEPTION", exception: "PROVIDER_EXCEPTION", msg: "No" };

  // A failed change still concerns the user on the next page, whereas the data of a page that was
  // left is no longer needed.
  it.each([
    ["is not shown for a GET request after a page change", "GET", true, 0],
    ["is shown for a change, also after a page change", "POST", true, 1],
    ["is shown if the user is still on the page", "GET", false, 1],
  ] as const)("%s", async (_, method, leavesPage, alertCount) => {
    // `loseConnectionWhileSending` comes last because it leaves the browser offline. A situation
    // after it would be stopped before sending.
    for (const stubFailure of [
      () => stubResponse(failedResponse),
      stubUnreachablePlatform,
      loseConnectionWhileSending,
    ]) {
      showAlert.mockClear();
      stubFailure();
      // Not awaited, because the promise may stay pending. The sender starts to watch for a page
      // change within this call, so the page has to be left after it.
      KIV.ajaxRest({ searchPath: "reservations", ajax: { options: { method } } });
      if (leavesPage) markPageAsLeft();
      await waitForRetries();
      expect(showAlert).toHaveBeenCalledTimes(alertCount);
    }
  });
});

describe("a late response", () => {
  // The request is sent by the user 7. A change is discarded if another id is signed in when the
  // response arrives, but undefined, as after a sign-out, does not count as another user.
  it.each([
    ["is discarded for a change if another user has signed in", "POST", 8, PENDING],
    ["is returned for a GET request if another user has signed in", "GET", 8, createResolved(ok)],
    ["is returned if the same user has signed in again", "POST", 7, createResolved(ok)],
    ["is returned for a change after a sign-out", "POST", undefined, createResolved(ok)],
  ] as const)("%s", async (_, method, nextUserid, expected) => {
    stubResponse(ok);
    userid = 7;
    const onResponseDiscarded = vi.fn();
    const responsePromise = KIV.ajaxRest({
      searchPath: "users/7/children",
      ajax: { options: { method } },
      onResponseDiscarded,
    });
    // The sender has already read the id 7 during the call, so this assignment affects just the
    // comparison when the response arrives.
    userid = nextUserid;
    expect(await getResult(responsePromise)).toEqual(expected);
    // The callback takes the place of the result that the caller does not get, so it has to run
    // once in the discarded case and not at all in the others.
    expect(onResponseDiscarded).toHaveBeenCalledTimes(expected === PENDING ? 1 : 0);
  });
});
