import { afterEach, beforeEach, vi } from "vitest";
import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { SharedValues } from "../../core/memory/remembered.ts";
import { StorageModel } from "../../core/memory/storage.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import type { Availability } from "../../visit/slot.ts";
import { type AvailabilitiesStore, loadAvailabilitiesSearch } from "../../visit/store/index.ts";
import { found, slotAt, slotKiv } from "../../visit/testing.ts";
import { book } from "./book.ts";
import { showBookingSummary } from "./controller.tsx";

type Answer = ResponseEnvelope & Record<string, unknown>;
interface Sent {
  method: string;
  path: string;
  query: Record<string, unknown>;
  data: Record<string, unknown>;
}

/** "lost" breaks the connection: the request layer answers only a caller that asked for that. */
type Reply = Answer | "lost" | ((sent: Sent) => Answer | "lost" | Promise<Answer | "lost">);

export const route = (id: string, query = "activityid%3D12") => `availabilities/query/${query}/summary/${id}`;

/**
 * The app on the summary's page. Requests are answered by the first entry of `replies` that their "METHOD path" begins
 * with, and are kept in `sent`.
 */
export function bookingKiv(
  settings: Record<string, unknown> = {},
  members: { [Name in keyof Kiv]?: unknown } = {},
  user: Record<string, unknown> = {},
) {
  const sent: Sent[] = [];
  const replies: Record<string, Reply> = {};
  const fields: Record<string, unknown> = { fname: "Ana", lname: "Rossi", email: "ana@demo.example", ...user };
  const state = { route: route("s1"), isLoggedIn: true };
  const answerTo = async (request: Sent): Promise<Answer | "lost"> => {
    const call = `${request.method} ${request.path}`;
    const name = Object.keys(replies).find((start) => call.startsWith(start));
    const reply = name === undefined ? { result: "OK" as const, return: {} } : (replies[name] as Reply);
    return typeof reply === "function" ? reply(request) : reply;
  };
  const app = (): Kiv => harness.KIV;
  const harness: ReturnType<typeof slotKiv> = slotKiv(
    { price: 1, currencySymbol: "€", ...settings },
    {
      isLoggedIn: () => state.isLoggedIn,
      getCurrentRoute: () => state.route,
      navigate: (next: string) => {
        state.route = next;
      },
      getLoggedUserData: () => ({ ...fields, parents: { 6: "Leo Rossi" } }),
      getLoggedUserDataField: (name: string) => fields[name],
      getLoggedUser: () => ({ isUserCertified: () => true, updateUserData: async () => ({}) }),
      updateLoggedUserData: (more: object) => void Object.assign(fields, more),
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
        show: (view: unknown) => void Object.assign(app().mainRegion, { currentView: view }),
      },
      ajaxRest: (options: RequestOptions) =>
        new Promise((resolve) => {
          const request: Sent = {
            method: String(options.ajax?.options?.method),
            path: options.searchPath ?? "",
            query: options.querystring ?? {},
            data: (options.ajax?.data ?? {}) as Record<string, unknown>,
          };
          sent.push(request);
          void answerTo(request).then((answer) => {
            if (answer !== "lost") resolve(answer);
            else if (options.handlesNoAnswer) resolve({ result: "ERROR", exception: NO_ANSWER });
          });
        }),
      ...members,
    },
  );
  return { ...harness, sent, replies, page: state, fields };
}

const common = { typologyid: "4", machid: "m7", payment_required: 0 } as const;
export const slot = (fields: Partial<Availability> = {}): Availability =>
  slotAt("2026-03-28 09:00", { id: "s1", ...common, ...fields });

/** The slot list has been searched and holds these slots. */
export function withSlots({ KIV, replies }: ReturnType<typeof bookingKiv>, ...slots: Availability[]) {
  replies["GET availabilities"] = found(slots) as Answer;
  loadAvailabilitiesSearch(KIV, { activityid: "12" }, false);
  const { store } = KIV.AvailabilitiesApp;
  if (!store) throw new Error("There is no store");
  return store;
}

function currentStore(KIV: Kiv): AvailabilitiesStore {
  const { store } = KIV.AvailabilitiesApp;
  if (!store) throw new Error("There is no store");
  return store;
}

/** For a test file in which no time is lost with waiting, and no connection ever comes about. */
export function withFakeTimers(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.stubGlobal("fetch", () => Promise.reject(new TypeError("Failed to fetch")));
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
}

/** Lets time and all answers pass; needs `withFakeTimers`. */
export const settled = () => vi.advanceTimersByTimeAsync(10_000);

/** When an appointment is that was booked a moment ago, and can still be paid. */
export const justBooked = { created: Date.now() / 1000, start_date: "28/03/2099", startTime: "09:00" };
export const accepted = (fields: object = {}, beside: object = {}) => ({
  result: "OK" as const,
  resid: "900",
  sincro_on: 0,
  additional_return: {
    reservations: { 900: { resid: "900", is_pending: 0, msg: "Booked", online_activityPrice: "0", ...fields } },
  },
  ...beside,
});
export const refused = (exception: string, more: object = {}) => ({
  result: "ERROR" as const,
  exception,
  msg: "Not possible",
  ...more,
});

/** A patient who has chosen the slot "s1" and sees its summary; "s2" is free too. */
export async function opened(...given: Parameters<typeof bookingKiv>) {
  const app = bookingKiv(...given);
  const store = withSlots(app, slot(), slotAt("2026-03-28 10:00", { id: "s2", ...common }));
  const open = async (query: Record<string, unknown> = { activityid: "12" }, id = "s1") => {
    app.page.route = route(id);
    void showBookingSummary(app.KIV, { id, isMultiple: false, querystring_obj: query });
    await settled();
  };
  await open();
  return {
    ...app,
    store,
    open,
    posts: () => app.sent.filter(({ method }) => method === "POST"),
    step: () => store.getState().bookingStep,
    book: async () => {
      void store.dispatch(book(app.KIV));
      await settled();
    },
    /** Nothing is left but what was stored. */
    reload: () => {
      const { localStorage } = app.KIV;
      localStorage.attributes = JSON.parse(JSON.stringify(localStorage.attributes));
      app.KIV.AvailabilitiesApp = { ...app.KIV.AvailabilitiesApp, store: undefined };
      return open();
    },
    /** Another page has ended this one's state, and the patient comes back. */
    comeBack: async (query?: Record<string, unknown>, id?: string) => {
      app.KIV.AvailabilitiesApp.store = undefined;
      await open(query, id);
      return currentStore(app.KIV);
    },
  };
}
