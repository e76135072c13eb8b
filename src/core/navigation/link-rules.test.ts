import { expect, test } from "vitest";
import { fakeKiv, windowStore } from "../testing.ts";
import { type ClinicsLink, linkRules } from "./link-rules.ts";

const rules = (link: ClinicsLink, anchorPage = "") =>
  linkRules(
    fakeKiv({
      querystring: {},
      permanentLocalStorage: { get: () => link },
      localStorage: windowStore({ anchorPage }),
    }),
  );

const booking: ClinicsLink = { kind: "from_kez111", route: "reservations" };
const visit: ClinicsLink = { kind: "from_payment", route: "payment/pay/12%40verona/userid/7" };
/** Somebody has written another page into the address before opening it. */
const forged: ClinicsLink = { kind: "from_payment", route: "reservations" };
const report: ClinicsLink = { kind: "from_payment", route: "payment/document/12/userid/7" };

test.each<[string, ClinicsLink, open: string[], closed: string[]]>([
  [
    "a booking",
    booking,
    ["search/query/a", "availabilities/query/a", "reservations", "reservations/print/5", "payment/pay/5", "contactus"],
    ["dossier", "downloads", "notifications", "home", "profile/password", "profile/family/new", "payment/document/5"],
  ],
  [
    "the payment of a visit",
    visit,
    ["payment/pay/12@verona", "reservations/userid/7/print/12@verona/force/true", "contactus/support"],
    ["reservations", "reservations/print/123", "payment/pay/1", "payment/document/12@verona", "search", "dossier"],
  ],
  [
    "the payment of a document",
    report,
    ["payment/document/12/userid/7", "dossier/sharedDocuments/1"],
    ["payment/document/13/userid/7", "dossier/user/7/documents/12", "reservations/print/12", "payment/pay/12"],
  ],
  ["a payment, but names none,", forged, ["contactus"], ["reservations", "reservations/print/12", "payment/pay/12"]],
])("a link for %s opens what it is for", (_, link, open, closed) => {
  const isOpen = (route: string) => rules(link).isOpen(route.split("/")[0] ?? "", route);
  expect([open.filter(isOpen), closed.filter(isOpen)]).toEqual([open, []]);
});

test.each(["family/new", "payment_method"])("a link opens profile/%s only where a booking waits", (part) => {
  const isOpen = (waiting: string) => rules(booking, waiting).isOpen("profile", `profile/${part}`);
  expect(["availabilities", "dossier", ""].map(isOpen)).toEqual([true, false, false]);
  expect(rules(visit, "availabilities").isOpen("profile", `profile/${part}`)).toBe(false);
});

test("whoever pays by a link comes back to what they pay for", () => {
  expect([visit, report, booking, forged].map((link) => rules(link).home()?.route)).toEqual([
    "reservations/userid/7/print/12%40verona",
    "payment/document/12/userid/7",
    undefined,
    undefined,
  ]);
});
