import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { type Flag, isFlagOn } from "../../../core/platform-data.ts";
import type { UserFields } from "../../../records/user.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toInteger } from "../../../utilities/numbers.ts";
import type { FormField, FormSettings } from "../form/index.tsx";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /**
     * Shows operators the fields for their invoices. With `invoices_operator_role`, only operators with this role see
     * them.
     */
    sendOperatorsInvoices: { invoices_enabled?: Flag; invoices_operator_role?: string };
  }
}

function shouldShowInvoiceFields(KIV: Kiv): boolean {
  const { invoices_enabled, invoices_operator_role } = KIV.config.getInstanceConfig("sendOperatorsInvoices") ?? {};
  const isOperator = toInteger(KIV.getLoggedUserProfile()) === constants.OPERATOR;
  const hasRole = empty(invoices_operator_role) || KIV.getLoggedUserPosition() === invoices_operator_role;
  return isFlagOn(invoices_enabled) && isOperator && hasRole;
}

function createInvoiceFields(user: UserFields): FormField[] {
  const commonFields = {
    section: "invoice",
    error: "",
    isRequired: false,
    isLocked: toInteger(user.cannot_edit) === 1,
  } as const;
  return [
    { ...commonFields, name: "vat_number", key: "vat_number", kind: "text", label: t("Vat Number") },
    { ...commonFields, name: "invoice_number", key: "invoice_number", kind: "text", label: t("Invoice Number") },
  ];
}

export function getEditingFormSettings(KIV: Kiv, user: UserFields): FormSettings {
  const areContactsLocked =
    KIV.isAdminLoggedIn() && empty(KIV.getLoggedUserDataField("is_operator_allowed_to_change_own_contact_information"));
  return {
    variant: "editing",
    lockedFields: areContactsLocked ? ["phone", "email"] : [],
    extraFields: shouldShowInvoiceFields(KIV) ? createInvoiceFields(user) : [],
  };
}
