import { t } from "../phrases/translator.ts";
import { empty } from "../utilities/emptiness.ts";
import { validator } from "../utilities/validator.ts";
import { elementsOf, type Target } from "./elements.ts";

/** Field name → message for the patient. */
export type FieldErrors = Record<string, string>;

export interface FormErrorHelpers {
  clearFormErrors(container?: Target): void;
  markError(fieldName: string, message: string, container?: Target): void;
  markErrors(errors: FieldErrors, container?: Target): void;
  /** `level`: none marks the element itself, 0 its parent, 1 its grandparent; `kind`: 0 an error, 1 a hint. */
  markField(element: Element, message: string, level: 0 | 1 | undefined, valid: boolean, kind: 0 | 1): void;
  checkFormRequiredFields(form: HTMLElement): Promise<FieldErrors>;
  validationErrorToString(errors: FieldErrors): string;
  validateEmail(input: HTMLInputElement): FieldErrors;
  _validateEmail(text: string): FieldErrors;
  checkEmailValidationAndConfirm(input: HTMLInputElement, confirmation: HTMLInputElement): FieldErrors;
}

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

let errorCount = 0;

/** Lets a screen reader tell the message with the field, until `clearFormErrors`. */
export function tieError(field: Element, messageId: string): void {
  field.setAttribute("aria-invalid", "true");
  field.setAttribute("aria-errormessage", messageId);
  field.setAttribute("aria-describedby", messageId);
}

const within = (container: Target) => (container === undefined ? [document.body] : elementsOf(container));

function clearFormErrors(container?: Target): void {
  const forms = within(container).flatMap((element) =>
    element.matches("form") ? [element] : [...element.querySelectorAll("form")],
  );
  for (const form of forms) {
    for (const message of form.querySelectorAll(".help-inline.error")) message.remove();
    for (const marked of form.querySelectorAll(".error, .has-error")) marked.classList.remove("error", "has-error");
    for (const field of form.querySelectorAll("[aria-invalid][aria-errormessage]")) {
      for (const name of ["aria-invalid", "aria-errormessage", "aria-describedby"]) field.removeAttribute(name);
    }
  }
}

function markError(fieldName: string, message: string, container?: Target): void {
  for (const root of within(container)) {
    for (const field of root.querySelectorAll("[name]")) {
      const block = field.parentElement;
      if (field.getAttribute("name") !== fieldName || block?.tagName !== "DIV") continue;
      const text = document.createElement("span");
      text.className = "help-inline error";
      text.id = `field-error-${++errorCount}`;
      text.textContent = message;
      block.append(text);
      block.classList.add("error");
      tieError(field, text.id);
    }
  }
}

const emailError = (name: string, text: string): FieldErrors =>
  validator.isEmail(text) ? {} : { [name]: t("A Valid Email is Required") };

export const formErrorHelpers = (): FormErrorHelpers => ({
  clearFormErrors,
  markError,
  markErrors(errors, container) {
    for (const [name, message] of Object.entries(errors)) markError(name, message, container);
  },
  markField(element, message, level, valid, kind) {
    const parent = level === undefined ? element : element.parentElement;
    const target = level === 1 ? parent?.parentElement : parent;
    if (!target) return;
    const messageClass = kind === 0 ? "qv-input-error" : "qv-deprecated-input-info";
    if (target.nextElementSibling?.classList.contains(messageClass)) target.nextElementSibling.remove();
    target.classList.toggle("qv-deprecated-input--validation-error", !valid);
    if (valid) return;
    const text = document.createElement("span");
    text.className = messageClass;
    text.innerHTML = message;
    target.after(text);
  },
  async checkFormRequiredFields(form) {
    const missing = [...form.querySelectorAll<Field>("[required]")].filter((field) => empty(field.value));
    return Object.fromEntries(missing.map((field) => [field.name, field.dataset.validationError ?? ""]));
  },
  validationErrorToString: (errors) =>
    Object.values(errors)
      .map((message) => `${message}<br/>`)
      .join(""),
  validateEmail: (input) => emailError(input.name, input.value),
  _validateEmail: (text) => emailError("email", text),
  checkEmailValidationAndConfirm(input, confirmation) {
    const fields = [input, confirmation];
    if (fields.every((field) => field.value === "")) return {};
    if (input.value !== confirmation.value) {
      return Object.fromEntries(fields.map((field) => [field.name, t("Dossier Emails Match")]));
    }
    return Object.assign({}, ...fields.map((field) => emailError(field.name, field.value)));
  },
});
