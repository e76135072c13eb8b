/*
 * Walks through the demo clinic's visible services in two versions of the search and checks that
 * each one offers the expected way on. The catalogue decides what to expect: a service with
 * byRequest must show the request button, and another must show the button for free times, which
 * is then clicked. The buttons are found differently in the two searches, so each search entry
 * brings its own locators.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { encodeQuery } from "../src/utilities/query.ts";
import { hook, journeys } from "./journey.ts";

const run = journeys();

const searches = [
  {
    address: "#search",
    freeTimes: (page: Page) => page.getByRole("button", { name: "See available times" }),
    request: (page: Page) => page.getByRole("button", { name: "Sign in to request an appointment" }),
  },
  {
    address: "?enableNewSearch=1#search",
    freeTimes: (page: Page) => hook(page, "search-confirm-btn"),
    request: (page: Page) => hook(page, "search-deferred-btn"),
  },
];

test("every service leads to free times or to a request, in both searches", async () => {
  const services = catalogue(run.platform.clinic).activities.filter(({ hidden }) => !hidden);

  const walk = async ({ address, freeTimes, request }: (typeof searches)[number], part: typeof services) => {
    const page = await run.open(address);
    for (const { activityid, activityTitle, byRequest, crowded } of part) {
      // The route starts with "#", so only the fragment changes and the query string that selects
      // the new search stays.
      await page.evaluate(
        (route) => location.assign(route),
        `#search/query/${encodeQuery(`activityid=${activityid}`)}`,
      );
      const wayOn = (byRequest ? request : freeTimes)(page);
      await wayOn.waitFor().catch(() => expect.fail(`${address}: ${activityTitle} leads nowhere`));
      if (byRequest) continue;
      await wayOn.click();
      const times = page.getByRole("main").getByText(/^\d\d:\d\d$/);
      // Whoever comes first for a crowded service is asked to try again.
      const answer = crowded ? times.or(page.getByRole("button", { name: "Try again" })) : times;
      await answer.first().waitFor();
    }
  };
  // Rounding up gives the first part the extra service: 5 services become 3 and 2. Two searches
  // with two parts each make four walks at the same time.
  const half = Math.ceil(services.length / 2);
  const parts = [services.slice(0, half), services.slice(half)];
  await Promise.all(searches.flatMap((search) => parts.map((part) => walk(search, part))));
});
