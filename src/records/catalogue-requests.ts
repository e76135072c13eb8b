import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import type { RecordOptions } from "../core/requests/base-records.ts";
import { accepted } from "./accepted-answer.ts";
import { Activities, Areas, Insurances, Provinces, Resources, Typologies } from "./catalogue.ts";
import { listFetcher } from "./list-request.ts";
import type { Review } from "./reviews.ts";

type Query = Record<string, unknown>;

declare module "../core/kiv.ts" {
  interface Requests {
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
    /** Rejects with the answer when the platform gives no list. */
    "area:entities": (querystring?: Query) => Promise<Areas>;
    "area:entities:new": () => Areas;
    "resource:review": (resourceid: Id, page: number) => Promise<Review[]>;
  }
}

export function registerCatalogueRecords(KIV: Kiv): void {
  const creator =
    <List>(Kind: new (items?: object[], options?: RecordOptions) => List) =>
    () =>
      new Kind(undefined, { KIV });

  const newActivities = creator(Activities);
  const newTypologies = creator(Typologies);
  const newResources = creator(Resources);
  const newInsurances = creator(Insurances);
  const newProvinces = creator(Provinces);
  const newAreas = creator(Areas);
  KIV.reqres.setHandlers({
    "activity:entities": listFetcher(KIV, newActivities),
    "activity:entities:new": newActivities,
    "typology:entities": listFetcher(KIV, newTypologies),
    "typology:entities:new": newTypologies,
    "resource:entities": listFetcher(KIV, newResources),
    "resource:entities:new": newResources,
    "insurance:entities": listFetcher(KIV, newInsurances),
    "insurance:entities:new": newInsurances,
    "province:entities": listFetcher(KIV, newProvinces),
    "province:entities:new": newProvinces,
    "area:entities": async (querystring) => {
      const areas = newAreas();
      await accepted(areas.fetch(KIV, { querystring }));
      return areas;
    },
    "area:entities:new": newAreas,
    "resource:review": async (resourceid, page) => {
      const { resourceReviews } = await import("./reviews.ts");
      return resourceReviews(KIV, resourceid, page);
    },
  });
}
