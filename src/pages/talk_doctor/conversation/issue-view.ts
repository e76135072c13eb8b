import { faPaperPlane } from "@fortawesome/free-solid-svg-icons";
import { constants } from "../../../core/constants.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { goBackToList } from "../../../core/navigation/way-back.ts";
import { phraseKeys, t } from "../../../phrases/translator.ts";
import { View } from "../../../screen/index.ts";
import { registerIcons } from "../../../shell/icons.ts";
import { isOpen } from "../contacts.ts";
import type { Conversation } from "../requests.ts";
import { conversationMessages } from "./messages.ts";
import "../../../shell/common/way-back.hbs";
import "./conversation.css";
import "./issue.hbs";
import drawMessages from "./issue_messaging.hbs";

registerIcons({ "paper-plane": faPaperPlane });

/** What becomes of the latest message is read out too. */
const states = phraseKeys(["Talk Doctor Sent", "Talk Doctor Sending", "Talk Doctor Error"]);

const LEAST_HEIGHT = 32;

/** One conversation, in which patient and doctor write to each other while it is open. */
export class Issue extends View {
  override template = "issue";
  private readonly messages: ReturnType<typeof conversationMessages>;

  constructor(
    private readonly KIV: Kiv,
    private readonly issue: Conversation,
    /** What was written there and is still unsent; it outlives the page. */
    private readonly unsent: { read(): string; keep(text: string): void },
  ) {
    super();
    this.messages = conversationMessages(KIV, issue, () => this.draw());
  }

  override data() {
    return { ...this.issue, unsent: this.unsent.read(), isOpen: isOpen(this.issue) };
  }

  override events() {
    return {
      "input .js-text-area": () => {
        this.follow();
        this.unsent.keep(this.allUnsent());
      },
      "click .js-send-note-btn": () => {
        const field = this.field;
        if (!field?.value.trim()) return;
        this.KIV.execute("KIV:clearAlert");
        const text = field.value;
        field.value = "";
        this.follow();
        field.focus();
        void this.messages.send(text);
      },
      "click .js-resend-msg-from-error": (_: Event, target: HTMLElement) => {
        this.KIV.execute("KIV:clearAlert");
        void this.messages.sendAgain(target.getAttribute("msg-fake-id"));
      },
      "click .js-back-desktop-chat": this.goBack,
    };
  }

  override onRender() {
    this.draw();
  }

  override onShow() {
    this.KIV.trigger("showBack", true, this.goBack);
    // On a phone the field takes the lower edge.
    if (this.KIV.config.isMobile()) this.KIV.TM.hide("#footer-region");
    this.follow();
    this.scrollToEnd();
  }

  override onDestroy() {
    if (this.KIV.config.isMobile()) this.KIV.TM.show("#footer-region");
  }

  /** Says how many messages stand there, as long as it is known of each whether it has arrived. */
  settled(): number | undefined {
    const { notes } = this.messages;
    const isSettled = notes.every(
      ({ status, isUnsure }) => status !== constants.TALK_DOCTOR_STATUS_MESSAGE_LOADING && !isUnsure,
    );
    return isSettled ? notes.length : undefined;
  }

  /** Those of a message that was on its way when the page was left have come back. */
  readonly lacksWords = (): boolean => this.unsent.read() !== this.allUnsent();

  /**
   * Adds what has been written since, beside what is being typed. False where that has changed as well: the conversation
   * was closed, or a message that the page before had sent has arrived, or its words have come back.
   */
  receive(fresh: Conversation): boolean {
    const news = this.messages.newIn(fresh.notes);
    const unsent = this.unsent.read();
    const hasArrived = news.some(({ text }) => text.trim() === unsent.trim());
    if (hasArrived || this.lacksWords() || isOpen(fresh) !== isOpen(this.issue)) return false;
    const isFollowing = this.isAtEnd();
    this.messages.receive(fresh.notes);
    this.draw(isFollowing);
    const heard = news.filter(({ senderid }) => String(senderid) !== String(this.KIV.getLoggedUserId()));
    const state = this.find(".js-message-state");
    if (state && heard.length > 0) state.textContent = `${this.other}: ${heard.map(({ text }) => text).join(" ")}`;
    return true;
  }

  /** On a phone the page itself scrolls. */
  private readonly scroller = () =>
    document.querySelector(
      this.KIV.config.isMobile() ? "#main-wrapper-content-region" : ".js-qv-talk-doctor-messaging-scroll-container",
    );

  /** Where the page around a frame scrolls, the app cannot tell, and moves nobody. */
  private isAtEnd(): boolean {
    const { config } = this.KIV;
    const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = this.scroller() ?? {};
    const isTallFrame = config.isMobile() && config.isInIFrame() && !config.isNewLauncher();
    return !isTallFrame && scrollHeight - clientHeight - scrollTop < LEAST_HEIGHT;
  }

  /** Whoever reads further up goes on there when the page is drawn anew. */
  keepPlace(): () => void {
    const isAtEnd = this.isAtEnd();
    const top = this.scroller()?.scrollTop ?? 0;
    return () => void (!isAtEnd && this.scroller()?.scrollTo(0, top));
  }

  /** Where in their words somebody is writing. */
  writingAt(): [number, number] | undefined {
    const { el, field } = this;
    return field && el.contains(document.activeElement) ? [field.selectionStart, field.selectionEnd] : undefined;
  }

  /** Whoever is writing goes on. */
  takeFocus(place: [number, number]): void {
    this.field?.focus({ preventScroll: true });
    this.field?.setSelectionRange(...place);
  }

  private get field() {
    return this.find<HTMLTextAreaElement>(".js-text-area");
  }

  private readonly goBack = () => {
    // Whoever has read there that it cannot be sent any more need not hear of it again.
    if (!isOpen(this.issue)) this.unsent.keep("");
    void (goBackToList(this.KIV) || this.KIV.changePage("talk_doctor"));
  };

  private allUnsent = () => [...this.messages.failed(), this.field?.value].filter(Boolean).join("\n");

  /** The field grows with its text, and only a text can be sent. */
  private follow(): void {
    const { field } = this;
    const button = this.find<HTMLButtonElement>(".js-send-note-btn");
    if (!field || !button) return;
    field.style.height = "auto";
    field.style.height = `${Math.max(field.scrollHeight, LEAST_HEIGHT)}px`;
    button.disabled = !field.value.trim();
  }

  private get other(): string {
    return this.issue.patient || this.issue.resource_name;
  }

  private draw(isFollowing = true): void {
    const place = this.find(".js-talk-doctor-messaging-container");
    if (this.isDestroyed) {
      this.giveBack();
      return;
    }
    if (isOpen(this.issue)) this.unsent.keep(this.allUnsent());
    if (!place) return;
    const { notes } = this.messages;
    place.innerHTML = drawMessages({ notes, other: this.other });
    const state = this.find(".js-message-state");
    const latest = notes.at(-1);
    if (state && latest && !latest.created) {
      state.textContent = t(latest.isUnsure ? "Talk Doctor Unknown" : (states[latest.status] ?? ""));
    }
    if (isFollowing) this.scrollToEnd();
  }

  /** Whoever has left may write there again by now: what was not sent comes back beside it. */
  private giveBack(): void {
    // After a session that has ended nobody has written since, and nothing can be read.
    const written = this.KIV.isLoggedIn() ? this.unsent.read() : (this.field?.value ?? "");
    const missing = this.messages.failed().filter((text) => !written.includes(text));
    if (missing.length > 0) this.unsent.keep([...missing, written].filter(Boolean).join("\n"));
  }

  private scrollToEnd(): void {
    const scroller = this.find(".js-qv-talk-doctor-messaging-scroll-container");
    if (!scroller || !this.isShown) return;
    if (this.KIV.config.isMobile()) this.KIV.TM.scrollTo(0, scroller.scrollHeight);
    else scroller.scrollTop = scroller.scrollHeight;
  }
}
