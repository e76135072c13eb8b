/*
 * Splits the conversations of a record into open and closed ones, prepares both for the template,
 * and lets the user open, close or start one. Closing first asks in a dialog. Only after a yes
 * does the view trigger `delete:issue`, and the code that created the view sends the request. A
 * patient's record also contains the doctor's name and last appointment, a signed-in doctor's only
 * the conversations, so the code checks which properties exist.
 */
import { formatDateTimeFromPlatform } from "../../../core/formats/platform-date-time.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { t } from "../../../translations/translator.ts";
import { escapeHtml } from "../../../utilities/text.ts";
import {
  canWriteAfterAppointment,
  type DoctorContact,
  isIssueClosed,
  isIssueOpen,
  isLatestMessageFromOther,
} from "../doctor-contacts.ts";
import { createMessageDraft } from "../message-draft.ts";
import type { TalkIssue } from "../requests.ts";
import "../../../shell/common/back-button.hbs";
import "./issue_box.hbs";
import "./issues_by_resource.hbs";
import "./talk-doctor.css";

/** List of a patient's conversations with one doctor. A signed-in doctor sees the conversations with all patients. */
export class IssuesForResource extends View {
  override template = "issues_by_resource";

  constructor(
    private readonly KIV: Kiv,
    private readonly record: DoctorContact | { issues: TalkIssue[] },
  ) {
    super();
  }

  override data() {
    const { KIV, record } = this;
    const isResourceLoggedIn = KIV.isResourceLoggedIn();
    // Adds what the template cannot work out: dates as readable text, a mark for new messages in
    // open conversations, and any unsent draft. `isChanged` compares the original dates, not the
    // formatted ones.
    const prepareIssue = (issue: TalkIssue) => ({
      ...issue,
      created: formatDateTimeFromPlatform(KIV, issue.created),
      updated: formatDateTimeFromPlatform(KIV, issue.updated),
      isResourceLoggedIn,
      isChanged: issue.created !== issue.updated,
      new_msg: isIssueOpen(issue) && isLatestMessageFromOther(KIV, issue),
      unsent: createMessageDraft(KIV, issue.id).load(),
    });
    const open_issues = record.issues.filter(isIssueOpen).map(prepareIssue);
    const close_issues = record.issues.filter(isIssueClosed).map(prepareIssue);
    // A new conversation is offered only to a patient, only while none with this doctor is open,
    // and only if the last appointment still permits it.
    return {
      isResourceLoggedIn,
      open_issues,
      close_issues,
      resourceName: "resourceName" in record ? record.resourceName : t("Messages From Patients"),
      hasNone: isResourceLoggedIn && open_issues.length + close_issues.length === 0,
      showNewConversationBtn:
        "last_reservation" in record &&
        open_issues.length === 0 &&
        canWriteAfterAppointment(KIV, record.last_reservation),
    };
  }

  override events() {
    const { KIV, record } = this;
    return {
      "click .js-click-issue": (_: Event, target: HTMLElement) =>
        KIV.trigger("talk_doctor:issue", target.getAttribute("issueid") ?? ""),
      "click .js-close-issue": (event: Event, target: HTMLElement) => {
        // Keeps the click from also opening the conversation if the button lies inside its
        // clickable box.
        KIV.TM.stopPropagation(event);
        const id = target.getAttribute("issueid");
        const issue = record.issues.find((item) => String(item.id) === id);
        const whom = "resourceName" in record ? record.resourceName : issue?.user_name;
        // Leaves out missing parts: "Anna, Knee pain" becomes "Anna" without a subject.
        const about = [whom, issue?.subject].filter(Boolean).join(", ");
        KIV.execute(
          "KIV:dialog:show",
          new CloseIssueDialog(KIV, about, id ?? "", () => this.trigger("delete:issue", id)),
        );
      },
      "click .js-new-conversation": () =>
        "machid" in record && KIV.trigger("talk_doctor:start_talk", record.machid, record.resourceName),
      "click .js-back": () => KIV.changePage("talk_doctor"),
    };
  }

  override onShow() {
    const { KIV } = this;
    KIV.trigger("showBack", false);
    // Only patients get a back button, because a signed-in doctor has no list of doctors to return
    // to.
    if (!KIV.isResourceLoggedIn()) KIV.trigger("showBack", true, () => KIV.changePage("talk_doctor"));
  }
}

/**
 * Asks before a conversation is closed and runs `close` only after a yes.
 */
class CloseIssueDialog extends View {
  override template = "genric_yes_no_dialog";

  constructor(
    private readonly KIV: Kiv,
    /** Name of the other person and subject of the conversation. */
    private readonly subjectName: string,
    private readonly id: string,
    private readonly close: () => void,
  ) {
    super();
  }

  /**
   * The message is HTML, so the name and subject, which people have typed, must be escaped. A
   * warning is added if an unsent draft would be lost.
   */
  override data() {
    const unsent = createMessageDraft(this.KIV, this.id).load() ? `<p>${t("Talk Doctor Unsent Lost")}</p>` : "";
    return {
      msg: `<p><strong>${escapeHtml(this.subjectName)}</strong></p>${unsent}${t("Talk To Doctor Chat Close Alert")}`,
    };
  }

  override events() {
    return {
      "click #yes_click_modal": () => {
        // The dialog is removed first, so that it no longer covers the page when `close` starts
        // the request.
        this.KIV.execute("KIV:dialog:destroy");
        this.close();
      },
    };
  }
}
