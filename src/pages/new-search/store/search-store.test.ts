/*
 * Plays whole searches against a simulated clinic and checks what the user sees, what is requested
 * and what ends up in the route. createClinic answers the requests and records them, together with
 * the alerts and the latest route. Its openSearch builds a search from a route, starts loading the
 * lists and returns helpers to select items and read titles. Many tests select something, wait for
 * the lists and then open getRoute() again, which stands for a reload. Pages of one clinic share
 * its KIV and local storage, while separate clinics share nothing but the constant catalogue.
 */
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
import { addToCart, clearServiceCriterion, deleteFromCart } from "./service-cart.ts";

/**
 * The extra fields are spread last, so that a test can add a field such as isHiddenResource or
 * replace one of the defaults.
 */
const createService = (activityid: string, typologyid: string, fields: PlatformRecord = {}) => ({
  id: activityid,
  activityid,
  activityTitle: `Service ${activityid}`,
  typologyid,
  isActivityWebTitle: 0,
  isHiddenArea: 0,
  ...fields,
});

/**
 * The keys are the search paths of the requests, so a path without a key, such as "reservations",
 * gets a response whose results are undefined. All tests share these records. A test that needs
 * other data therefore builds a new list, for example with slice or a spread, and does not change
 * this one.
 */
const catalogue: Record<string, PlatformRecord[]> = {
  typologies: [
    { typologyid: "10", typologyTitle: "Heart" },
    { typologyid: "20", typologyTitle: "Eyes & skin" },
  ],
  activities: [
    createService("101", "10"),
    createService("102", "10"),
    createService("201", "20"),
    createService("900", "20", { setid: 5 }),
  ],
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
/**
 * The response to a path that ends in "_bundle", whichever service was asked for. Its two services
 * also exist in the catalogue, one in each category.
 */
const bundle = {
  activityid: "900",
  activityTitle: "Service 900",
  bundle: [
    { activityid: "101", typologyid: "10" },
    { activityid: "201", typologyid: "20" },
  ],
};

const createListResponse = (results: unknown): ResponseEnvelope => ({ result: "OK", return: { results } });

/**
 * Returning undefined leaves the request to the catalogue, so a test describes only the responses
 * that differ.
 */
type ResponseHandler = (path: string, query: Record<string, unknown>) => Promise<ResponseEnvelope> | undefined;

interface ClinicOptions {
  /**
   * Overrides the default settings one key at a time. A nested value such as `insurances` is
   * replaced as a whole.
   */
  settings?: Record<string, unknown>;
  respond?: ResponseHandler;
  /**
   * An empty object already counts as signed in, because isLoggedIn only compares with undefined.
   * Tests use this when the last appointments matter but the patient's data do not.
   */
  signedInPatient?: Record<string, unknown>;
}

/** Creates a clinic whose lists load at once, unless `respond` returns another response. */
function createClinic({ settings = {}, respond, signedInPatient }: ClinicOptions = {}) {
  // Grows over all pages of the clinic. Tests therefore look for the latest matching request with
  // findLast, or filter the whole list to prove that something was not requested at any time.
  const requests: { path: string; query: Record<string, unknown> }[] = [];
  const alerts: unknown[] = [];
  let route = "";
  // A criterion is enabled if its setting is truthy, so `{}` is enough to show it. Without an
  // `order` it counts as 0, which places the insurances, with 1, behind the others by default.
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
    isLoggedIn: () => signedInPatient !== undefined,
    getLoggedUserId: () => "1001",
    isAdminLoggedIn: () => false,
    getLoggedUserDataField: (name: string) => signedInPatient?.[name],
    log: () => {},
    // Only remembers the route and opens nothing. A test that wants to see the effect of a reload
    // has to pass getRoute() to openSearch itself.
    navigate: (newRoute: string) => {
      route = newRoute;
    },
    // Records the request before it is answered, so that failing and pending ones are listed too.
    // The test's own response comes first, then the bundle, then the catalogue.
    ajaxRest: ({ searchPath = "", querystring = {} }: RequestOptions) => {
      const query = querystring as Record<string, unknown>;
      requests.push({ path: searchPath, query });
      const customResponse = respond?.(searchPath, query);
      if (customResponse) return customResponse;
      if (searchPath.endsWith("_bundle")) return Promise.resolve({ result: "OK", return: bundle });
      return Promise.resolve(createListResponse(catalogue[searchPath]));
    },
  });
  // Clearing an alert does not remove it from the list, so the length counts all alerts since the
  // clinic was created.
  KIV.commands.setHandlers({ "KIV:alert": (alert) => alerts.push(alert), "KIV:clearAlert": () => {} });

  const openSearch = async (searchRoute = "") => {
    // Splits the route into the query and the optional forced query, both still encoded. An
    // encoded slash therefore does not end the first part. A route that does not match, such as
    // the empty one, leaves both parts empty and opens a new search.
    const [, query = "", forcedQuery = ""] = /^search\/query\/([^/]*)(?:\/forceQuery\/(.*))?$/.exec(searchRoute) ?? [];
    const search = createSearchFromRoute(KIV, decodeQuery(query), decodeQuery(forcedQuery));
    // Not awaited, because the page does not wait for these titles either. They can arrive after
    // the lists, so tests that check such a title have to poll for it. A failure is swallowed to
    // keep it from ending the test run as an unhandled rejection.
    void fetchMissingTitles(search).catch(() => {});
    const close = startFetchingLists(search);
    const getCriterion = (name: CriterionName) => findCriterion(search.getState().criteria, name);
    // Finds an item or one of its sub-items by id. Services are nested in their categories, so
    // "101" gives the pair of category and service, while a location gives the item alone. The
    // entry for no selection is part of the list as well, so clearing a criterion works in the
    // same way. An unknown id throws here, before the test goes on with an undefined selection.
    const getItem = (name: CriterionName, id: string): CriterionSelection => {
      for (const item of getCriterion(name)?.data ?? []) {
        const subItem = item.subData?.find((child) => child.id === id);
        if (subItem) return { item, subItem };
        if (item.id === id) return item;
      }
      throw new Error(`${name} has no ${id}`);
    };
    // Hidden criteria do not hold up the wait. A list that failed counts as fetched, on which the
    // tests with refused or rejected lists rely.
    const waitForLists = () =>
      vi.waitFor(() =>
        expect(search.getState().criteria.every((criterion) => criterion.isHidden || criterion.hasFetched)).toBe(true),
      );
    // Reads what each visible criterion shows. Several selected items are joined by a comma
    // without a space, as in "Centro,Borgo". With an empty cart the joined text is empty, and the
    // selected title or the placeholder takes its place.
    const getTitles = () =>
      Object.fromEntries(
        search
          .getState()
          .criteria.filter(({ isHidden }) => !isHidden)
          .map(({ name, cart, selectedTitle }) => [name, cart.map(({ title }) => title).join() || selectedTitle]),
      );
    // Waits for the first list alone, so that a test can select from it at once. The later lists
    // may still be loading when openSearch returns.
    await vi.waitFor(() => expect(search.getState().criteria[0]?.hasFetched).toBe(true));
    return {
      search,
      getCriterion,
      getItem,
      waitForLists,
      getTitles,
      close,
      // Looks the item up at the moment of the call, so the list of this criterion has to be
      // loaded by then.
      selectItem: (name: CriterionName, id: string) => selectCriterion(search, name, getItem(name, id)),
    };
  };
  // The route is a reassigned string and needs a function to read its latest value. The two arrays
  // stay the same objects and can be handed out directly.
  return { KIV, openSearch, requests, alerts, getRoute: () => route };
}

it("does not select an item again that the user has cleared", async () => {
  const { openSearch, getRoute } = createClinic({
    settings: { preSelectLastBookedResourceByTypology: 1 },
    signedInPatient: {},
    // A single insurance is selected without the user, and the last appointment suggests doctor
    // 32. The test thus covers two kinds of automatic selection.
    respond: (path) => {
      if (path === "insurances") return Promise.resolve(createListResponse(catalogue.insurances?.slice(0, 1)));
      return path === "reservations" ? Promise.resolve(createListResponse([{ resourceid: 32 }])) : undefined;
    },
  });
  const firstPage = await openSearch();
  firstPage.selectItem("activities", "101");
  await firstPage.waitForLists();
  expect(firstPage.getTitles()).toMatchObject({
    insurances: "Mutua",
    resources: expect.stringContaining("Dr. Bianchi"),
  });
  firstPage.selectItem("insurances", CRITERION_NO_SELECTION);
  await firstPage.waitForLists();
  firstPage.selectItem("resources", CRITERION_NO_SELECTION);
  await firstPage.waitForLists();
  // Kept as the expected value for the reopened page, so that the test need not repeat the
  // placeholder texts.
  const titlesWithoutSelections = firstPage.getTitles();
  expect(titlesWithoutSelections).not.toMatchObject({ insurances: "Mutua" });
  expect(titlesWithoutSelections.resources).not.toContain("Dr. Bianchi");

  const reopenedPage = await openSearch(getRoute());
  await reopenedPage.waitForLists();
  expect(reopenedPage.getTitles()).toEqual(titlesWithoutSelections);
  // Service 102 belongs to the same category as 101, so the same doctor would be suggested again.
  // The new lists must not bring back what the user has cleared, and only the title of the service
  // may differ.
  reopenedPage.selectItem("activities", "102");
  await reopenedPage.waitForLists();
  expect(reopenedPage.getTitles()).toEqual({ ...titlesWithoutSelections, activities: "Heart: Service 102" });
});

it("preselects the last doctor for each category of services, without treating it as the patient's selection", async () => {
  const { openSearch } = createClinic({
    settings: { preSelectLastBookedResourceByTypology: 1 },
    signedInPatient: {},
    // The last appointment was with doctor 31 in category 10 and with doctor 32 in category 20.
    // Each category lists its own doctor and doctor 33. The second entry matters, because a doctor
    // who is alone in the list would be selected even without an earlier appointment.
    respond(path, { typologyid }) {
      if (path === "reservations")
        return Promise.resolve(createListResponse([{ resourceid: typologyid === "10" ? 31 : 32 }]));
      const availableDoctor = catalogue.resources?.[typologyid === "10" ? 0 : 1];
      return path === "resources" && typologyid
        ? Promise.resolve(createListResponse([availableDoctor, { resourceid: 33 }]))
        : undefined;
    },
  });
  const page = await openSearch();
  for (const [service, doctor] of [
    ["101", "Dr. Rossi"],
    ["201", "Dr. Bianchi"],
  ] as const) {
    page.selectItem("activities", service);
    await page.waitForLists();
    expect(page.getTitles().resources).toContain(doctor);
    // When the service changes to 201, doctor 31 is no longer in the list. If the suggestion
    // counted as the patient's selection, this doctor would now be reported as unavailable.
    expect(page.getCriterion("resources")?.unavailableSelection).toBeNull();
  }
});

describe("with grouped doctors", () => {
  /** Dr. Rossi belongs to the group C1, whose doctors offer only services of the category "Heart". */
  const groups = [
    { resource_consumerid: "C1", resourceName: "Heart team" },
    { resource_consumerid: "31", resourceName: "Dr. Verdi" },
    { resource_consumerid: "C3", resourceName: "Dr. Neri" },
  ];
  // These doctors are requested from "resources/_distinct" and identified by resource_consumerid.
  // Other paths still get the catalogue, where id 31 is Dr. Rossi and not the group of the same
  // id.
  const createGroupedClinic = () =>
    createClinic({
      settings: { resourcesGroupedBy: "resource_consumerid" },
      respond(path, { resourceid, resource_consumerid, typologyid }) {
        if (path !== "resources/_distinct") return undefined;
        // A request for a certain doctor or for C1 asks for the heart team alone. In category 20
        // that group has already been cut off, so the answer is empty. Without a doctor, category
        // 20 gets the two other groups. The comparison by identity works because slice keeps the
        // same objects.
        const isHeartTeamRequested = resourceid || resource_consumerid === "C1";
        const availableGroups = typologyid === "20" ? groups.slice(1) : groups;
        return Promise.resolve(
          createListResponse(
            isHeartTeamRequested ? availableGroups.filter((group) => group === groups[0]) : availableGroups,
          ),
        );
      },
    });

  it.each([
    ["the doctor's id and name", "resourceid=31&resourceName=Dr. Rossi"],
    ["the doctor's id", "resourceid=31"],
    ["the group's id", "resource_consumerid=C1"],
  ])(
    "a link with %s selects the group, whose name is still shown when the group is not available",
    async (_, query) => {
      const { openSearch, getRoute } = createGroupedClinic();
      const page = await openSearch(`search/query/${encodeQuery(query)}`);
      page.selectItem("activities", "101");
      await page.waitForLists();
      expect(page.getTitles().resources).toBe("Heart team");
      // Whichever form the link had, the search continues with the id of the group, and the id of
      // the single doctor is emptied.
      expect(page.search.searchObject.toJSON()).toMatchObject({ resourceid: "", resource_consumerid: "C1" });
      // Service 201 is in category 20, which the heart team does not offer. The group must leave
      // the search but keep its name, so that the page can say who is not available.
      page.selectItem("activities", "201");
      await page.waitForLists();
      expect(page.search.searchObject.get("resource_consumerid")).toBe("");
      const getUnavailableTitle = () =>
        joinSelectionTitles(page.getCriterion("resources")?.unavailableSelection ?? { id: "" });
      expect(getUnavailableTitle()).toBe("Heart team");

      const reopenedPage = await openSearch(getRoute());
      await reopenedPage.waitForLists();
      // The name is polled, because waitForLists does not cover the titles that openSearch fetches
      // on the side.
      await vi.waitFor(() =>
        expect(joinSelectionTitles(reopenedPage.getCriterion("resources")?.unavailableSelection ?? { id: "" })).toBe(
          "Heart team",
        ),
      );
      // Back in category 10 the group is offered again. The selection has to return, although it
      // was unavailable when the page was opened.
      reopenedPage.selectItem("activities", "101");
      await reopenedPage.waitForLists();
      expect(reopenedPage.getTitles().resources).toBe("Heart team");
    },
  );

  // The link means doctor 31, whose group is not offered in category 20. The list does contain a
  // group with the id 31, Dr. Verdi. Comparing the bare ids would select that group, so the test
  // expects no selection and the name of the doctor as the unavailable one.
  it("does not confuse a doctor with a group that has the same id", async () => {
    const { openSearch } = createGroupedClinic();
    const page = await openSearch(`search/query/${encodeQuery("resourceid=31&typologyid=20&activityid=201")}`);
    await page.waitForLists();
    expect(page.getTitles().resources).toBe("Select All Resources");
    await vi.waitFor(() =>
      expect(joinSelectionTitles(page.getCriterion("resources")?.unavailableSelection ?? { id: "" })).toBe("Dr. Rossi"),
    );
  });
});

it("restores all selections from the route after a reload, and after going back from the slot list", async () => {
  const { openSearch, getRoute } = createClinic({ settings: { kivAllowMutipleAreaSelection: 1 } });
  // The forced priority is encoded twice. The first decoding turns %2526 into %26, and the second
  // turns that into an ampersand within the value. Decoding both at once would split "a&b" into
  // two fields.
  const firstPage = await openSearch("search/query/%26/forceQuery/priority%3Da%2526b");
  firstPage.selectItem("activities", "201");
  await firstPage.waitForLists();
  firstPage.selectItem("insurances", "8");
  await firstPage.waitForLists();
  firstPage.selectItem("areas", "4");
  // With insideCriterionCart the second location joins the first one instead of replacing it.
  selectCriterion(firstPage.search, "areas", firstPage.getItem("areas", "5"), undefined, { insideCriterionCart: true });
  await firstPage.waitForLists();
  firstPage.selectItem("times", "2");
  expect(firstPage.getTitles()).toMatchObject({
    activities: "Eyes & skin: Service 201",
    insurances: "Cassa",
    areas: "Centro,Borgo",
    times: "Afternoon",
  });
  firstPage.close();

  // The slot list has its own route, which differs from the search route in its first word. Both
  // have to contain the complete search, also after the first page is closed.
  for (const restoredRoute of [
    getRoute(),
    getAvailabilitiesRoute(firstPage.search).replace("availabilities", "search"),
  ]) {
    const reopenedPage = await openSearch(restoredRoute);
    await reopenedPage.waitForLists();
    expect(reopenedPage.getTitles()).toEqual(firstPage.getTitles());
    // Compares the complete search and not only the titles, so that a lost field without a visible
    // criterion is noticed too.
    expect(reopenedPage.search.searchObject.toJSON()).toEqual(firstPage.search.searchObject.toJSON());
    expect(reopenedPage.search.searchObject.get("priority")).toBe("a&b");
    reopenedPage.close();
  }
});

it("keeps the priority of a paper prescription in the route, although the search has no criterion for it", async () => {
  const { openSearch, getRoute } = createClinic();
  const page = await openSearch("search/query/priority%3DU");
  page.selectItem("activities", "201");
  await page.waitForLists();
  // Selecting a service rebuilds the search from the criteria, and no criterion supplies the
  // priority. It has to be carried over from the previous search, first into the new one and then
  // into the route.
  expect(page.search.searchObject.get("priority")).toBe("U");
  expect((await openSearch(getRoute())).search.searchObject.get("priority")).toBe("U");
});

it.each([
  ["by doctor lists only insurances with which patients can choose the doctor", "resource", 1],
  ["by service lists all insurances", "activity", undefined],
])("a search %s", async (_, kivConfigurationTemplate, expectedFilter) => {
  const { openSearch, requests } = createClinic({ settings: { kivConfigurationTemplate } });
  await openSearch(`search/query/${encodeQuery("resourceid=31&typologyid=10&activityid=101")}`);
  const getLastRequest = () => requests.findLast(({ path }) => path === "insurances");
  // The second case expects an undefined filter, which a request that was never sent would also
  // give. Waiting for the request first keeps that case from passing by accident.
  await vi.waitFor(() => expect(getLastRequest()).toBeDefined());
  expect(getLastRequest()?.query.insurance_showResources).toBe(expectedFilter);
});

it("groups insurances by tags that the platform sends as one text", async () => {
  // Order 0 puts the insurances first, so their list has already loaded when openSearch returns.
  const { openSearch } = createClinic({ settings: { insurancesGroupedByTags: 1, insurances: { order: 0 } } });
  const { getCriterion } = await openSearch();
  // The tags "North,South" have to give two groups, each with its own title. Insurance 8 has no
  // tags and creates the last group. The first entry is the one for no selection.
  expect(getCriterion("insurances")?.specialData?.map(({ title }) => title)).toEqual([
    "Select an insurance",
    "North",
    "South",
    "Untagged Insurances Group",
  ]);
});

it("preselects the last insurance and location, unless the patient has cleared them", async () => {
  const signedInPatient = { preSelectLastBookedInsurance: "8", preSelectLastBookedArea: { areaid: "5" } };
  const { openSearch, getRoute } = createClinic({
    signedInPatient,
    settings: { preSelectLastBookedInsurance: 1 },
  });
  const page = await openSearch();
  page.selectItem("activities", "101");
  await page.waitForLists();
  expect(page.getTitles()).toMatchObject({ insurances: "Cassa", areas: "Borgo" });
  // Clears the insurance and leaves the location alone. After the reload, only the insurance may
  // stay empty, and the location is suggested as before.
  page.selectItem("insurances", "CRITERION_NO_SELECTION");
  await page.waitForLists();
  const reopenedPage = await openSearch(getRoute());
  await reopenedPage.waitForLists();
  expect(reopenedPage.getTitles()).toMatchObject({ insurances: "Select an insurance", areas: "Borgo" });
});

it("limits the lists to the location of the URL, but not to the location of the last appointment", async () => {
  const { KIV, openSearch, requests } = createClinic({ signedInPatient: { preSelectLastBookedArea: { areaid: "4" } } });
  // The location can be a single value, a list or absent. All three become a list, so "5" and
  // ["5"] both give ["5"], and undefined gives an empty list.
  const getRequestedAreas = (path: string) =>
    [requests.findLast((request) => request.path === path)?.query.areaid].flat().filter(Boolean);
  const openRoute = async (route?: string) => {
    const page = await openSearch(route);
    // Waits for the services of this page. Otherwise findLast could still return the request of
    // the page that was opened before it.
    await vi.waitFor(() => expect(page.getCriterion("activities")?.hasFetched).toBe(true));
  };
  // Location 5 differs from that of the last appointment, so it must come from the link and limits
  // the categories and the services.
  await openRoute("search/query/areaid%3D5");
  expect(["typologies", "activities"].map(getRequestedAreas)).toEqual([["5"], ["5"]]);
  // Three routes that must not limit the services: no location at all, the location of the last
  // appointment, and another location together with a service that is already selected.
  for (const route of ["", "search/query/areaid%3D4", "search/query/typologyid%3D10%26activityid%3D101%26areaid%3D5"]) {
    await openRoute(route);
    expect(getRequestedAreas("activities")).toEqual([]);
  }
  // For staff, the URL contains the usual location of the patient, which does not limit the lists.
  KIV.isAdminLoggedIn = () => true;
  await openRoute("search/query/userid%3D1002%26areaid%3D5");
  expect(getRequestedAreas("activities")).toEqual([]);
});

it("does not filter the insurances by a location that was selected for another service", async () => {
  const { openSearch, requests } = createClinic();
  const page = await openSearch();
  page.selectItem("activities", "101");
  await page.waitForLists();
  // The location is selected while service 101 is active, and the service changes directly
  // afterwards. The insurances are then requested for 102, and location 5 must not be sent with
  // that request.
  page.selectItem("areas", "5");
  page.selectItem("activities", "102");
  await page.waitForLists();
  expect(requests.findLast(({ path }) => path === "insurances")?.query).toMatchObject({ activityid: "102" });
  // Checks all requests and not just the last one, because a single earlier request with a
  // location would already be wrong.
  expect(requests.filter(({ path, query }) => path === "insurances" && query.areaid)).toEqual([]);
  expect(page.getTitles().areas).toBe("Borgo");
});

it("lists the doctors of all locations if the last location was only suggested, and clears it for a doctor of another location", async () => {
  const [rossi] = catalogue.resources ?? [];
  // Location 5 has only doctor 31, and without that location both doctors are listed.
  const respond: ResponseHandler = (path, { areaid }) =>
    path === "resources" && String(areaid) === "5" ? Promise.resolve(createListResponse([rossi])) : undefined;
  const { openSearch, getRoute } = createClinic({
    signedInPatient: { preSelectLastBookedArea: { areaid: "5" } },
    respond,
  });
  const page = await openSearch();
  page.selectItem("activities", "101");
  await page.waitForLists();
  // Shows that the suggested location did not limit the list. With doctor 31 as the only entry,
  // this doctor would have been selected automatically.
  expect(page.getTitles()).toMatchObject({ areas: "Borgo", resources: "Select All Resources" });
  page.selectItem("resources", "31");
  expect(page.getTitles()).toMatchObject({ areas: "Borgo", resources: "Dr. Rossi" });
  // Doctor 31 works at the suggested location, so that selection left it in place. Doctor 32 does
  // not work there, and the patient's own selection wins over the suggestion.
  page.selectItem("resources", "32");
  await page.waitForLists();
  const expectedTitles = { areas: "Select the Area", resources: "Dr. Bianchi" };
  expect(page.getTitles()).toMatchObject(expectedTitles);
  const reopenedPage = await openSearch(getRoute());
  await reopenedPage.waitForLists();
  expect(reopenedPage.getTitles()).toMatchObject(expectedTitles);
  // If the user selects the location, only its doctors are listed.
  reopenedPage.selectItem("areas", "5");
  await reopenedPage.waitForLists();
  expect(reopenedPage.getTitles().resources).toBe("Dr. Rossi");
});

it.each([
  ["a relative", "search/query/userid%3D1002", false],
  ["a caller at the front desk", "", true],
])("does not preselect the last insurance and location of the signed-in user for %s", async (_, route, isStaff) => {
  const signedInPatient = { preSelectLastBookedInsurance: "8", preSelectLastBookedArea: { areaid: "5" } };
  const { KIV, openSearch } = createClinic({ signedInPatient, settings: { preSelectLastBookedInsurance: 1 } });
  // Has to be set before the search is opened. The user id 1002 of the other case differs from the
  // signed-in 1001, so there the page belongs to someone else as well.
  KIV.isAdminLoggedIn = () => isStaff;
  const page = await openSearch(route);
  page.selectItem("activities", "101");
  await page.waitForLists();
  // Joins all titles, so that neither the insurance nor the location can turn up under any
  // criterion.
  expect(Object.values(page.getTitles()).join()).not.toMatch(/Cassa|Borgo/);
});

it("selects the insurance that covers a prescription until the patient clears it, and lists the doctors of all prescribed services", async () => {
  const [mutua, cassa] = catalogue.insurances ?? [];
  const { openSearch, getRoute, requests } = createClinic({
    settings: { kivConfigurationTemplate: "resource", preSelectLastBookedInsurance: 1, insurances: { order: 9 } },
    signedInPatient: { preSelectLastBookedInsurance: "8" },
    // Only insurance 7 accepts prescription codes, while the last appointment used insurance 8.
    // This shows which of the two suggestions comes first.
    respond: (path) =>
      path === "insurances"
        ? Promise.resolve(createListResponse([{ ...mutua, prescription_code_enabled: 1 }, cassa]))
        : undefined,
  });
  // The two prescribed services share category 10. They are part of the forced query, so they
  // apply before the patient has selected anything.
  const prescribedServices = "nre_activityids%5B%5D%3D101%26nre_activityids%5B%5D%3D102%26nre_typologyids%5B%5D%3D10";
  const page = await openSearch(`search/query/prescription_code%3D050A1/forceQuery/${prescribedServices}`);
  const getDoctorQuery = () => requests.findLast(({ path }) => path === "resources")?.query;
  // The doctors come first in this search, so no service is selected yet. Both prescribed ids are
  // sent as a list, and the one category as a single value.
  expect(getDoctorQuery()).toMatchObject({ activityid: ["101", "102"], typologyid: "10" });
  page.selectItem("resources", "31");
  await vi.waitFor(() => expect(page.getCriterion("activities")?.hasFetched).toBe(true));
  page.selectItem("activities", "101");
  await page.waitForLists();
  expect(page.getTitles()).toMatchObject({ insurances: "Mutua" });
  page.selectItem("insurances", CRITERION_NO_SELECTION);
  // A new service loads the insurances again. The prescription still applies, but the insurance
  // that the patient has cleared must not return, neither now nor after the reload.
  page.selectItem("activities", "102");
  await page.waitForLists();
  expect(page.getTitles()).toMatchObject({ insurances: "Select an insurance" });
  const reopenedPage = await openSearch(getRoute());
  await reopenedPage.waitForLists();
  expect(reopenedPage.getTitles()).toMatchObject({ insurances: "Select an insurance" });
});

it("preselects the doctor of the last appointment only for services of the same category", async () => {
  // Only category 10 has an earlier appointment. For category 20 the list of appointments is
  // empty, so nothing may be suggested there.
  const respond: ResponseHandler = (path, query) =>
    path === "reservations"
      ? Promise.resolve(createListResponse(query.typologyid === "10" ? [{ resourceid: 32 }] : []))
      : undefined;
  const { openSearch } = createClinic({
    signedInPatient: {},
    settings: { preSelectLastBookedResourceByTypology: 1 },
    respond,
  });
  const page = await openSearch();
  page.selectItem("activities", "101");
  await page.waitForLists();
  // The title marks the doctor as a suggestion, but the search uses the id 32 like that of a
  // selected doctor.
  expect(page.getTitles().resources).toBe("KIV Last Resource Selected Dr. Bianchi");
  expect(page.search.searchObject.get("resourceid")).toBe("32");
  page.selectItem("activities", "201");
  await page.waitForLists();
  // Clears the suggested doctor, because the patient has not selected this doctor.
  expect(page.getTitles().resources).toBe("Select All Resources");
});

it("ignores a day in the link that is in the past or does not exist", async () => {
  const { openSearch } = createClinic();
  const page = await openSearch(
    "search/query/typologyid%3D10%26activityid%3D101%26start_date%3D01{PERCENT}2F02{PERCENT}2F2020",
  );
  await page.waitForLists();
  expect(page.getTitles().dates).not.toContain("2020");
  // This day lies in the future, so a check against today would accept it. February has no 31st,
  // and a JavaScript date would roll over to 3 March 2099 instead of failing. The pattern below
  // finds both this day and an invalid number.
  const pageWithInvalidDay = await openSearch(
    "search/query/typologyid%3D10%26activityid%3D101%26start_date%3D31{PERCENT}2F02{PERCENT}2F2099",
  );
  await pageWithInvalidDay.waitForLists();
  expect(pageWithInvalidDay.getTitles().dates).not.toMatch(/2099|NaN/);
});

it("keeps all selections in the route while the lists are loading", async () => {
  const { openSearch, getRoute } = createClinic();
  const page = await openSearch("search/query/typologyid%3D10%26activityid%3D101%26insuranceid%3D7%26resourceid%3D32");
  // At this point only the first list is sure to have loaded. The doctor is known by id alone, and
  // a reload now must not lose this id.
  expect(decodeQuery(getRoute())).toMatch(/activityid=101.*resourceid=32/);
  await page.waitForLists();
  expect(page.getTitles()).toMatchObject({ insurances: "Mutua", resources: "Dr. Bianchi" });
});

it("fetches the later lists again after a change, and keeps selections that are still available", async () => {
  // The response reads this variable at every request, so a new value applies from the next time
  // the locations are loaded.
  let availableAreas = catalogue.areas;
  const respond: ResponseHandler = (path) =>
    path === "areas" ? Promise.resolve(createListResponse(availableAreas)) : undefined;
  const { openSearch } = createClinic({ respond });
  const page = await openSearch();
  page.selectItem("activities", "101");
  await page.waitForLists();
  page.selectItem("areas", "4");
  await page.waitForLists();
  page.selectItem("resources", "32");
  availableAreas = [
    { areaid: 5, areaTitle: "Borgo" },
    { areaid: 6, areaTitle: "Porta" },
  ];
  page.selectItem("insurances", "7");
  // Directly after the change, both criteria show their placeholders, because their lists are on
  // the way again. Doctor 32 is in the new list and returns below, while location 4 is not and
  // stays cleared.
  expect(page.getTitles()).toMatchObject({ areas: "Select the Area", resources: "Select All Resources" });
  await page.waitForLists();
  expect(page.getTitles()).toMatchObject({ areas: "Select the Area", resources: "Dr. Bianchi" });
});

it("clears an automatically selected doctor when several are available again, and restores the user's own selection", async () => {
  const [rossi, bianchi] = catalogue.resources ?? [];
  const respond: ResponseHandler = (path, query) => {
    // The location can arrive as one value or as a list, and its ids as numbers or texts. Location
    // 4 offers a single doctor, and elsewhere both are listed.
    const areaids = [query.areaid].flat().map(String);
    return path === "resources" && areaids.includes("4") ? Promise.resolve(createListResponse([rossi])) : undefined;
  };
  const { openSearch, getRoute } = createClinic({ respond });
  const page = await openSearch();
  page.selectItem("activities", "101");
  await page.waitForLists();
  page.selectItem("areas", "4");
  await page.waitForLists();
  expect(page.getTitles().resources).toBe("Dr. Rossi");
  // Doctor 31 was selected only because nobody else was available at location 4. With two doctors
  // to choose from, the patient has to be asked again.
  page.selectItem("areas", "5");
  await page.waitForLists();
  expect(page.getTitles().resources).toBe("Select All Resources");

  // This time the patient selects doctor 32. At location 4 doctor 31 takes the place
  // automatically, but doctor 32 is remembered as unavailable instead of being forgotten.
  page.selectItem("resources", String(bianchi?.resourceid));
  page.selectItem("areas", "4");
  await page.waitForLists();
  expect(page.getTitles().resources).toBe("Dr. Rossi");
  expect(page.getCriterion("resources")?.unavailableSelection).toMatchObject({ title: "Dr. Bianchi" });
  // The user returns from the slot list, or reloads the page.
  const reopenedPage = await openSearch(getRoute());
  await reopenedPage.waitForLists();
  expect(reopenedPage.getTitles().resources).toBe("Dr. Rossi");
  // The remembered doctor has to survive the reload, although the search itself contained doctor
  // 31 at that time.
  reopenedPage.selectItem("areas", "5");
  await reopenedPage.waitForLists();
  expect(reopenedPage.getTitles().resources).toBe("Dr. Bianchi");
});

it.each([
  ["who is not available for another service", { insuranceid: 7 }, [{ resourceid: 32 }, { resourceid: 33 }]],
  ["whom another service hides", { isHiddenResource: 1 }, []],
])("restores a doctor %s, even after a reload, but not in a new search", async (_, serviceFields, otherDoctors) => {
  // Service 102 either lists two other doctors or hides the doctors altogether. Two entries are
  // needed in the first case, since a single one would be selected in place of doctor 31.
  const { openSearch, getRoute } = createClinic({
    respond: (path, { activityid }) => {
      if (path === "activities")
        return Promise.resolve(
          createListResponse([createService("101", "10"), createService("102", "10", serviceFields)]),
        );
      return path === "resources" && activityid === "102"
        ? Promise.resolve(createListResponse(otherDoctors))
        : undefined;
    },
  });
  const page = await openSearch();
  page.selectItem("activities", "101");
  await page.waitForLists();
  page.selectItem("resources", "31");
  page.selectItem("activities", "102");
  await page.waitForLists();
  page.close();

  const reopenedPage = await openSearch(getRoute());
  await reopenedPage.waitForLists();
  // The doctor is remembered, but must not take part in a search for a service that this doctor
  // does not offer.
  expect(reopenedPage.search.searchObject.get("resourceid")).toBe("");
  reopenedPage.selectItem("activities", "101");
  await reopenedPage.waitForLists();
  expect(reopenedPage.getTitles()).toMatchObject({ resources: "Dr. Rossi" });

  // Makes doctor 31 unavailable once more, so that there is something left to restore. The next
  // page has no route, which makes it a new search in the same clinic and with the same storage,
  // and there the doctor must not return.
  reopenedPage.selectItem("activities", "102");
  await reopenedPage.waitForLists();
  reopenedPage.close();
  const newPage = await openSearch();
  newPage.selectItem("activities", "101");
  await newPage.waitForLists();
  expect(newPage.getTitles()).toMatchObject({ resources: "Select All Resources" });
});

it("a deferred request contains the doctor and location that the insurance hides, and neither is reported as unavailable", async () => {
  const { openSearch, getRoute } = createClinic({
    // Insurance 8 brings the deferred request, during which doctor and location are hidden. Doctor
    // 31 offers only service 101: asked for together with another service, this doctor gives an
    // empty list.
    respond: (path, { activityid, resourceid }) => {
      if (path === "insurances")
        return Promise.resolve(createListResponse([{ insuranceid: 7 }, { insuranceid: 8, kivBookability: 2 }]));
      const isOffered = activityid === "101" || resourceid !== "31";
      return path === "resources" && !isOffered ? Promise.resolve(createListResponse([])) : undefined;
    },
  });
  const page = await openSearch();
  // Returns a pair: the selections that the page would report as unavailable, and the fields that
  // the deferred request would contain.
  const getHiddenSelectionsAndFields = async ({ search }: typeof page) => [
    getHiddenSelections(search.getState().criteria),
    await fetchHiddenSelections(search),
  ];
  page.selectItem("activities", "101");
  await page.waitForLists();
  page.selectItem("areas", "4");
  await page.waitForLists();
  page.selectItem("resources", "31");
  page.selectItem("insurances", "8");
  await page.waitForLists();
  // The ids are numbers as in the catalogue and come with their titles, so the request contains
  // the fields of the records and not only the texts from the route.
  const expectedFields = { areaid: 4, areaTitle: "Centro", resourceid: 31, resourceName: "Dr. Rossi" };
  expect(await getHiddenSelectionsAndFields(page)).toMatchObject([[], expectedFields]);
  page.close();

  const reopenedPage = await openSearch(getRoute());
  await reopenedPage.waitForLists();
  expect(await getHiddenSelectionsAndFields(reopenedPage)).toMatchObject([[], expectedFields]);
  // The doctor does not offer this service.
  reopenedPage.selectItem("activities", "102");
  await reopenedPage.waitForLists();
  // The doctor is left out for service 102. The first list still has to be empty, because the page
  // does not report a selection whose criterion it hides.
  expect(await getHiddenSelectionsAndFields(reopenedPage)).toEqual([
    [],
    expect.not.objectContaining({ resourceid: 31 }),
  ]);
});

it("the search for the next caller does not restore a doctor who was unavailable for the previous one", async () => {
  const otherDoctors = [{ resourceid: 32 }, { resourceid: 33 }];
  const { openSearch } = createClinic({
    respond: (path, { activityid }) =>
      path === "resources" && activityid === "102" ? Promise.resolve(createListResponse(otherDoctors)) : undefined,
  });
  const page = await openSearch();
  page.selectItem("activities", "101");
  await page.waitForLists();
  page.selectItem("resources", "31");
  page.selectItem("activities", "102");
  await page.waitForLists();
  // Doctor 31 is unavailable for 102 and remembered for later. The service changes once more
  // without waiting, so that the reset also meets lists that are still loading.
  page.selectItem("activities", "201");
  // Closing the page is not enough, because a page that is opened again normally restores such a
  // doctor. The change of patient has to remove this memory.
  resetSelectedUser(page.search);
  page.close();

  // Opens the search again with the insurance of the next patient in the URL.
  const nextPage = await openSearch("search/query/insuranceid%3D7");
  nextPage.selectItem("activities", "101");
  await nextPage.waitForLists();
  expect(nextPage.getTitles()).toMatchObject({ resources: "Select All Resources" });
});

it("searches with the preselected insurance if the list of insurances cannot be loaded", async () => {
  const respond: ResponseHandler = (path) => (path === "insurances" ? Promise.reject(undefined) : undefined);
  const { openSearch } = createClinic({ respond });
  const page = await openSearch("search/query/typologyid%3D10%26activityid%3D101%26insuranceid%3D7");
  await page.waitForLists();
  // The insurance is known only by the id from the link, since no list ever supplies its title.
  // That must be enough to allow the search and to pass the id on to the slot list.
  const { criteria, multipleCart } = page.search.getState();
  expect(searchButtonEnabled(criteria, multipleCart, false)).toBe(true);
  expect(decodeQuery(getAvailabilitiesRoute(page.search))).toContain("insuranceid=7");
});

it("ignores a list that was requested for an earlier selection, and does not wait for it", async () => {
  // Collects functions that answer the pending requests for service 101, so that the test decides
  // when these responses arrive.
  const resolveLateResponses: (() => void)[] = [];
  const respond: ResponseHandler = (path, query) =>
    path === "resources" && query.activityid === "101"
      ? new Promise((resolve) =>
          resolveLateResponses.push(() => resolve(createListResponse([{ resourceid: 99, resourceName: "Wrong" }]))),
        )
      : undefined;
  const { openSearch } = createClinic({ respond });
  const page = await openSearch();
  page.selectItem("activities", "101");
  // Makes sure that the request for 101 is really on its way before the service changes. Otherwise
  // there would be no late response to ignore.
  await vi.waitFor(() => expect(resolveLateResponses).toHaveLength(1));
  page.selectItem("activities", "201");
  // Finishes although the first request is still open, which proves that the page does not wait
  // for it.
  await page.waitForLists();
  // The outdated list arrives after the current one. Its doctor 99 must not replace doctors 31 and
  // 32.
  resolveLateResponses[0]?.();
  await Promise.resolve();
  expect(page.getCriterion("resources")?.data?.map(({ id }) => id)).toEqual(["CRITERION_NO_SELECTION", "31", "32"]);
});

// A refusal arrives as a normal response, and its message is shown to the user. A rejected request
// has no message here, so a general text takes its place.
it.each<[string, () => Promise<ResponseEnvelope>, string]>([
  ["is refused", () => Promise.resolve({ result: "ERROR", exception: "X", msg: "Not today" }), "Not today"],
  ["fails to load", () => Promise.reject(undefined), "Kiv Criterion Not Loaded"],
])(
  "if the list of locations %s, still loads the doctors, and can fetch the locations again",
  async (_, respondWithFailure, expectedError) => {
    let isBroken = true;
    const { openSearch } = createClinic({
      respond: (path) => (path === "areas" && isBroken ? respondWithFailure() : undefined),
    });
    const page = await openSearch("search/query/typologyid%3D10%26activityid%3D101%26areaid%255B%255D%3D5");
    await page.waitForLists();
    expect(page.getCriterion("areas")).toMatchObject({ error: expectedError, data: [] });
    // Three entries are the one for no selection and the two doctors. The failed locations did not
    // stop the lists behind them.
    expect(page.getCriterion("resources")?.data).toHaveLength(3);
    isBroken = false;
    // The link asked for location 5. This wish has to outlast the error, so that the location is
    // selected as soon as the list arrives.
    retryCriterion(page.search, "areas");
    await vi.waitFor(() => expect(page.getTitles().areas).toBe("Borgo"));
  },
);

it("searches several services, and removes them one by one", async () => {
  const { openSearch, requests } = createClinic();
  const page = await openSearch();
  page.selectItem("activities", "101");
  await page.waitForLists();
  // Service 101 is already selected and becomes the first entry of the cart. The second service
  // turns this into a search for several services.
  addToCart(page.search, page.getItem("activities", "101") as GroupedItem);
  addToCart(page.search, page.getItem("activities", "201") as GroupedItem);
  // Waits for the locations alone, since the request for this list is the one that is checked
  // below.
  await vi.waitFor(() => expect(page.getCriterion("areas")?.hasFetched).toBe(true));
  expect(page.search.searchObject.get("all_activityids")).toEqual(["101", "201"]);
  expect(page.getCriterion("areas")?.compulsory).toBe(true);
  const areasRequest = requests.findLast(({ path }) => path === "areas");
  expect(areasRequest?.query).toMatchObject({ all_activityids: ["101", "201"] });
  // With several services, the field for a single one must be absent and not just empty.
  expect(areasRequest?.query).not.toHaveProperty("activityid");

  deleteFromCart(page.search, "101");
  // One service is left, so the criterion shows it as a normal selection with its category again.
  expect(page.getTitles().activities).toBe("Eyes & skin: Service 201");
  // With a single service, the search shows the doctors again, and the location is optional.
  await page.waitForLists();
  expect(page.getCriterion("resources")?.isHidden).toBe(false);
  expect(page.getCriterion("areas")?.compulsory).toBe(false);
  deleteFromCart(page.search, "201");
  // Removing the last service resets the mode as well and not only the cart, so the state is the
  // same as before the first service was added.
  expect(page.search.getState().multipleCart).toEqual({ cart: [], mode: null });
  expect(page.getCriterion("activities")?.selected).toBeNull();
  expect(page.getCriterion("areas")?.compulsory).toBe(false);
});

it.each([
  ["one of several services", ["101"], "Service 201"],
  ["all services", [], "Service 101, Service 201"],
])(
  "reports %s as unavailable at another location, and restores the services at the previous one",
  async (_, availableIds, unavailableTitles) => {
    // At location 5 the general list contains only the given services. A request for a certain
    // service still gets the catalogue, so that the title of an unavailable service can be found.
    const respond: ResponseHandler = (path, { areaid, activityid }) =>
      path === "activities" && String(areaid) === "5" && !activityid
        ? Promise.resolve(
            createListResponse(
              catalogue.activities?.filter((activity) => availableIds.includes(String(activity.activityid))),
            ),
          )
        : undefined;
    const { openSearch, getRoute } = createClinic({ settings: { kivConfigurationTemplate: "area" }, respond });
    let page = await openSearch("search/query/areaid%255B%255D%3D4");
    // Checks the three values together and repeats this until they agree, because they do not
    // change at the same moment. It reads `page` at each attempt and thus follows the reopened
    // page. The ids in the cart are passed on so that a service that is still selected is not
    // named as unavailable.
    const expectServices = (expectedIds: string[], expectedUnavailableTitles: string | null) =>
      vi.waitFor(() => {
        const { hasFetched, unavailableSelection } = page.getCriterion("activities") ?? {};
        const selectedIds = page.search.getState().multipleCart.cart.map(({ activityid }) => activityid);
        expect([
          hasFetched,
          selectedIds,
          unavailableSelection && joinSelectionTitles(unavailableSelection, selectedIds),
        ]).toEqual([true, expectedIds, expectedUnavailableTitles]);
      });
    await expectServices([], null);
    addToCart(page.search, page.getItem("activities", "101") as GroupedItem);
    addToCart(page.search, page.getItem("activities", "201") as GroupedItem);
    page.selectItem("areas", "5");
    await expectServices(availableIds, unavailableTitles);
    // After a reload, only the URL and the booking draft are left.
    page.close();
    page = await openSearch(getRoute());
    await expectServices(availableIds, unavailableTitles);
    // Both services are offered at the first location again, so they return in their old order and
    // nothing is reported any more.
    page.selectItem("areas", "4");
    await expectServices(["101", "201"], null);
  },
);

it("keeps several services when the insurance changes, unless the user has removed them", async () => {
  // With order 0 the insurances come before the services, so a new insurance loads the list of
  // services again and puts the cart to the test.
  const { openSearch } = createClinic({ settings: { insurances: { order: 0 } } });
  const page = await openSearch();
  await vi.waitFor(() => expect(page.getCriterion("activities")?.hasFetched).toBe(true));
  page.selectItem("activities", "101");
  addToCart(page.search, page.getItem("activities", "101") as GroupedItem);
  addToCart(page.search, page.getItem("activities", "201") as GroupedItem);
  const getCartIds = () => page.search.getState().multipleCart.cart.map(({ activityid }) => activityid);
  page.selectItem("insurances", "7");
  await vi.waitFor(() => expect(getCartIds()).toEqual(["101", "201"]));
  // From here on the user wants no service. The next change of insurance must not bring back the
  // cart that the previous one kept.
  clearServiceCriterion(page.search);
  page.selectItem("insurances", "8");
  await vi.waitFor(() => expect(page.getCriterion("activities")?.hasFetched).toBe(true));
  expect(getCartIds()).toEqual([]);
  expect(page.getCriterion("activities")?.selected).toBeNull();
});

it("searches a bundle with its services, and clears both when another service is selected", async () => {
  const { openSearch, getRoute } = createClinic({ settings: { includeBundles: 1 } });
  const page = await openSearch();
  page.selectItem("activities", "900");
  // Selecting a bundle first loads its services, so the cart fills later and not within the call.
  await vi.waitFor(() => expect(page.search.getState().multipleCart.cart).toHaveLength(2));
  expect(page.search.searchObject.toJSON()).toMatchObject({
    bundle_activityid: "900",
    all_activityids: ["101", "201"],
  });

  const reopenedPage = await openSearch(getRoute());
  await vi.waitFor(() => expect(reopenedPage.search.getState().bundle).toMatchObject({ activityid: "900" }));
  // The bundle itself is not among its own services. It must nevertheless count as found after the
  // reload and not be reported as unavailable.
  await vi.waitFor(() =>
    expect(reopenedPage.getCriterion("activities")).toMatchObject({ hasFetched: true, unavailableSelection: null }),
  );
  reopenedPage.selectItem("activities", "101");
  // Cart and bundle have to be cleared together. With only one of them gone, the search would
  // still contain services that the user has replaced.
  expect(reopenedPage.search.getState()).toMatchObject({ bundle: null, multipleCart: { cart: [], mode: null } });
  expect(reopenedPage.search.searchObject.toJSON()).toMatchObject({ bundle_activityid: "", all_activityids: [] });
});

it("does not select a bundle whose services cannot be loaded", async () => {
  const respond: ResponseHandler = (path) =>
    path.endsWith("_bundle") ? Promise.resolve({ result: "ERROR" }) : undefined;
  const { openSearch, alerts } = createClinic({ respond });
  // The link names the bundle, so the first alert is already there when the page has opened.
  // Selecting the bundle by hand fails again and adds the second one.
  const page = await openSearch("search/query/typologyid%3D20%26activityid%3D900");
  expect(alerts).toMatchObject([{ type: "danger" }]);
  expect(page.getCriterion("activities")?.selected).toBeNull();
  page.selectItem("activities", "900");
  await vi.waitFor(() => expect(alerts).toHaveLength(2));
  expect(page.search.searchObject.get("activityid")).toBe("");
  const { criteria, multipleCart } = page.search.getState();
  // Without its services the bundle cannot be searched, and therefore the button must stay
  // disabled.
  expect(searchButtonEnabled(criteria, multipleCart, false)).toBe(false);
});

it("replaces the combined criterion with its two criteria after a selection", async () => {
  const { openSearch, getRoute } = createClinic({ settings: { kivSecondConfigurationTemplate: "resource" } });
  const page = await openSearch();
  // The combined criterion holds the services first and the doctors second. The test takes the
  // first doctor from the second list.
  const [, doctors] = page.getCriterion("COMBINED_CRITERION")?.combinedCriteria ?? [];
  selectedCombinedCriterion(page.search, "resources", doctors?.data?.[0] as CriterionSelection);
  // The criterion that was used moves to the front, and the other half of the pair follows after
  // the insurances.
  expect(
    page.search
      .getState()
      .criteria.map(({ name }) => name)
      .slice(0, 3),
  ).toEqual(["resources", "insurances", "activities"]);
  const reopenedPage = await openSearch(getRoute());
  expect(reopenedPage.getTitles().resources).toBe("Dr. Rossi");
  // The user clears the selected doctor.
  page.selectItem("resources", CRITERION_NO_SELECTION);
  expect(page.getCriterion("resources")?.selected).toBeNull();
  // Looks at the first page, which is still open and has written the latest route. The cleared
  // doctor must leave no field behind, not even an empty one.
  expect(getRoute()).not.toContain("resourceid");
});

it("opening the address field selects no location yet", async () => {
  const { openSearch } = createClinic({ settings: { kivSecondConfigurationTemplate: "area" } });
  const page = await openSearch();
  // Opening the field already splits the combined criterion and puts the locations first, as a
  // selection would do. The wish to show the field is kept on the search object and not in the
  // Redux state, and the search stays disabled until there is a location.
  openAddressInput(page.search, "areas");
  expect(page.search.shouldOpenAddressInput).toBe(true);
  const { criteria, multipleCart } = page.search.getState();
  expect(criteria[0]).toMatchObject({ name: "areas", cart: [], selected: null });
  expect(searchButtonEnabled(criteria, multipleCart, false)).toBe(false);
});
