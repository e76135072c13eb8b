import type { Kiv } from "../../core/kiv.ts";
import { loadRightTemplate, templateEngine, type View } from "../../framework/index.ts";
import { formatTypedDate } from "../../kit/inputs/typed-date.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import {
  FIELD_TYPES,
  getDateFieldFormat,
  getFieldElementId,
  getRequestedFields,
  getTemplateData,
  type RequestedField,
  type ServiceCustomFieldKeys,
} from "./field-settings.ts";
import "./summary-custom-fields.hbs";
import "./summary-custom-fields-mobile.hbs";

declare module "../../core/kiv.ts" {
  interface AppMembers {
    /** Upload fields of the booking form, by field key. `data` is null until a document has been chosen. */
    CustomFieldUploadWidget?: Record<string, { data: unknown } | undefined>;
  }
}

export interface UploadField {
  id: string;
  title?: string;
  description?: string;
  label?: string;
  mandatory: boolean;
}

/** `multipleId` distinguishes the forms of several appointments on one page. */
export interface CustomFieldHelpers {
  /**
   * Renders the fields into the view. Leaves out uploads (see `showCustomUploadDocumentField`) and field types that
   * templates do not support.
   */
  showCustomReservationsFields(view: View, fieldKeys: ServiceCustomFieldKeys, multipleId?: string | null): void;
  /** Formats dates while the patient is typing. */
  initCustomReservationInputField(fieldKeys: ServiceCustomFieldKeys, multipleId?: string | null): void;
  activateClickOnCustomFieldWithLinkDescription(fieldKeys: ServiceCustomFieldKeys, multipleId?: string | null): void;
  showCustomUploadDocumentField(fieldKeys: ServiceCustomFieldKeys): UploadField[];
  /**
   * Shows an alert with the titles of required fields that are empty, and returns these titles, or "" if none is
   * missing.
   */
  validateCustomReservationFields(fieldKeys: ServiceCustomFieldKeys, multipleId?: string | null): string;
}

type FormFieldElement = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const findFieldElement = (id: string) => document.getElementById(id) as FormFieldElement | null;

function enforceDigitsAndLength(event: Event): void {
  const input = event.target;
  if (!(input instanceof HTMLInputElement) || !input.matches("[data-digits-only]")) return;
  // Shortens pasted numbers here, because `maxlength` would cut them before their spaces are removed.
  const digits = input.value.replace(/[^0-9]/g, "").slice(0, Number(input.dataset.digitsOnly) || undefined);
  if (digits !== input.value) input.value = digits;
}

function formatDateWhileTyping(input: HTMLInputElement, parts: readonly ("d" | "m" | "Y")[]): void {
  let previousText = input.value;
  input.addEventListener("input", () => {
    // Formats only text that is added at the end. Otherwise deleted or corrected characters would come back.
    const isAppending = input.value.length > previousText.length && input.selectionStart === input.value.length;
    if (isAppending) input.value = formatTypedDate(input.value, parts);
    previousText = input.value;
  });
}

export function createCustomFieldHelpers(KIV: Kiv): CustomFieldHelpers {
  const isMissing = ({ key, type, properties }: RequestedField, multipleId?: string | null): boolean => {
    const element = findFieldElement(getFieldElementId(key, multipleId));
    switch (type) {
      case FIELD_TYPES.input:
      case FIELD_TYPES.textarea:
        return element !== null && element.value.trim() === "";
      case FIELD_TYPES.select:
        // On phones, the options are on a nested page, and this element only shows the selected text.
        return KIV.config.isMobile() ? element?.textContent?.trim() === "" : !element?.value;
      case FIELD_TYPES.date:
        return element !== null && element.value.length < (getDateFieldFormat(properties)?.length ?? 0);
      case FIELD_TYPES.upload: {
        const uploads = KIV.CustomFieldUploadWidget;
        if (KIV.isAdminLoggedIn() || multipleId || !uploads || empty(uploads)) return false;
        return (uploads[key]?.data ?? null) === null;
      }
      default:
        return false;
    }
  };

  return {
    showCustomReservationsFields(view, fieldKeys, multipleId) {
      const findInView = (id: string) => view.find(`[id="${getFieldElementId(id, multipleId)}"]`);
      const [container, list] = [findInView("custom_fields_container"), findInView("custom_fields")];
      const template = loadRightTemplate("summary-custom-fields");
      const fields = getRequestedFields(KIV, fieldKeys).filter(({ type }) => type < FIELD_TYPES.upload);
      if (!list || !template || fields.length === 0) return;
      if (KIV.TM.isHidden(container)) KIV.TM.show(container);
      // Appends HTML, because rendering the list again would delete typed values.
      for (const field of fields) list.insertAdjacentHTML("beforeend", template(getTemplateData(field, multipleId)));
      list.addEventListener("input", enforceDigitsAndLength);
    },

    initCustomReservationInputField(fieldKeys, multipleId) {
      for (const { key, type, properties } of getRequestedFields(KIV, fieldKeys)) {
        const input = findFieldElement(getFieldElementId(key, multipleId));
        const format = getDateFieldFormat(properties);
        if (type === FIELD_TYPES.date && format && input instanceof HTMLInputElement) {
          formatDateWhileTyping(input, format.parts);
        }
      }
    },

    activateClickOnCustomFieldWithLinkDescription(fieldKeys, multipleId) {
      for (const field of getRequestedFields(KIV, fieldKeys)) {
        const id = getFieldElementId(field.key, multipleId);
        const link = document.getElementById(`${id}_link`);
        if (!link || !getTemplateData(field).description_link) continue;
        // Replaces the click handler, because a second one would close the description again at once.
        link.onclick = (event) => {
          event.preventDefault();
          const description = document.getElementById(`${id}_description`);
          KIV.TM.invertVisibility(description);
          link.setAttribute("aria-expanded", String(!description?.classList.contains("qv-hide")));
        };
      }
    },

    showCustomUploadDocumentField: (fieldKeys) =>
      getRequestedFields(KIV, fieldKeys)
        .filter(({ type }) => type === FIELD_TYPES.upload)
        .map(({ key, isCompulsory, properties: { description_title, description, label } }) => ({
          id: key,
          title: description_title,
          description,
          label,
          mandatory: isCompulsory,
        })),

    validateCustomReservationFields(fieldKeys, multipleId = null) {
      const missing = getRequestedFields(KIV, fieldKeys)
        .filter((field) => field.isCompulsory && isMissing(field, multipleId))
        .map(({ properties }) => properties.description_title ?? "")
        .join(", ");
      if (missing) {
        const titles = templateEngine.escapeExpression(missing);
        KIV.execute("KIV:alert", { type: "danger", msg: `${t("Appointment Mandatory Additional Info")} ${titles}` });
      }
      return missing;
    },
  };
}
