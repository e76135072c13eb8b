/*
 * These tests run the form's rules from settings to submitted data, using a fake KIV object
 * instead of a real clinic. Most cases describe a form as a small TestForm, which createContext
 * merges with the shared strictSettings and getFormFields turns into a list of fields. Later
 * groups pass those fields on to getInitialValues, createSubmission, parseAddress or
 * getCollapsibleFieldNames, so they also depend on the field rules tested first. A change to
 * strictSettings therefore moves the expected results of many tables at once. The parseInput
 * tables instead use hand-written partial fields and take just KIV from the context.
 */
import { describe, expect, it } from "vitest";
import { PROFILE_PARTS } from "../../../core/config/profile-fields.ts";
import { findProfileGaps } from "../../../core/navigation/profile-check.ts";
import { fakeKiv } from "../../../core/testing.ts";
import type { UserFields } from "../../../records/user.ts";
import { extendPhrases } from "../../../translations/translator.ts";
import { getCollapsibleFieldNames } from "./collapsible-fields.ts";
import type { FormContext } from "./field-policy.ts";
import { getFormFields } from "./form-fields.ts";
import { createSubmission, getInitialValues, toUserRecord } from "./form-values.ts";
import { parseAddress } from "./parse-address.ts";
import { parseInput } from "./parse-input.ts";
import type { FormField, FormSettings, FormValues, FormVariant } from "./types.ts";

/** Settings that require, hide and lock many more fields than those of the demo clinic. */
const strictSettings = {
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

/**
 * Each part may be left out. The defaults in createContext then describe a registration with an
 * empty record and no staff signed in.
 */
interface TestForm {
  clinicSettings?: Record<string, unknown>;
  variant?: FormVariant;
  formSettings?: Partial<FormSettings>;
  user?: UserFields;
  /** The user data of the signed-in staff, which contain their rights. Undefined if no staff are signed in. */
  staffRights?: Record<string, unknown>;
}

/**
 * Builds the context that the form functions expect. The variant and the signed-in staff are
 * independent of each other, so a case about a staff form has to pass staffRights itself if the
 * rule under test asks isAdminLoggedIn.
 */
function createContext({
  clinicSettings = {},
  variant = "registration",
  formSettings,
  user = {},
  staffRights,
}: TestForm): FormContext {
  // The merge is shallow: a case that passes userInfoPolicy replaces the whole object. With {
  // userInfoPolicy: { kivGender: 2 } }, for example, the policies for name, phone and email are
  // gone and those fields leave the form. Settings that a case does not name, such as
  // showRegistrationCommunicationOptions, keep their strict value, which is why many cases switch
  // them off explicitly.
  const allSettings: Record<string, unknown> = { ...strictSettings, ...clinicSettings };
  const KIV = fakeKiv({
    config: {
      getInstanceConfig: (name: string) => allSettings[name],
      get: () => ({}),
      isPortalInstance: () => allSettings.isPortal === 1,
    },
    // An empty object counts as signed-in staff without special rights, because the check compares
    // with undefined and not with the object's content.
    isAdminLoggedIn: () => staffRights !== undefined,
    isResourceLoggedIn: () => staffRights?.position === "resource",
    getLoggedUserDataField: (name: string) => staffRights?.[name],
  });
  // The form settings are spread last, so they add to the variant options such as
  // fieldsToComplete, lockedFields or extraFields.
  return { KIV, settings: { variant, ...formSettings }, user };
}

/** Lists the fields as text: "phone*" is required, "[phone]" is locked. */
const getOutline = (testForm: TestForm) =>
  getFormFields(createContext(testForm))
    .map(({ name, isRequired, isLocked }) => (isLocked ? `[${name}]` : name) + (isRequired ? "*" : ""))
    .join(" ");

// Policies in strictSettings are partly numbers and partly text, so the table also checks that
// both forms work: kivLastName "2" gives "lname*" and kivEmail "1" gives an optional "email".
// Among the clinic's own fields, custom_0 is absent because it is not enabled, and custom_3
// appears as "[custom_3]" because its editable setting is 0.
describe("the form's fields follow the clinic's settings for", () => {
  // These five fields are required because userInfoPolicyKivAddress is 2, although userInfoPolicy
  // sets kivAddress to 0. The case for Brazil shows the opposite: there kivAddress: 1 makes the
  // address optional, while userInfoPolicyKivAddress is still 2.
  const addressOutline = "address* cp* city* province* country*";
  // Each row holds a description, the form and its expected outline. In the one-time row,
  // ot_userInfoPolicy gives "fname*" for kivName: 2 and drops the phone for kivMobile: 0.
  // kivSocialName stays hidden despite its 2, because one-time users are not asked for it, and
  // fields without a policy there, such as the birthday, are shown as optional. In the row with
  // gender "U", the code counts as no value, so the field stays open, whereas "F" in the user's
  // own profile locks it.
  it.each<[string, TestForm, string]>([
    [
      "a new patient",
      {},
      `fname* lname* phone* email wants_sms wants_email gender* idtype* idnumber* ${addressOutline} custom_2* [custom_3] privacy_promotions privacy* custom_4*`,
    ],
    [
      "a one-time user",
      { variant: "oneTime", clinicSettings: { idtypes: { 1: "Tax code" }, customsLoginConfigurations: {} } },
      "fname* lname lname_2 email otherphone skypeid birthday birthplace gender idnumber subscription privacy* privacy_promotions",
    ],
    [
      "the user's own profile",
      { variant: "editing", user: { memberid: 5, fname: "Ana", phone: "123", gender: "F" } },
      `[fname]* lname* phone* email [gender]* idtype* idnumber* ${addressOutline} custom_2* [custom_3]`,
    ],
    [
      "a user whose gender is unknown",
      {
        variant: "editing",
        clinicSettings: {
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
      "staff who correct a patient's name",
      {
        variant: "patient",
        staffRights: {},
        clinicSettings: {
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
      "a doctor who may not see the patient's contacts",
      {
        variant: "patient",
        staffRights: { position: "resource" },
        clinicSettings: {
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
      "a user whose identity provider sends an invalid email address",
      {
        variant: "signOn",
        clinicSettings: {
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
      "a patient whose profile is incomplete",
      {
        variant: "completion",
        formSettings: { fieldsToComplete: ["kivMobile", "custom_2", "kivPrivacyPromotion"] },
        user: { memberid: 5, cannot_edit: 1 },
      },
      "phone* custom_2* privacy_promotions",
    ],
    [
      "a family member",
      {
        variant: "relative",
        formSettings: { lockedFields: ["phone"], asksCaregiverConsent: true },
        user: { memberid: 6 },
      },
      `fname* lname* [phone]* email gender* idtype idnumber ${addressOutline} custom_2* [custom_3] privacy_caregiver*`,
    ],
    [
      "a staff member's own profile",
      { variant: "editing", staffRights: {}, user: { memberid: 201 } },
      "fname lname phone email",
    ],
    [
      "staff who add a patient",
      { variant: "newPatient", staffRights: {} },
      "fname* lname phone email wants_sms wants_email gender idtype idnumber address cp city province country custom_2 [custom_3] privacy* custom_4",
    ],
    [
      "staff who add a patient and must fill in the same fields as patients",
      {
        variant: "newPatient",
        staffRights: { is_operator_use_same_compulsory_rules: 1 },
        clinicSettings: { idtypes: null },
      },
      `fname* lname* phone* email wants_sms wants_email gender* ${addressOutline} custom_2* [custom_3] privacy* custom_4*`,
    ],
    [
      "staff who edit a patient, if the clinic uses the newer patients' page",
      {
        variant: "patient",
        staffRights: {},
        clinicSettings: { enableBetaKivPage: { patients: 1 } },
        user: { memberid: 5, privacy: 0 },
      },
      "custom_1 custom_2 [custom_3] privacy custom_4",
    ],
    [
      "a new patient in Brazil",
      {
        clinicSettings: {
          defaultPrefix: "+55",
          userInfoPolicy: { kivAddress: 1 },
          idtypes: null,
          customsLoginConfigurations: {},
        },
      },
      "address cp neighborhood city region country privacy_promotions privacy*",
    ],
  ])("%s", (_, testForm, expectedOutline) => {
    // Both sides are sorted, so a row may list its fields in any order, but a missing, additional
    // or repeated field still fails. The order of the sections is not checked here.
    expect(getOutline(testForm).split(" ").sort()).toEqual(expectedOutline.split(" ").sort());
  });
});

// The rows combine the clinic's phone prefix, the saved document type and the variant. For "+34"
// the locked types are 1 and 3, so idtype "3" is locked, while "+39" locks type 1 alone and leaves
// a passport open. "+56" locks the document whatever its type, and "+1" has no entry and locks
// nothing.
it.each<[string, string, UserFields, FormVariant, boolean]>([
  ["users cannot change an Italian tax code", "+39", { idtype: "1" }, "editing", true],
  ["users can change the number of their passport in Italy", "+39", { idtype: "3" }, "editing", false],
  ["users cannot change a family member's document of type 3 in Spain", "+34", { idtype: "3" }, "relative", true],
  ["users cannot change any document in Chile", "+56", { idtype: "2" }, "editing", true],
  ["users can change their document in countries without such a rule", "+1", { idtype: "1" }, "editing", false],
  ["staff can change an Italian tax code", "+39", { idtype: "1" }, "patient", false],
  ["users can enter an Italian tax code if none is saved", "+39", { idtype: "1", idnumber: "" }, "editing", false],
])("%s", (_, defaultPrefix, fields, variant, isDocumentLocked) => {
  // The memberid makes the person an existing one, without which the row for a family member would
  // not be locked. The row's fields come last so that a row can replace the saved number "X1" with
  // an empty one.
  const user = { memberid: 5, idnumber: "X1", ...fields };
  const documentFields = getFormFields(createContext({ clinicSettings: { defaultPrefix }, variant, user }));
  // If the form had no field for the number, the result would be undefined and match neither true
  // nor false, so the test also proves that the field exists.
  expect(documentFields.find(({ name }) => name === "idnumber")?.isLocked).toBe(isDocumentLocked);
});

// Compares two separate pieces of code: findProfileGaps decides what a profile lacks, and
// getFormFields builds the form in which the user completes it. If they disagreed, the user would
// be asked for data that no field accepts. Each row is a setting that changes which fields exist
// or which of them count as missing.
it.each<[string, Record<string, unknown>]>([
  ["has no types of documents", { idtypes: null }],
  ["has one type of document", { idtypes: { 1: "Tax code" } }],
  ["is in Brazil", { defaultPrefix: "+55" }],
  ["shows street numbers", { showStreetNumberInAddress: 2, kivValidateZipCode: 1 }],
  [
    "has a field for a file",
    { customsLoginConfigurations: { custom_0: { enabled: 1, policy: 2, properties: { type: 4 } } } },
  ],
  [
    "has a list without options",
    { customsLoginConfigurations: { custom_0: { enabled: 1, policy: 2, properties: { type: 2 } } } },
  ],
  ["has turned off the separate settings for consents", { kivPrivacyPromotion: 0, kivPrivacySurvey: 0 }],
])("the form contains all missing fields if the clinic requires everything and %s", (_, clinicSettings) => {
  // The policies come after the row's settings, so every profile part is set to 2 in each row.
  const allSettings = {
    ...clinicSettings,
    userInfoPolicy: Object.fromEntries(PROFILE_PARTS.map((profilePart) => [profilePart, 2])),
  };
  const { KIV } = createContext({ clinicSettings: allSettings });
  // An empty record lacks every value, so this returns the longest list of gaps that the settings
  // can produce.
  const { fields } = findProfileGaps({}, (name) => KIV.config.getInstanceConfig(name as never), true);
  const formFieldsForGaps = getFormFields(
    createContext({ clinicSettings: allSettings, variant: "completion", formSettings: { fieldsToComplete: fields } }),
  );
  // A locked field does not cover its gap, because the user could not fill it in. Fields are
  // matched by their policy key, such as "kivMobile", and not by their name, such as "phone".
  const missingGaps = fields.filter((gap) => !formFieldsForGaps.some(({ key, isLocked }) => key === gap && !isLocked));
  // The second element guards against a test that passes without checking anything: if
  // findProfileGaps returned no gaps, the list of missing ones would be empty too.
  expect([missingGaps, fields.length > 15]).toEqual([[], true]);
});

/**
 * Supplies the properties that a hand-written FormField needs besides its name, key and kind. The
 * const assertion keeps "name" as a literal type, so that it fits FormSection.
 */
const baseField = { section: "name", label: "", error: "", isRequired: true, isLocked: false } as const;

describe("the submitted data", () => {
  // Plays through a whole submission: builds the fields, reads their initial values, lays the
  // typed values over them and submits both. The initial values are passed a second time so that
  // createSubmission can tell what the user has changed. In its result, "values" and "changes" are
  // checked separately below.
  function submit(testForm: TestForm, typedValues: FormValues) {
    const context = createContext(testForm);
    const fields = getFormFields(context);
    const initialValues = getInitialValues(context, fields);
    return createSubmission(context, fields, { ...initialValues, ...typedValues }, initialValues);
  }
  // The record contains awkward data on purpose: the email address is the text "null", and there
  // is no phone number or address although the settings require them.
  const user = { memberid: 5, fname: "Ana", email: "null", idtype: "3", idnumber: "X1", custom_2: "No" } as UserFields;

  // The invitation variant uses none of the standard fields, so the number has to come in through
  // extraFields. The record's idtype "3" must not slip into the values along with it.
  it("contain only the document number if an invited user confirms their identity", () => {
    const idnumberField: FormField = { ...baseField, name: "idnumber", key: "idnumber", kind: "text" };
    const { values } = submit(
      { variant: "invitation", formSettings: { extraFields: [idnumberField] }, user },
      { idnumber: "X1" },
    );
    expect(values).toMatchObject({ idnumber: "X1" });
    expect(values).not.toHaveProperty("idtype");
  });

  // The text "null" in the email address and the empty required fields must not be mistaken for
  // something that the user has typed.
  it("contain no changes if the user has typed nothing", () => {
    expect(submit({ variant: "editing", user }, {}).changes).toEqual({});
  });

  // The city is reported although the record has no such property. A blank answer to one of the
  // clinic's own fields is submitted as the text "null", which toUserRecord turns back into an
  // empty text. "Ana " is no change, because the record already holds "Ana".
  it("contain typed values, even if the record has no such field", () => {
    const { changes } = submit({ variant: "editing", user }, { city: "Verona", custom_2: " ", fname: "Ana " });
    expect(changes).toEqual({ city: "Verona", custom_2: "null" });
  });

  // The form shows the country's name while the record stores its code. An untouched "Italy" must
  // go back as "IT", or saving the form would rewrite the stored code.
  it("keep the country's code unless the user changes the country", () => {
    const testForm: TestForm = { variant: "patient", user: { ...user, country: "IT" } };
    const context = createContext(testForm);
    expect(getInitialValues(context, getFormFields(context)).country).toBe("Italy");
    expect(submit(testForm, {}).values.country).toBe("IT");
    expect(submit(testForm, { country: "France" }).values.country).toBe("France");
  });

  // A new person's input loses surplus spaces, gets a straight apostrophe and a capitalised
  // document number, and the phone number receives the clinic's prefix: "320 555 7788" becomes
  // "+393205557788". The same phone number in an existing record is returned as it was stored,
  // because the user has not touched it.
  it("are normalised, except for unchanged values of an existing user", () => {
    const typedValues = { fname: "Niccolò  Maria ", lname: "D’Amico", phone: "320 555 7788", idnumber: "ya 12 34" };
    expect(submit({}, typedValues).values).toMatchObject({
      fname: "Niccolò Maria",
      lname: "D'Amico",
      phone: "+393205557788",
      idnumber: "YA1234",
    });
    const existingUser = { memberid: 5, ...typedValues, idtype: "3" } as UserFields;
    const { values } = submit(
      { variant: "completion", formSettings: { fieldsToComplete: ["kivMobile"] }, user: existingUser },
      {},
    );
    expect(values.phone).toBe("320 555 7788");
  });

  // Type and number describe one document, so changing the number to "X2" also submits the
  // unchanged type "3", and clearing the number clears the type. If a new patient types a number
  // without choosing a type, "1" is submitted with it.
  it("always contain type and number of a document together", () => {
    expect(submit({ variant: "editing", user }, { idnumber: "X2" }).changes).toEqual({ idtype: "3", idnumber: "X2" });
    expect(submit({ variant: "editing", user }, { idnumber: "" }).changes).toEqual({ idtype: "", idnumber: "" });
    expect(submit({}, { idnumber: "RSS" }).values).toMatchObject({ idtype: "1", idnumber: "RSS" });
  });

  // The form for a family member has no privacy field, yet its values contain the consent. The
  // staff form does show the field, and leaving it untouched still submits true. For an existing
  // user who edits the profile, the property is left out altogether, so that saving does not touch
  // the stored consent.
  it("contain the privacy consent if the form has no field for it, and never revoke it", () => {
    expect(submit({ variant: "relative" }, {}).values.privacy).toBe(true);
    expect(submit({ variant: "editing", user }, {}).values).not.toHaveProperty("privacy");
    expect(submit({ variant: "newPatient", staffRights: {} }, {}).values.privacy).toBe(true);
  });

  // The inherited phone number is "123". It is left out when the user types nothing and also when
  // the user types the same "123", while a number that differs from it, whether stored or typed,
  // is submitted. The proposed city is submitted without any typing.
  it.each<[string, UserFields, FormValues, object]>([
    ["the proposed address", {}, {}, { city: "Verona" }],
    ["no phone number that is inherited from the account holder", {}, { phone: "123" }, { city: "Verona" }],
    ["the family member's own phone number", { phone: "+399" }, {}, { city: "Verona", phone: "+399" }],
    ["a typed phone number", {}, { phone: "+397" }, { city: "Verona", phone: "+397" }],
  ])("of a family member contain %s", (_, user, typedValues, expectedValues) => {
    const formSettings = { inheritedValues: { phone: "123" }, proposedValues: { city: "Verona" } };
    const { city, phone } = submit({ variant: "relative", formSettings, user }, typedValues).values;
    // Adds the phone number if it is defined, so an empty text in place of a missing number would
    // fail the comparison.
    expect({ city, ...(phone !== undefined && { phone }) }).toEqual(expectedValues);
  });
});

// Both conditions are needed: a portal without a title and a title outside a portal each fall back
// to the general label without a name.
it.each([
  [{ isPortal: 1, title: "Tre Tigli" }, "KIV Privacy Portal New Pre", "of Tre Tigli"],
  [{ isPortal: 1 }, "KIV Privacy Member New", undefined],
  [{ title: "Tre Tigli" }, "KIV Privacy Member New", undefined],
])(
  "the privacy consent names the owner of the policy only in a portal with a title: %o",
  (settings, label, expectedTextAfterLink) => {
    // The phrase has to be registered before the form is built, because the title replaces its
    // placeholder %{0} while the consent field is created.
    extendPhrases({ "Kiv Privacy Portal New Post: by name": "of %{0}" });
    const privacyConsent = getFormFields(createContext({ clinicSettings: settings })).find(
      ({ name }) => name === "privacy",
    );
    expect(privacyConsent).toMatchObject({ label, link: { textAfterLink: expectedTextAfterLink } });
  },
);

// The completion variant does not tell whom the form is about, so its row needs
// isAboutFamilyMember. It also has to list kivLastName in fieldsToComplete, or the form would not
// contain the field that the test looks up.
it.each<[string, Pick<TestForm, "variant" | "formSettings">, string | undefined]>([
  ["the user's own profile", { variant: "editing" }, "family-name"],
  ["a new family member", { variant: "relative" }, undefined],
  [
    "missing data of a family member",
    { variant: "completion", formSettings: { fieldsToComplete: ["kivLastName"], isAboutFamilyMember: true } },
    undefined,
  ],
])("the browser may fill in only the user's own data: %s", (_, testForm, autoComplete) => {
  const lastName = getFormFields(createContext(testForm)).find(({ name }) => name === "lname");
  expect(lastName).toMatchObject({ autoComplete });
});

// The field's date_type selects the format: 0 gives day, month and year, 1 gives month and year,
// and 2 gives the year.
it("formats the dates of the clinic's own fields, whether they are stored as text or Unix time", () => {
  const getDateText = (date_type: number, storedDate: string) => {
    const custom_3 = { enabled: 1, policy: 1, properties: { type: "3", date_type } };
    const context = createContext({
      clinicSettings: { customsLoginConfigurations: { custom_3 } },
      user: { custom_3: storedDate },
    });
    return getInitialValues(context, getFormFields(context)).custom_3;
  };
  // Months count from 0 in JavaScript, so 11 is December. The division turns milliseconds into the
  // seconds that the record stores, and noon keeps the date away from the change of day.
  const unixSeconds = String(new Date(2019, 11, 25, 12).getTime() / 1000);
  expect([getDateText(0, unixSeconds), getDateText(1, unixSeconds), getDateText(2, unixSeconds)]).toEqual([
    "25/12/2019",
    "12/2019",
    "2019",
  ]);
  // Text that is already formatted must come back unchanged. The year "2019" in particular must
  // not be read as 2019 seconds of Unix time, which would fall at the very start of 1970.
  expect([getDateText(0, "25/12/2019"), getDateText(2, "2019")]).toEqual(["25/12/2019", "2019"]);
});

// The reverse of what a submission does to empty answers: the text "null" becomes empty. Consents
// become "1" or "0", and other text is kept.
it("converts the form's values into the format of the user record", () => {
  expect(toUserRecord({ custom_0: "null", privacy_review: true, privacy_promotions: false, city: "Verona" })).toEqual({
    custom_0: "",
    privacy_review: "1",
    privacy_promotions: "0",
    city: "Verona",
  });
});

// The number is appended even if its digits occur inside the street's name: "2" is part of "25" in
// "Via 25 Aprile" but still has to be added. It is left out when the street is nothing but that
// number, which would otherwise give "12, 12".
it.each([
  ["Main Street", "12", "Main Street, 12"],
  ["Via 25 Aprile", "2", "Via 25 Aprile, 2"],
  ["12", "12", "12"],
])("a suggested address combines the street '%s' and the number '%s' into '%s'", (street, number, expectedAddress) => {
  // The components are recognised by their types and not by their position, so the number comes
  // before the street here, and the city carries a second type.
  const createComponent = (long_name: string, ...types: string[]) => ({ long_name, short_name: "", types });
  const suggestedPlace = {
    address_components: [
      createComponent(number, "street_number"),
      createComponent(street, "route"),
      createComponent("Verona", "locality", "political"),
    ],
  };
  const fields = getFormFields(createContext({}));
  // Address fields for which the place has no component are returned as empty texts instead of
  // being left out.
  expect(parseAddress(suggestedPlace, fields, "+39")).toEqual({
    address: expectedAddress,
    cp: "",
    city: "Verona",
    province: "",
    country: "",
  });
});

// The expected undefined means that the typed text is refused. "(0)" is dropped after +44 but its
// zero is kept after +39, where it belongs to the number. An unfinished "+44 (0" keeps its
// bracket, because the user may still be typing it. The second row contains invisible direction
// marks, a no-break space and special dashes, as copied text may. The maximum length counts digits
// without spaces: "4002 8831" has nine characters but eight digits and passes, and one more digit
// is refused.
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
])("a field %o converts %s into %s", (field, typedText, expectedText) => {
  expect(parseInput(createContext({}).KIV, field as FormField, "", typedText, true)).toBe(expectedText);
});

// Stored text may break the field's current rules, and the user must still be able to shorten it
// step by step. "1234" is accepted although it exceeds the maximum length of 2, because it is
// "12345" with a digit removed. Replacing the last letter of "figlia" is new input and is refused.
// Accepted deletions are returned exactly as typed, including a trailing space, without the
// clean-up that the previous table shows for phone numbers.
it.each<[string, Partial<FormField>, string, string, string | undefined]>([
  ["a note be deleted", { kind: "tel" }, "333 1112223 figlia", "333 1112223 figli", "333 1112223 figli"],
  ["the middle be deleted", { kind: "tel" }, "333 a 1112223 b", "333 1112223 b", "333 1112223 b"],
  ["only the note be deleted", { kind: "tel" }, "333 1112223 a", "333 1112223 ", "333 1112223 "],
  ["no letter be replaced", { kind: "tel" }, "333 1112223 figlia", "333 1112223 figlie", undefined],
  ["a letter be deleted", { kind: "text", digitsOnly: true }, "123-AB", "123-A", "123-A"],
  ["a digit be deleted", { kind: "text", digitsOnly: true, maxLength: 2 }, "12345", "1234", "1234"],
])("a stored text that the field no longer accepts lets %s", (_, field, storedText, typedText, expectedText) => {
  expect(parseInput(createContext({}).KIV, field as FormField, storedText, typedText, true)).toBe(expectedText);
});

// No staff are signed in for either row, so the variant alone makes the difference between the
// front desk and patients.
it.each([
  ["the front desk", "patient", ["phone", "hometel", "otherphone"]],
  ["patients", "editing", ["otherphone"]],
] as const)("%s can add a note to some phone numbers", (_, variant, expectedNames) => {
  const userInfoPolicy = { kivMobile: 1, kivLandline: 1, kivOtherphone: 1 };
  const fields = getFormFields(createContext({ variant, clinicSettings: { userInfoPolicy } }));
  // Returning an empty array removes a field from the result, since flatMap flattens it away. The
  // names are compared in the order of the form.
  expect(fields.flatMap(({ name, allowsPhoneNote }) => (allowsPhoneNote ? name : []))).toEqual(expectedNames);
});

describe('the fields behind "Add more" contain', () => {
  // The names carry no asterisks here, because getCollapsibleFieldNames returns plain names and
  // not an outline.
  const addressOutline = "address cp city province country";
  // With strictSettings, a new patient's optional fields are the email address and custom_3, plus
  // consents and channel choices, which stay visible. An address is collapsed as a whole or not at
  // all: a saved city keeps all five fields in view. A family member's document fields are listed
  // because their requirement is not enforced for relatives. Birthday and birthplace are optional
  // in the row about the tax code but stay visible, because the calculation needs them.
  it.each<[string, TestForm, string]>([
    ["a new patient's optional fields, but no consents", {}, "email custom_3"],
    [
      "all fields of an optional address",
      { clinicSettings: { userInfoPolicyKivAddress: 1 } },
      `email ${addressOutline} custom_3`,
    ],
    [
      "no address that is already partly filled in",
      { variant: "editing", user: { memberid: 5, city: "Verona" }, clinicSettings: { userInfoPolicyKivAddress: 1 } },
      "email custom_3",
    ],
    [
      "the contacts that a family member inherits",
      { variant: "relative", formSettings: { inheritedValues: { email: "ana@demo.example" } } },
      "email idtype idnumber custom_3",
    ],
    [
      "no fields from which the tax code is calculated",
      {
        clinicSettings: {
          enableAutomaticCFCalc: 1,
          userInfoPolicy: { ...strictSettings.userInfoPolicy, kivBirthday: 1, kivBirthplace: 1 },
        },
      },
      "email custom_3",
    ],
    ["nothing for staff", { variant: "newPatient", staffRights: {} }, ""],
  ])("%s", (_description, testForm, expectedFields) => {
    const context = createContext(testForm);
    // The names are joined without sorting, so unlike the outlines above, this also checks their
    // order.
    expect(getCollapsibleFieldNames(context, getFormFields(context)).join(" ")).toBe(expectedFields);
  });
});
