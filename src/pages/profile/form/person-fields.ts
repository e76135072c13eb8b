import { fieldsOf, type ProfilePart, type Setting } from "../../../core/config/profile-fields.ts";
import { constants } from "../../../core/constants.ts";
import { datePlaceholder } from "../../../core/formats/human-dates.ts";
import { translateIDType } from "../../../core/formats/identity-documents.ts";
import { postalCodeExample } from "../../../core/formats/postal-codes.ts";
import { t } from "../../../phrases/translator.ts";
import { hidesContacts } from "../../../records/patient-contacts.ts";
import type { UserFields } from "../../../records/user.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { MOBILE_DIGITS } from "../validation/index.ts";
import { type FormContext, fieldRule, isDocumentLocked, isLocked, type Lock } from "./policy.ts";
import type { FormField, FormValues } from "./types.ts";

type Question = Pick<FormField, "label" | "error"> & Partial<FormField> & { locks?: readonly Lock[] };

const settingOf =
  ({ KIV }: FormContext): Setting =>
  (name) =>
    KIV.config.getInstanceConfig(name as never);

/** The field when the clinic asks it and its policy keeps it, else nothing. */
function ask(
  context: FormContext,
  section: FormField["section"],
  key: ProfilePart,
  name: keyof UserFields,
  { locks = [], ...question }: Question,
): FormField[] {
  const { isShown, isRequired } = fieldRule(context, key);
  if (!isShown || !fieldsOf(settingOf(context), key).includes(name)) return [];
  return [{ name, key, section, kind: "text", isRequired, isLocked: isLocked(context, name, locks), ...question }];
}

const once: Lock[] = ["once", "signOn"];
const vouchedFor: Lock[] = ["signOn"];

const nameFields = (context: FormContext): FormField[] => [
  ...ask(context, "name", "kivName", "fname", {
    label: t("KIV First Name"),
    error: t("First name is required."),
    autoComplete: "given-name",
    locks: once,
    e2eid: "fname-profile-input",
  }),
  ...ask(context, "name", "kivSocialName", "social_name", {
    label: t("Social Name"),
    error: t("KIV Social Name Required Error"),
    autoComplete: "nickname",
    locks: vouchedFor,
  }),
  ...ask(context, "name", "kivLastName", "lname", {
    label: t("Last Name"),
    error: t("Last name is required."),
    autoComplete: "family-name",
    locks: once,
    e2eid: "lname-profile-input",
  }),
  ...ask(context, "name", "kivLastName2", "lname_2", {
    label: t("Second Last Name"),
    error: t("Second Last Name Required"),
    locks: once,
  }),
];

/** Said once, below the last of those that the identity provider has filled in. */
function withHint({ settings }: FormContext, fields: FormField[]): FormField[] {
  const last = settings.variant === "signOn" && fields.findLast(({ isLocked }) => isLocked);
  return fields.map((field) => (field === last ? { ...field, description: t("Kiv Contacts Locked") } : field));
}

const contactFields = (context: FormContext): FormField[] => [
  ...ask(context, "contacts", "kivMobile", "phone", {
    kind: "tel",
    label: t("Mobile"),
    error: t("Mobile is required"),
    minDigits: MOBILE_DIGITS,
    autoComplete: "tel",
    locks: vouchedFor,
    isFaulty: isFaulty(context, "bad_phone"),
    e2eid: "phone-profile-input",
  }),
  ...ask(context, "contacts", "kivEmail", "email", {
    kind: "email",
    label: t("Email"),
    error: t("A Valid Email is Required"),
    autoComplete: "email",
    locks: vouchedFor,
    isFaulty: isFaulty(context, "bad_email"),
    e2eid: "email-profile-input",
  }),
  ...ask(context, "contacts", "kivLandline", "hometel", {
    kind: "tel",
    label: t("Home Telephone"),
    error: t("A Valid Phone Number is Required"),
    autoComplete: "home tel",
    locks: vouchedFor,
    isFaulty: isFaulty(context, "bad_hometel"),
  }),
  ...ask(context, "contacts", "kivOtherphone", "otherphone", {
    kind: "tel",
    label: t("Other Phone"),
    error: t("A Valid Otherphone Number is Required"),
    locks: vouchedFor,
    // The platform has no mark of its own for this number.
    isFaulty: isFaulty(context, "bad_hometel"),
  }),
  ...ask(context, "contacts", "kivSkypeid", "skypeid", {
    label: t("Skype ID"),
    error: t("Answer Required: typed"),
    autoComplete: "impp",
    locks: vouchedFor,
  }),
];

/** A known patient's, for somebody who may not read them. */
const isKeptBack = ({ KIV, settings }: FormContext, { kind }: FormField) =>
  settings.variant === "patient" && (kind === "tel" || kind === "email") && hidesContacts(KIV);

const isFaulty = ({ user }: FormContext, name: "bad_phone" | "bad_email" | "bad_hometel") => !empty(user[name]);

function personalFields(context: FormContext): FormField[] {
  const { KIV } = context;
  return [
    ...ask(context, "personal", "kivBirthday", "birthday", {
      kind: "birthday",
      label: t("Birthday"),
      error: t("Birthday is required"),
      placeholder: datePlaceholder(KIV),
      autoComplete: "bday",
      locks: once,
    }),
    ...ask(context, "personal", "kivBirthplace", "birthplace", {
      kind: "birthplace",
      label: t("Birthplace"),
      error: t("Birthplace is Required"),
      locks: once,
    }),
    ...ask(context, "personal", "kivGender", "gender", {
      kind: "choice",
      label: t("Gender"),
      error: t("Gender is required"),
      autoComplete: "sex",
      locks: once,
      options: [
        { value: "M", label: t("Male") },
        { value: "F", label: t("Female") },
      ],
    }),
    ...ask(context, "personal", "kivSocialGender", "social_gender", {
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

/** No policy governs it: the clinic offers the choice or not. */
function languageField(context: FormContext): FormField[] {
  const { KIV, settings } = context;
  const isOffered = !KIV.config.isSettingOn("disableKivLanguageChoice", true);
  if (!isOffered || ["completion", "invitation"].includes(settings.variant)) return [];
  return [
    {
      name: "language",
      key: "language",
      section: "personal",
      kind: "choice",
      label: t("Language"),
      error: "",
      isRequired: false,
      isLocked: isLocked(context, "language", []),
      autoComplete: "language",
      options: Object.entries(KIV.config.get("langs") ?? {}).map(([value, label]) => ({ value, label })),
    },
  ];
}

/** The clinic's document types, the lowest code first. */
export const documentTypes = ({ KIV }: FormContext): { value: string; label: string }[] =>
  Object.keys(KIV.config.getInstanceConfig("idtypes") ?? {})
    .sort((one, other) => Number(one) - Number(other))
    .map((value) => ({ value, label: translateIDType(KIV, value) }));

function documentFields(context: FormContext): FormField[] {
  const types = documentTypes(context);
  const [only, ...others] = types;
  const locked = isDocumentLocked(context);
  return [
    ...ask(context, "document", "kivIdnumber", "idtype", {
      kind: "choice",
      label: t("Choose A Document"),
      error: t("Idnumber is required"),
      isLocked: locked,
      options: types,
    }),
    ...ask(context, "document", "kivIdnumber", "idnumber", {
      kind: "document",
      label: only && others.length === 0 ? only.label : t("Document Placeholder"),
      error: t("Idnumber is required"),
      isLocked: locked,
    }),
  ];
}

/** Under "Document number" people type a passport's and leave the tax code chosen that stands above it. */
export const namedDocument = ({ KIV }: FormContext, field: FormField, { idtype }: FormValues): FormField =>
  idtype ? { ...field, label: translateIDType(KIV, String(idtype)) } : field;

export const BRAZIL = "+55";

function postalCodeHint(context: FormContext): string | undefined {
  const { KIV } = context;
  const isChecked = KIV.config.isSettingOn("kivValidateZipCode");
  const example = postalCodeExample(KIV.config.getInstanceConfig("defaultPrefix"));
  if (!isChecked || !example || !fieldRule(context, "kivAddress").isRequired) return undefined;
  return t("KIV Cp Country Placeholder", [example]);
}

function addressFields(context: FormContext): FormField[] {
  const { KIV } = context;
  const isBrazil = KIV.config.getInstanceConfig("defaultPrefix") === BRAZIL;
  const hasOwnNumber = fieldsOf(settingOf(context), "kivAddress").includes("street_number");
  const regions = (KIV.config.get("instance")?.regions ?? []).map((region) => String(region));
  // A list without entries would leave nobody on.
  const isTyped = regions.length === 0 || KIV.config.isSettingOn("enablesAddressAutocomplete");
  const part = (name: keyof UserFields, question: Question) =>
    ask(context, "address", "kivAddress", name, { locks: vouchedFor, ...question });
  return [
    ...part("address", {
      label: t("Address Field Placeholder"),
      error: t("Valid Geography Required"),
      autoComplete: hasOwnNumber ? "address-line1" : "street-address",
      addressParts: hasOwnNumber ? ["route"] : ["route", "street_number"],
      maxLength: constants.LIMIT_ADDRESS,
      e2eid: "address-profile-input",
    }),
    ...part("street_number", {
      label: t("Street Number"),
      error: t("Street Number is required"),
      addressParts: ["street_number"],
      e2eid: "street_number-profile-input",
    }),
    ...part("cp", {
      kind: "postcode",
      label: t("Cp"),
      error: t("Cp is required"),
      placeholder: postalCodeHint(context),
      autoComplete: "postal-code",
      addressParts: ["postal_code"],
      maxLength: constants.LIMIT_CP,
      e2eid: "cp-profile-input",
    }),
    ...part("neighborhood", {
      label: t("Neighborhood"),
      error: t("Neighborhood is Required"),
      autoComplete: "address-level3",
      addressParts: ["neighborhood"],
    }),
    ...part("city", {
      label: t("City"),
      error: t("City is required"),
      autoComplete: "address-level2",
      addressParts: [isBrazil ? "administrative_area_level_2" : "locality"],
      maxLength: constants.LIMIT_CITY,
      e2eid: "city-profile-input",
    }),
    ...part("region", {
      kind: isTyped ? "text" : "choice",
      label: t("Region"),
      error: t(isTyped ? "Region is required" : "Region is Required"),
      locks: isTyped ? vouchedFor : [],
      autoComplete: "address-level1",
      addressParts: ["administrative_area_level_1"],
      options: isTyped ? undefined : regions.map((region) => ({ value: region, label: region })),
    }),
    ...part("province", {
      label: t("Province: of an address"),
      error: t("Province is required"),
      autoComplete: "address-level1",
      addressParts: ["administrative_area_level_2"],
      maxLength: constants.LIMIT_PROVINCE,
      e2eid: "province-profile-input",
    }),
    ...part("country", {
      label: t("Country"),
      error: t("Country is Required"),
      autoComplete: "country-name",
      addressParts: ["country"],
      maxLength: constants.LIMIT_COUNTRY,
      e2eid: "country-profile-input",
    }),
  ];
}

const otherFields = (context: FormContext): FormField[] => [
  ...ask(context, "payment", "kivPayment_method", "payment_method", {
    label: t("Payment Method"),
    error: t("Payment Method is Required"),
    locks: vouchedFor,
  }),
  ...ask(context, "additional", "kivSubscription", "subscription", {
    label: t("Subscription"),
    error: t("Subscription is Required"),
    locks: vouchedFor,
  }),
];

/** The questions about the person, in the order of the form. */
export const personFields = (context: FormContext): FormField[] => [
  ...nameFields(context),
  ...withHint(context, contactFields(context)).filter((field) => !isKeptBack(context, field)),
  ...personalFields(context),
  ...documentFields(context),
  ...addressFields(context),
  ...otherFields(context),
];
