import { fullName, hasAccount, mayUseBackOffice, type Person, people, relativesOf } from "../demo/people.ts";
import { ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, fn } from "../kernel/endpoint.ts";
import { type Fields, flag, text, whole } from "../kernel/fields.ts";
import { dateText } from "../kernel/time.ts";
import { holderOfDocument, holdersOfContact, same, sharedContact } from "./likeness.ts";
import { formFields } from "./user-record.ts";

const hasSameName = (person: Person, data: Fields) => same(data.fname, person.fname) && same(data.lname, person.lname);

const hasSameBirthday = (clinic: Clinic, person: Person, data: Fields) => {
  const day = clinic.parseDate(text(data.birthday));
  return day !== undefined && dateText(day, "jp").replaceAll("/", "-") === person.birthday;
};

const isSamePerson = (clinic: Clinic, person: Person, data: Fields) =>
  same(data.idnumber, person.idnumber) || (hasSameName(person, data) && hasSameBirthday(clinic, person, data));

const describe = (clinic: Clinic, person: Person) => {
  const mayHaveRelatives = flag(clinic.settings.allowFamilies) && !person.parentid;
  const facts = [person.idnumber, person.phone, person.email].filter(Boolean).join(", ");
  return `<span${mayHaveRelatives ? ' class="addParentEnabled"' : ""}><b>${fullName(person)}</b> ${facts}</span>`;
};

const forBackOffice = (clinic: Clinic, patients: Person[], data: Fields) => {
  const list = (found: Person[]) => found.map((person) => `${person.id}@@@${describe(clinic, person)}`).join("|");
  const strong = patients.filter((person) => isSamePerson(clinic, person, data));
  if (strong.length) return `s###${list(strong)}`;
  const weak = patients.filter((person) => sharedContact(person, data) || hasSameName(person, data));
  return weak.length ? `w###${list(weak)}` : "";
};

const forVisitor = (clinic: Clinic, patients: Person[], data: Fields) => {
  const owner = holderOfDocument(clinic, data);
  if (owner && !hasSameName(owner, data)) return "q###";
  const alike = patients.filter((person) => isSamePerson(clinic, person, data) && hasSameName(person, data));
  const known = alike.find(hasAccount) ?? alike[0];
  if (known?.parentid) {
    return `sp###${known.id}|This person is already registered as somebody's relative. Please call the front desk.`;
  }
  if (known && hasAccount(known)) {
    return `s###${known.id}|You already have an account with us. Do you want to recover your password?`;
  }
  const [holder] = holdersOfContact(clinic, data, known?.id);
  // Somebody whom the clinic knows, but who has never had an account, takes the record over.
  if (!holder) return known ? `s###${known.id}|` : "";
  const canAdd =
    flag(clinic.settings.allowFamilies) &&
    relativesOf(clinic, holder.id).length < whole(clinic.settings.maxRelativesNum);
  const message = "This contact belongs to another patient. Sign in as that person to add your family member.";
  return `c###${sharedContact(holder, data)}|${canAdd ? message : "FORGOT_PASSWORD"}`;
};

export const duplicates: Endpoint[] = [
  fn(
    "POST",
    "check_duplicates",
    "anyone",
    { accepts: `${formFields} password` },
    ({ clinic, data, person: caller }) => {
      if (!text(data.fname).trim()) {
        throw refusal("Please fill in the marked fields.", "VELQUIN_VALIDATION_ERROR", {
          fname: "Please fill this in.",
        });
      }
      const isStaff = caller && mayUseBackOffice(caller);
      const patients = [...people(clinic).values()].filter(
        (one) => !mayUseBackOffice(one) && !(isStaff && flag(one.onetime_user)),
      );
      const answer = isStaff ? forBackOffice : forVisitor;
      return ok(answer(clinic, patients, data));
    },
  ),
];
