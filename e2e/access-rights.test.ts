import { expect, test } from "vitest";
import { setUpBrowserTests } from "./setup.ts";

const app = setUpBrowserTests();

const staffHomePattern = /^#(patients|agenda)/;
/** The user and the first page of each role. A route that the role may not open redirects to this page. */
const roles = {
  visitor: { userName: undefined, homePattern: /^#login/ },
  patient: { userName: "patient", homePattern: /^#search/ },
  trainee: { userName: "trainee", homePattern: staffHomePattern },
  operator: { userName: "operator", homePattern: staffHomePattern },
  doctor: { userName: "doctor", homePattern: staffHomePattern },
};
type Role = keyof typeof roles;

const allRoles: Role[] = ["visitor", "patient", "trainee", "operator", "doctor"];
const signedInRoles = allRoles.slice(1);
const staffRoles = allRoles.slice(2);

/**
 * Routes with their heading, the roles that may open them, and the roles that are redirected to another page than their
 * first one.
 */
const routes: [route: string, headingText: string, allowedRoles: Role[], redirect?: [RegExp, Role[]]][] = [
  ["profile/register", "Create an account", ["visitor"], [/^#profile\/edit/, signedInRoles]],
  ["profile/ot_registration", "Your details", ["visitor"], [/^#profile\/edit/, signedInRoles]],
  ["profile/edit", "My profile", signedInRoles],
  ["profile/family/list", "My family", ["patient"]],
  ["profile/family/new", "Add a family member", ["patient"]],
  ["profile/family/1002", "Leo Rinaldi", ["patient"]],
  // The id of a patient who is no relative, and the user's own id.
  ["profile/family/1017", "Petra Lenz", [], [/^#profile\/family\/list/, ["patient"]]],
  ["profile/family/1001", "Anna Rinaldi", [], [/^#profile\/family\/list/, ["patient"]]],
  ["profile/complete/1017", "A few details are missing", []],
  ["profile/advanced_options", "Privacy", ["patient"]],
  ["profile/admin/profile/new", "New patient", ["operator"]],
  ["profile/admin/profile/1017", "Petra Lenz", ["operator"]],
  ["profile/admin/phone", "Your mobile number", staffRoles],
];

test.each(allRoles)("the role %s can open only the allowed pages by their URL", async (role) => {
  const { userName, homePattern } = roles[role];
  const page = await app.open("#login");
  if (userName) await app.signIn(page, userName);
  const getHash = () => page.evaluate(() => location.hash);
  for (const [route, headingText, allowedRoles, [redirectPattern, redirectedRoles] = [homePattern, []]] of routes) {
    await page.evaluate((route) => {
      location.hash = route;
    }, `#${route}`);
    const heading = page.locator("#main-region").getByRole("heading", { name: headingText, exact: true });
    if (allowedRoles.includes(role)) {
      await heading.first().waitFor();
      expect(await getHash(), route).toBe(`#${route}`);
    } else {
      await expect
        .poll(getHash, { message: `${role} at ${route}` })
        .toMatch(redirectedRoles.includes(role) ? redirectPattern : homePattern);
      expect(await heading.count(), `${role} at ${route}`).toBe(0);
    }
  }
});
