import { healthRecordUser } from "../../records/health-record-user.ts";
import "../../shell/dialogs/index.ts";
import type { Kiv } from "../../core/kiv.ts";
import { closeWhenOver, leadToOwnRecord, recordOwner } from "../../health-record/access.ts";
import { addRoutes } from "../../screen/index.ts";
import { showLateScreen } from "../../shell/late-screen.ts";
import { showAccess } from "./access/access.ts";
import { Disabled, mayHaveRecord, PrivacyPolicy } from "./access/views.ts";
import { type DossierApp, goTo, leadTo, mayOpen, routes } from "./app.ts";
import { showDocument } from "./document/document.ts";
import { showEpisode } from "./episode/episode.ts";
import { showRecord, showTags, showTimeline, showTimelineWithTag } from "./lists/lists.ts";
import { openSharedDocument, showPasscodeForm, showSharedDocument } from "./shared/shared-document.ts";
import { showSendByEmail } from "./sharing/send-by-email.ts";
import "./dossier.css";

/** Where the person only passes through: Back must not lead there again. */
const PASSING = /^dossier(\/episodes)?$|^dossier\/user\/[^/]+(\/episodes|\/auth|\/disabled)?$/;

function guard(KIV: Kiv): boolean {
  const route = KIV.getCurrentRoute() ?? "";
  // Whoever was sent a document needs no account.
  if (route.startsWith("dossier/sharedDocuments/")) return true;
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "dossier", route } });
    return false;
  }
  if (mayHaveRecord(KIV) || route.endsWith("/disabled")) return true;
  KIV.trigger("dossier:disabled", KIV.getLoggedUserId() ?? "");
  return false;
}

export function register(KIV: Kiv): void {
  const drop = () => {
    app.state = {};
  };
  const app: DossierApp = { name: "DossierApp", page: "dossier", state: {}, onStart: drop, onStop: drop };
  KIV.registerSubApp(app);
  KIV.on("app:seen", () => void closeWhenOver(KIV));
  KIV.on("data:changed", (data) => {
    if (data === "documents") app.state.record = undefined;
  });

  type Param = string | null;
  const run = (action: () => unknown) => KIV.executeAction(app.name, action, [], () => guard(KIV));
  /** A page of a person's record, which opens only when its protection is passed. */
  const record =
    (show: (userid: string, ...more: string[]) => unknown) =>
    (userid: Param, ...more: Param[]) =>
      run(() => {
        const id = userid ?? "";
        if (mayOpen(KIV, id)) show(id, ...more.map((part) => part ?? ""));
      });
  /** A page that stands before a record. */
  const before = (show: (userid: string) => unknown) => (userid: Param) =>
    run(() => {
      const owner = String(recordOwner(KIV, userid) ?? "");
      if (owner === userid) show(owner);
      else leadToOwnRecord(KIV, userid, () => leadTo(KIV, routes.record(owner)));
    });
  const open = () => run(() => leadTo(KIV, routes.record(healthRecordUser(KIV).firstRecord() ?? "")));

  const document = record((userid, id = "") => showDocument(KIV, app, userid, id));
  KIV.addInitializer(() =>
    addRoutes({
      dossier: open,
      "dossier/episodes": open,
      "dossier/user/:id": record((userid) => showRecord(KIV, userid)),
      "dossier/user/:id/episodes": record((userid) => showRecord(KIV, userid)),
      "dossier/user/:id/tags": record((userid) => showTags(KIV, app, userid)),
      "dossier/user/:id/timeline/tag/:tag": record((userid, tag = "") => showTimelineWithTag(KIV, app, userid, tag)),
      "dossier/user/:id/timeline": record((userid) => showTimeline(KIV, app, userid)),
      "dossier/user/:id/episodes/:id": record((userid, id = "") => showEpisode(KIV, app, userid, id)),
      "dossier/user/:id/documents/:id": document,
      // After a payment the document is another one than the list says.
      "dossier/user/:id/documents/:id/forced": (userid, id = null) => {
        app.state.record = undefined;
        document(userid, id);
      },
      "dossier/user/:id/documents/:id/viewer": record((userid, id = "") =>
        showLateScreen(
          KIV,
          () => import("./viewer.tsx"),
          ({ showViewer }) => showViewer(KIV, app, userid, id),
        ),
      ),
      "dossier/user/:id/timeline/tag/:tag/episodes/:id": record((userid, tag, id = "") =>
        showEpisode(KIV, app, userid, id, tag),
      ),
      "dossier/user/:id/timeline/tag/:tag/episodes/:id/documents/:id": record((userid, tag, episodeid, id = "") =>
        showDocument(KIV, app, userid, id, { tag, episodeid }),
      ),
      "dossier/user/:id/sendByEmail/:id": record((userid, id = "") => showSendByEmail(KIV, app, userid, id)),
      "dossier/sharedDocuments/:idDocument/shares/:idSharing": (id, sharingid) =>
        run(() => openSharedDocument(KIV, app, id ?? "", sharingid ?? "")),
      "dossier/sharedDocuments/:idDocument/dsp/:idSharing": (id, sharingid) =>
        run(() => showPasscodeForm(KIV, app, id ?? "", sharingid ?? "")),
      "dossier/sharedDocuments/:idDocument": (id) => run(() => showSharedDocument(KIV, app, id ?? "")),
      "dossier/user/:id/auth": before((userid) => showAccess(KIV, app, userid)),
      "dossier/user/:id/auth/privacyPolicy": before((userid) =>
        KIV.mainRegion.show(new PrivacyPolicy(KIV, userid, routes.auth(userid)), "never ages"),
      ),
      "dossier/user/:id/disabled": before((userid) => {
        const isClosed = !mayHaveRecord(KIV) || healthRecordUser(KIV).isResultsPrivacyDenied(userid);
        if (isClosed) KIV.mainRegion.show(new Disabled(KIV, userid), "never ages");
        else leadTo(KIV, routes.record(userid));
      }),
    }),
  );

  const lead = (route: string) => (PASSING.test(KIV.getCurrentRoute() ?? "") ? leadTo : goTo)(KIV, route);
  KIV.on("dossier:show", (userid) => lead(routes.record(userid)));
  KIV.on("dossier:disabled", (userid) => lead(routes.disabled(userid)));
}
