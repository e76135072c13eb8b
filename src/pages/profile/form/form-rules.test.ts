import { describe, expect, it } from "vitest";
import { profileParts } from "../../../core/config/profile-fields.ts";
import { profileGaps } from "../../../core/navigation/profile-check.ts";
import { fakeKiv } from "../../../core/testing.ts";
import { extendPhrases } from "../../../phrases/translator.ts";
import type { UserFields } from "../../../records/user.ts";
import { addressOf } from "./address.ts";
import { formFields } from "./fields.ts";
import { askedLater } from "./later.ts";
import type { FormContext } from "./policy.ts";
import { readTyped } from "./typed.ts";
import type { FormField, FormSettings, FormValues, FormVariant } from "./types.ts";
import { asRecord, startValues, submission } from "./values.ts";

/** Demands, hides and locks much more than the demo clinic. */
const strict = {
  userInfoPolicy: {
    kivName: 2,
    kivLastName: "2",
    kivMobile: 2,
    kivEmail: "1",
    kivLandline: 0,
    kivGender: 2,
    kivIdnumber: 2,
    kivAddress: 0,
    kivPrivacyPromotion: 1,
  },
  userInfoPolicyKivAddress: 2,
  ot_userInfoPolicy: { kivName: 2, kivMobile: 0, kivSocialName: 2, kivAddress: 0, kivLandline: 0 },
  showRegistrationCommunicationOptions: 1,
  kivPrivacyPromotion: 1,
  idtypes: { 3: "Passport", 1: "Tax code" },
  defaultPrefix: "+39",
  customsLoginConfigurations: {
    custom_0: { enabled: "0", policy: 2, properties: { type: "0" } },
    custom_1: { enabled: "1", policy: 0, properties: { type: "0" } },
    custom_2: { enabled: 1, policy: 2, properties: { type: "2", options: "Yes, No ,Maybe" } },
    custom_3: { enabled: 1, policy: 1, properties: { type: "3", date_type: "0", editable: 0 } },
    custom_4: { enabled: 1, policy: 2, properties: { type: "6" } },
  },
};

interface Situation {
  settings?: Record<string, unknown>;
  variant?: FormVariant;
  more?: Partial<FormSettings>;
  user?: UserFields;
  /** The signed-in back-office user's rights; nobody of the back office without. */
  admin?: Record<string, unknown>;
}

function contextOf({ settings = {}, variant = "registration", more, user = {}, admin }: Situation): FormContext {
  const clinic: Record<string, unknown> = { ...strict, ...settings };
  const KIV = fakeKiv({
    config: {
      getInstanceConfig: (name: string) => clinic[name],
      get: () => ({}),
      isPortalInstance: () => clinic.isPortal === 1,
    },
    isAdminLoggedIn: () => admin !== undefined,
    isResourceLoggedIn: () => admin?.position === "resource",
    getLoggedUserDataField: (name: string) => admin?.[name],
  });
  return { KIV, settings: { variant, ...more }, user };
}

/** "phone*" is demanded, "[phone]" locked. */
const outline = (situation: Situation) =>
  formFields(contextOf(situation))
    .map(({ name, isRequired, isLocked }) => (isLocked ? `[${name}]` : name) + (isRequired ? "*" : ""))
    .join(" ");

describe("what the form asks", () => {
  const address = "address* cp* city* province* country*";
  it.each<[string, Situation, string]>([
    [
      "a new patient",
      {},
      `fname* lname* phone* email wants_sms wants_email gender* idtype* idnumber* ${address} custom_2* [custom_3] privacy_promotions privacy* custom_4*`,
    ],
    [
      "somebody who comes once",
      { variant: "oneTime", settings: { idtypes: { 1: "Tax code" }, customsLoginConfigurations: {} } },
      "fname* lname lname_2 email otherphone skypeid birthday birthplace gender idnumber subscription privacy* privacy_promotions",
    ],
    [
      "the owner",
      { variant: "editing", user: { memberid: 5, fname: "Ana", phone: "123", gender: "F" } },
      `[fname]* lname* phone* email [gender]* idtype* idnumber* ${address} custom_2* [custom_3]`,
    ],
    [
      "an owner whose gender nobody has asked",
      {
        variant: "editing",
        settings: {
          userInfoPolicy: { kivGender: 2 },
          idtypes: null,
          userInfoPolicyKivAddress: 0,
          customsLoginConfigurations: {},
        },
        user: { memberid: 5, gender: "U" },
      },
      "gender*",
    ],
    [
      "the back office, which corrects a misspelt name",
      {
        variant: "patient",
        admin: {},
        settings: {
          userInfoPolicy: { kivName: 2, kivLastName: 2 },
          idtypes: null,
          userInfoPolicyKivAddress: 0,
          customsLoginConfigurations: {},
          showRegistrationCommunicationOptions: 0,
        },
        user: { memberid: 5, fname: "Ana", lname: "Ruis", privacy: "1" },
      },
      "fname* lname privacy*",
    ],
    [
      "a doctor who may not read how to reach the patient",
      {
        variant: "patient",
        admin: { position: "resource" },
        settings: {
          userInfoPolicy: { kivName: 2, kivMobile: 2, kivEmail: 1, kivLandline: 1, kivSkypeid: 1 },
          idtypes: null,
          userInfoPolicyKivAddress: 0,
          customsLoginConfigurations: {},
          showRegistrationCommunicationOptions: 0,
        },
        user: { memberid: 5, fname: "Ana", phone: "123" },
      },
      "fname* skypeid privacy",
    ],
    [
      "somebody whose identity provider knows no usable e-mail address",
      {
        variant: "signOn",
        settings: {
          userInfoPolicy: { kivMobile: 2, kivEmail: 2 },
          idtypes: null,
          userInfoPolicyKivAddress: 0,
          customsLoginConfigurations: {},
          showRegistrationCommunicationOptions: 0,
        },
        user: { phone: "123", email: "n/a" },
      },
      "[phone]* email* privacy_promotions privacy*",
    ],
    [
      "a patient who lacks something",
      {
        variant: "completion",
        more: { fieldsToComplete: ["kivMobile", "custom_2", "kivPrivacyPromotion"] },
        user: { memberid: 5, cannot_edit: 1 },
      },
      "phone* custom_2* privacy_promotions",
    ],
    [
      "for a relative",
      { variant: "relative", more: { lockedFields: ["phone"], asksCaregiverConsent: true }, user: { memberid: 6 } },
      `fname* lname* [phone]* email gender* idtype idnumber ${address} custom_2* [custom_3] privacy_caregiver*`,
    ],
    [
      "a back-office user's own data",
      { variant: "editing", admin: {}, user: { memberid: 201 } },
      "fname lname phone email",
    ],
    [
      "the back office, for a patient",
      { variant: "newPatient", admin: {} },
      "fname* lname phone email wants_sms wants_email gender idtype idnumber address cp city province country custom_2 [custom_3] privacy* custom_4",
    ],
    [
      "a back office that is bound by the patients' rules",
      { variant: "newPatient", admin: { is_operator_use_same_compulsory_rules: 1 }, settings: { idtypes: null } },
      `fname* lname* phone* email wants_sms wants_email gender* ${address} custom_2* [custom_3] privacy* custom_4*`,
    ],
    [
      "the back office beside the newer patients' page",
      {
        variant: "patient",
        admin: {},
        settings: { enableBetaKivPage: { patients: 1 } },
        user: { memberid: 5, privacy: 0 },
      },
      "custom_1 custom_2 [custom_3] privacy custom_4",
    ],
    [
      "in Brazil",
      {
        settings: {
          defaultPrefix: "+55",
          userInfoPolicy: { kivAddress: 1 },
          idtypes: null,
          customsLoginConfigurations: {},
        },
      },
      "address cp neighborhood city region country privacy_promotions privacy*",
    ],
  ])("%s", (_, situation, expected) => {
    expect(outline(situation).split(" ").sort()).toEqual(expected.split(" ").sort());
  });
});

it.each<[string, UserFields, FormVariant, boolean]>([
  ["+39", { idtype: "1" }, "editing", true],
  ["+39", { idtype: "3" }, "editing", false],
  ["+34", { idtype: "3" }, "relative", true],
  ["+56", { idtype: "2" }, "editing", true],
  ["+1", { idtype: "1" }, "editing", false],
  ["+39", { idtype: "1" }, "patient", false],
  ["+39", { idtype: "1", idnumber: "" }, "editing", false],
])("in a country with %s, a stored document %o is locked while %s: %s", (defaultPrefix, fields, variant, expected) => {
  const user = { memberid: 5, idnumber: "X1", ...fields };
  const document = formFields(contextOf({ settings: { defaultPrefix }, variant, user }));
  expect(document.find(({ name }) => name === "idnumber")?.isLocked).toBe(expected);
});

it.each<[string, Record<string, unknown>]>([
  ["knows no documents", { idtypes: null }],
  ["knows one document", { idtypes: { 1: "Tax code" } }],
  ["names no regions", { defaultPrefix: "+55" }],
  ["shows street numbers", { showStreetNumberInAddress: 2, kivValidateZipCode: 1 }],
  ["wants a file", { customsLoginConfigurations: { custom_0: { enabled: 1, policy: 2, properties: { type: 4 } } } }],
  [
    "offers no answers",
    { customsLoginConfigurations: { custom_0: { enabled: 1, policy: 2, properties: { type: 2 } } } },
  ],
  ["asks consents by the policy only", { kivPrivacyPromotion: 0, kivPrivacySurvey: 0 }],
])("a form closes every gap when the clinic demands everything and %s", (_, more) => {
  const settings = { ...more, userInfoPolicy: Object.fromEntries(profileParts.map((part) => [part, 2])) };
  const { KIV } = contextOf({ settings });
  const { fields } = profileGaps({}, (name) => KIV.config.getInstanceConfig(name as never), true);
  const asked = formFields(contextOf({ settings, variant: "completion", more: { fieldsToComplete: fields } }));
  const open = fields.filter((gap) => !asked.some(({ key, isLocked }) => key === gap && !isLocked));
  expect([open, fields.length > 15]).toEqual([[], true]);
});

const number = { section: "name", label: "", error: "", isRequired: true, isLocked: false } as const;

describe("what is sent", () => {
  function send(situation: Situation, typed: FormValues) {
    const context = contextOf(situation);
    const fields = formFields(context);
    const before = startValues(context, fields);
    return submission(context, fields, { ...before, ...typed }, before);
  }
  const user = { memberid: 5, fname: "Ana", email: "null", idtype: "3", idnumber: "X1", custom_2: "No" } as UserFields;

  it("is the number alone when an invited person proves who they are", () => {
    const idnumber: FormField = { ...number, name: "idnumber", key: "idnumber", kind: "text" };
    const { values } = send({ variant: "invitation", more: { extraFields: [idnumber] }, user }, { idnumber: "X1" });
    expect(values).toMatchObject({ idnumber: "X1" });
    expect(values).not.toHaveProperty("idtype");
  });

  it("is nothing when nobody has typed, whatever the record lacks or how it writes it", () => {
    expect(send({ variant: "editing", user }, {}).changes).toEqual({});
  });

  it("is what was typed, also where the record had no such field", () => {
    const { changes } = send({ variant: "editing", user }, { city: "Verona", custom_2: " ", fname: "Ana " });
    expect(changes).toEqual({ city: "Verona", custom_2: "null" });
  });

  it("is a country's code for as long as nobody changes its name", () => {
    const situation: Situation = { variant: "patient", user: { ...user, country: "IT" } };
    const context = contextOf(situation);
    expect(startValues(context, formFields(context)).country).toBe("Italy");
    expect(send(situation, {}).values.country).toBe("IT");
    expect(send(situation, { country: "France" }).values.country).toBe("France");
  });

  it("is in one form, but for what the clinic has written and nobody changes", () => {
    const typed = { fname: "Niccolò  Maria ", lname: "D’Amico", phone: "320 555 7788", idnumber: "ya 12 34" };
    expect(send({}, typed).values).toMatchObject({
      fname: "Niccolò Maria",
      lname: "D'Amico",
      phone: "+393205557788",
      idnumber: "YA1234",
    });
    const known = { memberid: 5, ...typed, idtype: "3" } as UserFields;
    const { values } = send({ variant: "completion", more: { fieldsToComplete: ["kivMobile"] }, user: known }, {});
    expect(values.phone).toBe("320 555 7788");
  });

  it("holds a document's type and number together", () => {
    expect(send({ variant: "editing", user }, { idnumber: "X2" }).changes).toEqual({ idtype: "3", idnumber: "X2" });
    expect(send({ variant: "editing", user }, { idnumber: "" }).changes).toEqual({ idtype: "", idnumber: "" });
    expect(send({}, { idnumber: "RSS" }).values).toMatchObject({ idtype: "1", idnumber: "RSS" });
  });

  it("presupposes the consent where the form does not ask for it, and never takes it back", () => {
    expect(send({ variant: "relative" }, {}).values.privacy).toBe(true);
    expect(send({ variant: "editing", user }, {}).values).not.toHaveProperty("privacy");
    expect(send({ variant: "newPatient", admin: {} }, {}).values.privacy).toBe(true);
  });

  it.each<[string, UserFields, FormValues, object]>([
    ["the address that a new relative most likely shares", {}, {}, { city: "Verona" }],
    ["no contact that is only the parent's, which may change", {}, { phone: "123" }, { city: "Verona" }],
    ["a contact of the relative's own", { phone: "+399" }, {}, { city: "Verona", phone: "+399" }],
    ["one that was typed", {}, { phone: "+397" }, { city: "Verona", phone: "+397" }],
  ])("holds for a relative %s", (_, user, typed, expected) => {
    const more = { inherited: { phone: "123" }, proposed: { city: "Verona" } };
    const { city, phone } = send({ variant: "relative", more, user }, typed).values;
    expect({ city, ...(phone !== undefined && { phone }) }).toEqual(expected);
  });
});

it.each([
  [{ isPortal: 1, title: "Tre Tigli" }, "KIV Privacy Portal New Pre", "of Tre Tigli"],
  [{ isPortal: 1 }, "KIV Privacy Member New", undefined],
  [{ title: "Tre Tigli" }, "KIV Privacy Member New", undefined],
])("the consent of a registration says whose policy it is: %o", (settings, label, after) => {
  extendPhrases({ "Kiv Privacy Portal New Post: by name": "of %{0}" });
  const consent = formFields(contextOf({ settings })).find(({ name }) => name === "privacy");
  expect(consent).toMatchObject({ label, link: { after } });
});

it("shows dates of the clinic's own questions in their form, however they are stored", () => {
  const shown = (date_type: number, stored: string) => {
    const custom_3 = { enabled: 1, policy: 1, properties: { type: "3", date_type } };
    const context = contextOf({ settings: { customsLoginConfigurations: { custom_3 } }, user: { custom_3: stored } });
    return startValues(context, formFields(context)).custom_3;
  };
  const seconds = String(new Date(2019, 11, 25, 12).getTime() / 1000);
  expect([shown(0, seconds), shown(1, seconds), shown(2, seconds)]).toEqual(["25/12/2019", "12/2019", "2019"]);
  expect([shown(0, "25/12/2019"), shown(2, "2019")]).toEqual(["25/12/2019", "2019"]);
});

it("writes answers as the record holds them", () => {
  expect(asRecord({ custom_0: "null", privacy_review: true, privacy_promotions: false, city: "Verona" })).toEqual({
    custom_0: "",
    privacy_review: "1",
    privacy_promotions: "0",
    city: "Verona",
  });
});

it.each([
  ["Main Street", "12", "Main Street, 12"],
  ["Via 25 Aprile", "2", "Via 25 Aprile, 2"],
  ["12", "12", "12"],
])("a suggested address keeps street %s and number %s", (street, number, expected) => {
  const part = (long_name: string, ...types: string[]) => ({ long_name, short_name: "", types });
  const place = {
    address_components: [part(number, "street_number"), part(street, "route"), part("Verona", "locality", "political")],
  };
  const fields = formFields(contextOf({}));
  expect(addressOf(place, fields, "+39")).toEqual({
    address: expected,
    cp: "",
    city: "Verona",
    province: "",
    country: "",
  });
});

it.each<[Partial<FormField>, string, string | undefined]>([
  [{ kind: "tel" }, "+39 (320) 555-7788", "+393205557788"],
  [{ kind: "tel" }, "\u202d+39\u00a0320\u2011555\u20137788\u202c", "+393205557788"],
  [{ kind: "tel" }, "tel:+39-320-555-7788", "+393205557788"],
  [{ kind: "tel" }, "+44 (0)7911 123456", "+447911123456"],
  [{ kind: "tel" }, "(0044) (0) 7911 123456", "00447911123456"],
  [{ kind: "tel" }, "+39 (0)45 5551001", "+390455551001"],
  [{ kind: "tel" }, "+44 (0", "+44(0"],
  [{ kind: "tel" }, "+1 (2", "+12"],
  [{ kind: "tel" }, "call me", undefined],
  [{ kind: "birthday" }, "1991-02-14", "14/02/1991"],
  [{ kind: "birthday" }, "14021991", "14/02/1991"],
  [{ kind: "date", dateParts: ["m", "Y"] }, "21991", "02/1991"],
  [{ kind: "text", digitsOnly: true }, "12a", undefined],
  [{ kind: "text", digitsOnly: true, maxLength: 8 }, "4002 8831", "40028831"],
  [{ kind: "text", digitsOnly: true, maxLength: 8 }, "4002 8831 2", undefined],
])("a field %o takes %s as %s", (field, typed, expected) => {
  expect(readTyped(contextOf({}).KIV, field as FormField, "", typed, true)).toBe(expected);
});

describe('what waits behind "Add more"', () => {
  const address = "address cp city province country";
  it.each<[string, Situation, string]>([
    ["a new patient's optional answers, and no consents", {}, "email custom_3"],
    ["an address, whole", { settings: { userInfoPolicyKivAddress: 1 } }, `email ${address} custom_3`],
    [
      "not an address of which a part is known",
      { variant: "editing", user: { memberid: 5, city: "Verona" }, settings: { userInfoPolicyKivAddress: 1 } },
      "email custom_3",
    ],
    [
      "what a relative only takes over",
      { variant: "relative", more: { inherited: { email: "ana@demo.example" } } },
      "email idtype idnumber custom_3",
    ],
    [
      "nothing from which the tax code is worked out",
      {
        settings: {
          enableAutomaticCFCalc: 1,
          userInfoPolicy: { ...strict.userInfoPolicy, kivBirthday: 1, kivBirthplace: 1 },
        },
      },
      "email custom_3",
    ],
    ["nothing at the front desk", { variant: "newPatient", admin: {} }, ""],
  ])("%s", (_case, situation, expected) => {
    const context = contextOf(situation);
    expect(askedLater(context, formFields(context)).join(" ")).toBe(expected);
  });
});
