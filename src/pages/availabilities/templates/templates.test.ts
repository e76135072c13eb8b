import { beforeAll, beforeEach, expect, test } from "vitest";
import { registerTemplateHelpers } from "../../../core/templates/template-helpers.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { loadRightTemplate } from "../../../screen/templates.ts";
import { createExampleSlots, createTemplateExamples } from "./examples.ts";
import "./index.ts";

let settings: Record<string, unknown>;
let isMobile: boolean;
let isOperator: boolean;

beforeAll(() =>
  registerTemplateHelpers(
    fakeKiv({
      config: {
        get: () => "clinic.example",
        getCurrencySymbol: () => "€",
        getInstanceConfig: (name: string) => settings[name],
        getKivImageBaseUrl: () => "",
        isDesktop: () => !isMobile,
        isMobile: () => isMobile,
      },
      TM: { isMenuPageVisibileForUserRole: () => settings.hidesSearch !== 1 },
      isAdminLoggedIn: () => isOperator,
      isFromKEZ111: () => settings.isFromKEZ111 === 1,
      isOneTimeUser: () => settings.isOneTimeUser === 1,
    }),
  ),
);

beforeEach(() => {
  [settings, isMobile, isOperator] = [{ disableReservationsNotes: 0, title: "Tre Tigli" }, false, false];
});

/** Renders a template with its example data and the given fields. */
function renderExample(name: string, fields: object = {}): HTMLElement {
  const container = document.createElement("div");
  const markup = loadRightTemplate(name)?.({ ...createTemplateExamples(isMobile)[name], ...fields }) ?? "";
  container.innerHTML = markup.trim().startsWith("<tr>") ? `<table>${markup}</table>` : markup;
  return container;
}

interface Case {
  phone?: boolean;
  operator?: boolean;
  settings?: Record<string, unknown>;
  fields?: object;
  present?: string[];
  missing?: string[];
}

const comparisonInProgress = { showInsuranceComparison: true, firstAvailabilityComparisonInsurance: undefined };
const HIDDEN_COMPARISON_SELECTOR =
  '.js-comparison-insurance-result[style="display: none;"] .js-button-show-comparison-insurance';

test.each<[string, string, Case]>([
  // Parts of other pages
  ["login-forgot-form", "phone", { phone: true, present: ['.qv-container #username[value="patient@demo.example"]'] }],
  ["profile-expired-form", "with a code", { present: ["[name=forgot_vcode]", ".qv-hide.js-loader-admin-resend-otp"] }],
  [
    "profile-expired-form",
    "without a code",
    {
      fields: { enableOtpForExpiredPassword: false },
      present: ["#password_confirm_box", "#profile_submitButton"],
      missing: ["input", "a"],
    },
  ],
  ["pay_later_container", "a payment that can wait", { present: ["[kivselector=clearPayment]"] }],
  ["pay_later_container", "terms", { fields: { enablePaymentTerm: 1 }, missing: ["button"] }],
  ["pay_later_container", "a payment that is due", { fields: { payment_required: true }, missing: ["button"] }],
  ["reservations-header-client-table", "cancelled", { fields: { kind: "cancelled" }, present: [".cancelled > h2"] }],
  ["reservations-header-client-table", "can be cancelled", { fields: { kind: "cancellable" }, missing: ["h2"] }],
  ["reservations-my-no-future-reservations", "search", { present: [".pageLink[data-page-linked=search]"] }],
  ["reservations-my-no-future-reservations", "no search", { settings: { hidesSearch: 1 }, missing: ["a"] }],
  // The list for operators
  [
    "availabilities-admin-container",
    "key of the risky times",
    { present: [".qv-admin-availabilities-key-item--suggest"] },
  ],
  [
    "availabilities-admin-container",
    "no key at 100",
    { settings: { promoteSlotMinRiskPercent: "100" }, missing: [".qv-admin-availabilities-key"] },
  ],
  [
    "availabilities-admin-container",
    "moving an appointment",
    {
      fields: { showCalendarInSearchAvailabilities: true },
      present: [".js-cancelRescheduling"],
      missing: ["#changeSearch", "#copySearch"],
    },
  ],
  [
    "availabilities-admin-container",
    "moving on a phone",
    {
      phone: true,
      fields: { showCalendarInSearchAvailabilities: true },
      present: ["#copySearch"],
      missing: [".js-cancelRescheduling", "[data-qv-calendar]"],
    },
  ],
  [
    "availabilities-admin-container",
    "comparison on its way",
    { fields: comparisonInProgress, present: [HIDDEN_COMPARISON_SELECTOR] },
  ],
  [
    "availabilities-admin-container",
    "first week",
    { fields: { hasPrevResults: false }, present: [".js-next-results"], missing: [".js-prev-results"] },
  ],
  // No free slots
  [
    "availabilities-fallback",
    "a request instead",
    {
      fields: { showDeferredRequestBanner: true },
      present: ["#deferred_request_fallback", ".js-comparison-insurance-result"],
      missing: ["h2"],
    },
  ],
  ["availabilities-fallback", "comparison", { present: ['.comparison-subtitle[style="display: none;"]'] }],
  ["availabilities-fallback-deferred-banner", "phone", { phone: true, present: [".qv-container #send_request"] }],
  ["availabilities-fallback-deferred-banner", "desktop", { present: ["#send_request"], missing: [".qv-container"] }],
  // Dialogs, which need the role "dialog"
  [
    "availabilities-lock-dialog",
    "buttons",
    { present: ['[role="dialog"] #research-availabilities', '[data-dismiss="modal"]'] },
  ],
  ["availabilities-neighbour-dialog", "offer as markup", { present: ["#yes_click_modal", ".modal-body strong"] }],
  [
    "availabilities-summary-dialog",
    "empty banner",
    { fields: { kivSummaryAvailabilityBanner: "" }, present: ['[data-dismiss="modal"]'] },
  ],
  [
    "availabilities-patient-data-container",
    "phone",
    { phone: true, present: ['[data-trigger="changePatient:click"]', '[data-memberid="1001"]'] },
  ],
  ["availabilities-patient-data-container", "desktop", { missing: ['[data-trigger="changePatient:click"]'] }],
  // Several appointments
  [
    "availabilities-multiple-row",
    "hidden doctor",
    {
      fields: { availabilities: [{ start_date: "04/02/2026", resource_face_img_link: "/face.png" }] },
      present: [".qv-icon-hospital-alt", '[data-model-id="77"]'],
      missing: ["img"],
    },
  ],
  [
    "availabilities-multiple-summary",
    "patient",
    {
      present: [
        '[note-id="77200"]',
        '[container-note-id="77201"].qv-hide',
        "#visit1_custom_fields_container.qv-hide #visit1_custom_fields",
        ".js-book-btn:not(.qv-hide)",
        '[data-trigger-param="1001"].active input:checked',
      ],
      missing: ["#search_user_div"],
    },
  ],
  [
    "availabilities-multiple-summary",
    "announcement",
    {
      fields: { availabilities: [{ ...createExampleSlots(1, 1)[0], description: "Fast" }] },
      present: [".qv-bg-white"],
    },
  ],
  [
    "availabilities-multiple-summary",
    "operator",
    {
      operator: true,
      present: ["#search_user_div", "#recent-user-btn", ".js-book-btn.qv-hide", ".change-patient.qv-hide"],
      missing: ["[name=group]", "[name=communication_phone]"],
    },
  ],
  [
    "availabilities-multiple-summary",
    "operator's phone",
    {
      phone: true,
      operator: true,
      present: [".js-book-btn.hide", ".register_patient"],
      missing: [".change-patient", "[name=summary]", ".back_to_availabilities"],
    },
  ],
  [
    "availabilities-multiple-summary",
    "one-time user",
    { settings: { isOneTimeUser: 1 }, present: ["[name=group]"], missing: ['[data-trigger="addParent:click"]'] },
  ],
  // One appointment
  [
    "availabilities-summary",
    "contacts",
    { present: [".qv-input-container--required [name=communication_phone]", "[name=communication_email]"] },
  ],
  [
    "availabilities-summary",
    "no contact phone",
    { phone: true, fields: { communicationPhone: "0" }, missing: ["[name=communication_phone]"] },
  ],
  [
    "availabilities-summary",
    "coupon to redeem",
    {
      fields: { coupon: "1" },
      present: ["#coupon_number", "[name=coupon_number_alert]", "#verifyCoupon"],
      missing: ["#cancelCoupon"],
    },
  ],
  [
    "availabilities-summary",
    "coupon redeemed",
    { phone: true, fields: { couponid: "7" }, present: ["#cancelCoupon"], missing: ["#coupon_number"] },
  ],
  [
    "availabilities-summary",
    "operator",
    {
      operator: true,
      fields: { isAdminLoggedIn: true },
      present: ["#search_user_div", ".js-book-btn.qv-hide", '[data-submit-origin="1"]', ".change-patient"],
      missing: ["#coupon_number", "#prescriptionContainer", "[name=group]"],
    },
  ],
  [
    "availabilities-summary",
    "patient who must stay",
    { operator: true, fields: { isAdminLoggedIn: true, hideSelectUser: true }, missing: [".change-patient"] },
  ],
  [
    "availabilities-summary",
    "card to store first",
    { fields: { showGoToAddPaymentMethod: true }, present: [".js-goToPaymentMethod"], missing: [".submit"] },
  ],
  [
    "availabilities-summary",
    "prices hidden",
    { fields: { showPrice: false }, missing: [".qv-price", ".qv-slots__price-line", "#coupon_number"] },
  ],
  [
    "availabilities-summary",
    "notes switched off",
    {
      settings: { disableReservationsNotes: undefined },
      fields: { summaryFromLStorage: "Wheelchair" },
      present: ["#summary_textarea:not(.qv-hide)"],
      missing: ["#new_note_link"],
    },
  ],
  [
    "availabilities-summary",
    "reviews",
    { settings: { showDoctorReviews: "1" }, present: ["#rating-container-301_demo #doctor-rating-301_demo"] },
  ],
  ["availabilities-summary", "no reviews", { phone: true, missing: [".rating"] }],
  [
    "availabilities-summary",
    "pages of the phone",
    {
      phone: true,
      present: [
        '#new_note_link[data-next-nested-page="summary_note"]',
        '#summary_textarea.hide[data-nested-page="summary_note"]',
        '[data-nested-page="summary_priority"] [value=U]',
        '.goToResource[data-machid="301"]',
        '.goToLocation[data-areaid="1"]',
      ],
    },
  ],
  // The week table
  [
    "availabilities-weekly-container",
    "moving an appointment",
    {
      fields: { isRescheduleFlow: true },
      present: ["th .js-cancelRescheduling", "#weekly-availabilities-table"],
      missing: [".js-back-to-criteria"],
    },
  ],
  [
    "availabilities-weekly-container",
    "no way back",
    { settings: { isFromKEZ111: 1 }, missing: [".js-back-to-criteria"] },
  ],
  [
    "availabilities-weekly-container",
    "first week",
    { fields: { hasPrevResults: false }, present: [".js-prev-results.qv-pointer-disabled"] },
  ],
  [
    "availabilities-weekly-container",
    "price of the comparison",
    {
      fields: { showCompareInsurancePrice: false },
      present: [".js-comparison-insurance-result-date"],
      missing: [".js-comparison-insurance-result-price"],
    },
  ],
  ["availabilities-weekly-container", "operator", { operator: true, present: ["#changeSearch", "#copySearch"] }],
  [
    "availabilities-weekly-row-desktop",
    "no place",
    {
      fields: { showAreas: false, showResource: false },
      present: [".qv-icon-hospital-alt"],
      missing: ["[data-areaid]", "[data-machid]"],
    },
  ],
  [
    "availabilities-weekly-row-mobile",
    "days with times",
    {
      phone: true,
      present: [".js-availabilities-row.qv-hide .singleresource", '[forDay-id="day1"]', ".js-prev-avl-btn[disabled]"],
      missing: ['[day-id="day2"]', '[forDay-id="day7"]'],
    },
  ],
])("%s: %s", (name, _, { phone = false, operator = false, fields, present = [], missing = [], ...rest }) => {
  [isMobile, isOperator, settings] = [phone, operator, { ...settings, ...rest.settings }];
  const rendered = renderExample(name, fields);
  expect(present.filter((selector) => !rendered.querySelector(selector))).toEqual([]);
  expect(missing.filter((selector) => rendered.querySelector(selector))).toEqual([]);
});

test("hides the slots after the first lines behind a button", () => {
  const countSlots = (name: string, count: number, slotsPerLine: number) => {
    const renderedRow = renderExample(name, { datas: [createExampleSlots(count, slotsPerLine)] });
    return [
      renderedRow.querySelectorAll("[data-model-id]").length,
      renderedRow.querySelectorAll("[day-id].qv-hide").length,
      renderedRow.querySelectorAll("[forDay-id=day1]").length,
    ];
  };
  expect([9, 10, 12].map((count) => countSlots("availabilities-admin-row", count, 5))).toEqual([
    [9, 0, 0],
    [10, 1, 1],
    [12, 3, 1],
  ]);
  isMobile = true;
  expect([3, 4].map((count) => countSlots("availabilities-admin-row", count, 4))).toEqual([
    [3, 0, 0],
    [4, 1, 1],
  ]);
});

test("the item of a location links to its page", () => {
  isMobile = true;
  const renderedItem = renderExample("find_location-area-item", { areaid: "1/2", address: "", city: "Verona" });
  expect(renderedItem.querySelector("a")?.getAttribute("href")).toBe("#find_location/area/1%2F2");
  expect(renderedItem.querySelector(".qv-slots__address")?.textContent).toBe("Verona");
});

test("escapes the ids in the URL of a doctor's calendar", () => {
  const [slot] = createExampleSlots(1, 5);
  const rendered = renderExample("availabilities-admin-row", {
    datas: [[{ ...slot, machid: "3&x=1#", areaid: "1 2" }]],
  });
  expect(rendered.querySelector<HTMLElement>(".rescalendar-link")?.dataset.href).toBe(
    "http://clinic.example/index.php?pg=printableResCalendar&weeks=1&view=1&fromKiv=1&machid=3%26x%3D1%23&areaid=1%202&date=2-4-2026",
  );
});

test("formats the patient's names", () => {
  const patient = { fname: "Ana", lname: "Ruiz", lname_2: "", phone: "1", email: "" };
  expect(renderExample("availabilities-patient-data-container", patient).textContent?.trim()).toBe("Ana Ruiz  - 1");
  const completePatient = { ...patient, social_name: "Alex", lname_2: "Gil", email: "a@b.example" };
  expect(renderExample("availabilities-patient-data-container", completePatient).textContent?.trim()).toBe(
    "Ana/Alex Ruiz Gil - 1  a@b.example",
  );
});

/** These fields are formatted dates, or texts of the clinic that may contain HTML. */
const HTML_FIELDS_PATTERN =
  /^(start_date.*|date_str|summaryAvailabilityAdditionalInfo|description|discountMessage|msg|kivSummaryAvailabilityBanner|availabilitiesCommunicationText)$/;

function addMarkupToTexts(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(addMarkupToTexts);
  if (typeof value === "string") return `${value}<b class="typed">"x</b>`;
  if (typeof value !== "object" || !value) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, fieldValue]) => [
      name,
      HTML_FIELDS_PATTERN.test(name) ? fieldValue : addMarkupToTexts(fieldValue),
    ]),
  );
}

test.each([false, true])("escapes HTML in typed texts (phone: %s)", (phone) => {
  isMobile = phone;
  settings = { ...settings, showDoctorReviews: 1, showResourceLangs: 1 };
  const renderedExamples = Object.entries(createTemplateExamples(phone)).map(([name, record]) =>
    renderExample(name, addMarkupToTexts(record) as object),
  );
  expect(renderedExamples.flatMap((renderedExample) => [...renderedExample.querySelectorAll(".typed")])).toEqual([]);
  expect(
    renderedExamples.filter((renderedExample) => renderedExample.textContent?.includes('<b class="typed">')).length,
  ).toBeGreaterThan(8);
});
