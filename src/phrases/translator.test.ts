/*
 * Checks which text `t` picks when several fit: the clinic's wording, the form for one, the form
 * for staff or the plain text. It also covers the choice of language, the clinic's phone number
 * and clinics that speak of customers. The tests share the translator's module state and nothing
 * here resets it as a whole, so phrases, wording and phone number can carry over into later tests.
 */
import { expect, test, vi } from "vitest";
import { nameClinicPhone, tapPhone } from "./clinic-phone.ts";
import { extendPhrases, loadPagePhrases, loadPhrases, t, tellApartStaff, wordAsClinic } from "./translator.ts";

test("the clinic's own wording wins over a more exact text of ours, and leaves sentences with a colon alone", async () => {
  vi.stubGlobal("fetch", async () =>
    Response.json({
      Send: "Send",
      "Send: code": "Send me a code",
      "Send: code One": "Send %{0} code",
      "Delay: today": "-",
    }),
  );
  // Set before the page's texts arrive, to show that loading them does not displace the clinic's
  // wording.
  wordAsClinic({ Send: "Go", Delay: "Late at %{0}" });
  await loadPagePhrases("login");
  expect([t("Send"), t("Send: code"), t("Send: code", [1])]).toEqual(["Go", "Go", "Go"]);
  // "Delay: today" is a key of ours, so the clinic's "Delay" applies and %{0} becomes "9". "Delay:
  // the bus" is no key and comes back unchanged.
  expect([t("Delay: today", ["9", "Rossi"]), t("Delay: the bus")]).toEqual(["Late at 9", "Delay: the bus"]);
  wordAsClinic({ "Send: code": "Code, please" });
  expect(t("Send: code")).toBe("Code, please");
});

test.each([
  ["en", "it", "en"],
  ["it", "en", "it"],
  ["fr", "it", "it"],
])("with %s chosen at a clinic whose own language is %s, texts are in %s", async (lang, defaultLang, said) => {
  // Answers with the name of the requested file, so an address with "it.json" gives the text "it"
  // and shows which language was loaded.
  vi.stubGlobal("fetch", async (address: string) => Response.json({ Price: /(\w+)\.json/.exec(address)?.[1] }));
  expect(await loadPhrases({ lang, defaultLang })).toEqual({ Price: said });
});

test("texts name the clinic's number where it is known", () => {
  // The placeholder stands directly after the word, because its replacement brings its own space
  // and brackets, or is empty without a number.
  extendPhrases({ Late: "%{0}: call the clinic%{phone}." });
  expect(t("Late", ["Today"])).toBe("Today: call the clinic.");
  nameClinicPhone("045 1");
  expect(t("Late", ["Today"])).toBe("Today: call the clinic (045 1).");
  expect(tapPhone(t("Late", ["<b>Today</b>"]))).toBe('<b>Today</b>: call the clinic (<a href="tel:045 1">045 1</a>).');
  // Markup that already holds a link stays as it is, otherwise one link would end up inside
  // another.
  const own = '<a href="tel:0451">045 1</a>';
  expect([tapPhone(own), tapPhone("Call us.")]).toEqual([own, "Call us."]);
});

test("one of something has a text of its own", () => {
  extendPhrases({ Days: "%{0} days", "Days One": "one day", Hours: "%{0} h" });
  // The number 1 and the string "1" both select the "One" text, while 0 takes the general one.
  expect([0, 1, "1", 2].map((count) => t("Days", [count]))).toEqual(["0 days", "one day", "one day", "2 days"]);
  // Without a "One" text the general one serves for 1 too, and a missing argument becomes empty.
  expect([t("Hours", [1]), t("Days")]).toEqual(["1 h", " days"]);
});

test("staff read what is meant for them, where a text says something else to patients", () => {
  let isStaff = true;
  // The function is asked again for each text, so changing `isStaff` below takes effect without
  // loading anything.
  tellApartStaff(() => isStaff);
  extendPhrases({
    Late: "Call us.",
    "Late Staff": "Too late.",
    "Hours One": "1 h",
    "Hours One Staff": "One hour",
    Ok: "Ok",
  });
  const said = () => [t("Late"), t("Hours", [1]), t("Ok")];
  expect(said()).toEqual(["Too late.", "One hour", "Ok"]);
  isStaff = false;
  expect(said()).toEqual(["Call us.", "1 h", "Ok"]);
});

test("the clinic's own wording wins over ours for staff and for one of something, also when that comes with a page", async () => {
  tellApartStaff(() => true);
  extendPhrases({
    Visits: "%{0} visits",
    "Visits One": "one visit",
    "Visits One Staff": "one patient",
    Closed: "Closed",
  });
  // The clinic's plain "Visits" has to beat even "Visits One Staff", our most exact text for this
  // case.
  wordAsClinic({ Visits: "Visits: %{0}", Closed: "Away" });
  vi.stubGlobal("fetch", async () => Response.json({ "Closed Staff": "Closed for patients" }));
  await loadPagePhrases("staff");
  expect([t("Visits", [1]), t("Closed")]).toEqual(["Visits: 1", "Away"]);
  wordAsClinic({ "Visits One": "A single visit" });
  expect(t("Visits", [1])).toBe("A single visit");
  // Later tests would otherwise still read texts as staff.
  tellApartStaff(() => false);
});

test("a clinic of customers speaks of no patients, on any page", async () => {
  // Only the stem is replaced, so endings survive: "pazienti" becomes "clienti" and "referti"
  // becomes "risultati". The key "Patient" stays, as only texts are reworded.
  const usual = { "Register User": "Nuovo paziente", Results: "I referti dei pazienti", Patient: "Patients" };
  const own = { "Which Person": "Quale specialista?" };
  vi.stubGlobal("fetch", async (address: string) => Response.json(address.includes("_customers") ? own : usual));
  expect(await loadPhrases({ lang: "it", instanceType: "beauty" })).toEqual({
    ...own,
    "Register User": "Nuovo cliente",
    Results: "I risultati dei clienti",
    Patient: "Customers",
  });
});
