import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { closeWhenOver } from "../../health-record/access.ts";
import { isParentsDossierEnabled } from "../../health-record/settings.ts";
import { healthRecordUser } from "../../records/health-record-user.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { showAccess } from "./access/view.tsx";
import { showDisabled } from "./disabled.tsx";
import { showDocument, showViewer } from "./document/view.tsx";
import { showEpisode } from "./episode/view.tsx";
import { type Door, dossierGuard } from "./guard.ts";
import { showRecord } from "./record/view.tsx";
import { showSharedDocument } from "./shared-document/view.tsx";
import { closeRecord, createDossierStore, type DossierStore, dropEpisodes, refreshUsers } from "./store.ts";

export interface NewDossierApp extends SubApp {
  /** Of the person whose record is open. */
  store?: DossierStore;
  /** The store for this person's pages; another person's is closed first. */
  storeOf(userid: Id | null): DossierStore;
}

type Param = string | null;
type IdParam = Id | null | undefined;

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "new-dossier:init": [];
    "new-dossier:show": [userid: IdParam];
    "new-dossier:showTimeline": [userid: IdParam];
    "new-dossier:showTags": [userid: IdParam];
    "new-dossier:showTagsTimeline": [userid: IdParam, tag: string];
    "new-dossier:showEpisode": [userid: IdParam, tag: string | undefined, episodeid: Id];
    "new-dossier:showDocument": [userid: IdParam, tag: string | undefined, documentid: Id];
    "new-dossier:showDocumentViewer": [userid: IdParam, tag: string | undefined, documentid: Id];
    "new-dossier:auth": [userid: IdParam, isOwnRoute?: boolean];
    "new-dossier:disabled": [userid: IdParam];
  }
}

const recordRoute = (userid: IdParam, tag?: string | null) =>
  `dossier/user/${pathSegment(userid)}${tag ? `/tag/${pathSegment(tag)}` : ""}`;

export function register(KIV: Kiv): void {
  const dropStore = () => {
    app.store?.dispatch(closeRecord());
    app.store = undefined;
  };
  const app: NewDossierApp = {
    name: "NewDossierApp",
    page: "dossier",
    onStart: dropStore,
    onStop: dropStore,
    storeOf(userid) {
      if (app.store && String(app.store.getState().currentUserId) === String(userid)) return app.store;
      dropStore();
      app.store = createDossierStore(KIV, userid);
      return app.store;
    },
  };
  KIV.registerSubApp(app);
  KIV.on("app:seen", () => void closeWhenOver(KIV));
  KIV.on("data:changed", (data) => {
    if (data === "family") app.store?.dispatch(refreshUsers(healthRecordUser(KIV)._getDossierUsers()));
  });

  const run = (show: () => void, door: Door, userid?: IdParam) =>
    KIV.executeAction(app.name, show, [], () => dossierGuard(KIV, door, userid));

  const record = (userid: IdParam, tag?: Param) => run(() => showRecord(KIV, app, userid, tag), "record", userid);
  const episode = (userid?: IdParam, tag?: Param, episodeid?: IdParam) =>
    run(() => showEpisode(KIV, app, userid, tag, episodeid), "record", userid);
  const document = (userid?: IdParam, tag?: Param, documentid?: IdParam) =>
    run(() => showDocument(KIV, app, userid, tag, documentid), "record", userid);
  const viewer = (userid?: IdParam, tag?: Param, documentid?: IdParam) =>
    run(() => showViewer(KIV, app, userid, tag, documentid), "record", userid);
  const auth = (userid?: IdParam) => run(() => showAccess(KIV, app, userid ?? null), "access", userid);
  const disabled = (userid?: IdParam) => run(() => showDisabled(KIV, app, userid), "closed", userid);
  const init = () => run(() => {}, "start");

  /** After a payment things stand otherwise than the list says. */
  const anew = (show: () => void) => {
    app.store?.dispatch(dropEpisodes());
    show();
  };

  const showOwner = (userid: Param) => KIV.trigger("new-dossier:show", userid);

  KIV.addInitializer(() =>
    addRoutes({
      "dossier(/)": init,
      "dossier(/user/:userId)/auth": auth,
      "dossier/user/:userId/auth/otp": (userid) =>
        run(() => showAccess(KIV, app, userid ?? null, true), "forcedCode", userid),
      "dossier/user/:userId/disabled": disabled,
      "dossier/user/:userId": (userid) => record(userid),
      "dossier/user/:userId/tags": (userid) => record(userid),
      "dossier/user/:userId/tags/:tagId": (userid, tag) => record(userid, tag),
      "dossier/user/:userId(/tag/:tagId)/episode/:episodeId": episode,
      "dossier/user/:userId(/tag/:tagId)/documents/:documentId": document,
      "dossier/user/:userId(/tag/:tagId)/documents/:documentId/viewer": viewer,
      // Where payments lead back to
      "dossier/user/:userId/episodes/:episodeId": (userid, id) => anew(() => episode(userid, null, id)),
      "dossier/user/:userId/documents/:documentId/forced": (userid, id) => anew(() => document(userid, null, id)),
      // Links of earlier years
      "dossier/episodes": () => KIV.trigger("new-dossier:init"),
      "dossier/user/:userId/episodes": showOwner,
      "dossier/user/:userId/timeline": showOwner,
      "dossier/user/:userId/auth/privacyPolicy": showOwner,
      "dossier/user/:userId/timeline/tag/:tagId": (userid, tag) =>
        KIV.trigger("new-dossier:showTagsTimeline", userid, tag ?? ""),
      "dossier/user/:userId/timeline/tag/:tagId/episodes/:episodeId": (userid, tag, id) =>
        KIV.trigger("new-dossier:showEpisode", userid, tag ?? "", id ?? ""),
      "dossier/user/:userId/timeline/tag/:tagId/episodes/:episodeId/documents/:documentId": (userid, tag, _, id) =>
        KIV.trigger("new-dossier:showDocument", userid, tag ?? "", id ?? ""),
      "dossier/user/:userId/sendByEmail/:documentId": (userid, id) =>
        KIV.trigger("new-dossier:showDocument", userid, undefined, id ?? ""),
      "dossier/sharedDocuments/:documentId/shares/:sharingId": (id, sharing) =>
        run(() => showSharedDocument(KIV, id, sharing, false), "open"),
      "dossier/sharedDocuments/:documentId/dsp/:sharingId": (id, sharing) =>
        run(() => showSharedDocument(KIV, id, sharing, true), "open"),
    }),
  );

  const onPage = (route: string, show: () => void) => {
    KIV.navigate(route);
    show();
  };
  KIV.on("new-dossier:init", () => onPage("dossier/", init));
  KIV.on("new-dossier:show", (userid) => onPage(recordRoute(userid), () => record(userid)));
  KIV.on("new-dossier:showTimeline", (userid) => onPage(recordRoute(userid), () => record(userid)));
  KIV.on("new-dossier:showTags", (userid) => onPage(`${recordRoute(userid)}/tags`, () => record(userid)));
  KIV.on("new-dossier:showTagsTimeline", (userid, tag) =>
    onPage(`${recordRoute(userid)}/tags/${pathSegment(tag)}`, () => record(userid, tag)),
  );
  KIV.on("new-dossier:showEpisode", (userid, tag, id) =>
    onPage(`${recordRoute(userid, tag)}/episode/${pathSegment(id)}`, () => episode(userid, tag, id)),
  );
  KIV.on("new-dossier:showDocument", (userid, tag, id) =>
    onPage(`${recordRoute(userid, tag)}/documents/${pathSegment(id)}`, () => document(userid, tag, id)),
  );
  KIV.on("new-dossier:showDocumentViewer", (userid, tag, id) =>
    onPage(`${recordRoute(userid, tag)}/documents/${pathSegment(id)}/viewer`, () => viewer(userid, tag, id)),
  );
  KIV.on("new-dossier:auth", (userid, isOwnRoute) => {
    const isChosen = isOwnRoute || !isParentsDossierEnabled(KIV) || KIV.getLoggedUser().getParentsNumber() === 0;
    if (isChosen) onPage(`${recordRoute(userid)}/auth`, () => auth(userid));
    else onPage("dossier/auth", () => auth());
  });
  KIV.on("new-dossier:disabled", (userid) => onPage(`${recordRoute(userid)}/disabled`, () => disabled(userid)));
}
