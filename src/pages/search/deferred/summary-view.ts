/*
 * Displays the request form and reports what the patient does as events, while the code that
 * creates the view decides what to save and send. The template is filled from the request, the
 * patients and the clinic's settings; custom and prescription fields are added after rendering,
 * and earlier values are filled in once the view is shown. Each edit first brings the values of
 * nested pages into the form and then reports all values. The owner feeds back patients, notices
 * and validation errors through the public methods.
 */
import { formatPriceWithoutCurrency, isZeroOrMissingPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { templates, View } from "../../../framework/index.ts";
import type { PatientOption } from "../../../records/user.ts";
import { getLastInsurance } from "../../../scheduling/search-insurance.ts";
import type { DeferredRequest } from "../../../services/deferred-requests.ts";
import type { ServiceCustomFieldKeys } from "../../../shell/booking-form-fields/field-settings.ts";
import { addBookingFieldHelpers } from "../../../shell/booking-form-fields/index.ts";
import type { FieldErrors } from "../../../shell/form-errors.ts";
import { showSelectedValue } from "../../../shell/nested-pages.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { toIntegerOrZero } from "../../../utilities/numbers.ts";
import { encodePlatformQuery } from "../../../utilities/query.ts";
import { pickKeys } from "../../../utilities/record-keys.ts";
import "./summary-templates.ts";

export type RequestFormValues = Record<string, string>;

interface SummaryOptions {
  deferredObject: DeferredRequest;
  reservationUsers: Record<string, PatientOption>;
  formValues?: RequestFormValues;
}

const PATIENT_OPTION_SELECTOR = "[data-trigger='user:selectByPatient']";

/**
 * Does nothing if the field refers to no message that exists. Otherwise it removes the message
 * together with the classes and attributes that mark the field, so that no attribute points to a
 * missing element.
 */
function removeFieldError(field: HTMLElement): void {
  const message = document.getElementById(field.getAttribute("aria-errormessage") ?? "");
  if (!message) return;
  message.remove();
  field.parentElement?.classList.remove("error", "qv-deprecated-input--validation-error");
  for (const name of ["aria-invalid", "aria-errormessage", "aria-describedby"]) field.removeAttribute(name);
}

/**
 * The form in which a patient asks the clinic to arrange an appointment. Triggers "form:submit" and "form:changed" with
 * the values, "user:selectByPatient" with a patient's id, and "addParent:click".
 */
export class SummaryDeferred extends View {
  override template = "summary_deferred";
  override behaviorNames = ["NestedPageBehavior"];

  /**
   * The two notices have separate sources but share one element. Keeping both texts lets one
   * change without losing the other.
   */
  private readonly notices = { insurance: "", answers: "" };
  private readonly TM;
  private readonly customFields: ServiceCustomFieldKeys;

  constructor(
    private readonly KIV: Kiv,
    private readonly options: SummaryOptions,
  ) {
    super();
    // The helpers are needed from the first rendering on, so they are created before any callback
    // of the view can run.
    this.TM = addBookingFieldHelpers(KIV);
    this.customFields = options.deferredObject.res_custom_policy as ServiceCustomFieldKeys;
  }

  override data() {
    const { config } = this.KIV;
    const { deferredObject, reservationUsers } = this.options;
    const price = deferredObject.price as string | number | undefined;
    // The price depends on the insurance. It is not known if the patient has an insurance that the request does not
    // contain, for example because the visitor has signed in after the search.
    const isPriceKnown = !empty(deferredObject.insuranceid) || empty(getLastInsurance(this.KIV));
    // With communicationPhone 2 and communicationEmail 0, the contact form is shown because one of
    // the two is above 0. Without these settings both are 0 and the contact form is left out.
    const contacts = config.getInstanceConfig("addReservationAdditionalFields");
    const [communicationPhone, communicationEmail] = [
      toIntegerOrZero(contacts?.communicationPhone),
      toIntegerOrZero(contacts?.communicationEmail),
    ];
    // The request comes first so that the later entries win: the formatted price replaces the raw
    // one, and the contacts are those of the signed-in user.
    return {
      ...deferredObject,
      parents: reservationUsers,
      allowFamilies: config.allowFamilies(),
      showPrice: config.isSettingOn("price") && !isZeroOrMissingPrice(price) && isPriceKnown,
      price: formatPriceWithoutCurrency(price),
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
      // Prevents the browser from submitting the form, because it would reload the page with the form's values in the
      // URL.
      "submit form": (event: Event) => event.preventDefault(),
      "input form": (event: Event) => this.handleChange(event),
      "change form": (event: Event) => this.handleChange(event),
      "click [data-trigger='addParent:click']": () => this.trigger("addParent:click"),
      [`click ${PATIENT_OPTION_SELECTOR}`]: (_event: Event, target: HTMLElement) => {
        // Highlights the clicked row by changing classes only. Rendering the form again would
        // discard what the patient has typed.
        const row = target.closest("label");
        for (const other of this.findAll(`label${PATIENT_OPTION_SELECTOR}`))
          other.classList.toggle("active", other === row);
        // A data attribute holds a string, whereas the ids of patients can be numbers. Listeners
        // therefore have to compare ids as strings.
        this.trigger("user:selectByPatient", target.dataset.triggerParam);
      },
    };
  }

  /**
   * Adds the fields that the template does not contain. This has to happen before onShow, which
   * initializes them and fills in their values.
   */
  override onRender(): void {
    this.TM.renderPrescriptionFields(this);
    this.TM.showCustomReservationsFields(this, this.customFields);
    const form = this.find("form");
    if (form) this.TM.liveCommunicationReservationFieldCheck(form);
  }

  override onShow(): void {
    this.TM.initCustomReservationInputField(this.customFields);
    this.TM.activateClickOnCustomFieldWithLinkDescription(this.customFields);
    // Comes last, because a value can only be restored into a field that already exists.
    if (this.options.formValues) this.fillForm(this.options.formValues);
  }

  /** Returns to the search and keeps the selected criteria. */
  changeSearch(): void {
    const selectedFields = pickKeys(this.options.deferredObject, ["activityid", "insuranceid", "areaid", "resourceid"]);
    // Leaves out criteria without a value. A request with activityid 12 and no insurance leads to
    // a query that contains only the activityid.
    const query = Object.fromEntries(Object.entries(selectedFields).filter(([, id]) => !empty(id)));
    this.KIV.trigger("search:change", encodePlatformQuery(query));
  }

  /**
   * Contains only what a browser would submit, so unchecked radio buttons and disabled fields are
   * missing. If several fields share a name, the last value wins. Without a form the result is an
   * empty object.
   */
  getFormValues(): RequestFormValues {
    const form = this.find<HTMLFormElement>("form");
    return form ? Object.fromEntries([...new FormData(form)].map(([name, value]) => [name, String(value)])) : {};
  }

  /** Shows a notice about the selected patient. An empty text removes it. */
  showNotice(about: "insurance" | "answers", noticeText: string): void {
    this.notices[about] = noticeText;
    // Joins the texts that are not empty, the one about the insurance first. The element is hidden
    // only if both are empty.
    const text = [this.notices.insurance, this.notices.answers].filter(Boolean).join(" ");
    const notice = this.find(".js-person-notice");
    if (!notice) return;
    notice.textContent = text;
    notice.classList.toggle("qv-hide", text === "");
  }

  showPatients(people: Record<string, PatientOption>): void {
    const choiceElement = this.find(".qv-people");
    // Replaces only the list of patients, so that the values in the other fields stay. Without a
    // registered template the list disappears.
    if (choiceElement) choiceElement.outerHTML = templates.get("patient-options")?.({ people }) ?? "";
  }

  onFormDataInvalid(errors: FieldErrors): void {
    this.TM.clearFormErrors(this.el);
    this.TM.markErrors(errors, this.el);
    // The offsetParent of an element that is not displayed is null, so this finds the first
    // invalid field that can actually receive the focus.
    const invalidField = this.findAll("[aria-invalid=true]").find((field) => field.offsetParent !== null);
    invalidField?.focus();
    // Shows the errors in an alert if no invalid field is visible. On phones, the field may be on a nested page.
    if (!invalidField) this.KIV.execute("KIV:alert", { type: "danger", msg: this.TM.validationErrorToString(errors) });
  }

  /**
   * Handles both "input" and "change", so one edit of a text field can be reported twice.
   * Listeners have to cope with repeated values.
   */
  private handleChange({ target }: Event): void {
    // Has to come before the values are read below, or the event would report the form without the
    // latest choice from a nested page.
    this.copyNestedPageValues();
    if (target instanceof HTMLElement) removeFieldError(target);
    this.trigger("form:changed", this.getFormValues());
  }

  private confirm(): void {
    this.TM.clearFormErrors(this.el);
    // A failed check of the contacts stops here, and "form:submit" is not triggered.
    if (!this.TM.submitCommunicationReservationFieldCheck()) return;
    // Clears the old alert before the event, because the listener may show a new one while it
    // validates the values.
    this.KIV.execute("KIV:clearAlert");
    this.trigger("form:submit", this.getFormValues());
  }

  private fillForm(formValues: RequestFormValues): void {
    // Fields named "group" are left out. A field without a stored value keeps what the template
    // has given it.
    for (const field of this.findAll<HTMLInputElement>("form [name]:not([name=group])")) {
      const value = formValues[field.name];
      if (value === undefined) continue;
      // The value of a radio button identifies the option and must not be overwritten. A stored
      // "2" checks the button with the value "2" and unchecks the others of that name.
      if (field.type === "radio") field.checked = field.value === value;
      else field.value = value;
    }
    // Setting values in code fires no "input" or "change" event, so handleChange does not do this.
    this.copyNestedPageValues();
  }

  /** Copies the values of nested pages into the form, no matter how the user has left those pages. */
  private copyNestedPageValues(): void {
    for (const control of this.findAll<HTMLInputElement>(".writeNestedPageSelection")) {
      // Skips unchecked radio buttons, because each of them would otherwise replace the value of
      // the chosen one.
      if (control.type !== "radio" || control.checked) showSelectedValue(control);
    }
  }
}
