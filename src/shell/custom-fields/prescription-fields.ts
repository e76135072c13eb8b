/*
 * Applies the clinic's prescription policy to a booking form in two steps: one method adjusts the
 * blocks on the page, the other reports empty inputs. Both ask the same `policy` function, so
 * display and validation follow one setting. Neither keeps state, so each call reads the policy
 * again.
 */
import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import type { View } from "../../screen/index.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import type { FieldErrors } from "../form-errors.ts";
import "./prescription-fields.hbs";
import "./prescription-fields-mobile.hbs";

export interface PrescriptionHelpers {
  /** Hides what the clinic does not ask for and marks what it demands. Answers how many fields are left. */
  renderPrescriptionFields(view: View): number;
  /** What is missing, by field name. */
  validatePrescriptionFields(values: Record<string, unknown>): FieldErrors;
}

type PolicyKey = "kivCode" | "kivPriority" | "kivDoctor" | "kivSummary";

/**
 * The texts are functions, so `t` runs when an error is built and not when the module loads.
 */
const missingTexts: [field: string, policy: PolicyKey, text: () => string][] = [
  ["prescription_code", "kivCode", () => t("Prescription Code Required")],
  ["prescription_priority", "kivPriority", () => t("Prescription Priority Required")],
  ["prescription_doctor", "kivDoctor", () => t("Prescription Doctor is Required")],
  ["prescription_summary", "kivSummary", () => t("Prescription Diagnosis Required")],
];

export function prescriptionHelpers(KIV: Kiv): PrescriptionHelpers {
  // Accepts any string because the key may come from a data attribute; the cast below does not
  // check it.
  const policy = (key: string): number => {
    // Clinics with priorities of their own ask for them elsewhere.
    if (key === "kivPriority" && !KIV.config.isPrescriptionPriorityConvenzionato()) return 0;
    return wholeNumber(KIV.config.getInstanceConfig("prescriptionPolicy")?.[key as PolicyKey]);
  };
  const { FIELD_INVISIBLE, FIELD_VISIBLE, FIELD_COMPULSORY } = KIV.constants;

  return {
    renderPrescriptionFields(view) {
      let shown = 0;
      for (const block of view.findAll("[data-prescription-config]")) {
        const asked = policy(block.dataset.prescriptionConfig ?? "");
        // A value that equals none of the three constants leaves the block unchanged and
        // uncounted.
        if (asked === FIELD_INVISIBLE) KIV.TM.hide(block);
        if (asked === FIELD_COMPULSORY) block.classList.add("qv-input-container--required");
        if (asked === FIELD_VISIBLE || asked === FIELD_COMPULSORY) shown += 1;
      }
      // A view without matching blocks also counts as 0, so the container is hidden then too.
      if (shown === 0) KIV.TM.hide(view.find("#prescriptionContainer"));
      return shown;
    },

    validatePrescriptionFields(values) {
      if (!KIV.config.isPrescriptionPriorityConvenzionato()) return {};
      // The test is for exactly "". A field that is absent from `values` is undefined and yields
      // no error.
      const missing = missingTexts.filter(([field, key]) => values[field] === "" && policy(key) === FIELD_COMPULSORY);
      return Object.fromEntries(missing.map(([field, , text]) => [field, text()]));
    },
  };
}
