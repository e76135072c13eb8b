/*
 * Builds the card of a patient from the raw user record: some fields are copied as they are, the
 * rest become titled groups of entries ready to be drawn. Helpers list the entries of a group in
 * display order, and `present` drops those without a value. The standard consents skip that
 * filter, because a missing answer is itself worth showing. Groups left without entries are
 * removed at the very end.
 */
import { isOn } from "../../core/envelope.ts";
import { countryName } from "../../core/formats/countries.ts";
import { translateIDType } from "../../core/formats/identity-documents.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { UiIconName } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { hidesContacts } from "../../records/patient-contacts.ts";
import type { UserFields } from "../../records/user-fields.ts";
import { mayCallPatients } from "../../staff/voice-call.ts";
import { empty } from "../../utilities/emptiness.ts";
import { wholeNumber } from "../../utilities/numbers.ts";

export interface CardEntry {
  title: string;
  value: string;
  icon?: UiIconName;
  kind?: "phone" | "email";
}

/**
 * Code finds a group by `name`, as the booking code does with "address"; `title` is translated
 * text and no good for comparing.
 */
export interface CardGroup {
  name: "contacts" | "person" | "address" | "payment" | "privacy" | "more";
  title: string;
  values: CardEntry[];
}

/** What the page shows of a patient. */
export interface PatientCard
  extends Pick<
    UserFields,
    "memberid" | "fname" | "lname" | "lname_2" | "social_name" | "preSelectLastBookedArea" | "birthday"
  > {
  segments_info: NonNullable<UserFields["segments_info"]>;
  canSeeVoipWidget: boolean;
  /**
   * Filled from the user's `insuranceid`. It is copied whatever the settings say; whether a new
   * booking uses it is decided there.
   */
  preSelectLastBookedInsurance: UserFields["insuranceid"];
  insurance_plan: string | null;
  /**
   * Holds only groups with entries, so a search for one by name may find nothing.
   */
  infos: CardGroup[];
}

/**
 * All optional, because the configuration is cast to this shape and not checked against it.
 */
interface OwnField {
  enabled?: unknown;
  specific?: string;
  properties?: { type?: unknown };
}

/**
 * The `properties.type` that sends one of the clinic's own questions to the privacy group.
 */
const CONSENT = 6;

/**
 * Accepts `false` so that callers can write a condition in place of an entry. The type guard then
 * leaves plain entries.
 */
const present = (entries: (CardEntry | false)[]): CardEntry[] =>
  entries.filter((entry): entry is CardEntry => entry !== false && Boolean(entry.value));

/**
 * Any falsy value becomes an empty text, which `present` removes later. A number 0 is therefore
 * not shown as "0".
 */
const entry = (title: string, value: unknown, more: Partial<CardEntry> = {}): CardEntry => ({
  title,
  value: value ? String(value) : "",
  ...more,
});

/**
 * Three outcomes, not two: 1 is yes, 0 is no, and any other number reads as not given.
 */
function consent(title: string, given: unknown): CardEntry {
  const answer = wholeNumber(given);
  return entry(title, answer === 1 ? t("Yes") : answer === 0 ? t("No") : t("Privacy Not Given"));
}

/**
 * With contacts hidden, the four telephone entries give way to at most one: a mobile entry with a
 * placeholder text, and only if there is a mobile number and the viewer may call. Of the
 * telephones, only the mobile is marked with the kind "phone".
 */
function contacts(KIV: Kiv, user: UserFields): CardEntry[] {
  // `as const` keeps the icon a literal type; as a plain string it would not fit `UiIconName` once
  // spread into an entry.
  const telephone = { icon: "PhoneFlipSolid" } as const;
  const mail = { icon: "EnvelopeLight", kind: "email" } as const;
  const telephones = [
    entry(t("Mobile"), user.phone, { ...telephone, kind: "phone" }),
    entry(t("Home Telephone"), user.hometel, telephone),
    entry(t("Other Phone"), user.otherphone, telephone),
    entry(t("Work Telephone"), user.worktel, telephone),
  ];
  // Who may not read a number may still be allowed to call it.
  const hidden =
    user.phone && mayCallPatients(KIV)
      ? [entry(t("Mobile"), t("Kiv Number Hidden"), { ...telephone, kind: "phone" })]
      : [];
  return present([
    ...(hidesContacts(KIV) ? hidden : telephones),
    entry(t("Email"), user.email, mail),
    entry(t("Email 2"), user.email2, mail),
    entry(t("Email cc"), user.email_cc, mail),
    entry(t("Skype id"), user.skypeid),
  ]);
}

/**
 * An unknown or missing code gives an empty text, so `present` drops the entry.
 */
function genderIdentity(code: UserFields["social_gender"]): string {
  if (code === "T") return t("Transgender");
  if (code === "C") return t("Cisgender");
  return code === "NB" ? t("Nonbinary") : "";
}

/**
 * The clinic's configured name comes first. Without one, the code itself serves as the key for the
 * translation.
 */
function languageName(KIV: Kiv, code: string): string {
  const known = KIV.config.get("langs") as Record<string, string> | undefined;
  return known?.[code] ?? t(code);
}

/**
 * Gender is tested before it is translated, since the inner choice has no third branch and would
 * give a missing value the second label.
 */
const personal = (KIV: Kiv, user: UserFields): CardEntry[] =>
  present([
    entry(translateIDType(KIV, user.idtype), user.idnumber),
    entry(t("Birthday"), user.birthday_formatted || user.birthday),
    entry(t("Birthplace"), user.birthplace),
    user.gender ? entry(t("Gender"), user.gender === "M" ? t("Kiv Gender Male") : t("Kiv Gender Female")) : false,
    entry(t("Social Gender"), genderIdentity(user.social_gender)),
    user.language ? entry(t("Language"), languageName(KIV, user.language)) : false,
  ]);

const address = (KIV: Kiv, user: UserFields): CardEntry[] =>
  present([
    entry(t("Address"), user.address),
    KIV.config.isSettingOn("showStreetNumberInAddress") && entry(t("Street Number"), user.street_number),
    entry(t("Zip Code"), user.cp),
    entry(t("Neighborhood"), user.neighborhood),
    entry(t("City"), user.city),
    entry(t("Province: of an address"), user.province),
    entry(t("Region"), user.region),
    entry(t("Country"), countryName(user.country ?? "")),
  ]);

/** The clinic's own questions: consents stand with the others of their kind. */
function ownAnswers(KIV: Kiv, user: UserFields): Record<"privacy" | "more", CardEntry[]> {
  const fields = (KIV.config.getInstanceConfig("customsLoginConfigurations") ?? {}) as Record<string, OwnField>;
  const found: Record<"privacy" | "more", CardEntry[]> = { privacy: [], more: [] };
  // Sorted by key, so the order does not hang on how the configuration was stored. The sort
  // compares text: "field10" comes before "field2".
  for (const key of Object.keys(fields).sort()) {
    const { enabled, specific = "", properties } = fields[key] ?? {};
    // The key of a question is also the name of the user field that holds its answer.
    const value = (user as Record<string, unknown>)[key];
    if (!isOn(enabled) || !value) continue;
    // Unanswered questions have been skipped by now, unlike the standard consents, which are
    // listed whatever their state.
    if (wholeNumber(properties?.type) === CONSENT) found.privacy.push(consent(t(specific), value));
    else found.more.push(entry(t(specific), value));
  }
  return found;
}

export function buildPatientCard(KIV: Kiv, user: UserFields): PatientCard {
  const own = ownAnswers(KIV, user);
  // The order here is the order on the page, as the filter at the end keeps it.
  const groups: CardGroup[] = [
    { name: "contacts", title: t("Contacts"), values: contacts(KIV, user) },
    { name: "person", title: t("Personal Informations"), values: personal(KIV, user) },
    { name: "address", title: t("Address"), values: address(KIV, user) },
    {
      name: "payment",
      title: t("Payment"),
      values: present([
        entry(t("Payment Method"), user.payment_method),
        entry(t("Card Number"), user.subscription),
        entry(t("Insurance Plan"), user.insurance_plan),
      ]),
    },
    {
      name: "privacy",
      title: t("Privacy"),
      values: [
        consent(t("Privacy: accepted"), user.privacy),
        consent(t("Privacy Promotions"), user.privacy_promotions),
        consent(t("Privacy Review"), user.privacy_review),
        ...own.privacy,
      ],
    },
    { name: "more", title: t("Additional Informations"), values: own.more },
  ];
  // `memberid` moves on to the next id only past null or undefined, whereas an empty
  // `birthday_formatted` also gives way to the raw birthday.
  return {
    memberid: user.memberid ?? user.userid ?? user.id,
    fname: user.fname,
    lname: user.lname,
    lname_2: user.lname_2,
    social_name: user.social_name,
    birthday: user.birthday_formatted || user.birthday,
    segments_info: user.segments_info ?? [],
    canSeeVoipWidget: mayCallPatients(KIV),
    preSelectLastBookedArea: user.preSelectLastBookedArea,
    preSelectLastBookedInsurance: user.insuranceid,
    insurance_plan: user.insurance_plan || null,
    infos: groups.filter(({ values }) => values.length > 0),
  };
}

/** The name as staff read it: the one of the documents, and the one that the patient goes by. */
export function cardName({ fname, social_name, lname, lname_2 }: Partial<PatientCard>): string {
  // With `fname` "Anna", `social_name` "Alex" and `lname` "Rossi" the result is "Anna/Alex Rossi".
  // Missing parts are filtered out before joining, so they leave no double spaces.
  const first = `${fname ?? ""}${empty(social_name) ? "" : `/${social_name}`}`;
  return [first, lname, lname_2].filter((part) => !empty(part)).join(" ");
}
