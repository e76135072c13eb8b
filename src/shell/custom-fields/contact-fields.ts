import type { Kiv } from "../../core/kiv.ts";
import { t } from "../../phrases/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import { focusError } from "../focus-error.ts";
import { tieError } from "../form-errors.ts";

/** The contacts on which a patient wants to hear of this appointment. */
export interface ContactHelpers {
  /** Says what follows when the patient empties a contact that the profile has. */
  liveCommunicationReservationFieldCheck(form: HTMLElement): void;
  /** Marks the compulsory contacts that are missing; true when there are none. */
  submitCommunicationReservationFieldCheck(): boolean;
}

const contacts = [
  { policy: "communicationPhone", input: ".js-summary-communication-phone", profile: "phone" },
  { policy: "communicationEmail", input: ".js-summary-communication-email", profile: "email" },
] as const;

const MOBILE_HEADER_PX = 50;

export function contactHelpers(KIV: Kiv): ContactHelpers {
  /** Operators book for somebody whose contacts they may not know. */
  const asked = (policy: number) => {
    const setting = KIV.config.getInstanceConfig("addReservationAdditionalFields");
    if (!setting || KIV.isAdminLoggedIn()) return [];
    return contacts.filter((contact) => wholeNumber(setting[contact.policy]) === policy);
  };
  const { FIELD_VISIBLE, FIELD_COMPULSORY } = KIV.constants;

  return {
    liveCommunicationReservationFieldCheck(form) {
      for (const contact of asked(FIELD_VISIBLE)) {
        const input = form.querySelector<HTMLInputElement>(contact.input);
        if (!input || empty(KIV.getLoggedUserDataField(contact.profile))) continue;
        input.addEventListener("input", () => {
          KIV.TM.markField(input, t("Kiv Specify Contact Info"), 0, input.value.trim() !== "", 1);
        });
      }
    },

    submitCommunicationReservationFieldCheck() {
      const missing: HTMLInputElement[] = [];
      for (const contact of asked(FIELD_COMPULSORY)) {
        const input = document.querySelector<HTMLInputElement>(contact.input);
        if (!input) continue;
        const isFilled = !empty(input.value.trim());
        KIV.TM.markField(input, t("Kiv Specify Contact Mandatory"), 0, isFilled, 0);
        if (isFilled) continue;
        missing.push(input);
        const message = input.parentElement?.nextElementSibling;
        if (!message) continue;
        message.id = `${contact.policy}-error`;
        tieError(input, message.id);
      }
      const container = document.querySelector(".js-summary-communication-container");
      if (missing.length > 0 && container) {
        // On a desktop the header stays at the upper edge and would cover the field.
        const header = KIV.config.isMobile() ? MOBILE_HEADER_PX : (KIV.headerRegion?.el.offsetHeight ?? 0);
        KIV.TM.scrollToElement(container, header);
      }
      focusError(missing[0]);
      return missing.length === 0;
    },
  };
}
