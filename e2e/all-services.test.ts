/*
 * Walks through the services of the demo catalogue that are not hidden, in both search pages, and
 * fails when one of them offers no way to go on. The list of search pages supplies an address and
 * two button locators, and checkServices takes one browser page through one group of services. A
 * service by request is done once its request button appears, while the others must also show a
 * time after a click.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { catalogue } from "../platform/demo/catalogue.ts";
import { encodeQuery } from "../src/utilities/query.ts";
import { getByTestId, setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

const searchPages = [
  {
    url: "#search",
    getSearchButton: (page: Page) => page.getByRole("button", { name: "See available times" }),
    getRequestButton: (page: Page) => page.getByRole("button", { name: "Sign in to request an appointment" }),
  },
  {
    url: "?enableNewSearch=1#search",
    getSearchButton: (page: Page) => getByTestId(page, "search-confirm-btn"),
    getRequestButton: (page: Page) => getByTestId(page, "search-deferred-btn"),
  },
];

test("every service leads to free slots or to a request, in both search pages", async () => {
  const services = catalogue(app.platform.clinic).activities.filter(({ hidden }) => !hidden);

  const checkServices = async (
    { url, getSearchButton, getRequestButton }: (typeof searchPages)[number],
    serviceGroup: typeof services,
  ) => {
    const page = await app.open(url);
    for (const { activityid, activityTitle, byRequest, isOverloaded } of serviceGroup) {
      // Only the part after # changes, so the page stays loaded and one page serves the whole
      // group.
      await page.evaluate(
        (route) => location.assign(route),
        `#search/query/${encodeQuery(`activityid=${activityid}`)}`,
      );
      const nextButton = (byRequest ? getRequestButton : getSearchButton)(page);
      // Replaces the plain timeout error, which would not tell which service failed in which
      // search page.
      await nextButton.waitFor().catch(() => expect.fail(`${url}: ${activityTitle} leads nowhere`));
      if (byRequest) continue;
      await nextButton.click();
      // Matches an element only if its whole text is a time such as 14:00.
      const slots = page.getByRole("main").getByText(/^\d\d:\d\d$/);
      // The first search for an overloaded service asks the patient to try again.
      const expectedResult = isOverloaded ? slots.or(page.getByRole("button", { name: "Try again" })) : slots;
      await expectedResult.first().waitFor();
    }
  };
  // Five services would give groups of three and two. With two search pages, four browser pages
  // then work at the same time.
  const half = Math.ceil(services.length / 2);
  const serviceGroups = [services.slice(0, half), services.slice(half)];
  await Promise.all(
    searchPages.flatMap((searchPage) => serviceGroups.map((serviceGroup) => checkServices(searchPage, serviceGroup))),
  );
});
