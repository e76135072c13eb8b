import { constants } from "../../core/constants.ts";
import type { ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { BaseCollection, BaseModel } from "../../core/requests/base-records.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { windowStore } from "../../core/testing.ts";
import { registerCatalogueRecords } from "../../records/catalogue-requests.ts";
import { SearchObject } from "../../records/search-object.ts";
import { Region } from "../../screen/index.ts";
import { shellKiv } from "../../shell/testing.ts";
import { empty } from "../../utilities/emptiness.ts";
import { decodeQuery } from "../../utilities/query.ts";
import type { Item, SearchField } from "./engine/base.ts";
import { EntityBase, type List } from "./engine/entity-base.ts";
import { ViewBase } from "./engine/view-base.ts";
import { register } from "./index.ts";
import type { WidgetKinds } from "./widgets/index.ts";

/** Who does what where: [insurance, activity, area, resource]. */
export type Offer = readonly [string, string, string, string];

const fieldAt = ["insuranceid", "activityid", "areaid", "resourceid"] as const;
const titles = {
  insuranceid: "insurance_title",
  activityid: "activityTitle",
  areaid: "areaTitle",
  resourceid: "resourceName",
} as const;
type IdField = (typeof fieldAt)[number];

export interface ListRequest {
  field: IdField;
  query: Record<string, unknown>;
  /** Answers with what the clinic offers for the query, or with the given answer. */
  answer(other?: Partial<ResponseEnvelope>): Promise<void>;
  fail(): Promise<void>;
}

/** Lets everything run that waits for nothing from outside; timers stay as they are. */
export const settle = () => new Promise<void>((resolve) => setImmediate(resolve));

/** The clinic's lists, each of which answers when the test says so. */
export function fakeCatalogue(offers: readonly Offer[]) {
  const requests: ListRequest[] = [];

  const offered = (field: IdField, query: Record<string, unknown>): string[] => {
    const fits = offers.filter((offer) =>
      fieldAt.every((name, position) => empty(query[name]) || String(query[name]) === offer[position]),
    );
    return [...new Set(fits.map((offer) => offer[fieldAt.indexOf(field)] ?? ""))];
  };

  const kindOf = (field: IdField) => {
    class Entry extends BaseModel<Record<string, unknown>> {
      override getIdFieldName() {
        return field;
      }
    }
    class Entries extends BaseCollection<Entry> {
      override get model() {
        return Entry;
      }
      override fetch(_KIV: Kiv, { querystring = {} }: RequestOptions = {}): Promise<ResponseEnvelope> {
        return new Promise((resolve, reject) => {
          requests.push({
            field,
            query: querystring,
            answer: async (other = {}) => {
              const results = offered(field, querystring).map((id) => ({ [field]: id, [titles[field]]: id, id }));
              const answer: ResponseEnvelope = { result: "OK", return: { results }, ...other };
              // As the framework does; a silent reset would leave out what records do when they change.
              this.set(answer as never, { parse: true });
              resolve(answer);
              await settle();
            },
            fail: async () => {
              reject(new Error("refused"));
              await settle();
            },
          });
        });
      }
    }
    class FakeView extends ViewBase {
      readonly listId = `${field}_select`;
      readonly translation_key = {
        label: field,
        default_compulsory: "Select",
        default_not_compulsory: "Select",
        no_model_found: "No Results",
      };
      protected textOf = (item: Item) => String(item.get(field));
    }
    return class extends EntityBase {
      readonly targetFilters: readonly SearchField[] = [field, titles[field]];
      protected newCollection = () => new Entries() as unknown as List;
      protected newView = () => new FakeView(this.KIV, this.viewOptions);
    };
  };

  const kinds: WidgetKinds = {
    Insurance: kindOf("insuranceid"),
    TypologyActivity: kindOf("activityid"),
    Area: kindOf("areaid"),
    Resource: kindOf("resourceid"),
  };
  /** The open requests; a request is taken out once. */
  const take = (field?: IdField): ListRequest => {
    const position = requests.findIndex((request) => !field || request.field === field);
    const [request] = position < 0 ? [] : requests.splice(position, 1);
    if (!request) throw new Error(`Nothing has asked for ${field}`);
    return request;
  };
  const answerAll = async () => {
    for (let round = 0; requests.length > 0; round += 1) {
      if (round > 200) throw new Error("The widgets never come to rest");
      await take().answer();
    }
  };
  return { kinds, requests, take, answerAll, offered };
}

/** The search page's application object, with everything of the page but its lists. */
export function searchKiv(settings: Record<string, unknown> = {}, members: { [Name in keyof Kiv]?: unknown } = {}) {
  document.body.innerHTML = '<div id="alert-region"></div><div id="main-region"></div><div id="loading-region"></div>';
  const routes: string[] = [];
  const store = windowStore();
  const setting = (name: string) => settings[name] as { default?: number } | undefined;
  const { KIV } = shellKiv({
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
      isSearchEntitiesVisible: (name: string) =>
        name === "activities" || (Boolean(setting(name)) && store.get(`${name}ForcedVisibility`) !== 0),
      executeAction: (_name: string, action: (...parameters: unknown[]) => void, parameters: unknown[] = []) =>
        action(...parameters),
      startSubApp: () => KIV.SearchApp.onStop?.(),
      ...members,
    },
  });
  KIV.TM.scrollToElement = () => {};
  registerCatalogueRecords(KIV);
  register(KIV);
  return { KIV, routes, store, route: () => decodeQuery(routes.at(-1) ?? "") };
}
