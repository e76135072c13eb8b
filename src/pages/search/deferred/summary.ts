import { isOffline } from "../../../core/device/offline-dialog.ts";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import { User } from "../../../records/user.ts";
import type { DeferredObject } from "../../../services/deferred.ts";
import { askedFields, type FieldKeys } from "../../../shell/custom-fields/field-settings.ts";
import { addBookingFields } from "../../../shell/custom-fields/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { wholeOrZero } from "../../../utilities/numbers.ts";
import { writtenPhone } from "../../../utilities/person-data.ts";
import { findAnswers, forgetAnswers, keepAnswers, withoutOwnContacts } from "../../../visit/deferred/kept-answers.ts";
import { personAskedFor } from "../../../visit/deferred/person.ts";
import {
  alertOf,
  goOnAfterRequest,
  type Outcome,
  relativeFields,
  sendRequest,
  submitFilledIn,
  tellOutcome,
  tellUnanswered,
  titlesOf,
} from "../../../visit/deferred/sending.ts";
import { untilSent } from "../../../visit/deferred/until-sent.ts";
import { changeVisit, readVisit } from "../../../visit/visit.ts";
import { type Answers, SummaryDeferred } from "./summary-view.ts";

const prescriptionFields = [
  "prescription_code",
  "prescription_doctor",
  "prescription_priority",
  "prescription_summary",
] as const;

/** The clinic's own questions, and how the patient wants to be reached. */
function answersToSend(KIV: Kiv, request: DeferredObject, form: Answers): Record<string, unknown> {
  const questions = askedFields(KIV, request.res_custom_policy as FieldKeys).map(({ key }) => key);
  const answered = questions.filter((key) => form[key] !== undefined).map((key) => [key, form[key]]);
  const asked = KIV.config.getInstanceConfig("addReservationAdditionalFields");
  return {
    ...Object.fromEntries(answered),
    ...(form.communication_phone !== undefined && {
      communication_phone: wholeOrZero(asked?.communicationPhone),
      phone: writtenPhone(form.communication_phone, KIV.config.getInstanceConfig("defaultPrefix")),
    }),
    ...(form.communication_email !== undefined && {
      communication_email: wholeOrZero(asked?.communicationEmail),
      email: form.communication_email,
    }),
  };
}

const encoded = (fields: Answers): Answers =>
  Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, encodeURIComponent(value)]));

/** The patient's request to be called back, before it is sent. */
export async function summaryRequest(KIV: Kiv, parameters: { userid?: Id } | null): Promise<void> {
  const request = readVisit(KIV, "request");
  if (!request) {
    KIV.changePage("search", null, { replace: true });
    return;
  }
  if (!KIV.isLoggedIn()) {
    KIV.changePage("login", null, { anchor: { page: "search", route: KIV.getCurrentRoute() } });
    return;
  }
  if (KIV.isAdminLoggedIn()) {
    // Only that page can ask staff for a patient.
    KIV.changePage("availabilities", "deferred", { replace: true });
    return;
  }
  const opened = KIV.getCurrentRoute();
  const kept = findAnswers(KIV, request);
  const wanted = parameters?.userid ?? kept?.requestedFor ?? (await personAskedFor(KIV, request));
  if (KIV.getCurrentRoute() !== opened) return;

  const TM = addBookingFields(KIV);
  const route = opened?.replace(/\/user\/[^/]*$/, "") ?? "";
  const ownerid = KIV.getLoggedUserId();
  const familyWith = (chosen: Id | undefined) => {
    const family = User.getReservationUsersByPatient(KIV, chosen);
    // Only the patient can tell whose the prescription is.
    if (chosen === undefined) for (const person of Object.values(family)) person.selected = false;
    return family;
  };
  let people = familyWith(wanted);
  let requestedFor: Id | undefined = User.getSelectedReservationUserid(people);
  let isUnanswered = kept?.isUnanswered;
  let isAnsweredBefore = kept && (kept.isAnsweredBefore || String(kept.requestedFor) !== String(requestedFor));
  let attempt = 0;
  let isSending = false;
  /** The clinic may have a part of the request already. */
  let unsent: DeferredObject = request;

  const view = new SummaryDeferred(KIV, {
    deferredObject: { ...request, activityTitle: titlesOf(request) },
    reservationUsers: people,
    answers: kept?.answers,
  });
  const keep = (form: Answers) => {
    const answers = withoutOwnContacts(KIV, form);
    const { activityid } = request;
    const work = Object.values(answers).some(Boolean) ? ({ kind: "request", route } as const) : undefined;
    keepAnswers(KIV, { activityid, requestedFor, answers, isUnanswered, isAnsweredBefore, work }, ownerid);
  };
  const keepRequest = (answers: Answers) => {
    changeVisit(KIV, { request: unsent }, ownerid);
    keep(answers);
  };
  const forget = () => {
    changeVisit(KIV, { request: undefined });
    forgetAnswers(KIV);
  };

  const questions = request.res_custom_policy as FieldKeys;
  const isAnswered = (form: Answers) =>
    askedFields(KIV, questions).every(({ key, isCompulsory }) => !isCompulsory || form[key]?.trim());
  /** What was written before the person was changed may be about somebody else. */
  const showWhoseAnswers = (form: Answers) => {
    const names = [...askedFields(KIV, questions).map(({ key }) => key), ...prescriptionFields];
    isAnsweredBefore &&= names.some((name) => form[name]?.trim());
    const name = Object.values(people).find(({ id }) => String(id) === String(requestedFor))?.name;
    const answersNotice = isAnsweredBefore && name ? t("Kiv Answers Stay", [name]) : "";
    const question = t(empty(request.user_idnumber) ? "User is required." : "Kiv Book For Prescribed");
    view.showNotice("answers", requestedFor === undefined ? question : answersNotice);
  };
  /** Withdraws what was said above the form of a missing answer. */
  let onAnswers = (_: Answers) => {};
  const withdrawWhen = (isMended: (form: Answers) => boolean) => {
    const complaint = KIV.alertRegion.currentView;
    onAnswers = (form) => {
      if (KIV.alertRegion.currentView === complaint && isMended(form)) KIV.execute("KIV:clearAlert");
    };
  };

  const isValid = (form: Answers): boolean => {
    if (requestedFor === undefined) {
      KIV.execute("KIV:alert", { type: "danger", msg: t("User is required.") });
      return false;
    }
    if (TM.validateCustomReservationFields(questions)) {
      withdrawWhen(isAnswered);
      return false;
    }
    const errors = TM.validatePrescriptionFields(form);
    if (empty(errors)) return true;
    view.onFormDataInvalid(errors);
    withdrawWhen((answers) => empty(TM.validatePrescriptionFields(answers)));
    return false;
  };

  const goOn = (outcome: Outcome, form: Answers) => {
    if (outcome.kind === "sent") {
      goOnAfterRequest(KIV, alertOf(outcome), outcome.sender);
      return;
    }
    isSending = false;
    unsent = outcome.left ?? unsent;
    // Whoever has begun another request in the meantime goes on with that one, and nothing stays after a sign-out.
    if (!readVisit(KIV, "request", ownerid)) {
      isUnanswered ||= outcome.kind === "unanswered";
      keepRequest(form);
    }
    tellOutcome(KIV, outcome);
  };

  /** While the request is under way it is not stored: coming back must not send it again. */
  const submit = async (form: Answers) => {
    if (isSending) return;
    if (!isValid(form) || requestedFor === undefined || isOffline(KIV)) return;
    const person = requestedFor;
    // What is left empty may be known from the search.
    const prescription = prescriptionFields.filter((name) => form[name]).map((name) => [name, form[name]]);
    const answers = { ...answersToSend(KIV, request, form), ...Object.fromEntries(prescription) };
    attempt += 1;
    const current = attempt;

    if (empty(request.app_request_url)) {
      isSending = true;
      forget();
      const sending = sendRequest(KIV, unsent, { answers, requestedFor: person });
      goOn(await untilSent(sending, () => keepRequest(form), forget), form);
      return;
    }
    const relative = await relativeFields(KIV, person);
    if (!relative || view.isDestroyed || current !== attempt) return;
    isSending = true;
    forget();
    await submitFilledIn(KIV, unsent, {
      answers,
      requestedFor: person,
      formFields: encoded({ ...form, ...relative }),
    });
  };

  const showPayerDoubt = async () => {
    const person = Object.values(people).find(({ id }) => String(id) === String(requestedFor));
    const { insuranceid, insuranceTitle } = request;
    const payer = { insuranceid, title: String(insuranceTitle ?? ""), isChosen: true };
    const { payerDoubt } = await import("../../../visit/payer-doubt.ts");
    const doubt = await payerDoubt(KIV, person, payer);
    if (String(person?.id) === String(requestedFor)) view.showNotice("payer", doubt);
  };

  view.on("form:submit", (form: Answers) => void submit(form));
  view.on("form:changed", (form: Answers) => {
    showWhoseAnswers(form);
    keep(form);
    onAnswers(form);
  });
  view.on("user:selectByPatient", (id: Id) => {
    isAnsweredBefore ||= String(id) !== String(requestedFor);
    requestedFor = id;
    showWhoseAnswers(view.answers());
    keep(view.answers());
    showPayerDoubt().catch(KIV.log);
  });
  view.listenTo(KIV, "data:changed", (data) => {
    if (data !== "family") return;
    people = familyWith(requestedFor);
    // Nobody, when they were removed on another device.
    requestedFor = User.getSelectedReservationUserid(people);
    view.showPeople(people);
    showWhoseAnswers(view.answers());
  });
  view.on("addParent:click", () => {
    keep(view.answers());
    changeVisit(KIV, { request: unsent });
    KIV.changePage("profile", "profile/family/new", { anchor: { page: "search", route } });
  });
  KIV.mainRegion.show(view, "never ages");
  showWhoseAnswers(view.answers());
  showPayerDoubt().catch(KIV.log);
  KIV.trigger("showBack", true, () => view.changeSearch());
  if (parameters?.userid && requestedFor !== undefined) {
    // From now on the patient's own choice counts, also after a reload or a new sign-in.
    keep(view.answers());
    KIV.navigate(route, { replace: true, trigger: false });
  }
  if (isUnanswered) tellUnanswered(KIV, request, { requestedFor });
}
