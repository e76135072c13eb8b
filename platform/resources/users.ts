import { demoCode, hasAccount, mayUseBackOffice, newPerson, type Person, people, relativesOf } from "../demo/people.ts";
import { found, ok, refusal } from "../kernel/answers.ts";
import type { Clinic } from "../kernel/clinic.ts";
import { type Endpoint, fn, rest } from "../kernel/endpoint.ts";
import { type Fields, flag, isRecord, text, whole } from "../kernel/fields.ts";
import { isActive } from "./appointment-record.ts";
import { appointments } from "./appointments-store.ts";
import { managedPerson, sendContactCode } from "./contact-codes.ts";
import { holderOfDocument, holdersOfContact, sharedContact } from "./likeness.ts";
import { closeSessionsOf, openSession } from "./sessions-store.ts";
import { deviceFields, formFields, storeProfile, userRecord } from "./user-record.ts";

/** Birthplaces by the code that stands in a tax code. */
export const towns = {
  L781: "Verona",
  G224: "Padova",
  L840: "Vicenza",
  L736: "Venezia",
  A952: "Bolzano",
  H501: "Roma",
};

const refuseDuplicates = (clinic: Clinic, data: Fields, self = "") => {
  if (flag(data.bypass_all_duplicates)) return;
  const owner = holderOfDocument(clinic, data, self);
  const holders = new Set([...(owner ? [owner] : []), ...holdersOfContact(clinic, data, self)]);
  if (holders.size) {
    throw refusal(
      "Somebody else already uses this telephone number, email address or document.",
      "VELQUIN_USER_DUPLICATE",
      [...holders].map(({ id }) => ({ user_id: id })),
    );
  }
};

const requireNames = (data: Fields) => {
  const missing = ["fname", "lname"].filter((name) => !text(data[name]).trim());
  if (missing.length) {
    throw refusal(
      "Please fill in the marked fields.",
      "VELQUIN_VALIDATION_ERROR",
      Object.fromEntries(missing.map((name) => [name, "Please fill this in."])),
    );
  }
};

const addPerson = (clinic: Clinic, data: Fields, more: Fields): Person => {
  requireNames(data);
  const person = newPerson(clinic.newId(), { created: clinic.unix(), privacy_modified: clinic.unix(), ...more });
  storeProfile(clinic, person, data);
  people(clinic).set(person.id, person);
  return person;
};

const addRelative = (clinic: Clinic, holder: Person, data: Fields): Person => {
  if (relativesOf(clinic, holder.id).length >= whole(clinic.settings.maxRelativesNum)) {
    throw refusal("You cannot add more family members.", "VELQUIN_USER_MAX_RELATIVES_NUM");
  }
  refuseDuplicates(clinic, { idnumber: data.idnumber });
  return addPerson(clinic, data, { parentid: holder.id });
};

/** Signs in whoever came for one visit. Each visit has its own, also where several people share a telephone. */
const visitCode = (clinic: Clinic, data: Fields, self?: Person): string => {
  const others = [...people(clinic).values()].filter(
    (one) => one !== self && flag(one.onetime_user) && sharedContact(one, data),
  );
  return String(Number(demoCode) + others.length);
};

const contactsChanged = (before: Person, after: Person) => before.phone !== after.phone || before.email !== after.email;

const matches = (person: Person, words: string[]) => {
  const known = [person.fname, person.lname, person.phone, person.email, person.idnumber].join(" ").toLowerCase();
  return words.every((word) => known.includes(word));
};

export const users: Endpoint[] = [
  rest("GET", "users/:id", "signedIn", {}, (call) => ok(userRecord(call.clinic, managedPerson(call)))),

  rest(
    "GET",
    "users users/_legacy_n_upsert",
    "backOffice",
    { accepts: "textToSearch profile with_future_reservations with_reservations legacyid" },
    ({ clinic, data }) => {
      const legacyid = text(data.legacyid);
      const words = text(data.textToSearch).toLowerCase().split(/\s+/).filter(Boolean);
      // To come until it ends: its patient may be in the room.
      const expected = (person: Person) =>
        [...appointments(clinic).values()].some(
          (one) => one.userid === person.id && (flag(data.with_reservations) || one.end > clinic.wall()),
        );
      const filtered = flag(data.with_future_reservations) || flag(data.with_reservations);
      return found(
        [...people(clinic).values()]
          .filter((person) => !legacyid || person.legacyid === legacyid)
          .filter((person) => !mayUseBackOffice(person) && matches(person, words) && (!filtered || expected(person)))
          .slice(0, 50)
          .map((person) => userRecord(clinic, person)),
      );
    },
  ),

  rest("GET", "cities", "anyone", { accepts: "textToSearch country" }, ({ data }) => {
    const wanted = text(data.textToSearch).toLowerCase();
    return found(
      Object.entries(towns)
        .filter(([, description]) => description.toLowerCase().startsWith(wanted))
        .map(([code, description]) => ({ code, description })),
    );
  }),

  fn("POST", "register_user", "anyone", { accepts: `${formFields} password onetime_user` }, (call) => {
    const { clinic, data, person: caller } = call;
    const holder = people(clinic).get(text(data.parentid));
    if (holder) {
      if (!caller || (caller.id !== holder.id && !mayUseBackOffice(caller))) throw refusal("Please sign in first.");
      return ok(addRelative(clinic, holder, data).id);
    }
    if (!caller && !flag(data.privacy)) throw refusal("Please accept the privacy policy to register.");
    const onetime_user = flag(data.onetime_user) ? 1 : 0;
    const known = people(clinic).get(text(data.userid));
    // Who comes once proves nothing, and gets no record but their own earlier one.
    const isTaken = known && (hasAccount(known) || (onetime_user && !flag(known.onetime_user)));
    if (isTaken) throw refusal("This person already has an account.", "VELQUIN_USER_DUPLICATE");
    // The front desk has seen who else has the telephone number or address, and decided; a document is one person's.
    const unique = caller && mayUseBackOffice(caller) ? { idnumber: data.idnumber } : data;
    if (!onetime_user) refuseDuplicates(clinic, unique, known?.id);
    const password = text(data.password) || (onetime_user ? visitCode(clinic, data, known) : clinic.newSecret());
    const person = known ?? addPerson(clinic, data, { password, onetime_user });
    if (known) {
      // Whoever was invited has now chosen one.
      Object.assign(known, { password, validated: "", onetime_user, ...(text(data.password) && { pwd_expired: 0 }) });
      storeProfile(clinic, known, data);
    }
    person.isUnused = true;
    sendContactCode(clinic, person);
    if (onetime_user) {
      const opened = openSession(clinic, person);
      call.setSessionCookie(opened.sessionid);
      return ok({ sessionid: opened.sessionid, memberid: person.id });
    }
    const byEmail = !person.phone;
    return ok(person.id, { register: 1, email: byEmail ? 1 : 0, sms: byEmail ? 0 : 1, attemptNum: 1 });
  }),

  rest("POST", "users/:id/children", "signedIn", { accepts: formFields }, (call) => {
    const relative = addRelative(call.clinic, managedPerson(call), call.data);
    return ok({ memberid: relative.id }, { msg: "We have added this person to your family." });
  }),

  rest(
    "PUT",
    "users/:id",
    "signedIn",
    { accepts: `${formFields} ${deviceFields} id memberid forceUserDataUpdate` },
    (call) => {
      const { clinic, data } = call;
      const person = managedPerson(call);
      refuseDuplicates(clinic, person.parentid ? { idnumber: data.idnumber } : data, person.id);
      const before = { ...person };
      storeProfile(clinic, person, data);
      if (flag(data.forceUserDataUpdate) && flag(data.privacy)) person.privacy_modified = clinic.unix();
      const validates = whole(clinic.settings.validation_required ?? -1) >= 0;
      if (person.id !== call.person.id || mayUseBackOffice(person) || !contactsChanged(before, person) || !validates) {
        return ok(person.id, { msg: "Your data have been saved." });
      }
      const strong = flag(person.dossier_strong_auth);
      Object.assign(person, { validated: "", dossier_strong_auth: 0 });
      sendContactCode(clinic, person, before.phone === person.phone ? "email" : "phone");
      throw refusal(
        "We have saved your data and sent a code to your new contact.",
        strong
          ? "VELQUIN_VCODE_RESENT_AND_DOSSIER_STRONG_AUTH_INVALIDATED"
          : "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED",
      );
    },
  ),

  rest("DELETE", "users/:id", "signedIn", {}, (call) => {
    const person = managedPerson(call);
    const expected = [...appointments(call.clinic).values()].some(
      (one) => one.userid === person.id && one.start > call.clinic.wall() && isActive(one),
    );
    if (expected) throw refusal("Please cancel this person's appointments first.");
    people(call.clinic).delete(person.id);
    closeSessionsOf(call.clinic, person.id);
    return ok(person.id, { msg: "This person has been removed." });
  }),

  rest(
    "PUT",
    "users/:id/_hide_history",
    "signedIn",
    { accepts: "hide_history hide_relatives_history userid" },
    (call) => {
      const person = managedPerson(call);
      const requests: Record<string, Fields> = {
        dossier: { hide_history: 5, results_privacy_denied: 1 },
        partial: { hide_history: 1 },
        full: { hide_history: 3 },
      };
      const changes = requests[text(call.data.hide_history)];
      if (!changes) throw refusal("Please choose what we should remove.");
      Object.assign(person, changes);
      if (flag(call.data.hide_relatives_history)) {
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
      const doctor = text(data.resourceid);
      const others = person.favorite_resources.filter((id) => id !== doctor);
      person.favorite_resources = method === "POST" && doctor ? [...others, doctor] : others;
      return ok({ favorite_resources: person.favorite_resources });
    },
  ),

  rest("PUT", "users/:id/_privacy", "signedIn", {}, (call) => {
    const person = managedPerson(call);
    Object.assign(person, { privacy: 1, privacy_modified: call.clinic.unix() });
    return ok(person.privacy_modified);
  }),

  rest("DELETE", "user_payments/:id", "signedIn", {}, ({ person, path }) => {
    const stored = person.user_payment;
    if (!isRecord(stored) || text(stored.user_paymentid) !== path.id) throw refusal("This card is no longer stored.");
    person.user_payment = null;
    return ok();
  }),
];
