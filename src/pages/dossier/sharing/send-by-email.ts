import {
  dateObjToHumanDate,
  datePlaceholder,
  getMonthsArray,
  getWeekDaysAbbreviatedArray,
} from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { closeWhenOver } from "../../../health-record/access.ts";
import { aboutDocument, type DossierDocumentFields } from "../../../health-record/document.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { aboutRecord, tellShared } from "../../../health-record/outcomes.ts";
import { documentSharer, type ShareAnswer } from "../../../health-record/requests.ts";
import { trackDocument } from "../../../health-record/tracking.ts";
import { Datepicker, type DatepickerHandle } from "../../../kit/calendar/datepicker.ts";
import { t } from "../../../phrases/translator.ts";
import type { SharedDocument } from "../../../services/sharing.ts";
import { focusError } from "../../../shell/focus-error.ts";
import type { FieldErrors } from "../../../shell/form-errors.ts";
import { followAppWideRefusal } from "../../../shell/refusals.ts";
import { unsentWords } from "../../../shell/unsent.ts";
import { type DossierApp, leadTo, routes } from "../app.ts";
import { findDocument, leaveUnknownDocument } from "../document/document.ts";
import { documentTexts, rowState } from "../episode/documents.ts";
import { serviceOf } from "../lists/kinds.ts";
import { withEpisodes } from "../record.ts";
import { keepDigits, RecordView } from "../record-view.ts";
import { passOnLink } from "./link-dialog.ts";
import "../../../shell/common/way-back.hbs";
import "./dossier-document-send_by_email.hbs";
import "./dossier-share-options.hbs";

const PASSCODE = /^(\d{4})?$/;

/** A message that moves the page between press and release would take the tap from what is pressed. */
function afterPress(run: () => void): void {
  if (!document.querySelector(":active")) {
    run();
    return;
  }
  const released = new AbortController();
  const end = () => {
    released.abort();
    setTimeout(run);
  };
  // On a touch screen the finger is gone already, and only the click still comes.
  for (const event of ["pointerup", "click"]) window.addEventListener(event, end, { signal: released.signal });
}

class SendByEmail extends RecordView {
  override template = "dossier-document-send_by_email";
  private readonly calendars = new Map<HTMLElement, DatepickerHandle>();

  constructor(
    KIV: Kiv,
    userid: string,
    private readonly episode: EpisodeFields,
    private readonly document: DossierDocumentFields,
    /** By the ids of the fields. */
    private readonly unsent: Record<string, string> = {},
  ) {
    super(KIV, userid, routes.document(userid, document.downloadid));
  }

  override data() {
    const { KIV, episode, document } = this;
    return {
      start_day_month_year: episode.start_day_month_year,
      ...documentTexts(document),
      service: serviceOf(episode),
      datePlaceholder: datePlaceholder(KIV),
    };
  }

  override events() {
    const toggleCalendar = (event: Event, field: HTMLElement) => {
      const { key } = event as KeyboardEvent;
      if (key !== undefined && !["Enter", " ", "ArrowDown"].includes(key)) return;
      event.preventDefault();
      this.calendars.get(field)?.toggle();
    };
    return {
      ...super.events(),
      "click [role=tab]": (_: Event, tab: HTMLElement) => {
        this.choose(tab);
        this.tellTyped();
      },
      "click .js-expiry": toggleCalendar,
      "keydown .js-expiry": toggleCalendar,
      "keydown .js-calendar": (event: Event, { id }: HTMLElement) => {
        if ((event as KeyboardEvent).key !== "Escape") return;
        const field = this.find(`[aria-controls="${id}"]`);
        if (field) this.calendars.get(field)?.close();
        field?.focus();
      },
      "focusout [name=email], [name=passcode]": (_: Event, field: HTMLElement) =>
        afterPress(() => !this.isDestroyed && this.check(field.closest("form"))),
      "input [name=passcode]": keepDigits,
      "input input, textarea": () => this.tellTyped(),
      "click .js-share-cancel": () => {
        this.trigger("done");
        this.goBack();
      },
      "input [name=email], [name=passcode]": (_: Event, field: HTMLElement) => {
        if (field.hasAttribute("aria-invalid")) this.check(field.closest("form"));
      },
      "submit form": (event: Event, form: HTMLElement) => {
        event.preventDefault();
        this.submit(form as HTMLFormElement);
      },
    };
  }

  override onShow(): void {
    super.onShow();
    for (const field of this.findAll<HTMLInputElement>(".js-expiry")) this.addCalendar(field);
    for (const field of this.fields) {
      const typed = this.unsent[field.id] ?? "";
      if (field.type === "checkbox") (field as HTMLInputElement).checked = typed !== "";
      else field.value = typed;
    }
    const tab = this.unsent.tab && this.find(`#${this.unsent.tab}`);
    if (tab) this.choose(tab);
  }

  /** What was typed has been taken. */
  clear(): void {
    for (const field of this.fields) {
      if (field.type === "checkbox") (field as HTMLInputElement).checked = false;
      else field.value = "";
    }
  }

  private get fields() {
    return this.findAll<HTMLInputElement | HTMLTextAreaElement>("input, textarea");
  }

  private tellTyped(): void {
    const typed = this.fields.flatMap((field) => {
      const isEmpty = field.type === "checkbox" ? !(field as HTMLInputElement).checked : !field.value;
      return isEmpty ? [] : [[field.id, field.value]];
    });
    const tab = this.find("[role=tab][aria-selected=true]")?.id;
    this.trigger("typed", typed.length > 0 ? { ...Object.fromEntries(typed), tab } : undefined);
  }

  private addCalendar(field: HTMLInputElement): void {
    const { KIV } = this;
    const tellOpen = (isOpen: boolean) => () => field.setAttribute("aria-expanded", String(isOpen));
    const today = new Date();
    const calendar = Datepicker({
      selector: `#${field.getAttribute("aria-controls")}`,
      months: getMonthsArray(KIV),
      weekDays: getWeekDaysAbbreviatedArray(KIV),
      dateToShow: today,
      minDate: today,
      outerBackground: false,
      onOpen: tellOpen(true),
      onClose: tellOpen(false),
      onDaySelect: (day) => {
        field.value = dateObjToHumanDate(KIV, day);
        this.tellTyped();
        calendar?.close();
        field.focus();
      },
    });
    if (calendar) this.calendars.set(field, calendar);
  }

  private choose(tab: HTMLElement): void {
    for (const each of this.findAll("[role=tab]")) {
      each.setAttribute("aria-selected", String(each === tab));
      this.find(`#${each.getAttribute("aria-controls")}`)?.classList.toggle("qv-hide", each !== tab);
    }
  }

  /** Looks at the form as it is now, however its fields were filled. */
  private check(form: HTMLFormElement | null): boolean {
    if (!form) return false;
    const { TM } = this.KIV;
    const field = (name: string) => form.querySelector<HTMLInputElement>(`[name="${name}"]`);
    const email = field("email");
    const errors: FieldErrors = {
      ...(email && TM.validateEmail(email)),
      ...(!PASSCODE.test(field("passcode")?.value ?? "") && { passcode: t("Passcode Too Short") }),
    };
    TM.clearFormErrors(form);
    TM.markErrors(errors, form);
    return Object.keys(errors).length === 0;
  }

  private submit(form: HTMLFormElement): void {
    if (!this.check(form)) {
      focusError(form.querySelector<HTMLElement>("[aria-invalid]"));
      return;
    }
    const data = new FormData(form);
    const read = (name: string) => String(data.get(name) ?? "");
    const options = {
      passcode: read("passcode"),
      onetime: data.has("onetime") ? 1 : 0,
      expiration: read("expiration"),
    };
    const isLink = !data.has("email");
    this.KIV.execute("KIV:clearAlert");
    const recipient = isLink ? { return_link: 1 as const } : { email: read("email").trim(), note: read("note") || " " };
    this.trigger("share:click", { id: this.document.downloadid, ...options, ...recipient });
  }
}

/** Says what has become of a share, and hands over its link. */
function conclude(KIV: Kiv, view: SendByEmail, outcome: Outcome, answer: ShareAnswer | undefined): void {
  if (answer?.result !== "OK") {
    if (!followAppWideRefusal(KIV, answer)) outcome.tell({ type: "danger", msg: answer?.msg });
    return;
  }
  const { download_sharing_link: link, msg } = answer;
  trackDocument(KIV, "Share");
  if (!outcome.isHere()) {
    tellShared(KIV, outcome, answer);
  } else if (link) {
    view.clear();
    passOnLink(KIV, link);
  } else {
    // The form is done, and no place to go back to.
    KIV.once("route:action", () => KIV.execute("KIV:alert", { type: "success", msg }));
    view.goBack();
  }
}

export function showSendByEmail(KIV: Kiv, app: DossierApp, userid: string, downloadid: string): void {
  withEpisodes(KIV, app, userid, (episodes) => {
    const found = findDocument(episodes, downloadid);
    if (!found) {
      leaveUnknownDocument(KIV, userid);
      return;
    }
    // Nobody can open what the patient cannot: its own page says why.
    if (rowState(found.document) !== "open") {
      leadTo(KIV, routes.document(userid, downloadid));
      return;
    }
    const writer = KIV.getLoggedUserId();
    const unsent = unsentWords<Record<string, string>>(KIV, `share-${downloadid}`);
    const view = new SendByEmail(KIV, userid, found.episode, found.document, unsent.read());
    view.on("typed", (words: Record<string, string> | undefined) => unsent.keep(writer, words));
    view.on("done", () => unsent.keep(writer, undefined));
    const shareIt = documentSharer(KIV, downloadid, userid);
    view.on("share:click", async (data: SharedDocument) => {
      if (closeWhenOver(KIV)) return;
      const about = aboutRecord(KIV, userid, aboutDocument(found.document));
      const outcome = awaitOutcome(KIV, { about, isShown: () => !view.isDestroyed });
      const words = unsent.read();
      const answer = await shareIt(data, true, outcome);
      if (answer?.result === "OK") unsent.taken(words);
      conclude(KIV, view, outcome, answer);
    });
    KIV.mainRegion.show(view, "never ages");
    // The form was opened again while its document was on the way: what has been sent stands there no longer.
    view.listenTo(KIV, "data:changed", (data) => {
      if (data === "documents" && !unsent.read()) showSendByEmail(KIV, app, userid, downloadid);
    });
  });
}
