import { translateIDType } from "../core/formats/identity-documents.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";
import { toWholeNumber } from "../utilities/numbers.ts";

/** A field that asks the user for one more value, as proof of identity. */
export interface UserInfoField {
  dataConfigValidator: string;
  name: string;
  id?: string;
  type: "text" | "email";
  placeholder: string;
  dataValidationError: string;
}

const field = (name: string, placeholder: string, error: string): UserInfoField => ({
  dataConfigValidator: name,
  name,
  type: name === "email" ? "email" : "text",
  placeholder,
  dataValidationError: error,
});

/** Returns the field that the clinic has chosen for its password recovery (`additionalDataToRequest`). */
export function getUserInfoFieldDescriptor(KIV: Kiv, type: unknown): UserInfoField {
  switch (toWholeNumber(type)) {
    case 3:
      return { ...field("birthday", t("Birthday"), t("Birthday is required")), id: "birthday" };
    case 2: {
      const idtype = toWholeNumber(KIV.getLoggedUserDataField("idtype"));
      const label = translateIDType(KIV, Number.isNaN(idtype) ? undefined : idtype);
      return field("idnumber", label, t("Idnumber is required"));
    }
    case 1:
      return field("email", t("Email"), t("A Valid Email is Required"));
    default:
      return field("lname", t("Kiv Invitation Lastname"), t("Last name is required."));
  }
}
