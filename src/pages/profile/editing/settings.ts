/*
 * Works out the settings with which the profile form opens for editing. `editingSettings` combines
 * two independent decisions about the signed-in user: whether the contact fields are locked, and
 * whether the invoice fields are added. The answers are computed once per call, so a changed user
 * or configuration needs a new call.
 */
import { constants } from "../../../core/constants.ts";
import { type Flag, isOn } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { FormField, FormSettings } from "../form/index.tsx";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Which operators write invoices: those of the position, or all where none is named. */
    sendOperatorsInvoices: { invoices_enabled?: Flag; invoices_operator_role?: string };
  }
}

function sendsInvoices(KIV: Kiv): boolean {
  const { invoices_enabled, invoices_operator_role } = KIV.config.getInstanceConfig("sendOperatorsInvoices") ?? {};
  const isOperator = wholeNumber(KIV.getLoggedUserProfile()) === constants.OPERATOR;
  // Where no position is named, every position passes. Otherwise the user's position must be
  // strictly equal to the named one.
  const hasRole = empty(invoices_operator_role) || KIV.getLoggedUserPosition() === invoices_operator_role;
  return isOn(invoices_enabled) && isOperator && hasRole;
}

function invoiceFields(user: UserFields): FormField[] {
  // Shared by both fields, so a user whose `cannot_edit` is 1 or "1" finds both locked. `as const`
  // keeps "invoice" a literal type instead of a plain string.
  const field = {
    section: "invoice",
    error: "",
    isRequired: false,
    isLocked: wholeNumber(user.cannot_edit) === 1,
  } as const;
  return [
    { ...field, name: "vat_number", key: "vat_number", kind: "text", label: t("Vat Number") },
    {
      ...field,
      name: "invoice_number",
      key: "invoice_number",
      kind: "text",
      digitsOnly: true,
      label: t("Invoice Number"),
    },
  ];
}

export function editingSettings(KIV: Kiv, user: UserFields): FormSettings {
  // Only an admin with an empty permission flag is held to the stored phone and email; for other
  // users this adds no locks.
  const keepsContacts =
    KIV.isAdminLoggedIn() && empty(KIV.getLoggedUserDataField("is_operator_allowed_to_change_own_contact_information"));
  return {
    variant: "editing",
    lockedFields: keepsContacts ? ["phone", "email"] : [],
    extraFields: sendsInvoices(KIV) ? invoiceFields(user) : [],
  };
}
