import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";
import { focusInvalidField } from "../focus-invalid-field.ts";
import { linkErrorToField } from "../form-errors.ts";

/**
 * Functions for the fields with the email address and phone number to which a patient wants messages about this
 * appointment.
 */
export interface ContactHelpers {
  /** Shows a hint when the patient empties a contact that is stored in the profile. */
  liveCommunicationReservationFieldCheck(form: HTMLElement): void;
  /** Marks required contacts that are empty. Returns true if none is missing. */
  submitCommunicationReservationFieldCheck(): boolean;
}

const CONTACT_FIELDS = [
  { policy: "communicationPhone", input: ".js-summary-communication-phone", profile: "phone" },
  { policy: "communicationEmail", input: ".js-summary-communication-email", profile: "email" },
] as const;

const MOBILE_HEADER_HEIGHT_PX = 50;

export function createContactHelpers(KIV: Kiv): ContactHelpers {
  /** Returns the contact fields with this policy, and none for staff, who may not know the patient's contacts. */
  const getContactFields = (policy: number) => {
    const setting = KIV.config.getInstanceConfig("addReservationAdditionalFields");
    if (!setting || KIV.isAdminLoggedIn()) return [];
    return CONTACT_FIELDS.filter((contact) => toInteger(setting[contact.policy]) === policy);
  };
  const { FIELD_VISIBLE, FIELD_COMPULSORY } = KIV.constants;

  return {
    liveCommunicationReservationFieldCheck(form) {
      for (const contact of getContactFields(FIELD_VISIBLE)) {
        const input = form.querySelector<HTMLInputElement>(contact.input);
        if (!input || empty(KIV.getLoggedUserDataField(contact.profile))) continue;
        input.addEventListener("input", () => {
          KIV.TM.markField(input, t("Kiv Specify Contact Info"), 0, input.value.trim() !== "", 1);
        });
      }
    },

    submitCommunicationReservationFieldCheck() {
      const missing: HTMLInputElement[] = [];
      for (const contact of getContactFields(FIELD_COMPULSORY)) {
        const input = document.querySelector<HTMLInputElement>(contact.input);
        if (!input) continue;
        const isFilled = !empty(input.value.trim());
        KIV.TM.markField(input, t("Kiv Specify Contact Mandatory"), 0, isFilled, 0);
        if (isFilled) continue;
        missing.push(input);
        const message = input.parentElement?.nextElementSibling;
        if (!message) continue;
        message.id = `${contact.policy}-error`;
        linkErrorToField(input, message.id);
      }
      const container = document.querySelector(".js-summary-communication-container");
      if (missing.length > 0 && container) {
        // Leaves room for the header, which would cover the field.
        const header = KIV.config.isMobile() ? MOBILE_HEADER_HEIGHT_PX : (KIV.headerRegion?.el.offsetHeight ?? 0);
        KIV.TM.scrollToElement(container, header);
      }
      focusInvalidField(missing[0]);
      return missing.length === 0;
    },
  };
}
