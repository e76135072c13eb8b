/*
 * Merges the helpers for custom fields, prescriptions and contacts into the one shared `KIV.TM`
 * object, so the return value is that same object with a wider type. A helper from a later factory
 * would replace one with the same name.
 */
import { faChevronRight, faQuestionCircle } from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../core/kiv.ts";
import { registerIcons } from "../icon-classes.ts";
import type { AllPageHelpers } from "../template-module.ts";
import { type ContactHelpers, createContactHelpers } from "./contact-fields.ts";
import { type CustomFieldHelpers, createCustomFieldHelpers } from "./custom-fields.ts";
import { createPrescriptionHelpers, type PrescriptionHelpers } from "./prescription-fields.ts";
import "./custom-fields.css";

export type { CustomReservationField } from "./field-settings.ts";

export type BookingFieldHelpers = CustomFieldHelpers & PrescriptionHelpers & ContactHelpers;

// Runs on import, so both icon names are registered before a helper can be created.
registerIcons({ "chevron-right": faChevronRight, "question-circle": faQuestionCircle });

/**
 * Adds the functions for custom fields, prescriptions and contacts to `KIV.TM`. Call this before a booking form is
 * rendered.
 */
export const addBookingFieldHelpers = (KIV: Kiv): AllPageHelpers & BookingFieldHelpers =>
  Object.assign(KIV.TM, createCustomFieldHelpers(KIV), createPrescriptionHelpers(KIV), createContactHelpers(KIV));
