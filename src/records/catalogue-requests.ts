/*
 * Registers the request handlers through which other code gets catalogue lists by name. For each
 * kind of list, one factory serves both the handler that returns a new empty list and the one that
 * loads from the platform. Areas are loaded by a handler of their own, because a refusal must
 * reach the caller, and doctor reviews come from a module that is loaded on demand.
 */
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import type { RecordOptions } from "../core/requests/base-records.ts";
import { Activities, Areas, Insurances, Provinces, Resources, Typologies } from "./catalogue.ts";
import { createListFetcher } from "./list-fetcher.ts";
import { requireOkResponse } from "./response-result.ts";
import type { Review } from "./reviews.ts";

type Query = Record<string, unknown>;

/**
 * Adds these names to the shared request types, so calls are checked against them. A handler
 * registered below needs a matching entry here.
 */
declare module "../core/kiv.ts" {
  interface InternalRequests {
    "activity:entities": (querystring?: Query) => Promise<Activities>;
    "activity:entities:new": () => Activities;
    "typology:entities": (querystring?: Query) => Promise<Typologies>;
    "typology:entities:new": () => Typologies;
    "resource:entities": (querystring?: Query) => Promise<Resources>;
    "resource:entities:new": () => Resources;
    "insurance:entities": (querystring?: Query) => Promise<Insurances>;
    "insurance:entities:new": () => Insurances;
    "province:entities": (querystring?: Query) => Promise<Provinces>;
    "province:entities:new": () => Provinces;
    /** Rejects with the response if the platform refuses. The other lists are empty in this case. */
    "area:entities": (querystring?: Query) => Promise<Areas>;
    "area:entities:new": () => Areas;
    "resource:review": (resourceid: Id, page: number) => Promise<Review[]>;
  }
}

export function registerCatalogueRecords(KIV: Kiv): void {
  // Returns a function instead of a list, so each call creates a separate list and callers do not
  // share items. Passing undefined as `items` leaves the start content to the class, while `KIV`
  // goes in as an option.
  const createListFactory =
    <List>(ListClass: new (items?: object[], options?: RecordOptions) => List) =>
    () =>
      new ListClass(undefined, { KIV });

  const newActivities = createListFactory(Activities);
  const newTypologies = createListFactory(Typologies);
  const newResources = createListFactory(Resources);
  const newInsurances = createListFactory(Insurances);
  const newProvinces = createListFactory(Provinces);
  const newAreas = createListFactory(Areas);
  KIV.reqres.setHandlers({
    "activity:entities": createListFetcher(KIV, newActivities),
    "activity:entities:new": newActivities,
    "typology:entities": createListFetcher(KIV, newTypologies),
    "typology:entities:new": newTypologies,
    "resource:entities": createListFetcher(KIV, newResources),
    "resource:entities:new": newResources,
    "insurance:entities": createListFetcher(KIV, newInsurances),
    "insurance:entities:new": newInsurances,
    "province:entities": createListFetcher(KIV, newProvinces),
    "province:entities:new": newProvinces,
    "area:entities": async (querystring) => {
      const areas = newAreas();
      // Waits for the check before returning, so the caller never receives the list of a refused
      // request.
      await requireOkResponse(areas.fetch(KIV, { querystring }));
      return areas;
    },
    "area:entities:new": newAreas,
    "resource:review": async (resourceid, page) => {
      // Loads the module at the first request for reviews. The import at the top brings in only a
      // type, which disappears at run time, so it does not load the module early.
      const { fetchDoctorReviews } = await import("./reviews.ts");
      return fetchDoctorReviews(KIV, resourceid, page);
    },
  });
}
