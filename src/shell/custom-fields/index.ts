import { faChevronRight, faQuestionCircle } from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../core/kiv.ts";
import { registerIcons } from "../icons.ts";
import type { TemplateModule } from "../page-helpers.ts";
import { type ContactHelpers, contactHelpers } from "./contact-fields.ts";
import { type CustomFieldHelpers, customFieldHelpers } from "./custom-fields.ts";
import { type PrescriptionHelpers, prescriptionHelpers } from "./prescription-fields.ts";
import "./custom-fields.css";

export type { CustomReservationField } from "./field-settings.ts";

export type BookingFieldHelpers = CustomFieldHelpers & PrescriptionHelpers & ContactHelpers;

registerIcons({ "chevron-right": faChevronRight, "question-circle": faQuestionCircle });

/**
 * Adds the helpers for the questions that a clinic asks with a booking to the page helpers, which all pages load. Pages
 * with a booking form call this when they register.
 */
export const addBookingFields = (KIV: Kiv): TemplateModule & BookingFieldHelpers =>
  Object.assign(KIV.TM, customFieldHelpers(KIV), prescriptionHelpers(KIV), contactHelpers(KIV));
