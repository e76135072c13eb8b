import { usesNewerPage } from "../core/config/front-ends.ts";
import type { Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { type DossierAuth, readDossierAuth, setDossierAuth } from "../core/session/dossier-auth.ts";
import { t } from "../phrases/translator.ts";
import { keepForItsPerson } from "../records/link-of-other.ts";
import type { UserFields } from "../records/user-fields.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import { getDossierOTPVerification } from "./settings.ts";

const CODE_LIFETIME = 1800;
const PASSWORD_LIFETIME = 3600;

/** What still stands between a person and a health record; "stranger" is somebody whose record it is not. */
export type AccessStep = "stranger" | "terms" | "identity" | "code" | "password";

export interface AccessState {
  /** The record of the signed-in user, or of a relative whom that person looks after. */
  isManaged: boolean;
  hasAcceptedTerms: boolean;
  hasProvedIdentity: boolean;
  /** The clinic asks for a one-time code; otherwise the phone app asks for the password or the device's biometrics. */
  asksForCode: boolean;
  isPhoneApp: boolean;
  /** When the code, or the password, was last confirmed: Unix seconds, or nothing. */
  codeConfirmed?: unknown;
  passwordConfirmed?: unknown;
  /** A code of the clinic's own system has just been accepted, and opens the record once. */
  hasPass?: boolean;
  now: number;
}

const isOpen = (confirmed: unknown, lifetime: number, now: number) =>
  !empty(confirmed) && Number(confirmed) + lifetime > now;

/** The next step on the way into a record; undefined when it may open. Every page and every choice of page asks this. */
export function nextAccessStep(state: AccessState): AccessStep | undefined {
  const { now } = state;
  if (!state.isManaged) return "stranger";
  if (!state.hasAcceptedTerms) return "terms";
  if (!state.hasProvedIdentity) return "identity";
  if (state.hasPass) return undefined;
  if (state.asksForCode) return isOpen(state.codeConfirmed, CODE_LIFETIME, now) ? undefined : "code";
  return !state.isPhoneApp || isOpen(state.passwordConfirmed, PASSWORD_LIFETIME, now) ? undefined : "password";
}

/** The person whose open record the address names; none on the way into it. */
const RECORD = /^dossier\/user\/([^/]+)(?:\/(?!auth|disabled)|$)/;

/** The person's entry in the signed-in user's data; nothing for whoever is neither that user nor a relative. */
function managedPerson(KIV: Kiv, userid: Id | null | undefined): UserFields | undefined {
  const user = KIV.getLoggedUserData();
  if (!user || empty(userid)) return undefined;
  if (String(userid) === String(KIV.getLoggedUserId())) return user;
  return Object.hasOwn(user.parents ?? {}, String(userid)) ? (user.parents_info?.[String(userid)] ?? {}) : undefined;
}

/** Whether the signed-in user may be shown this person's record at all, whatever protects it. */
export const isManagedRecord = (KIV: Kiv, userid: Id | null | undefined): boolean =>
  managedPerson(KIV, userid) !== undefined;

/** Whose record a route opens: an id that is nobody's of this family leads to the own record. */
export const recordOwner = (KIV: Kiv, userid: Id | null | undefined): Id | undefined =>
  isManagedRecord(KIV, userid) ? (userid ?? undefined) : KIV.getLoggedUserId();

/** Leads to the person's own record, which they would take for that of the link. */
export function leadToOwnRecord(KIV: Kiv, userid: Id | null | undefined, lead: () => void): void {
  const route = KIV.getCurrentRoute();
  lead();
  if (empty(userid)) return;
  KIV.execute("KIV:alert", { type: "warning", msg: t("Dossier Of Another Account") });
  keepForItsPerson(KIV, route);
}

const BEHIND_CODE = "recordBehindCode";

/**
 * Saves the page that was asked for until the record has been opened, also for somebody who has to sign in anew
 * meanwhile. The state of its history entry tells where its list stood, and whether it was opened from a list.
 */
export function keepBehindCode(KIV: Kiv, userid: Id | null): void {
  const { state } = window.history;
  KIV.localStorage.memory.set(BEHIND_CODE, { userid: String(userid), route: KIV.getCurrentRoute() ?? "", state });
}

export const forgetBehindCode = (KIV: Kiv): void => void KIV.localStorage.memory.unset(BEHIND_CODE);

/** Opens the page of this person's record that was asked for, in place of the code's. False when there was none. */
export function openBehindCode(KIV: Kiv, userid: Id | null): boolean {
  const behind = KIV.localStorage.memory.take(BEHIND_CODE);
  if (!behind?.route || behind.userid !== String(userid)) return false;
  const { state } = window.history;
  KIV.navigate(behind.route, { replace: true });
  // The page looks for its place as soon as it is shown.
  window.history.replaceState({ ...state, ...behind.state }, "");
  KIV.forceNavigate(behind.route);
  return true;
}

/** The access record of the newer front end, which is made when there is none. */
export function getDossierAuth(KIV: Kiv): DossierAuth {
  const record = readDossierAuth(KIV);
  if (!KIV.permanentLocalStorage.has("dossierAuth")) setDossierAuth(KIV, record);
  return record;
}

/** Each front end keeps the times of its own confirmations. */
function confirmations(KIV: Kiv): Pick<AccessState, "codeConfirmed" | "passwordConfirmed"> {
  const store = KIV.permanentLocalStorage;
  if (!usesNewerPage(KIV, "dossier")) {
    return { codeConfirmed: store.get("dossierOTPVerification"), passwordConfirmed: store.get("dossierSubSession") };
  }
  const { otp_expiration, subsession_expiration } = readDossierAuth(KIV);
  return { codeConfirmed: otp_expiration, passwordConfirmed: subsession_expiration };
}

export function readAccess(KIV: Kiv, userid: Id | null | undefined): AccessState {
  const person = managedPerson(KIV, userid);
  return {
    isManaged: person !== undefined,
    hasAcceptedTerms: !empty(person?.dossier_privacy),
    hasProvedIdentity: !empty(person?.dossier_strong_auth),
    hasPass: !empty(person?.legacy_otp_validated),
    asksForCode: getDossierOTPVerification(KIV),
    isPhoneApp: KIV.config.isMobileApp(),
    ...confirmations(KIV),
    now: getTimestamp(),
  };
}

/** Whether the record may open now. A pass of the clinic's own system is used up by being asked about. */
export function isDossierAccessValid(KIV: Kiv, userid: Id | null | undefined): boolean {
  const state = readAccess(KIV, userid);
  if (state.hasPass) {
    const user = KIV.getLoggedUser();
    const spent: UserFields = { legacy_otp_validated: false };
    const id = String(userid);
    const relatives = user.get("parents_info") ?? {};
    if (id === String(KIV.getLoggedUserId())) user.set(spent);
    else user.set({ parents_info: { ...relatives, [id]: { ...relatives[id], ...spent } } });
  }
  return nextAccessStep(state) === undefined;
}

/**
 * Has the page of an open record ask for the code, or the password, once the time of the last one is over. Answers whether
 * it does, for whatever would hand out a document.
 */
export function closeWhenOver(KIV: Kiv): boolean {
  const route = KIV.getCurrentRoute() ?? "";
  const [, userid] = RECORD.exec(route) ?? [];
  const state = readAccess(KIV, userid);
  const step = nextAccessStep(state);
  // A pass that is used up was for this visit, however long it takes.
  const isOver = (step === "code" && state.codeConfirmed) || (step === "password" && state.passwordConfirmed);
  if (!isOver) return false;
  KIV.forceNavigate(route);
  return true;
}
