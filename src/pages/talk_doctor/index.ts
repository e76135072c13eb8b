/*
 * Connects the pages for writing to a doctor with the router and with the events that open them.
 * Routes and events end in the same few functions, which hand `canEnter` to `executeAction` along
 * with the page to show. The event handlers also navigate to the matching path first. The list of
 * doctors is kept in `app.resources` between pages and is set to null when it may be out of date.
 */
import "../../shell/dialogs/index.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { Id } from "../../core/platform-data.ts";
import { addRoutes, type SubApp } from "../../framework/index.ts";
import type { FreeTextDraft } from "../../shell/free-text-draft.ts";
import { openFromList } from "../../shell/list-position.ts";
import { createSignInGuard } from "../../shell/sign-in-guard.ts";
import { encodePathSegment } from "../../utilities/path-segment.ts";
import { showIssue } from "./conversation/show-issue.ts";
import type { DoctorContact } from "./doctor-contacts.ts";
import { createQuestionDraft, type QuestionDraft } from "./message-draft.ts";
import { continueQuestionDraft, type Doctor, showContacts, showIssuesForResource, startTalk } from "./show-pages.ts";

export interface TalkDoctorApp extends SubApp {
  title: string;
  /** The doctors from the latest response. Null if they must be fetched again. */
  resources: DoctorContact[] | null;
  /**
   * Created once in `register`, so the form and a later return to it work on the same draft.
   */
  question: FreeTextDraft<QuestionDraft>;
}

declare module "../../core/kiv.ts" {
  interface KivEventMap {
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
    question: createQuestionDraft(KIV),
    onStop() {
      app.resources = null;
    },
  };
  KIV.registerSubApp(app);
  KIV.on("data:changed", (data) => {
    if (data === "messages") app.resources = null;
  });

  const isMenuPageAllowed = createSignInGuard(KIV, page, "talkToDoctor");
  // Returns whether the page may be shown. When it returns false for the front desk, it has
  // already redirected, so the caller has nothing left to show.
  const canEnter = () => {
    // Redirects the front desk to the patients page, because it has no doctor to write to, unless the clinic's menu has
    // this page for staff.
    const isFrontDesk = KIV.isAdminLoggedIn() && !KIV.isResourceLoggedIn();
    if (!isFrontDesk || KIV.TM.isMenuPageVisibileForUserRole("talkToDoctor")) return isMenuPageAllowed();
    KIV.changePage("patients");
    return false;
  };
  const showIfAllowed = (action: () => unknown) => KIV.executeAction(app.name, action, [], canEnter);

  // A doctor has no list of doctors to choose from and goes straight to the conversations under
  // the own id. That branch needs no check here, because `showIssues` makes it.
  const show = () => {
    const ownId = KIV.isResourceLoggedIn() ? KIV.getLoggedUserId() : undefined;
    if (ownId === undefined) showIfAllowed(() => showContacts(KIV, app));
    else KIV.trigger("talk_doctor:issues_for_resource", ownId);
  };
  // The path of the form names no doctor. Without one, as when the page is opened by its address,
  // the form can only go on from the saved draft.
  const showForm = (doctor?: Doctor) =>
    showIfAllowed(() => (doctor ? startTalk(KIV, app, doctor) : continueQuestionDraft(KIV, app)));
  const showIssues = (id: Id | null) => showIfAllowed(() => showIssuesForResource(KIV, app, id ?? ""));
  const showConversation = (id: Id | null) =>
    showIfAllowed(() => {
      // Deletes the list of doctors, so that it is fetched again when the user goes back. New messages change the list.
      app.resources = null;
      // An empty id makes `showIssue` trigger `talk_doctor:show`, which leads back to the list.
      return showIssue(KIV, id ?? "");
    });

  KIV.addInitializer(() =>
    addRoutes({
      [page]: show,
      // The wrapper drops whatever the router passes, which `showForm` would otherwise take for a
      // doctor.
      [`${page}/start`]: () => showForm(),
      [`${page}/issues/resource/:id`]: showIssues,
      [`${page}/issue/:id`]: showConversation,
    }),
  );

  KIV.on("talk_doctor:show", () => {
    KIV.navigate(page);
    show();
  });
  KIV.on("talk_doctor:start_talk", (resourceid, resourceName) => {
    openFromList(KIV, () => {
      KIV.navigate(`${page}/start`);
      showForm({ resourceid, resourceName });
    });
  });
  KIV.on("talk_doctor:issues_for_resource", (id) => {
    // Only the path needs the encoded id. The page gets the id as it is, because it is compared
    // with the ids in the responses.
    KIV.navigate(`${page}/issues/resource/${encodePathSegment(id)}`);
    showIssues(id);
  });
  KIV.on("talk_doctor:issue", (id) => {
    openFromList(KIV, () => {
      KIV.navigate(`${page}/issue/${encodePathSegment(id)}`);
      showConversation(id);
    });
  });
}
