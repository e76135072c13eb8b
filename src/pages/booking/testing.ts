/*
 * Builds a simulated app for booking tests, with a scripted backend in place of the network.
 * `createBookingKiv` answers requests from `responses` and records them, `createStoreWithSlots`
 * starts a search on top of it, and `openSummary` combines both and shows the summary. The page
 * state, user fields, responses and recorded requests are shared, mutable objects, so a test can
 * change or read them at any time. `openSummary` and its helpers wait by advancing fake time, so
 * `installFakeTimers` has to be called in the test file first.
 */
import { afterEach, beforeEach, vi } from "vitest";
import type { Kiv } from "../../core/kiv.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { NO_RESPONSE_EXCEPTION } from "../../core/requests/requests.ts";
import { StorageModel } from "../../core/storage/key-value-store.ts";
import type { SharedValues } from "../../core/storage/stored-values.ts";
import type { Availability } from "../../scheduling/slot.ts";
import { type AvailabilitiesStore, loadAvailabilitiesSearch } from "../../scheduling/store/index.ts";
import { createSlot, createSlotResponse, fakeKivWithSlotList } from "../../scheduling/testing.ts";
import { createPhoneCallForms } from "../../staff/phone-call-forms.ts";
import { book } from "./book.ts";
import { showBookingSummary } from "./show-booking-summary.tsx";

type FakeResponse = ResponseEnvelope & Record<string, unknown>;
interface SentRequest {
  method: string;
  path: string;
  query: Record<string, unknown>;
  data: Record<string, unknown>;
}

/** "lost" simulates a broken connection. Only requests with `handlesNoResponse` get a response then. */
type ConfiguredResponse =
  FakeResponse | "lost" | ((request: SentRequest) => FakeResponse | "lost" | Promise<FakeResponse | "lost">);

/**
 * The search criteria are URL-encoded within the path: `route("s1")` gives
 * "availabilities/query/activityid%3D12/summary/s1".
 */
export const route = (id: string, query = "activityid%3D12") => `availabilities/query/${query}/summary/${id}`;

/**
 * Creates a simulated app on the summary page. Tests set the responses in `responses`, by the beginning of method and
 * path, for example "GET reservations". The first matching key is used. `sentRequests` contains all requests.
 */
export function createBookingKiv(
  settings: Record<string, unknown> = {},
  members: { [Name in keyof Kiv]?: unknown } = {},
  userFields: Record<string, unknown> = {},
) {
  const sentRequests: SentRequest[] = [];
  const responses: Record<string, ConfiguredResponse> = {};
  const fields: Record<string, unknown> = { fname: "Ana", lname: "Rossi", email: "ana@demo.example", ...userFields };
  const state = { route: route("s1"), isLoggedIn: true };
  const getResponse = async (request: SentRequest): Promise<FakeResponse | "lost"> => {
    const requestName = `${request.method} ${request.path}`;
    // Keys are tried in the order in which they were added, so a specific prefix has to be added
    // before a general one. With "GET reservations" first, a later "GET reservations/900" is never
    // reached.
    const name = Object.keys(responses).find((prefix) => requestName.startsWith(prefix));
    // A request without a configured response succeeds with an empty result, so tests configure
    // only what matters to them.
    const response =
      name === undefined ? { result: "OK" as const, return: {} } : (responses[name] as ConfiguredResponse);
    return typeof response === "function" ? response(request) : response;
  };
  // Looks up the app on each call, because `slotHarness` has no value yet while the members below
  // are being built.
  const getKiv = (): Kiv => slotHarness.KIV;
  const slotHarness: ReturnType<typeof fakeKivWithSlotList> = fakeKivWithSlotList(
    { price: 1, currencySymbol: "€", ...settings },
    {
      isLoggedIn: () => state.isLoggedIn,
      getCurrentRoute: () => state.route,
      // Changes only the route that `getCurrentRoute` reports. No page is opened.
      navigate: (nextRoute: string) => {
        state.route = nextRoute;
      },
      getLoggedUserData: () => ({ ...fields, parents: { 6: "Leo Rossi" } }),
      getLoggedUserDataField: (name: string) => fields[name],
      getLoggedUser: () => ({ isUserCertified: () => true, updateUserData: async () => ({}) }),
      // Writes into the same object that the getters read and that the test receives as `fields`,
      // so an update is visible everywhere at once.
      updateLoggedUserData: (newFields: object) => void Object.assign(fields, newFields),
      getSessionid: () => "session",
      isOneTimeUser: () => false,
      isResourceLoggedIn: () => false,
      isOperatorNotResourceLoggedIn: () => false,
      isBaseResourceLoggedIn: () => false,
      isKioskKiv: () => false,
      pageLoader: () => undefined,
      getProfileFieldToUpdate: () => [],
      state: { networkReachability: true },
      permanentLocalStorage: new StorageModel<SharedValues>({ id: `device-${Math.random()}`, type: "localStorage" }),
      mainRegion: {
        // Nothing is rendered. The view is only kept as `currentView`, where a test can find it.
        show: (view: unknown) => void Object.assign(getKiv().mainRegion, { currentView: view }),
      },
      ajaxRest: (options: RequestOptions) =>
        new Promise((resolve) => {
          const request: SentRequest = {
            method: String(options.ajax?.options?.method),
            path: options.searchPath ?? "",
            query: options.querystring ?? {},
            data: (options.ajax?.data ?? {}) as Record<string, unknown>,
          };
          // Recorded before the response is worked out, so lost requests are listed too.
          sentRequests.push(request);
          // A lost request without `handlesNoResponse` leaves the promise pending forever, so code
          // that awaits it never continues.
          void getResponse(request).then((response) => {
            if (response !== "lost") resolve(response);
            else if (options.handlesNoResponse) resolve({ result: "ERROR", exception: NO_RESPONSE_EXCEPTION });
          });
        }),
      ...members,
    },
  );
  if (slotHarness.KIV.isAdminLoggedIn()) slotHarness.KIV.localStorage.set("phoneCallId", "1");
  slotHarness.KIV.phoneCallForms = createPhoneCallForms(slotHarness.KIV);
  return { ...slotHarness, sentRequests, responses, page: state, fields };
}

const common = { typologyid: "4", machid: "m7", payment_required: 0 } as const;
/**
 * `fields` comes last and can replace any default, including the id.
 */
export const slot = (fields: Partial<Availability> = {}): Availability =>
  createSlot("2026-03-28 09:00", { id: "s1", ...common, ...fields });

/** Creates a store whose search has found these slots. */
export function createStoreWithSlots(
  { KIV, responses }: ReturnType<typeof createBookingKiv>,
  ...slots: Availability[]
) {
  // Has to be set before the search starts, as the response is looked up when the request is made.
  // The results arrive asynchronously, so a test has to wait before the returned store contains
  // the slots.
  responses["GET availabilities"] = createSlotResponse(slots) as FakeResponse;
  loadAvailabilitiesSearch(KIV, { activityid: "12" }, false);
  const { store } = KIV.AvailabilitiesApp;
  if (!store) throw new Error("There is no store");
  return store;
}

/**
 * Reads the app's present store, which may differ from the one a test received earlier.
 */
function getStore(KIV: Kiv): AvailabilitiesStore {
  const { store } = KIV.AvailabilitiesApp;
  if (!store) throw new Error("There is no store");
  return store;
}

/** Uses fake timers in all tests of a file, and lets every real request fail. */
export function installFakeTimers(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    // Rejects with a TypeError, as the platform's `fetch` does when the network fails, so code
    // that bypasses `ajaxRest` cannot reach a server.
    vi.stubGlobal("fetch", () => Promise.reject(new TypeError("Failed to fetch")));
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
}

/** Advances the time by 10 seconds, so that all responses arrive. Needs fake timers. */
export const waitForResponses = () => vi.advanceTimersByTimeAsync(10_000);

/** Fields of a new appointment that can still be paid. */
export const unpaidFields = { created: Date.now() / 1000, start_date: "28/03/2099", startTime: "09:00" };
/**
 * `fields` changes the reservation and `responseFields` the envelope. The merge is shallow: an
 * `additional_return` in `responseFields` replaces the whole reservation, and a `resid` in
 * `fields` leaves the key 900 as it is.
 */
export const createSuccess = (fields: object = {}, responseFields: object = {}) => ({
  result: "OK" as const,
  resid: "900",
  sincro_on: 0,
  additional_return: {
    reservations: { 900: { resid: "900", is_pending: 0, msg: "Booked", online_activityPrice: "0", ...fields } },
  },
  ...responseFields,
});
export const createRefusal = (exception: string, responseFields: object = {}) => ({
  result: "ERROR" as const,
  exception,
  msg: "Not possible",
  ...responseFields,
});

/** Opens the summary of slot "s1" for a patient. Slot "s2" is free too. */
export async function openSummary(...kivArguments: Parameters<typeof createBookingKiv>) {
  const app = createBookingKiv(...kivArguments);
  const store = createStoreWithSlots(app, slot(), createSlot("2026-03-28 10:00", { id: "s2", ...common }));
  // `criteria` reaches only the summary's options. The route keeps its default query.
  const openSlot = async (criteria: Record<string, unknown> = { activityid: "12" }, id = "s1") => {
    app.page.route = route(id);
    // Not awaited, because it may depend on responses that arrive only once the next line advances
    // the time. Awaiting it here could block the test.
    void showBookingSummary(app.KIV, { id, isMultiple: false, querystring_obj: criteria });
    await waitForResponses();
  };
  await openSlot();
  return {
    ...app,
    store,
    openSlot,
    getPostRequests: () => app.sentRequests.filter(({ method }) => method === "POST"),
    // Bound to the first store, as is `book`. After `returnToSummary`, use the store that it
    // returns.
    getStep: () => store.getState().bookingStep,
    book: async () => {
      void store.dispatch(book(app.KIV));
      await waitForResponses();
    },
    /** Simulates a reload: only stored values remain. */
    reload: () => {
      const { localStorage } = app.KIV;
      // The JSON round trip drops undefined values and functions and breaks shared references, so
      // only what can be serialized survives.
      localStorage.attributes = JSON.parse(JSON.stringify(localStorage.attributes));
      app.KIV.AvailabilitiesApp = { ...app.KIV.AvailabilitiesApp, store: undefined };
      return openSlot();
    },
    /** Simulates a return from another page, which has removed the store. */
    returnToSummary: async (criteria?: Record<string, unknown>, id?: string) => {
      app.KIV.AvailabilitiesApp.store = undefined;
      // Omitted arguments arrive as undefined and so fall back to the defaults of `openSlot`:
      // activity 12 and slot "s1".
      await openSlot(criteria, id);
      return getStore(app.KIV);
    },
  };
}
