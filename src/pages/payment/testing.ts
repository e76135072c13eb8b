/*
 * Builds a simulated application for payment page tests, together with sample records and
 * responses. Requests made through `ajaxRest` are logged and answered from queues that the test
 * fills, so no network is used. Alerts, opened pages and stored values end up in plain collections
 * that are returned beside the application. These are the live objects, so a test can add
 * responses or change the route after creation and the next call sees it.
 */
import { vi } from "vitest";
import { constants } from "../../core/constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import type { View } from "../../framework/index.ts";
import { fakeKivWithPageHelpers } from "../../shell/testing.ts";
import type { PayableRecord } from "./payment-types.ts";

/**
 * "lost" stands for a request that got no response; `ajaxRest` turns it into an ERROR envelope
 * instead of rejecting.
 */
type FakeResponse = ResponseEnvelope | "lost";

/**
 * Shared by every test that imports it, so copy it with a spread instead of changing it.
 */
export const appointment: PayableRecord = {
  resid: "12",
  is_pending: 0,
  typologyTitle: "Cardiology",
  activityTitle: "Visit",
  start_date: "14/05/2030",
  startTime: "10:00",
  activityPrice: "50.00",
  online_activityPrice: "45.00",
  payment_required: 1,
  payment_status: 0,
  payment_method: "fake",
  enablePaymentTerm: 0,
};

/**
 * Creates an application on a payment page. `responses` contains the responses for each "METHOD path". They are used
 * in order, and the last one is repeated.
 */
export function createPaymentKiv({
  settings = {},
  members = {},
  query = {},
}: {
  settings?: Record<string, unknown>;
  /**
   * Replaces default members whole. Passing `permanentLocalStorage`, for example, drops all three
   * default methods and disconnects `storedValues`.
   */
  members?: { [Name in keyof Kiv]?: unknown };
  query?: object;
} = {}) {
  // Resets the document, so content left by an earlier test does not remain in the body.
  document.body.innerHTML = '<div id="loading-region" class="qv-hide"></div><main id="main-region"></main>';
  const sentRequests: { call: string; data: Record<string, unknown> }[] = [];
  const responses: Record<string, FakeResponse[]> = {};
  const alerts: AlertOptions[] = [];
  const openedPages: unknown[][] = [];
  // `getCurrentRoute` reads this object on each call, so assigning `page.route` moves the
  // application. User 7 in the route matches the logged user below.
  const page = { route: "payment/pay/12/userid/7" };
  const storedValues: Record<string, unknown> = {};
  // Puts the name before the call's arguments: `changePage("a", 1)` is recorded as `["page", "a",
  // 1]`.
  const recordOpenedPage =
    (name: string) =>
    (...details: unknown[]) =>
      void openedPages.push([name, ...details]);

  const { KIV } = fakeKivWithPageHelpers({
    settings: { currencySymbol: "€", dateFormat: "eu", timeFormat: 24, timeZone: "Europe/Rome", ...settings },
    config: {
      getCurrencySymbol: () => "€",
      isSearchWidgetEnabled: () => true,
      isExternalUserAllowed: () => true,
      isLocalHost: () => false,
      get: () => undefined,
    },
    members: {
      constants,
      querystring: query,
      isLoggedIn: () => true,
      isAdminLoggedIn: () => false,
      isFromKEZ111: () => false,
      isKioskKiv: () => false,
      isAuthModeEnabled: () => false,
      isFromAuthModePayment: () => false,
      fromMobileApp: () => undefined,
      fromBackOffice: () => undefined,
      getLoggedUser: () => ({ isUserCertified: () => true }),
      getLoggedUserId: () => "7",
      getLoggedUserData: () => ({ id: "7", fname: "Ana", lname: "Rossi", lname_2: "Gil", email: "ana@demo.example" }),
      updateLoggedUserDataField: vi.fn(),
      updateLoggedUserData: vi.fn(),
      getCurrentPage: () => "payment",
      getCurrentRoute: () => page.route,
      navigate: () => {},
      getKivPageUrl: () => "https://clinic.example/kiv/index.php",
      clearResponseCacheItemsByJsonFn: () => true,
      removeBeforeLeavingHandler: () => {},
      checkAjaxResponse: (response: ResponseEnvelope) => response,
      getFirstActivePage: () => ({ page: "search" }),
      log: () => {},
      permanentLocalStorage: {
        // Values are kept as they are, without conversion to text.
        get: (key: string) => storedValues[key],
        set: (key: string, value: unknown) => {
          storedValues[key] = value;
        },
        unset: (key: string) => delete storedValues[key],
      },
      goToPrintReservation: recordOpenedPage("appointment"),
      goToMyReservations: recordOpenedPage("list"),
      changePage: recordOpenedPage("page"),
      ajaxRest: async ({ searchPath = "", ajax }: RequestOptions) => {
        const call = `${ajax?.options?.method} ${searchPath}`;
        // Logged before the response is chosen, so lost requests are recorded too. A request
        // without data is logged with an empty object.
        sentRequests.push({ call, data: (ajax?.data ?? {}) as Record<string, unknown> });
        const remainingResponses = responses[call] ?? [];
        // With `[a, b]`, the first call removes and gets `a`, and later calls get `b`, which stays
        // in the queue. A missing or empty queue gives undefined, which becomes a plain OK below.
        const response = remainingResponses.length > 1 ? remainingResponses.shift() : remainingResponses[0];
        return response === "lost"
          ? { result: "ERROR", exception: NO_RESPONSE_EXCEPTION }
          : (response ?? { result: "OK" });
      },
      ...members,
    },
  });
  KIV.alertRegion = {} as Kiv["alertRegion"];
  KIV.mainRegion = {
    show(view: View) {
      this.currentView?.destroy();
      this.currentView = view;
      // The element is attached before `view.show()` runs. Without a main region, the optional
      // call also skips `render()`.
      document.querySelector("#main-region")?.append(view.render().el);
      view.show();
    },
  } as Partial<Kiv["mainRegion"]> as Kiv["mainRegion"];
  KIV.TM.blockLoading = vi.fn();
  KIV.TM.unblockLoading = vi.fn();
  // An alert without options is recorded as an empty object. Clearing does nothing, so `alerts`
  // keeps earlier messages.
  KIV.commands.setHandlers({
    // Ignores messages that are shown only while the patient waits.
    "KIV:alert": (alert) => void (alert?.type !== "info" && alerts.push(alert ?? {})),
    "KIV:clearAlert": () => {},
  });
  // Returns "METHOD path" texts in sending order, repeats included. It matches by prefix, so "P"
  // would select both POST and PUT.
  const getCalls = (method: string) =>
    sentRequests.filter(({ call }) => call.startsWith(method)).map(({ call }) => call);
  return { KIV, responses, sentRequests, getCalls, alerts, openedPages, page, storedValues };
}

export const createOkResponse = (value?: unknown, msg = ""): ResponseEnvelope => ({ result: "OK", msg, return: value });
/**
 * Additional fields are spread last, so they override the appointment's fields and even
 * `payment_status`. The result is a new object, leaving `appointment` unchanged.
 */
export const createPaymentStatusResponse = (payment_status: number, additionalFields: object = {}): ResponseEnvelope =>
  createOkResponse({ results: { ...appointment, payment_status, ...additionalFields } });
export const createErrorResponse = (exception: string, msg = "Refused"): ResponseEnvelope => ({
  result: "ERROR",
  exception,
  msg,
});
