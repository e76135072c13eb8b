/*
 * Registers the dossier with the platform: its state, its event handlers and its routes. A
 * navigation passes through `runGuarded`, which applies `guard`, and for pages of a record also
 * through `checkAccessOrRedirect`, before a `show` function draws anything. Those functions share
 * `app.state`, whose `record` caches one person's episodes; it is dropped when the app starts or
 * stops, when documents change and after a payment. The `dossier:show` and `dossier:disabled`
 * events let other code, and `guard` itself, open a record or its disabled page.
 */
import { getLoggedHealthRecordUser } from "../../records/health-record-user.ts";
import "../../shell/dialogs/index.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes } from "../../framework/index.ts";
import { getRecordOwnerId, lockExpiredRecord, openOwnRecordInstead } from "../../health-record/access.ts";
import { showLazyScreen } from "../../shell/lazy-screen.ts";
import { canActivateRecord, Disabled, PrivacyPolicy } from "./access/access-views.ts";
import { showNextAccessStep } from "./access/show-next-access-step.ts";
import { showDocument } from "./document/show-document.ts";
import { checkAccessOrRedirect, type DossierApp, openRoute, redirectTo, routeBuilders } from "./dossier-app.ts";
import { showEpisode } from "./episode/show-episode.ts";
import { redirectToTagsOrTimeline, showTags, showTimeline, showTimelineWithTag } from "./lists/show-lists.ts";
import { openSharedLinkWithoutPasscode, showPasscodeForm, showSharedDocument } from "./shared/show-shared-document.ts";
import { showSendByEmail } from "./sharing/send-by-email.ts";
import "./dossier.css";

/**
 * Routes that redirect, or that are shown while a record is locked. If a record opens from there, its route replaces
 * them in the history, so that the browser's Back button skips them.
 */
const HISTORY_SKIPPED_ROUTE_PATTERN = /^dossier(\/episodes)?$|^dossier\/user\/[^/]+(\/episodes|\/auth|\/disabled)?$/;

/**
 * Decides whether the current route may run, and starts the way elsewhere if not. The order
 * counts: shared documents pass before the login check, and the login check comes before the one
 * that needs a user.
 */
function guard(KIV: Kiv): boolean {
  const route = KIV.getCurrentRoute() ?? "";
  // The recipient of a shared document needs no account.
  if (route.startsWith("dossier/sharedDocuments/")) return true;
  if (!KIV.isLoggedIn()) {
    // Hands the requested route to the login page, so that the destination is not lost.
    KIV.changePage("login", null, { anchor: { page: "dossier", route } });
    return false;
  }
  // The disabled page has to pass even though the record cannot be activated. Otherwise the event
  // below would lead to a route that is refused in turn.
  if (canActivateRecord(KIV) || route.endsWith("/disabled")) return true;
  KIV.trigger("dossier:disabled", KIV.getLoggedUserId() ?? "");
  return false;
}

export function register(KIV: Kiv): void {
  // Replaces the whole state object, so code must read `app.state` afresh instead of holding on to
  // an old one. It may name `app` before its declaration because it runs only later.
  const clearState = () => {
    app.state = {};
  };
  const app: DossierApp = { name: "DossierApp", page: "dossier", state: {}, onStart: clearState, onStop: clearState };
  KIV.registerSubApp(app);
  KIV.on("app:seen", () => void lockExpiredRecord(KIV));
  KIV.on("data:changed", (data) => {
    // Only the cache is dropped; the page on screen stays. The next `showWithEpisodes` finds no
    // record and fetches.
    if (data === "documents") app.state.record = undefined;
  });

  type Param = string | null;
  // `guard` is wrapped in a function so that it reads the route at the time of the navigation, not
  // at registration.
  const runGuarded = (action: () => unknown) => KIV.executeAction(app.name, action, [], () => guard(KIV));
  /** Creates the action for a page of a record. Redirects if the user may not open the record now. */
  const createRecordAction =
    (show: (userid: string, ...more: string[]) => unknown) =>
    (userid: Param, ...parameters: Param[]) =>
      runGuarded(() => {
        // A missing parameter becomes an empty string here, so the `show` functions receive
        // strings only. The access check comes first and can end the action without drawing.
        const id = userid ?? "";
        if (checkAccessOrRedirect(KIV, id)) show(id, ...parameters.map((part) => part ?? ""));
      });
  /** Creates the action for a page that is shown before a record is unlocked. */
  const createAccessAction = (show: (userid: string) => unknown) => (userid: Param) =>
    runGuarded(() => {
      // A null owner id becomes an empty string, and a null `userid` never equals a string, so
      // both cases take the branch that opens the user's own record. The redirect is passed as a
      // callback for `openOwnRecordInstead` to run.
      const ownerId = String(getRecordOwnerId(KIV, userid) ?? "");
      if (ownerId === userid) show(ownerId);
      else openOwnRecordInstead(KIV, userid, () => redirectTo(KIV, routeBuilders.record(ownerId)));
    });
  const openFirstRecord = () =>
    runGuarded(() =>
      redirectTo(KIV, routeBuilders.record(getLoggedHealthRecordUser(KIV).getFirstRecordOwnerId() ?? "")),
    );

  // Kept in a constant because two routes use it: the plain document route and the one that
  // follows a payment.
  const openDocument = createRecordAction((userid, id = "") => showDocument(KIV, app, userid, id));
  // Parameters arrive by position, so a path can use `:id` twice. For `dossier/user/7/episodes/42`
  // the action gets "7" as the user and "42" as the episode.
  KIV.addInitializer(() =>
    addRoutes({
      dossier: openFirstRecord,
      "dossier/episodes": openFirstRecord,
      "dossier/user/:id": createRecordAction((userid) => redirectToTagsOrTimeline(KIV, userid)),
      "dossier/user/:id/episodes": createRecordAction((userid) => redirectToTagsOrTimeline(KIV, userid)),
      "dossier/user/:id/tags": createRecordAction((userid) => showTags(KIV, app, userid)),
      "dossier/user/:id/timeline/tag/:tag": createRecordAction((userid, tag = "") =>
        showTimelineWithTag(KIV, app, userid, tag),
      ),
      "dossier/user/:id/timeline": createRecordAction((userid) => showTimeline(KIV, app, userid)),
      "dossier/user/:id/episodes/:id": createRecordAction((userid, id = "") => showEpisode(KIV, app, userid, id)),
      "dossier/user/:id/documents/:id": openDocument,
      // Clears the cached episodes, because the payment has changed the document.
      "dossier/user/:id/documents/:id/forced": (userid, id = null) => {
        // Happens before the guard and the access check, so the cache is emptied even if one of
        // them then refuses the page.
        app.state.record = undefined;
        openDocument(userid, id);
      },
      "dossier/user/:id/documents/:id/viewer": createRecordAction((userid, id = "") =>
        showLazyScreen(
          KIV,
          () => import("./show-viewer.tsx"),
          ({ showDocumentViewer }) => showDocumentViewer(KIV, app, userid, id),
        ),
      ),
      "dossier/user/:id/timeline/tag/:tag/episodes/:id": createRecordAction((userid, tag, id = "") =>
        showEpisode(KIV, app, userid, id, tag),
      ),
      "dossier/user/:id/timeline/tag/:tag/episodes/:id/documents/:id": createRecordAction(
        (userid, tag, episodeid, id = "") => showDocument(KIV, app, userid, id, { tag, episodeid }),
      ),
      "dossier/user/:id/sendByEmail/:id": createRecordAction((userid, id = "") =>
        showSendByEmail(KIV, app, userid, id),
      ),
      "dossier/sharedDocuments/:idDocument/shares/:idSharing": (id, sharingid) =>
        runGuarded(() => openSharedLinkWithoutPasscode(KIV, app, id ?? "", sharingid ?? "")),
      "dossier/sharedDocuments/:idDocument/dsp/:idSharing": (id, sharingid) =>
        runGuarded(() => showPasscodeForm(KIV, app, id ?? "", sharingid ?? "")),
      "dossier/sharedDocuments/:idDocument": (id) => runGuarded(() => showSharedDocument(KIV, app, id ?? "")),
      "dossier/user/:id/auth": createAccessAction((userid) => showNextAccessStep(KIV, app, userid)),
      "dossier/user/:id/auth/privacyPolicy": createAccessAction((userid) =>
        KIV.mainRegion.show(new PrivacyPolicy(KIV, userid, routeBuilders.auth(userid)), "never ages"),
      ),
      "dossier/user/:id/disabled": createAccessAction((userid) => {
        // Either reason is enough to show the disabled page. If neither holds any more, for
        // instance when an old address is opened, the user goes on to the record.
        const isClosed = !canActivateRecord(KIV) || getLoggedHealthRecordUser(KIV).isResultsPrivacyDenied(userid);
        if (isClosed) KIV.mainRegion.show(new Disabled(KIV, userid), "never ages");
        else redirectTo(KIV, routeBuilders.record(userid));
      }),
    }),
  );

  // Chooses by the page being left, not by the target. From `dossier/user/7/auth` the pattern
  // matches and the route is replaced; from `dossier/user/7/timeline` it does not, so the timeline
  // stays in the history.
  const openOrRedirect = (route: string) =>
    (HISTORY_SKIPPED_ROUTE_PATTERN.test(KIV.getCurrentRoute() ?? "") ? redirectTo : openRoute)(KIV, route);
  KIV.on("dossier:show", (userid) => openOrRedirect(routeBuilders.record(userid)));
  // Also answers the event that `guard` triggers. Without a logged user id, that event carries an
  // empty string.
  KIV.on("dossier:disabled", (userid) => openOrRedirect(routeBuilders.disabled(userid)));
}
