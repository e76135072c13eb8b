/*
 * Finds, registers, changes and removes the clinic's people, who live as objects in the clinic's
 * map of people. New accounts and new relatives pass through the same steps: a duplicate check, a
 * check for names, and a record that is filled in and then stored. Handlers for an existing person
 * mostly resolve the id in the path with requireManagedPerson first, so they never touch a record
 * that the caller does not manage. Records are changed in place and nothing rolls a change back,
 * so a check that may refuse the data has to run before the first assignment.
 */
import {
  createPerson,
  demoVerificationCode,
  hasAccount,
  mayUseBackOffice,
  type Person,
  people,
  relativesOf,
} from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { offersConvention } from "../kernel/conventions.ts";
import { type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, isRecord, toInteger, toText } from "../kernel/fields.ts";
import { ok, okList, refusal } from "../kernel/responses.ts";
import { hasActiveStatus } from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";
import { findAccountsByContact, findPersonByIdNumber, findSharedContact } from "./person-matching.ts";
import { closeUserSessions, openSession } from "./sessions-store.ts";
import { createUserRecord, deviceFieldNames, registrationFields, updateProfile } from "./user-record.ts";
import { requireManagedPerson, sendVerificationCode } from "./verification-codes.ts";

/** Birthplaces by their code in the Italian tax code. */
export const birthplacesByTownCode = {
  L781: "Verona",
  G224: "Padova",
  L840: "Vicenza",
  L736: "Venezia",
  A952: "Bolzano",
  H501: "Roma",
};

/**
 * Throws a refusal that lists the ids of the people who already use the data. Pass ownId when the
 * data belong to an existing record, so that a person who saves unchanged data is not reported as
 * their own duplicate.
 */
const rejectDuplicates = (clinic: Clinic, data: Fields, ownId = "") => {
  if (isFlagOn(data.bypass_all_duplicates)) return;
  const idNumberHolder = findPersonByIdNumber(clinic, data, ownId);
  // The Set keeps somebody who matches by both ID number and contact from being listed twice.
  const holders = new Set([...(idNumberHolder ? [idNumberHolder] : []), ...findAccountsByContact(clinic, data, ownId)]);
  if (holders.size) {
    throw refusal(
      "Somebody else already uses this telephone number, email address or document.",
      "VELQUIN_USER_DUPLICATE",
      [...holders].map(({ id }) => ({ user_id: id })),
    );
  }
};

const requireNames = (data: Fields) => {
  // Names are trimmed before the test, so a name of nothing but spaces counts as missing. The
  // refusal carries one message per missing field, keyed by the field's name.
  const missing = ["fname", "lname"].filter((name) => !toText(data[name]).trim());
  if (missing.length) {
    throw refusal(
      "Please fill in the marked fields.",
      "VELQUIN_VALIDATION_ERROR",
      Object.fromEntries(missing.map((name) => [name, "Please fill this in."])),
    );
  }
};

/**
 * Checks the names before anything is created. The fields in otherFields are spread last, so they
 * win over the default dates.
 */
const addPerson = (clinic: Clinic, data: Fields, otherFields: Fields): Person => {
  requireNames(data);
  const person = createPerson(clinic.newId(), {
    created: clinic.unixSeconds(),
    privacy_modified: clinic.unixSeconds(),
    ...otherFields,
  });
  updateProfile(clinic, person, data);
  // The person enters the map only after the profile is filled in. If updateProfile throws, no
  // half-filled record stays behind.
  people(clinic).set(person.id, person);
  return person;
};

const addRelative = (clinic: Clinic, holder: Person, data: Fields): Person => {
  // The limit counts existing relatives: with a maximum of 3, a holder who has 3 is refused the
  // fourth.
  if (relativesOf(clinic, holder.id).length >= toInteger(clinic.settings.maxRelativesNum)) {
    throw refusal("You cannot add more family members.", "VELQUIN_USER_MAX_RELATIVES_NUM");
  }
  // Passes on the ID number alone, so a relative may share the holder's phone number and email
  // address. The flag that skips the duplicate check is also left out, so it has no effect for
  // relatives.
  rejectDuplicates(clinic, { idnumber: data.idnumber });
  return addPerson(clinic, data, { parentid: holder.id });
};

/**
 * Creates the code with which a one-time user signs in: the demo's verification code plus the number of other one-time
 * users with the same phone number or email address.
 */
const createOneTimeUserCode = (clinic: Clinic, data: Fields, existingPerson?: Person): string => {
  // Leaves out the existing person, so that somebody who registers again does not count as their
  // own namesake. If the demo code were 1000 and two other one-time users shared the phone number,
  // the result would be 1002.
  const others = [...people(clinic).values()].filter(
    (person) => person !== existingPerson && isFlagOn(person.onetime_user) && findSharedContact(person, data),
  );
  return String(Number(demoVerificationCode) + others.length);
};

/**
 * Needs a copy of the person from before the update, because updateProfile changes the stored
 * object itself.
 */
const hasChangedContact = (previousPerson: Person, currentPerson: Person) =>
  previousPerson.phone !== currentPerson.phone || previousPerson.email !== currentPerson.email;

/**
 * Each word must occur somewhere in the joined fields, in any order and also inside a word: "ros
 * mar" finds Maria Rossi. The words must already be in lower case. An empty list matches
 * everybody.
 */
const matchesSearch = (person: Person, searchWords: string[]) => {
  const searchableText = [person.fname, person.lname, person.phone, person.email, person.idnumber]
    .join(" ")
    .toLowerCase();
  return searchWords.every((word) => searchableText.includes(word));
};

/** Fields that the app changes one at a time, without a form. */
const singleChangeFieldPattern =
  /^(userid|phone|privacy.*|communication|wants_.*|custom_\d|device_.*|forceUserDataUpdate)$/;

/** Refuses a form without the names if this platform does not accept only the changed fields. */
const rejectIncompleteForm = (clinic: Clinic, data: Fields) => {
  // One field outside the pattern is enough to make the data a form. A phone number alone is a
  // single change, but a phone number with an ID number is a form and needs both names.
  const isForm = !data.forceUserDataUpdate && Object.keys(data).some((name) => !singleChangeFieldPattern.test(name));
  const missingNames = ["fname", "lname"].filter((name) => !data[name]);
  if (!isForm || missingNames.length === 0 || offersConvention(clinic, "partialUserUpdates")) return;
  const errors = Object.fromEntries(missingNames.map((name) => [name, "Please fill this in."]));
  throw refusal("Please fill in the marked fields.", "VELQUIN_VALIDATION_ERROR", errors);
};

/** Creates a result of the patient search: the patient's id and first names, and the fields of the clinic's setting. */
const createSearchResult = (clinic: Clinic, person: Person): Fields => {
  // The setting is a list of field names separated by commas. Values come from the record that
  // createUserRecord builds, not from the stored person.
  const names = toText(clinic.settings.usersDynamicSearchFields).split(",");
  const record = createUserRecord(clinic, person);
  const birthdayFields = names.includes("birthday") ? ["birthday_formatted"] : [];
  return Object.fromEntries(
    ["memberid", "fname", "social_name", ...names, ...birthdayFields].map((name) => [name, record[name]]),
  );
};

export const userEndpoints: Endpoint[] = [
  rest("GET", "users/:id", "signedIn", {}, (call) => ok(createUserRecord(call.clinic, requireManagedPerson(call)))),

  rest(
    "GET",
    "users users/_legacy_n_upsert",
    "backOffice",
    { accepts: "textToSearch profile with_future_reservations with_reservations legacyid" },
    ({ clinic, data }) => {
      const legacyid = toText(data.legacyid);
      // Splitting empty or padded text yields empty strings. Filtering them out leaves no words
      // for an empty search, which then matches every patient.
      const searchWords = toText(data.textToSearch).toLowerCase().split(/\s+/).filter(Boolean);
      // An appointment counts as a future one until it ends, because the patient may still be with the doctor.
      const hasAppointment = (person: Person) =>
        [...appointments(clinic).values()].some(
          (appointment) =>
            appointment.userid === person.id &&
            (isFlagOn(data.with_reservations) || appointment.end > clinic.wallSeconds()),
        );
      // with_reservations is the wider option: if it is set, past appointments count too, even
      // when with_future_reservations is also set. With neither flag, patients without
      // appointments are found as well.
      const needsAppointment = isFlagOn(data.with_future_reservations) || isFlagOn(data.with_reservations);
      // People who may use the back office are left out. The limit of 50 applies after all
      // filters, so it cuts matches and not candidates, and search results are built only for the
      // people who are returned.
      return okList(
        [...people(clinic).values()]
          .filter((person) => !legacyid || person.legacyid === legacyid)
          .filter(
            (person) =>
              !mayUseBackOffice(person) &&
              matchesSearch(person, searchWords) &&
              (!needsAppointment || hasAppointment(person)),
          )
          .slice(0, 50)
          .map((person) => createSearchResult(clinic, person)),
      );
    },
  ),

  rest("GET", "cities", "anyone", { accepts: "textToSearch country" }, ({ data }) => {
    // Matches the beginning of the town's name: "ve" finds Verona and Venezia, and an empty text
    // finds all towns.
    const searchText = toText(data.textToSearch).toLowerCase();
    return okList(
      Object.entries(birthplacesByTownCode)
        .filter(([, description]) => description.toLowerCase().startsWith(searchText))
        .map(([code, description]) => ({ code, description })),
    );
  }),

  fn("POST", "register_user", "anyone", { accepts: `${registrationFields} password onetime_user` }, (call) => {
    const { clinic, data, person: user } = call;
    // A parentid that belongs to a known person turns the call into adding a relative, which only
    // that person or staff may do. Otherwise the call goes on as the registration of an account.
    const holder = people(clinic).get(toText(data.parentid));
    if (holder) {
      if (!user || (user.id !== holder.id && !mayUseBackOffice(user))) throw refusal("Please sign in first.");
      return ok(addRelative(clinic, holder, data).id);
    }
    if (!user && !isFlagOn(data.privacy)) throw refusal("Please accept the privacy policy to register.");
    const onetime_user = isFlagOn(data.onetime_user) ? 1 : 0;
    const existingPerson = people(clinic).get(toText(data.userid));
    // A one-time registration may reuse an existing record only if it belongs to an earlier one-time user, because
    // one-time users have not proved their identity.
    const isTaken =
      existingPerson && (hasAccount(existingPerson) || (onetime_user && !isFlagOn(existingPerson.onetime_user)));
    if (isTaken) throw refusal("This person already has an account.", "VELQUIN_USER_DUPLICATE");
    // Staff may register a person whose phone number or email address is already in use, but not a used ID number.
    const uniqueFields = user && mayUseBackOffice(user) ? { idnumber: data.idnumber } : data;
    // One-time users skip this check, so several of them may share a phone number.
    // createOneTimeUserCode gives them different codes by counting the others.
    if (!onetime_user) rejectDuplicates(clinic, uniqueFields, existingPerson?.id);
    // A chosen password comes first, then the one-time code, then a new secret. The code must be
    // worked out before addPerson stores the new person, who would otherwise be counted among the
    // others.
    const password =
      toText(data.password) ||
      (onetime_user ? createOneTimeUserCode(clinic, data, existingPerson) : clinic.newSecret());
    const person = existingPerson ?? addPerson(clinic, data, { password, onetime_user });
    if (existingPerson) {
      // Adds the password to the existing record, for example of a patient whom the clinic has invited. Patients need
      // not renew a password that they have chosen.
      Object.assign(existingPerson, {
        password,
        validated: "",
        onetime_user,
        ...(toText(data.password) && { pwd_expired: 0 }),
      });
      updateProfile(clinic, existingPerson, data);
    }
    person.isUnused = true;
    sendVerificationCode(clinic, person);
    // A one-time user is signed in at once and gets a session. Everybody else gets only the new id
    // and the channel of the verification code.
    if (onetime_user) {
      const session = openSession(clinic, person);
      call.setSessionCookie(session.sessionid);
      return ok({ sessionid: session.sessionid, memberid: person.id });
    }
    const isSentByEmail = !person.phone;
    return ok(person.id, { register: 1, email: isSentByEmail ? 1 : 0, sms: isSentByEmail ? 0 : 1, attemptNum: 1 });
  }),

  rest("POST", "users/:id/children", "signedIn", { accepts: registrationFields }, (call) => {
    const relative = addRelative(call.clinic, requireManagedPerson(call), call.data);
    return ok({ memberid: relative.id }, { msg: "We have added this person to your family." });
  }),

  rest(
    "PUT",
    "users/:id",
    "signedIn",
    { accepts: `${registrationFields} ${deviceFieldNames} id memberid forceUserDataUpdate` },
    (call) => {
      const { clinic, data } = call;
      const person = requireManagedPerson(call);
      rejectIncompleteForm(clinic, data);
      // A relative's record is checked by ID number only, because relatives may share contacts
      // with the holder of the account.
      rejectDuplicates(clinic, person.parentid ? { idnumber: data.idnumber } : data, person.id);
      // The copy must be made before updateProfile changes the person in place. Without it, the
      // comparison below would find no changed contact.
      const previousPerson = { ...person };
      updateProfile(clinic, person, data);
      if (isFlagOn(data.forceUserDataUpdate) && isFlagOn(data.privacy)) person.privacy_modified = clinic.unixSeconds();
      // A missing setting becomes -1, which means that no validation is required. Zero and above
      // require it.
      const requiresValidation = toInteger(clinic.settings.validation_required ?? -1) >= 0;
      // A new code is needed only when patients change the contact of their own account. Changes
      // to a relative, by staff to a patient, or to a staff member's own record end here.
      if (
        person.id !== call.person.id ||
        mayUseBackOffice(person) ||
        !hasChangedContact(previousPerson, person) ||
        !requiresValidation
      ) {
        return ok(person.id, { msg: "Your data have been saved." });
      }
      // Has to be read before the next statement resets it, because it decides which exception the
      // app receives.
      const hadStrongAuthentication = isFlagOn(person.dossier_strong_auth);
      Object.assign(person, { validated: "", dossier_strong_auth: 0 });
      // If the phone number is unchanged, the email address must be what changed. If both changed,
      // the code goes to the phone.
      sendVerificationCode(clinic, person, previousPerson.phone === person.phone ? "email" : "phone");
      // This refusal does not undo anything: the new data stay saved, and the exception tells the
      // app that the contact awaits validation.
      throw refusal(
        "We have saved your data and sent a code to your new contact.",
        hadStrongAuthentication
          ? "VELQUIN_VCODE_RESENT_AND_DOSSIER_STRONG_AUTH_INVALIDATED"
          : "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED",
      );
    },
  ),

  rest("DELETE", "users/:id", "signedIn", {}, (call) => {
    const person = requireManagedPerson(call);
    // Only active appointments that have not started yet block the removal. One that is already
    // under way does not, although the patient search still counts it as a future one.
    const hasFutureAppointments = [...appointments(call.clinic).values()].some(
      (appointment) =>
        appointment.userid === person.id &&
        appointment.start > call.clinic.wallSeconds() &&
        hasActiveStatus(appointment),
    );
    if (hasFutureAppointments) throw refusal("Please cancel this person's appointments first.");
    people(call.clinic).delete(person.id);
    // Ends the sessions of the removed person, whose record no longer exists.
    closeUserSessions(call.clinic, person.id);
    return ok(person.id, { msg: "This person has been removed." });
  }),

  rest(
    "PUT",
    "users/:id/_hide_history",
    "signedIn",
    { accepts: "hide_history hide_relatives_history userid" },
    (call) => {
      const person = requireManagedPerson(call);
      const changesByOption: Record<string, Fields> = {
        dossier: { hide_history: 5, results_privacy_denied: 1 },
        partial: { hide_history: 1 },
        full: { hide_history: 3 },
      };
      const changes = changesByOption[toText(call.data.hide_history)];
      // An unknown option has no entry in the table and is refused before any record changes.
      if (!changes) throw refusal("Please choose what we should remove.");
      Object.assign(person, changes);
      if (isFlagOn(call.data.hide_relatives_history)) {
        for (const relative of relativesOf(call.clinic, person.id)) Object.assign(relative, changes);
      }
      return ok({ results: changes });
    },
  ),

  rest(
    "POST DELETE",
    "users/:id/_favorite_resource",
    "signedIn",
    { accepts: "resourceid resourceName" },
    ({ person, data, method }) => {
      const doctor = toText(data.resourceid);
      // Taking the doctor out first prevents duplicates: adding "3" to ["3", "5"] gives ["5",
      // "3"]. A POST without a doctor leaves the list as it was.
      const otherDoctorIds = person.favorite_resources.filter((id) => id !== doctor);
      person.favorite_resources = method === "POST" && doctor ? [...otherDoctorIds, doctor] : otherDoctorIds;
      return ok({ favorite_resources: person.favorite_resources });
    },
  ),

  rest("PUT", "users/:id/_privacy", "signedIn", { convention: "privacyAcceptance" }, (call) => {
    const person = requireManagedPerson(call);
    Object.assign(person, { privacy: 1, privacy_modified: call.clinic.unixSeconds() });
    return ok(person.privacy_modified);
  }),

  rest("DELETE", "user_payments/:id", "signedIn", {}, ({ person, path }) => {
    const stored = person.user_payment;
    // A person has at most one stored card, and the id in the path must be that card's id. An
    // outdated id therefore removes nothing.
    if (!isRecord(stored) || toText(stored.user_paymentid) !== path.id) throw refusal("This card is no longer stored.");
    person.user_payment = null;
    return ok();
  }),
];
