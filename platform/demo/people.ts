import { type Clinic, defineClinicState } from "../kernel/clinic.ts";
import { isFlagOn } from "../kernel/fields.ts";
import { DAY_SECONDS, formatDate } from "../kernel/time.ts";
import { operatorRights } from "./rights.ts";

/** Initial password of all demo users who can sign in. */
export const demoPassword = "demo-clinic";

/** The verification code that the demo accepts. It sends no real text messages or emails. */
export const demoVerificationCode = "123456";

/**
 * A patient or member of staff. Most fields have the same names as in the platform's records. `birthday` is YYYY-MM-DD.
 */
export interface Person {
  id: string;
  fname: string;
  lname: string;
  email: string;
  phone: string;
  idnumber: string;
  birthday: string;
  /** 0 patient, 1 admin, 2 super admin, 3 viewer, 4 operator. */
  is_admin: number;
  position: string;
  password: string;
  /** User id of the family member who manages this person's record. Empty for people who manage their own record. */
  parentid: string;
  validated: number | "";
  pwd_expired: number;
  favorite_resources: string[];
  privacy_modified: number;
  /** True after too many wrong passwords. */
  blocked: boolean;
  [field: string]: unknown;
}

export const createPerson = (id: string, fields: Record<string, unknown>): Person => ({
  fname: "",
  lname: "",
  email: "",
  phone: "",
  idnumber: "",
  idtype: "1",
  birthday: "",
  gender: "",
  is_admin: 0,
  position: "",
  password: "",
  parentid: "",
  validated: "",
  pwd_expired: 0,
  favorite_resources: [],
  privacy_modified: 0,
  blocked: false,
  country: "IT",
  // Without a saved language, the app keeps the language in which it was opened.
  language: "",
  certified: 1,
  trustability: 10,
  privacy: 1,
  privacy_promotions: 0,
  privacy_review: 0,
  privacy_caregiver: 1,
  ...fields,
  id,
});

type Address = [street: string, number: string, cp: string, city: string];

const veronaAddress: Address = ["Via Mazzini", "12", "37121", "Verona"];
const padovaAddress: Address = ["Via Roma", "40", "35122", "Padova"];

const patient = (
  id: string,
  [fname, lname, gender, birthday]: [string, string, "F" | "M", string],
  idnumber: string,
  [address, street_number, cp, city]: Address,
  otherFields: Record<string, unknown> = {},
): Person =>
  createPerson(id, {
    fname,
    lname,
    gender,
    birthday,
    idnumber,
    email: `${fname}.${lname}@demo.example`.toLowerCase(),
    phone: `+39320555${id}`,
    address,
    street_number,
    cp,
    city,
    province: city,
    region: "Veneto",
    password: demoPassword,
    ...otherFields,
  });

const createRelative = (id: string, parentid: string, name: [string, string, "F" | "M", string], idnumber: string) =>
  patient(id, name, idnumber, veronaAddress, { parentid, password: "" });

/** Id of a patient whom the clinic has invited, and who has not chosen a password yet. */
export const invitedPatientId = "1031";

const createPatients = (): Person[] => [
  patient("1001", ["Anna", "Rinaldi", "F", "1984-04-12"], "RNLNNA84D52L781X", veronaAddress, {
    email: "patient@demo.example",
    birthplace: "Verona",
    favorite_resources: ["301", "303"],
    insuranceid: "2",
    preSelectLastBookedInsurance: "2",
    preSelectLastBookedArea: { areaid: "1", province: "Verona", region: "Veneto" },
    hometel: "+390455551001",
    segments_info: [{ title: "Heart programme", label: "8a1f3c" }],
  }),
  createRelative("1002", "1001", ["Leo", "Rinaldi", "M", "2016-09-03"], "RNLLEO16P03L781K"),
  createRelative("1003", "1001", ["Teresa", "Rinaldi", "F", "1949-01-28"], "RNLTRS49A68L781V"),
  patient("1004", ["Bruno", "Castelli", "M", "1971-11-05"], "CSTBRN71S05L781Q", veronaAddress, { pwd_expired: 1 }),
  patient("1005", ["Carla", "Neri", "F", "1990-02-17"], "NRECRL90B57G224T", padovaAddress, { validated: "" }),
  patient("1006", ["Diego", "Fabbri", "M", "1966-07-30"], "", padovaAddress, { idtype: "" }),
  patient("1007", ["Eva", "Novak", "F", "1995-12-01"], "NVKVEA95T41Z118D", padovaAddress, { onetime_user: 1 }),
  patient("1008", ["Fabio", "Greco", "M", "1958-03-22"], "GRCFBA58C22L781M", veronaAddress, { blocked: true }),
  patient("1009", ["Gaia", "Serra", "F", "2001-06-09"], "SRRGAI01H49L781B", veronaAddress, { mustRenewFirst: true }),
  patient("1010", ["Hugo", "Bianchi", "M", "1979-10-14"], "BNCHGU79R14G224P", padovaAddress, {
    trustability: -1,
    // The clinic's own system has another phone number for this patient. The code for activating his health record is
    // sent to that number.
    clinicPhone: "+39 *** *** 77",
  }),
  patient("1011", ["Ines", "Costa", "F", "1987-08-25"], "CSTNSI87M65G224C", padovaAddress, { certified: 0 }),
  patient("1012", ["Jacopo", "Villa", "M", "1993-05-18"], "VLLJCP93E18L781H", veronaAddress),
  patient("1013", ["Karin", "Moser", "F", "1962-01-07"], "MSRKRN62A47A952S", veronaAddress, { language: "it" }),
  createRelative("1014", "1012", ["Lia", "Villa", "F", "2021-02-11"], "VLLLIA21B51L781N"),
  patient("1015", ["Marta", "Gallo", "F", "1975-09-29"], "GLLMRT75P69G224F", padovaAddress, {
    email: "family@demo.example",
  }),
  patient("1016", ["Nino", "Sala", "M", "1973-04-02"], "SLANNI73D02G224E", padovaAddress, {
    email: "family@demo.example",
  }),
  patient("1017", ["Petra", "Lenz", "F", "1982-03-16"], "LNZPTR82C56L781F", veronaAddress, {
    user_payment: {
      user_paymentid: "4001",
      type: "card",
      card_type: "Visa",
      last_four: "4417",
      holder: "Petra Lenz",
      expire_month: "09",
      expire_year: "2031",
      account: "",
    },
  }),
  patient(invitedPatientId, ["Rita", "Conti", "F", "1968-10-12"], "CNTRTI68R52L781S", veronaAddress, {
    password: "",
    pwd_expired: 1,
    privacy: 0,
  }),
  // Two patients with the same name, whom staff can distinguish by their birthdays.
  patient("1032", ["Ugo", "Sartori", "M", "1951-06-30"], "SRTGUO51H30L781D", veronaAddress, { password: "" }),
  patient("1033", ["Ugo", "Sartori", "M", "1983-02-14"], "SRTGUO83B14G224L", padovaAddress, { password: "" }),
  patient("1030", ["Olivia", "Zago", "F", "1969-03-15"], "ZGALVO69C55L781F", veronaAddress, { password: "" }),
];

/**
 * Adds each patient's id in the clinic's own system (`legacyid`). It equals the platform's id of another patient, to
 * reveal code that confuses the two ids.
 */
const createPatientsWithLegacyid = (): Person[] =>
  createPatients().map((person, position, all) => ({
    ...person,
    legacyid: all[(position + 5) % all.length]?.id,
  }));

const createStaff = (): Person[] => [
  createPerson("201", {
    fname: "Olga",
    lname: "Ferri",
    email: "operator@demo.example",
    phone: "+393205550201",
    is_admin: 4,
    password: demoPassword,
    ...operatorRights,
  }),
  createPerson("202", {
    fname: "Tina",
    lname: "Riva",
    email: "trainee@demo.example",
    phone: "+393205550202",
    is_admin: 4,
    password: demoPassword,
  }),
  createPerson("301", {
    fname: "Elena",
    lname: "Marchetti",
    email: "doctor@demo.example",
    phone: "+393205550301",
    is_admin: 3,
    position: "resource",
    password: demoPassword,
    is_operator_allowed_view_resource_agenda: 1,
    is_allowed_to_access_sensitive_data: 1,
    is_operator_allowed_to_manager_dossier_and_privacy: 1,
    is_operator_kiv_allowed_voip_calls: 1,
    is_operator_allowed_to_cancel_reservations: 1,
  }),
  createPerson("302", {
    fname: "Paolo",
    lname: "Ferrante",
    email: "head-doctor@demo.example",
    phone: "+393205550302",
    is_admin: 4,
    position: "resource",
    password: demoPassword,
    ...operatorRights,
    is_operator_allowed_to_manage_only_assigned_resources: 1,
    is_advanded_resource_use_related_resource_actions: 1,
  }),
];

export const people: (clinic: Clinic) => Map<string, Person> = defineClinicState((clinic) => {
  const validated = clinic.unixSeconds() - 90 * DAY_SECONDS;
  const unvalidated = new Set(["1005", invitedPatientId]);
  return new Map(
    [...createPatientsWithLegacyid(), ...createStaff()].map((person) => [
      person.id,
      {
        ...person,
        created: validated,
        privacy_modified: validated,
        validated: unvalidated.has(person.id) ? "" : validated,
      },
    ]),
  );
});

/** Returns true for staff, whose `is_admin` is 1 to 4. */
export const mayUseBackOffice = (person: Person): boolean => person.is_admin >= 1 && person.is_admin <= 4;

/**
 * Returns false for people without a password, such as relatives, and for one-time users, who booked without an
 * account.
 */
export const hasAccount = (person: Person): boolean => person.password !== "" && !isFlagOn(person.onetime_user);

export const relativesOf = (clinic: Clinic, id: string): Person[] =>
  [...people(clinic).values()].filter((person) => person.parentid === id);

/**
 * Returns true for the user's own record, and for relatives whose record the user manages. Staff may manage all
 * patients.
 */
export const mayManage = (user: Person, person: Person): boolean =>
  user.id === person.id || person.parentid === user.id || (mayUseBackOffice(user) && !mayUseBackOffice(person));

export const getFullName = ({ fname, lname }: Person): string => `${fname} ${lname}`.trim();

export const formatBirthday = (clinic: Clinic, { birthday }: Person): string => {
  const seconds = Date.parse(`${birthday}T00:00:00Z`) / 1000;
  return Number.isNaN(seconds) ? "" : formatDate(seconds, clinic.settings.dateFormat as "eu");
};
