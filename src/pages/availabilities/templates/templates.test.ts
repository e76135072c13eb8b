/*
 * Renders the templates with the example data and checks the resulting elements with CSS
 * selectors. A fake `KIV` reads three variables, `settings`, `isMobile` and `isOperator`, which
 * are reset before each test and have to be set before a template is rendered. Most expectations
 * are rows of one table: a row names a template, changes settings or fields, and lists selectors
 * that must or must not match. The tests after the table cover what selectors alone cannot show:
 * counts of hidden slots, encoded URLs, exact texts and the escaping of HTML.
 */
import { beforeAll, beforeEach, expect, test } from "vitest";
import { registerTemplateHelpers } from "../../../core/templates/template-helpers.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { loadRightTemplate } from "../../../framework/templates.ts";
import { createExampleSlots, createTemplateExamples } from "./examples.ts";
import "./index.ts";

/**
 * Besides settings of the clinic, this holds three switches for methods of the fake:
 * `hidesSearch`, `isFromKEZ111` and `isOneTimeUser`. They count as on only if they are exactly 1,
 * so a case that leaves them out gets the ordinary behaviour.
 */
let settings: Record<string, unknown>;
/**
 * Also passed to `createTemplateExamples`, so it decides both the layout and the number of slots
 * per line in the data.
 */
let isMobile: boolean;
/**
 * Answers `KIV.isAdminLoggedIn()`. The record's field `isAdminLoggedIn` is separate from it, so
 * the operator cases of `availabilities-summary` set both.
 */
let isOperator: boolean;

// One registration serves all tests, because the functions of the fake read the variables when
// they are called and not when they are created.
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

// Assigns a new settings object, so changes of one test do not reach the next.
// `disableReservationsNotes` is 0 because the button for notes is missing if the setting is
// undefined, which one case checks.
beforeEach(() => {
  [settings, isMobile, isOperator] = [{ disableReservationsNotes: 0, title: "Tre Tigli" }, false, false];
});

/** Renders a template with its example data and the given fields. */
function renderExample(name: string, fields: object = {}): HTMLElement {
  const container = document.createElement("div");
  // `fields` comes last and replaces whole top-level values: a case that passes `availabilities`
  // with one entry loses both example entries. An unknown template gives an empty element instead
  // of an error.
  const markup = loadRightTemplate(name)?.({ ...createTemplateExamples(isMobile)[name], ...fields }) ?? "";
  // Without a table around them, the parser would drop the row and cell tags, and selectors for
  // them would find nothing.
  container.innerHTML = markup.trim().startsWith("<tr>") ? `<table>${markup}</table>` : markup;
  return container;
}

/**
 * A row of the table below. Whatever it leaves out means a desktop, a patient, the default
 * settings and the unchanged example data.
 */
interface Case {
  phone?: boolean;
  operator?: boolean;
  /**
   * Merged over the defaults. An explicit undefined counts and removes a default.
   */
  settings?: Record<string, unknown>;
  fields?: object;
  /**
   * Each selector must match at least one element.
   */
  present?: string[];
  missing?: string[];
}

/**
 * The key with the value undefined is needed: it overwrites the finished result in the example
 * data, which would stay if the key were left out.
 */
const comparisonInProgress = { showInsuranceComparison: true, firstAvailabilityComparisonInsurance: undefined };
/**
 * The attribute selector compares the whole `style` text, including the space and the semicolon,
 * so a template that writes the same style differently no longer matches.
 */
const HIDDEN_COMPARISON_SELECTOR =
  '.js-comparison-insurance-result[style="display: none;"] .js-button-show-comparison-insurance';

test.each<[string, string, Case]>([
  // Templates of other pages
  [
    "login-forgot-form",
    "on a phone, contains the user's email address",
    { phone: true, present: ['.qv-container #username[value="patient@demo.example"]'] },
  ],
  [
    "profile-expired-form",
    "asks for a verification code",
    { present: ["[name=forgot_vcode]", ".qv-hide.js-loader-admin-resend-otp"] },
  ],
  [
    "profile-expired-form",
    "asks only for a password if no code is required",
    {
      fields: { enableOtpForExpiredPassword: false },
      present: ["#password_confirm_box", "#profile_submitButton"],
      missing: ["input", "a"],
    },
  ],
  ["pay_later_container", "offers to pay later", { present: ["[kivselector=clearPayment]"] }],
  [
    "pay_later_container",
    "offers no later payment if the patient has to accept payment terms",
    { fields: { enablePaymentTerm: 1 }, missing: ["button"] },
  ],
  [
    "pay_later_container",
    "offers no later payment if the payment is required",
    { fields: { payment_required: true }, missing: ["button"] },
  ],
  [
    "reservations-header-client-table",
    "has a heading for cancelled appointments",
    { fields: { kind: "cancelled" }, present: [".cancelled > h2"] },
  ],
  [
    "reservations-header-client-table",
    "has no heading for appointments that can be cancelled",
    { fields: { kind: "cancellable" }, missing: ["h2"] },
  ],
  [
    "reservations-my-no-future-reservations",
    "links to the search",
    { present: [".pageLink[data-page-linked=search]"] },
  ],
  [
    "reservations-my-no-future-reservations",
    "has no link if the user cannot open the search",
    { settings: { hidesSearch: 1 }, missing: ["a"] },
  ],
  // The list for operators
  [
    "availabilities-admin-container",
    "explains the colour of slots that are likely to stay empty",
    { present: [".qv-admin-availabilities-key-item--suggest"] },
  ],
  [
    "availabilities-admin-container",
    "does not explain the colours if the clinic marks no slots",
    { settings: { promoteSlotMinRiskPercent: "100" }, missing: [".qv-admin-availabilities-key"] },
  ],
  [
    "availabilities-admin-container",
    "when rescheduling, has a button to cancel, but none to change the search",
    {
      fields: { showCalendarInSearchAvailabilities: true },
      present: [".js-cancelRescheduling"],
      missing: ["#changeSearch", "#copySearch"],
    },
  ],
  [
    "availabilities-admin-container",
    "when rescheduling on a phone, has neither a button to cancel nor a calendar",
    {
      phone: true,
      fields: { showCalendarInSearchAvailabilities: true },
      present: ["#copySearch"],
      missing: [".js-cancelRescheduling", "[data-qv-calendar]"],
    },
  ],
  [
    "availabilities-admin-container",
    "hides the insurance comparison until its result is known",
    { fields: comparisonInProgress, present: [HIDDEN_COMPARISON_SELECTOR] },
  ],
  [
    "availabilities-admin-container",
    "has no button for the previous week in the first week",
    { fields: { hasPrevResults: false }, present: [".js-next-results"], missing: [".js-prev-results"] },
  ],
  // No free slots
  [
    "availabilities-fallback",
    "offers a deferred request instead of the text about missing slots",
    {
      fields: { showDeferredRequestBanner: true },
      present: ["#deferred_request_fallback", ".js-comparison-insurance-result"],
      missing: ["h2"],
    },
  ],
  [
    "availabilities-fallback",
    "hides the text about the insurance comparison at first",
    { present: ['.comparison-subtitle[style="display: none;"]'] },
  ],
  [
    "availabilities-fallback-deferred-banner",
    "has margins on a phone",
    { phone: true, present: [".qv-container #send_request"] },
  ],
  [
    "availabilities-fallback-deferred-banner",
    "has no margins on a desktop",
    { present: ["#send_request"], missing: [".qv-container"] },
  ],
  // Dialogs, which need the role "dialog"
  [
    "availabilities-lock-dialog",
    "has buttons to search again and to close the dialog",
    { present: ['[role="dialog"] #research-availabilities', '[data-dismiss="modal"]'] },
  ],
  [
    "availabilities-neighbour-dialog",
    "renders the HTML of its message",
    { present: ["#yes_click_modal", ".modal-body strong"] },
  ],
  [
    "availabilities-summary-dialog",
    "can be closed even if its text is empty",
    { fields: { kivSummaryAvailabilityBanner: "" }, present: ['[data-dismiss="modal"]'] },
  ],
  [
    "availabilities-patient-data-container",
    "on a phone, has a button to change the patient",
    { phone: true, present: ['[data-trigger="changePatient:click"]', '[data-memberid="1001"]'] },
  ],
  [
    "availabilities-patient-data-container",
    "on a desktop, has no button to change the patient",
    { missing: ['[data-trigger="changePatient:click"]'] },
  ],
  // Several appointments
  [
    "availabilities-multiple-row",
    "shows no picture of a hidden doctor",
    {
      fields: { availabilities: [{ start_date: "04/02/2026", resource_face_img_link: "/face.png" }] },
      present: [".qv-icon-hospital-alt", '[data-model-id="77"]'],
      missing: ["img"],
    },
  ],
  [
    "availabilities-multiple-summary",
    "lets patients choose a family member, and book at once",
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
    "shows the description of a service",
    {
      fields: { availabilities: [{ ...createExampleSlots(1, 1)[0], description: "Fast" }] },
      present: [".qv-bg-white"],
    },
  ],
  [
    "availabilities-multiple-summary",
    "lets operators search for a patient before they can book",
    {
      operator: true,
      present: ["#search_user_div", "#recent-user-btn", ".js-book-btn.qv-hide", ".change-patient.qv-hide"],
      missing: ["[name=group]", "[name=communication_phone]"],
    },
  ],
  [
    "availabilities-multiple-summary",
    "on an operator's phone, hides the booking button until a patient is chosen",
    {
      phone: true,
      operator: true,
      present: [".js-book-btn.hide", ".register_patient"],
      missing: [".change-patient", "[name=summary]", ".back_to_availabilities"],
    },
  ],
  [
    "availabilities-multiple-summary",
    "offers one-time users no new family member",
    { settings: { isOneTimeUser: 1 }, present: ["[name=group]"], missing: ['[data-trigger="addParent:click"]'] },
  ],
  // One appointment
  [
    "availabilities-summary",
    "asks for a phone number, which is required, and for an email address",
    { present: [".qv-input-container--required [name=communication_phone]", "[name=communication_email]"] },
  ],
  [
    "availabilities-summary",
    "on a phone, asks for no phone number if the clinic has turned that off",
    { phone: true, fields: { communicationPhone: "0" }, missing: ["[name=communication_phone]"] },
  ],
  [
    "availabilities-summary",
    "has a field for a coupon",
    {
      fields: { coupon: "1" },
      present: ["#coupon_number", "[name=coupon_number_alert]", "#verifyCoupon"],
      missing: ["#cancelCoupon"],
    },
  ],
  [
    "availabilities-summary",
    "on a phone, has a button to remove a redeemed coupon",
    { phone: true, fields: { couponid: "7" }, present: ["#cancelCoupon"], missing: ["#coupon_number"] },
  ],
  [
    "availabilities-summary",
    "lets operators search for a patient, but not redeem a coupon or prescription",
    {
      operator: true,
      fields: { isAdminLoggedIn: true },
      present: ["#search_user_div", ".js-book-btn.qv-hide", '[data-submit-origin="1"]', ".change-patient"],
      missing: ["#coupon_number", "#prescriptionContainer", "[name=group]"],
    },
  ],
  [
    "availabilities-summary",
    "does not let operators change the patient if that is turned off",
    { operator: true, fields: { isAdminLoggedIn: true, hideSelectUser: true }, missing: [".change-patient"] },
  ],
  [
    "availabilities-summary",
    "asks for a payment card before the booking if one is required",
    { fields: { showGoToAddPaymentMethod: true }, present: [".js-goToPaymentMethod"], missing: [".submit"] },
  ],
  [
    "availabilities-summary",
    "hides the field for coupons together with the price",
    { fields: { showPrice: false }, missing: [".qv-price", ".qv-slots__price-line", "#coupon_number"] },
  ],
  [
    "availabilities-summary",
    "shows a saved note, but no button for notes if the clinic has turned them off",
    {
      settings: { disableReservationsNotes: undefined },
      fields: { summaryFromLStorage: "Wheelchair" },
      present: ["#summary_textarea:not(.qv-hide)"],
      missing: ["#new_note_link"],
    },
  ],
  [
    "availabilities-summary",
    "shows the doctor's rating",
    { settings: { showDoctorReviews: "1" }, present: ["#rating-container-301_demo #doctor-rating-301_demo"] },
  ],
  [
    "availabilities-summary",
    "on a phone, shows no rating if the clinic has turned reviews off",
    { phone: true, missing: [".rating"] },
  ],
  [
    "availabilities-summary",
    "on a phone, shows notes and priority on nested pages",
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
    "when rescheduling, has a button to cancel instead of the back button",
    {
      fields: { isRescheduleFlow: true },
      present: ["th .js-cancelRescheduling", "#weekly-availabilities-table"],
      missing: [".js-back-to-criteria"],
    },
  ],
  [
    "availabilities-weekly-container",
    "has no back button if the clinic's own booking page has opened the app",
    { settings: { isFromKEZ111: 1 }, missing: [".js-back-to-criteria"] },
  ],
  [
    "availabilities-weekly-container",
    "disables the button for the previous week in the first week",
    { fields: { hasPrevResults: false }, present: [".js-prev-results.qv-pointer-disabled"] },
  ],
  [
    "availabilities-weekly-container",
    "hides the price in the insurance comparison if that is turned off",
    {
      fields: { showCompareInsurancePrice: false },
      present: [".js-comparison-insurance-result-date"],
      missing: [".js-comparison-insurance-result-price"],
    },
  ],
  [
    "availabilities-weekly-container",
    "lets operators change the search and copy its link",
    { operator: true, present: ["#changeSearch", "#copySearch"] },
  ],
  [
    "availabilities-weekly-row-desktop",
    "shows neither location nor doctor if both are hidden",
    {
      fields: { showAreas: false, showResource: false },
      present: [".qv-icon-hospital-alt"],
      missing: ["[data-areaid]", "[data-machid]"],
    },
  ],
  [
    "availabilities-weekly-row-mobile",
    "shows only days with free slots",
    {
      phone: true,
      present: [".js-availabilities-row.qv-hide .singleresource", '[forDay-id="day1"]', ".js-prev-avl-btn[disabled]"],
      missing: ['[day-id="day2"]', '[forDay-id="day7"]'],
    },
  ],
])("%s: %s", (name, _, { phone = false, operator = false, fields, present = [], missing = [], ...rest }) => {
  // The right side is evaluated first, so `...settings` still means the defaults from
  // `beforeEach`. The settings of the case stay in `rest` because a parameter called `settings`
  // would hide the shared variable that the fake reads. This has to happen before the template is
  // rendered.
  [isMobile, isOperator, settings] = [phone, operator, { ...settings, ...rest.settings }];
  const rendered = renderExample(name, fields);
  // Comparing the list of failed selectors with an empty list makes a failure name the selectors
  // concerned, where a plain true or false would not.
  expect(present.filter((selector) => !rendered.querySelector(selector))).toEqual([]);
  expect(missing.filter((selector) => rendered.querySelector(selector))).toEqual([]);
});

// The three counts are the slots in the markup, the hidden ones among them, and the buttons that
// reveal them. Hidden slots stay in the markup, so the first count equals the number of slots
// passed in.
test("hides the slots that do not fit into the first lines, and shows a button for them", () => {
  const countSlots = (name: string, count: number, slotsPerLine: number) => {
    const renderedRow = renderExample(name, { datas: [createExampleSlots(count, slotsPerLine)] });
    return [
      renderedRow.querySelectorAll("[data-model-id]").length,
      renderedRow.querySelectorAll("[day-id].qv-hide").length,
      renderedRow.querySelectorAll("[forDay-id=day1]").length,
    ];
  };
  // At 5 per line, 9 slots are shown without a button. The tenth is hidden and the button appears,
  // so 10 slots give 9 visible ones and 12 give 3 hidden ones.
  expect([9, 10, 12].map((count) => countSlots("availabilities-admin-row", count, 5))).toEqual([
    [9, 0, 0],
    [10, 1, 1],
    [12, 3, 1],
  ]);
  isMobile = true;
  // On a phone with 4 per line the limit is lower: 3 slots are all visible, and the fourth already
  // leads to a button.
  expect([3, 4].map((count) => countSlots("availabilities-admin-row", count, 4))).toEqual([
    [3, 0, 0],
    [4, 1, 1],
  ]);
});

test("the item of a location links to its page", () => {
  // Only a `-mobile` file of this template is imported, so the test has to run as a phone.
  isMobile = true;
  // The slash in the id has to be encoded, or it would add a level to the path. The empty address
  // checks that the city then stands alone, with no separator before it.
  const renderedItem = renderExample("find_location-area-item", { areaid: "1/2", address: "", city: "Verona" });
  // `getAttribute` returns the link as written, whereas the property `href` would give an absolute
  // URL.
  expect(renderedItem.querySelector("a")?.getAttribute("href")).toBe("#find_location/area/1%2F2");
  expect(renderedItem.querySelector(".qv-slots__address")?.textContent).toBe("Verona");
});

test("escapes the ids in the URL of a doctor's calendar", () => {
  const [slot] = createExampleSlots(1, 5);
  // Unencoded, `&x=1` would become a parameter of its own and `#` would cut off the rest of the
  // URL. The other fields come from the example slot, such as `resCalendarDate`, which ends up in
  // `date`. `datas` is a list of lists, hence the double brackets.
  const rendered = renderExample("availabilities-admin-row", {
    datas: [[{ ...slot, machid: "3&x=1#", areaid: "1 2" }]],
  });
  // The parser has already decoded HTML entities in `dataset.href`, so this compares the URL as a
  // browser would use it.
  expect(rendered.querySelector<HTMLElement>(".rescalendar-link")?.dataset.href).toBe(
    "http://clinic.example/index.php?pg=printableResCalendar&weeks=1&view=1&fromKiv=1&machid=3%26x%3D1%23&areaid=1%202&date=2-4-2026",
  );
});

test("formats the names and contacts of a patient", () => {
  const patient = { fname: "Ana", lname: "Ruiz", lname_2: "", phone: "1", email: "" };
  // The empty second surname still leaves its space, hence the two spaces before the dash. `trim`
  // removes blanks only at the ends, so spaces inside the text count.
  expect(renderExample("availabilities-patient-data-container", patient).textContent?.trim()).toBe("Ana Ruiz  - 1");
  const completePatient = { ...patient, social_name: "Alex", lname_2: "Gil", email: "a@b.example" };
  // A social name follows the first name after a slash, and two spaces separate the phone number
  // from the email address.
  expect(renderExample("availabilities-patient-data-container", completePatient).textContent?.trim()).toBe(
    "Ana/Alex Ruiz Gil - 1  a@b.example",
  );
});

/** Fields that are not escaped: formatted dates, and texts of the clinic that may contain HTML. */
const HTML_FIELDS_PATTERN =
  /^(start_date.*|date_str|summaryAvailabilityAdditionalInfo|description|discountMessage|msg|kivSummaryAvailabilityBanner|availabilitiesCommunicationText)$/;

/**
 * Returns a copy of the data in which strings, at any depth, end in a piece of HTML. Numbers,
 * booleans, null and undefined stay as they are, so conditions in the templates that depend on
 * them give the same result. Arrays are handled before objects because `typeof` calls both
 * "object", and an array would otherwise turn into a plain object.
 */
function addMarkupToTexts(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(addMarkupToTexts);
  if (typeof value === "string") return `${value}<b class="typed">"x</b>`;
  if (typeof value !== "object" || !value) return value;
  // A field whose name matches the pattern is kept whole, without a look inside.
  // `start_date_month` is therefore unchanged, while `startTime` and `date` get the markup, as the
  // pattern has to match the entire name.
  return Object.fromEntries(
    Object.entries(value).map(([name, fieldValue]) => [
      name,
      HTML_FIELDS_PATTERN.test(name) ? fieldValue : addMarkupToTexts(fieldValue),
    ]),
  );
}

test.each([
  ["a desktop", false],
  ["a phone", true],
])("escapes HTML in typed texts on %s", (_, phone) => {
  isMobile = phone;
  // Turns on ratings and languages, so that their texts are checked too.
  settings = { ...settings, showDoctorReviews: 1, showResourceLangs: 1 };
  // The changed record has the same keys as the example that `renderExample` creates again, so it
  // replaces that data completely.
  const renderedExamples = Object.entries(createTemplateExamples(phone)).map(([name, record]) =>
    renderExample(name, addMarkupToTexts(record) as object),
  );
  // An element with this class can exist only if the parser read the added text as HTML, which
  // means that a template did not escape it.
  expect(renderedExamples.flatMap((renderedExample) => [...renderedExample.querySelectorAll(".typed")])).toEqual([]);
  // Guards against an empty success: the tag is readable as text only where a template shows an
  // escaped string. At least 9 of the rendered examples must do so, or the check above would prove
  // little.
  expect(
    renderedExamples.filter((renderedExample) => renderedExample.textContent?.includes('<b class="typed">')).length,
  ).toBeGreaterThan(8);
});
