/*
 * Shows an empty form for a subject and a message, and triggers `send:issue` with both texts and
 * the doctor's id when the button is clicked. Sending is left to whoever listens.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import type { Doctor } from "../controller.ts";
import "./start_talk.hbs";

/** The first message of a conversation. */
export class StartTalk extends View {
  override template = "start_talk";

  constructor(
    private readonly KIV: Kiv,
    private readonly doctor: Doctor,
  ) {
    super();
  }

  override data() {
    const { resourceid, resourceName } = this.doctor;
    return { resourceid, introText: t("Talk To Doctor New Chat Intro", [resourceName]) };
  }

  override events() {
    return {
      "input .js-send-issue-check": () => {
        // Checked again on each input, so clearing one field disables the button again. Text of
        // spaces only counts as empty.
        const { subject, note } = this.typed();
        const button = this.find<HTMLButtonElement>(".js-send-issue-btn");
        if (button) button.disabled = !subject.trim() || !note.trim();
      },
      "click .js-send-issue-btn": () =>
        this.trigger("send:issue", { resourceid: this.doctor.resourceid, ...this.typed() }),
    };
  }

  override onShow() {
    this.KIV.trigger("showBack", true);
  }

  /**
   * A field that is not found counts as empty, which keeps the button disabled.
   */
  private typed() {
    return {
      subject: this.find<HTMLInputElement>(".js-send-issue-subject")?.value ?? "",
      note: this.find<HTMLTextAreaElement>(".js-send-issue-note")?.value ?? "",
    };
  }
}
