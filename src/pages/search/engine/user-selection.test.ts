/*
 * Plays a patient's steps against an invented catalogue and checks that selections ruled out by a
 * later choice come back once they fit again. For each case, openSearch builds a page with fake
 * offers and working hours, runSteps sends the steps through the widget commands, and formatSearch
 * turns the outcome into a text to compare. Steps depend on their order, since an item can be
 * picked only while its list offers it. Every case runs twice on fresh pages, the second time with
 * reloads in between.
 */
import { expect, test } from "vitest";
import { realEmpty } from "../../../utilities/emptiness.ts";
import type { StartEntity } from "../page-state.ts";
import { search } from "../start-search.ts";
import { createFakeCatalogue, createSearchKiv, type Offer, waitForPromises } from "../testing.ts";
import { initWidgetFlow } from "../widget-flow.ts";
import type { WidgetName } from "../widget-rules.ts";
import { DateWidget } from "../widgets/date-widget.ts";
import { Time } from "../widgets/time.ts";
import { Workingtimes } from "../widgets/working-times.ts";
import type { EntityBase } from "./entity-base.ts";

/**
 * A row combines insurance, service, location and doctor, and the expected texts follow from these
 * rows. For heart in south, cash leaves ugo and zoe, but fund leaves ugo alone, so a search for
 * zoe continues with ugo and marks the doctor as unavailable. An extra row can turn a single
 * remaining item into several, and the criterion then stays empty.
 */
const clinicOffers: Offer[] = [
  ["cash", "heart", "north", "vera"],
  ["cash", "heart", "north", "zoe"],
  ["cash", "heart", "south", "ugo"],
  ["cash", "heart", "south", "zoe"],
  ["cash", "skin", "south", "ugo"],
  ["cash", "skin", "south", "zoe"],
  ["cash", "skin", "east", "ugo"],
  ["fund", "heart", "north", "vera"],
  ["fund", "heart", "north", "zoe"],
  ["fund", "heart", "south", "ugo"],
  ["fund", "skin", "east", "ugo"],
  ["fund", "skin", "south", "ugo"],
];
/**
 * Hours 480-600 lie within vera's day but outside ugo's, so changing from vera to ugo drops them.
 * For zoe, or without a doctor, fetch falls back to 480 to 1080.
 */
const WORKING_HOURS: Record<string, object> = {
  vera: { dayStart: 480, dayEnd: 720 },
  ugo: { dayStart: 840, dayEnd: 1080 },
};

/**
 * The day is missing because it has a command of its own. The key order also sets the order of the
 * unavailable names in formatSearch.
 */
const WIDGETS_BY_STEP_NAME: Record<string, WidgetName> = {
  insurance: "Insurance",
  service: "TypologyActivity",
  location: "Area",
  doctor: "Resource",
  hours: "Time",
};

async function openSearch(entity: StartEntity) {
  const settings = { insurances: {}, areas: {}, resources: {}, dates: {}, times: {} };
  const { KIV, route } = createSearchKiv(settings);
  const { widgetClasses, respondToAll } = createFakeCatalogue(clinicOffers);
  KIV.reqres.setHandlers({
    "workingtime:entities:new": () =>
      Object.assign(new Workingtimes(undefined, { KIV }), {
        async fetch(this: Workingtimes, _: unknown, { querystring = {} }: { querystring?: Record<string, unknown> }) {
          const day = WORKING_HOURS[String(querystring.resourceid)] ?? { dayStart: 480, dayEnd: 1080 };
          this.set({ result: "OK", return: day } as never, { parse: true });
          return { result: "OK" };
        },
      }),
  });
  KIV.SearchApp.entity = entity;
  const load = async (query: string) => {
    // A reload runs this again on the same KIV, so whatever is stored there outlives the previous
    // widgets.
    initWidgetFlow(KIV, entity, { ...widgetClasses, Date: DateWidget, Time });
    search(KIV, query);
    await respondToAll();
  };
  await load("");

  const runStep = async (stepName: string, id: string) => {
    const name = WIDGETS_BY_STEP_NAME[stepName] as WidgetName;
    if (stepName === "day") KIV.execute("KIV:widget:selectDate", new Date(id));
    else if (id === "none") await KIV.execute("KIV:widget:deselect", name);
    else {
      const item = (KIV.widgets[name] as EntityBase).collection.get(id);
      if (!item) throw new Error(`${stepName} does not offer ${id}`);
      await KIV.execute("KIV:widget:select", name, item);
    }
    // The day command is not awaited above, so its promises get time to settle before the requests
    // are answered.
    await waitForPromises();
    await respondToAll();
  };
  return {
    /** Runs steps that are written as one text, such as `location north, reload`. */
    async runSteps(steps: string) {
      for (const step of steps.split(", ")) {
        if (step === "reload") await load(route().replace(/.*query\//, ""));
        else await runStep(...(step.split(" ") as [string, string]));
      }
    },
    /** Returns the values of the search, and the names of criteria whose selected item is shown as not available. */
    formatSearch() {
      const { areaid, resourceid, minTime, maxTime, start_date } = KIV.searchObject?.attributes ?? {};
      const hours = minTime ? `${minTime}-${maxTime}` : "";
      const findUnavailableHint = (name: string) => KIV.widgets[name]?.region.el.querySelector(".qv-criterion__hint");
      const unavailableNames = Object.keys(WIDGETS_BY_STEP_NAME).filter((stepName) =>
        findUnavailableHint(WIDGETS_BY_STEP_NAME[stepName] ?? ""),
      );
      // Missing values are dropped without a gap, so an expected text names just what is set, with
      // the day first.
      return [start_date, areaid, resourceid, hours, ...unavailableNames.map((stepName) => `(${stepName} unavailable)`)]
        .filter((text) => !realEmpty(text))
        .join(" ");
    },
  };
}

const LATER_DAY = "31/12/2099";

// The columns are the starting entity, the first steps, the changing steps with their expected
// text, and the restoring steps with theirs. Steps that change insurance, location or doctor
// mostly pick the service again, because its selection is not restored.
test.each<[StartEntity, string, string, string, string, string]>([
  // Searches that start with the service: the user changes service, insurance, location or doctor.
  [
    "activity",
    "service heart, location south, hours 480-600",
    "service skin",
    "south 480-600",
    "service heart",
    "south 480-600",
  ],
  [
    "activity",
    "service heart, location north, doctor vera",
    "service skin",
    "(location unavailable) (doctor unavailable)",
    "service heart",
    "north vera",
  ],
  [
    "activity",
    "service heart, location north, doctor zoe",
    "insurance fund, service heart",
    "north zoe",
    "insurance cash, service heart",
    "north zoe",
  ],
  [
    "activity",
    "service heart, location south, doctor zoe",
    "insurance fund, service heart",
    "south ugo (doctor unavailable)",
    "insurance cash, service heart",
    "south zoe",
  ],
  [
    "activity",
    "service heart, doctor vera, hours 480-600",
    "doctor ugo",
    "south ugo (hours unavailable)",
    "doctor vera",
    "north vera 480-600",
  ],
  // Searches that start with the location.
  [
    "area",
    "location north, service heart, doctor zoe",
    "location south, service heart",
    "south zoe",
    "insurance fund, service heart",
    "south ugo (doctor unavailable)",
  ],
  [
    "area",
    "location north, service heart, doctor vera, hours 480-600",
    "location south, service heart",
    "south 480-600 (doctor unavailable)",
    "location north, service heart",
    "north vera 480-600",
  ],
  // Searches that start with the doctor.
  [
    "resource",
    "doctor zoe, service heart, location south",
    "doctor ugo, service heart",
    "south ugo",
    "doctor vera, service heart",
    "north vera (location unavailable)",
  ],
  [
    "resource",
    "doctor zoe, service heart, location north",
    "doctor ugo, service skin",
    "ugo (location unavailable)",
    "doctor zoe, service heart",
    "north zoe",
  ],
])(
  'keeps the available selections in a search by %s: "%s", then "%s" shows "%s", then "%s" shows "%s"',
  async (entity, firstSteps, changingSteps, expectedSearch, restoringSteps, expectedSearchAfterwards) => {
    for (const isReloaded of [false, true]) {
      const page = await openSearch(entity);
      // A time without a zone is read as local time, whereas a bare date would be read as UTC and
      // could land on the day before.
      await page.runSteps(`${firstSteps}, day 2099-12-31T12:00`);
      // Only the first comma is replaced, so "insurance fund, service heart" reloads between its
      // two steps. A single step has no comma and stays as it is.
      await page.runSteps(isReloaded ? changingSteps.replace(",", ", reload,") : changingSteps);
      expect(page.formatSearch()).toBe(`${LATER_DAY} ${expectedSearch}`);
      await page.runSteps(isReloaded ? `reload, ${restoringSteps}` : restoringSteps);
      expect(page.formatSearch()).toBe(`${LATER_DAY} ${expectedSearchAfterwards}`);
    }
  },
);
