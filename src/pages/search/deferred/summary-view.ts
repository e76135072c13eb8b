import { formatAmount, isFree } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { ReservationUser } from "../../../records/user.ts";
import { templates, View } from "../../../screen/index.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import type { FieldKeys } from "../../../shell/custom-fields/field-settings.ts";
import { addBookingFields } from "../../../shell/custom-fields/index.ts";
import type { FieldErrors } from "../../../shell/form-errors.ts";
import { writeBack } from "../../../shell/nested-pages.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeOrZero } from "../../../utilities/numbers.ts";
import { encodeFormData } from "../../../utilities/query.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import { lastInsurance } from "../../../visit/payer.ts";
import "./summary-templates.ts";

/** Field name → value. */
export type Answers = Record<string, string>;

interface SummaryOptions {
  deferredObject: DeferredObject;
  reservationUsers: Record<string, ReservationUser>;
  answers?: Answers;
}

const PERSON = "[data-trigger='user:selectByPatient']";

/** What was wrong with an answer is over as soon as it is another one. */
function withdrawError(field: HTMLElement): void {
  const message = document.getElementById(field.getAttribute("aria-errormessage") ?? "");
  if (!message) return;
  message.remove();
  field.parentElement?.classList.remove("error", "qv-deprecated-input--validation-error");
  for (const name of ["aria-invalid", "aria-errormessage", "aria-describedby"]) field.removeAttribute(name);
}

/**
 * The form of a request to be called back. Raises "form:submit" and "form:changed" with the answers,
 * "user:selectByPatient" with a person's id, and "addParent:click".
 */
export class SummaryDeferred extends View {
  override template = "summary_deferred";
  override behaviors = ["NestedPageBehavior"];

  private readonly notices = { payer: "", answers: "" };
  private readonly TM;
  private readonly questions: FieldKeys;

  constructor(
    private readonly KIV: Kiv,
    private readonly options: SummaryOptions,
  ) {
    super();
    this.TM = addBookingFields(KIV);
    this.questions = options.deferredObject.res_custom_policy as FieldKeys;
  }

  override data() {
    const { config } = this.KIV;
    const { deferredObject, reservationUsers } = this.options;
    const price = deferredObject.price as string | number | undefined;
    // It is that of the insurance which was chosen; a visitor's own is known only after the sign-in.
    const isPriceKnown = !empty(deferredObject.insuranceid) || empty(lastInsurance(this.KIV));
    const contacts = config.getInstanceConfig("addReservationAdditionalFields");
    const [communicationPhone, communicationEmail] = [
      wholeOrZero(contacts?.communicationPhone),
      wholeOrZero(contacts?.communicationEmail),
    ];
    return {
      ...deferredObject,
      parents: reservationUsers,
      allowFamilies: config.allowFamilies(),
      showPrice: config.isSettingOn("price") && !isFree(price) && isPriceKnown,
      price: formatAmount(price),
      currencySymbol: config.getCurrencySymbol(),
      showContactFieldForm: communicationPhone > 0 || communicationEmail > 0,
      communicationPhone,
      communicationEmail,
      phone: this.KIV.getLoggedUserDataField("phone"),
      email: this.KIV.getLoggedUserDataField("email"),
    };
  }

  override events() {
    return {
      "click .submit": () => this.confirm(),
      "click .js-change-search": () => this.changeSearch(),
      // The browser would load the page anew, with the answers in its address.
      "submit form": (event: Event) => event.preventDefault(),
      "input form": (event: Event) => this.noteChange(event),
      "change form": (event: Event) => this.noteChange(event),
      "click [data-trigger='addParent:click']": () => this.trigger("addParent:click"),
      [`click ${PERSON}`]: (_event: Event, target: HTMLElement) => {
        const row = target.closest("label");
        for (const other of this.findAll(`label${PERSON}`)) other.classList.toggle("active", other === row);
        this.trigger("user:selectByPatient", target.dataset.triggerParam);
      },
    };
  }

  override onRender(): void {
    this.TM.renderPrescriptionFields(this);
    this.TM.showCustomReservationsFields(this, this.questions);
    const form = this.find("form");
    if (form) this.TM.liveCommunicationReservationFieldCheck(form);
  }

  override onShow(): void {
    this.TM.initCustomReservationInputField(this.questions);
    this.TM.activateClickOnCustomFieldWithLinkDescription(this.questions);
    if (this.options.answers) this.fillIn(this.options.answers);
  }

  /** Whoever only looks back finds what they have chosen. */
  changeSearch(): void {
    const chosen = pickKeys(this.options.deferredObject, ["activityid", "insuranceid", "areaid", "resourceid"]);
    const query = Object.fromEntries(Object.entries(chosen).filter(([, id]) => !empty(id)));
    this.KIV.trigger("search:change", encodeFormData(query));
  }

  answers(): Answers {
    const form = this.find<HTMLFormElement>("form");
    return form ? Object.fromEntries([...new FormData(form)].map(([name, value]) => [name, String(value)])) : {};
  }

  /** What there is to say of the chosen person; an empty text takes it away. */
  showNotice(about: "payer" | "answers", sentence: string): void {
    this.notices[about] = sentence;
    const text = [this.notices.payer, this.notices.answers].filter(Boolean).join(" ");
    const notice = this.find(".js-person-notice");
    if (!notice) return;
    notice.textContent = text;
    notice.classList.toggle("qv-hide", text === "");
  }

  showPeople(people: Record<string, ReservationUser>): void {
    const choice = this.find(".qv-people");
    if (choice) choice.outerHTML = templates.get("people-choice")?.({ people }) ?? "";
  }

  onFormDataInvalid(errors: FieldErrors): void {
    this.TM.clearFormErrors(this.el);
    this.TM.markErrors(errors, this.el);
    const marked = this.findAll("[aria-invalid=true]").find((field) => field.offsetParent !== null);
    marked?.focus();
    // On phones a question may be answered on a page of its own, where nobody would see the mark.
    if (!marked) this.KIV.execute("KIV:alert", { type: "danger", msg: this.TM.validationErrorToString(errors) });
  }

  private noteChange({ target }: Event): void {
    this.repeatAnswers();
    if (target instanceof HTMLElement) withdrawError(target);
    this.trigger("form:changed", this.answers());
  }

  private confirm(): void {
    this.TM.clearFormErrors(this.el);
    if (!this.TM.submitCommunicationReservationFieldCheck()) return;
    this.KIV.execute("KIV:clearAlert");
    this.trigger("form:submit", this.answers());
  }

  private fillIn(answers: Answers): void {
    for (const field of this.findAll<HTMLInputElement>("form [name]:not([name=group])")) {
      const answer = answers[field.name];
      if (answer === undefined) continue;
      if (field.type === "radio") field.checked = field.value === answer;
      else field.value = answer;
    }
    this.repeatAnswers();
  }

  /** The phone layout shows in the form what was answered on a page of its own, however that page is left. */
  private repeatAnswers(): void {
    for (const control of this.findAll<HTMLInputElement>(".writeNestedPageSelection")) {
      if (control.type !== "radio" || control.checked) writeBack(control);
    }
  }
}
