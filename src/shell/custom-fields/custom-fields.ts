import type { Kiv } from "../../core/kiv.ts";
import { layOutDate } from "../../kit/inputs/date-layout.ts";
import { t } from "../../phrases/translator.ts";
import { loadRightTemplate, templateEngine, type View } from "../../screen/index.ts";
import { empty } from "../../utilities/emptiness.ts";
import {
  type AskedField,
  askedFields,
  datePattern,
  type FieldKeys,
  fieldData,
  fieldTypes,
  withPrefix,
} from "./field-settings.ts";
import "./summary-custom-fields.hbs";
import "./summary-custom-fields-mobile.hbs";

declare module "../../core/kiv.ts" {
  interface AppMembers {
    /** The upload controls of the booking form by field; `data` is null until a document is chosen. */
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

/** `multipleId` tells the forms of several appointments on one page apart. */
export interface CustomFieldHelpers {
  /** Draws the fields into the view, save uploads (see `showCustomUploadDocumentField`) and what the newer forms alone can ask. */
  showCustomReservationsFields(view: View, fieldKeys: FieldKeys, multipleId?: string | null): void;
  /** Lays dates out while they are typed. */
  initCustomReservationInputField(fieldKeys: FieldKeys, multipleId?: string | null): void;
  activateClickOnCustomFieldWithLinkDescription(fieldKeys: FieldKeys, multipleId?: string | null): void;
  showCustomUploadDocumentField(fieldKeys: FieldKeys): UploadField[];
  /** Titles of the compulsory fields that are missing, which the person is told as well; "" when there are none. */
  validateCustomReservationFields(fieldKeys: FieldKeys, multipleId?: string | null): string;
}

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

const fieldElement = (id: string) => document.getElementById(id) as Field | null;

function keepDigits(event: Event): void {
  const input = event.target;
  if (!(input instanceof HTMLInputElement) || !input.matches("[data-digits-only]")) return;
  // The browser would cut a copied number before its groups are joined.
  const digits = input.value.replace(/[^0-9]/g, "").slice(0, Number(input.dataset.digitsOnly) || undefined);
  if (digits !== input.value) input.value = digits;
}

function layOutWhileTyping(input: HTMLInputElement, parts: readonly ("d" | "m" | "Y")[]): void {
  let shown = input.value;
  input.addEventListener("input", () => {
    // Only while the text grows at its end: what is corrected or deleted must not be put back.
    const grows = input.value.length > shown.length && input.selectionStart === input.value.length;
    if (grows) input.value = layOutDate(input.value, parts);
    shown = input.value;
  });
}

export function customFieldHelpers(KIV: Kiv): CustomFieldHelpers {
  const isMissing = ({ key, type, properties }: AskedField, multipleId?: string | null): boolean => {
    const element = fieldElement(withPrefix(key, multipleId));
    switch (type) {
      case fieldTypes.input:
      case fieldTypes.textarea:
        return element !== null && element.value.trim() === "";
      case fieldTypes.select:
        // On phones the choice is made on a page of its own, and the element only repeats it.
        return KIV.config.isMobile() ? element?.textContent?.trim() === "" : !element?.value;
      case fieldTypes.date:
        return element !== null && element.value.length < (datePattern(properties)?.length ?? 0);
      case fieldTypes.upload: {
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
      const within = (id: string) => view.find(`[id="${withPrefix(id, multipleId)}"]`);
      const [container, list] = [within("custom_fields_container"), within("custom_fields")];
      const template = loadRightTemplate("summary-custom-fields");
      const fields = askedFields(KIV, fieldKeys).filter(({ type }) => type < fieldTypes.upload);
      if (!list || !template || fields.length === 0) return;
      if (KIV.TM.isHidden(container)) KIV.TM.show(container);
      // Appended as it is: what other fields hold already must not be drawn anew.
      for (const field of fields) list.insertAdjacentHTML("beforeend", template(fieldData(field, multipleId)));
      list.addEventListener("input", keepDigits);
    },

    initCustomReservationInputField(fieldKeys, multipleId) {
      for (const { key, type, properties } of askedFields(KIV, fieldKeys)) {
        const input = fieldElement(withPrefix(key, multipleId));
        const pattern = datePattern(properties);
        if (type === fieldTypes.date && pattern && input instanceof HTMLInputElement) {
          layOutWhileTyping(input, pattern.parts);
        }
      }
    },

    activateClickOnCustomFieldWithLinkDescription(fieldKeys, multipleId) {
      for (const field of askedFields(KIV, fieldKeys)) {
        const id = withPrefix(field.key, multipleId);
        const link = document.getElementById(`${id}_link`);
        if (!link || !fieldData(field).description_link) continue;
        // Assigned, not added: called again, it must not open and close at once.
        link.onclick = (event) => {
          event.preventDefault();
          const description = document.getElementById(`${id}_description`);
          KIV.TM.invertVisibility(description);
          link.setAttribute("aria-expanded", String(!description?.classList.contains("qv-hide")));
        };
      }
    },

    showCustomUploadDocumentField: (fieldKeys) =>
      askedFields(KIV, fieldKeys)
        .filter(({ type }) => type === fieldTypes.upload)
        .map(({ key, isCompulsory, properties: { description_title, description, label } }) => ({
          id: key,
          title: description_title,
          description,
          label,
          mandatory: isCompulsory,
        })),

    validateCustomReservationFields(fieldKeys, multipleId = null) {
      const missing = askedFields(KIV, fieldKeys)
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
