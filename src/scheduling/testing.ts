/*
 * Lets tests drive the slot list without a server. Slots and responses are built as plain data,
 * and a fake application answers nothing by itself: its `ajaxRest` puts a record into a queue and
 * returns a promise that stays pending. A test takes the record out, looks at its path, query and
 * data, and calls `respond`, which settles that promise and lets the application's code continue.
 * Alerts and opened pages end up in arrays that the test can read at any time.
 */
import { ConfigModel } from "../core/config/config.ts";
import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import type { ResponseEnvelope } from "../core/platform-data.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { createTestWindowStore, fakeKiv } from "../core/testing.ts";
import { register } from "../pages/availabilities/index.ts";
import type { Availability, SlotResponse } from "./slot.ts";

/** Creates a slot of doctor 7 at location 3. `time` is the clinic's local time, such as "2026-03-28 09:00". */
export function createSlot(time: string, fields: Partial<Availability> = {}): Availability {
  const [date = "", clock = ""] = time.split(" ");
  // Reads the local time as if it were UTC, so that the result does not depend on the time zone of
  // the machine. Timestamps are in seconds, hence the division. For "2026-03-28 09:00",
  // `start_date` becomes "28/03/2026" and `endTime` becomes "09:30", 1800 seconds later.
  const start = Date.parse(`${date}T${clock}:00Z`) / 1000;
  // Applies `fields` to these two ids first, because `id` and `resourceid_areaid` are derived from
  // them: with `resourceid` "8", the latter is "8_3".
  const { resourceid, areaid } = { resourceid: "7", areaid: "3", ...fields };
  return {
    id: `${start}-${resourceid}-${areaid}`,
    start_date: date.split("-").reverse().join("/"),
    startTime: clock,
    endTime: new Date((start + 1800) * 1000).toISOString().slice(11, 16),
    start_datetime_timestamp: start,
    end_datetime_timestamp: start + 1800,
    start_date_timestamp: Date.parse(`${date}T00:00:00Z`) / 1000,
    activityid: "12",
    resourceid,
    areaid,
    resourceid_areaid: `${resourceid}_${areaid}`,
    isHiddenArea: 0,
    ...fields,
  };
}

export const createSlotResponse = (slots: Availability[], otherFields: Partial<SlotResponse> = {}): SlotResponse => ({
  result: "OK",
  return: { results: { availabilities: slots } },
  ...otherFields,
});

export interface FakeSlotRequest {
  path: string;
  query: Record<string, unknown>;
  data: Record<string, unknown>;
  respond(response: ResponseEnvelope): Promise<void>;
}

/**
 * A timer's callback runs after the pending promise callbacks, so a test that awaits `respond`
 * continues once the code waiting for the response has reacted.
 */
const waitForTimers = () => new Promise<void>((resolve) => setTimeout(resolve));

const DEFAULT_SETTINGS: Record<string, unknown> = {
  areas: { visibility: 1 },
  resources: { visibility: 1 },
  timeFormat: 24,
  dateFormat: "eu",
};

/** Creates a test application with the list of slots. Each request waits until the test sends a response. */
export function fakeKivWithSlotList(
  settings: Record<string, unknown> = {},
  members: { [Name in keyof Kiv]?: unknown } = {},
) {
  const requests: FakeSlotRequest[] = [];
  const alerts: unknown[] = [];
  const openedPages: unknown[][] = [];
  const KIV = fakeKiv({
    constants,
    querystring: {},
    TM: { scrollTop: () => {}, getScrollPosition: () => 0, blockLoading() {}, unblockLoading() {} },
    localStorage: createTestWindowStore({}, "5"),
    log: () => {},
    getDbName: () => "demo",
    isAdminLoggedIn: () => false,
    isOneTimeUser: () => false,
    isLoggedIn: () => true,
    getSessionid: () => "session",
    isFromKEZ111: () => false,
    isSearchEntitiesVisible: () => true,
    getLoggedUserId: () => "5",
    getLoggedUserData: () => ({ fname: "Ana", lname: "Rossi", parents: { 6: "Leo Rossi" } }),
    getLoggedUserDataField: () => undefined,
    getCurrentRoute: () => "availabilities/query/activityid=12",
    getCurrentPage: () => "availabilities",
    pages: { availabilities: { backTitle: "KIV Change Search" } },
    checkAjaxResponse: (response: unknown) => response,
    clearResponseCacheItemsByJsonFn: () => {},
    navigate: () => {},
    changePage: (...visit: unknown[]) => openedPages.push(visit),
    goToPrintReservation: (...visit: unknown[]) => openedPages.push(visit),
    executeAction: (name: string, action: (...parameters: unknown[]) => void, parameters: unknown[] = []) => {
      KIV.startSubApp(name);
      action(...parameters);
    },
    // Does nothing while any sub-app is current, even one of another name. `currentApp` is set
    // before `onStart`, so a nested call from there returns at once.
    startSubApp: (name: string) => {
      if (KIV.currentApp) return;
      KIV.currentApp = KIV.getSubApp(name);
      KIV.currentApp?.onStart?.();
    },
    ajaxRest: ({ searchPath = "", querystring = {}, ajax }: RequestOptions) =>
      new Promise((resolve) => {
        // A promise's executor runs synchronously, so the record is in the queue as soon as
        // `ajaxRest` has been called.
        requests.push({
          path: searchPath,
          query: querystring,
          data: (ajax?.data ?? {}) as Record<string, unknown>,
          respond: (response) => {
            resolve(response);
            return waitForTimers();
          },
        });
      }),
    ...members,
  });
  KIV.config = new ConfigModel(KIV);
  // Merges only the top level: passing `areas` replaces the whole default object under that key.
  KIV.config.set({ instance: { configs: { ...DEFAULT_SETTINGS, ...settings } } });
  KIV.commands.setHandler("KIV:alert", (alert) => void alerts.push(alert));
  KIV.commands.setHandler("KIV:alert:danger", (alert) => void alerts.push(alert));
  // Empties the array in place, because the test holds the same array.
  KIV.commands.setHandler("KIV:clearAlert", () => void alerts.splice(0));
  // The search for the service's other doctors, which runs in the background, never ends.
  KIV.reqres.setHandlers({ "resource:entities:new": () => ({ fetch: () => new Promise(() => {}) }) as never });
  register(KIV);
  KIV.startSubApp("AvailabilitiesApp");

  /** Removes and returns the oldest request that is still waiting. */
  const takeNextRequest = (): FakeSlotRequest => {
    const request = requests.shift();
    if (!request) throw new Error("No request is waiting");
    return request;
  };
  return { KIV, requests, takeNextRequest, alerts, openedPages };
}
