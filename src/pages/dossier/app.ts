import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { goBackToList } from "../../core/navigation/way-back.ts";
import { isDossierAccessValid, keepBehindCode, leadToOwnRecord, recordOwner } from "../../health-record/access.ts";
import type { DocumentToken } from "../../health-record/document-links.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { healthRecordUser } from "../../records/health-record-user.ts";
import type { SubApp } from "../../screen/index.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import type { SharedDocumentState } from "./shared/shared-document.ts";

/** Whose episodes these are stands beside them: another person's are never shown in their place. */
export interface KeptRecord {
  userid: string;
  episodes: EpisodeFields[];
  /** Milliseconds. */
  fetched: number;
}

/** What the page knows while it runs. All of it goes with the page, with another person, and with the session. */
export interface DossierState {
  record?: KeptRecord;
  token?: DocumentToken;
  shared?: SharedDocumentState;
  /** The platform's word on the last code; told once. */
  otpVerificationSuccess?: string;
}

export interface DossierApp extends SubApp {
  state: DossierState;
}

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "dossier:show": [userid: Id];
    "dossier:disabled": [userid: Id];
  }
}

const ofPerson = (userid: Id, rest: string) => `dossier/user/${pathSegment(userid)}/${rest}`;
const ofTag = (userid: Id, tag: string | undefined, rest: string) =>
  ofPerson(userid, tag ? `timeline/tag/${pathSegment(tag)}/${rest}` : rest);

/** Every address of the page. A tag or an id is one segment of it, whatever it holds. */
export const routes = {
  record: (userid: Id) => ofPerson(userid, "episodes"),
  timeline: (userid: Id) => ofPerson(userid, "timeline"),
  tags: (userid: Id) => ofPerson(userid, "tags"),
  tag: (userid: Id, tag: string) => ofPerson(userid, `timeline/tag/${pathSegment(tag)}`),
  episode: (userid: Id, episodeid: Id, tag?: string) => ofTag(userid, tag, `episodes/${pathSegment(episodeid)}`),
  document: (userid: Id, downloadid: Id, tag?: string, episodeid?: Id) =>
    tag
      ? ofTag(userid, tag, `episodes/${pathSegment(episodeid)}/documents/${pathSegment(downloadid)}`)
      : ofPerson(userid, `documents/${pathSegment(downloadid)}`),
  viewer: (userid: Id, downloadid: Id) => ofPerson(userid, `documents/${pathSegment(downloadid)}/viewer`),
  sharing: (userid: Id, downloadid: Id) => ofPerson(userid, `sendByEmail/${pathSegment(downloadid)}`),
  auth: (userid: Id) => ofPerson(userid, "auth"),
  privacyPolicy: (userid: Id) => ofPerson(userid, "auth/privacyPolicy"),
  disabled: (userid: Id) => ofPerson(userid, "disabled"),
  shared: (downloadid: Id) => `dossier/sharedDocuments/${pathSegment(downloadid)}`,
  sharedBy: (downloadid: Id, sharingid: Id, asksPasscode: boolean) =>
    `dossier/sharedDocuments/${pathSegment(downloadid)}/${asksPasscode ? "dsp" : "shares"}/${pathSegment(sharingid)}`,
};

export function goTo(KIV: Kiv, route: string): void {
  KIV.execute("KIV:clearAlert");
  KIV.navigate(route, { trigger: true });
}

/** For a place that only leads on: the browser's Back must not bring the person there again. */
export const leadTo = (KIV: Kiv, route: string): void => KIV.navigate(route, { trigger: true, replace: true });

/** To where the page was opened from, or to the one above it for whoever has followed a link. */
export function goBack(KIV: Kiv, above: string): void {
  if (goBackToList(KIV)) return;
  KIV.execute("KIV:clearAlert");
  leadTo(KIV, above);
}

/** True as long as nothing has changed: neither the place nor who is signed in. Late answers are dropped by it. */
export function stayingHere(KIV: Kiv): () => boolean {
  const [route, session] = [KIV.getCurrentRoute(), KIV.getSessionid()];
  return () => KIV.getCurrentRoute() === route && KIV.getSessionid() === session;
}

/** Whether a page of this record may be shown. Otherwise the person is led to where it can be opened. */
export function mayOpen(KIV: Kiv, userid: string): boolean {
  const owner = recordOwner(KIV, userid);
  if (String(owner) !== userid) {
    leadToOwnRecord(KIV, userid, () => leadTo(KIV, routes.record(owner ?? "")));
  } else if (healthRecordUser(KIV).isResultsPrivacyDenied(userid)) leadTo(KIV, routes.disabled(userid));
  else if (isDossierAccessValid(KIV, userid)) return true;
  else {
    keepBehindCode(KIV, userid);
    leadTo(KIV, routes.auth(userid));
  }
  return false;
}
