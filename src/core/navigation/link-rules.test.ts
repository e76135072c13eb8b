/*
 * Checks which routes a session opened by a link may visit, and where it returns after a payment.
 * Each check builds new rules on a fake KIV whose permanent storage already holds the link, so the
 * rules use that saved link and never read one from the query.
 */
import { expect, test } from "vitest";
import { createTestWindowStore, fakeKiv } from "../testing.ts";
import { createLinkSessionRules, type SignInLink } from "./link-rules.ts";

const createRules = (link: SignInLink, anchorPage = "") =>
  createLinkSessionRules(
    fakeKiv({
      querystring: {},
      permanentLocalStorage: { get: () => link },
      localStorage: createTestWindowStore({ anchorPage }),
    }),
  );

const bookingLink: SignInLink = { kind: "from_kez111", route: "reservations" };
/**
 * Routes are compared after decoding and cut to three segments, so this one and
 * reservations/userid/7/print/12@verona both become payment/pay/12@verona.
 */
const appointmentLink: SignInLink = { kind: "from_payment", route: "payment/pay/12%40verona/userid/7" };
/** A link whose route somebody has changed in the URL. */
const forgedLink: SignInLink = { kind: "from_payment", route: "reservations" };
const documentLink: SignInLink = { kind: "from_payment", route: "payment/document/12/userid/7" };

test.each<[string, SignInLink, allowedRoutes: string[], forbiddenRoutes: string[]]>([
  [
    "a booking",
    bookingLink,
    ["search/query/a", "availabilities/query/a", "reservations", "reservations/print/5", "payment/pay/5", "contactus"],
    ["dossier", "downloads", "notifications", "home", "profile/password", "profile/family/new", "payment/document/5"],
  ],
  [
    "the payment of an appointment",
    appointmentLink,
    ["payment/pay/12@verona", "reservations/userid/7/print/12@verona/force/true", "contactus/support"],
    ["reservations", "reservations/print/123", "payment/pay/1", "payment/document/12@verona", "search", "dossier"],
  ],
  [
    "the payment of a document",
    documentLink,
    ["payment/document/12/userid/7", "dossier/sharedDocuments/1"],
    ["payment/document/13/userid/7", "dossier/user/7/documents/12", "reservations/print/12", "payment/pay/12"],
  ],
  ["a payment without an id", forgedLink, ["contactus"], ["reservations", "reservations/print/12", "payment/pay/12"]],
])("a link for %s opens only its own pages", (_, link, allowedRoutes, forbiddenRoutes) => {
  const isAllowed = (route: string) => createRules(link).isRouteAllowed(route.split("/")[0] ?? "", route);
  // Filtering keeps the order, so a failure shows exactly which allowed route is blocked or which
  // forbidden route opens.
  expect([allowedRoutes.filter(isAllowed), forbiddenRoutes.filter(isAllowed)]).toEqual([allowedRoutes, []]);
});

test.each(["family/new", "payment_method"])("a link opens profile/%s only during a booking", (profileRoute) => {
  const isAllowed = (returnPage: string) =>
    createRules(bookingLink, returnPage).isRouteAllowed("profile", `profile/${profileRoute}`);
  // The return page decides: availabilities is a booking page, while dossier or no return page
  // means that no booking is under way.
  expect(["availabilities", "dossier", ""].map(isAllowed)).toEqual([true, false, false]);
  // A payment link stays limited to its own payment, even if the user would return to a booking
  // page.
  expect(createRules(appointmentLink, "availabilities").isRouteAllowed("profile", `profile/${profileRoute}`)).toBe(
    false,
  );
});

test("the home route of a payment link is its appointment or payment, and a booking link has none", () => {
  // The home route is built from the undecoded link, so %40 stays. A document route has no
  // appointment to convert to and is returned unchanged.
  expect(
    [appointmentLink, documentLink, bookingLink, forgedLink].map((link) => createRules(link).getHomeRoute()?.route),
  ).toEqual(["reservations/userid/7/print/12%40verona", "payment/document/12/userid/7", undefined, undefined]);
});
