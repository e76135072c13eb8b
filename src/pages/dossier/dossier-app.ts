import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/return-route.ts";
import type { Id } from "../../core/platform-data.ts";
import type { SubApp } from "../../framework/index.ts";
import {
  getRecordOwnerId,
  isDossierAccessValid,
  openOwnRecordInstead,
  saveProtectedRoute,
} from "../../health-record/access.ts";
import type { DocumentToken } from "../../health-record/document-links.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { getLoggedHealthRecordUser } from "../../records/health-record-user.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import type { SharedDocumentState } from "./shared/show-shared-document.ts";

/** Episodes together with the id of their person, so that they are never shown as somebody else's. */
export interface CachedRecord {
  userid: string;
  episodes: EpisodeFields[];
  /** Timestamp in milliseconds. */
  fetchedAt: number;
}

/** Data that the pages of the health record hold in memory. It is cleared when the user leaves the health record. */
export interface DossierState {
  record?: CachedRecord;
  token?: DocumentToken;
  shared?: SharedDocumentState;
  /** The platform's message that the one-time code was accepted. Shown once, when the record opens. */
  otpVerificationSuccess?: string;
}

export interface DossierApp extends SubApp {
  state: DossierState;
}

declare module "../../core/kiv.ts" {
  interface KivEventMap {
    "dossier:show": [userid: Id];
    "dossier:disabled": [userid: Id];
  }
}

const getPersonRoute = (userid: Id, path: string) => `dossier/user/${encodePathSegment(userid)}/${path}`;
const getTagRoute = (userid: Id, tag: string | undefined, path: string) =>
  getPersonRoute(userid, tag ? `timeline/tag/${encodePathSegment(tag)}/${path}` : path);

/**
 * Functions that create the routes of the health record's pages. Each tag or id is encoded, so that it stays one
 * segment of the URL.
 */
export const routeBuilders = {
  record: (userid: Id) => getPersonRoute(userid, "episodes"),
  timeline: (userid: Id) => getPersonRoute(userid, "timeline"),
  tags: (userid: Id) => getPersonRoute(userid, "tags"),
  tag: (userid: Id, tag: string) => getPersonRoute(userid, `timeline/tag/${encodePathSegment(tag)}`),
  episode: (userid: Id, episodeid: Id, tag?: string) =>
    getTagRoute(userid, tag, `episodes/${encodePathSegment(episodeid)}`),
  document: (userid: Id, downloadid: Id, tag?: string, episodeid?: Id) =>
    tag
      ? getTagRoute(userid, tag, `episodes/${encodePathSegment(episodeid)}/documents/${encodePathSegment(downloadid)}`)
      : getPersonRoute(userid, `documents/${encodePathSegment(downloadid)}`),
  viewer: (userid: Id, downloadid: Id) => getPersonRoute(userid, `documents/${encodePathSegment(downloadid)}/viewer`),
  sharing: (userid: Id, downloadid: Id) => getPersonRoute(userid, `sendByEmail/${encodePathSegment(downloadid)}`),
  auth: (userid: Id) => getPersonRoute(userid, "auth"),
  privacyPolicy: (userid: Id) => getPersonRoute(userid, "auth/privacyPolicy"),
  disabled: (userid: Id) => getPersonRoute(userid, "disabled"),
  shared: (downloadid: Id) => `dossier/sharedDocuments/${encodePathSegment(downloadid)}`,
  sharedDocumentLink: (downloadid: Id, sharingid: Id, requiresPasscode: boolean) =>
    `dossier/sharedDocuments/${encodePathSegment(downloadid)}/${requiresPasscode ? "dsp" : "shares"}/${encodePathSegment(sharingid)}`,
};

export function openRoute(KIV: Kiv, route: string): void {
  KIV.execute("KIV:clearAlert");
  KIV.navigate(route, { trigger: true });
}

/** Opens a route without a history entry, so that Back does not return to the page that redirected. */
export const redirectTo = (KIV: Kiv, route: string): void => KIV.navigate(route, { trigger: true, replace: true });

/** Returns to the list that opened the page. After a direct link, redirects to `parentRoute` instead. */
export function goBack(KIV: Kiv, parentRoute: string): void {
  if (goBackToList(KIV)) return;
  KIV.execute("KIV:clearAlert");
  redirectTo(KIV, parentRoute);
}

/**
 * Returns a function that tells whether the route and the session are still the same. Late responses are ignored if
 * not.
 */
export function createSamePageCheck(KIV: Kiv): () => boolean {
  const [route, sessionid] = [KIV.getCurrentRoute(), KIV.getSessionid()];
  return () => KIV.getCurrentRoute() === route && KIV.getSessionid() === sessionid;
}

/**
 * Returns whether the user may open this record now. If not, redirects to the page that unlocks it, to the page for
 * disabled records, or to the user's own record if the id belongs neither to the user nor to a family member.
 */
export function checkAccessOrRedirect(KIV: Kiv, userid: string): boolean {
  const ownerId = getRecordOwnerId(KIV, userid);
  if (String(ownerId) !== userid) {
    openOwnRecordInstead(KIV, userid, () => redirectTo(KIV, routeBuilders.record(ownerId ?? "")));
  } else if (getLoggedHealthRecordUser(KIV).isResultsPrivacyDenied(userid))
    redirectTo(KIV, routeBuilders.disabled(userid));
  else if (isDossierAccessValid(KIV, userid)) return true;
  else {
    saveProtectedRoute(KIV, userid);
    redirectTo(KIV, routeBuilders.auth(userid));
  }
  return false;
}
