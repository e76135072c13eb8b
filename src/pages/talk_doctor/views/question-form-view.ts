/*
 * Shows the subject and message fields, filled from a saved draft if there is one, and reports
 * what the user does. Each input triggers `typed` with the current texts, so that the draft can be
 * saved, and a click on the button triggers `send:issue`. The view neither saves nor sends
 * anything itself.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { goBackToList } from "../../../core/navigation/return-route.ts";
import { View } from "../../../framework/index.ts";
import { t } from "../../../translations/translator.ts";
import type { Doctor } from "../show-pages.ts";
import "../../../shell/common/back-button.hbs";
import "./start_talk.hbs";

/** Form for the first message of a conversation. */
export class StartTalk extends View {
  override template = "start_talk";

  constructor(
    private readonly KIV: Kiv,
    private readonly doctor: Doctor,
    private readonly savedDraft: { subject: string; note: string } = { subject: "", note: "" },
  ) {
    super();
  }

  override data() {
    const { resourceid, resourceName } = this.doctor;
    const { subject, note } = this.savedDraft;
    return { resourceid, subject, note, introText: t("Talk To Doctor New Chat Intro", [resourceName]) };
  }

  override events() {
    return {
      "input .js-send-issue-check": () => {
        this.updateSendButton();
        this.trigger("typed", this.getFormValues());
      },
      "click .js-send-issue-btn": () =>
        this.trigger("send:issue", { resourceid: this.doctor.resourceid, ...this.getFormValues() }),
      "click .js-back": this.goBack,
    };
  }

  override onRender() {
    // A restored draft causes no input event, so the button has to be set here as well.
    this.updateSendButton();
  }

  override onShow() {
    this.KIV.trigger("showBack", true, this.goBack);
  }

  /**
   * An arrow function, because it is passed on as a handler and must keep `this`. The doctor list
   * is the fallback if `goBackToList` returns a falsy value.
   */
  private readonly goBack = () => void (goBackToList(this.KIV) || this.KIV.changePage("talk_doctor"));

  /** Enables the send button only if subject and message are filled in. */
  private updateSendButton() {
    const { subject, note } = this.getFormValues();
    const button = this.find<HTMLButtonElement>(".js-send-issue-btn");
    // Spaces alone do not count as text, but the values are triggered untrimmed.
    if (button) button.disabled = !subject.trim() || !note.trim();
  }

  private getFormValues() {
    return {
      subject: this.find<HTMLInputElement>(".js-send-issue-subject")?.value ?? "",
      note: this.find<HTMLTextAreaElement>(".js-send-issue-note")?.value ?? "",
    };
  }
}
