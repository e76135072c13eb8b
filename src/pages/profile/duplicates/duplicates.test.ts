/*
 * Runs the duplicate check that precedes a registration against canned answers of the clinic, and
 * covers the parsing of the patient list for staff. `createClinic` builds a fake page around one
 * response, and its dialog handler plays the visitor by clicking one button or closing the dialog.
 * The tests then read the recorded page changes, stored values, field errors, alerts and refusal
 * reasons. A check that resolves with data lets the registration continue, and one that resolves
 * with undefined stops it.
 */
import { expect, it, vi } from "vitest";
import { createRequestContext } from "../../../core/page/request-context.ts";
import { fakeKiv } from "../../../core/testing.ts";
import type { View } from "../../../framework/index.ts";
import { checkDuplicatesBeforeRegistration, getSimilarPatients, parseDuplicateCheckResult } from "./index.ts";

const filledData = { fname: "Anna", email: "anna@clinic.example", password: "Secret1" };
/**
 * The empty `city` shows whether empty values are sent: they stay for a new person, but must be
 * dropped for a patient whom the clinic knows.
 */
const data = { ...filledData, city: "" };

/** Creates a clinic that sends this response. `clickedAction` is the button that the visitor clicks in a dialog. */
function createClinic(response: object, { allowsFamilies = true, clickedAction = "", idnumber = "" } = {}) {
  const [alert, changePage, setStoredValues, showErrors] = [vi.fn(), vi.fn(), vi.fn(), vi.fn()];
  const dialogTexts: string[] = [];
  const KIV = fakeKiv({
    // Every request gets the same response, so a test describes exactly one answer of the clinic.
    ajaxRest: async () => response,
    getDbName: () => "demo",
    getLoggedUserId: () => undefined,
    changePage,
    config: { allowFamilies: () => allowsFamilies, isSettingOn: () => true },
    localStorage: { get: () => undefined, set: setStoredValues },
  });
  let currentDialog: View | undefined;
  KIV.commands.setHandlers({
    "KIV:alert": alert,
    "KIV:dialog:show": (view) => {
      // Dialogs are answered as soon as they are shown, so a test only has to await the check. The
      // text is read before the click, because the click may destroy the dialog.
      currentDialog = (view as View).render();
      dialogTexts.push(currentDialog.el.querySelector(".modal-body")?.textContent?.trim() ?? "");
      const button = currentDialog.el.querySelector<HTMLElement>(`[data-action="${clickedAction}"]`);
      // With the default `clickedAction` of "" no button is expected to match, and the dialog is
      // destroyed as if the visitor had closed it.
      if (button) button.click();
      else currentDialog.destroy();
    },
    "KIV:dialog:destroy": () => currentDialog?.destroy(),
  });
  const refusalReasons: string[] = [];
  const form = { values: {}, showErrors, markSaved: vi.fn(), clearPassword: vi.fn(), sendAgain: vi.fn() };
  const requestContext = createRequestContext(KIV, { subjectName: "" });
  // The document number is added only on request, so that the exact comparisons in the other tests
  // do not have to list it.
  const sentData = idnumber ? { ...data, idnumber } : data;
  const checkDuplicates = () =>
    checkDuplicatesBeforeRegistration(KIV, sentData, form, (reason) => refusalReasons.push(reason), requestContext);
  return {
    checkDuplicates,
    alert,
    changePage,
    setStoredValues,
    showErrors,
    dialogTexts,
    refusalReasons,
  };
}

const profileAnchor = { anchor: { page: "profile" } };
const createMatchResponse = (text: string, msg?: string) => ({ result: "OK", return: text, msg });

// "s###17|" is parsed into the code "s" and the details "17" and "". The empty second detail means
// that there is no account, so the registration continues with 17 as `userid`.
it.each([
  ["no similar patient", "", data],
  [
    "a patient without an account, and sends no empty values for this patient",
    "s###17|",
    { ...filledData, userid: "17" },
  ],
])("continues the registration if the clinic finds %s", async (_, text, expected) => {
  expect(await createClinic(createMatchResponse(text)).checkDuplicates()).toEqual(expected);
});

// Here the second detail is filled, as in "s###17|You are known", so a dialog opens instead. In
// the "c" rows the first detail is the contact, which has to be encoded in the route: "@" becomes
// "%40".
it.each([
  [
    "the visitor's account, 'Recover password' opens the password recovery",
    "s###17|You are known",
    "ok",
    ["login", "login/forgot", profileAnchor],
  ],
  ["the visitor's account, 'Cancel' opens no other page", "s###17|You are known", "ko", undefined],
  [
    "another account with this contact, the password recovery opens with the contact",
    "c###anna@clinic.example|Add a relative",
    "recover",
    ["login", "login/forgot/username/anna%40clinic.example", profileAnchor],
  ],
  [
    "another account with this contact, the visitor can sign in there and be added to the family",
    "c###anna@clinic.example|Add a relative",
    "add",
    ["login", null, { anchor: { page: "search" } }],
  ],
  [
    "an account that cannot have family members, the password recovery opens with the contact",
    "c###anna@clinic.example|FORGOT_PASSWORD",
    "recover",
    ["login", "login/forgot/username/anna%40clinic.example", profileAnchor],
  ],
  [
    "another account with this contact, closing the dialog opens no other page",
    "c###anna@clinic.example|Add a relative",
    "",
    undefined,
  ],
])("if the clinic finds %s", async (_, text, clickedAction, expectedPage) => {
  const page = createClinic(createMatchResponse(text), { clickedAction });
  expect(await page.checkDuplicates()).toBeUndefined();
  // Comparing the whole list of calls also catches a second page change, or one after a cancelled
  // dialog.
  expect(page.changePage.mock.calls).toEqual(expectedPage ? [expectedPage] : []);
  // The refusal is reported exactly once, whatever the visitor chooses in the dialog.
  expect(page.refusalReasons).toEqual(["User duplicate"]);
});

it("saves the new family member for the sign-in, without the password", async () => {
  const page = createClinic(createMatchResponse("c###anna@clinic.example|Add a relative"), { clickedAction: "add" });
  await page.checkDuplicates();
  const holderEmail = "anna@clinic.example";
  // `accountHolderLogin` is the contact from the clinic's answer, here equal to the typed email.
  // `savedAt` depends on the clock, so only its type is compared.
  expect(page.setStoredValues.mock.calls).toEqual([
    [
      "familyToAdd",
      { fname: "Anna", email: holderEmail, city: "", savedAt: expect.any(Number), accountHolderLogin: holderEmail },
    ],
  ]);
});

it("opens the sign-in with the known document number if the visitor confirms the account", async () => {
  // "q###" carries no details, so the number can only come from the data that the visitor has
  // typed. Without a document number the same answer ends in an error message, as a later test
  // shows.
  const page = createClinic(createMatchResponse("q###"), { clickedAction: "signIn", idnumber: "SRUTNB30Z45R996S" });
  await page.checkDuplicates();
  expect(page.setStoredValues.mock.calls).toEqual([["forgotPasswordOptions", { phone: "SRUTNB30Z45R996S" }]]);
  expect(page.changePage.mock.calls).toEqual([["login", null, { anchor: { page: "search" } }]]);
});

it("does not offer to add a family member if the clinic has no families", async () => {
  const page = createClinic(createMatchResponse("c###anna@clinic.example|Add a relative"), { allowsFamilies: false });
  await page.checkDuplicates();
  // `textContent` joins the contact and the message without a space. The text must not contain
  // "Add a relative" from the answer.
  expect(page.dialogTexts).toEqual(["anna@clinic.exampleAddress already exist"]);
});

// The second row expects `phone` although the sent data contain no phone number, so the field has
// to follow from the contact in the answer.
it.each([
  ["anna@clinic.example", "email"],
  ["+393205551001", "phone"],
])("marks the field with %s, which belongs to another account", async (contact, field) => {
  const page = createClinic(createMatchResponse(`c###${contact}|Add a relative`), { clickedAction: "change" });
  await page.checkDuplicates();
  expect(page.showErrors.mock.calls).toEqual([[{ [field]: "Kiv Contact Of Another Account" }]]);
});

// The texts come from different sources. "sp" has a second detail, which takes precedence over the
// message of the response, while "q" has a text of its own. "no separator" becomes a code that
// matches no known kind, so the message of the response is shown.
it.each([
  ["the visitor is somebody's family member", "sp###17|Known as a relative", "Known as a relative"],
  ["a value that must be unique belongs to another patient", "q###", "User Signup Unique Matching"],
  ["there are similar patients", "w###", "From the platform"],
  ["the result of the check cannot be read", "no separator", "From the platform"],
])("stops the registration with a message if %s", async (_, text, msg) => {
  const page = createClinic(createMatchResponse(text, "From the platform"));
  expect(await page.checkDuplicates()).toBeUndefined();
  expect(page.alert).toHaveBeenCalledWith({ type: "danger", msg });
});

it("marks refused fields, or shows a general error if there are none", async () => {
  const exception = "VELQUIN_VALIDATION_ERROR";
  // For refused fields `return` is an object with one text per field instead of the usual match
  // text. The reason lists the field names only, without their values.
  const clinicWithFieldErrors = createClinic({ result: "ERROR", exception, msg: "Look", return: { fname: "Missing" } });
  await clinicWithFieldErrors.checkDuplicates();
  expect(clinicWithFieldErrors.showErrors).toHaveBeenCalledWith({ fname: "Missing" }, "Look");
  expect(clinicWithFieldErrors.refusalReasons).toEqual(["Invalid fields: fname"]);
  // Without an exception, a message or fields there is nothing to mark, so the general error
  // appears as an alert.
  const clinicWithoutDetails = createClinic({ result: "ERROR" });
  await clinicWithoutDetails.checkDuplicates();
  expect(clinicWithoutDetails.alert).toHaveBeenCalledWith(
    expect.objectContaining({ type: "danger", msg: "Something Went Wrong" }),
  );
});

// The empty item between the two bars is dropped, which leaves patients 7 and 8. `canBeParent` is
// read from the raw markup, where the class name is still present, and the comparison ignores
// upper and lower case. Sanitizing first would lose this mark together with the attributes.
it("removes all HTML except formatting from the list of patients", () => {
  const match = parseDuplicateCheckResult(
    'w###7@@@<b class="addparentenabled" onclick="x()">Anna</b><img src=x>||8@@@Leo',
  );
  expect(match && getSimilarPatients(match)).toEqual([
    { id: "7", description: "<b>Anna</b>", canBeParent: true },
    { id: "8", description: "Leo", canBeParent: false },
  ]);
  // Other kinds of matches give undefined rather than an empty list, so a caller can tell them
  // from a match without patients.
  expect(getSimilarPatients({ code: "c", details: [] })).toBeUndefined();
});
