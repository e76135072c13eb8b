/*
 * Turns the platform's raw user record into the card that the console stores and shows. Small
 * builders make the entries of one group each, reading clinic settings and the rights of the
 * signed-in user on the way, and `buildPatientCard` puts the groups in display order and drops the
 * empty ones. Values become display text here, so components need not know the raw codes. The name
 * formatter works on the finished card and can be used separately.
 */
import { getCountryName } from "../../core/formats/countries.ts";
import { translateIDType } from "../../core/formats/identity-documents.ts";
import type { Kiv } from "../../core/kiv.ts";
import { isFlagOn } from "../../core/platform-data.ts";
import type { UiIconName } from "../../kit/index.ts";
import { shouldHidePatientContacts } from "../../records/patient-contacts.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { canCallPatients } from "../../staff/voip-call.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toInteger } from "../../utilities/numbers.ts";

/**
 * An empty `value` marks an entry without data, which `omitEmptyEntries` removes. `kind` makes the
 * panel draw a mail link or a call button instead of plain text.
 */
export interface CardEntry {
  title: string;
  value: string;
  icon?: UiIconName;
  kind?: "phone" | "email";
}

/**
 * `name` is the stable key by which the panel filters groups; `title` is translated and must not
 * be used for that.
 */
export interface CardGroup {
  name: "contacts" | "person" | "address" | "payment" | "privacy" | "more";
  title: string;
  values: CardEntry[];
}

/** The patient's data as the console shows them. */
export interface PatientCard
  extends Pick<
    UserFields,
    "memberid" | "fname" | "lname" | "lname_2" | "social_name" | "preSelectLastBookedArea" | "birthday"
  > {
  segments_info: NonNullable<UserFields["segments_info"]>;
  canSeeVoipWidget: boolean;
  preSelectLastBookedInsurance: UserFields["insuranceid"];
  insurance_plan: string | null;
  infos: CardGroup[];
}

/**
 * Settings of one custom profile field. `specific` is the phrase key of its label.
 */
interface CustomFieldConfig {
  enabled?: unknown;
  specific?: string;
  properties?: { type?: unknown };
}

const CONSENT_FIELD_TYPE = 6;

/**
 * Accepts `false` so that callers can write a condition inline in the list of entries.
 */
const omitEmptyEntries = (entries: (CardEntry | false)[]): CardEntry[] =>
  entries.filter((entry): entry is CardEntry => entry !== false && Boolean(entry.value));

/**
 * Any falsy value becomes an empty string, so a number 0 is later omitted, whereas the string "0"
 * is kept.
 */
const createCardEntry = (title: string, value: unknown, more: Partial<CardEntry> = {}): CardEntry => ({
  title,
  value: value ? String(value) : "",
  ...more,
});

/**
 * Tells a refusal (0) from a question never answered. Since each outcome has its own text, a
 * consent still gets an entry when the user record has no value for it.
 */
function createConsentEntry(title: string, consentValue: unknown): CardEntry {
  const consentCode = toInteger(consentValue);
  return createCardEntry(title, consentCode === 1 ? t("Yes") : consentCode === 0 ? t("No") : t("Privacy Not Given"));
}

/**
 * Hiding contacts affects the phone numbers only; email addresses and the Skype id are listed
 * either way. Of the phone entries, just the mobile number has the kind "phone", so the others
 * never get a call button.
 */
function getContactEntries(KIV: Kiv, user: UserFields): CardEntry[] {
  const phoneOptions = { icon: "PhoneFlipSolid" } as const;
  const emailOptions = { icon: "EnvelopeLight", kind: "email" } as const;
  const phoneEntries = [
    createCardEntry(t("Mobile"), user.phone, { ...phoneOptions, kind: "phone" }),
    createCardEntry(t("Home Telephone"), user.hometel, phoneOptions),
    createCardEntry(t("Other Phone"), user.otherphone, phoneOptions),
    createCardEntry(t("Work Telephone"), user.worktel, phoneOptions),
  ];
  // Some staff may call patients without seeing their phone numbers. They get an entry that hides the number.
  const hiddenPhoneEntries =
    user.phone && canCallPatients(KIV)
      ? [createCardEntry(t("Mobile"), t("Kiv Number Hidden"), { ...phoneOptions, kind: "phone" })]
      : [];
  return omitEmptyEntries([
    ...(shouldHidePatientContacts(KIV) ? hiddenPhoneEntries : phoneEntries),
    createCardEntry(t("Email"), user.email, emailOptions),
    createCardEntry(t("Email 2"), user.email2, emailOptions),
    createCardEntry(t("Email cc"), user.email_cc, emailOptions),
    createCardEntry(t("Skype id"), user.skypeid),
  ]);
}

/**
 * An unknown or missing code gives an empty string, and the entry is then omitted. For example,
 * "X" leaves no line on the card.
 */
function formatGenderIdentity(code: UserFields["social_gender"]): string {
  if (code === "T") return t("Transgender");
  if (code === "C") return t("Cisgender");
  return code === "NB" ? t("Nonbinary") : "";
}

/**
 * Falls back to translating the code itself if the clinic's configuration has no name for the
 * language.
 */
function getLanguageName(KIV: Kiv, code: string): string {
  const languageNames = KIV.config.get("langs") as Record<string, string> | undefined;
  return languageNames?.[code] ?? t(code);
}

/**
 * A missing gender must yield `false` before the comparison with "M", which would otherwise label
 * it as female.
 */
const getPersonalEntries = (KIV: Kiv, user: UserFields): CardEntry[] =>
  omitEmptyEntries([
    createCardEntry(translateIDType(KIV, user.idtype), user.idnumber),
    createCardEntry(t("Birthday"), user.birthday_formatted || user.birthday),
    createCardEntry(t("Birthplace"), user.birthplace),
    user.gender
      ? createCardEntry(t("Gender"), user.gender === "M" ? t("Kiv Gender Male") : t("Kiv Gender Female"))
      : false,
    createCardEntry(t("Social Gender"), formatGenderIdentity(user.social_gender)),
    user.language ? createCardEntry(t("Language"), getLanguageName(KIV, user.language)) : false,
  ]);

/**
 * The street number is a separate entry only if the clinic has turned that setting on; otherwise
 * the condition yields `false` and is filtered out.
 */
const getAddressEntries = (KIV: Kiv, user: UserFields): CardEntry[] =>
  omitEmptyEntries([
    createCardEntry(t("Address"), user.address),
    KIV.config.isSettingOn("showStreetNumberInAddress") && createCardEntry(t("Street Number"), user.street_number),
    createCardEntry(t("Zip Code"), user.cp),
    createCardEntry(t("Neighborhood"), user.neighborhood),
    createCardEntry(t("City"), user.city),
    createCardEntry(t("Province: of an address"), user.province),
    createCardEntry(t("Region"), user.region),
    createCardEntry(t("Country"), getCountryName(user.country ?? "")),
  ]);

/**
 * Returns the values of the clinic's custom profile fields. Consents go to the "privacy" group, all others to "more".
 */
function getCustomFieldEntries(KIV: Kiv, user: UserFields): Record<"privacy" | "more", CardEntry[]> {
  const fields = (KIV.config.getInstanceConfig("customsLoginConfigurations") ?? {}) as Record<
    string,
    CustomFieldConfig
  >;
  const entriesByGroup: Record<"privacy" | "more", CardEntry[]> = { privacy: [], more: [] };
  // Sorting makes the order independent of how the configuration lists the fields. It compares
  // text, so "custom_10" comes before "custom_2".
  for (const key of Object.keys(fields).sort()) {
    const { enabled, specific = "", properties } = fields[key] ?? {};
    const value = (user as Record<string, unknown>)[key];
    // Skips fields that are switched off and fields for which this patient has no value.
    if (!isFlagOn(enabled) || !value) continue;
    if (toInteger(properties?.type) === CONSENT_FIELD_TYPE)
      entriesByGroup.privacy.push(createConsentEntry(t(specific), value));
    else entriesByGroup.more.push(createCardEntry(t(specific), value));
  }
  return entriesByGroup;
}

/**
 * The order of `groups` is the order on the page, and the first one left after filtering is the
 * one a phone shows open. The privacy group is not passed through `omitEmptyEntries`, because its
 * three standard consents have a text even when unanswered. Custom fields are collected once and
 * then split over the last two groups.
 */
export function buildPatientCard(KIV: Kiv, user: UserFields): PatientCard {
  const customEntries = getCustomFieldEntries(KIV, user);
  const groups: CardGroup[] = [
    { name: "contacts", title: t("Contacts"), values: getContactEntries(KIV, user) },
    { name: "person", title: t("Personal Informations"), values: getPersonalEntries(KIV, user) },
    { name: "address", title: t("Address"), values: getAddressEntries(KIV, user) },
    {
      name: "payment",
      title: t("Payment"),
      values: omitEmptyEntries([
        createCardEntry(t("Payment Method"), user.payment_method),
        createCardEntry(t("Card Number"), user.subscription),
        createCardEntry(t("Insurance Plan"), user.insurance_plan),
      ]),
    },
    {
      name: "privacy",
      title: t("Privacy"),
      values: [
        createConsentEntry(t("Privacy: accepted"), user.privacy),
        createConsentEntry(t("Privacy Promotions"), user.privacy_promotions),
        createConsentEntry(t("Privacy Review"), user.privacy_review),
        ...customEntries.privacy,
      ],
    },
    { name: "more", title: t("Additional Informations"), values: customEntries.more },
  ];
  // The id may come under any of three names, and the first that is neither null nor undefined
  // wins. Empty groups are removed, so a reader of `infos` can rely on each group having at least
  // one entry.
  return {
    memberid: user.memberid ?? user.userid ?? user.id,
    fname: user.fname,
    lname: user.lname,
    lname_2: user.lname_2,
    social_name: user.social_name,
    birthday: user.birthday_formatted || user.birthday,
    segments_info: user.segments_info ?? [],
    canSeeVoipWidget: canCallPatients(KIV),
    preSelectLastBookedArea: user.preSelectLastBookedArea,
    preSelectLastBookedInsurance: user.insuranceid,
    insurance_plan: user.insurance_plan || null,
    infos: groups.filter(({ values }) => values.length > 0),
  };
}

/** Formats the patient's name for staff: legal first name, preferred name after a slash, last names. */
export function formatPatientName({ fname, social_name, lname, lname_2 }: Partial<PatientCard>): string {
  // With first name "Anna", preferred name "Jo" and last name "Bell" the result is "Anna/Jo Bell".
  // Empty parts are left out, so no double spaces appear.
  const firstNames = `${fname ?? ""}${empty(social_name) ? "" : `/${social_name}`}`;
  return [firstNames, lname, lname_2].filter((part) => !empty(part)).join(" ");
}
