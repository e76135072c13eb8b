import type { Kiv } from "../../core/kiv.ts";
import type { View } from "../../framework/index.ts";
import { t } from "../../translations/translator.ts";
import { toInteger } from "../../utilities/numbers.ts";
import type { FieldErrors } from "../form-errors.ts";
import "./prescription-fields.hbs";
import "./prescription-fields-mobile.hbs";

export interface PrescriptionHelpers {
  /**
   * Hides the fields that the clinic does not need, and marks the required ones. Returns the number of visible fields.
   */
  renderPrescriptionFields(view: View): number;
  /**
   * Returns errors for required values that are missing, by field name. Checks nothing if the clinic has its own list
   * of priorities.
   */
  validatePrescriptionFields(values: Record<string, unknown>): FieldErrors;
}

type PrescriptionFieldKey = "kivCode" | "kivPriority" | "kivDoctor" | "kivSummary";

const REQUIRED_FIELD_TEXTS: [field: string, key: PrescriptionFieldKey, text: () => string][] = [
  ["prescription_code", "kivCode", () => t("Prescription Code Required")],
  ["prescription_priority", "kivPriority", () => t("Prescription Priority Required")],
  ["prescription_doctor", "kivDoctor", () => t("Prescription Doctor is Required")],
  ["prescription_summary", "kivSummary", () => t("Prescription Diagnosis Required")],
];

export function createPrescriptionHelpers(KIV: Kiv): PrescriptionHelpers {
  const getPolicy = (key: string): number => {
    // Hides the priority if the clinic has its own list of priorities, because another field asks for it.
    if (key === "kivPriority" && !KIV.config.isPrescriptionPriorityConvenzionato()) return 0;
    return toInteger(KIV.config.getInstanceConfig("prescriptionPolicy")?.[key as PrescriptionFieldKey]);
  };
  const { FIELD_INVISIBLE, FIELD_VISIBLE, FIELD_COMPULSORY } = KIV.constants;

  return {
    renderPrescriptionFields(view) {
      let visibleCount = 0;
      for (const block of view.findAll("[data-prescription-config]")) {
        const fieldPolicy = getPolicy(block.dataset.prescriptionConfig ?? "");
        if (fieldPolicy === FIELD_INVISIBLE) KIV.TM.hide(block);
        if (fieldPolicy === FIELD_COMPULSORY) block.classList.add("qv-input-container--required");
        if (fieldPolicy === FIELD_VISIBLE || fieldPolicy === FIELD_COMPULSORY) visibleCount += 1;
      }
      if (visibleCount === 0) KIV.TM.hide(view.find("#prescriptionContainer"));
      return visibleCount;
    },

    validatePrescriptionFields(values) {
      if (!KIV.config.isPrescriptionPriorityConvenzionato()) return {};
      const missing = REQUIRED_FIELD_TEXTS.filter(
        ([field, key]) => values[field] === "" && getPolicy(key) === FIELD_COMPULSORY,
      );
      return Object.fromEntries(missing.map(([field, , text]) => [field, text()]));
    },
  };
}
