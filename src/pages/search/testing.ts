/*
 * Provides a fake clinic and an app object for tests of the search page. The widgets of
 * `createFakeCatalogue` do not load anything: each `fetch` adds an entry to a shared queue and
 * stays pending until the test takes the entry and calls `respond` or `fail`. A response is
 * calculated from the offers that match the query, so the lists restrict each other as in a real
 * clinic. `createSearchKiv` supplies the page regions, a store and a configuration derived from
 * `settings`, then registers the search page.
 */
import { constants } from "../../core/constants.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { ResponseEnvelope } from "../../core/platform-data.ts";
import { BaseCollection, BaseModel } from "../../core/requests/base-records.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { createTestWindowStore } from "../../core/testing.ts";
import { Region } from "../../framework/index.ts";
import { registerCatalogueRecords } from "../../records/catalogue-requests.ts";
import { SearchObject } from "../../records/search-object.ts";
import { fakeKivWithPageHelpers } from "../../shell/testing.ts";
import { empty } from "../../utilities/emptiness.ts";
import { decodeQuery } from "../../utilities/query.ts";
import type { Item, SearchField } from "./engine/base.ts";
import { EntityBase, type ItemCollection } from "./engine/entity-base.ts";
import { ListWidgetView } from "./engine/list-widget-view.ts";
import { register } from "./index.ts";
import type { WidgetClasses } from "./widgets/index.ts";

/** A combination that can be booked: [insurance, service, location, doctor]. */
export type Offer = readonly [string, string, string, string];

/**
 * Has to keep the order of the `Offer` tuple, because an offer's values are looked up by their
 * index in this list.
 */
const OFFER_FIELDS = ["insuranceid", "activityid", "areaid", "resourceid"] as const;
const TITLE_FIELDS = {
  insuranceid: "insurance_title",
  activityid: "activityTitle",
  areaid: "areaTitle",
  resourceid: "resourceName",
} as const;
type IdField = (typeof OFFER_FIELDS)[number];

/**
 * A pending `fetch` of one list. The widget waits until `respond` or `fail` is called.
 */
export interface FakeListRequest {
  field: IdField;
  query: Record<string, unknown>;
  /** Responds with what the clinic offers for the query, or with the given response. */
  respond(other?: Partial<ResponseEnvelope>): Promise<void>;
  fail(): Promise<void>;
}

/** Waits until all pending promises have run. Timers are not affected. */
export const waitForPromises = () => new Promise<void>((resolve) => setImmediate(resolve));

/** Creates a clinic whose lists respond only when the test calls `respond`. */
export function createFakeCatalogue(offers: readonly Offer[]) {
  // Shared by the widgets of all fields, in the order in which they asked. A test can thus answer
  // them in a different order.
  const requests: FakeListRequest[] = [];

  // Returns the distinct values of one field among the matching offers. With the offers
  // `["7","1","2","3"]` and `["7","4","2","5"]` and the query `areaid=2`, `activityid` gives
  // `["1","4"]` and `insuranceid` gives `["7"]`.
  const getOfferedIds = (field: IdField, query: Record<string, unknown>): string[] => {
    // An empty criterion matches every offer. `String` lets a numeric criterion match the text in
    // the offer.
    const matchingOffers = offers.filter((offer) =>
      OFFER_FIELDS.every((name, index) => empty(query[name]) || String(query[name]) === offer[index]),
    );
    return [...new Set(matchingOffers.map((offer) => offer[OFFER_FIELDS.indexOf(field)] ?? ""))];
  };

  // Creates a separate set of classes for each field, because the item, the collection and the
  // view all depend on it.
  const createWidgetClass = (field: IdField) => {
    class FakeItem extends BaseModel<Record<string, unknown>> {
      override getIdFieldName() {
        return field;
      }
    }
    class FakeCollection extends BaseCollection<FakeItem> {
      override get model() {
        return FakeItem;
      }
      /**
       * Returns a promise that settles only through the queued entry, so a test can check the page
       * while a list is still loading.
       */
      override fetch(_KIV: Kiv, { querystring = {} }: RequestOptions = {}): Promise<ResponseEnvelope> {
        return new Promise((resolve, reject) => {
          requests.push({
            field,
            query: querystring,
            // Fills the collection before resolving, so code that waits for the `fetch` already
            // finds the items. The final wait lets the reactions to the response run before the
            // test continues.
            respond: async (other = {}) => {
              const results = getOfferedIds(field, querystring).map((id) => ({
                [field]: id,
                [TITLE_FIELDS[field]]: id,
                id,
              }));
              // `other` comes last, so a test can replace `result` and still keep the calculated
              // `return`.
              const response: ResponseEnvelope = { result: "OK", return: { results }, ...other };
              // Sets the items like the real collections do. A silent reset would skip the events of the items.
              this.set(response as never, { parse: true });
              resolve(response);
              await waitForPromises();
            },
            // Leaves the items of the collection as they were and only rejects the `fetch`.
            fail: async () => {
              reject(new Error("refused"));
              await waitForPromises();
            },
          });
        });
      }
    }
    class FakeView extends ListWidgetView {
      readonly listId = `${field}_select`;
      readonly translation_key = {
        label: field,
        default_compulsory: "Select",
        default_not_compulsory: "Select",
        no_model_found: "No Results",
      };
      protected getItemText = (item: Item) => String(item.get(field));
    }
    return class extends EntityBase {
      readonly targetFilters: readonly SearchField[] = [field, TITLE_FIELDS[field]];
      protected createCollection = () => new FakeCollection() as unknown as ItemCollection;
      protected createView = () => new FakeView(this.KIV, this.viewOptions);
    };
  };

  // Contains no province, date, time or nearby widget. `createWidgets` skips names without a
  // class.
  const widgetClasses: WidgetClasses = {
    Insurance: createWidgetClass("insuranceid"),
    TypologyActivity: createWidgetClass("activityid"),
    Area: createWidgetClass("areaid"),
    Resource: createWidgetClass("resourceid"),
  };
  /** Removes the first pending request for this field from the list and returns it. */
  const takeRequest = (field?: IdField): FakeListRequest => {
    // Without a field, this finds the oldest request.
    const requestIndex = requests.findIndex((request) => !field || request.field === field);
    // The check for -1 is necessary, because `splice(-1, 1)` would remove the last request instead
    // of none.
    const [request] = requestIndex < 0 ? [] : requests.splice(requestIndex, 1);
    if (!request) throw new Error(`Nothing has asked for ${field}`);
    return request;
  };
  const respondToAll = async () => {
    // A response can make other widgets ask again, so the loop continues until the queue is empty
    // and not just for the requests present at the start.
    for (let round = 0; requests.length > 0; round += 1) {
      // Turns widgets that keep triggering each other into an error instead of an endless loop.
      if (round > 200) throw new Error("The widgets never come to rest");
      await takeRequest().respond();
    }
  };
  return { widgetClasses, requests, takeRequest, respondToAll, getOfferedIds };
}

/**
 * Creates the app object of the search page. Pass the widgets of `createFakeCatalogue` to `initWidgetFlow` to fake
 * their lists, too.
 */
export function createSearchKiv(
  settings: Record<string, unknown> = {},
  members: { [Name in keyof Kiv]?: unknown } = {},
) {
  // Has to come before the regions, whose selectors refer to these elements. It also removes the
  // page of the previous test.
  document.body.innerHTML = '<div id="alert-region"></div><div id="main-region"></div><div id="loading-region"></div>';
  const routes: string[] = [];
  const store = createTestWindowStore();
  // A missing entry disables a widget, `{}` enables it as optional, and `{ default: 1 }` makes it
  // compulsory.
  const setting = (name: string) => settings[name] as { default?: number } | undefined;
  const { KIV } = fakeKivWithPageHelpers({
    settings,
    config: {
      isSearchWidgetEnabled: (name: string) => Boolean(setting(name)),
      isSearchWidgetCompulsory: (name: string) => Boolean(setting(name)?.default),
      isPortalInstance: () => false,
      isProvinceWidgetEnabled: () => false,
      isActivateLocalizationResearch: () => false,
      isAllowMultipleReservationsEnabled: () => Boolean(settings.kivAllowMultipleReservations),
      getDefaultSearchEntity: () => "activity",
      getDefaultSearchPage: () => "search_activity",
      getSecondSearchPage: () => undefined,
      get: () => undefined,
    },
    members: {
      constants,
      localStorage: store,
      mainRegion: new Region("#main-region"),
      alertRegion: new Region("#alert-region"),
      loadingRegion: new Region("#loading-region"),
      querystring: {},
      log: () => {},
      pageLoader: () => undefined,
      // Only records the route. `getCurrentRoute` and `route` then read the latest entry.
      navigate: (route: string) => routes.push(route),
      getCurrentRoute: () => routes.at(-1),
      getLoggedUser: () => new SearchObject(),
      getLoggedUserId: () => undefined,
      getLoggedUserData: () => undefined,
      isLoggedIn: () => false,
      isAdminLoggedIn: () => false,
      fromBackOffice: () => undefined,
      restoreSearchEntitiesVisibility: (name: string) => store.unset(`${name}ForcedVisibility`),
      forceSearchEntitiesVisibility: (name: string, value: unknown) => store.set(`${name}ForcedVisibility`, value),
      // Services are always visible. Other lists need a setting and are hidden only by a stored 0,
      // so removing the stored value shows them again.
      isSearchEntitiesVisible: (name: string) =>
        name === "activities" || (Boolean(setting(name)) && store.get(`${name}ForcedVisibility`) !== 0),
      executeAction: (_name: string, action: (...parameters: unknown[]) => void, parameters: unknown[] = []) =>
        action(...parameters),
      // Stands in for opening another page by stopping the search. The `members` of the test
      // follow, so they can replace any default above.
      startSubApp: () => KIV.SearchApp.onStop?.(),
      ...members,
    },
  });
  KIV.TM.scrollToElement = () => {};
  registerCatalogueRecords(KIV);
  register(KIV);
  return { KIV, routes, store, route: () => decodeQuery(routes.at(-1) ?? "") };
}
