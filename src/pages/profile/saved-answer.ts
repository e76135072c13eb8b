import type { Id, ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { AlertOptions } from "../../core/page/commands.ts";
import type { Outcome } from "../../core/page/outcome.ts";
import { tellSender } from "../../core/requests/request-sender.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { resetDossierAuth } from "../../core/session/dossier-auth.ts";
import { keepOwnCookie } from "../../core/session/frame-session.ts";
import { t } from "../../phrases/translator.ts";
import type { User, UserData } from "../../records/user.ts";
import { asStored } from "../../records/user-fields.ts";
import { holdsData, lookUpUser } from "../../records/user-requests.ts";
import { empty } from "../../utilities/emptiness.ts";
import type { FieldErrors, FormHandle, FormValues } from "./form/types.ts";

/** The data are stored, and a contact has to be confirmed with the code that has just been sent. */
const CODE_SENT = [
  "VELQUIN_VCODE_RESENT_AND_USER_INVALIDATED",
  "VELQUIN_VCODE_RESENT_AND_DOSSIER_STRONG_AUTH_INVALIDATED",
];
/** The data are stored, and the health record asks for its own protection again. */
const RECORD_CLOSED = "VELQUIN_DOSSIER_STRONG_AUTH_INVALIDATED";

/** Some answers say "no" of data that are stored, since there is something else to do. */
export const asAccepted = (answer: ResponseEnvelope | undefined): ResponseEnvelope | undefined =>
  answer && [...CODE_SENT, RECORD_CLOSED].includes(answer.exception ?? "") ? { ...answer, result: "OK" } : answer;

/** Sends what the form holds. Without an answer the person knows already what is wrong, and the form is as it was. */
export async function sendRecord(
  KIV: Kiv,
  record: User,
  data: FormValues,
  form: FormHandle,
  asRelative = false,
  outcome?: Outcome,
): Promise<ResponseEnvelope | undefined> {
  // That of a one-time user opens a session.
  const onWithheld = () => data.onetime_user && keepOwnCookie(KIV);
  const saving = record.save(data as UserData, asRelative, { outcome, onWithheld });
  if (!saving) {
    const errors = Object.entries(record.validationError as FieldErrors);
    form.showErrors(Object.fromEntries(errors.map(([name, key]) => [name, t(key)])));
    return undefined;
  }
  KIV.TM.blockLoading();
  const answer = await saving.catch(() => undefined);
  // The mask of another page is that page's own.
  if (!outcome || outcome.isHere()) KIV.TM.unblockLoading();
  return answer;
}

const CONTACTS = ["phone", "email"] as const;

/**
 * What has become of changes to a person's data. A lost answer may have been a yes; saving once more then changes
 * nothing, and its answer says nothing of the code that went to the signed-in user's new contact.
 */
export async function settledAnswer(
  KIV: Kiv,
  userid: Id | undefined,
  answer: ResponseEnvelope | undefined,
  data: FormValues,
  outcome?: Outcome,
): Promise<ResponseEnvelope | undefined> {
  // Somebody new has no record yet that could be looked up.
  if (!userid) return answer;
  const isOwn = String(userid) === String(KIV.getLoggedUserId());
  const isContactChanged = isOwn && CONTACTS.some((name) => name in data) && KIV.isValidationEnabled();
  const isLost = answer?.exception === NO_ANSWER;
  if (!answer || !(isLost || (answer.result === "OK" && isContactChanged))) return answer;
  const stored = await lookUpUser(KIV, userid).catch(() => undefined);
  // The clinic may also have written the data in another way: whoever saves them again is on the safe side.
  if (isLost && !(stored && holdsData(stored, data))) {
    // Only in front of the form there is something to save again.
    const isFormHere = !outcome || outcome.isHere();
    return { ...answer, msg: t(isFormHere ? "Kiv Profile Change Unknown" : "Kiv Profile Change Unseen") };
  }
  if (!stored) return answer;
  const { validated = "" } = stored;
  // Somebody else may have signed in meanwhile.
  if (isOwn && String(userid) === String(KIV.getLoggedUserId())) {
    KIV.updateLoggedUserData({ ...asStored(data), validated });
  }
  if (isContactChanged && empty(validated)) {
    return { result: "ERROR", exception: CODE_SENT[0], msg: t("Vcode Pending Validation") };
  }
  return isLost ? { result: "OK", msg: t("Your request was processed successfully.") } : answer;
}

interface Saving {
  /** The signed-in user's own data. */
  isOwn: boolean;
  /** Said when a unique datum belongs to somebody else. */
  duplicateText: string;
  form: FormHandle;
  /** Tells the person of a refusal, wherever they are. */
  outcome?: Outcome;
  /** What was sent; a code goes to the contact that has changed. */
  data?: FormValues;
}

/**
 * What the screen does after a save: go on and tell of it, or nothing because the person has been led to the code page,
 * or stays with a message and the refused fields marked.
 */
export type Saved = { isStored: true; alert: AlertOptions } | { isStored: false };

const refused: Saved = { isStored: false };

/** An answer that is missing has been told of already. */
export function readSavedAnswer(KIV: Kiv, answer: ResponseEnvelope | undefined, saving: Saving): Saved {
  const { isOwn, duplicateText, form, outcome } = saving;
  if (!answer) return refused;
  const { exception = "", msg } = answer;
  if (answer.result === "OK") {
    form.markSaved();
    return { isStored: true, alert: { type: "success", msg } };
  }
  if (CODE_SENT.includes(exception) || exception === RECORD_CLOSED) {
    form.markSaved();
    const alert: AlertOptions = { type: "info", msg };
    if (isOwn && KIV.config.isSettingOn("dossierOTPVerification")) resetDossierAuth(KIV);
    if (!isOwn || exception === RECORD_CLOSED) return { isStored: true, alert };
    if (outcome && !outcome.isHere()) {
      // The guard asks for the code wherever the clinic insists on it.
      outcome.tell(alert);
      return refused;
    }
    const [changed, another] = CONTACTS.filter((name) => name in (saving.data ?? {}));
    KIV.permanentLocalStorage.set("contactToConfirm", another ? undefined : changed);
    KIV.changePage("login", "vcode", { alert });
    return refused;
  }
  const errors = answer.return && typeof answer.return === "object" ? (answer.return as FieldErrors) : {};
  const isDuplicate = exception === "VELQUIN_USER_DUPLICATE";
  if (!isDuplicate) form.showErrors(errors);
  tellSender(KIV, saving, { type: "danger", msg: isDuplicate ? duplicateText : msg || t("Something Went Wrong") });
  return refused;
}
