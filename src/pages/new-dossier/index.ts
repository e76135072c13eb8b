/*
 * Registers the health record pages with KIV: their routes, the events that open them and the
 * store they share. A route and an event for the same page end in the same function, which hands
 * the page and its requirement to `dossierGuard` through `runGuarded`. The events change the
 * address first and then open the page themselves. One store at a time is kept in `app.store`, and
 * it belongs to one person; `getStore` replaces it when another person's record is opened, and
 * starting or stopping the app drops it.
 */
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes, type SubApp } from "../../framework/index.ts";
import { lockExpiredRecord } from "../../health-record/access.ts";
import { isParentsDossierEnabled } from "../../health-record/settings.ts";
import { getLoggedHealthRecordUser } from "../../records/health-record-user.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { showAccessSteps } from "./access/show-access-steps.tsx";
import { showDocument, showDocumentViewer } from "./document/show-document.tsx";
import { showEpisode } from "./episode/show-episode.tsx";
import { dossierGuard, type PageRequirement } from "./guard.ts";
import { showRecord } from "./record/show-record.tsx";
import { showSharedDocument } from "./shared-document/show-shared-document.tsx";
import { showDisabled } from "./show-disabled.tsx";
import {
  clearEpisodes,
  clearEpisodesAndIgnoreResponse,
  createDossierStore,
  type DossierStore,
  setUsers,
} from "./store.ts";

/**
 * The page functions receive this object rather than a store, so that they ask for the store of
 * their person when they open.
 */
export interface NewDossierApp extends SubApp {
  /** Store of the person whose record is open. */
  store?: DossierStore;
  /** Returns the store of this person's record. Closes the store of another person first. */
  getStore(userid: Id | null): DossierStore;
}

type Param = string | null;
/**
 * Wider than `Param`, because ids also come from events and from calls that name no person.
 */
type IdParam = Id | null | undefined;

/**
 * Adds the events to KIV's own event map, so that the arguments of `KIV.on` and `KIV.trigger` are
 * checked by type.
 */
declare module "../../core/kiv.ts" {
  interface KivEventMap {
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

/**
 * An empty or missing tag leaves out its segment: person 7 gives "dossier/user/7", and with the
 * tag "Heart" it is "dossier/user/7/tag/Heart". Both values are encoded, because a slash in a tag
 * would otherwise split the path.
 */
const getRecordRoute = (userid: IdParam, tag?: string | null) =>
  `dossier/user/${encodePathSegment(userid)}${tag ? `/tag/${encodePathSegment(tag)}` : ""}`;

export function register(KIV: Kiv): void {
  // Refers to `app` before its declaration, which works because it runs only after `app` has been
  // assigned. The dispatch has to come before the reference is dropped, as code that still holds
  // the old store would otherwise keep its episodes.
  const closeStore = () => {
    app.store?.dispatch(clearEpisodesAndIgnoreResponse());
    app.store = undefined;
  };
  const app: NewDossierApp = {
    name: "NewDossierApp",
    page: "dossier",
    onStart: closeStore,
    onStop: closeStore,
    getStore(userid) {
      // Compares as text, because an id from the address is a string: 7 and "7" are the same
      // person and keep the same store with its loaded episodes.
      if (app.store && String(app.store.getState().currentUserId) === String(userid)) return app.store;
      closeStore();
      app.store = createDossierStore(KIV, userid);
      return app.store;
    },
  };
  KIV.registerSubApp(app);
  KIV.on("app:seen", () => void lockExpiredRecord(KIV));
  KIV.on("data:changed", (data) => {
    // Without an open store there is nothing to update.
    if (data === "family") app.store?.dispatch(setUsers(getLoggedHealthRecordUser(KIV)._getDossierUsers()));
  });

  // The guard is passed as a function and not as a result, because it redirects as a side effect
  // and must judge the state at the moment the page is about to open.
  const runGuarded = (show: () => void, requirement: PageRequirement, userid?: IdParam) =>
    KIV.executeAction(app.name, show, [], () => dossierGuard(KIV, requirement, userid));

  const openRecord = (userid: IdParam, tag?: Param) =>
    runGuarded(() => showRecord(KIV, app, userid, tag), "record", userid);
  const openEpisode = (userid?: IdParam, tag?: Param, episodeid?: IdParam) =>
    runGuarded(() => showEpisode(KIV, app, userid, tag, episodeid), "record", userid);
  const openDocument = (userid?: IdParam, tag?: Param, documentid?: IdParam) =>
    runGuarded(() => showDocument(KIV, app, userid, tag, documentid), "record", userid);
  // Has the same requirement as the record itself, so a direct link to the viewer also needs an
  // unlocked record.
  const openViewer = (userid?: IdParam, tag?: Param, documentid?: IdParam) =>
    runGuarded(() => showDocumentViewer(KIV, app, userid, tag, documentid), "record", userid);
  // Without a person the guard lets a signed-in, certified user through before it checks whose
  // record it is, so the page has to cope with null.
  const openAccess = (userid?: IdParam) =>
    runGuarded(() => showAccessSteps(KIV, app, userid ?? null), "access", userid);
  const openDisabled = (userid?: IdParam) => runGuarded(() => showDisabled(KIV, app, userid), "closed", userid);
  // The page function is empty because the guard never returns true for "start": every path ends
  // in the sign-in or a redirect.
  const openStart = () => runGuarded(() => {}, "start");

  /** Clears the cached episodes, because a payment has changed the document. */
  const fetchAgainAndShow = (show: () => void) => {
    // Has to run before `show`, otherwise the page could still find the old episodes in the store.
    app.store?.dispatch(clearEpisodes());
    show();
  };

  // Goes through the event instead of calling `openRecord`, so that the address changes to the
  // current route as well.
  const redirectToRecord = (userid: Param) => KIV.trigger("new-dossier:show", userid);

  // Parts in parentheses are optional, and the handlers take the parameters by position.
  // "dossier/user/7/episode/12" therefore opens the episode with null as tag, and a handler must
  // keep the order of its pattern.
  KIV.addInitializer(() =>
    addRoutes({
      "dossier(/)": openStart,
      "dossier(/user/:userId)/auth": openAccess,
      "dossier/user/:userId/auth/otp": (userid) =>
        runGuarded(() => showAccessSteps(KIV, app, userid ?? null, true), "forcedCode", userid),
      "dossier/user/:userId/disabled": openDisabled,
      "dossier/user/:userId": (userid) => openRecord(userid),
      "dossier/user/:userId/tags": (userid) => openRecord(userid),
      "dossier/user/:userId/tags/:tagId": (userid, tag) => openRecord(userid, tag),
      "dossier/user/:userId(/tag/:tagId)/episode/:episodeId": openEpisode,
      "dossier/user/:userId(/tag/:tagId)/documents/:documentId": openDocument,
      "dossier/user/:userId(/tag/:tagId)/documents/:documentId/viewer": openViewer,
      // The payment pages return to these routes.
      "dossier/user/:userId/episodes/:episodeId": (userid, id) =>
        fetchAgainAndShow(() => openEpisode(userid, null, id)),
      "dossier/user/:userId/documents/:documentId/forced": (userid, id) =>
        fetchAgainAndShow(() => openDocument(userid, null, id)),
      // Routes of the older pages, so that links to them still work.
      "dossier/episodes": () => KIV.trigger("new-dossier:init"),
      "dossier/user/:userId/episodes": redirectToRecord,
      "dossier/user/:userId/timeline": redirectToRecord,
      "dossier/user/:userId/auth/privacyPolicy": redirectToRecord,
      "dossier/user/:userId/timeline/tag/:tagId": (userid, tag) =>
        KIV.trigger("new-dossier:showTagsTimeline", userid, tag ?? ""),
      "dossier/user/:userId/timeline/tag/:tagId/episodes/:episodeId": (userid, tag, id) =>
        KIV.trigger("new-dossier:showEpisode", userid, tag ?? "", id ?? ""),
      "dossier/user/:userId/timeline/tag/:tagId/episodes/:episodeId/documents/:documentId": (userid, tag, _, id) =>
        KIV.trigger("new-dossier:showDocument", userid, tag ?? "", id ?? ""),
      "dossier/user/:userId/sendByEmail/:documentId": (userid, id) =>
        KIV.trigger("new-dossier:showDocument", userid, undefined, id ?? ""),
      "dossier/sharedDocuments/:documentId/shares/:sharingId": (id, sharing) =>
        runGuarded(() => showSharedDocument(KIV, id, sharing, false), "open"),
      "dossier/sharedDocuments/:documentId/dsp/:sharingId": (id, sharing) =>
        runGuarded(() => showSharedDocument(KIV, id, sharing, true), "open"),
    }),
  );

  // The address must change first: the guard reads the current route to return to it after the
  // sign-in, and would otherwise remember the page the user came from.
  const navigateAndShow = (route: string, show: () => void) => {
    KIV.navigate(route);
    show();
  };
  KIV.on("new-dossier:init", () => navigateAndShow("dossier/", openStart));
  KIV.on("new-dossier:show", (userid) => navigateAndShow(getRecordRoute(userid), () => openRecord(userid)));
  KIV.on("new-dossier:showTimeline", (userid) => navigateAndShow(getRecordRoute(userid), () => openRecord(userid)));
  KIV.on("new-dossier:showTags", (userid) =>
    navigateAndShow(`${getRecordRoute(userid)}/tags`, () => openRecord(userid)),
  );
  // The tag is not given to `getRecordRoute`, which would write "/tag/". The list of a tag is
  // found under "/tags/", for example "dossier/user/7/tags/Heart", while episodes and documents
  // within a tag use "/tag/".
  KIV.on("new-dossier:showTagsTimeline", (userid, tag) =>
    navigateAndShow(`${getRecordRoute(userid)}/tags/${encodePathSegment(tag)}`, () => openRecord(userid, tag)),
  );
  // The older routes may send an empty tag, which opens the episode without a tag segment.
  KIV.on("new-dossier:showEpisode", (userid, tag, id) =>
    navigateAndShow(`${getRecordRoute(userid, tag)}/episode/${encodePathSegment(id)}`, () =>
      openEpisode(userid, tag, id),
    ),
  );
  KIV.on("new-dossier:showDocument", (userid, tag, id) =>
    navigateAndShow(`${getRecordRoute(userid, tag)}/documents/${encodePathSegment(id)}`, () =>
      openDocument(userid, tag, id),
    ),
  );
  KIV.on("new-dossier:showDocumentViewer", (userid, tag, id) =>
    navigateAndShow(`${getRecordRoute(userid, tag)}/documents/${encodePathSegment(id)}/viewer`, () =>
      openViewer(userid, tag, id),
    ),
  );
  KIV.on("new-dossier:auth", (userid, isOwnRoute) => {
    // The guard sets `isOwnRoute` because it already knows the person. Otherwise the person counts
    // as chosen only if family records are turned off or `getParentsNumber()` is 0; in the
    // remaining case the steps open without an id.
    const isPersonChosen = isOwnRoute || !isParentsDossierEnabled(KIV) || KIV.getLoggedUser().getParentsNumber() === 0;
    if (isPersonChosen) navigateAndShow(`${getRecordRoute(userid)}/auth`, () => openAccess(userid));
    else navigateAndShow("dossier/auth", () => openAccess());
  });
  KIV.on("new-dossier:disabled", (userid) =>
    navigateAndShow(`${getRecordRoute(userid)}/disabled`, () => openDisabled(userid)),
  );
}
