import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { ChangeKind, Look } from "../../core/page/ledger.ts";
import type { SharedData } from "../../core/page/outcome.ts";
import { isInvitationUsed } from "../../core/session/owed-proof.ts";
import { t } from "../../phrases/translator.ts";
import { asStored, type UserFields } from "../../records/user-fields.ts";
import { holdsData, lookUpOwner, lookUpUser } from "../../records/user-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import { pickKeys } from "../../utilities/record-keys.ts";

/** What is changed of a person, for the ledger of changes. */

export interface ChangedData {
  userid: Id;
  /** As they are sent; never a password. */
  fields: Record<string, unknown>;
}

/** The data are stored, and a contact has to be confirmed with the code that has just been sent. */
export const CODE_SENT = [
  "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED",
  "VELQUIN_VCODE_RESENT_AND_DOSSIER_STRONG_AUTH_INVALIDATED",
];
/** The data are stored, and the health record asks for its own protection again. */
const RECORD_CLOSED = "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED";

/** Some answers say "no" of data that are stored, since there is something else to do. */
export const asAccepted = (answer: ResponseEnvelope | undefined): ResponseEnvelope | undefined =>
  answer && [...CODE_SENT, RECORD_CLOSED].includes(answer.exception ?? "") ? { ...answer, result: "OK" } : answer;

export const isOwnId = (KIV: Kiv, userid: Id | undefined) => String(userid) === String(KIV.getLoggedUserId());

const CONTACTS = ["phone", "email"] as const;
export const changedContacts = (fields: object) => CONTACTS.filter((name) => name in fields);

/** Whether it gives the signed-in person a contact that the clinic wants confirmed. */
export const mayOweCode = (KIV: Kiv, { userid, fields }: ChangedData): boolean =>
  isOwnId(KIV, userid) && KIV.isValidationEnabled() && changedContacts(fields).length > 0;

/** The record tells, where no answer did. */
export const owesCode = (KIV: Kiv, data: ChangedData, now: UserFields | undefined): boolean =>
  now !== undefined && mayOweCode(KIV, data) && empty(now.validated);

const done = () => t("Your request was processed successfully.");
const passwordSaved = () => t("Password Update Completed");

const dataOf = (
  name: string,
  /** Said when a unique datum belongs to somebody else. */
  duplicate: () => string,
  touches?: SharedData,
): ChangeKind<ChangedData, UserFields> => ({
  name,
  ...(touches && { touches }),
  async look(KIV, { userid, fields }) {
    const now = await lookUpUser(KIV, userid);
    if (!now) return undefined;
    const isMade = holdsData(now, fields);
    // The app knows what it had no answer about.
    if (isMade && isOwnId(KIV, userid)) KIV.updateLoggedUserData({ ...asStored(fields), validated: now.validated });
    else if (isMade && String(userid) in (KIV.getLoggedUserData()?.parents ?? {})) {
      KIV.updateLoggedUserDataParents(userid, now);
    }
    return { isMade, now };
  },
  words(KIV, data, { state, answer, now }, isHere) {
    // The record does not tell these data. Only in front of the form there is something to save again.
    if (state === "unknown" && now)
      return { msg: t(isHere ? "Kiv Profile Change Unknown" : "Kiv Profile Change Unseen") };
    if (state === "made" && owesCode(KIV, data, now)) return { type: "info", msg: t("Vcode Pending Validation") };
    if (state === "made")
      return { type: answer?.exception ? "info" : "success", msg: answer?.msg || t("Kiv Changes Saved") };
    return answer?.exception === "VELQUIN_USER_DUPLICATE" ? { msg: duplicate() } : {};
  },
});

export const ownData = dataOf("ownData", () => t("User Update Unique Matching"));
export const relativeData = dataOf("relativeData", () => t("Family Member Update Unique Matching"), "family");

const ofPatient = dataOf("patientData", () => t("User Update Unique Matching"), "patients");
export const patientData: typeof ofPatient = {
  ...ofPatient,
  words(KIV, data, result, isHere) {
    const { state, answer } = result;
    if (state === "made" && !answer?.exception) {
      return { type: "success", msg: t("Kiv Operator Update Patient Success Banner") };
    }
    return answer?.msg ? { msg: answer.msg } : (ofPatient.words?.(KIV, data, result, isHere) ?? {});
  },
};

/** No look-up tells a person's passwords: whoever took the new one for refused could not sign in the next time. */
export const newPassword: ChangeKind<object> = {
  name: "newPassword",
  look: async () => ({}),
  words(_KIV, _data, { state }) {
    if (state === "unknown") return { msg: t("Kiv Expired Password Update Unknown") };
    return state === "made" ? { msg: passwordSaved() } : {};
  },
};

/** How the signed-in person stands towards the clinic. */
const STANDING = ["privacy", "privacy_history", "pwd_expired", "validated"] as const;

async function lookAtOwner(KIV: Kiv, isMade: (now: UserFields) => boolean): Promise<Look<UserFields> | undefined> {
  const now = await lookUpOwner(KIV);
  if (!now) return undefined;
  KIV.updateLoggedUserData(pickKeys(now, STANDING));
  return { isMade: isMade(now), now };
}

/** Of somebody whose password is due the record tells whether there is a new one. */
export const duePassword: ChangeKind<object, UserFields> = {
  name: "duePassword",
  look: (KIV) => lookAtOwner(KIV, ({ pwd_expired }) => empty(pwd_expired)),
  words: (_KIV, _data, { state }) => (state === "made" ? { msg: passwordSaved() } : {}),
};

export const acceptedInvitation: ChangeKind<object, UserFields> = {
  name: "acceptedInvitation",
  async look(KIV) {
    const found = await lookAtOwner(KIV, (now) => isInvitationUsed(KIV, now));
    // Where nobody has to confirm a contact, a record may tell nothing of a password.
    return found?.isMade || KIV.isValidationEnabled() ? found : found && {};
  },
  words: (_KIV, _data, { state }) => (state === "made" ? { msg: t("Kiv Invite User Validation Success") } : {}),
};

/** The clinic's new privacy policy; `before` is when the last one was accepted. */
export const acceptedPolicy: ChangeKind<{ before: string }, UserFields> = {
  name: "acceptedPolicy",
  look: (KIV, { before }) => lookAtOwner(KIV, () => String(KIV.getPrivacyHistoryPrivacyModified()) !== before),
  words: (_KIV, _data, { state }) => (state === "made" ? { msg: done() } : {}),
};
