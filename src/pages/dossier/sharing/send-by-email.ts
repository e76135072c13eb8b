/*
 * Lets a user share a document of a record, either by email or as a link. The view validates the
 * form and triggers "share:click" with the data; showSendByEmail sends the request, and
 * handleShareResponse decides whether the page stays, is left or has been left already. Everything
 * typed is reported through "typed" and kept as a draft per document, which fills the form when it
 * is opened again. The draft is removed when the user cancels or the document has been shared.
 */
import {
  dateObjToHumanDate,
  getDatePlaceholder,
  getMonthsArray,
  getWeekDaysAbbreviatedArray,
} from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { createRequestContext, type RequestContext } from "../../../core/page/request-context.ts";
import { lockExpiredRecord } from "../../../health-record/access.ts";
import { formatSubjectWithFamilyMember, notifyDocumentShared } from "../../../health-record/alerts.ts";
import { type DossierDocumentFields, getDocumentName } from "../../../health-record/document.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { createDocumentSharer, type ShareResponse } from "../../../health-record/requests.ts";
import { trackDocumentAction } from "../../../health-record/tracking.ts";
import { Datepicker, type DatepickerHandle } from "../../../kit/calendar/datepicker.ts";
import type { DocumentShareData } from "../../../services/sharing.ts";
import { focusInvalidField } from "../../../shell/focus-invalid-field.ts";
import type { FieldErrors } from "../../../shell/form-errors.ts";
import { createFreeTextDraft } from "../../../shell/free-text-draft.ts";
import { handleAppWideError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { findDocumentWithEpisode, redirectFromMissingDocument } from "../document/show-document.ts";
import { type DossierApp, redirectTo, routeBuilders } from "../dossier-app.ts";
import { getDocumentState, getDocumentTexts } from "../episode/document-rows.ts";
import { showWithEpisodes } from "../fetch-record.ts";
import { getServiceTitle } from "../lists/episode-kinds.ts";
import { RecordViewBase, removeNonDigitsFromField } from "../record-view.ts";
import { openShareMenu } from "./link-dialog.ts";
import "../../../shell/common/back-button.hbs";
import "./dossier-document-send_by_email.hbs";
import "./dossier-share-options.hbs";

/**
 * Accepts nothing or exactly four digits: "" and "0427" pass, "042" and "04275" do not.
 */
const OPTIONAL_PASSCODE_PATTERN = /^(\d{4})?$/;

/**
 * Runs `callback` after the user has released the mouse button or lifted the finger. `callback` may show an error
 * message, which moves the page. If that happened earlier, the click would miss its button.
 */
function runAfterPointerRelease(callback: () => void): void {
  // Nothing is being pressed, for example when the user has left the field with the Tab key, so
  // there is no click to wait for.
  if (!document.querySelector(":active")) {
    callback();
    return;
  }
  // One signal serves both listeners. The first event removes them together, so `callback` runs
  // once even though a tap causes both events.
  const abortController = new AbortController();
  const handleRelease = () => {
    abortController.abort();
    // Lets the handlers of the current event finish before `callback` changes the page.
    setTimeout(callback);
  };
  // Listens to `click` too, because on touch screens `pointerup` happens before the field loses the focus.
  for (const event of ["pointerup", "click"])
    window.addEventListener(event, handleRelease, { signal: abortController.signal });
}

class SendByEmail extends RecordViewBase {
  override template = "dossier-document-send_by_email";
  /**
   * Keyed by the expiry field. A field whose calendar could not be created has no entry, and the
   * handlers then do nothing for it.
   */
  private readonly calendars = new Map<HTMLElement, DatepickerHandle>();

  constructor(
    KIV: Kiv,
    userid: string,
    private readonly episode: EpisodeFields,
    private readonly document: DossierDocumentFields,
    /** Draft values by the id of their field. */
    private readonly draftValues: Record<string, string> = {},
  ) {
    // Back and Cancel lead to the page of this document.
    super(KIV, userid, routeBuilders.document(userid, document.downloadid));
  }

  override data() {
    const { KIV, episode, document } = this;
    return {
      start_day_month_year: episode.start_day_month_year,
      ...getDocumentTexts(document),
      service: getServiceTitle(episode),
      datePlaceholder: getDatePlaceholder(KIV),
    };
  }

  override events() {
    // Serves clicks and key presses. A click has no `key` and passes the test; keys such as Tab
    // return before preventDefault and keep their usual effect.
    const toggleCalendar = (event: Event, field: HTMLElement) => {
      const { key } = event as KeyboardEvent;
      if (key !== undefined && !["Enter", " ", "ArrowDown"].includes(key)) return;
      event.preventDefault();
      this.calendars.get(field)?.toggle();
    };
    return {
      ...super.events(),
      "click [role=tab]": (_: Event, tab: HTMLElement) => {
        // The tab must be selected first, because emitDraft reads the selected one from the page.
        this.selectTab(tab);
        this.emitDraft();
      },
      "click .js-expiry": toggleCalendar,
      "keydown .js-expiry": toggleCalendar,
      "keydown .js-calendar": (event: Event, { id }: HTMLElement) => {
        if ((event as KeyboardEvent).key !== "Escape") return;
        // The calendar's id stands in the aria-controls of its field, which leads back from the
        // calendar to the field that gets the focus.
        const field = this.find(`[aria-controls="${id}"]`);
        if (field) this.calendars.get(field)?.close();
        field?.focus();
      },
      "focusout [name=email], [name=passcode]": (_: Event, field: HTMLElement) =>
        runAfterPointerRelease(() => !this.isDestroyed && this.check(field.closest("form"))),
      "input [name=passcode]": removeNonDigitsFromField,
      "input input, textarea": () => this.emitDraft(),
      "click .js-share-cancel": () => {
        // Deletes the draft, so cancelled input does not come back the next time.
        this.trigger("done");
        this.goBack();
      },
      "input [name=email], [name=passcode]": (_: Event, field: HTMLElement) => {
        // While typing, only a field that is already marked leads to a check. The mark goes as
        // soon as the value is right, but a first entry is not criticised halfway.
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
    // The calendars need the rendered elements, so they are created here and not in the
    // constructor.
    for (const field of this.findAll<HTMLInputElement>(".js-expiry")) this.addCalendar(field);
    for (const field of this.fields) {
      // A field without a draft value is emptied, so an empty draft gives an empty form.
      const draftValue = this.draftValues[field.id] ?? "";
      // emitDraft stores the value of a ticked checkbox, "on" if the template sets none, and
      // leaves out an unticked one. Any text here therefore means ticked.
      if (field.type === "checkbox") (field as HTMLInputElement).checked = draftValue !== "";
      else field.value = draftValue;
    }
    // The selected tab is saved next to the field values under the key "tab".
    const tab = this.draftValues.tab && this.find(`#${this.draftValues.tab}`);
    if (tab) this.selectTab(tab);
  }

  /** Empties the form after the document was shared. */
  clear(): void {
    // Setting values in code fires no input event, so this does not save a new draft.
    for (const field of this.fields) {
      if (field.type === "checkbox") (field as HTMLInputElement).checked = false;
      else field.value = "";
    }
  }

  private get fields() {
    return this.findAll<HTMLInputElement | HTMLTextAreaElement>("input, textarea");
  }

  /**
   * Reports what is filled in, or undefined if nothing is. A selected tab alone is not worth a
   * draft: with all fields empty, the draft is deleted instead.
   */
  private emitDraft(): void {
    const filledFields = this.fields.flatMap((field) => {
      // The value of a checkbox is the same whether it is ticked or not, so `checked` has to
      // decide.
      const isEmpty = field.type === "checkbox" ? !(field as HTMLInputElement).checked : !field.value;
      return isEmpty ? [] : [[field.id, field.value]];
    });
    const tab = this.find("[role=tab][aria-selected=true]")?.id;
    this.trigger("typed", filledFields.length > 0 ? { ...Object.fromEntries(filledFields), tab } : undefined);
  }

  private addCalendar(field: HTMLInputElement): void {
    const { KIV } = this;
    // Returns a handler for opening or closing that keeps aria-expanded of the field in step with
    // the calendar.
    const createExpandedSetter = (isOpen: boolean) => () => field.setAttribute("aria-expanded", String(isOpen));
    const today = new Date();
    // The aria-controls attribute of the field must name the element in which the calendar is
    // drawn.
    const calendar = Datepicker({
      selector: `#${field.getAttribute("aria-controls")}`,
      months: getMonthsArray(KIV),
      weekDays: getWeekDaysAbbreviatedArray(KIV),
      dateToShow: today,
      minDate: today,
      outerBackground: false,
      onOpen: createExpandedSetter(true),
      onClose: createExpandedSetter(false),
      onDaySelect: (day) => {
        // Assigning the value fires no input event, so the draft has to be reported by hand.
        field.value = dateObjToHumanDate(KIV, day);
        this.emitDraft();
        calendar?.close();
        field.focus();
      },
    });
    if (calendar) this.calendars.set(field, calendar);
  }

  /**
   * Shows the panel named by aria-controls of the chosen tab and hides those of the others, so one
   * panel is visible at a time.
   */
  private selectTab(tab: HTMLElement): void {
    for (const otherTab of this.findAll("[role=tab]")) {
      otherTab.setAttribute("aria-selected", String(otherTab === tab));
      this.find(`#${otherTab.getAttribute("aria-controls")}`)?.classList.toggle("qv-hide", otherTab !== tab);
    }
  }

  /** Validates the current values of the form, including those from autofill, and marks the errors. */
  private check(form: HTMLFormElement | null): boolean {
    // The handlers pass the result of closest("form"), which is null for a field outside a form.
    if (!form) return false;
    const { TM } = this.KIV;
    // Searches this form alone, so errors in the form of the other tab do not block sending.
    const field = (name: string) => form.querySelector<HTMLInputElement>(`[name="${name}"]`);
    const email = field("email");
    // A form without an email field skips that test. Spreading null or false adds no key, so
    // `errors` ends up with just the fields that failed.
    const errors: FieldErrors = {
      ...(email && TM.validateEmail(email)),
      ...(!OPTIONAL_PASSCODE_PATTERN.test(field("passcode")?.value ?? "") && { passcode: t("Passcode Too Short") }),
    };
    // Old marks are removed first, otherwise a corrected field would stay marked.
    TM.clearFormErrors(form);
    TM.markErrors(errors, form);
    return Object.keys(errors).length === 0;
  }

  private submit(form: HTMLFormElement): void {
    // The form can be submitted with Enter while a field still has the focus, so the check on
    // leaving the field may not have run yet.
    if (!this.check(form)) {
      focusInvalidField(form.querySelector<HTMLElement>("[aria-invalid]"));
      return;
    }
    const data = new FormData(form);
    const getValue = (name: string) => String(data.get(name) ?? "");
    // FormData leaves out an unticked checkbox, so `has` gives 0 for it and 1 for a ticked one.
    const options = {
      passcode: getValue("passcode"),
      onetime: data.has("onetime") ? 1 : 0,
      expiration: getValue("expiration"),
    };
    // Judged by whether the submitted form has an email field, not by its content: FormData lists
    // an empty text field too.
    const isLink = !data.has("email");
    this.KIV.execute("KIV:clearAlert");
    const recipient = isLink
      ? { return_link: 1 as const }
      : { email: getValue("email").trim(), note: getValue("note") || " " };
    // For a link without a passcode the data is, for example, { id, passcode: "", onetime: 0,
    // expiration: "", return_link: 1 }.
    this.trigger("share:click", { id: this.document.downloadid, ...options, ...recipient });
  }
}

/** Notifies the user of the result. Opens the share menu if the platform has returned a link. */
function handleShareResponse(
  KIV: Kiv,
  view: SendByEmail,
  requestContext: RequestContext,
  response: ShareResponse | undefined,
): void {
  // No response at all is treated as a failure too. The user is notified here if
  // handleAppWideError has not dealt with the response.
  if (response?.result !== "OK") {
    if (!handleAppWideError(KIV, response)) requestContext.notify({ type: "danger", msg: response?.msg });
    return;
  }
  const { download_sharing_link: link, msg } = response;
  trackDocumentAction(KIV, "Share");
  // Tested before the view is touched: a user who has gone elsewhere gets a notification, and
  // neither the share menu nor a change of page interrupts them.
  if (!requestContext.isStillOnPage()) {
    notifyDocumentShared(KIV, requestContext, response);
  } else if (link) {
    // The page stays open behind the share menu, so the form is emptied here. After an email the
    // page is left instead.
    view.clear();
    openShareMenu(KIV, link);
  } else {
    // The form is finished, so the page is left. Shows the message after the next page has opened.
    KIV.once("route:action", () => KIV.execute("KIV:alert", { type: "success", msg }));
    view.goBack();
  }
}

/**
 * Connects the form with its draft and the request. It also calls itself to replace the form with
 * a fresh one.
 */
export function showSendByEmail(KIV: Kiv, app: DossierApp, userid: string, downloadid: string): void {
  showWithEpisodes(KIV, app, userid, (episodes) => {
    const found = findDocumentWithEpisode(episodes, downloadid);
    if (!found) {
      redirectFromMissingDocument(KIV, userid);
      return;
    }
    // A document that the patient cannot open cannot be shared either. Its route redirects to the episode, which shows
    // why.
    if (getDocumentState(found.document) !== "open") {
      redirectTo(KIV, routeBuilders.document(userid, downloadid));
      return;
    }
    // Read once when the form opens, so every draft saved from this view carries the id of the
    // user it was opened for.
    const writerId = KIV.getLoggedUserId();
    // The document's id is part of the key, so drafts for different documents do not mix.
    const shareDraft = createFreeTextDraft<Record<string, string>>(KIV, `share-${downloadid}`);
    const view = new SendByEmail(KIV, userid, found.episode, found.document, shareDraft.load());
    view.on("typed", (draftValues: Record<string, string> | undefined) => shareDraft.save(writerId, draftValues));
    view.on("done", () => shareDraft.save(writerId, undefined));
    // Created once for each form and not at each click, so repeated submissions go through the
    // same function.
    const shareDocument = createDocumentSharer(KIV, downloadid, userid);
    view.on("share:click", async (data: DocumentShareData) => {
      // Comes before the request, so nothing is sent once the access to the record has expired.
      if (lockExpiredRecord(KIV)) return;
      const subjectName = formatSubjectWithFamilyMember(KIV, userid, getDocumentName(found.document));
      const requestContext = createRequestContext(KIV, { subjectName, isShown: () => !view.isDestroyed });
      // Taken before waiting, because the user can go on typing during the request. deleteSent
      // thus learns which values were sent.
      const sentDraft = shareDraft.load();
      const response = await shareDocument(data, true, requestContext);
      // After a failure the draft stays, so the user can try again without typing everything anew.
      if (response?.result === "OK") shareDraft.deleteSent(sentDraft);
      handleShareResponse(KIV, view, requestContext, response);
    });
    KIV.mainRegion.show(view, "never ages");
    // Shows an empty form if the draft has been deleted, because its values were then sent while the user was on
    // another page. Otherwise the user might send them twice.
    view.listenTo(KIV, "data:changed", (data) => {
      // While a draft exists, the form is left alone, so a refresh of the documents does not
      // disturb someone who is typing.
      if (data === "documents" && !shareDraft.load()) showSendByEmail(KIV, app, userid, downloadid);
    });
  });
}
