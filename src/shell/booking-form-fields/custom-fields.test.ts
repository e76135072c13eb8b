/*
 * Tests the booking form's helpers for custom fields, prescription data and message contacts
 * against real DOM elements. Each test passes clinic settings to `renderBookingForm`, which
 * replaces the document's content and returns the helpers together with the view and the collected
 * alerts. Tests then render fields, enter values and validate. The order matters, because the
 * helpers look up elements by id or selector in the current document, so a later call of
 * `renderBookingForm` detaches the earlier form.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import { View } from "../../framework/index.ts";
import { fakeKivWithPageHelpers } from "../testing.ts";
import { addBookingFieldHelpers, type CustomReservationField } from "./index.ts";

/**
 * Policy 2 makes a field required, 1 optional, and 0 keeps it off the form. The title is built
 * from the type, so "T3" in an expected result points to the date field.
 */
const createField = (type: number, otherProperties: object = {}, policy = 2): CustomReservationField => ({
  enabled: "1",
  policy,
  properties: { type, description_title: `T${type}`, ...otherProperties },
});

interface BookingFormOptions {
  settings?: Record<string, unknown>;
  isMobile?: boolean;
  isOperator?: boolean;
  profile?: Record<string, unknown>;
}

/** Renders a booking form with all containers that the helpers need. */
function renderBookingForm({ settings = {}, isMobile = false, isOperator = false, profile = {} }: BookingFormOptions) {
  // The priority check answers true unless the settings contain `kivPriorityOptions`, so a test
  // switches it through its settings alone.
  const { KIV } = fakeKivWithPageHelpers({
    settings,
    config: { isMobile: () => isMobile, isPrescriptionPriorityConvenzionato: () => !settings.kivPriorityOptions },
    members: {
      constants,
      isAdminLoggedIn: () => isOperator,
      getLoggedUserDataField: (name: string) => profile[name],
    },
  });
  const alerts: string[] = [];
  // Collects the messages instead of showing them, so a test can check both their text and that
  // none was sent.
  KIV.commands.setHandlers({ "KIV:alert": (options) => void alerts.push(options?.msg ?? "") });
  const TM = addBookingFieldHelpers(KIV);
  const view = new View();
  // The phone layout puts the options of a select field on a nested page, and this behaviour
  // handles the links to it and back.
  view.behaviorNames = ["NestedPageBehavior"];
  view.template = () => `<form>
    <div id="custom_fields_container" class="qv-hide"><div id="custom_fields"></div></div>
    <div id="a_custom_fields_container" class="qv-hide"><div id="a_custom_fields"></div></div>
    <div id="prescriptionContainer"><p data-prescription-config="kivCode"></p><p data-prescription-config="kivPriority"></p></div>
    <div class="js-summary-communication-container">
      <div><input class="js-summary-communication-phone"></div><div><input class="js-summary-communication-email"></div>
    </div></form>`;
  document.body.replaceChildren(view.render().el);
  const getInput = (id: string) => document.getElementById(id) as HTMLInputElement;
  // Setting `value` from code fires no event, so one is sent by hand. It has to bubble, because
  // the digit filter listens on the list around the fields. The returned value is the one left
  // after the handlers have run.
  const enterText = (element: HTMLInputElement, text: string) => {
    element.value = text;
    element.dispatchEvent(new Event("input", { bubbles: true }));
    return element.value;
  };
  return { KIV, TM, view, alerts, getInput, enterText };
}

beforeEach(() => {
  document.body.replaceChildren();
  vi.spyOn(window, "scrollTo").mockImplementation(() => {});
});

/**
 * The order of these entries is the order expected on the form. Three of them must stay away for
 * different reasons: `off` is disabled, `hidden` has policy 0, and `other` is not among the
 * requested keys.
 */
const fieldSettings = {
  text: createField(0, { chars_type: 1, chars_limit: 5 }),
  note: createField(1, {}, 1),
  choice: createField(2, { options: "A, B ,<b>C</b>", editable: 0 }),
  day: createField(3, { date_type: 1, placeholder: "Last test" }),
  report: createField(4, { label: "Report" }),
  off: { ...createField(0), enabled: 0 },
  hidden: createField(0, {}, 0),
  other: createField(0),
};
/**
 * Lists the keys in a different order from the settings, so a form that followed the service's
 * order would fail the test.
 */
const fieldKeys = ["hidden", "day", "off", "report", "choice", "note", "text"];

describe("custom fields of a clinic", () => {
  const settings = { customsReservationConfigurations: fieldSettings };

  test("are shown in the clinic's order, and only those of the chosen service", () => {
    const { TM, view, getInput } = renderBookingForm({ settings });
    TM.showCustomReservationsFields(view, fieldKeys);
    // `report` is requested too but is missing here, because uploads are left out of this
    // rendering and returned by `showCustomUploadDocumentField` instead.
    expect(view.findAll("#custom_fields [name]").map(({ id }) => id)).toEqual(["text", "note", "choice", "day"]);
    expect(view.find("#custom_fields_container")?.className).toBe("");
    // The option text "A, B ,<b>C</b>" is split at the commas and trimmed, after an empty first
    // choice. The tags must survive as plain characters.
    expect([...getInput("choice").querySelectorAll("option")].map(({ value }) => value)).toEqual([
      "",
      "A",
      "B",
      "<b>C</b>",
    ]);
    expect(getInput("day").placeholder).toBe("Last test (mmyyyy)");
    // The field's `editable: 0` must not disable it.
    expect(getInput("choice").disabled).toBe(false);
    expect(TM.showCustomUploadDocumentField(fieldKeys)).toMatchObject([
      { id: "report", label: "Report", mandatory: true },
    ]);
  });

  test("are formatted while the patient is typing", () => {
    const { TM, view, getInput, enterText } = renderBookingForm({ settings });
    TM.showCustomReservationsFields(view, "text,day", "a");
    // Has to follow the rendering, because it looks up the inputs by id and skips those it does
    // not find. The prefix "a" turns `text` into `a_text`.
    TM.initCustomReservationInputField("text,day", "a");
    expect(enterText(getInput("a_text"), "1a2")).toBe("12");
    // Spaces go first, which leaves 123456, and then the limit of 5 applies. Cutting first would
    // keep "12 34" and end as 1234.
    expect(enterText(getInput("a_text"), "12 345 6")).toBe("12345");
    // No month starts with 3, so a zero is put before it. The text counts as appended because the
    // field was empty and the caret stands at the end.
    expect(enterText(getInput("a_day"), "32024")).toBe("03/2024");
  });

  test.each([
    ["required fields are missing if they are empty", {}, "T0, T2, T3"],
    [
      "required fields are missing if they contain only spaces or an incomplete date",
      { text: " ", choice: "B", day: "03/202" },
      "T0, T3",
    ],
    [
      "required fields are not missing if they are filled in, even with zero",
      { text: "0", choice: "B", day: "03/2024" },
      "",
    ],
  ])("%s", (_case, values, expectedMissingFields) => {
    const { TM, view, getInput, alerts } = renderBookingForm({ settings });
    TM.showCustomReservationsFields(view, fieldKeys);
    for (const [id, value] of Object.entries(values)) getInput(id).value = value;
    // The optional `note` stays empty in all three cases and is not reported. "03/202" has six
    // characters where the full date has seven, so it counts as missing.
    expect(TM.validateCustomReservationFields(fieldKeys)).toBe(expectedMissingFields);
    expect(alerts).toEqual(
      expectedMissingFields ? [`Appointment Mandatory Additional Info ${expectedMissingFields}`] : [],
    );
  });

  test("a select field that is not on the page counts as missing only on large screens", () => {
    // No field is rendered here, so the lookup gives null. Large screens test for a missing value,
    // which null satisfies, while phones compare the text with "", which undefined does not equal.
    expect(renderBookingForm({ settings }).TM.validateCustomReservationFields(["choice"])).toBe("T2");
    expect(renderBookingForm({ settings, isMobile: true }).TM.validateCustomReservationFields(["choice"])).toBe("");
  });

  test.each([
    ["is missing if no document is chosen", { report: { data: null } }, {}, "T4"],
    ["is missing if the form has no upload field for it", { else: { data: "x" } }, {}, "T4"],
    ["is not missing if a document is chosen", { report: { data: "x" } }, {}, ""],
    ["is not missing if an operator books", { report: { data: null } }, { isOperator: true }, ""],
    ["is not missing if the form has no upload fields", undefined, {}, ""],
  ])("a required document %s", (_case, uploads, formOptions, expectedMissingFields) => {
    const { KIV, TM } = renderBookingForm({ settings, ...formOptions });
    // Left undefined, it means that the form has no uploads, and the check is skipped. An object
    // without the `report` key still counts as a missing document.
    KIV.CustomFieldUploadWidget = uploads;
    expect(TM.validateCustomReservationFields(["report"])).toBe(expectedMissingFields);
  });

  test("on phones, the options of a select field are on a nested page", () => {
    const { TM, view, getInput } = renderBookingForm({ settings, isMobile: true });
    TM.showCustomReservationsFields(view, ["choice"]);
    // Before a choice, the element that shows the selected text is empty, and on phones that text
    // is what the validation reads.
    expect(TM.validateCustomReservationFields(["choice"])).toBe("T2");
    view.find(".nestedPageLink")?.click();
    // The radio buttons have no empty first choice, unlike the select field on large screens, so
    // index 2 is the third option.
    const choice = view.findAll<HTMLInputElement>("input[type=radio]")[2];
    choice?.click();
    expect([choice?.checked, getInput("choice").textContent]).toEqual([true, "<b>C</b>"]);
    // Choosing an option also leads back to the first page, which hides the fieldset with the
    // options.
    expect(choice?.closest("fieldset")?.style.display).toBe("none");
    expect(TM.validateCustomReservationFields(["choice"])).toBe("");
  });

  test("a link shows and hides a field's description", () => {
    const settingsWithLink = { help: createField(0, { description_link: "Why?", description: "<i>Because</i>" }) };
    const { TM, view, getInput } = renderBookingForm({
      settings: { customsReservationConfigurations: settingsWithLink },
    });
    TM.showCustomReservationsFields(view, ["help"]);
    // Activates the link twice. Each click must still be handled only once.
    for (const _twice of [1, 2]) TM.activateClickOnCustomFieldWithLinkDescription(["help"]);
    const isHidden = () => getInput("help_description").classList.contains("qv-hide");
    const hiddenStates = [isHidden()];
    for (const _click of [1, 2]) {
      getInput("help_link").click();
      hiddenStates.push(isHidden());
    }
    // Two handlers on the link would toggle twice for each click, and all three states would be
    // true.
    expect(hiddenStates).toEqual([true, false, true]);
  });
});

describe("prescription data", () => {
  // An empty string and undefined both stand for a value that was not filled in.
  const values = { prescription_code: "", prescription_priority: "", prescription_doctor: undefined };
  test.each([
    [
      "has errors only for empty required fields",
      { kivCode: 1, kivPriority: "2", kivDoctor: 2 },
      {},
      2,
      ["prescription_priority"],
    ],
    ["has no visible fields if the clinic needs none", { kivCode: 0, kivPriority: 0 }, {}, 0, []],
    [
      "is not validated if the clinic has its own list of priorities",
      { kivCode: 2, kivPriority: 2 },
      { kivPriorityOptions: "x" },
      1,
      [],
    ],
  ])("%s", (_case, prescriptionPolicy, otherSettings, expectedCount, errors) => {
    const { TM, view } = renderBookingForm({ settings: { prescriptionPolicy, ...otherSettings } });
    // The form has no element for `kivDoctor`, and its policy 2 is expected to add neither to the
    // count nor to the errors. With the clinic's own list of priorities, the count drops to 1 and
    // no error is returned, although both policies are 2 and both values are empty.
    expect(TM.renderPrescriptionFields(view)).toBe(expectedCount);
    expect(view.find("#prescriptionContainer")?.classList.contains("qv-hide")).toBe(expectedCount === 0);
    expect(Object.keys(TM.validatePrescriptionFields(values))).toEqual(errors);
  });
});

describe("contacts for messages about the appointment", () => {
  // The phone is optional and can only get a hint, while the email is required. Its policy is a
  // string, because settings may hold numbers in either form.
  const settings = { addReservationAdditionalFields: { communicationPhone: 1, communicationEmail: "2" } };
  const countHints = () => document.querySelectorAll(".qv-deprecated-input-info").length;

  test("emptying a contact shows a hint if the profile contains one", () => {
    for (const [profile, expected] of [
      [{ phone: "+39" }, [1, 0]],
      [{}, [0, 0]],
    ] as const) {
      const { TM, view, enterText } = renderBookingForm({ settings, profile });
      TM.liveCommunicationReservationFieldCheck(view.el);
      const phone = view.find<HTMLInputElement>(".js-summary-communication-phone") as HTMLInputElement;
      // A single space is trimmed to nothing and brings up the hint, and the number removes it
      // again. The space also keeps `&&` going: with "" the expression would return that string
      // instead of a count.
      const hintCounts = [" ", "+39 1"].map((text) => enterText(phone, text) && countHints());
      expect(hintCounts).toEqual(expected);
    }
  });

  test("a form with an empty required contact cannot be submitted", () => {
    const { KIV, TM, view, enterText } = renderBookingForm({ settings });
    KIV.TM.scrollToElement = vi.fn();
    const countErrors = () => document.querySelectorAll(".qv-input-error").length;
    // Both inputs are empty, but only the email is required, so there is one error.
    expect([TM.submitCommunicationReservationFieldCheck(), countErrors()]).toEqual([false, 1]);
    expect(KIV.TM.scrollToElement).toHaveBeenCalledTimes(1);
    enterText(view.find(".js-summary-communication-email") as HTMLInputElement, "a@b.example");
    expect([TM.submitCommunicationReservationFieldCheck(), countErrors()]).toEqual([true, 0]);
    // For operators no contact is checked, so nothing can be missing. This call replaces the
    // document, so it has to come after the checks on the first form.
    expect(renderBookingForm({ settings, isOperator: true }).TM.submitCommunicationReservationFieldCheck()).toBe(true);
  });
});
