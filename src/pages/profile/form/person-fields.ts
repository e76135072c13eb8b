/*
 * Builds the form's standard fields about a person, group by group. `createPersonFields` joins the
 * groups, and their order is the order of the returned fields. Apart from the language, fields
 * come from `createFieldIfShown`, which returns one field or none, so spreading its results leaves
 * out what the clinic does not ask. The policy functions decide what is shown, required and
 * locked, while the code here supplies texts, kinds, autofill hints and the reasons for which a
 * field may be locked.
 */
import { getProfilePartFields, type ProfilePart, type SettingGetter } from "../../../core/config/profile-fields.ts";
import { constants } from "../../../core/constants.ts";
import { getDatePlaceholder } from "../../../core/formats/human-dates.ts";
import { translateIDType } from "../../../core/formats/identity-documents.ts";
import { getPostalCodeExample } from "../../../core/formats/postal-codes.ts";
import { shouldHidePatientContacts } from "../../../records/patient-contacts.ts";
import type { UserFields } from "../../../records/user.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { MIN_MOBILE_DIGITS } from "../validation/index.ts";
import {
  type FormContext,
  getFieldRule,
  isDocumentLocked,
  isFieldLocked,
  isStaffForm,
  type LockReason,
} from "./field-policy.ts";
import type { FormField, FormValues } from "./types.ts";

/**
 * Label and error text are mandatory, and other field properties are optional overrides. `locks`
 * is not part of the finished field: `createFieldIfShown` takes it out and turns it into
 * `isLocked`.
 */
type FieldOptions = Pick<FormField, "label" | "error"> & Partial<FormField> & { locks?: readonly LockReason[] };

/**
 * Adapts the clinic's settings to the getter that `getProfilePartFields` expects. The cast to
 * `never` satisfies the narrower parameter type of `getInstanceConfig`, so the compiler does not
 * check setting names here.
 */
const createClinicSettingGetter =
  ({ KIV }: FormContext): SettingGetter =>
  (name) =>
    KIV.config.getInstanceConfig(name as never);

/** Returns an array with the field, or an empty array if this form does not show the field. */
function createFieldIfShown(
  context: FormContext,
  section: FormField["section"],
  key: ProfilePart,
  name: keyof UserFields,
  { locks = [], ...fieldOptions }: FieldOptions,
): FormField[] {
  // The rule belongs to the key, not to the name. Fields that share a key, such as the parts of an
  // address, are therefore shown and required together.
  const { isShown, isRequired } = getFieldRule(context, key);
  // A key can cover several record fields, and the clinic's settings decide which of them are in
  // use. A city can be missing although the address as a whole is shown.
  if (!isShown || !getProfilePartFields(createClinicSettingGetter(context), key).includes(name)) return [];
  // The defaults come before `fieldOptions`, so a builder can replace them. The document fields
  // use this to set their own `isLocked`, and many fields use it to set another `kind`.
  return [
    { name, key, section, kind: "text", isRequired, isLocked: isFieldLocked(context, name, locks), ...fieldOptions },
  ];
}

/**
 * For details that identify a person: names except the social name, birthday, birthplace and
 * gender. `isFieldLocked` decides whether one of the reasons applies.
 */
const PROVIDER_OR_SAVED_LOCK_REASONS: LockReason[] = ["once", "signOn"];
/**
 * For details that lack the "once" reason, such as contacts and the address.
 */
const PROVIDER_LOCK_REASONS: LockReason[] = ["signOn"];

/**
 * The social name differs from the other names in its locks: it has only the "signOn" reason.
 */
const createNameFields = (context: FormContext): FormField[] => [
  ...createFieldIfShown(context, "name", "kivName", "fname", {
    label: t("KIV First Name"),
    error: t("First name is required."),
    autoComplete: "given-name",
    locks: PROVIDER_OR_SAVED_LOCK_REASONS,
    e2eid: "fname-profile-input",
  }),
  ...createFieldIfShown(context, "name", "kivSocialName", "social_name", {
    label: t("Social Name"),
    error: t("KIV Social Name Required Error"),
    autoComplete: "nickname",
    locks: PROVIDER_LOCK_REASONS,
  }),
  ...createFieldIfShown(context, "name", "kivLastName", "lname", {
    label: t("Last Name"),
    error: t("Last name is required."),
    autoComplete: "family-name",
    locks: PROVIDER_OR_SAVED_LOCK_REASONS,
    e2eid: "lname-profile-input",
  }),
  ...createFieldIfShown(context, "name", "kivLastName2", "lname_2", {
    label: t("Second Last Name"),
    error: t("Second Last Name Required"),
    locks: PROVIDER_OR_SAVED_LOCK_REASONS,
  }),
];

/** Adds a hint below the last contact that the identity provider has filled in. */
function addLockedHint({ settings }: FormContext, fields: FormField[]): FormField[] {
  // Is false in other variants and undefined if no contact is locked. Neither equals a field, so
  // the fields then stay without a hint.
  const lastLockedField = settings.variant === "signOn" && fields.findLast(({ isLocked }) => isLocked);
  // Compares object identity, so exactly one field gets the hint, and copies that field instead of
  // changing it.
  return fields.map((field) =>
    field === lastLockedField ? { ...field, description: t("Kiv Contacts Locked") } : field,
  );
}

/**
 * Where `allowsPhoneNote` is true, `parseInput` accepts the typed text as it is instead of
 * reducing it to a phone number. Mobile and landline allow this only on staff forms, the other
 * phone on all forms. Only the mobile number has a minimum number of digits.
 */
const createContactFields = (context: FormContext): FormField[] => [
  ...createFieldIfShown(context, "contacts", "kivMobile", "phone", {
    kind: "tel",
    label: t("Mobile"),
    error: t("Mobile is required"),
    minDigits: MIN_MOBILE_DIGITS,
    allowsPhoneNote: isStaffForm(context),
    autoComplete: "tel",
    locks: PROVIDER_LOCK_REASONS,
    isFaulty: isContactFaulty(context, "bad_phone"),
    e2eid: "phone-profile-input",
  }),
  ...createFieldIfShown(context, "contacts", "kivEmail", "email", {
    kind: "email",
    label: t("Email"),
    error: t("A Valid Email is Required"),
    autoComplete: "email",
    locks: PROVIDER_LOCK_REASONS,
    isFaulty: isContactFaulty(context, "bad_email"),
    e2eid: "email-profile-input",
  }),
  ...createFieldIfShown(context, "contacts", "kivLandline", "hometel", {
    kind: "tel",
    label: t("Home Telephone"),
    error: t("A Valid Phone Number is Required"),
    allowsPhoneNote: isStaffForm(context),
    autoComplete: "home tel",
    locks: PROVIDER_LOCK_REASONS,
    isFaulty: isContactFaulty(context, "bad_hometel"),
  }),
  ...createFieldIfShown(context, "contacts", "kivOtherphone", "otherphone", {
    kind: "tel",
    label: t("Other Phone"),
    error: t("A Valid Otherphone Number is Required"),
    allowsPhoneNote: true,
    locks: PROVIDER_LOCK_REASONS,
    // Uses the flag of the landline, because the platform has no separate one for this number.
    isFaulty: isContactFaulty(context, "bad_hometel"),
  }),
  ...createFieldIfShown(context, "contacts", "kivSkypeid", "skypeid", {
    label: t("Skype ID"),
    error: t("Answer Required: typed"),
    autoComplete: "impp",
    locks: PROVIDER_LOCK_REASONS,
  }),
];

/** Whether this contact of an existing patient must be hidden from the signed-in staff. */
const isHiddenContact = ({ KIV, settings }: FormContext, { kind }: FormField) =>
  settings.variant === "patient" && (kind === "tel" || kind === "email") && shouldHidePatientContacts(KIV);

/**
 * Can stand below `createContactFields`, because it is read only when that function runs, not when
 * it is defined.
 */
const isContactFaulty = ({ user }: FormContext, name: "bad_phone" | "bad_email" | "bad_hometel") => !empty(user[name]);

/**
 * `getInitialValue` passes the stored gender through `normalizeGender`, so the results of that
 * function and the option values "M" and "F" have to agree. The social gender has no lock reasons
 * and is stored separately from the gender.
 */
function createPersonalSectionFields(context: FormContext): FormField[] {
  const { KIV } = context;
  return [
    ...createFieldIfShown(context, "personal", "kivBirthday", "birthday", {
      kind: "birthday",
      label: t("Birthday"),
      error: t("Birthday is required"),
      placeholder: getDatePlaceholder(KIV),
      autoComplete: "bday",
      locks: PROVIDER_OR_SAVED_LOCK_REASONS,
    }),
    ...createFieldIfShown(context, "personal", "kivBirthplace", "birthplace", {
      kind: "birthplace",
      label: t("Birthplace"),
      error: t("Birthplace is Required"),
      locks: PROVIDER_OR_SAVED_LOCK_REASONS,
    }),
    ...createFieldIfShown(context, "personal", "kivGender", "gender", {
      kind: "choice",
      label: t("Gender"),
      error: t("Gender is required"),
      autoComplete: "sex",
      locks: PROVIDER_OR_SAVED_LOCK_REASONS,
      options: [
        { value: "M", label: t("Male") },
        { value: "F", label: t("Female") },
      ],
    }),
    ...createFieldIfShown(context, "personal", "kivSocialGender", "social_gender", {
      kind: "choice",
      label: t("Social Gender"),
      error: t("KIV Social Gender Required Error"),
      options: [
        { value: "T", label: t("Transgender") },
        { value: "C", label: t("Cisgender") },
        { value: "NB", label: t("Nonbinary") },
      ],
    }),
    ...languageField(context),
  ];
}

/**
 * Creates the field for the user's language. A separate setting decides whether it is shown, not the clinic's field
 * policies.
 */
function languageField(context: FormContext): FormField[] {
  const { KIV, settings } = context;
  const isOffered = !KIV.config.isSettingOn("disableKivLanguageChoice", true);
  // Both variants are left out even if the clinic offers the choice of language.
  if (!isOffered || ["completion", "invitation"].includes(settings.variant)) return [];
  // Built by hand, because `createFieldIfShown` would apply a field policy. The field is never
  // required, which is why its error text can be empty.
  return [
    {
      name: "language",
      key: "language",
      section: "personal",
      kind: "choice",
      label: t("Language"),
      error: "",
      isRequired: false,
      isLocked: isFieldLocked(context, "language", []),
      autoComplete: "language",
      options: Object.entries(KIV.config.get("langs") ?? {}).map(([value, label]) => ({ value, label })),
    },
  ];
}

/** Returns the clinic's document types, sorted by their codes. */
export const documentTypes = ({ KIV }: FormContext): { value: string; label: string }[] =>
  Object.keys(KIV.config.getInstanceConfig("idtypes") ?? {})
    .sort((type, otherType) => Number(type) - Number(otherType))
    .map((value) => ({ value, label: translateIDType(KIV, value) }));

/**
 * Type and number share one key, so the same rule shows them and makes them required.
 * `getDocumentValues` also submits them as a pair.
 */
function createDocumentFields(context: FormContext): FormField[] {
  const typeOptions = documentTypes(context);
  // With exactly one document type, its name becomes the label of the number field. With none or
  // several, the label stays general until `replaceLabelByDocumentType` applies the chosen type.
  const [firstType, ...otherTypes] = typeOptions;
  // Computed once for both fields, so that nobody can change the type while the number is locked,
  // or the reverse. This value replaces the result of `isFieldLocked`.
  const isLocked = isDocumentLocked(context);
  return [
    ...createFieldIfShown(context, "document", "kivIdnumber", "idtype", {
      kind: "choice",
      label: t("Choose A Document"),
      error: t("Idnumber is required"),
      isLocked,
      options: typeOptions,
    }),
    ...createFieldIfShown(context, "document", "kivIdnumber", "idnumber", {
      kind: "document",
      label: firstType && otherTypes.length === 0 ? firstType.label : t("Document Placeholder"),
      error: t("Idnumber is required"),
      isLocked,
    }),
  ];
}

/**
 * Uses the chosen document type as label. With a general label, people type a passport number while "tax code" is
 * chosen.
 */
export const replaceLabelByDocumentType = (
  { KIV }: FormContext,
  field: FormField,
  { idtype }: FormValues,
): FormField => (idtype ? { ...field, label: translateIDType(KIV, String(idtype)) } : field);

/**
 * Compared with the clinic's default phone prefix to recognize Brazilian clinics. `parseAddress`
 * uses it too, so both must treat the same clinics as Brazilian.
 */
export const BRAZIL_PHONE_PREFIX = "+55";

/**
 * Shows an example only if postal codes are checked, an example exists for the clinic's prefix and
 * the address is required. Otherwise the field has no placeholder.
 */
function getPostalCodePlaceholder(context: FormContext): string | undefined {
  const { KIV } = context;
  const isPostalCodeChecked = KIV.config.isSettingOn("kivValidateZipCode");
  const example = getPostalCodeExample(KIV.config.getInstanceConfig("defaultPrefix"));
  if (!isPostalCodeChecked || !example || !getFieldRule(context, "kivAddress").isRequired) return undefined;
  return t("KIV Cp Country Placeholder", [example]);
}

function createAddressFields(context: FormContext): FormField[] {
  const { KIV } = context;
  // Brazilian cities are read from "administrative_area_level_2", which the province field also
  // reads. If both fields are shown, a suggestion puts the same text into both.
  const isBrazil = KIV.config.getInstanceConfig("defaultPrefix") === BRAZIL_PHONE_PREFIX;
  // Decides where the house number of a suggestion goes. With a separate field, "Via Roma" and
  // "12" are kept apart. Without one, the address field takes both parts and becomes "Via Roma,
  // 12".
  const hasStreetNumberField = getProfilePartFields(createClinicSettingGetter(context), "kivAddress").includes(
    "street_number",
  );
  // Converts regions to text, because option values are texts. A missing instance or list gives an
  // empty array, which makes the region a typed field below. Address suggestions also need a typed
  // field, since the name they supply may not match an option.
  const regions = (KIV.config.get("instance")?.regions ?? []).map((region) => String(region));
  // The user types the region if the clinic has no list of regions, or if it offers address suggestions.
  const isRegionTyped = regions.length === 0 || KIV.config.isSettingOn("enablesAddressAutocomplete");
  // The default locks come first, so a field can replace them. The region does this with an empty
  // list when it is a choice.
  const createAddressField = (name: keyof UserFields, fieldOptions: FieldOptions) =>
    createFieldIfShown(context, "address", "kivAddress", name, { locks: PROVIDER_LOCK_REASONS, ...fieldOptions });
  // `parseAddress` matches `addressParts` with the types of a suggested place and fills the fields
  // in this order. A field without parts would keep its text when the user picks a suggestion.
  return [
    ...createAddressField("address", {
      label: t("Address Field Placeholder"),
      error: t("Valid Geography Required"),
      autoComplete: hasStreetNumberField ? "address-line1" : "street-address",
      addressParts: hasStreetNumberField ? ["route"] : ["route", "street_number"],
      maxLength: constants.LIMIT_ADDRESS,
      e2eid: "address-profile-input",
    }),
    ...createAddressField("street_number", {
      label: t("Street Number"),
      error: t("Street Number is required"),
      addressParts: ["street_number"],
      e2eid: "street_number-profile-input",
    }),
    ...createAddressField("cp", {
      kind: "postcode",
      label: t("Cp"),
      error: t("Cp is required"),
      placeholder: getPostalCodePlaceholder(context),
      autoComplete: "postal-code",
      addressParts: ["postal_code"],
      maxLength: constants.LIMIT_CP,
      e2eid: "cp-profile-input",
    }),
    ...createAddressField("neighborhood", {
      label: t("Neighborhood"),
      error: t("Neighborhood is Required"),
      autoComplete: "address-level3",
      addressParts: ["neighborhood"],
    }),
    ...createAddressField("city", {
      label: t("City"),
      error: t("City is required"),
      autoComplete: "address-level2",
      addressParts: [isBrazil ? "administrative_area_level_2" : "locality"],
      maxLength: constants.LIMIT_CITY,
      e2eid: "city-profile-input",
    }),
    ...createAddressField("region", {
      kind: isRegionTyped ? "text" : "choice",
      label: t("Region"),
      error: t(isRegionTyped ? "Region is required" : "Region is Required"),
      locks: isRegionTyped ? PROVIDER_LOCK_REASONS : [],
      autoComplete: "address-level1",
      addressParts: ["administrative_area_level_1"],
      options: isRegionTyped ? undefined : regions.map((region) => ({ value: region, label: region })),
    }),
    ...createAddressField("province", {
      label: t("Province: of an address"),
      error: t("Province is required"),
      autoComplete: "address-level1",
      addressParts: ["administrative_area_level_2"],
      maxLength: constants.LIMIT_PROVINCE,
      e2eid: "province-profile-input",
    }),
    ...createAddressField("country", {
      label: t("Country"),
      error: t("Country is Required"),
      autoComplete: "country-name",
      addressParts: ["country"],
      maxLength: constants.LIMIT_COUNTRY,
      e2eid: "country-profile-input",
    }),
  ];
}

/**
 * The two fields belong to different sections. The subscription shares "additional" with the
 * clinic's own questions, except consents.
 */
const createPaymentAndSubscriptionFields = (context: FormContext): FormField[] => [
  ...createFieldIfShown(context, "payment", "kivPayment_method", "payment_method", {
    label: t("Payment Method"),
    error: t("Payment Method is Required"),
    locks: PROVIDER_LOCK_REASONS,
  }),
  ...createFieldIfShown(context, "additional", "kivSubscription", "subscription", {
    label: t("Subscription"),
    error: t("Subscription is Required"),
    locks: PROVIDER_LOCK_REASONS,
  }),
];

/**
 * The hint for locked contacts and the hiding of contacts cannot affect each other, because one
 * applies only to the variant "signOn" and the other only to "patient". Hidden contacts are
 * removed from the list entirely, so they are not among the fields that `createSubmission` reads.
 */
export const createPersonFields = (context: FormContext): FormField[] => [
  ...createNameFields(context),
  ...addLockedHint(context, createContactFields(context)).filter((field) => !isHiddenContact(context, field)),
  ...createPersonalSectionFields(context),
  ...createDocumentFields(context),
  ...createAddressFields(context),
  ...createPaymentAndSubscriptionFields(context),
];
