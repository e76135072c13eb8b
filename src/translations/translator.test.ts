/*
 * Checks how `t` chooses a text among the app's and the clinic's versions, the singular and the
 * staff version, and how the language, phone number and customer wording change it. Phrases,
 * clinic texts, the phone number and the staff check are kept in module state, so what one test
 * registers is still there for the next. `fetch` is stubbed wherever translation files are loaded.
 */
import { expect, test, vi } from "vitest";
import { linkClinicPhone, setClinicPhone } from "./clinic-phone.ts";
import {
  addClinicTranslations,
  extendPhrases,
  loadPageTranslations,
  loadPhrases,
  setStaffCheck,
  t,
} from "./translator.ts";

test('a text of the clinic also replaces more specific texts of the app ("Send: code"), but no sentences that contain a colon', async () => {
  vi.stubGlobal("fetch", async () =>
    Response.json({
      Send: "Send",
      "Send: code": "Send me a code",
      "Send: code One": "Send %{0} code",
      "Delay: today": "-",
    }),
  );
  // Added before the page's texts are loaded, so the clinic's text must also win over texts that
  // arrive later.
  addClinicTranslations({ Send: "Go", Delay: "Late at %{0}" });
  await loadPageTranslations("login");
  expect([t("Send"), t("Send: code"), t("Send: code", [1])]).toEqual(["Go", "Go", "Go"]);
  // "Delay: today" is a key of the app and takes the clinic's "Delay" text, which uses only the
  // first value. "Delay: the bus" is no key, so it counts as a sentence and stays whole.
  expect([t("Delay: today", ["9", "Rossi"]), t("Delay: the bus")]).toEqual(["Late at 9", "Delay: the bus"]);
  addClinicTranslations({ "Send: code": "Code, please" });
  expect(t("Send: code")).toBe("Code, please");
});

test.each([
  ["en", "it", "en"],
  ["it", "en", "it"],
  ["fr", "it", "it"],
])(
  'with the language "%s" at a clinic with the default language "%s", the texts have the language "%s"',
  async (lang, defaultLang, expectedLanguage) => {
    // Each file answers with its own name as the text, so the result shows which language was
    // loaded.
    vi.stubGlobal("fetch", async (url: string) => Response.json({ Price: /(\w+)\.json/.exec(url)?.[1] }));
    expect(await loadPhrases({ lang, defaultLang })).toEqual({ Price: expectedLanguage });
  },
);

test("texts contain the clinic's phone number if it is set", () => {
  extendPhrases({ Late: "%{0}: call the clinic%{phone}." });
  expect(t("Late", ["Today"])).toBe("Today: call the clinic.");
  setClinicPhone("045 1");
  // The phrase is not registered again: the number is filled in when `t` runs, together with its
  // leading space and brackets.
  expect(t("Late", ["Today"])).toBe("Today: call the clinic (045 1).");
  expect(linkClinicPhone(t("Late", ["<b>Today</b>"]))).toBe(
    '<b>Today</b>: call the clinic (<a href="tel:045 1">045 1</a>).',
  );
  // The existing link has a different `href`, so a second replacement would show.
  const linkedPhone = '<a href="tel:0451">045 1</a>';
  expect([linkClinicPhone(linkedPhone), linkClinicPhone("Call us.")]).toEqual([linkedPhone, "Call us."]);
});

test("the number 1 uses the singular text", () => {
  extendPhrases({ Days: "%{0} days", "Days One": "one day", Hours: "%{0} h" });
  expect([0, 1, "1", 2].map((count) => t("Days", [count]))).toEqual(["0 days", "one day", "one day", "2 days"]);
  // "Hours" has no singular text and keeps the normal one. Without a value, the placeholder
  // becomes empty.
  expect([t("Hours", [1]), t("Days")]).toEqual(["1 h", " days"]);
});

test("staff get the staff version of a text if there is one", () => {
  let isStaff = true;
  // The check runs at each lookup, so changing `isStaff` later switches the texts without loading
  // them again.
  setStaffCheck(() => isStaff);
  extendPhrases({
    Late: "Call us.",
    "Late Staff": "Too late.",
    "Hours One": "1 h",
    "Hours One Staff": "One hour",
    Ok: "Ok",
  });
  const getTexts = () => [t("Late"), t("Hours", [1]), t("Ok")];
  expect(getTexts()).toEqual(["Too late.", "One hour", "Ok"]);
  isStaff = false;
  expect(getTexts()).toEqual(["Call us.", "1 h", "Ok"]);
});

test("the clinic's texts replace the app's texts for staff and the singular, even those that are loaded later with a page", async () => {
  setStaffCheck(() => true);
  extendPhrases({
    Visits: "%{0} visits",
    "Visits One": "one visit",
    "Visits One Staff": "one patient",
    Closed: "Closed",
  });
  addClinicTranslations({ Visits: "Visits: %{0}", Closed: "Away" });
  vi.stubGlobal("fetch", async () => Response.json({ "Closed Staff": "Closed for patients" }));
  await loadPageTranslations("staff");
  // The clinic's "Visits" beats even "Visits One Staff", and "Away" beats the staff text that was
  // loaded after it.
  expect([t("Visits", [1]), t("Closed")]).toEqual(["Visits: 1", "Away"]);
  addClinicTranslations({ "Visits One": "A single visit" });
  expect(t("Visits", [1])).toBe("A single visit");
  // Resets the shared check, so that later tests do not get staff texts.
  setStaffCheck(() => false);
});

test("in a clinic with customers, no text mentions patients", async () => {
  const standardTexts = { "Register User": "Nuovo paziente", Results: "I referti dei pazienti", Patient: "Patients" };
  const customerTexts = { "Which Person": "Quale specialista?" };
  vi.stubGlobal("fetch", async (url: string) =>
    Response.json(url.includes("_customers") ? customerTexts : standardTexts),
  );
  // Only texts change, not keys: "Patient" stays a key while "Patients" becomes "Customers". Word
  // stems are replaced and endings stay, so "pazienti" becomes "clienti".
  expect(await loadPhrases({ lang: "it", instanceType: "beauty" })).toEqual({
    ...customerTexts,
    "Register User": "Nuovo cliente",
    Results: "I risultati dei clienti",
    Patient: "Customers",
  });
});
