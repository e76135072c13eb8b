import type { ReactNode } from "react";
import type { UserFields } from "../../../records/user.ts";

/** The value of an input: text, or whether a checkbox is ticked. */
export type FormValue = string | boolean;
/** Values by the fields' names in the user record. */
export type FormValues = Record<string, FormValue>;
/** Error texts by field name. The platform sends errors in the same format. */
export type FieldErrors = Record<string, string>;

export type FormSection =
  | "name"
  | "contacts"
  | "channels"
  | "personal"
  | "document"
  | "address"
  | "payment"
  | "additional"
  | "invoice"
  | "password"
  | "survey"
  | "privacy";

export type FieldKind =
  | "text"
  | "email"
  | "tel"
  | "birthday"
  | "birthplace"
  /** A date in one of the clinic's own fields. `dateParts` defines its format. */
  | "date"
  | "longText"
  /** One of `options`. */
  | "choice"
  /** The number of a document. Its type is in `idtype`. */
  | "document"
  | "postcode"
  | "consent"
  | "switch";

export interface ConsentLink {
  label: string;
  /**
   * What the link opens: the privacy policy for patients or for one-time users, the policy for caregivers, a web page,
   * or a text with HTML.
   */
  target: "privacy" | "one-time privacy" | "caregiver" | { page: string } | { text: string };
  textAfterLink?: string;
}

/** A field of the form, as defined by the clinic's settings, the record and the screen. */
export interface FormField {
  /** Name of the field in the user record. */
  name: string;
  /** Key of the clinic's policy, such as `kivMobile`. For the clinic's own fields, the same as `name`. */
  key: string;
  section: FormSection;
  kind: FieldKind;
  label: string;
  /** Shown if a required value is missing. Some kinds of fields also show this text for an invalid value. */
  error: string;
  isRequired: boolean;
  isLocked: boolean;
  autoComplete?: string;
  placeholder?: string;
  /** A hint below the field, which may contain HTML. */
  description?: string;
  options?: readonly { value: string; label: string }[];
  maxLength?: number;
  digitsOnly?: boolean;
  /** Whether a phone number may contain other text, such as "333 1112223 (daughter)". */
  allowsPhoneNote?: boolean;
  /** Minimum length of a phone number. */
  minDigits?: number;
  dateParts?: readonly ("d" | "m" | "Y")[];
  /** Whether messages to this contact have failed. */
  isFaulty?: boolean;
  /** Types of the maps service's address components, such as `route`, that belong to this field. */
  addressParts?: readonly string[];
  /** The link to the policy of a consent. */
  link?: ConsentLink;
  e2eid?: string;
}

/**
 * - `registration`: a visitor creates an account
 * - `oneTime`: a visitor registers for one appointment, without an account
 * - `signOn`: a visitor registers with an external identity provider
 * - `editing`: the signed-in user changes their data
 * - `completion`: the signed-in user fills in missing data of their own or of a family member
 * - `relative`: a new or existing family member
 * - `newPatient`, `patient`: staff register or change a patient
 * - `invitation`: an invited user sets a password
 */
export type FormVariant =
  | "registration"
  | "oneTime"
  | "signOn"
  | "editing"
  | "completion"
  | "relative"
  | "newPatient"
  | "patient"
  | "invitation";

/** Positions in the form where a screen can add its own elements. */
export type FormSlot = "top" | "afterName" | "afterPayment" | "beforeButtons" | "end";

/** Settings of one screen. Everything else depends on the clinic's policies. */
export interface FormSettings {
  variant: FormVariant;
  /** For `editing` and `relative`: shows only the details or only the password. By default, shows both. */
  part?: "details" | "password";
  /** For `completion`: the keys of the missing fields, as returned by `getProfileFieldToUpdate`. */
  fieldsToComplete?: readonly string[];
  /** Additional fields that this screen locks. */
  lockedFields?: readonly string[];
  extraFields?: readonly FormField[];
  /**
   * Values of the account holder that are shown if the record has none. They are never saved, because they must follow
   * later changes.
   */
  inheritedValues?: Partial<UserFields>;
  /** Initial values for fields that are empty in the record. They are saved with the form. */
  proposedValues?: Partial<UserFields>;
  /** For `completion`: whether the data belong to a family member, who may be of any age. */
  isAboutFamilyMember?: boolean;
  /** Whether to ask for the consent to act for a family member. */
  asksCaregiverConsent?: boolean;
}

export interface Submission {
  /**
   * The values of the fields in the platform's format, without unchanged inherited values. "null" clears one of the
   * clinic's own fields.
   */
  values: FormValues;
  /** Only the values that the user has changed. */
  changes: FormValues;
}

/** Lets the `onSubmit` function of a screen control the form. */
export interface FormHandle {
  /** The submission's `values` without a password. */
  values: FormValues;
  /**
   * Marks the fields and scrolls to the first one. Shows `fallbackText` as an alert if the form has none of these
   * fields.
   */
  showErrors(errors: FieldErrors, fallbackText?: string): void;
  /**
   * Treats the sent values as the record's new values, and deletes their draft. If the user has typed something new
   * since, keeps the draft and returns true.
   */
  markSaved(): boolean;
  clearPassword(): void;
  /** Submits the form again with its current values. */
  sendAgain(): void;
}

export interface ProfileFormProps {
  settings: FormSettings;
  user: UserFields;
  /** Name of the draft, which restores typed values after a reload or detour. `markSaved` deletes it. */
  draft: string;
  /** Called if all fields are valid. The button shows a spinner until the promise resolves. */
  onSubmit(submission: Submission, form: FormHandle): unknown;
  /** Receives the names of the invalid fields. */
  onRefused?(fields: readonly string[]): void;
  /** Called by "Cancel" instead of `goBackFromForm`. */
  onCancel?(): void;
  /** By default, the text depends on the variant. */
  submitLabel?: string;
  /** Rendered after the submit button. */
  buttons?: ReactNode;
  slots?: Partial<Record<FormSlot, ReactNode>>;
}
