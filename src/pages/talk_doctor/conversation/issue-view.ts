import { faPaperPlane } from "@fortawesome/free-solid-svg-icons";
import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { goBackToList } from "../../../core/navigation/return-route.ts";
import { View } from "../../../framework/index.ts";
import { registerIcons } from "../../../shell/icon-classes.ts";
import { declareTranslationKeys, t } from "../../../translations/translator.ts";
import { isIssueOpen } from "../doctor-contacts.ts";
import type { Conversation } from "../requests.ts";
import { createMessageController } from "./conversation-messages.ts";
import "../../../shell/common/back-button.hbs";
import "./conversation.css";
import "./issue.hbs";
import messagesTemplate from "./issue_messaging.hbs";

registerIcons({ "paper-plane": faPaperPlane });

/** Texts for screen readers: whether the latest message is being sent, was sent or failed. */
const STATUS_TEXT_KEYS = declareTranslationKeys(["Talk Doctor Sent", "Talk Doctor Sending", "Talk Doctor Error"]);

const MIN_FIELD_HEIGHT_PX = 32;

/** Page of one conversation between a patient and a doctor. They can write while it is open. */
export class Issue extends View {
  override template = "issue";
  private readonly messages: ReturnType<typeof createMessageController>;

  constructor(
    private readonly KIV: Kiv,
    private readonly issue: Conversation,
    /**
     * Draft of the next message. It stays in memory when the user leaves the page.
     */
    private readonly savedDraft: { load(): string; save(text: string): void },
  ) {
    super();
    this.messages = createMessageController(KIV, issue, () => this.renderMessages());
  }

  override data() {
    return { ...this.issue, unsent: this.savedDraft.load(), isOpen: isIssueOpen(this.issue) };
  }

  override events() {
    return {
      "input .js-text-area": () => {
        this.updateFieldAndButton();
        this.savedDraft.save(this.getUnsentText());
      },
      "click .js-send-note-btn": () => {
        const field = this.field;
        if (!field?.value.trim()) return;
        this.KIV.execute("KIV:clearAlert");
        const text = field.value;
        field.value = "";
        this.updateFieldAndButton();
        field.focus();
        void this.messages.send(text);
      },
      "click .js-resend-msg-from-error": (_: Event, target: HTMLElement) => {
        this.KIV.execute("KIV:clearAlert");
        void this.messages.resend(target.getAttribute("msg-fake-id"));
      },
      "click .js-back-desktop-chat": this.goBack,
    };
  }

  override onRender() {
    this.renderMessages();
  }

  override onShow() {
    this.KIV.trigger("showBack", true, this.goBack);
    // Hides the footer on a phone, because it would cover the text field at the bottom.
    if (this.KIV.config.isMobile()) this.KIV.TM.hide("#footer-region");
    this.updateFieldAndButton();
    this.scrollToEnd();
  }

  override onDestroy() {
    if (this.KIV.config.isMobile()) this.KIV.TM.show("#footer-region");
  }

  /**
   * Returns the number of messages. Returns undefined while a message is being sent, or if it is unknown whether a
   * message has arrived.
   */
  getSettledNoteCount(): number | undefined {
    const { notes } = this.messages;
    const isSettled = notes.every(
      ({ status, isUnsure }) => status !== constants.TALK_DOCTOR_STATUS_MESSAGE_LOADING && !isUnsure,
    );
    return isSettled ? notes.length : undefined;
  }

  /**
   * Returns whether the saved draft differs from the text on the page. They differ after a message from an earlier page
   * has failed, because its text is then added to the draft.
   */
  readonly hasDraftChanged = (): boolean => this.savedDraft.load() !== this.getUnsentText();

  /**
   * Adds new messages without rendering the text field again. Returns false if the whole page must be rendered instead:
   * the conversation was closed, a message from an earlier page has arrived, or the draft has changed.
   */
  addNewNotes(newIssue: Conversation): boolean {
    const newNotes = this.messages.getNewNotes(newIssue.notes);
    const draftText = this.savedDraft.load();
    const hasArrived = newNotes.some(({ text }) => text.trim() === draftText.trim());
    if (hasArrived || this.hasDraftChanged() || isIssueOpen(newIssue) !== isIssueOpen(this.issue)) return false;
    const wasAtEnd = this.isScrolledToEnd();
    this.messages.updateNotes(newIssue.notes);
    this.renderMessages(wasAtEnd);
    const notesOfOthers = newNotes.filter(({ senderid }) => String(senderid) !== String(this.KIV.getLoggedUserId()));
    const state = this.find(".js-message-state");
    if (state && notesOfOthers.length > 0)
      state.textContent = `${this.otherPersonName}: ${notesOfOthers.map(({ text }) => text).join(" ")}`;
    return true;
  }

  /** On a phone the page itself scrolls, otherwise the list of messages. */
  private readonly getScrollContainer = () =>
    document.querySelector(
      this.KIV.config.isMobile() ? "#main-wrapper-content-region" : ".js-qv-talk-doctor-messaging-scroll-container",
    );

  /**
   * Returns whether the messages are scrolled to the end. Also returns false if the parent page scrolls instead of the
   * app's frame, because the app cannot know the position then.
   */
  private isScrolledToEnd(): boolean {
    const { config } = this.KIV;
    const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = this.getScrollContainer() ?? {};
    const isScrolledByParentPage = config.isMobile() && config.isInIFrame() && !config.isNewLauncher();
    return !isScrolledByParentPage && scrollHeight - clientHeight - scrollTop < MIN_FIELD_HEIGHT_PX;
  }

  /**
   * Returns a function that restores the scroll position after the page is rendered again. It does nothing if the user
   * was at the end.
   */
  createScrollRestorer(): () => void {
    const wasAtEnd = this.isScrolledToEnd();
    const top = this.getScrollContainer()?.scrollTop ?? 0;
    return () => void (!wasAtEnd && this.getScrollContainer()?.scrollTo(0, top));
  }

  /** Returns the cursor position or selection in the text field, or undefined if the field has no focus. */
  getSelection(): [number, number] | undefined {
    const { el, field } = this;
    return field && el.contains(document.activeElement) ? [field.selectionStart, field.selectionEnd] : undefined;
  }

  /** Puts the cursor back, so that the user can continue to type. */
  restoreSelection(selection: [number, number]): void {
    this.field?.focus({ preventScroll: true });
    this.field?.setSelectionRange(...selection);
  }

  private get field() {
    return this.find<HTMLTextAreaElement>(".js-text-area");
  }

  private readonly goBack = () => {
    // Deletes the draft of a closed conversation, because the user has seen that it is closed.
    if (!isIssueOpen(this.issue)) this.savedDraft.save("");
    void (goBackToList(this.KIV) || this.KIV.changePage("talk_doctor"));
  };

  private getUnsentText = () => [...this.messages.getFailedTexts(), this.field?.value].filter(Boolean).join("\n");

  /** Adapts the field's height to the text, and enables the send button only if there is a text. */
  private updateFieldAndButton(): void {
    const { field } = this;
    const button = this.find<HTMLButtonElement>(".js-send-note-btn");
    if (!field || !button) return;
    field.style.height = "auto";
    field.style.height = `${Math.max(field.scrollHeight, MIN_FIELD_HEIGHT_PX)}px`;
    button.disabled = !field.value.trim();
  }

  private get otherPersonName(): string {
    return this.issue.patient || this.issue.resource_name;
  }

  private renderMessages(shouldScrollToEnd = true): void {
    const container = this.find(".js-talk-doctor-messaging-container");
    if (this.isDestroyed) {
      this.addFailedMessagesToDraft();
      return;
    }
    if (isIssueOpen(this.issue)) this.savedDraft.save(this.getUnsentText());
    if (!container) return;
    const { notes } = this.messages;
    container.innerHTML = messagesTemplate({ notes, other: this.otherPersonName });
    const state = this.find(".js-message-state");
    const latest = notes.at(-1);
    if (state && latest && !latest.created) {
      state.textContent = t(latest.isUnsure ? "Talk Doctor Unknown" : (STATUS_TEXT_KEYS[latest.status] ?? ""));
    }
    if (shouldScrollToEnd) this.scrollToEnd();
  }

  /**
   * Adds the texts of failed messages to the saved draft. Keeps the draft's own text, because the user may have typed
   * more after leaving this page.
   */
  private addFailedMessagesToDraft(): void {
    // Uses the text field's content if the session has expired, because the draft cannot be read then.
    const draftText = this.KIV.isLoggedIn() ? this.savedDraft.load() : (this.field?.value ?? "");
    const missingTexts = this.messages.getFailedTexts().filter((text) => !draftText.includes(text));
    if (missingTexts.length > 0) this.savedDraft.save([...missingTexts, draftText].filter(Boolean).join("\n"));
  }

  private scrollToEnd(): void {
    const scrollContainer = this.find(".js-qv-talk-doctor-messaging-scroll-container");
    if (!scrollContainer || !this.isShown) return;
    if (this.KIV.config.isMobile()) this.KIV.TM.scrollTo(0, scrollContainer.scrollHeight);
    else scrollContainer.scrollTop = scrollContainer.scrollHeight;
  }
}
