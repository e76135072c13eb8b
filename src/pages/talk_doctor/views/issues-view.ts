import { formatWrittenMoment } from "../../../core/formats/written-moment.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { escapeMarkup } from "../../../utilities/text.ts";
import { type DoctorContact, hasNewMessage, isClosed, isOpen, mayWriteAfter } from "../contacts.ts";
import type { TalkIssue } from "../requests.ts";
import { unsentMessage } from "../unsent-message.ts";
import "../../../shell/common/way-back.hbs";
import "./issue_box.hbs";
import "./issues_by_resource.hbs";
import "./talk-doctor.css";

/** The conversations with one doctor; for a doctor those with all patients. */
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
    const prepared = (issue: TalkIssue) => ({
      ...issue,
      created: formatWrittenMoment(KIV, issue.created),
      updated: formatWrittenMoment(KIV, issue.updated),
      isResourceLoggedIn,
      isChanged: issue.created !== issue.updated,
      new_msg: isOpen(issue) && hasNewMessage(KIV, issue),
      unsent: unsentMessage(KIV, issue.id).read(),
    });
    const open_issues = record.issues.filter(isOpen).map(prepared);
    const close_issues = record.issues.filter(isClosed).map(prepared);
    return {
      isResourceLoggedIn,
      open_issues,
      close_issues,
      resourceName: "resourceName" in record ? record.resourceName : t("Messages From Patients"),
      hasNone: isResourceLoggedIn && open_issues.length + close_issues.length === 0,
      showNewConversationBtn:
        "last_reservation" in record && open_issues.length === 0 && mayWriteAfter(KIV, record.last_reservation),
    };
  }

  override events() {
    const { KIV, record } = this;
    return {
      "click .js-click-issue": (_: Event, target: HTMLElement) =>
        KIV.trigger("talk_doctor:issue", target.getAttribute("issueid") ?? ""),
      "click .js-close-issue": (event: Event, target: HTMLElement) => {
        KIV.TM.stopPropagation(event);
        const id = target.getAttribute("issueid");
        const issue = record.issues.find((one) => String(one.id) === id);
        const whom = "resourceName" in record ? record.resourceName : issue?.user_name;
        const about = [whom, issue?.subject].filter(Boolean).join(", ");
        KIV.execute("KIV:dialog:show", new CloseDialog(KIV, about, id ?? "", () => this.trigger("delete:issue", id)));
      },
      "click .js-new-conversation": () =>
        "machid" in record && KIV.trigger("talk_doctor:start_talk", record.machid, record.resourceName),
      "click .js-back": () => KIV.changePage("talk_doctor"),
    };
  }

  override onShow() {
    const { KIV } = this;
    KIV.trigger("showBack", false);
    if (!KIV.isResourceLoggedIn()) KIV.trigger("showBack", true, () => KIV.changePage("talk_doctor"));
  }
}

class CloseDialog extends View {
  override template = "genric_yes_no_dialog";

  constructor(
    private readonly KIV: Kiv,
    /** With whom, and about what. */
    private readonly about: string,
    private readonly id: string,
    private readonly close: () => void,
  ) {
    super();
  }

  override data() {
    const unsent = unsentMessage(this.KIV, this.id).read() ? `<p>${t("Talk Doctor Unsent Lost")}</p>` : "";
    return {
      msg: `<p><strong>${escapeMarkup(this.about)}</strong></p>${unsent}${t("Talk To Doctor Chat Close Alert")}`,
    };
  }

  override events() {
    return {
      "click #yes_click_modal": () => {
        this.KIV.execute("KIV:dialog:destroy");
        this.close();
      },
    };
  }
}
