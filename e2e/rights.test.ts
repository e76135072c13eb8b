/*
 * Types each route into the address as each role and checks that the page appears for those it
 * belongs to and that others are led elsewhere. The table of routes and the table of roles drive
 * one test per role, which signs in once and then walks through all routes in the same page. Each
 * step therefore starts from wherever the one before it ended.
 */
import { expect, test } from "vitest";
import { journeys } from "./journey.ts";

const app = journeys();

/** Where somebody may not go, they come to the first page that is theirs. */
const staffPage = /^#(patients|agenda)/;
const roles = {
  visitor: { who: undefined, home: /^#login/ },
  patient: { who: "patient", home: /^#search/ },
  trainee: { who: "trainee", home: staffPage },
  desk: { who: "operator", home: staffPage },
  doctor: { who: "doctor", home: staffPage },
};
type Role = keyof typeof roles;

/**
 * The order matters, because the two lists below are cut from it: without the first it is
 * everybody signed in, and without the first two it is staff.
 */
const everybody: Role[] = ["visitor", "patient", "trainee", "desk", "doctor"];
const signedIn = everybody.slice(1);
const staff = everybody.slice(2);

/** Each route with what it shows, to whom. Somebody signed in has no use for a registration and stands in the profile. */
const routes: [route: string, shows: string, to: Role[], instead?: [RegExp, Role[]]][] = [
  ["profile/register", "Create an account", ["visitor"], [/^#profile\/edit/, signedIn]],
  ["profile/ot_registration", "Your details", ["visitor"], [/^#profile\/edit/, signedIn]],
  ["profile/edit", "My profile", signedIn],
  ["profile/family/list", "My family", ["patient"]],
  ["profile/family/new", "Add a family member", ["patient"]],
  ["profile/family/1002", "Leo Rinaldi", ["patient"]],
  // Not hers, and herself.
  ["profile/family/1017", "Petra Lenz", [], [/^#profile\/family\/list/, ["patient"]]],
  ["profile/family/1001", "Anna Rinaldi", [], [/^#profile\/family\/list/, ["patient"]]],
  ["profile/complete/1017", "A few details are missing", []],
  ["profile/advanced_options", "Privacy", ["patient"]],
  ["profile/admin/profile/new", "New patient", ["desk"]],
  ["profile/admin/profile/1017", "Petra Lenz", ["desk"]],
  ["profile/admin/phone", "Your mobile number", staff],
];

test.each(everybody)("a typed address shows a %s only what is theirs", async (role) => {
  const { who, home } = roles[role];
  const page = await app.open("#login");
  if (who) await app.signIn(page, who);
  const place = () => page.evaluate(() => location.hash);
  // A route without its own detour gets an empty list of others, so whoever is not allowed there
  // is expected at home.
  for (const [route, shows, to, [elsewhere, others] = [home, []]] of routes) {
    await page.evaluate((typed) => {
      location.hash = typed;
    }, `#${route}`);
    const heading = page.locator("#main-region").getByRole("heading", { name: shows, exact: true });
    if (to.includes(role)) {
      await heading.first().waitFor();
      // The address must stay as typed, so that a page reached by a detour does not pass.
      expect(await place(), route).toBe(`#${route}`);
    } else {
      // At profile/register a patient is expected at profile/edit, being among the others. At
      // profile/edit a visitor is expected at the sign-in, which is a visitor's home.
      await expect.poll(place, { message: `${role} at ${route}` }).toMatch(others.includes(role) ? elsewhere : home);
      // Being led away is not enough: the heading of the forbidden page must be gone too.
      expect(await heading.count(), `${role} at ${route}`).toBe(0);
    }
  }
});
