import { describe, expect, it, vi } from "vitest";
import { constants } from "../../../core/constants.ts";
import type { ResponseEnvelope } from "../../../core/platform-data.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { createTestWindowStore, fakeKiv } from "../../../core/testing.ts";
import { decodeQuery, encodeQuery } from "../../../utilities/query.ts";
import { CRITERION_NO_SELECTION } from "../criteria/constants.ts";
import { findCriterion } from "../criteria/criterion-helpers.ts";
import { joinSelectionTitles } from "../criteria/criterion-items.ts";
import type { CriterionName, CriterionSelection, GroupedItem, PlatformRecord } from "../criteria/criterion-types.ts";
import { getHiddenSelections, searchButtonEnabled } from "../criteria/wizard-state.ts";
import { fetchHiddenSelections } from "../deferred/request-from-search.ts";
import { resetSelectedUser } from "../patient/apply-patient.ts";
import { createSearchFromRoute } from "./create-search.ts";
import { retryCriterion, startFetchingLists } from "./fetch-lists.ts";
import { fetchMissingTitles } from "./missing-titles.ts";
import { getAvailabilitiesRoute } from "./search-route.ts";
import { openAddressInput, selectCriterion, selectedCombinedCriterion } from "./select-criterion.ts";
import { addToCart, clearServices, deleteFromCart } from "./service-cart.ts";

const service = (activityid: string, typologyid: string, fields: PlatformRecord = {}) => ({
  id: activityid,
  activityid,
  activityTitle: `Service ${activityid}`,
  typologyid,
  isActivityWebTitle: 0,
  isHiddenArea: 0,
  ...fields,
});

const catalogue: Record<string, PlatformRecord[]> = {
  typologies: [
    { typologyid: "10", typologyTitle: "Heart" },
    { typologyid: "20", typologyTitle: "Eyes & skin" },
  ],
  activities: [service("101", "10"), service("102", "10"), service("201", "20"), service("900", "20", { setid: 5 })],
  insurances: [
    { insuranceid: 7, insurance_title: "Mutua", tags: "North,South" },
    { insuranceid: 8, insurance_title: "Cassa" },
  ],
  areas: [
    { areaid: 4, areaTitle: "Centro" },
    { areaid: 5, areaTitle: "Borgo" },
  ],
  resources: [
    { resourceid: 31, resourceName: "Dr. Rossi" },
    { resourceid: 32, resourceName: "Dr. Bianchi" },
  ],
};
const bundle = {
  activityid: "900",
  activityTitle: "Service 900",
  bundle: [
    { activityid: "101", typologyid: "10" },
    { activityid: "201", typologyid: "20" },
  ],
};

const list = (results: unknown): ResponseEnvelope => ({ result: "OK", return: { results } });

type ResponseHandler = (path: string, query: Record<string, unknown>) => Promise<ResponseEnvelope> | undefined;

interface ClinicOptions {
  settings?: Record<string, unknown>;
  respond?: ResponseHandler;
  /** The fields of the signed-in patient. */
  person?: Record<string, unknown>;
}

/** Creates a clinic whose lists load at once, unless `respond` returns another response. */
function createClinic({ settings = {}, respond, person }: ClinicOptions = {}) {
  const asked: { path: string; query: Record<string, unknown> }[] = [];
  const alerts: unknown[] = [];
  let route = "";
  const allSettings: Record<string, unknown> = {
    kivConfigurationTemplate: "activity",
    activities: {},
    insurances: { order: 1 },
    areas: {},
    resources: {},
    dates: {},
    times: {},
    ...settings,
  };
  const KIV = fakeKiv({
    constants,
    localStorage: createTestWindowStore(),
    state: { networkReachability: true },
    config: {
      get: () => undefined,
      getInstanceConfig: (name: string) => allSettings[name],
      isSearchWidgetEnabled: (name: string) => Boolean(allSettings[name]),
      isSearchWidgetCompulsory: () => false,
      getSearchWidgetOrder: (name: string) => (allSettings[name] as { order?: number })?.order ?? 0,
      isAllowMultipleReservationsEnabled: () => true,
      isSearchByPrescriptionCodeEnabled: () => false,
      isPortalInstance: () => false,
    },
    isLoggedIn: () => person !== undefined,
    getLoggedUserId: () => "1001",
    isAdminLoggedIn: () => false,
    getLoggedUserDataField: (name: string) => person?.[name],
    log: () => {},
    navigate: (address: string) => {
      route = address;
    },
    ajaxRest: ({ searchPath = "", querystring = {} }: RequestOptions) => {
      const query = querystring as Record<string, unknown>;
      asked.push({ path: searchPath, query });
      const own = respond?.(searchPath, query);
      if (own) return own;
      if (searchPath.endsWith("_bundle")) return Promise.resolve({ result: "OK", return: bundle });
      return Promise.resolve(list(catalogue[searchPath]));
    },
  });
  KIV.commands.setHandlers({ "KIV:alert": (alert) => alerts.push(alert) });

  const open = async (address = "") => {
    const [, query = "", force = ""] = /^search\/query\/([^/]*)(?:\/forceQuery\/(.*))?$/.exec(address) ?? [];
    const search = createSearchFromRoute(KIV, decodeQuery(query), decodeQuery(force));
    void fetchMissingTitles(search).catch(() => {});
    const close = startFetchingLists(search);
    const criterion = (name: CriterionName) => findCriterion(search.getState().criteria, name);
    const entry = (name: CriterionName, id: string): CriterionSelection => {
      for (const item of criterion(name)?.data ?? []) {
        const subItem = item.subData?.find((one) => one.id === id);
        if (subItem) return { item, subItem };
        if (item.id === id) return item;
      }
      throw new Error(`${name} has no ${id}`);
    };
    const waitForLists = () =>
      vi.waitFor(() => expect(search.getState().criteria.every((one) => one.isHidden || one.hasFetched)).toBe(true));
    const getTitles = () =>
      Object.fromEntries(
        search
          .getState()
          .criteria.filter(({ isHidden }) => !isHidden)
          .map(({ name, cart, selectedTitle }) => [name, cart.map(({ title }) => title).join() || selectedTitle]),
      );
    await vi.waitFor(() => expect(search.getState().criteria[0]?.hasFetched).toBe(true));
    return {
      search,
      criterion,
      entry,
      settle: waitForLists,
      getTitles,
      close,
      choose: (name: CriterionName, id: string) => selectCriterion(search, name, entry(name, id)),
    };
  };
  return { KIV, open, asked, alerts, route: () => route };
}

it("does not select an item again that the user has declined", async () => {
  const { open, route } = createClinic({
    settings: { preSelectLastBookedResourceByTypology: 1 },
    person: {},
    respond: (path) => {
      if (path === "insurances") return Promise.resolve(list(catalogue.insurances?.slice(0, 1)));
      return path === "reservations" ? Promise.resolve(list([{ resourceid: 32 }])) : undefined;
    },
  });
  const first = await open();
  first.choose("activities", "101");
  await first.settle();
  expect(first.getTitles()).toMatchObject({ insurances: "Mutua", resources: expect.stringContaining("Dr. Bianchi") });
  first.choose("insurances", CRITERION_NO_SELECTION);
  await first.settle();
  first.choose("resources", CRITERION_NO_SELECTION);
  await first.settle();
  const none = first.getTitles();
  expect(none).not.toMatchObject({ insurances: "Mutua" });
  expect(none.resources).not.toContain("Dr. Bianchi");

  const again = await open(route());
  await again.settle();
  expect(again.getTitles()).toEqual(none);
  again.choose("activities", "102");
  await again.settle();
  expect(again.getTitles()).toEqual({ ...none, activities: "Heart: Service 102" });
});

it("suggests the last doctor for each group of services, without treating it as the patient's selection", async () => {
  const { open } = createClinic({
    settings: { preSelectLastBookedResourceByTypology: 1 },
    person: {},
    respond(path, { typologyid }) {
      if (path === "reservations") return Promise.resolve(list([{ resourceid: typologyid === "10" ? 31 : 32 }]));
      const own = catalogue.resources?.[typologyid === "10" ? 0 : 1];
      return path === "resources" && typologyid ? Promise.resolve(list([own, { resourceid: 33 }])) : undefined;
    },
  });
  const page = await open();
  for (const [service, doctor] of [
    ["101", "Dr. Rossi"],
    ["201", "Dr. Bianchi"],
  ] as const) {
    page.choose("activities", service);
    await page.settle();
    expect(page.getTitles().resources).toContain(doctor);
    expect(page.criterion("resources")?.unavailableSelection).toBeNull();
  }
});

describe("with grouped doctors", () => {
  /** Dr. Rossi belongs to the group C1, which offers only the services of the group "Heart". */
  const groups = [
    { resource_consumerid: "C1", resourceName: "Heart team" },
    { resource_consumerid: "31", resourceName: "Dr. Verdi" },
    { resource_consumerid: "C3", resourceName: "Dr. Neri" },
  ];
  const createGroupedClinic = () =>
    createClinic({
      settings: { resourcesGroupedBy: "resource_consumerid" },
      respond(path, { resourceid, resource_consumerid, typologyid }) {
        if (path !== "resources/_distinct") return undefined;
        const isTheirs = resourceid || resource_consumerid === "C1";
        const offered = typologyid === "20" ? groups.slice(1) : groups;
        return Promise.resolve(list(isTheirs ? offered.filter((one) => one === groups[0]) : offered));
      },
    });

  it.each([
    ["the doctor's page names", "resourceid=31&resourceName=Dr. Rossi"],
    ["a link names by their own id alone", "resourceid=31"],
    ["a link names by the group's id", "resource_consumerid=C1"],
  ])("a doctor whom %s stays selected, and is named if no longer available", async (_, query) => {
    const { open, route } = createGroupedClinic();
    const page = await open(`search/query/${encodeQuery(query)}`);
    page.choose("activities", "101");
    await page.settle();
    expect(page.getTitles().resources).toBe("Heart team");
    expect(page.search.searchObject.toJSON()).toMatchObject({ resourceid: "", resource_consumerid: "C1" });
    page.choose("activities", "201");
    await page.settle();
    expect(page.search.searchObject.get("resource_consumerid")).toBe("");
    const getUnavailableTitle = () =>
      joinSelectionTitles(page.criterion("resources")?.unavailableSelection ?? { id: "" });
    expect(getUnavailableTitle()).toBe("Heart team");

    const again = await open(route());
    await again.settle();
    await vi.waitFor(() =>
      expect(joinSelectionTitles(again.criterion("resources")?.unavailableSelection ?? { id: "" })).toBe("Heart team"),
    );
    again.choose("activities", "101");
    await again.settle();
    expect(again.getTitles().resources).toBe("Heart team");
  });

  it("does not confuse a doctor with a group that has the same id", async () => {
    const { open } = createGroupedClinic();
    const page = await open(`search/query/${encodeQuery("resourceid=31&typologyid=20&activityid=201")}`);
    await page.settle();
    expect(page.getTitles().resources).toBe("Select All Resources");
    await vi.waitFor(() =>
      expect(joinSelectionTitles(page.criterion("resources")?.unavailableSelection ?? { id: "" })).toBe("Dr. Rossi"),
    );
  });
});

it("restores all selections from the route, after a reload and from the slot list", async () => {
  const { open, route } = createClinic({ settings: { kivAllowMutipleAreaSelection: 1 } });
  const first = await open("search/query/%26/forceQuery/priority%3Da%2526b");
  first.choose("activities", "201");
  await first.settle();
  first.choose("insurances", "8");
  await first.settle();
  first.choose("areas", "4");
  selectCriterion(first.search, "areas", first.entry("areas", "5"), undefined, { insideCriterionCart: true });
  await first.settle();
  first.choose("times", "2");
  expect(first.getTitles()).toMatchObject({
    activities: "Eyes & skin: Service 201",
    insurances: "Cassa",
    areas: "Centro,Borgo",
    times: "Afternoon",
  });
  first.close();

  for (const address of [route(), getAvailabilitiesRoute(first.search).replace("availabilities", "search")]) {
    const again = await open(address);
    await again.settle();
    expect(again.getTitles()).toEqual(first.getTitles());
    expect(again.search.searchObject.toJSON()).toEqual(first.search.searchObject.toJSON());
    expect(again.search.searchObject.get("priority")).toBe("a&b");
    again.close();
  }
});

it("keeps the priority of a paper prescription, which has no criterion", async () => {
  const { open, route } = createClinic();
  const page = await open("search/query/priority%3DU");
  page.choose("activities", "201");
  await page.settle();
  expect(page.search.searchObject.get("priority")).toBe("U");
  expect((await open(route())).search.searchObject.get("priority")).toBe("U");
});

it.each([
  ["has chosen a doctor first is offered only insurances that let one choose", "resource", 1],
  ["chooses the doctor last is offered all insurances", "activity", undefined],
])("a patient who %s", async (_, kivConfigurationTemplate, expected) => {
  const { open, asked } = createClinic({ settings: { kivConfigurationTemplate } });
  await open(`search/query/${encodeQuery("resourceid=31&typologyid=10&activityid=101")}`);
  const getLastRequest = () => asked.findLast(({ path }) => path === "insurances");
  await vi.waitFor(() => expect(getLastRequest()).toBeDefined());
  expect(getLastRequest()?.query.insurance_showResources).toBe(expected);
});

it("groups insurances whose tags are one text", async () => {
  const { open } = createClinic({ settings: { insurancesGroupedByTags: 1, insurances: { order: 0 } } });
  const { criterion } = await open();
  expect(criterion("insurances")?.specialData?.map(({ title }) => title)).toEqual([
    "Select an insurance",
    "North",
    "South",
    "Untagged Insurances Group",
  ]);
});

it("preselects the last insurance and location, unless the patient has declined them", async () => {
  const person = { preSelectLastBookedInsurance: "8", preSelectLastBookedArea: { areaid: "5" } };
  const { open, route } = createClinic({ person, settings: { preSelectLastBookedInsurance: 1 } });
  const page = await open();
  page.choose("activities", "101");
  await page.settle();
  expect(page.getTitles()).toMatchObject({ insurances: "Cassa", areas: "Borgo" });
  page.choose("insurances", "CRITERION_NO_SELECTION");
  await page.settle();
  const again = await open(route());
  await again.settle();
  expect(again.getTitles()).toMatchObject({ insurances: "Select an insurance", areas: "Borgo" });
});

it("limits the lists to the location of the URL, but not to the location of the last appointment", async () => {
  const { KIV, open, asked } = createClinic({ person: { preSelectLastBookedArea: { areaid: "4" } } });
  const getRequestedAreas = (path: string) =>
    [asked.findLast((one) => one.path === path)?.query.areaid].flat().filter(Boolean);
  const show = async (route?: string) => {
    const page = await open(route);
    await vi.waitFor(() => expect(page.criterion("activities")?.hasFetched).toBe(true));
  };
  await show("search/query/areaid%3D5");
  expect(["typologies", "activities"].map(getRequestedAreas)).toEqual([["5"], ["5"]]);
  for (const route of ["", "search/query/areaid%3D4", "search/query/typologyid%3D10%26activityid%3D101%26areaid%3D5"]) {
    await show(route);
    expect(getRequestedAreas("activities")).toEqual([]);
  }
  // Staff open the search with the location that their patient usually visits.
  KIV.isAdminLoggedIn = () => true;
  await show("search/query/userid%3D1002%26areaid%3D5");
  expect(getRequestedAreas("activities")).toEqual([]);
});

it("sends no requests with a location that was cleared", async () => {
  const { open, asked } = createClinic();
  const page = await open();
  page.choose("activities", "101");
  await page.settle();
  page.choose("areas", "5");
  page.choose("activities", "102");
  await page.settle();
  expect(asked.findLast(({ path }) => path === "insurances")?.query).toMatchObject({ activityid: "102" });
  expect(asked.filter(({ path, query }) => path === "insurances" && query.areaid)).toEqual([]);
  expect(page.getTitles().areas).toBe("Borgo");
});

it("lists the doctors of all locations if the last location was only suggested, and clears it for a doctor of another location", async () => {
  const [rossi] = catalogue.resources ?? [];
  const respond: ResponseHandler = (path, { areaid }) =>
    path === "resources" && String(areaid) === "5" ? Promise.resolve(list([rossi])) : undefined;
  const { open, route } = createClinic({ person: { preSelectLastBookedArea: { areaid: "5" } }, respond });
  const page = await open();
  page.choose("activities", "101");
  await page.settle();
  expect(page.getTitles()).toMatchObject({ areas: "Borgo", resources: "Select All Resources" });
  page.choose("resources", "31");
  expect(page.getTitles()).toMatchObject({ areas: "Borgo", resources: "Dr. Rossi" });
  page.choose("resources", "32");
  await page.settle();
  const chosen = { areas: "Select the Area", resources: "Dr. Bianchi" };
  expect(page.getTitles()).toMatchObject(chosen);
  const again = await open(route());
  await again.settle();
  expect(again.getTitles()).toMatchObject(chosen);
  // If the user selects the location, only its doctors are listed.
  again.choose("areas", "5");
  await again.settle();
  expect(again.getTitles().resources).toBe("Dr. Rossi");
});

it.each([
  ["a relative", "search/query/userid%3D1002", false],
  ["a caller at the front desk", "", true],
])("preselects for %s nothing that the account owner has booked", async (_, route, isStaff) => {
  const person = { preSelectLastBookedInsurance: "8", preSelectLastBookedArea: { areaid: "5" } };
  const { KIV, open } = createClinic({ person, settings: { preSelectLastBookedInsurance: 1 } });
  KIV.isAdminLoggedIn = () => isStaff;
  const page = await open(route);
  page.choose("activities", "101");
  await page.settle();
  expect(Object.values(page.getTitles()).join()).not.toMatch(/Cassa|Borgo/);
});

it("searches a prescription with the insurance that covers it, unless the patient declines, and lists its doctors", async () => {
  const [mutua, cassa] = catalogue.insurances ?? [];
  const { open, route, asked } = createClinic({
    settings: { kivConfigurationTemplate: "resource", preSelectLastBookedInsurance: 1, insurances: { order: 9 } },
    person: { preSelectLastBookedInsurance: "8" },
    respond: (path) =>
      path === "insurances" ? Promise.resolve(list([{ ...mutua, prescription_code_enabled: 1 }, cassa])) : undefined,
  });
  const prescribedServices = "nre_activityids%5B%5D%3D101%26nre_activityids%5B%5D%3D102%26nre_typologyids%5B%5D%3D10";
  const page = await open(`search/query/prescription_code%3D050A1/forceQuery/${prescribedServices}`);
  const getDoctorQuery = () => asked.findLast(({ path }) => path === "resources")?.query;
  expect(getDoctorQuery()).toMatchObject({ activityid: ["101", "102"], typologyid: "10" });
  page.choose("resources", "31");
  await vi.waitFor(() => expect(page.criterion("activities")?.hasFetched).toBe(true));
  page.choose("activities", "101");
  await page.settle();
  expect(page.getTitles()).toMatchObject({ insurances: "Mutua" });
  page.choose("insurances", CRITERION_NO_SELECTION);
  page.choose("activities", "102");
  await page.settle();
  expect(page.getTitles()).toMatchObject({ insurances: "Select an insurance" });
  const again = await open(route());
  await again.settle();
  expect(again.getTitles()).toMatchObject({ insurances: "Select an insurance" });
});

it("lists the doctor of the last appointment first", async () => {
  const respond: ResponseHandler = (path, query) =>
    path === "reservations" ? Promise.resolve(list(query.typologyid === "10" ? [{ resourceid: 32 }] : [])) : undefined;
  const { open } = createClinic({ person: {}, settings: { preSelectLastBookedResourceByTypology: 1 }, respond });
  const page = await open();
  page.choose("activities", "101");
  await page.settle();
  expect(page.getTitles().resources).toBe("KIV Last Resource Selected Dr. Bianchi");
  expect(page.search.searchObject.get("resourceid")).toBe("32");
  page.choose("activities", "201");
  await page.settle();
  // The suggested doctor was never selected by the patient.
  expect(page.getTitles().resources).toBe("Select All Resources");
});

it("starts today if the day of a link is in the past", async () => {
  const { open } = createClinic();
  const page = await open(
    "search/query/typologyid%3D10%26activityid%3D101%26start_date%3D01{PERCENT}2F02{PERCENT}2F2020",
  );
  await page.settle();
  expect(page.getTitles().dates).not.toContain("2020");
  const impossible = await open(
    "search/query/typologyid%3D10%26activityid%3D101%26start_date%3D31{PERCENT}2F02{PERCENT}2F2099",
  );
  await impossible.settle();
  expect(impossible.getTitles().dates).not.toMatch(/2099|NaN/);
});

it("keeps all selections in the route while the lists are loading", async () => {
  const { open, route } = createClinic();
  const page = await open("search/query/typologyid%3D10%26activityid%3D101%26insuranceid%3D7%26resourceid%3D32");
  expect(decodeQuery(route())).toMatch(/activityid=101.*resourceid=32/);
  await page.settle();
  expect(page.getTitles()).toMatchObject({ insurances: "Mutua", resources: "Dr. Bianchi" });
});

it("fetches the later lists again after a change, and keeps selections that are still available", async () => {
  let places = catalogue.areas;
  const respond: ResponseHandler = (path) => (path === "areas" ? Promise.resolve(list(places)) : undefined);
  const { open } = createClinic({ respond });
  const page = await open();
  page.choose("activities", "101");
  await page.settle();
  page.choose("areas", "4");
  await page.settle();
  page.choose("resources", "32");
  places = [
    { areaid: 5, areaTitle: "Borgo" },
    { areaid: 6, areaTitle: "Porta" },
  ];
  page.choose("insurances", "7");
  expect(page.getTitles()).toMatchObject({ areas: "Select the Area", resources: "Select All Resources" });
  await page.settle();
  expect(page.getTitles()).toMatchObject({ areas: "Select the Area", resources: "Dr. Bianchi" });
});

it("clears a prefilled doctor when there are several again, and restores the user's own selection", async () => {
  const [rossi, bianchi] = catalogue.resources ?? [];
  const respond: ResponseHandler = (path, query) => {
    const places = [query.areaid].flat().map(String);
    return path === "resources" && places.includes("4") ? Promise.resolve(list([rossi])) : undefined;
  };
  const { open, route } = createClinic({ respond });
  const page = await open();
  page.choose("activities", "101");
  await page.settle();
  page.choose("areas", "4");
  await page.settle();
  expect(page.getTitles().resources).toBe("Dr. Rossi");
  page.choose("areas", "5");
  await page.settle();
  expect(page.getTitles().resources).toBe("Select All Resources");

  page.choose("resources", String(bianchi?.resourceid));
  page.choose("areas", "4");
  await page.settle();
  expect(page.getTitles().resources).toBe("Dr. Rossi");
  expect(page.criterion("resources")?.unavailableSelection).toMatchObject({ title: "Dr. Bianchi" });
  // The user returns from the slot list, or reloads the page.
  const again = await open(route());
  await again.settle();
  expect(again.getTitles().resources).toBe("Dr. Rossi");
  again.choose("areas", "5");
  await again.settle();
  expect(again.getTitles().resources).toBe("Dr. Bianchi");
});

it.each([
  ["that is not offered", { insuranceid: 7 }, [{ resourceid: 32 }, { resourceid: 33 }]],
  ["that the service leaves to the clinic", { isHiddenResource: 1 }, []],
])("restores a doctor %s after the page was opened again", async (_, more, others) => {
  const { open, route } = createClinic({
    respond: (path, { activityid }) => {
      if (path === "activities") return Promise.resolve(list([service("101", "10"), service("102", "10", more)]));
      return path === "resources" && activityid === "102" ? Promise.resolve(list(others)) : undefined;
    },
  });
  const page = await open();
  page.choose("activities", "101");
  await page.settle();
  page.choose("resources", "31");
  page.choose("activities", "102");
  await page.settle();
  page.close();

  const again = await open(route());
  await again.settle();
  expect(again.search.searchObject.get("resourceid")).toBe("");
  again.choose("activities", "101");
  await again.settle();
  expect(again.getTitles()).toMatchObject({ resources: "Dr. Rossi" });

  again.choose("activities", "102");
  await again.settle();
  again.close();
  const anew = await open();
  anew.choose("activities", "101");
  await anew.settle();
  expect(anew.getTitles()).toMatchObject({ resources: "Select All Resources" });
});

it("sends doctor and location with the request if the insurance hides them, and reports neither as unavailable", async () => {
  const { open, route } = createClinic({
    respond: (path, { activityid, resourceid }) => {
      if (path === "insurances")
        return Promise.resolve(list([{ insuranceid: 7 }, { insuranceid: 8, kivBookability: 2 }]));
      const isOffered = activityid === "101" || resourceid !== "31";
      return path === "resources" && !isOffered ? Promise.resolve(list([])) : undefined;
    },
  });
  const page = await open();
  const getHiddenSelectionsAndFields = async ({ search }: typeof page) => [
    getHiddenSelections(search.getState().criteria),
    await fetchHiddenSelections(search),
  ];
  page.choose("activities", "101");
  await page.settle();
  page.choose("areas", "4");
  await page.settle();
  page.choose("resources", "31");
  page.choose("insurances", "8");
  await page.settle();
  const expectedFields = { areaid: 4, areaTitle: "Centro", resourceid: 31, resourceName: "Dr. Rossi" };
  expect(await getHiddenSelectionsAndFields(page)).toMatchObject([[], expectedFields]);
  page.close();

  const again = await open(route());
  await again.settle();
  expect(await getHiddenSelectionsAndFields(again)).toMatchObject([[], expectedFields]);
  // The doctor does not offer this service.
  again.choose("activities", "102");
  await again.settle();
  expect(await getHiddenSelectionsAndFields(again)).toEqual([[], expect.not.objectContaining({ resourceid: 31 })]);
});

it("starts without the doctor whom the previous caller wanted but could not get", async () => {
  const others = [{ resourceid: 32 }, { resourceid: 33 }];
  const { open } = createClinic({
    respond: (path, { activityid }) =>
      path === "resources" && activityid === "102" ? Promise.resolve(list(others)) : undefined,
  });
  const page = await open();
  page.choose("activities", "101");
  await page.settle();
  page.choose("resources", "31");
  page.choose("activities", "102");
  await page.settle();
  page.choose("activities", "201");
  resetSelectedUser(page.search);
  page.close();

  // The next patient has an insurance.
  const next = await open("search/query/insuranceid%3D7");
  next.choose("activities", "101");
  await next.settle();
  expect(next.getTitles()).toMatchObject({ resources: "Select All Resources" });
});

it("searches with the preselected insurance if the list of insurances cannot be loaded", async () => {
  const respond: ResponseHandler = (path) => (path === "insurances" ? Promise.reject(undefined) : undefined);
  const { open } = createClinic({ respond });
  const page = await open("search/query/typologyid%3D10%26activityid%3D101%26insuranceid%3D7");
  await page.settle();
  const { criteria, multipleCart } = page.search.getState();
  expect(searchButtonEnabled(criteria, multipleCart, false)).toBe(true);
  expect(decodeQuery(getAvailabilitiesRoute(page.search))).toContain("insuranceid=7");
});

it("ignores the list of an outdated search and does not wait for it", async () => {
  const resolveLateResponse: (() => void)[] = [];
  const respond: ResponseHandler = (path, query) =>
    path === "resources" && query.activityid === "101"
      ? new Promise((resolve) =>
          resolveLateResponse.push(() => resolve(list([{ resourceid: 99, resourceName: "Wrong" }]))),
        )
      : undefined;
  const { open } = createClinic({ respond });
  const page = await open();
  page.choose("activities", "101");
  await vi.waitFor(() => expect(resolveLateResponse).toHaveLength(1));
  page.choose("activities", "201");
  await page.settle();
  resolveLateResponse[0]?.();
  await Promise.resolve();
  expect(page.criterion("resources")?.data?.map(({ id }) => id)).toEqual(["CRITERION_NO_SELECTION", "31", "32"]);
});

it.each<[string, () => Promise<ResponseEnvelope>, string]>([
  ["is refused", () => Promise.resolve({ result: "ERROR", exception: "X", msg: "Not today" }), "Not today"],
  ["breaks off", () => Promise.reject(undefined), "Kiv Criterion Not Loaded"],
])("continues with the next list if one %s, and can fetch it again", async (_, fail, error) => {
  let isBroken = true;
  const { open } = createClinic({ respond: (path) => (path === "areas" && isBroken ? fail() : undefined) });
  const page = await open("search/query/typologyid%3D10%26activityid%3D101%26areaid%255B%255D%3D5");
  await page.settle();
  expect(page.criterion("areas")).toMatchObject({ error, data: [] });
  expect(page.criterion("resources")?.data).toHaveLength(3);
  isBroken = false;
  retryCriterion(page.search, "areas");
  await vi.waitFor(() => expect(page.getTitles().areas).toBe("Borgo"));
});

it("searches several services, and removes them one by one", async () => {
  const { open, asked } = createClinic();
  const page = await open();
  page.choose("activities", "101");
  await page.settle();
  addToCart(page.search, page.entry("activities", "101") as GroupedItem);
  addToCart(page.search, page.entry("activities", "201") as GroupedItem);
  await vi.waitFor(() => expect(page.criterion("areas")?.hasFetched).toBe(true));
  expect(page.search.searchObject.get("all_activityids")).toEqual(["101", "201"]);
  expect(page.criterion("areas")?.compulsory).toBe(true);
  const areas = asked.findLast(({ path }) => path === "areas");
  expect(areas?.query).toMatchObject({ all_activityids: ["101", "201"] });
  expect(areas?.query).not.toHaveProperty("activityid");

  deleteFromCart(page.search, "101");
  expect(page.getTitles().activities).toBe("Eyes & skin: Service 201");
  // A single service has a list of doctors again, and the location is optional.
  await page.settle();
  expect(page.criterion("resources")?.isHidden).toBe(false);
  expect(page.criterion("areas")?.compulsory).toBe(false);
  deleteFromCart(page.search, "201");
  expect(page.search.getState().multipleCart).toEqual({ cart: [], mode: null });
  expect(page.criterion("activities")?.selected).toBeNull();
  expect(page.criterion("areas")?.compulsory).toBe(false);
});

it.each([
  ["one of", ["101"], "Service 201"],
  ["all of", [], "Service 101, Service 201"],
])(
  "reports %s several services as unavailable at another location, and restores them",
  async (_, left, unavailableTitles) => {
    const respond: ResponseHandler = (path, { areaid, activityid }) =>
      path === "activities" && String(areaid) === "5" && !activityid
        ? Promise.resolve(list(catalogue.activities?.filter((one) => left.includes(String(one.activityid)))))
        : undefined;
    const { open, route } = createClinic({ settings: { kivConfigurationTemplate: "area" }, respond });
    let page = await open("search/query/areaid%255B%255D%3D4");
    const expectServices = (found: string[], missed: string | null) =>
      vi.waitFor(() => {
        const { hasFetched, unavailableSelection: wish } = page.criterion("activities") ?? {};
        const services = page.search.getState().multipleCart.cart.map(({ activityid }) => activityid);
        expect([hasFetched, services, wish && joinSelectionTitles(wish, services)]).toEqual([true, found, missed]);
      });
    await expectServices([], null);
    addToCart(page.search, page.entry("activities", "101") as GroupedItem);
    addToCart(page.search, page.entry("activities", "201") as GroupedItem);
    page.choose("areas", "5");
    await expectServices(left, unavailableTitles);
    // After a reload, only the URL and the booking draft are left.
    page.close();
    page = await open(route());
    await expectServices(left, unavailableTitles);
    page.choose("areas", "4");
    await expectServices(["101", "201"], null);
  },
);

it("restores several services when an earlier selection changes, unless the user has removed them", async () => {
  const { open } = createClinic({ settings: { insurances: { order: 0 } } });
  const page = await open();
  await page.settle().catch(() => {});
  await vi.waitFor(() => expect(page.criterion("activities")?.hasFetched).toBe(true));
  page.choose("activities", "101");
  addToCart(page.search, page.entry("activities", "101") as GroupedItem);
  addToCart(page.search, page.entry("activities", "201") as GroupedItem);
  const cart = () => page.search.getState().multipleCart.cart.map(({ activityid }) => activityid);
  page.choose("insurances", "7");
  await vi.waitFor(() => expect(cart()).toEqual(["101", "201"]));
  clearServices(page.search);
  page.choose("insurances", "8");
  await vi.waitFor(() => expect(page.criterion("activities")?.hasFetched).toBe(true));
  expect(cart()).toEqual([]);
  expect(page.criterion("activities")?.selected).toBeNull();
});

it("searches a bundle with its services, and clears both for the next search", async () => {
  const { open, route } = createClinic({ settings: { includeBundles: 1 } });
  const page = await open();
  page.choose("activities", "900");
  await vi.waitFor(() => expect(page.search.getState().multipleCart.cart).toHaveLength(2));
  expect(page.search.searchObject.toJSON()).toMatchObject({
    bundle_activityid: "900",
    all_activityids: ["101", "201"],
  });

  const again = await open(route());
  await vi.waitFor(() => expect(again.search.getState().bundle).toMatchObject({ activityid: "900" }));
  await vi.waitFor(() =>
    expect(again.criterion("activities")).toMatchObject({ hasFetched: true, unavailableSelection: null }),
  );
  again.choose("activities", "101");
  expect(again.search.getState()).toMatchObject({ bundle: null, multipleCart: { cart: [], mode: null } });
  expect(again.search.searchObject.toJSON()).toMatchObject({ bundle_activityid: "", all_activityids: [] });
});

it("never searches for a bundle without its services", async () => {
  const respond: ResponseHandler = (path) =>
    path.endsWith("_bundle") ? Promise.resolve({ result: "ERROR" }) : undefined;
  const { open, alerts } = createClinic({ respond });
  const page = await open("search/query/typologyid%3D20%26activityid%3D900");
  expect(alerts).toMatchObject([{ type: "danger" }]);
  expect(page.criterion("activities")?.selected).toBeNull();
  page.choose("activities", "900");
  await vi.waitFor(() => expect(alerts).toHaveLength(2));
  expect(page.search.searchObject.get("activityid")).toBe("");
  const { criteria, multipleCart } = page.search.getState();
  expect(searchButtonEnabled(criteria, multipleCart, false)).toBe(false);
});

it("replaces the combined criterion by its two criteria", async () => {
  const { open, route } = createClinic({ settings: { kivSecondConfigurationTemplate: "resource" } });
  const page = await open();
  const [, doctors] = page.criterion("COMBINED_CRITERION")?.combinedCriteria ?? [];
  selectedCombinedCriterion(page.search, "resources", doctors?.data?.[0] as CriterionSelection);
  expect(
    page.search
      .getState()
      .criteria.map(({ name }) => name)
      .slice(0, 3),
  ).toEqual(["resources", "insurances", "activities"]);
  const again = await open(route());
  expect(again.getTitles().resources).toBe("Dr. Rossi");
  // The user clears the selected doctor.
  page.choose("resources", CRITERION_NO_SELECTION);
  expect(page.criterion("resources")?.selected).toBeNull();
  expect(route()).not.toContain("resourceid");
});

it("selects an address only after it was entered", async () => {
  const { open } = createClinic({ settings: { kivSecondConfigurationTemplate: "area" } });
  const page = await open();
  openAddressInput(page.search, "areas");
  expect(page.search.shouldOpenAddressInput).toBe(true);
  const { criteria, multipleCart } = page.search.getState();
  expect(criteria[0]).toMatchObject({ name: "areas", cart: [], selected: null });
  expect(searchButtonEnabled(criteria, multipleCart, false)).toBe(false);
});
