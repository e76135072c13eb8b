import type { Kiv, UserFields } from "../kiv.ts";
import { endOldWords } from "../memory/drafts.ts";
import { ofDevice, ofSeveral, type SharedValues, untilNextPerson, untilSignOut } from "../memory/remembered.ts";
import type { StorageModel } from "../memory/storage.ts";
import { ownerName } from "../memory/window-store.ts";
import { isSignInStep } from "../navigation/navigation.ts";
import { endOfPersonalLink } from "../navigation/page-address.ts";
import { keepWayBackBehind, setWayBack } from "../navigation/way-back.ts";
import { readOpenChanges } from "../page/open-changes.ts";
import { responseCache } from "../requests/response-cache.ts";
import { keepOwnCookie, storesOfCentres } from "./browser-session.ts";
import { keepFrameSession } from "./frame-session.ts";
import { chooseStore, isOfLink } from "./link-session.ts";
import { isAccountHolder, isInvitation, isSessionUnproven, isUnproven } from "./owed-proof.ts";

interface Arrival {
  sessionid: string;
  user?: Partial<UserFields> | null | undefined;
  /** Asked once it is known who has come. */
  owesCode?: (() => boolean) | undefined;
}

export interface Departure {
  /** The clinic has ended the session: its person finds everything again by signing in. */
  isAwaited?: boolean;
  /** They have not signed out here, where they would have been asked about what is neither saved nor sent. */
  keepsWords?: boolean;
  /** The phone app signs in again by itself. */
  keepsLoginData?: boolean;
  /** Nor may the next person be signed in by the phone app once they choose another of its clinics. */
  isForAllClinics?: boolean;
}

/** Who is signed in here, or is awaited: also as another window knows it. */
export function personOfDevice({ permanentLocalStorage: store }: Kiv): string {
  return store.has("sessionid") || store.has("isAwaited") ? ownerName(store.get("userid")) : "";
}

/**
 * Whether another window has told the store that all of them share what becomes of the session that ends in this one:
 * somebody may have signed in there since, or be signing in at this very moment.
 */
export function isToldByOther(
  ended: string | undefined,
  isAwaited: boolean,
  { sessionid: latest, isAwaited: isToldAwaited }: Partial<SharedValues>,
): boolean {
  if (latest) return ended !== latest;
  return Boolean(ended) && Boolean(isToldAwaited) === isAwaited;
}

const only = (values: Partial<SharedValues>, tables: object[]): Partial<SharedValues> =>
  Object.fromEntries(Object.entries(values).filter(([name]) => tables.some((table) => name in table)));

/** In a single write: the other windows hear of each, and would take an empty session in between for a sign-out. */
function passSharedStore(
  KIV: Kiv,
  store: StorageModel<SharedValues>,
  next: Arrival | undefined,
  { isAwaited, keepsLoginData }: Departure,
): void {
  const before = store.attributes;
  const route = KIV.getCurrentRoute();
  const userid = next || KIV.isKioskKiv() ? KIV.getLoggedUserId() : before.userid;
  const isSamePerson = ownerName(userid) === ownerName(before.userid);
  const isKnownSession = before.sessionid === next?.sessionid;
  const ofPerson = isAwaited ? [untilNextPerson, untilSignOut] : [untilNextPerson];
  const kept = KIV.isKioskKiv() ? [ofDevice] : [ofDevice, ofSeveral, ...(isSamePerson ? ofPerson : [])];
  store.attributes = {
    ...(next && isSamePerson ? before : only(before, kept)),
    ...(keepsLoginData && { login_data: before.login_data, dossierAuth: before.dossierAuth }),
    userid,
    sessionid: next?.sessionid,
    isAwaited: isAwaited || undefined,
    loginCodePending: next?.owesCode?.() || (isKnownSession ? before.loginCodePending : undefined),
    OneTimeUserCountdownKillSession: isKnownSession ? before.OneTimeUserCountdownKillSession : undefined,
    invitation: isKnownSession ? before.invitation : next && isInvitation(route) ? route : undefined,
    leftUnproven: (!next && isSessionUnproven(before)) || undefined,
  };
}

type ChangeOfHands = ReturnType<typeof changeOfHands>;

/** Read before the page is closed, which may change it. */
function changeOfHands(KIV: Kiv, next: Arrival | undefined, departure: Departure) {
  const { localStorage } = KIV;
  const owner = ownerName(next && (next.user?.userid ?? KIV.getLoggedUserId()));
  const isNextAtKiosk = !next && Boolean(KIV.isKioskKiv());
  const isSignOut = !next && !departure.isAwaited && !departure.keepsWords;
  return {
    next,
    owner,
    isNextAtKiosk,
    /** Whoever was signed in here goes. */
    endsTurn: isNextAtKiosk || ![owner, ""].includes(localStorage.owner),
    /** Somebody else comes than who is awaited. */
    replacesAwaited: Boolean(next) && ![owner, ""].includes(localStorage.awaits),
    departure: { ...departure, isAwaited: departure.isAwaited && !isNextAtKiosk && !KIV.isOneTimeUser() },
    /** A link signs in its user in this window only. The browser's user is still signed in, and may go back. */
    isBesideBrowsers: isOfLink(next?.user) && !KIV.linkSession,
    /** Whose words end: by a link, or before a code, anybody may sign out. */
    signsOut: isSignOut && isAccountHolder(KIV) ? localStorage.owner : "",
    isOfStaff: KIV.isAdminLoggedIn(),
    endedSession: KIV.getSessionid(),
  };
}

/** With all that it keeps for its own person. */
function closePage(KIV: Kiv, { departure }: ChangeOfHands): void {
  KIV.vent.trigger("session:ending", Boolean(departure.isAwaited));
  KIV.startSubApp();
  KIV.mainRegion.reset();
}

function passUser(KIV: Kiv, { next }: ChangeOfHands): void {
  const { loggedUser } = KIV.state;
  // The clock of a one-time user must not sign out whoever comes next.
  clearTimeout(KIV.OneTimeUserCountdownKillSession ?? undefined);
  KIV.OneTimeUserCountdownKillSession = null;
  const fields = { ...(next?.user && loggedUser.defaults()), ...next?.user, sessionid: next?.sessionid };
  // What the person before was allowed to do must not stay with the next one.
  if (next?.user || !next) loggedUser.clear({ silent: Boolean(next) });
  if (next) loggedUser.set(fields);
}

function passSession(KIV: Kiv, { next, isNextAtKiosk, departure, endedSession }: ChangeOfHands): void {
  // Who is awaited may have come by a link; nobody is at a kiosk, which has one window.
  if (next?.user || isNextAtKiosk) chooseStore(KIV, isOfLink(next?.user));
  const { permanentLocalStorage: shared } = KIV;
  const isTold =
    !next && !isNextAtKiosk && isToldByOther(endedSession, Boolean(departure.isAwaited), shared.attributes);
  // In the phone app each clinic has a session of its own, until their person signs out.
  const isPhone = KIV.config.isMobileApp();
  const isOver = (other?: string) =>
    isPhone || (next ? Boolean(other) && other !== next.sessionid : other === endedSession);
  const areOthersOver = isPhone ? departure.isForAllClinics : !KIV.linkSession && (next || endedSession);
  const centres = areOthersOver ? storesOfCentres(isOver) : [];
  const stores = isTold ? [] : [shared, ...centres.filter(({ id }) => id !== shared.id)];
  for (const store of stores) passSharedStore(KIV, store, next, departure);
  // The platform has taken the cookie away with the session that has ended here, whichever it named.
  if (isTold && endedSession && shared.has("sessionid")) keepOwnCookie(KIV, shared.get("sessionid"));
  keepFrameSession(KIV, isUnproven(KIV) ? null : next?.sessionid);
  if (next?.sessionid !== endedSession || next?.user) KIV.followSessionLimits(next?.user?.session);
}

/** A link made for one patient, and the answers kept for the one before. */
function endWhatWasTheirs(KIV: Kiv, { departure, isNextAtKiosk, endsTurn, replacesAwaited, isOfStaff }: ChangeOfHands) {
  if (endsTurn) responseCache.clearPersonal();
  // At the start the address may be that of whoever comes, and the clinic's system opens the app for one patient, whoever
  // of the staff signs in.
  const isStaffs = isOfStaff && Boolean(KIV.querystring.userid);
  const isLinkOver = endsTurn && !departure.isAwaited && !isNextAtKiosk && !isStaffs;
  // Through an ended session it has waited with its person.
  if (!KIV.starting && (isLinkOver || replacesAwaited)) endOfPersonalLink(KIV);
}

/**
 * Gives the device to whoever comes, however they come, or to nobody: the same person keeps everything, a visitor who
 * signs in takes the visit along, and for anybody else only the device's own stays. What people have written waits for them.
 */
export function handOver(KIV: Kiv, next?: Arrival, departure: Departure = {}): void {
  const change = changeOfHands(KIV, next, departure);
  const { owner, endsTurn, signsOut } = change;

  if (endsTurn) closePage(KIV, change);
  if (endsTurn && KIV.isKioskKiv()) KIV.localStorage.beginTurn();
  KIV.localStorage.passOn(owner, change.departure.isAwaited || change.isBesideBrowsers);
  if (signsOut) KIV.localStorage.forgetWords(signsOut);
  endOldWords(KIV);
  passUser(KIV, change);
  passSession(KIV, change);
  endWhatWasTheirs(KIV, change);
  readOpenChanges(KIV);

  if (endsTurn || !next) KIV.vent.trigger("session:reset");
  if (next) KIV.vent.trigger("session:set");
}

/** The clinic has ended the session. Its person finds the way back here by signing in again. */
export function endSession(KIV: Kiv): void {
  const route = KIV.getCurrentRoute() ?? "";
  // Whoever wakes the window by going back is at the address already, and not at the page yet.
  const page = route.split("/")[0] || KIV.getCurrentPage();
  if (KIV.isLoggedIn() && page && !isSignInStep(page, route)) {
    keepWayBackBehind(KIV);
    setWayBack(KIV, { page, route });
  }
  KIV.resetSession({ isAwaited: true });
}
