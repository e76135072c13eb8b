/*
 * Finds errors in form fields and shows or removes them in the page. The checks return messages by
 * field name, where an empty object means that there is no error, and `markErrors` takes such an
 * object. There are two separate ways of marking: `clearFormErrors` removes what `markError` has
 * added, whereas a mark from `markField` goes away when `markField` is called again with `valid`
 * set to true.
 */
import { t } from "../translations/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { validator } from "../utilities/validator.ts";
import { type ElementOrSelector, getElements } from "./element-helpers.ts";

/** Error messages by field name. */
export type FieldErrors = Record<string, string>;

export interface FormErrorHelpers {
  clearFormErrors(container?: ElementOrSelector): void;
  markError(fieldName: string, message: string, container?: ElementOrSelector): void;
  markErrors(errors: FieldErrors, container?: ElementOrSelector): void;
  /**
   * Marks a field as invalid and shows a message below, or removes both if `valid` is true. `level` selects the marked
   * element: undefined for `element`, 0 for its parent, 1 for its grandparent. `kind` is 0 for errors and 1 for hints.
   */
  markField(element: Element, message: string, level: 0 | 1 | undefined, valid: boolean, kind: 0 | 1): void;
  checkFormRequiredFields(form: HTMLElement): Promise<FieldErrors>;
  validationErrorToString(errors: FieldErrors): string;
  validateEmail(input: HTMLInputElement): FieldErrors;
  _validateEmail(text: string): FieldErrors;
  checkEmailValidationAndConfirm(input: HTMLInputElement, confirmation: HTMLInputElement): FieldErrors;
}

type FormFieldElement = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/**
 * Shared by all forms of the app, so that each message gets its own id ("field-error-1", then
 * "field-error-2") and the ARIA attributes point to exactly one message.
 */
let lastErrorNumber = 0;

/** Lets screen readers read the message with the field, until `clearFormErrors` is called. */
export function linkErrorToField(field: Element, messageId: string): void {
  field.setAttribute("aria-invalid", "true");
  field.setAttribute("aria-errormessage", messageId);
  field.setAttribute("aria-describedby", messageId);
}

const getContainersOrBody = (container: ElementOrSelector) =>
  container === undefined ? [document.body] : getElements(container);

function clearFormErrors(container?: ElementOrSelector): void {
  // The container may be a form itself or an element around forms. An element inside a form is
  // neither, so nothing is cleared for it.
  const forms = getContainersOrBody(container).flatMap((element) =>
    element.matches("form") ? [element] : [...element.querySelectorAll("form")],
  );
  for (const form of forms) {
    // Must run before the class "error" is removed below. The messages carry that class too, and
    // this selector would no longer find them.
    for (const message of form.querySelectorAll(".help-inline.error")) message.remove();
    for (const markedElement of form.querySelectorAll(".error, .has-error"))
      markedElement.classList.remove("error", "has-error");
    // Requires both attributes, so a field that other code has marked with `aria-invalid` alone
    // keeps its mark.
    for (const field of form.querySelectorAll("[aria-invalid][aria-errormessage]")) {
      for (const name of ["aria-invalid", "aria-errormessage", "aria-describedby"]) field.removeAttribute(name);
    }
  }
}

function markError(fieldName: string, message: string, container?: ElementOrSelector): void {
  for (const root of getContainersOrBody(container)) {
    // Compares the names in code instead of putting `fieldName` into the selector, so that names
    // with brackets or quotes need no escaping.
    for (const field of root.querySelectorAll("[name]")) {
      const block = field.parentElement;
      // Marks only fields that are direct children of a `div`, and skips others silently. If
      // several fields share the name, each gets its own message.
      if (field.getAttribute("name") !== fieldName || block?.tagName !== "DIV") continue;
      const text = document.createElement("span");
      text.className = "help-inline error";
      text.id = `field-error-${++lastErrorNumber}`;
      // Inserts the message as plain text, so markup in it would be shown literally.
      text.textContent = message;
      block.append(text);
      block.classList.add("error");
      linkErrorToField(field, text.id);
    }
  }
}

const getEmailErrors = (name: string, text: string): FieldErrors =>
  validator.isEmail(text) ? {} : { [name]: t("A Valid Email is Required") };

export const createFormErrorHelpers = (): FormErrorHelpers => ({
  clearFormErrors,
  markError,
  markErrors(errors, container) {
    for (const [name, message] of Object.entries(errors)) markError(name, message, container);
  },
  markField(element, message, level, valid, kind) {
    const parent = level === undefined ? element : element.parentElement;
    const target = level === 1 ? parent?.parentElement : parent;
    // The chosen ancestor may not exist, for example for a detached element. Then nothing changes.
    if (!target) return;
    const messageClass = kind === 0 ? "qv-input-error" : "qv-deprecated-input-info";
    // Removes the previous message first, so that repeated calls replace it instead of adding
    // another. Looks only at the element directly after the target, and only for a message of the
    // same kind.
    if (target.nextElementSibling?.classList.contains(messageClass)) target.nextElementSibling.remove();
    target.classList.toggle("qv-deprecated-input--validation-error", !valid);
    if (valid) return;
    const text = document.createElement("span");
    text.className = messageClass;
    text.innerHTML = message;
    target.after(text);
  },
  async checkFormRequiredFields(form) {
    const missing = [...form.querySelectorAll<FormFieldElement>("[required]")].filter((field) => empty(field.value));
    // The text comes from the field's `data-validation-error` attribute. Without one, the field is
    // still reported, with an empty message, so callers should test for the key and not for the
    // text. Fields with the same name share one entry.
    return Object.fromEntries(missing.map((field) => [field.name, field.dataset.validationError ?? ""]));
  },
  // Ends each message with a line break: two errors "A" and "B" give "A<br/>B<br/>", and no errors
  // give an empty string.
  validationErrorToString: (errors) =>
    Object.values(errors)
      .map((message) => `${message}<br/>`)
      .join(""),
  validateEmail: (input) => getEmailErrors(input.name, input.value),
  // There is no field here to take a name from, so the error is stored under the fixed key
  // "email".
  _validateEmail: (text) => getEmailErrors("email", text),
  checkEmailValidationAndConfirm(input, confirmation) {
    const fields = [input, confirmation];
    if (fields.every((field) => field.value === "")) return {};
    if (input.value !== confirmation.value) {
      return Object.fromEntries(fields.map((field) => [field.name, t("Dossier Emails Match")]));
    }
    return Object.assign({}, ...fields.map((field) => getEmailErrors(field.name, field.value)));
  },
});
