import "../../shell/dialogs/index.ts";
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { openFromList } from "../../shell/list-place.ts";
import { menuGuard } from "../../shell/menu-guard.ts";
import { type UnsentWords, unsentWords } from "../../shell/unsent.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import type { DoctorContact } from "./contacts.ts";
import {
  type Doctor,
  goOnWithQuestion,
  showContacts,
  showIssuesForResource,
  startTalk,
  type UnsentQuestion,
} from "./controller.ts";
import { showIssue } from "./conversation/controller.ts";

export interface TalkDoctorApp extends SubApp {
  title: string;
  /** The doctors as they were read last. */
  resources: DoctorContact[] | null;
  question: UnsentWords<UnsentQuestion>;
}

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "talk_doctor:show": [];
    "talk_doctor:start_talk": [resourceid: Id, resourceName: string];
    "talk_doctor:issues_for_resource": [resourceid: Id];
    "talk_doctor:issue": [issueid: Id];
  }
}

export function register(KIV: Kiv): void {
  const page = "talk_doctor";
  const app: TalkDoctorApp = {
    name: "TalkDoctorApp",
    page,
    title: KIV.TM.getMenuPageTitle("talkToDoctor", "App Talk Doctor"),
    resources: null,
    question: unsentWords(KIV, "first-message", { kind: "message", route: `${page}/start` }),
    onStop() {
      app.resources = null;
    },
  };
  KIV.registerSubApp(app);
  KIV.on("data:changed", (data) => {
    if (data === "messages") app.resources = null;
  });

  const isOpen = menuGuard(KIV, page, "talkToDoctor");
  const mayEnter = () => {
    // Patients write to doctors; the front desk has nothing to ask them here.
    const isFrontDesk = KIV.isAdminLoggedIn() && !KIV.isResourceLoggedIn();
    if (!isFrontDesk || KIV.TM.isMenuPageVisibileForUserRole("talkToDoctor")) return isOpen();
    KIV.changePage("patients");
    return false;
  };
  const run = (action: () => unknown) => KIV.executeAction(app.name, action, [], mayEnter);

  const show = () => {
    const ownId = KIV.isResourceLoggedIn() ? KIV.getLoggedUserId() : undefined;
    if (ownId === undefined) run(() => showContacts(KIV, app));
    else KIV.trigger("talk_doctor:issues_for_resource", ownId);
  };
  const start = (doctor?: Doctor) => run(() => (doctor ? startTalk(KIV, app, doctor) : goOnWithQuestion(KIV, app)));
  const issuesOf = (id: Id | null) => run(() => showIssuesForResource(KIV, app, id ?? ""));
  const issue = (id: Id | null) =>
    run(() => {
      // What is written there changes the list, which is read again on the way back.
      app.resources = null;
      return showIssue(KIV, id ?? "");
    });

  KIV.addInitializer(() =>
    addRoutes({
      [page]: show,
      [`${page}/start`]: () => start(),
      [`${page}/issues/resource/:id`]: issuesOf,
      [`${page}/issue/:id`]: issue,
    }),
  );

  KIV.on("talk_doctor:show", () => {
    KIV.navigate(page);
    show();
  });
  KIV.on("talk_doctor:start_talk", (resourceid, resourceName) => {
    openFromList(KIV, () => {
      KIV.navigate(`${page}/start`);
      start({ resourceid, resourceName });
    });
  });
  KIV.on("talk_doctor:issues_for_resource", (id) => {
    KIV.navigate(`${page}/issues/resource/${pathSegment(id)}`);
    issuesOf(id);
  });
  KIV.on("talk_doctor:issue", (id) => {
    openFromList(KIV, () => {
      KIV.navigate(`${page}/issue/${pathSegment(id)}`);
      issue(id);
    });
  });
}
