/*
 * Answers a registration form with the known people who may be the same person, as a text whose
 * part before `###` tells the kind of match. The endpoint requires a first name, takes back-office
 * users out of the candidates and then chooses one of two formatters by the caller's role. Staff
 * get a list of matches with contact details, while patients get at most one id or contact with a
 * message.
 */
import { getFullName, hasAccount, mayUseBackOffice, type Person, people, relativesOf } from "../demo/people.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, fn } from "../kernel/endpoint.ts";
import { type Fields, isFlagOn, toInteger, toText } from "../kernel/fields.ts";
import { ok, refusal } from "../kernel/responses.ts";
import { formatDate } from "../kernel/time.ts";
import { findAccountsByContact, findPersonByIdNumber, findSharedContact, isSameText } from "./person-matching.ts";
import { registrationFields } from "./user-record.ts";

const hasSameName = (person: Person, data: Fields) =>
  isSameText(data.fname, person.fname) && isSameText(data.lname, person.lname);

/**
 * The form's date is parsed first and then written like the stored birthday, with hyphens instead
 * of slashes. A date that cannot be parsed never matches.
 */
const hasSameBirthday = (clinic: Clinic, person: Person, data: Fields) => {
  const birthday = clinic.parseDate(toText(data.birthday));
  return birthday !== undefined && formatDate(birthday, "jp").replaceAll("/", "-") === person.birthday;
};

/**
 * An equal ID number is enough. Without it, name and birthday must both agree, so a shared name
 * alone does not make two records the same person.
 */
const isSamePerson = (clinic: Clinic, person: Person, data: Fields) =>
  isSameText(data.idnumber, person.idnumber) || (hasSameName(person, data) && hasSameBirthday(clinic, person, data));

const formatPersonHtml = (clinic: Clinic, person: Person) => {
  // A person who is already a relative (`parentid` is set) cannot have relatives, so the class is
  // left out for them.
  const mayHaveRelatives = isFlagOn(clinic.settings.allowFamilies) && !person.parentid;
  const contactDetails = [person.idnumber, person.phone, person.email].filter(Boolean).join(", ");
  return `<span${mayHaveRelatives ? ' class="addParentEnabled"' : ""}><b>${getFullName(person)}</b> ${contactDetails}</span>`;
};

const formatDuplicatePeopleForStaff = (clinic: Clinic, patients: Person[], data: Fields) => {
  // Gives entries such as `12@@@<span>…</span>|15@@@<span>…</span>`.
  const list = (matches: Person[]) =>
    matches.map((person) => `${person.id}@@@${formatPersonHtml(clinic, person)}`).join("|");
  const samePeople = patients.filter((person) => isSamePerson(clinic, person, data));
  if (samePeople.length) return `s###${list(samePeople)}`;
  // Runs only if nobody is surely the same person, so `s###` hides weaker matches. A shared
  // contact or an equal name gives `w###`.
  const similarPeople = patients.filter((person) => findSharedContact(person, data) || hasSameName(person, data));
  return similarPeople.length ? `w###${list(similarPeople)}` : "";
};

const formatDuplicatePeopleForPatient = (clinic: Clinic, patients: Person[], data: Fields) => {
  const idNumberHolder = findPersonByIdNumber(clinic, data);
  // Stops here without naming the holder, because the ID number belongs to somebody with another
  // name.
  if (idNumberHolder && !hasSameName(idNumberHolder, data)) return "q###";
  // Stricter than the list for staff: an equal ID number does not count unless the name agrees
  // too.
  const samePeople = patients.filter((person) => isSamePerson(clinic, person, data) && hasSameName(person, data));
  // Prefers a record with an account, so that duplicates without one do not hide the offer to
  // recover the password.
  const existingPerson = samePeople.find(hasAccount) ?? samePeople[0];
  if (existingPerson?.parentid) {
    return `sp###${existingPerson.id}|This person is already registered as somebody's relative. Please call the front desk.`;
  }
  if (existingPerson && hasAccount(existingPerson)) {
    return `s###${existingPerson.id}|You already have an account with us. Do you want to recover your password?`;
  }
  const [contactHolder] = findAccountsByContact(clinic, data, existingPerson?.id);
  // Returns the id of a known person without an account, because the registration then adds the account to this
  // person's record.
  if (!contactHolder) return existingPerson ? `s###${existingPerson.id}|` : "";
  // With a limit of 3, a contact holder with 2 relatives can add one more, and a holder with 3
  // gets `FORGOT_PASSWORD`.
  const canAddRelative =
    isFlagOn(clinic.settings.allowFamilies) &&
    relativesOf(clinic, contactHolder.id).length < toInteger(clinic.settings.maxRelativesNum);
  const message = "This contact belongs to another patient. Sign in as that person to add your family member.";
  return `c###${findSharedContact(contactHolder, data)}|${canAddRelative ? message : "FORGOT_PASSWORD"}`;
};

export const duplicateCheckEndpoints: Endpoint[] = [
  fn(
    "POST",
    "check_duplicates",
    "anyone",
    { accepts: `${registrationFields} password` },
    ({ clinic, data, person: user }) => {
      if (!toText(data.fname).trim()) {
        throw refusal("Please fill in the marked fields.", "VELQUIN_VALIDATION_ERROR", {
          fname: "Please fill this in.",
        });
      }
      const isStaff = user && mayUseBackOffice(user);
      // One-time users stay in the list for patients but not for staff.
      const patients = [...people(clinic).values()].filter(
        (person) => !mayUseBackOffice(person) && !(isStaff && isFlagOn(person.onetime_user)),
      );
      const formatDuplicatePeople = isStaff ? formatDuplicatePeopleForStaff : formatDuplicatePeopleForPatient;
      return ok(formatDuplicatePeople(clinic, patients, data));
    },
  ),
];
