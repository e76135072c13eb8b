/*
 * Plays the search page against a fake catalogue and checks that the lists, the chosen values and
 * the route agree. `open` builds a page whose lists stay unanswered until a test answers them, all
 * at once with `answerAll` or singly with `take`, so each test fixes the order in which answers
 * and choices arrive. The first tests trace single situations, such as narrowing, late or failed
 * lists, links and a compulsory insurance. Seeded random orders then check the same agreement over
 * many mixed steps, and the last test covers a visit that already holds appointments.
 */
import { beforeEach, expect, test, vi } from "vitest";
import type { Kiv } from "../../../core/kiv.ts";
import { encodeFormData } from "../../../utilities/query.ts";
import { changeVisit } from "../../../visit/visit.ts";
import { initWidgetFlow, resetWidgetsFlow } from "../cascade.ts";
import { search } from "../controller.ts";
import type { SearchEntity } from "../page-state.ts";
import { fakeCatalogue, type Offer, searchKiv, settle } from "../testing.ts";
import type { EntityBase } from "./entity-base.ts";

/**
 * With `default: 0` a criterion may stay open; the tests that need a compulsory insurance use
 * `default: 1` instead.
 */
const optional = { default: 0 };
const everyCriterion = { insurances: optional, areas: optional, resources: optional };

/**
 * Each row is one combination on offer: insurance, service, place and doctor. The expected lists
 * follow from the rows: a3 occurs only in south, with r2 and r3, so choosing it settles the place
 * but leaves the doctor open.
 */
const offers: Offer[] = [
  ["i1", "a1", "north", "r1"],
  ["i1", "a1", "south", "r2"],
  ["i1", "a2", "south", "r1"],
  ["i2", "a1", "north", "r1"],
  ["i2", "a3", "south", "r2"],
  ["i2", "a3", "south", "r3"],
];

const fieldOf = {
  Insurance: "insuranceid",
  TypologyActivity: "activityid",
  Area: "areaid",
  Resource: "resourceid",
} as const;
type Name = keyof typeof fieldOf;

const widget = (KIV: Kiv, name: Name) => KIV.widgets[name] as EntityBase;
const listed = (KIV: Kiv, name: Name) => widget(KIV, name).collection.pluck(fieldOf[name]);
/**
 * Turns a missing field into an empty text and a number into its digits, so that the comparisons
 * do not depend on how a value is stored.
 */
const chosen = (KIV: Kiv) =>
  Object.fromEntries(Object.values(fieldOf).map((field) => [field, String(KIV.searchObject?.get(field) ?? "")]));

/**
 * The item must be in the list already, so the list has to be answered first. An item that is not
 * offered throws here instead of reaching the command as undefined.
 */
const choose = async (KIV: Kiv, name: Name, id: string) => {
  const item = widget(KIV, name).collection.get(id);
  if (!item) throw new Error(`${name} does not offer ${id}`);
  await KIV.execute("KIV:widget:select", name, item);
  await settle();
};

function open(
  settings: Record<string, unknown> = everyCriterion,
  { entity = "activity" as SearchEntity, criteria = {}, members = {}, offered = offers, several = [] as string[] } = {},
) {
  const page = searchKiv(settings, members);
  const catalogue = fakeCatalogue(offered);
  const { KIV } = page;
  KIV.SearchApp.entity = entity;
  changeVisit(KIV, { several: several.map((activityid) => ({ activityid })) });
  // The criteria go in twice, here as fields and below as an encoded address. The place is passed
  // as empty unless the criteria name one.
  initWidgetFlow(KIV, entity, catalogue.kinds, { areaid: "", ...criteria });
  search(KIV, encodeFormData(criteria));
  return { ...page, ...catalogue };
}

beforeEach(() => {
  // Some tests end with fake timers still in place, and the next test must not inherit them.
  vi.useRealTimers();
});

test("each choice narrows the next, and a single one left is taken by itself", async () => {
  const { KIV, answerAll, route } = open();
  await answerAll();
  expect(listed(KIV, "TypologyActivity")).toEqual(["a1", "a2", "a3"]);
  expect(listed(KIV, "Area")).toEqual([]);

  await choose(KIV, "TypologyActivity", "a3");
  await answerAll();
  expect(chosen(KIV)).toEqual({ insuranceid: "", activityid: "a3", areaid: "south", resourceid: "" });
  expect(listed(KIV, "Resource")).toEqual(["r2", "r3"]);
  expect(route()).toContain("search/activity/query/");
  expect(route()).toContain("activityid=a3&activityTitle=a3&areaid=south");
  expect(document.querySelector("#area_widget-region .one_solution")?.textContent).toBe("south");
});

test("the only doctor of a place goes with that place", async () => {
  const { KIV, answerAll } = open();
  await answerAll();
  await choose(KIV, "TypologyActivity", "a1");
  await answerAll();
  // Both rows with a1 in north have r1, so one doctor is left and is taken along with the place.
  await choose(KIV, "Area", "north");
  await answerAll();
  expect(chosen(KIV)).toMatchObject({ areaid: "north", resourceid: "r1" });
  // The doctor was not the patient's choice, and bars no other place.
  expect(listed(KIV, "Area")).toEqual(["north", "south"]);
  // Without north, a1 has r1 and r2 again. The doctor that came with the place must therefore go
  // too.
  await KIV.execute("KIV:widget:deselect", "Area");
  await settle();
  await answerAll();
  expect(chosen(KIV)).toMatchObject({ areaid: "", resourceid: "" });
});

// In the first case a place is known and no request may carry the province; in the second each
// request must carry it.
test.each<[string, Record<string, string>, string]>([
  ["an earlier visit goes, since its place tells more", { activityid: "a1", areaid: "north", province: "Verona" }, ""],
  ["a link stays, also once a place is chosen and the page is loaded anew", { province: "Verona" }, "Verona"],
])("a province that no question shows: that of %s", async (_, criteria, province) => {
  const { KIV, kinds, answerAll, requests, route } = open(everyCriterion, { criteria });
  // A function, because the list of open requests changes as they are answered. With no open
  // request it is true for either province, so it has to be called while some are waiting.
  const isNarrowed = () => requests.every(({ query }) => (query.province ?? "") === province);
  expect(isNarrowed()).toBe(true);
  await answerAll();
  // The only row with a2 is in south, so the place is filled in without being chosen.
  await choose(KIV, "TypologyActivity", "a2");
  await answerAll();
  expect(chosen(KIV).areaid).toBe("south");

  // Imitates a reload: the flow starts again without criteria, and the search gets just the part
  // of the route after `query/`.
  initWidgetFlow(KIV, "activity", kinds);
  search(KIV, route().replace(/.*query\//, ""));
  await answerAll();
  // a1 is offered in north and south, so the south that came with a2 no longer follows. The place
  // returns to north in the first case and is empty in the second.
  await choose(KIV, "TypologyActivity", "a1");
  expect([isNarrowed(), KIV.searchObject?.get("province")]).toEqual([true, province]);
  await answerAll();
  // No place was the patient's own choice.
  expect(chosen(KIV).areaid).toBe(criteria.areaid ?? "");
});

test("what was chosen stands there while its list comes anew", async () => {
  // Two places with two doctors each give four rows, so neither choice settles the other.
  const offered: Offer[] = ["north", "south"].flatMap((place) =>
    ["r1", "r2"].map((doctor): Offer => ["i1", "a1", place, doctor]),
  );
  const { KIV, answerAll, requests } = open({ areas: optional, resources: optional }, { offered });
  await answerAll();
  await choose(KIV, "Resource", "r2");
  await answerAll();
  await choose(KIV, "Area", "south");
  // The new list of doctors has been asked for but not answered, and this is the moment at which
  // r2 must still be visible.
  expect(requests.map(({ field }) => field)).toContain("resourceid");
  const shown = document.querySelector("#resource_widget-region .qv-criterion--retired .js-list")?.textContent;
  expect(shown).toContain("r2");
  await answerAll();
});

test("the doctor of a link narrows the services until he is cleared", async () => {
  const { KIV, answerAll } = open(everyCriterion, { criteria: { resourceid: "r2" } });
  await answerAll();
  // r2 occurs with a1 and a3 only; a2 is offered by r1 alone. Once the doctor is cleared below, a2
  // comes back and the chosen a1 stays.
  expect(listed(KIV, "TypologyActivity")).toEqual(["a1", "a3"]);
  await choose(KIV, "TypologyActivity", "a1");
  await answerAll();
  expect(chosen(KIV).resourceid).toBe("r2");
  await KIV.execute("KIV:widget:deselect", "Resource");
  await settle();
  await answerAll();
  expect(listed(KIV, "TypologyActivity")).toEqual(["a1", "a2", "a3"]);
  expect(chosen(KIV)).toMatchObject({ activityid: "a1", resourceid: "" });
});

test("a list for what was chosen before changes nothing when it comes late", async () => {
  const { KIV, answerAll, take } = open();
  await answerAll();
  await choose(KIV, "Insurance", "i1");
  // Holds back the list for i1, which would contain a1 and a2, while the insurance changes to i2,
  // which has a1 and a3.
  const forFirst = take("activityid");
  await choose(KIV, "Insurance", "i2");
  const forSecond = take("activityid");
  // The newer list is answered first. If the older one still counted, a2 would appear and a3 would
  // be gone.
  await forSecond.answer();
  await forFirst.answer();
  expect(listed(KIV, "TypologyActivity")).toEqual(["a1", "a3"]);
  await answerAll();
  expect(chosen(KIV)).toMatchObject({ insuranceid: "i2", activityid: "" });
});

test("a list for a choice that was taken back leaves the page empty", async () => {
  const { KIV, answerAll, take } = open();
  await answerAll();
  await choose(KIV, "TypologyActivity", "a3");
  // This list would hold south alone, which is normally taken by itself. A late answer that still
  // counted would thus fill in a place without a service.
  const areas = take("areaid");
  await KIV.execute("KIV:widget:deselect", "TypologyActivity");
  await areas.answer();
  await answerAll();
  expect(chosen(KIV)).toMatchObject({ activityid: "", areaid: "" });
  expect(document.querySelector("#area_widget-region")?.children).toHaveLength(0);
});

test("nothing reaches another page once the search is left", async () => {
  const { KIV, answerAll, take, routes } = open();
  await answerAll();
  await choose(KIV, "TypologyActivity", "a1");
  const areas = take("areaid");
  // A list that finishes loading writes the route, so a late answer that still had an effect would
  // show up as one more entry.
  const before = routes.length;
  KIV.mainRegion.reset();
  await areas.answer();
  expect(routes).toHaveLength(before);
  // The second call finds the search already closed and must get through that without throwing.
  resetWidgetsFlow(KIV);
  resetWidgetsFlow(KIV);
  expect(KIV.searchObject).toBeNull();
});

test("a list that fails keeps nothing waiting, and the next choice asks again", async () => {
  // Set before `open`, so that the timers started by the page are fake as well. Promises are not
  // faked and go on as usual.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const { KIV, take } = open();
  // If the element were missing this would be true, since the negation turns undefined into true.
  const isWaiting = () => !KIV.searchAppLayout?.find(".js-waiting")?.classList.contains("qv-hide");
  expect(isWaiting()).toBe(false);
  vi.advanceTimersByTime(1000);
  expect(isWaiting()).toBe(true);
  vi.useRealTimers();
  await take("insuranceid").answer();
  await take("activityid").fail();
  expect(isWaiting()).toBe(false);
  // No retry is pressed here: the new insurance alone makes the failed list of services be asked
  // for again.
  await choose(KIV, "Insurance", "i2");
  await take("activityid").answer();
  expect(listed(KIV, "TypologyActivity")).toEqual(["a1", "a3"]);
});

test("a list that fails is asked for again by its own button", async () => {
  const { KIV, take } = open();
  const clearAlert = vi.fn();
  // The button of the error view runs this command before it asks for the list again, so the
  // handler shows that the click arrived.
  KIV.commands.setHandlers({ "KIV:clearAlert": clearAlert });
  await take("insuranceid").answer();
  await take("activityid").fail();
  KIV.widgets.TypologyActivity?.region.el.querySelector("button")?.click();
  expect(clearAlert).toHaveBeenCalledOnce();
  await take("activityid").answer();
  expect(listed(KIV, "TypologyActivity")).toHaveLength(3);
});

test("a refused or empty list says so and blocks the search, and the widgets below still fill", async () => {
  const { KIV, take } = open();
  const blocked = vi.fn();
  KIV.on("search:button:visibility", blocked);
  await take("insuranceid").answer({ result: "ERROR" });
  expect(blocked).toHaveBeenLastCalledWith(true);
  await take("activityid").answer();
  expect(listed(KIV, "TypologyActivity")).toHaveLength(3);
});

test("an insurance without any service says so, also when it takes the place of an answer", async () => {
  const criteria = { insuranceid: "i1", activityid: "a1" };
  const { KIV, take, answerAll } = open(everyCriterion, { criteria });
  const clearAlert = vi.fn();
  await take("insuranceid").answer();
  // Set only after the insurances have arrived, so that calls made while the page opens are not
  // counted.
  KIV.commands.setHandlers({ "KIV:search:clearAlert": clearAlert });
  await take("activityid").answer({ return: { results: [] } } as never);
  await answerAll();
  expect(chosen(KIV).activityid).toBe("");
  // The message about the missing services has to stay readable until the patient chooses another
  // insurance.
  expect(clearAlert).not.toHaveBeenCalled();
  await choose(KIV, "Insurance", "i2");
  expect(clearAlert).toHaveBeenCalled();
});

test("the search starts from its address, and drops what the clinic no longer offers", async () => {
  const criteria = { insuranceid: "i1", activityid: "a1", areaid: "gone", resourceid: "r2" };
  const { KIV, answerAll } = open(everyCriterion, { criteria: { ...criteria, areaid: "south" } });
  await answerAll();
  expect(chosen(KIV)).toEqual({ ...criteria, areaid: "south" });
  expect(widget(KIV, "Resource").collection.selected?.id).toBe("r2");

  // a1 has two places, so none is taken by itself and the dropped one leaves an empty field.
  const stale = open(everyCriterion, { criteria: { activityid: "a1", areaid: "gone" } });
  await stale.answerAll();
  expect(chosen(stale.KIV).areaid).toBe("");
});

test("the day and the hours of a link are answers that the patient may change", () => {
  // The link and the address name different days, and the day of the link wins. The day and the
  // hours are also removed from this object, which leaves only the place as a fixed filter.
  const querystring: Record<string, unknown> = { start_date: "20/02/2099", minTime: "480", areaid: "north" };
  const { KIV } = open(everyCriterion, { members: { querystring }, criteria: { start_date: "01/02/2099" } });
  expect(KIV.searchObject?.getFiltersToSearch()).toMatchObject({ start_date: "20/02/2099", minTime: "480" });
  expect(KIV.searchObject?.preFilters).toEqual({ areaid: "north" });
  expect(querystring).toEqual({ areaid: "north" });
});

// The first day does not exist in its month, the second has 14 as its month when the day is read
// first, and the third is past. An empty start date stands for today.
test.each(["31/02/2099", "02/14/2099", "01/02/2020"])("a link or an address from %s on starts today", (start_date) => {
  for (const options of [{ criteria: { start_date } }, { members: { querystring: { start_date } } }]) {
    const { KIV } = open(everyCriterion, options);
    expect(KIV.searchObject?.getFiltersToSearch().start_date).toBe("");
  }
});

test.each([
  ["activity", everyCriterion],
  ["area", everyCriterion],
  ["resource", everyCriterion],
  ["activity", { ...everyCriterion, insurances: { default: 1 } }],
  ["resource", { ...everyCriterion, insurances: { default: 1 } }],
] as const)("an address brings back all of the %s search, with the insurances %j", async (entity, settings) => {
  // This is the second row of the offers, so every value fits the others and none may be dropped,
  // whichever question comes first.
  const criteria = { insuranceid: "i1", activityid: "a1", areaid: "south", resourceid: "r2" };
  const { KIV, answerAll } = open(settings, { entity, criteria });
  await answerAll();
  expect(chosen(KIV)).toEqual(criteria);
});

test("a choice waits for the check of free times, and counts only if no other was made since", async () => {
  const checks: ((answer: boolean) => void)[] = [];
  const { KIV, answerAll } = open();
  await answerAll();
  await choose(KIV, "TypologyActivity", "a1");
  await answerAll();
  // Each check stays open until the test resolves it, in the order in which the choices were made.
  widget(KIV, "Resource").beforeUserSelect = () => new Promise<boolean>((resolve) => checks.push(resolve));
  // North leaves r1 alone, which is taken without a check, and clearing the place brings both
  // doctors back. `checks` is still empty afterwards, so index 0 belongs to the slow choice and 1
  // to the quick one.
  await choose(KIV, "Area", "north").then(answerAll);
  await KIV.execute("KIV:widget:deselect", "Area").then(answerAll);
  const items = widget(KIV, "Resource").collection;
  const [first, second] = items.models;
  if (!first || !second) throw new Error("Two doctors are needed");
  const slow = KIV.execute("KIV:widget:select", "Resource", first);
  const quick = KIV.execute("KIV:widget:select", "Resource", second);
  checks[1]?.(true);
  await quick;
  // The older choice is allowed too, but the newer one has aborted its signal, so `decide` no
  // longer applies it.
  checks[0]?.(true);
  await slow;
  await answerAll();
  expect(chosen(KIV).resourceid).toBe(second.id);
});

test("the doctor of a link is named at once, and asks for nothing sooner", async () => {
  const settings = { ...everyCriterion, insurances: { default: 1 } };
  const { KIV, answerAll } = open(settings, { members: { querystring: { resourceid: "r2" } } });
  await answerAll();
  // The doctor's list holds r2 without a service, while the services still wait for the compulsory
  // insurance.
  expect([listed(KIV, "Resource"), listed(KIV, "TypologyActivity")]).toEqual([["r2"], []]);
  expect(KIV.searchRun.isBlocked()).toBe(true);
});

test("with a compulsory insurance nothing else is asked before it is chosen", async () => {
  const { KIV, answerAll, requests } = open({ ...everyCriterion, insurances: { default: 1 } });
  await answerAll();
  expect(KIV.searchRun.isBlocked()).toBe(true);
  expect(listed(KIV, "TypologyActivity")).toEqual([]);
  await choose(KIV, "Insurance", "i1");
  // The exact list matters: places and doctors may not be asked for until a service is chosen.
  expect(requests.map(({ field }) => field)).toEqual(["activityid"]);
  await answerAll();
  await choose(KIV, "TypologyActivity", "a1").then(answerAll);
  // i1 with a1 still leaves two places and two doctors open, but those criteria are optional and
  // do not block.
  expect(KIV.searchRun.isBlocked()).toBe(false);
  await KIV.execute("KIV:widget:deselect", "Insurance").then(answerAll);
  expect(chosen(KIV)).toEqual({ insuranceid: "", activityid: "", areaid: "", resourceid: "" });
  expect(KIV.searchRun.isBlocked()).toBe(true);
});

/** A small generator of its own, so that a failing order can be repeated. */
const dice = (seed: number) => () => {
  // Each result depends on the previous one alone and lies from 0 up to, but not including, 1.
  // Seed 1 gives 1103527590, which divided by 2147483648 is about 0.514.
  seed = (seed * 1103515245 + 12345) % 2147483648;
  return seed / 2147483648;
};

const names = Object.keys(fieldOf) as Name[];
/**
 * Three kinds of search with seeds 1 to 25 make 75 tests.
 */
const orders = (["activity", "area", "resource"] as const).flatMap((entity) =>
  Array.from({ length: 25 }, (_, position) => ({ entity, seed: position + 1 })),
);

// One test each: the name of a failing one says which order to repeat.
test.each(orders)(
  "the $entity search shows what is searched, whatever order lists and choices come in (seed $seed)",
  async ({ entity, seed }) => {
    // The order decides when time passes, not the machine.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    const roll = dice(seed);
    // With three values, a roll of 0.514 gives index 1, the second value. An empty list gives
    // undefined, which the steps below treat as nothing to pick.
    const pick = <Value>(values: Value[]) => values[Math.floor(roll() * values.length)];
    const { KIV, requests, answerAll, offered } = open(everyCriterion, { entity });
    for (let step = 0; step < 25; step += 1) {
      // About six steps in ten answer a waiting request. If none is waiting, the step goes to a
      // widget instead.
      const request = roll() < 0.6 ? pick(requests) : undefined;
      const name = pick(names) ?? "Area";
      const { region, collection } = widget(KIV, name);
      // A patient cannot use a widget that is not shown or is hidden, so nothing is selected
      // there.
      const isUsable = region.currentView && !region.currentView.el.hasAttribute("aria-hidden");
      const item = isUsable ? pick(collection.models) : undefined;
      // Without a request, one step in five deselects. The others select an item, or let a second
      // pass if there is none to select.
      if (request) {
        // Taken out first, so that neither a later step nor `answerAll` answers it a second time.
        requests.splice(requests.indexOf(request), 1);
        await (roll() < 0.1 ? request.fail() : request.answer());
      } else if (roll() < 0.2) await KIV.execute("KIV:widget:deselect", name);
      else if (item) await KIV.execute("KIV:widget:select", name, item);
      else vi.advanceTimersByTime(1000);
    }
    // What has failed on the way is asked for again.
    KIV.searchRun.run();
    await answerAll();
    const shown = Object.fromEntries(
      names.map((name) => [fieldOf[name], widget(KIV, name).collection.selected?.id ?? ""]),
    );
    // Compares the item marked in each list with the field in the search: neither may change
    // without the other.
    expect(shown).toEqual(chosen(KIV));
    // The first question can be answered anew, whatever was chosen after it.
    const first = ({ activity: "TypologyActivity", area: "Area", resource: "Resource" } as const)[entity];
    // Only the insurance narrows this list. Were it narrowed by later answers as well, the patient
    // could not change the first one freely.
    expect(listed(KIV, first)).toEqual(offered(fieldOf[first], { insuranceid: chosen(KIV).insuranceid }));
    if (entity === "activity" && shown.activityid) {
      // The places are narrowed by all the other choices, but not by the chosen place itself, so
      // that the others can still be selected. Without a service this list is not loaded, hence
      // the condition.
      expect(listed(KIV, "Area")).toEqual(offered("areaid", { ...chosen(KIV), areaid: "" }));
    }
  },
);

test.each([
  ["nothing more is asked for", {}, 0],
  ["a further one was being chosen when the page was loaded anew", { activityid: "a3" }, 1],
])("beside two appointments that have been put together, where %s", async (_, criteria, asked) => {
  const { KIV, requests, answerAll } = open(
    { ...everyCriterion, kivAllowMultipleReservations: 1 },
    { criteria, several: ["a1", "a2"], offered: [["i2", "a3", "south", "r2"]] },
  );
  // In the first case nothing is requested until the button below is clicked; in the second the
  // service from the address is looked up at once.
  expect(requests.map(({ field }) => field)).toEqual(asked ? ["activityid"] : []);
  await answerAll();
  expect(chosen(KIV).activityid).toBe(asked ? "a3" : "");
  document.querySelector<HTMLElement>("#enableNewSearch")?.click();
  await answerAll();
  // The single service on offer is taken by itself, while insurance and place stay empty although
  // the catalogue has just one of each.
  expect(chosen(KIV)).toMatchObject({ insuranceid: "", activityid: "a3", areaid: "" });
});
