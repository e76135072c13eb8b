import { translateIDType } from "../core/formats/identity-documents.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";
import { toInteger } from "../utilities/numbers.ts";

/** A form field for one more value that proves the user's identity, for example the birthday. */
export interface IdentityCheckField {
  dataConfigValidator: string;
  name: string;
  id?: string;
  type: "text" | "email";
  placeholder: string;
  dataValidationError: string;
}

const field = (name: string, placeholder: string, error: string): IdentityCheckField => ({
  dataConfigValidator: name,
  name,
  type: name === "email" ? "email" : "text",
  placeholder,
  dataValidationError: error,
});

/**
 * Returns the form field for the code `type`, for example the clinic's setting `additionalDataToRequest` for the
 * password recovery.
 */
export function getUserInfoFieldDescriptor(KIV: Kiv, type: unknown): IdentityCheckField {
  switch (toInteger(type)) {
    case 3:
      return { ...field("birthday", t("Birthday"), t("Birthday is required")), id: "birthday" };
    case 2: {
      const idtype = toInteger(KIV.getLoggedUserDataField("idtype"));
      const label = translateIDType(KIV, Number.isNaN(idtype) ? undefined : idtype);
      return field("idnumber", label, t("Idnumber is required"));
    }
    case 1:
      return field("email", t("Email"), t("A Valid Email is Required"));
    default:
      return field("lname", t("Kiv Invitation Lastname"), t("Last name is required."));
  }
}
