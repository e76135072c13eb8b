import { usesNewerPage } from "../core/config/newer-pages.ts";
import type { Kiv } from "../core/kiv.ts";
import type { Id } from "../core/platform-data.ts";
import { type DossierAuth, loadDossierAuth, setDossierAuth } from "../core/session/dossier-auth.ts";
import { reopenLinkAfterUserSwitch } from "../records/link-for-other-user.ts";
import type { UserFields } from "../records/user-fields.ts";
import { t } from "../translations/translator.ts";
import { getTimestamp } from "../utilities/clock.ts";
import { empty } from "../utilities/emptiness.ts";
import { getDossierOTPVerification } from "./settings.ts";

const CODE_CONFIRMATION_MAX_AGE_S = 1800;
const PASSWORD_CONFIRMATION_MAX_AGE_S = 3600;

/**
 * The next step that is required before a health record opens. "stranger" is no step: the record belongs neither to the
 * user nor to a family member, so it never opens.
 */
export type HealthRecordAccessStep = "stranger" | "terms" | "identity" | "code" | "password";

export interface HealthRecordAccessState {
  isOfUserOrFamilyMember: boolean;
  hasAcceptedTerms: boolean;
  hasVerifiedIdentity: boolean;
  /**
   * The clinic requires a one-time code. Otherwise only the phone app asks for something: the password or biometrics.
   */
  requiresCode: boolean;
  isPhoneApp: boolean;
  /** When the code or the password was last confirmed: Unix time in seconds, or empty. */
  codeConfirmedAt?: unknown;
  passwordConfirmedAt?: unknown;
  /** A code of the clinic's own system was just accepted. It opens the record once. */
  hasOneTimePass?: boolean;
  now: number;
}

const isConfirmationValid = (confirmedAt: unknown, maxAge: number, now: number) =>
  !empty(confirmedAt) && Number(confirmedAt) + maxAge > now;

/** Returns the next required step, or undefined if the record may open. All pages use this. */
export function getNextAccessStep(state: HealthRecordAccessState): HealthRecordAccessStep | undefined {
  const { now } = state;
  if (!state.isOfUserOrFamilyMember) return "stranger";
  if (!state.hasAcceptedTerms) return "terms";
  if (!state.hasVerifiedIdentity) return "identity";
  if (state.hasOneTimePass) return undefined;
  if (state.requiresCode)
    return isConfirmationValid(state.codeConfirmedAt, CODE_CONFIRMATION_MAX_AGE_S, now) ? undefined : "code";
  return !state.isPhoneApp || isConfirmationValid(state.passwordConfirmedAt, PASSWORD_CONFIRMATION_MAX_AGE_S, now)
    ? undefined
    : "password";
}

/**
 * Matches the routes of a record's pages, and captures the id of the person. Does not match the pages that are shown
 * while the record is locked.
 */
const UNLOCKED_RECORD_ROUTE_PATTERN = /^dossier\/user\/([^/]+)(?:\/(?!auth|disabled)|$)/;

/** Returns the data of the signed-in user or a family member, or undefined for any other id. */
function findUserOrFamilyMember(KIV: Kiv, userid: Id | null | undefined): UserFields | undefined {
  const user = KIV.getLoggedUserData();
  if (!user || empty(userid)) return undefined;
  if (String(userid) === String(KIV.getLoggedUserId())) return user;
  return Object.hasOwn(user.parents ?? {}, String(userid)) ? (user.parents_info?.[String(userid)] ?? {}) : undefined;
}

/** Whether the record belongs to the signed-in user or a family member. It may still be locked. */
export const isRecordOfUserOrFamilyMember = (KIV: Kiv, userid: Id | null | undefined): boolean =>
  findUserOrFamilyMember(KIV, userid) !== undefined;

/**
 * Returns the id of the person whose record a route opens. If the route's id belongs neither to the user nor to a
 * family member, returns the user's own id.
 */
export const getRecordOwnerId = (KIV: Kiv, userid: Id | null | undefined): Id | undefined =>
  isRecordOfUserOrFamilyMember(KIV, userid) ? (userid ?? undefined) : KIV.getLoggedUserId();

/**
 * Opens the user's own record instead of the one in the link. If the link contained another person's id, shows a
 * warning, because the user might confuse the two records. The link opens again if the user then signs in to the other
 * account.
 */
export function openOwnRecordInstead(KIV: Kiv, userid: Id | null | undefined, openRecord: () => void): void {
  const route = KIV.getCurrentRoute();
  openRecord();
  if (empty(userid)) return;
  KIV.execute("KIV:alert", { type: "warning", msg: t("Dossier Of Another Account") });
  reopenLinkAfterUserSwitch(KIV, route);
}

const PROTECTED_ROUTE_STORAGE_KEY = "healthRecordAwaitingCode";

/**
 * Saves the current page and its history state, so that `openProtectedRoute` can open the page after the code or
 * password was confirmed, even if the user had to sign in again.
 */
export function saveProtectedRoute(KIV: Kiv, userid: Id | null): void {
  const { state } = window.history;
  KIV.localStorage.memory.set(PROTECTED_ROUTE_STORAGE_KEY, {
    userid: String(userid),
    route: KIV.getCurrentRoute() ?? "",
    state,
  });
}

export const deleteProtectedRoute = (KIV: Kiv): void => void KIV.localStorage.memory.unset(PROTECTED_ROUTE_STORAGE_KEY);

/**
 * Opens the page that `saveProtectedRoute` has saved, in place of the page that asked for the code or password. Returns
 * false if no page was saved for this person.
 */
export function openProtectedRoute(KIV: Kiv, userid: Id | null): boolean {
  const protectedPage = KIV.localStorage.memory.take(PROTECTED_ROUTE_STORAGE_KEY);
  if (!protectedPage?.route || protectedPage.userid !== String(userid)) return false;
  const { state } = window.history;
  KIV.navigate(protectedPage.route, { replace: true });
  // Restores the history state first, because the page reads its scroll position from it.
  window.history.replaceState({ ...state, ...protectedPage.state }, "");
  KIV.forceNavigate(protectedPage.route);
  return true;
}

/** Returns the access data of the newer pages. Creates it if it does not exist. */
export function getDossierAuth(KIV: Kiv): DossierAuth {
  const record = loadDossierAuth(KIV);
  if (!KIV.permanentLocalStorage.has("dossierAuth")) setDossierAuth(KIV, record);
  return record;
}

/** The older and the newer pages store the confirmation times separately. */
function getConfirmationTimes(KIV: Kiv): Pick<HealthRecordAccessState, "codeConfirmedAt" | "passwordConfirmedAt"> {
  const store = KIV.permanentLocalStorage;
  if (!usesNewerPage(KIV, "dossier")) {
    return {
      codeConfirmedAt: store.get("dossierOTPVerification"),
      passwordConfirmedAt: store.get("dossierSubSession"),
    };
  }
  const { otp_expiration, subsession_expiration } = loadDossierAuth(KIV);
  return { codeConfirmedAt: otp_expiration, passwordConfirmedAt: subsession_expiration };
}

export function getHealthRecordAccessState(KIV: Kiv, userid: Id | null | undefined): HealthRecordAccessState {
  const person = findUserOrFamilyMember(KIV, userid);
  return {
    isOfUserOrFamilyMember: person !== undefined,
    hasAcceptedTerms: !empty(person?.dossier_privacy),
    hasVerifiedIdentity: !empty(person?.dossier_strong_auth),
    hasOneTimePass: !empty(person?.legacy_otp_validated),
    requiresCode: getDossierOTPVerification(KIV),
    isPhoneApp: KIV.config.isMobileApp(),
    ...getConfirmationTimes(KIV),
    now: getTimestamp(),
  };
}

/** Whether the record may open now. A one-time pass of the clinic's own system is used up by this call. */
export function isDossierAccessValid(KIV: Kiv, userid: Id | null | undefined): boolean {
  const state = getHealthRecordAccessState(KIV, userid);
  if (state.hasOneTimePass) {
    const user = KIV.getLoggedUser();
    const usedPass: UserFields = { legacy_otp_validated: false };
    const id = String(userid);
    const relatives = user.get("parents_info") ?? {};
    if (id === String(KIV.getLoggedUserId())) user.set(usedPass);
    else user.set({ parents_info: { ...relatives, [id]: { ...relatives[id], ...usedPass } } });
  }
  return getNextAccessStep(state) === undefined;
}

/**
 * Asks for the code or the password again if an open record's confirmation has expired. Returns true in that case, so
 * that callers do not open a document.
 */
export function lockExpiredRecord(KIV: Kiv): boolean {
  const route = KIV.getCurrentRoute() ?? "";
  const [, userid] = UNLOCKED_RECORD_ROUTE_PATTERN.exec(route) ?? [];
  const state = getHealthRecordAccessState(KIV, userid);
  const step = getNextAccessStep(state);
  // A used one-time pass has no confirmation time, so a record that it has opened does not expire.
  const hasConfirmationExpired =
    (step === "code" && state.codeConfirmedAt) || (step === "password" && state.passwordConfirmedAt);
  if (!hasConfirmationExpired) return false;
  KIV.forceNavigate(route);
  return true;
}
