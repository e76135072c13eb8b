/*
 * Renders the desktop and the mobile template of the request form with the same data and checks
 * that both offer the same content and controls. The renderer sets up a fake KIV first, because
 * the templates depend on the kind of user, and then puts the markup into the body, where the
 * tests query it.
 */
import { beforeEach, expect, test } from "vitest";
import { constants } from "../../../core/constants.ts";
import { loadRightTemplate } from "../../../framework/index.ts";
import { fakeKivWithPageHelpers } from "../../../shell/testing.ts";
import "./summary-templates.ts";

/**
 * The patients are keyed by id. JavaScript visits such keys in ascending order, so Anna with 3
 * precedes Leo with 20, although Leo is written first.
 */
const request = {
  typologyTitle: "Dermatology",
  activityTitle: "Laser <b>treatment</b>",
  parents: { 20: { id: 20, name: "Leo" }, 3: { id: 3, name: "Anna", selected: true } },
};

const createRenderer = (
  data: object,
  members: { isOneTimeUser?: () => boolean; isAdminLoggedIn?: () => boolean } = {},
) => {
  const config = { getCurrencySymbol: () => "€" };
  // Has to run before a template is rendered. Members given by a test come last and override the
  // defaults.
  fakeKivWithPageHelpers({
    config,
    members: { constants, isOneTimeUser: () => false, isAdminLoggedIn: () => false, ...members },
  });
  return (name: "summary_deferred" | "summary_deferred-mobile") => {
    document.body.innerHTML = loadRightTemplate(name)?.({ ...request, ...data }) ?? "";
    return document.body;
  };
};
const templateNames = ["summary_deferred", "summary_deferred-mobile"] as const;

beforeEach(() => {
  document.body.innerHTML = "";
});

test.each(templateNames)("%s shows the requested service and the patients", (name) => {
  const page = createRenderer({ allowFamilies: true, showPrice: true, price: 40 })(name);
  // Finding the tags in the text shows that the title was escaped. If it were inserted as HTML,
  // the tags would be missing from textContent.
  expect(page.textContent).toContain("Laser <b>treatment</b>");
  // The pattern accepts a non-breaking space between symbol and amount, too.
  expect(page.textContent).toMatch(/€\s40/);
  const patientRows = [...page.querySelectorAll("label[data-trigger-param]")];
  expect(patientRows.map((row) => [row.textContent?.trim(), row.classList.contains("active")])).toEqual([
    ["Anna", true],
    ["Leo", false],
  ]);
  expect(page.querySelectorAll("[data-trigger='addParent:click']")).toHaveLength(1);
  // The container for custom fields exists from the start but is hidden.
  expect(page.querySelector("#custom_fields_container.qv-hide #custom_fields")).not.toBeNull();
  expect(page.querySelector<HTMLInputElement>("[name=prescription_code]")?.maxLength).toBe(16);
});

test.each(templateNames)("%s asks patients for the contacts that the clinic requires, but not staff", (name) => {
  const contactFields = {
    showContactFieldForm: true,
    communicationPhone: 2,
    communicationEmail: 0,
    phone: "+39 045 1",
  };
  // A one-time user gets no button for adding a relative, although the clinic allows families, but
  // can still choose between the listed patients.
  const page = createRenderer({ ...contactFields, allowFamilies: true }, { isOneTimeUser: () => true })(name);
  const phone = page.querySelector<HTMLInputElement>("[name=communication_phone]");
  expect(phone?.value).toBe("+39 045 1");
  expect(phone?.closest(".qv-input-container--required")).not.toBeNull();
  expect(page.querySelector("[name=communication_email]")).toBeNull();
  expect(page.querySelector("[data-trigger='addParent:click']")).toBeNull();
  expect(page.querySelectorAll("label[data-trigger-param]")).toHaveLength(2);

  // Replaces the body's content, so the next check sees only the page for staff.
  createRenderer(contactFields, { isAdminLoggedIn: () => true })(name);
  expect(document.querySelector("[name=communication_phone]")).toBeNull();
});
