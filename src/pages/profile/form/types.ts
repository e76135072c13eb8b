import type { ReactNode } from "react";
import type { UserFields } from "../../../records/user.ts";

/** What an input holds: the text as typed or chosen, or whether a box is ticked. */
export type FormValue = string | boolean;
/** By the user record's field names. */
export type FormValues = Record<string, FormValue>;
/** Field name → text for the person. The platform names the fields that it refuses in the same way. */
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
  /** A date of the clinic's own question; `dateParts` says which parts of it. */
  | "date"
  | "longText"
  /** One of `options`. */
  | "choice"
  /** The number of a document whose type stands in `idtype`. */
  | "document"
  | "postcode"
  | "consent"
  | "switch";

export interface ConsentLink {
  label: string;
  /** The clinic's privacy policy, that for one visit, the one for relatives, a page, or a text with markup. */
  opens: "privacy" | "one-time privacy" | "caregiver" | { page: string } | { text: string };
  /** Goes on after the link. */
  after?: string;
}

/** One question of the form, with all that the clinic's settings, the record and the screen decide about it. */
export interface FormField {
  /** The user record's field. */
  name: string;
  /** Key of the clinic's policy, such as `kivMobile`; the field's own name for the clinic's own questions. */
  key: string;
  section: FormSection;
  kind: FieldKind;
  label: string;
  /** What to do when the answer is missing. */
  error: string;
  isRequired: boolean;
  isLocked: boolean;
  /** The browser's autofill hint. */
  autoComplete?: string;
  placeholder?: string;
  /** Markup. */
  description?: string;
  options?: readonly { value: string; label: string }[];
  maxLength?: number;
  digitsOnly?: boolean;
  /** Of a telephone number. */
  minDigits?: number;
  dateParts?: readonly ("d" | "m" | "Y")[];
  /** The contact was reported as not working. */
  isFaulty?: boolean;
  /** Kinds of address parts that a suggested address writes here. */
  addressParts?: readonly string[];
  /** The document that a consent is about. */
  link?: ConsentLink;
  e2eid?: string;
}

/**
 * - `registration`, `oneTime`, `signOn`: a visitor registers; for one visit only; after a public digital identity
 * - `editing`, `completion`: the signed-in user's data, or what the clinic still lacks of them
 * - `relative`: a relative, new or known
 * - `newPatient`, `patient`: the back office's form
 * - `invitation`: a password and nothing else but what the screen asks itself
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

/** Places in the form for what only one screen shows there, such as links. */
export type FormSlot = "top" | "afterName" | "afterPayment" | "beforeButtons" | "end";

/** What makes the form this screen's form. The clinic's policies decide the rest. */
export interface FormSettings {
  variant: FormVariant;
  /** `editing`: one of the two alone; both where not given. */
  part?: "details" | "password";
  /** `completion`: policy keys and names of the clinic's own questions, as `getProfileFieldToUpdate` gives them. */
  fieldsToComplete?: readonly string[];
  /** Fields that this screen locks besides those that the rules lock. */
  lockedFields?: readonly string[];
  /** Questions that only this screen asks. */
  extraFields?: readonly FormField[];
  /** Shown where the record has nothing, and never stored: it would outlive a change of what it comes from. */
  inherited?: Partial<UserFields>;
  /** Where the record has nothing, the form begins with these. */
  proposed?: Partial<UserFields>;
  /** `completion`: the data are a relative's, who may be of any age. */
  isAboutRelative?: boolean;
  /** Asks for the consent to act for a relative. */
  asksCaregiverConsent?: boolean;
}

export interface Submission {
  /** Every field of the form, as the platform wants it: "null" clears an optional field. */
  values: FormValues;
  /** Only what differs from the record; empty when there is nothing to save. */
  changes: FormValues;
}

/** For the screen while it saves. */
export interface FormHandle {
  /** Marks the fields and leads to the first of them. `reason` is told where the form asks none of them. */
  showErrors(errors: FieldErrors, reason?: string): void;
  /**
   * What was sent is stored: nothing of it is kept for a reload any more, and `changes` count from there. Answers whether
   * more has been typed since.
   */
  markSaved(): boolean;
  clearPassword(): void;
  /** What the button does, with all that stands in the form by then. */
  sendAgain(): void;
}

export interface ProfileFormProps {
  settings: FormSettings;
  user: UserFields;
  /** Under this name what was typed survives a reload, a detour or a lost connection, until `markSaved`. */
  draft: string;
  /** Called when every field passed. The button waits for the promise. */
  onSubmit(submission: Submission, form: FormHandle): unknown;
  /** Told of the fields that kept the form from being sent. */
  onRefused?(fields: readonly string[]): void;
  /** What "Cancel" does; back to where the person was unless given. */
  onCancel?(): void;
  /** The variant's own text unless given. */
  submitLabel?: string;
  /** Drawn after the submit button. */
  buttons?: ReactNode;
  slots?: Partial<Record<FormSlot, ReactNode>>;
}
