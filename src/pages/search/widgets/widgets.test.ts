/*
 * Tests the search widgets together on a page whose lists answer from memory. `openSearch`
 * installs the lists, starts the widget flow, loads the criteria and waits for the page to settle.
 * The tests then select items through the same commands as the widgets, and compare the search
 * object, the route, the recorded queries and the text in the document. Selections start further
 * asynchronous work, so tests wait for promises before they look at its results.
 */
import { expect, test, vi } from "vitest";
import type { Kiv } from "../../../core/kiv.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { Activities, Areas, Insurances, Resources, Typologies } from "../../../records/catalogue.ts";
import type { TypologyActivity } from "../activity/typology-activity.ts";
import type { StartEntity } from "../page-state.ts";
import { search } from "../start-search.ts";
import { createSearchKiv, waitForPromises } from "../testing.ts";
import { initWidgetFlow } from "../widget-flow.ts";
// The app loads this module on demand. The test loads it at once.
import "./nearby-view.ts";

/**
 * `fields` comes last, so a test can replace any default, including the title.
 */
const createActivity = (activityid: number, groupId: number, fields: Record<string, unknown> = {}) => ({
  activityid,
  activityTitle: `Service ${activityid}`,
  typologyid: groupId,
  typologyTitle: `Group ${groupId}`,
  isActivityWebTitle: 0,
  ...fields,
});
/**
 * A synonym shares the `activityid` of its service but has its own `id`, such as "1s" for service
 * 1.
 */
const createSynonym = (activityid: number, typologyid: number) =>
  createActivity(activityid, typologyid, { id: `${activityid}s`, activityTitle: "Other name", isActivityWebTitle: 1 });
const requestableServiceFields = {
  description: "<p>We call you.</p>",
  showDescription: "1",
  isHidden: "1",
  app_request_enable: "1",
};

interface ClinicLists {
  activities: ReturnType<typeof createActivity>[];
  areas?: object[];
  insurances?: object[];
}

/**
 * Type 0 makes `shouldCheckSlots` return false, so selections in these tests do not wait for a
 * search of free slots.
 */
const everyCriterion = { areas: {}, resources: {}, dates: {}, checkAvailabilityType: 0 };

/**
 * Opens a search page and returns it when the first update is done. The criteria are loaded before
 * the widgets update, so the first update already sees them.
 */
async function openSearch(
  { activities, areas = [{ areaid: 1 }, { areaid: 2 }], insurances = [] }: ClinicLists,
  criteria: Record<string, unknown> = {},
  {
    settings = {},
    members = {},
    addedServiceIds = [] as number[],
    startsWithAddress = false,
    entity = "activity" as StartEntity,
  } = {},
) {
  const { KIV, route } = createSearchKiv({ ...everyCriterion, ...settings }, members);
  KIV.config.isActivateLocalizationResearch = () => startsWithAddress;
  // Holds the last query of each list, under the name of its class. A later request replaces the
  // earlier one.
  const queriesByList: Record<string, Record<string, unknown>> = {};
  // Keeps one service per group, because the group's fields are the same in each. Services 1, 2
  // and 3 in groups 10, 20 and 20 give two entries, taken from services 1 and 3.
  const typologies = [...new Map(activities.map((one) => [one.typologyid, one])).values()];
  /** Creates a list that responds immediately. */
  const createListFactory =
    <List extends { set(items: object[], options: object): unknown }>(
      Kind: new (...options: never[]) => List,
      items: object[],
    ) =>
    () => {
      // The list starts empty and gets its items only through `fetch`, like a list that waits for
      // the platform.
      const list = new (Kind as unknown as new (items: undefined, options: object) => List)(undefined, { KIV });
      return Object.assign(list, {
        fetch: async (_KIV: Kiv, { querystring = {} }: RequestOptions) => {
          queriesByList[Kind.name] = querystring;
          // Reads `items` at the time of the request, so a test can change its array between two
          // selections. The clone keeps changes to the records away from the test's own data.
          list.set(structuredClone(items), { parse: true });
          return { result: "OK" };
        },
      });
    };
  KIV.reqres.setHandlers({
    "activity:entities:new": createListFactory(Activities, activities),
    "typology:entities:new": createListFactory(Typologies, typologies),
    "area:entities:new": createListFactory(Areas, areas),
    "resource:entities:new": createListFactory(Resources, [{ resourceid: 1 }, { resourceid: 2 }]),
    "insurance:entities:new": createListFactory(Insurances, insurances),
  });
  KIV.SearchApp.entity = entity;
  initWidgetFlow(KIV, entity);
  KIV.searchObjects?.load(addedServiceIds.map((activityid) => ({ activityid })));
  KIV.searchObject?.load(criteria);
  if (criteria.localization) KIV.searchObject?.set({ localization: String(criteria.localization) });
  KIV.widgetUpdater.retryAndUpdateWidgets();
  await waitForPromises();
  return { KIV, route, queriesByList };
}

const getServiceWidget = (KIV: Kiv) => KIV.widgets.TypologyActivity as TypologyActivity;
/**
 * Fails with a clear message if the list does not offer the service. The second wait covers the
 * updates that follow the selection itself.
 */
const selectService = async (KIV: Kiv, id: number) => {
  const item = getServiceWidget(KIV).collection.get(id);
  if (!item) throw new Error(`There is no service ${id}`);
  await KIV.execute("KIV:widget:select", "TypologyActivity", item);
  await waitForPromises();
};
/**
 * Returns an empty text both for an empty region and for one that does not exist.
 */
const getWidgetText = (name: string) => document.querySelector(`#${name}_widget-region`)?.textContent?.trim() ?? "";

// The second pattern rejects any text with ": First", which would mean that the group was put
// before a title that already names it. The `s` flag lets the dots cross line breaks.
test.each([
  ["Service 2", /Group 20: Service 2/],
  ["First visit of group 20", /^(?!.*: First).*First visit of group 20/s],
])(
  'a link to the service "%s" also selects its group, and shows the group unless the title contains it',
  async (activityTitle, text) => {
    const { KIV } = await openSearch(
      { activities: [createActivity(1, 10), { ...createActivity(2, 20), activityTitle }] },
      { activityid: "2" },
    );
    // The link gives only the id, so the title and the group must come from the loaded list.
    expect(KIV.searchObject?.toJSON()).toMatchObject({ activityTitle, typologyid: 20 });
    expect(getWidgetText("typology_activity")).toMatch(text);
  },
);

test("shows the selected group in the search field if the clinic has turned that on", async () => {
  const lists = { activities: [createActivity(1, 10), createActivity(2, 20), createActivity(3, 20)] };
  await openSearch(lists, { activityid: "2" }, { settings: { displayTypologyInSearchWidget: 1 } });
  const region = document.querySelector("#typology_activity_widget-region");
  const getOptions = () => [...(region?.querySelectorAll("[role=option]") ?? [])].map((option) => option.textContent);
  region?.querySelector<HTMLElement>("#typologies_list")?.click();
  const searchBox = region?.querySelector("input") as HTMLInputElement;
  // The group's title alone must not narrow the options. Only what is typed after it does.
  expect([searchBox.value, getOptions().length]).toEqual(["Group 20: ", 3]);
  searchBox.value += "3";
  // Setting `value` from code fires no event, so the test sends it to start the filter.
  searchBox.dispatchEvent(new Event("input"));
  expect(getOptions()).toEqual(["Service 3"]);
});

test("does not offer an already added service again, not even by a synonym", async () => {
  const lists = {
    activities: [createActivity(1, 10), createSynonym(1, 10), createActivity(2, 20), createActivity(3, 20)],
  };
  const { KIV } = await openSearch(lists, {}, { addedServiceIds: [1] });
  // Both records with `activityid` 1 are gone, and with them group 10, which has no other service.
  expect(getServiceWidget(KIV).collection.pluck("activityid")).toEqual([2, 3]);
  expect(getServiceWidget(KIV).typologies.pluck("typologyid")).toEqual([20]);
  expect(KIV.searchObject?.get("activityid")).toBe("");
});

test("selecting another group clears the service and the lists that depend on it", async () => {
  const { KIV, route } = await openSearch({
    activities: [createActivity(1, 10), createActivity(2, 20), createActivity(3, 20)],
  });
  await selectService(KIV, 1);
  // Proves that the list was visible before, so that the empty text at the end means it was
  // cleared.
  expect(getWidgetText("area")).not.toBe("");
  const otherGroup = getServiceWidget(KIV).typologies.get(20);
  if (otherGroup) KIV.execute("KIV:widget:selectTypology", otherGroup);
  await waitForPromises();
  // The route keeps the new group, while both ids of the service are present but empty.
  expect(route()).toContain("typologyid=20&typologyTitle=Group+20&activity_legacyid=&activityid=&");
  expect(getWidgetText("area")).toBe("");
});

// Starts with a normal service to show that the criteria are visible, then selects the other one
// and goes back. The return matters: the block and the hidden criteria must not outlast the
// selection that caused them.
test("a service that can only be requested hides the other criteria for patients, but not for staff", async () => {
  const lists = { activities: [createActivity(1, 10), createActivity(2, 20, requestableServiceFields)] };
  const { KIV } = await openSearch(lists);
  await selectService(KIV, 1);
  expect([getWidgetText("area"), getWidgetText("date")]).not.toContain("");
  await selectService(KIV, 2);
  expect([getWidgetText("area"), getWidgetText("resource"), getWidgetText("date")]).toEqual(["", "", ""]);
  expect(KIV.widgetUpdater.isSearchBlocked()).toBe(true);
  expect(document.querySelector("#contact_me-btn")).not.toBeNull();
  await selectService(KIV, 1);
  expect(KIV.widgetUpdater.isSearchBlocked()).toBe(false);
  expect(getWidgetText("area")).not.toBe("");

  const staffPage = await openSearch(lists, {}, { members: { isAdminLoggedIn: () => true } });
  await selectService(staffPage.KIV, 2);
  expect(getWidgetText("area")).not.toBe("");
  expect(staffPage.KIV.widgetUpdater.isSearchBlocked()).toBe(false);
  expect(document.querySelector("#contact_me-btn")).toBeNull();
});

test("a compulsory doctor does not block the search if the service hides the doctors", async () => {
  const lists = { activities: [createActivity(1, 10), createActivity(2, 20, { isHiddenResource: "1" })] };
  // The default of 1 makes the doctor compulsory. Service 1 proves that this blocks the search
  // while none is selected, before service 2 lifts the block.
  const { KIV } = await openSearch(lists, {}, { settings: { resources: { default: 1 } } });
  await selectService(KIV, 1);
  expect(KIV.widgetUpdater.isSearchBlocked()).toBe(true);
  await selectService(KIV, 2);
  expect(getWidgetText("resource")).toBe("");
  expect(KIV.widgetUpdater.isSearchBlocked()).toBe(false);
});

test("a restored search by doctor lists all doctors, not only those of the service's group", async () => {
  const criteria = { resourceid: "2", typologyid: "20", typologyTitle: "Group 20", activityid: "2" };
  const { queriesByList } = await openSearch({ activities: [createActivity(1, 10), createActivity(2, 20)] }, criteria, {
    entity: "resource",
  });
  // The criteria contain group 20, but it must not narrow the doctors when the search starts from
  // them. The doctor still narrows the services.
  expect(queriesByList.Resources).not.toHaveProperty("typologyid");
  expect(queriesByList.Activities).toMatchObject({ resourceid: "2" });
});

test("a booking of several appointments rejects a service that can only be requested, and shows its title as plain text", async () => {
  const lists = {
    activities: [
      createActivity(1, 10),
      createActivity(2, 20, { ...requestableServiceFields, activityTitle: "<b>Laser</b>" }),
      createActivity(3, 20),
    ],
  };
  // The service added beforehand turns this into a booking of several appointments.
  const { KIV } = await openSearch(lists, {}, { addedServiceIds: [1] });
  const alert = vi.fn();
  KIV.commands.setHandlers({ "KIV:alert": alert });
  await selectService(KIV, 2);
  expect(KIV.searchObject?.get("activityid")).toBe("");
  // Accepts any wording, as long as the title's tag does not reach the message as markup.
  expect(alert).toHaveBeenCalledWith({ type: "danger", msg: expect.not.stringContaining("<b>") });
});

test("a search near an address keeps the address, but selects the location if the clinic has only one", async () => {
  const criteria = { activityid: 1, localization: "Via Roma 1", latitude: "45.4", longitude: "10.9" };
  const activities = [createActivity(1, 10), createActivity(2, 20)];
  const { KIV } = await openSearch({ activities }, criteria);
  // With two locations to choose from, the switch opens the address field and keeps the address of
  // the criteria.
  KIV.execute("KIV:widget:switch", "Area", "AreaLocalization");
  await waitForPromises();
  expect(document.querySelector<HTMLInputElement>("#google_place")?.value).toBe("Via Roma 1");
  KIV.execute("KIV:widget:deselectLocalization");
  expect(KIV.searchObject?.toJSON()).toMatchObject({ localization: "", latitude: "", longitude: "" });

  // The same criteria with a single location: the address has nothing left to choose between, so
  // location 7 replaces it.
  const pageWithOneLocation = await openSearch(
    { activities, areas: [{ areaid: 7, areaTitle: "Centre", city: "VERONA" }] },
    criteria,
  );
  pageWithOneLocation.KIV.execute("KIV:widget:switch", "Area", "AreaLocalization");
  await waitForPromises();
  expect(pageWithOneLocation.KIV.searchObject?.toJSON()).toMatchObject({ areaid: 7, localization: "" });
  expect(getWidgetText("area")).toContain("Centre - Verona");
});

// Follows one address through three selections. It stays while there are two locations, gives way
// when only one is left, and returns when there are two again.
test("keeps an address for another service, even after a service with only one location", async () => {
  const areas = [{ areaid: 1 }, { areaid: 2 }];
  const { KIV } = await openSearch({ activities: [createActivity(1, 10), createActivity(2, 20)], areas });
  await selectService(KIV, 1);
  KIV.execute("KIV:widget:switch", "Area", "AreaLocalization");
  await waitForPromises();
  const address = { localization: "Via Roma 1", latitude: "45.4", longitude: "10.9" };
  KIV.execute("KIV:widget:selectLocalization", address);
  await selectService(KIV, 2);
  expect(KIV.searchObject?.toJSON()).toMatchObject(address);
  // Changes the array that the fake list reads, so the next request returns only location 1.
  const [removedArea] = areas.splice(1);
  await selectService(KIV, 1);
  expect(KIV.searchObject?.toJSON()).toMatchObject({ areaid: 1, localization: "" });
  if (removedArea) areas.push(removedArea);
  await selectService(KIV, 2);
  // The location that was selected automatically must be gone too, or it would compete with the
  // restored address.
  expect(KIV.searchObject?.toJSON()).toMatchObject({ areaid: "", ...address });
  expect(document.querySelector<HTMLInputElement>("#google_place")?.value).toBe("Via Roma 1");
});

test("the address field can be opened after another service was selected", async () => {
  const { KIV } = await openSearch({ activities: [createActivity(1, 10), createActivity(2, 20)] });
  await selectService(KIV, 1);
  // Clearing the service in between removes what depends on it, so the address field must open on
  // widgets that were built again.
  await KIV.execute("KIV:widget:deselect", "TypologyActivity");
  await selectService(KIV, 2);
  KIV.execute("KIV:widget:switch", "Area", "AreaLocalization");
  await waitForPromises();
  expect(document.querySelector("#google_place")).not.toBeNull();
});

// In the second row the clinic starts with the address field, yet the location in the query wins.
test.each([
  ["the address field with the address", "localization=Via+Roma+1&activityid=1", 0, "Via Roma 1"],
  ["the list with the selected location", "areaid=2&activityid=1", 1, "Borgo"],
  ["an empty address field if the clinic has turned that on", "activityid=1", 1, ""],
])("a restored search shows %s", async (_, query, startsWithAddress, expected) => {
  const lists = {
    activities: [createActivity(1, 10), createActivity(2, 20)],
    areas: [
      { areaid: 1, areaTitle: "Centro" },
      { areaid: 2, areaTitle: "Borgo" },
    ],
  };
  const { KIV } = await openSearch(lists, {}, { startsWithAddress: Boolean(startsWithAddress) });
  search(KIV, query);
  await waitForPromises();
  const addressField = document.querySelector<HTMLInputElement>("#google_place");
  // Falls back to the list only if there is no address field. An open but empty field gives "",
  // which the third row expects.
  expect(addressField?.value ?? document.querySelector("#area_select")?.textContent).toBe(expected);
});

test.each([
  ["of a link cannot be cleared", { insuranceid: "2" }, "Salus"],
  ["is not selected automatically, even if the clinic has only one", {}, undefined],
])("an insurance %s", async (_, querystring, expectedText) => {
  const lists = {
    activities: [createActivity(1, 1), createActivity(2, 1)],
    insurances: [{ insuranceid: 2, insurance_title: "Salus" }],
  };
  // The insurance is passed twice: as a criterion, and in the page's `querystring`, which marks it
  // as part of the link.
  await openSearch(lists, querystring, { settings: { insurances: {} }, members: { querystring } });
  expect(document.querySelector(".one_solution")?.textContent).toBe(expectedText);
  // Exactly one of the two forms may appear: the fixed text or the list to choose from.
  expect(document.querySelector("#insurance_select") === null).toBe(expectedText !== undefined);
});

// The list of insurances is empty here, so an insurance that nobody can select must not block the
// search.
test("patients can search without an insurance if the clinic has none for them", async () => {
  const lists = { activities: [createActivity(1, 10)], areas: [{ areaid: 1 }] };
  const { KIV } = await openSearch(lists, {}, { settings: { insurances: {} } });
  expect(document.querySelector("#insurance_select")).not.toBeNull();
  expect(KIV.widgetUpdater.isSearchBlocked()).toBe(false);
});

// A past, unreadable or empty date becomes today, while a later date stays.
test.each([
  ["01/02/2026", "06/02/2026"],
  ["07/03/2026", "07/03/2026"],
  ["soon", "06/02/2026"],
  ["", "06/02/2026"],
])("on 06/02/2026, a search from %j starts on %s", async (start_date, expected) => {
  // Months count from 0, so this is 6 February at 15:00. Only `Date` is replaced, and timers keep
  // running.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 1, 6, 15) });
  const { KIV } = await openSearch({ activities: [createActivity(1, 10)] }, { start_date });
  expect(KIV.searchObject?.get("start_date")).toBe(expected);
  expect(document.querySelector("[data-calendar-activator]")?.textContent).toBe(expected);
  vi.useRealTimers();
});
