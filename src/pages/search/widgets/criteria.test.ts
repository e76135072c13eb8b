/*
 * Runs the search page against lists that are answered at once, and checks how service, location,
 * doctor, insurance and date affect each other. `open` prepares the app, starts a search and waits
 * until it settles. The tests then select through commands, as `choose` does, and read the result
 * from the search object, the address, the recorded queries or the document. Each change needs
 * another wait before its effects on later widgets can be checked.
 */
import { expect, test, vi } from "vitest";
import type { Kiv } from "../../../core/kiv.ts";
import type { RequestOptions } from "../../../core/requests/request-types.ts";
import { Activities, Areas, Insurances, Resources, Typologies } from "../../../records/catalogue.ts";
import type { TypologyActivity } from "../activity/widget.ts";
import { initWidgetFlow } from "../cascade.ts";
import { search } from "../controller.ts";
import type { SearchEntity } from "../page-state.ts";
import { searchKiv, settle } from "../testing.ts";
// Comes late in the app, but at once here.
import "./near-by-view.ts";

/**
 * The extra fields are spread last, so they can also replace the defaults, such as the title.
 */
const activity = (activityid: number, typologyid: number, more: Record<string, unknown> = {}) => ({
  activityid,
  activityTitle: `Service ${activityid}`,
  typologyid,
  typologyTitle: `Group ${typologyid}`,
  isActivityWebTitle: 0,
  ...more,
});
/**
 * Lists the same service a second time: service 1 gets the record id `1s`, but its `activityid`
 * stays 1.
 */
const otherName = (activityid: number, typologyid: number) =>
  activity(activityid, typologyid, { id: `${activityid}s`, activityTitle: "Other name", isActivityWebTitle: 1 });
/**
 * Spread over a service to make it one that patients can only ask for, not book.
 */
const requestOnly = {
  description: "<p>We call you.</p>",
  showDescription: "1",
  isHidden: "1",
  app_request_enable: "1",
};

/**
 * Tests that leave out the optional lists get two locations and no insurances.
 */
interface Lists {
  activities: ReturnType<typeof activity>[];
  areas?: object[];
  insurances?: object[];
}

/**
 * An empty object is enough to show a criterion. The test of the compulsory doctor sets `default:
 * 1` instead.
 */
const everyCriterion = { areas: {}, resources: {}, dates: {}, checkAvailabilityType: 0 };

/**
 * Returns the app after its first search has settled, together with the address and the queries
 * that were sent. The criteria stand for what the search already contains when the page opens.
 */
async function open(
  { activities, areas = [{ areaid: 1 }, { areaid: 2 }], insurances = [] }: Lists,
  criteria: Record<string, unknown> = {},
  { settings = {}, members = {}, booked = [] as number[], nearBy = false, entity = "activity" as SearchEntity } = {},
) {
  const { KIV, route } = searchKiv({ ...everyCriterion, ...settings }, members);
  KIV.config.isActivateLocalizationResearch = () => nearBy;
  // Keeps the last query for each kind of list under its class name, for example
  // `queries.Resources`.
  const queries: Record<string, Record<string, unknown>> = {};
  // Derives one group for each `typologyid`: services in the groups 10, 20 and 20 give two groups.
  const typologies = [...new Map(activities.map((one) => [one.typologyid, one])).values()];
  /** A list that is answered at once. */
  const answered =
    <List extends { set(items: object[], options: object): unknown }>(
      Kind: new (...options: never[]) => List,
      items: object[],
    ) =>
    () => {
      const list = new (Kind as unknown as new (items: undefined, options: object) => List)(undefined, { KIV });
      return Object.assign(list, {
        fetch: async (_KIV: Kiv, { querystring = {} }: RequestOptions) => {
          queries[Kind.name] = querystring;
          // Copies the items at each request, so that records cannot change the test data. Because
          // the array is read only now, a test can add or remove items between two requests.
          list.set(structuredClone(items), { parse: true });
          return { result: "OK" };
        },
      });
    };
  // Has to come before the search runs, since the widgets request their lists through these
  // handlers.
  KIV.reqres.setHandlers({
    "activity:entities:new": answered(Activities, activities),
    "typology:entities:new": answered(Typologies, typologies),
    "area:entities:new": answered(Areas, areas),
    "resource:entities:new": answered(Resources, [{ resourceid: 1 }, { resourceid: 2 }]),
    "insurance:entities:new": answered(Insurances, insurances),
  });
  KIV.SearchApp.entity = entity;
  initWidgetFlow(KIV, entity);
  // Loads the appointments that the patient has already put together, apart from the one being
  // searched for.
  KIV.searchObjects?.load(booked.map((activityid) => ({ activityid })));
  KIV.searchObject?.load(criteria);
  if (criteria.localization) KIV.searchObject?.set({ localization: String(criteria.localization) });
  KIV.searchRun.run();
  await settle();
  return { KIV, route, queries };
}

const services = (KIV: Kiv) => KIV.widgets.TypologyActivity as TypologyActivity;
/**
 * Fails with a clear message if the service is not on offer, instead of selecting nothing. The
 * second wait lets the widgets that depend on the service load.
 */
const choose = async (KIV: Kiv, id: number) => {
  const item = services(KIV).collection.get(id);
  if (!item) throw new Error(`There is no service ${id}`);
  await KIV.execute("KIV:widget:select", "TypologyActivity", item);
  await settle();
};
/**
 * Gives the same empty text for a region that is missing and for one without content, so tests can
 * compare both in one way.
 */
const shown = (name: string) => document.querySelector(`#${name}_widget-region`)?.textContent?.trim() ?? "";

// A service is shown with its group in front, as in `Group 20: Service 2`, unless its title names
// the group already. The lookahead in the second pattern rejects a prefix anywhere in the text,
// and the `s` flag lets it look past line breaks.
test.each([
  ["Service 2", /Group 20: Service 2/],
  ["First visit of group 20", /^(?!.*: First).*First visit of group 20/s],
])("%s from the address brings its group along, and is named with it", async (activityTitle, text) => {
  // The criteria contain only the service, so the group 20 must come from the service's record.
  const { KIV } = await open(
    { activities: [activity(1, 10), { ...activity(2, 20), activityTitle }] },
    { activityid: "2" },
  );
  expect(KIV.searchObject?.toJSON()).toMatchObject({ activityTitle, typologyid: 20 });
  expect(shown("typology_activity")).toMatch(text);
});

test("the search box keeps the chosen group where the clinic names it", async () => {
  const lists = { activities: [activity(1, 10), activity(2, 20), activity(3, 20)] };
  await open(lists, { activityid: "2" }, { settings: { displayTypologyInSearchWidget: 1 } });
  const region = document.querySelector("#typology_activity_widget-region");
  const listed = () => [...(region?.querySelectorAll("[role=option]") ?? [])].map((option) => option.textContent);
  region?.querySelector<HTMLElement>("#typologies_list")?.click();
  const box = region?.querySelector("input") as HTMLInputElement;
  // The box holds the group's name, yet all three services are listed, so the name alone must not
  // filter them. With `3` typed after it, only `Service 3` remains.
  expect([box.value, listed().length]).toEqual(["Group 20: ", 3]);
  box.value += "3";
  // Setting `value` from code fires no event, so the test sends the one that typing would cause.
  box.dispatchEvent(new Event("input"));
  expect(listed()).toEqual(["Service 3"]);
});

// Service 1 is booked, so both of its entries disappear, including the one with another name.
// Group 10 is then empty and goes too, which leaves the services 2 and 3 in group 20.
test("what is booked already is not offered again under another name", async () => {
  const lists = { activities: [activity(1, 10), otherName(1, 10), activity(2, 20), activity(3, 20)] };
  const { KIV } = await open(lists, {}, { booked: [1] });
  expect(services(KIV).collection.pluck("activityid")).toEqual([2, 3]);
  expect(services(KIV).typologies.pluck("typologyid")).toEqual([20]);
  expect(KIV.searchObject?.get("activityid")).toBe("");
});

// Service 1 belongs to group 10. Selecting group 20 must empty the service in the address and hide
// the locations, which are shown only after a service is selected.
test("another group takes the service of the first one back, and what depends on it", async () => {
  const { KIV, route } = await open({ activities: [activity(1, 10), activity(2, 20), activity(3, 20)] });
  await choose(KIV, 1);
  expect(shown("area")).not.toBe("");
  const other = services(KIV).typologies.get(20);
  if (other) KIV.execute("KIV:widget:selectTypology", other);
  await settle();
  expect(route()).toContain("typologyid=20&typologyTitle=Group+20&activity_legacyid=&activityid=&");
  expect(shown("area")).toBe("");
});

test("a service on request hides what is chosen for a booking, but not from operators", async () => {
  const lists = { activities: [activity(1, 10), activity(2, 20, requestOnly)] };
  const { KIV } = await open(lists);
  await choose(KIV, 1);
  // Applied to an array, `not.toContain("")` means that neither region is empty.
  expect([shown("area"), shown("date")]).not.toContain("");
  await choose(KIV, 2);
  expect([shown("area"), shown("resource"), shown("date")]).toEqual(["", "", ""]);
  // The search is held back while the request is selected, and the contact button is there
  // instead. Going back to service 1 must undo both the block and the hidden widgets.
  expect(KIV.searchRun.isBlocked()).toBe(true);
  expect(document.querySelector("#contact_me-btn")).not.toBeNull();
  await choose(KIV, 1);
  expect(KIV.searchRun.isBlocked()).toBe(false);
  expect(shown("area")).not.toBe("");

  // Opens the same lists for a logged-in operator, for whom service 2 behaves like one that can be
  // booked.
  const desk = await open(lists, {}, { members: { isAdminLoggedIn: () => true } });
  await choose(desk.KIV, 2);
  expect(shown("area")).not.toBe("");
  expect(desk.KIV.searchRun.isBlocked()).toBe(false);
  expect(document.querySelector("#contact_me-btn")).toBeNull();
});

// The compulsory doctor blocks the search for service 1. Service 2 hides the doctor, so the
// patient could never fill that criterion, and it must no longer count.
test("a doctor who has to be chosen, but whom the service leaves to the clinic, does not hold the search back", async () => {
  const lists = { activities: [activity(1, 10), activity(2, 20, { isHiddenResource: "1" })] };
  const { KIV } = await open(lists, {}, { settings: { resources: { default: 1 } } });
  await choose(KIV, 1);
  expect(KIV.searchRun.isBlocked()).toBe(true);
  await choose(KIV, 2);
  expect(shown("resource")).toBe("");
  expect(KIV.searchRun.isBlocked()).toBe(false);
});

// In a search by doctor the doctors come before the service. Their query must therefore leave out
// the group, while the query for services is still narrowed to doctor 2.
test("whoever comes back to a search by doctor finds every doctor, not those of the service's group alone", async () => {
  const criteria = { resourceid: "2", typologyid: "20", typologyTitle: "Group 20", activityid: "2" };
  const { queries } = await open({ activities: [activity(1, 10), activity(2, 20)] }, criteria, { entity: "resource" });
  expect(queries.Resources).not.toHaveProperty("typologyid");
  expect(queries.Activities).toMatchObject({ resourceid: "2" });
});

// One appointment is already booked, so selecting the request is refused and the service stays
// empty. The title contains a tag to show that the message does not pass it on as markup.
test("several appointments cannot include a request, and the refusal shows titles as text", async () => {
  const lists = {
    activities: [activity(1, 10), activity(2, 20, { ...requestOnly, activityTitle: "<b>Laser</b>" }), activity(3, 20)],
  };
  const { KIV } = await open(lists, {}, { booked: [1] });
  const alert = vi.fn();
  KIV.commands.setHandlers({ "KIV:alert": alert });
  await choose(KIV, 2);
  expect(KIV.searchObject?.get("activityid")).toBe("");
  expect(alert).toHaveBeenCalledWith({ type: "danger", msg: expect.not.stringContaining("<b>") });
});

test("a search near by keeps its place, and gives way where there is one place only", async () => {
  const criteria = { activityid: 1, localization: "Via Roma 1", latitude: "45.4", longitude: "10.9" };
  const activities = [activity(1, 10), activity(2, 20)];
  const { KIV } = await open({ activities }, criteria);
  KIV.execute("KIV:widget:switch", "Area", "AreaLocalization");
  await settle();
  expect(document.querySelector<HTMLInputElement>("#google_place")?.value).toBe("Via Roma 1");
  // The fields are checked without waiting, because the command clears them before it returns.
  KIV.execute("KIV:widget:deselectLocalization");
  expect(KIV.searchObject?.toJSON()).toMatchObject({ localization: "", latitude: "", longitude: "" });

  // With a single location, the nearby widget switches back by itself. The list then selects
  // location 7, and the address leaves the search.
  const single = await open({ activities, areas: [{ areaid: 7, areaTitle: "Centre", city: "VERONA" }] }, criteria);
  single.KIV.execute("KIV:widget:switch", "Area", "AreaLocalization");
  await settle();
  expect(single.KIV.searchObject?.toJSON()).toMatchObject({ areaid: 7, localization: "" });
  expect(shown("area")).toContain("Centre - Verona");
});

// Follows one address through three changes of service: it stays with two locations, gives way to
// the only one, and returns when there are two again.
test("an address stays for another service, also past one that a single place offers", async () => {
  const areas = [{ areaid: 1 }, { areaid: 2 }];
  const { KIV } = await open({ activities: [activity(1, 10), activity(2, 20)], areas });
  await choose(KIV, 1);
  KIV.execute("KIV:widget:switch", "Area", "AreaLocalization");
  await settle();
  const place = { localization: "Via Roma 1", latitude: "45.4", longitude: "10.9" };
  KIV.execute("KIV:widget:selectLocalization", place);
  await choose(KIV, 2);
  expect(KIV.searchObject?.toJSON()).toMatchObject(place);
  // Removes the second location from the array that the handler reads, so the next request finds
  // only location 1.
  const [only] = areas.splice(1);
  await choose(KIV, 1);
  expect(KIV.searchObject?.toJSON()).toMatchObject({ areaid: 1, localization: "" });
  // Puts the location back. The list now finds two locations and the saved address, and switches
  // to the nearby search again.
  if (only) areas.push(only);
  await choose(KIV, 2);
  expect(KIV.searchObject?.toJSON()).toMatchObject({ areaid: "", ...place });
  expect(document.querySelector<HTMLInputElement>("#google_place")?.value).toBe("Via Roma 1");
});

// Taking the service back also removes the widgets that depend on it, so this checks that the
// switch still works once they have been filled again.
test("a search near by opens also after the service was taken back and chosen anew", async () => {
  const { KIV } = await open({ activities: [activity(1, 10), activity(2, 20)] });
  await choose(KIV, 1);
  await KIV.execute("KIV:widget:deselect", "TypologyActivity");
  await choose(KIV, 2);
  KIV.execute("KIV:widget:switch", "Area", "AreaLocalization");
  await settle();
  expect(document.querySelector("#google_place")).not.toBeNull();
});

// The number tells whether the clinic starts with the nearby search. The first two rows ask for
// the opposite of that start, so the place in the query must win over the setting.
test.each([
  ["a place near the patient", "localization=Via+Roma+1&activityid=1", 0, "Via Roma 1"],
  ["a place of the clinic", "areaid=2&activityid=1", 1, "Borgo"],
  ["no place, where the clinic starts near by", "activityid=1", 1, ""],
])("a search that is opened again with %s shows it", async (_what, query, nearBy, expected) => {
  const lists = {
    activities: [activity(1, 10), activity(2, 20)],
    areas: [
      { areaid: 1, areaTitle: "Centro" },
      { areaid: 2, areaTitle: "Borgo" },
    ],
  };
  const { KIV } = await open(lists, {}, { nearBy: Boolean(nearBy) });
  search(KIV, query);
  await settle();
  const place = document.querySelector<HTMLInputElement>("#google_place");
  // Reads the address box if there is one, otherwise the list. An empty box still counts, because
  // `??` passes over only null and undefined.
  expect(place?.value ?? document.querySelector("#area_select")?.textContent).toBe(expected);
});

// An insurance from the link appears as fixed text without a list. The clinic's only insurance
// keeps its list, so the patient can do without it.
test.each([
  ["of a link cannot be taken back, as it holds all the same", { insuranceid: "2" }, "Salus"],
  ["that is the clinic's only one can be left out", {}, undefined],
])("an insurance %s", async (_, querystring, settled) => {
  const lists = {
    activities: [activity(1, 1), activity(2, 1)],
    insurances: [{ insuranceid: 2, insurance_title: "Salus" }],
  };
  await open(lists, querystring, { settings: { insurances: {} }, members: { querystring } });
  expect(document.querySelector(".one_solution")?.textContent).toBe(settled);
  // Exactly one of the two may be shown, either the fixed text or the list.
  expect(document.querySelector("#insurance_select") === null).toBe(settled !== undefined);
});

// The default list of insurances is empty. The widget is still shown, but it must not hold the
// search back.
test("patients can search without an insurance where the clinic has none for them", async () => {
  const lists = { activities: [activity(1, 10)], areas: [{ areaid: 1 }] };
  const { KIV } = await open(lists, {}, { settings: { insurances: {} } });
  expect(document.querySelector("#insurance_select")).not.toBeNull();
  expect(KIV.searchRun.isBlocked()).toBe(false);
});

// A day in the future is kept. A past day, a text that is no date and a missing value all become
// today.
test.each([
  ["01/02/2026", "06/02/2026"],
  ["07/03/2026", "07/03/2026"],
  ["soon", "06/02/2026"],
  ["", "06/02/2026"],
])("a search from %j on starts on %s", async (start_date, expected) => {
  // Fakes only the clock and leaves real timers running. Months count from zero, so 1 means
  // February, and the afternoon hour shows that the start is a day without a time.
  vi.useFakeTimers({ toFake: ["Date"], now: new Date(2026, 1, 6, 15) });
  const { KIV } = await open({ activities: [activity(1, 10)] }, { start_date });
  expect(KIV.searchObject?.get("start_date")).toBe(expected);
  expect(document.querySelector("[data-calendar-activator]")?.textContent).toBe(expected);
  vi.useRealTimers();
});
