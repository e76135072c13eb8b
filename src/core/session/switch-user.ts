import type { Kiv, UserFields } from "../kiv.ts";
import { isSignInStep } from "../navigation/navigation.ts";
import { removePersonalLinkParameters } from "../navigation/page-url.ts";
import { saveOuterReturnRoute, saveReturnRoute } from "../navigation/return-route.ts";
import { loadPendingChanges } from "../page/pending-changes.ts";
import { responseCache } from "../requests/response-cache.ts";
import { deleteExpiredFreeTexts } from "../storage/drafts.ts";
import type { StorageModel } from "../storage/key-value-store.ts";
import {
  deviceValues,
  type SharedValues,
  valuesOfSeveralUsers,
  valuesUntilNextUser,
  valuesUntilSignOut,
} from "../storage/stored-values.ts";
import { toOwnerId } from "../storage/window-store.ts";
import { findCentreStores, restoreSessionCookie } from "./browser-session.ts";
import { saveFrameSession } from "./frame-session.ts";
import { isSignedInByLink, switchSessionStore } from "./link-session.ts";
import {
  hasVerifiedAccount,
  isInvitationRoute,
  isStoredSessionUnverified,
  isUnverified,
} from "./pending-verification.ts";

interface NextSession {
  sessionid: string;
  user?: Partial<UserFields> | null | undefined;
  /** Called when the new user is known. */
  needsLoginCode?: (() => boolean) | undefined;
}

export interface SessionEndOptions {
  /** The session has expired. Most of the user's values are kept for the next sign-in. */
  isExpired?: boolean;
  /**
   * Keeps unsaved free texts, because the user has not signed out in this window. A sign-out in this window would have
   * asked about the texts.
   */
  keepsFreeTexts?: boolean;
  /** The phone app will sign in again automatically. */
  keepsLoginData?: boolean;
  /** Also ends the sessions at the phone app's other clinics, so that the next user is not signed in there. */
  isForAllClinics?: boolean;
}

/**
 * Returns the user of this browser, also after an expired session or a sign-in in another window. Returns an empty text
 * if there is none.
 */
export function getDeviceUserid({ permanentLocalStorage: store }: Kiv): string {
  return store.has("sessionid") || store.has("isSessionExpired") ? toOwnerId(store.get("userid")) : "";
}

/**
 * Whether another window has already updated the shared store for the session that ends here. That window may also have
 * a new user, or one who is just signing in.
 */
export function isStoreUpdatedByOtherWindow(
  endedSessionid: string | undefined,
  isExpired: boolean,
  { sessionid: storedSessionid, isSessionExpired: isStoredAsExpired }: Partial<SharedValues>,
): boolean {
  if (storedSessionid) return endedSessionid !== storedSessionid;
  return Boolean(endedSessionid) && Boolean(isStoredAsExpired) === isExpired;
}

const pickTableValues = (values: Partial<SharedValues>, valueTables: object[]): Partial<SharedValues> =>
  Object.fromEntries(Object.entries(values).filter(([name]) => valueTables.some((table) => name in table)));

/**
 * Writes all values at once. Other windows react to each write, and would treat an empty session in between as a
 * sign-out.
 */
function updateSharedStore(
  KIV: Kiv,
  store: StorageModel<SharedValues>,
  nextSession: NextSession | undefined,
  { isExpired, keepsLoginData }: SessionEndOptions,
): void {
  const previousValues = store.attributes;
  const route = KIV.getCurrentRoute();
  const userid = nextSession || KIV.isKioskKiv() ? KIV.getLoggedUserId() : previousValues.userid;
  const isSameUser = toOwnerId(userid) === toOwnerId(previousValues.userid);
  const isKnownSession = previousValues.sessionid === nextSession?.sessionid;
  const userTables = isExpired ? [valuesUntilNextUser, valuesUntilSignOut] : [valuesUntilNextUser];
  const keptTables = KIV.isKioskKiv()
    ? [deviceValues]
    : [deviceValues, valuesOfSeveralUsers, ...(isSameUser ? userTables : [])];
  store.attributes = {
    ...(nextSession && isSameUser ? previousValues : pickTableValues(previousValues, keptTables)),
    ...(keepsLoginData && { login_data: previousValues.login_data, dossierAuth: previousValues.dossierAuth }),
    userid,
    sessionid: nextSession?.sessionid,
    isSessionExpired: isExpired || undefined,
    loginCodePending: nextSession?.needsLoginCode?.() || (isKnownSession ? previousValues.loginCodePending : undefined),
    OneTimeUserCountdownKillSession: isKnownSession ? previousValues.OneTimeUserCountdownKillSession : undefined,
    invitation: isKnownSession
      ? previousValues.invitation
      : nextSession && isInvitationRoute(route)
        ? route
        : undefined,
    wasLeftUnverified: (!nextSession && isStoredSessionUnverified(previousValues)) || undefined,
  };
}

type UserSwitchInfo = ReturnType<typeof getUserSwitchInfo>;

/**
 * Collects the information that the steps of the switch need. Call this before the page is closed, because that may
 * change the values.
 */
function getUserSwitchInfo(KIV: Kiv, next: NextSession | undefined, sessionEnd: SessionEndOptions) {
  const { localStorage } = KIV;
  const owner = toOwnerId(next && (next.user?.userid ?? KIV.getLoggedUserId()));
  const isNextKioskVisitor = !next && Boolean(KIV.isKioskKiv());
  const isSignOut = !next && !sessionEnd.isExpired && !sessionEnd.keepsFreeTexts;
  return {
    next,
    owner,
    isNextKioskVisitor,
    /** Whether the user who was signed in here leaves. */
    removesUser: isNextKioskVisitor || ![owner, ""].includes(localStorage.owner),
    /** Whether somebody else signs in than the user whose session has expired. */
    replacesExpiredUser: Boolean(next) && ![owner, ""].includes(localStorage.expiredOwner),
    sessionEnd: { ...sessionEnd, isExpired: sessionEnd.isExpired && !isNextKioskVisitor && !KIV.isOneTimeUser() },
    /**
     * Whether a link signs in its user in this window only. The browser's user is still signed in and may return to
     * this window, so that user's values are kept.
     */
    keepsBrowserUser: isSignedInByLink(next?.user) && !KIV.linkSession,
    /**
     * The user who signs out, whose unsaved texts are deleted. Empty if the user's identity was not verified, because
     * then anybody could delete them.
     */
    signedOutOwner: isSignOut && hasVerifiedAccount(KIV) ? localStorage.owner : "",
    wasStaff: KIV.isAdminLoggedIn(),
    endedSession: KIV.getSessionid(),
  };
}

/** Closes the page. Before that, the page can save values for its own user. */
function closePage(KIV: Kiv, { sessionEnd }: UserSwitchInfo): void {
  KIV.vent.trigger("session:ending", Boolean(sessionEnd.isExpired));
  KIV.startSubApp();
  KIV.mainRegion.reset();
}

function replaceLoggedUser(KIV: Kiv, { next }: UserSwitchInfo): void {
  const { loggedUser } = KIV.state;
  // Stops the timer of a one-time user, because it must not sign out the next user.
  clearTimeout(KIV.OneTimeUserCountdownKillSession ?? undefined);
  KIV.OneTimeUserCountdownKillSession = null;
  const fields = { ...(next?.user && loggedUser.defaults()), ...next?.user, sessionid: next?.sessionid };
  // Removes all fields, otherwise the next user would get the previous one's rights.
  if (next?.user || !next) loggedUser.clear({ silent: Boolean(next) });
  if (next) loggedUser.set(fields);
}

function updateSessionStores(KIV: Kiv, { next, isNextKioskVisitor, sessionEnd, endedSession }: UserSwitchInfo): void {
  // Switches the store only for a new user or for the next visitor of a kiosk. After an expired session the store
  // stays, because a link may have opened that session.
  if (next?.user || isNextKioskVisitor) switchSessionStore(KIV, isSignedInByLink(next?.user));
  const { permanentLocalStorage: sharedStore } = KIV;
  const isStoreUpdated =
    !next &&
    !isNextKioskVisitor &&
    isStoreUpdatedByOtherWindow(endedSession, Boolean(sessionEnd.isExpired), sharedStore.attributes);
  // Keeps the sessions at the phone app's other clinics until the user signs out.
  const isPhoneApp = KIV.config.isMobileApp();
  const isSessionOver = (otherSessionid?: string) =>
    isPhoneApp ||
    (next ? Boolean(otherSessionid) && otherSessionid !== next.sessionid : otherSessionid === endedSession);
  const endsOtherSessions = isPhoneApp ? sessionEnd.isForAllClinics : !KIV.linkSession && (next || endedSession);
  const centreStores = endsOtherSessions ? findCentreStores(isSessionOver) : [];
  const stores = isStoreUpdated ? [] : [sharedStore, ...centreStores.filter(({ id }) => id !== sharedStore.id)];
  for (const store of stores) updateSharedStore(KIV, store, next, sessionEnd);
  // Sets the cookie of the new session, because not every platform does. After the end of this window's session, sets
  // the cookie of another window's new session again, because the platform may have deleted it with the ended session.
  if (!KIV.linkSession && (next || endedSession) && sharedStore.has("sessionid"))
    restoreSessionCookie(KIV, sharedStore.get("sessionid"));
  saveFrameSession(KIV, isUnverified(KIV) ? null : next?.sessionid);
  if (next?.sessionid !== endedSession || next?.user) KIV.updateSessionLimits(next?.user?.session);
}

/** Deletes the previous user's cached responses, and the URL parameters of a link for one patient. */
function clearCacheAndLinkParameters(
  KIV: Kiv,
  { sessionEnd, isNextKioskVisitor, removesUser, replacesExpiredUser, wasStaff }: UserSwitchInfo,
) {
  if (removesUser) responseCache.clearPersonal();
  // Keeps the parameters during the start, because the URL may already belong to the next user. Also keeps a link with
  // which the clinic's own system has opened the app for a patient, because it stays valid for the next member of
  // staff.
  const isStaffLink = wasStaff && Boolean(KIV.querystring.userid);
  const isLinkOver = removesUser && !sessionEnd.isExpired && !isNextKioskVisitor && !isStaffLink;
  // Also removes the parameters when another user signs in after an expired session. Until then they were kept, in case
  // the previous user returned.
  if (!KIV.starting && (isLinkOver || replacesExpiredUser)) removePersonalLinkParameters(KIV);
}

/**
 * Switches to another user, or to none. The same user keeps all values. A visitor who signs in keeps the booking draft.
 * Anybody else only gets the values of the window and the device. Unsaved free texts are kept for their user, unless
 * that user signs out in this window.
 */
export function switchUser(KIV: Kiv, nextSession?: NextSession, sessionEnd: SessionEndOptions = {}): void {
  const userSwitchInfo = getUserSwitchInfo(KIV, nextSession, sessionEnd);
  const { owner, removesUser, signedOutOwner } = userSwitchInfo;

  if (removesUser) closePage(KIV, userSwitchInfo);
  if (removesUser && KIV.isKioskKiv()) KIV.localStorage.startKioskSession();
  KIV.localStorage.switchOwner(owner, userSwitchInfo.sessionEnd.isExpired || userSwitchInfo.keepsBrowserUser);
  if (signedOutOwner) KIV.localStorage.deleteFreeTexts(signedOutOwner);
  deleteExpiredFreeTexts(KIV);
  replaceLoggedUser(KIV, userSwitchInfo);
  updateSessionStores(KIV, userSwitchInfo);
  clearCacheAndLinkParameters(KIV, userSwitchInfo);
  loadPendingChanges(KIV);

  if (removesUser || !nextSession) KIV.vent.trigger("session:reset");
  if (nextSession) KIV.vent.trigger("session:set");
}

/** Ends an expired session. The user returns to the current page after the next sign-in. */
export function expireSession(KIV: Kiv): void {
  const route = KIV.getCurrentRoute() ?? "";
  // Uses the page in the URL instead of the current page. If the user goes back and then finds that the session has
  // expired, the URL has already changed, but the current page has not.
  const page = route.split("/")[0] || KIV.getCurrentPage();
  if (KIV.isLoggedIn() && page && !isSignInStep(page, route)) {
    saveOuterReturnRoute(KIV);
    saveReturnRoute(KIV, { page, route });
  }
  KIV.resetSession({ isExpired: true });
}
