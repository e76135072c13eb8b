/*
 * Checks the custom, prescription and contact fields of a booking form on a rendered page.
 * bookingForm creates a new KIV with the given settings, adds the helpers and puts the form into
 * the document. Fields must be drawn before a test types, clicks or attaches formatting, because
 * the helpers look up existing elements by id. Validation then reads the values back from the
 * page, or from the upload controls on KIV.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { constants } from "../../core/constants.ts";
import { View } from "../../screen/index.ts";
import { fakeKivWithPageHelpers } from "../testing.ts";
import { addBookingFieldHelpers, type CustomReservationField } from "./index.ts";

/**
 * The title contains the type number, so a validation result such as "T0, T3" tells which types
 * are missing. The default policy 2 makes a field compulsory, 1 makes it optional and 0 hides it.
 */
const field = (type: number, more: object = {}, policy = 2): CustomReservationField => ({
  enabled: "1",
  policy,
  properties: { type, description_title: `T${type}`, ...more },
});

/**
 * Without any of these, the form is that of a patient on a large screen, with no clinic settings
 * and an empty profile.
 */
interface Form {
  settings?: Record<string, unknown>;
  isMobile?: boolean;
  isOperator?: boolean;
  profile?: Record<string, unknown>;
}

/** Creates a booking form with all containers that the helpers need. */
function bookingForm({ settings = {}, isMobile = false, isOperator = false, profile = {} }: Form) {
  const { KIV } = fakeKivWithPageHelpers({
    settings,
    config: { isMobile: () => isMobile, isPrescriptionPriorityConvenzionato: () => !settings.kivPriorityOptions },
    members: {
      constants,
      isAdminLoggedIn: () => isOperator,
      getLoggedUserDataField: (name: string) => profile[name],
    },
  });
  // Collects the messages instead of showing them, so a test can check both the text and the
  // number of alerts.
  const alerts: string[] = [];
  KIV.commands.setHandlers({ "KIV:alert": (options) => void alerts.push(options?.msg ?? "") });
  const TM = addBookingFieldHelpers(KIV);
  const view = new View();
  view.behaviorNames = ["NestedPageBehavior"];
  // The containers prefixed with "a_" belong to the form with multipleId "a". Each contact input
  // has a parent of its own, because the submit check looks for the error message right after that
  // parent.
  view.template = () => `<form>
    <div id="custom_fields_container" class="qv-hide"><div id="custom_fields"></div></div>
    <div id="a_custom_fields_container" class="qv-hide"><div id="a_custom_fields"></div></div>
    <div id="prescriptionContainer"><p data-prescription-config="kivCode"></p><p data-prescription-config="kivPriority"></p></div>
    <div class="js-summary-communication-container">
      <div><input class="js-summary-communication-phone"></div><div><input class="js-summary-communication-email"></div>
    </div></form>`;
  // The helpers search the document and not only the view, so the form must be attached. Replacing
  // the children removes an earlier form, which keeps the ids unique when one test builds several.
  document.body.replaceChildren(view.render().el);
  const input = (id: string) => document.getElementById(id) as HTMLInputElement;
  // Sets the text in one step, as if pasted. The event must bubble, because the listener that
  // keeps only digits sits on the list around the fields. Returns the value after the listeners
  // have changed it.
  const type = (element: HTMLInputElement, text: string) => {
    element.value = text;
    element.dispatchEvent(new Event("input", { bubbles: true }));
    return element.value;
  };
  return { KIV, TM, view, alerts, input, type };
}

beforeEach(() => {
  document.body.replaceChildren();
  vi.spyOn(window, "scrollTo").mockImplementation(() => {});
});

/**
 * The order of these keys is the order on the page. Three fields must never appear: "off" is
 * disabled, "hidden" has policy 0, and "other" is not among the keys of the service.
 */
const questions = {
  text: field(0, { chars_type: 1, chars_limit: 5 }),
  note: field(1, {}, 1),
  choice: field(2, { options: "A, B ,<b>C</b>", editable: 0 }),
  day: field(3, { date_type: 1, placeholder: "Last test" }),
  report: field(4, { label: "Report" }),
  off: { ...field(0), enabled: 0 },
  hidden: field(0, {}, 0),
  other: field(0),
};
/**
 * Deliberately in another order than the questions, so the test can tell the clinic's order from
 * that of the service.
 */
const fieldKeys = ["hidden", "day", "off", "report", "choice", "note", "text"];

describe("custom fields of a clinic", () => {
  const settings = { customsReservationConfigurations: questions };

  test("are shown in the clinic's order, and only those of the chosen service", () => {
    const { TM, view, input } = bookingForm({ settings });
    TM.showCustomReservationsFields(view, fieldKeys);
    // "report" is absent although the service asks for it: uploads are not drawn here but returned
    // by showCustomUploadDocumentField.
    expect(view.findAll("#custom_fields [name]").map(({ id }) => id)).toEqual(["text", "note", "choice", "day"]);
    expect(view.find("#custom_fields_container")?.className).toBe("");
    // The options are split at commas and trimmed. The markup in the last one arrives as plain
    // text, and the empty first entry stands for no choice.
    expect([...input("choice").querySelectorAll("option")].map(({ value }) => value)).toEqual([
      "",
      "A",
      "B",
      "<b>C</b>",
    ]);
    expect(input("day").placeholder).toBe("Last test (mmyyyy)");
    expect(input("choice").disabled).toBe(false);
    expect(TM.showCustomUploadDocumentField(fieldKeys)).toMatchObject([
      { id: "report", label: "Report", mandatory: true },
    ]);
  });

  test("are formatted while the patient is typing", () => {
    const { TM, view, input, type } = bookingForm({ settings });
    TM.showCustomReservationsFields(view, "text,day", "a");
    // Has to follow the drawing, since it attaches its listeners to inputs that are already on the
    // page.
    TM.initCustomReservationInputField("text,day", "a");
    expect(type(input("a_text"), "1a2")).toBe("12");
    // Spaces are removed before the limit of 5 applies: "12 345 6" becomes "123456" and then
    // "12345". Cutting first would leave "1234".
    expect(type(input("a_text"), "12 345 6")).toBe("12345");
    expect(type(input("a_day"), "32024")).toBe("03/2024");
  });

  test.each([
    ["all fields are empty", {}, "T0, T2, T3"],
    ["fields contain only spaces or an incomplete date", { text: " ", choice: "B", day: "03/202" }, "T0, T3"],
    ["all fields are filled in, one of them with zero", { text: "0", choice: "B", day: "03/2024" }, ""],
  ])("are validated when %s", (_case, answers, expectedMissing) => {
    const { TM, view, input, alerts } = bookingForm({ settings });
    TM.showCustomReservationsFields(view, fieldKeys);
    // Assigns the values without an input event, so no formatting changes them before validation.
    for (const [id, value] of Object.entries(answers)) input(id).value = value;
    // In the second row, " " is empty after trimming and "03/202" is one character short of a full
    // date, while "B" is accepted. The empty note is optional, so T1 is never reported.
    expect(TM.validateCustomReservationFields(fieldKeys)).toBe(expectedMissing);
    expect(alerts).toEqual(expectedMissing ? [`Appointment Mandatory Additional Info ${expectedMissing}`] : []);
  });

  test("a select field that is not on the page counts as missing only on large screens", () => {
    // Without an element there is no value, which counts as missing. On phones the check compares
    // the element's text with "", and an absent element has no text to compare.
    expect(bookingForm({ settings }).TM.validateCustomReservationFields(["choice"])).toBe("T2");
    expect(bookingForm({ settings, isMobile: true }).TM.validateCustomReservationFields(["choice"])).toBe("");
  });

  test.each([
    ["no document is chosen", { report: { data: null } }, {}, "T4"],
    ["the document has no control", { else: { data: "x" } }, {}, "T4"],
    ["a document is chosen", { report: { data: "x" } }, {}, ""],
    ["an operator books", { report: { data: null } }, { isOperator: true }, ""],
    ["the form has no uploads", undefined, {}, ""],
  ])("an upload is validated when %s", (_case, uploads, more, expectedMissing) => {
    const { KIV, TM } = bookingForm({ settings, ...more });
    // Undefined means that the form has no upload controls, and nothing is required then. If there
    // are controls but none for "report", the document counts as missing.
    KIV.CustomFieldUploadWidget = uploads;
    expect(TM.validateCustomReservationFields(["report"])).toBe(expectedMissing);
  });

  test("on phones, the options of a select field are on a nested page", () => {
    const { TM, view, input } = bookingForm({ settings, isMobile: true });
    TM.showCustomReservationsFields(view, ["choice"]);
    expect(TM.validateCustomReservationFields(["choice"])).toBe("T2");
    view.find(".nestedPageLink")?.click();
    // Unlike the select on large screens, the radio buttons have no empty entry in front, so index
    // 2 is the third option.
    const choice = view.findAll<HTMLInputElement>("input[type=radio]")[2];
    choice?.click();
    expect([choice?.checked, input("choice").textContent]).toEqual([true, "<b>C</b>"]);
    expect(choice?.closest("fieldset")?.style.display).toBe("none");
    // On phones, validation reads the text that the choice has left in the element, not a value.
    expect(TM.validateCustomReservationFields(["choice"])).toBe("");
  });

  test("a link shows and hides a field's description", () => {
    const settingsWithLink = { help: field(0, { description_link: "Why?", description: "<i>Because</i>" }) };
    const { TM, view, input } = bookingForm({ settings: { customsReservationConfigurations: settingsWithLink } });
    TM.showCustomReservationsFields(view, ["help"]);
    // The second call must replace the click handler. With two handlers, one click would open and
    // close the description, and the states would all be true.
    for (const _twice of [1, 2]) TM.activateClickOnCustomFieldWithLinkDescription(["help"]);
    const isHidden = () => input("help_description").classList.contains("qv-hide");
    const hiddenStates = [isHidden()];
    for (const _click of [1, 2]) {
      input("help_link").click();
      hiddenStates.push(isHidden());
    }
    expect(hiddenStates).toEqual([true, false, true]);
  });
});

describe("prescription data", () => {
  const values = { prescription_code: "", prescription_priority: "", prescription_doctor: undefined };
  test.each([
    [
      "with optional and required fields",
      { kivCode: 1, kivPriority: "2", kivDoctor: 2 },
      {},
      2,
      ["prescription_priority"],
    ],
    ["with hidden fields", { kivCode: 0, kivPriority: 0 }, {}, 0, []],
    ["with the clinic's own priorities", { kivCode: 2, kivPriority: 2 }, { kivPriorityOptions: "x" }, 1, []],
  ])("%s", (_case, prescriptionPolicy, more, expectedCount, errors) => {
    const { TM, view } = bookingForm({ settings: { prescriptionPolicy, ...more } });
    expect(TM.renderPrescriptionFields(view)).toBe(expectedCount);
    expect(view.find("#prescriptionContainer")?.classList.contains("qv-hide")).toBe(expectedCount === 0);
    // Compares only the names of the rejected fields, not their messages.
    expect(Object.keys(TM.validatePrescriptionFields(values))).toEqual(errors);
  });
});

describe("contacts for messages about the appointment", () => {
  // Phone is optional and email compulsory, so the live hint concerns only the phone and the
  // submit check only the email. The policy may be a number or a string.
  const settings = { addReservationAdditionalFields: { communicationPhone: 1, communicationEmail: "2" } };
  const countHints = () => document.querySelectorAll(".qv-deprecated-input-info").length;

  test("emptying a contact shows a hint if the profile contains one", () => {
    for (const [profile, expected] of [
      [{ phone: "+39" }, [1, 0]],
      [{}, [0, 0]],
    ] as const) {
      const { TM, view, type } = bookingForm({ settings, profile });
      TM.liveCommunicationReservationFieldCheck(view.el);
      const phone = view.find<HTMLInputElement>(".js-summary-communication-phone") as HTMLInputElement;
      // " " is empty after trimming and brings up the hint, and "+39 1" removes it. The space also
      // matters for &&: type returns it, and unlike "" it is truthy, so the count is evaluated.
      const hintCounts = [" ", "+39 1"].map((text) => type(phone, text) && countHints());
      expect(hintCounts).toEqual(expected);
    }
  });

  test("a form with an empty required contact cannot be submitted", () => {
    const { KIV, TM, view, type } = bookingForm({ settings });
    KIV.TM.scrollToElement = vi.fn();
    const errors = () => document.querySelectorAll(".qv-input-error").length;
    // One error and not two, because the phone is empty as well but optional.
    expect([TM.submitCommunicationReservationFieldCheck(), errors()]).toEqual([false, 1]);
    expect(KIV.TM.scrollToElement).toHaveBeenCalledTimes(1);
    type(view.find(".js-summary-communication-email") as HTMLInputElement, "a@b.example");
    expect([TM.submitCommunicationReservationFieldCheck(), errors()]).toEqual([true, 0]);
    // The email in this new form is empty, yet operators pass, because no contact is asked of
    // them.
    expect(bookingForm({ settings, isOperator: true }).TM.submitCommunicationReservationFieldCheck()).toBe(true);
  });
});
