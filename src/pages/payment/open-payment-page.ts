/*
 * Loads a record that can be paid, shows its provider's payment page, and passes the events of
 * that page to the functions that send, check or finish the payment. `openPaymentPage` does the
 * loading and turns away records that cannot be paid, then `showPaymentView` builds the view and
 * the context that the handlers share. A module-wide opening id lets an older opening notice that
 * it has been replaced. Attempts stored in the browser decide whether the page starts afresh or
 * continues to check an earlier payment.
 */
import type { Kiv } from "../../core/kiv.ts";
import { showErrorPage } from "../../core/navigation/error-page.ts";
import { reloadPage } from "../../core/navigation/leave-page.ts";
import { untrackChange } from "../../core/page/change-tracker.ts";
import { clearCachedResponses, createRequestContext } from "../../core/page/request-context.ts";
import type { Id, NumericValue } from "../../core/platform-data.ts";
import { getAppointmentNameWithTime } from "../../records/appointment-name.ts";
import { reopenLinkAfterUserSwitch } from "../../records/link-for-other-user.ts";
import { savePaymentResultFromUrl } from "../../services/payment-result.ts";
import { buildPaymentKey, findPendingPayment, isPossiblyPaidAtProvider } from "../../services/pending-payments.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { getPaymentChangeSubject } from "./changes.ts";
import { completePaymentWhenFound } from "./complete-payment.ts";
import { saveOrDeletePaymentChange } from "./notify-after-leaving.ts";
import type { PaymentContext } from "./payment-context.ts";
import { getPaymentEntity, type LoadedPayment } from "./payment-model.ts";
import type { CardToStore, PaymentKind } from "./payment-types.ts";
import {
  checkStillPayable,
  checkUnknownPayment,
  handleProviderResult,
  refreshPaymentOrRedirect,
  saveProviderAttempt,
  sendPayment,
  waitForPaymentAtProvider,
  warnAndPollProviderAttempt,
} from "./process-payment.ts";
import { POST_TO_PLATFORM, WAIT_FOR_PROVIDER } from "./provider-contract.ts";
import { RecordRefusedError } from "./requests.ts";
import { createDocumentResultHandlers } from "./result-handlers/document.ts";
import { createRequestResultHandlers } from "./result-handlers/request.ts";
import { createReservationResultHandlers } from "./result-handlers/reservation.ts";
import type { CreateResultHandlers, PaymentResultHandlers, ProviderResult } from "./result-handlers/result-handlers.ts";
import { saveUserPayment } from "./save-user-payment.ts";
import type { Pay } from "./view/pay-view.ts";

/**
 * The `Record` type makes the compiler demand a factory for each new payment kind.
 */
const RESULT_HANDLER_FACTORIES: Record<PaymentKind, CreateResultHandlers> = {
  reservation: createReservationResultHandlers,
  document: createDocumentResultHandlers,
  request: createRequestResultHandlers,
};

/** Identifies the payment page that was opened most recently. Responses for earlier pages are ignored. */
let latestOpeningId: symbol | undefined;

/**
 * No opening has the id undefined, so `isPageLeft` becomes true for any opening that is still
 * running.
 */
export const markPaymentPageAsLeft = (): void => {
  latestOpeningId = undefined;
};

/**
 * Chooses the alert in this order: the clinic's own reason, the text for an unknown result if an
 * attempt is stored, and the text for a page that was not loaded. A patient who may have paid must
 * not read only that loading failed.
 */
function showLoadError(KIV: Kiv, error: unknown, isPaymentPending: boolean): void {
  const isRefusedByClinic = error instanceof RecordRefusedError;
  // Explains that the clinic has refused the payment. The default text would mention a missing connection.
  const texts = isRefusedByClinic
    ? { title: t("Kiv Payment Refused Title"), text: t("Kiv Payment Refused Text") }
    : undefined;
  // Shows the error page before the alert, because opening the page clears all alerts.
  showErrorPage(KIV, "payment", KIV.getCurrentRoute() ?? "payment", undefined, texts);
  const reason = isRefusedByClinic ? error.message : "";
  const defaultText = isPaymentPending ? t("Kiv Payment Unknown Text") : t("Kiv Payment Not Loaded");
  if (error || isPaymentPending) KIV.execute("KIV:alert", { type: "danger", msg: reason || defaultText });
  if (isRefusedByClinic) reopenLinkAfterUserSwitch(KIV);
}

/**
 * Fetches the record and shows its provider's payment page. Opens another page if the record cannot be paid.
 * `newAmount` is set when the page opens again because the price has changed.
 */
export async function openPaymentPage(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  userid?: Id | null,
  newAmount?: NumericValue,
): Promise<void> {
  // A symbol is unique, so two openings of the same route can be told apart, for example when the
  // page reopens with a new price.
  const openingId = Symbol();
  latestOpeningId = openingId;
  const route = KIV.getCurrentRoute();
  const isPageLeft = () => latestOpeningId !== openingId || KIV.getCurrentRoute() !== route;

  KIV.TM.blockLoading();
  // Has to come before the fetch, so that a cached response cannot supply an outdated price or
  // status.
  clearCachedResponses(KIV, "appointments");
  let loadedPayment: LoadedPayment;
  try {
    loadedPayment = await getPaymentEntity(KIV, id, userid, kind);
  } catch (error) {
    KIV.log(error);
    // Shows no error if the user has left the page or the session has ended. After the end of a session, the sign-in
    // page is open.
    if (isPageLeft() || !KIV.isLoggedIn()) return;
    showLoadError(KIV, error, findPendingPayment(KIV, buildPaymentKey(kind, id)) !== undefined);
    return;
  }
  const { response: entity, provider, payment_model } = loadedPayment;
  // A provider without a payment model ends the opening here without a message. A missing provider
  // does not, because the record may still lead to another page or turn out to be paid.
  if (isPageLeft() || (provider && !payment_model)) return;
  const resultHandlers = RESULT_HANDLER_FACTORIES[kind](KIV, entity, id, userid);
  savePaymentResultFromUrl(KIV, buildPaymentKey(kind, id));
  if (resultHandlers.redirectIfNotPayable(provider)) return;
  // The record can still count as payable although this browser has stored the payment as paid.
  // Showing the success here keeps the patient from paying twice.
  if (findPendingPayment(KIV, buildPaymentKey(kind, id))?.step === "paid") {
    resultHandlers.onProviderResult("success");
    return;
  }
  // Only a missing provider gets this far. The refusal error makes `showLoadError` use the texts
  // for a refused payment, and the check also narrows the types for the call below.
  if (!provider || !payment_model) {
    showLoadError(KIV, new RecordRefusedError(t("Kiv Payment Provider Error")), false);
    return;
  }
  // If the model says 40 and the page reopened because of a price of 45, this is [40, 45]. On a
  // first opening it is [40, 40].
  const acceptedAmounts = [payment_model.amount, newAmount ?? payment_model.amount];
  showPaymentView(
    KIV,
    { response: entity, provider, payment_model },
    { kind, id, userid, acceptedAmounts },
    resultHandlers,
    isPageLeft,
  );
}

/**
 * Creates the view first, because the context refers to it, then registers the handlers, and shows
 * the view last, so that no event of the shown page is missed.
 */
function showPaymentView(
  KIV: Kiv,
  {
    response: entity,
    provider,
    payment_model,
  }: Required<{ [Name in keyof LoadedPayment]: NonNullable<LoadedPayment[Name]> }>,
  { kind, id, userid, acceptedAmounts }: Pick<PaymentContext, "kind" | "id" | "userid" | "acceptedAmounts">,
  resultHandlers: PaymentResultHandlers,
  isPageLeft: () => boolean,
): void {
  const { ProviderView, ProviderUtilities } = provider;
  const view = new ProviderView.View(KIV, {
    payment_model,
    model: entity,
    userid,
    entityId: id,
    isCompletePayment: true,
    type: kind,
  });
  const key = buildPaymentKey(kind, id);
  // Documents and requests use the payment's item name in place of an activity title.
  const subjectName = getAppointmentNameWithTime(
    KIV,
    kind === "reservation" ? entity : { ...entity, activityTitle: payment_model.item_name },
  );
  const subject = getPaymentChangeSubject(key);
  const requestContext = createRequestContext(KIV, {
    subjectName,
    subject,
    isShown: () => !view.isDestroyed && !isPageLeft(),
  });
  const payment: PaymentContext = {
    kind,
    id,
    userid,
    key,
    subjectName,
    view,
    resultHandlers,
    provider: ProviderUtilities,
    acceptedAmounts,
    // Starts a new opening, after which this one counts as left and its late responses are
    // ignored.
    reopenPage: (amount) => openPaymentPage(KIV, kind, id, userid, amount),
    requestContext,
    isPageLeft: () => !requestContext.isStillOnPage(),
  };

  view.checkStillPayable = () => checkStillPayable(KIV, payment);
  // Does nothing for documents and requests, because "payment:pay" opens only appointments.
  view.on("reloadView", () => {
    if (kind === "reservation") KIV.trigger("payment:pay", id, userid);
  });
  view.on("form:submit", (data: Record<string, unknown>) => {
    // The provider chooses who finishes the payment: wait for the provider, send the form to the
    // platform, or, for any other value, look for the payment until it is found.
    const submitMethod = ProviderUtilities.rightSubmitMethod(KIV, data);
    if (submitMethod === WAIT_FOR_PROVIDER) waitForPaymentAtProvider(KIV, payment);
    else if (submitMethod === POST_TO_PLATFORM) sendPayment(KIV, payment, data);
    else completePaymentWhenFound(KIV, payment);
  });
  view.on("form:submit:card", (card: CardToStore) =>
    saveUserPayment(KIV, { ...card, payment_item: PAYMENT_ITEM_BY_KIND[kind] }, payment),
  );
  view.on("form:iframe:submit", (result: ProviderResult) => handleProviderResult(KIV, payment, result));
  view.on("paymentCondition:confirm", () => view.startRightPaymentMethod());
  // Stores the attempt at the handover, so that a later opening can find it after the patient has
  // been on the provider's page.
  view.on("payment:handOver", () => saveProviderAttempt(KIV, payment));
  view.on("destroy", () => saveOrDeletePaymentChange(KIV, payment));
  reloadWhenRestoredFromCache(view);

  KIV.mainRegion.show(view, () => refreshPaymentOrRedirect(KIV, payment));
  // Stops the change tracker, because this page now checks the payment.
  untrackChange(KIV, subject);
  const previousAttempt = findPendingPayment(KIV, key);
  // Continues an attempt that was sent without a known result. If the view's progress does not
  // allow this step, the page goes on as usual below.
  if (previousAttempt?.step === "sent" && view.progress.advance("reopen")) {
    // Takes over the original start time, because `saveOrDeletePaymentChange` compares it with the
    // stored attempt. With another time, it would delete the saved change although the result is
    // still unknown.
    payment.attemptStartedAt = previousAttempt.startedAt;
    checkUnknownPayment(KIV, payment, previousAttempt.startedAt);
    return;
  }
  // The warning about a possible payment takes precedence over the record's own message, so only
  // one of them is shown.
  if (previousAttempt && isPossiblyPaidAtProvider(previousAttempt)) {
    warnAndPollProviderAttempt(KIV, payment, previousAttempt);
  } else if (!empty(entity.payment_legacy_message)) {
    KIV.execute("KIV:alert", { type: "warning", msg: entity.payment_legacy_message ?? "" });
  }
  // The provider sets how long the loading mask stays. If the patient has left by then, the mask
  // is not touched, because it may belong to the next page.
  setTimeout(() => {
    if (!payment.isPageLeft()) KIV.TM.unblockLoading();
  }, ProviderUtilities.delayPostExternalPayment());
}

/**
 * Documents are called "download" here. The handler above can use this constant before its
 * declaration, because it reads it only when a card is submitted.
 */
const PAYMENT_ITEM_BY_KIND = { reservation: "reservation", document: "download", request: "request" } as const;

/**
 * Reloads the payment page if the browser restores it from its cache, for example after "back". Otherwise the page
 * would look as it did when the patient left for the provider's page.
 */
function reloadWhenRestoredFromCache(view: Pay): void {
  // The event also fires after a normal load, but `persisted` is true only for a page from the
  // cache. Without the check, each load would cause another.
  const reloadIfRestored = ({ persisted }: PageTransitionEvent) => {
    if (persisted) reloadPage();
  };
  window.addEventListener("pageshow", reloadIfRestored);
  // Needs the same function object that was added. A listener left behind would act for a view
  // that no longer exists.
  view.on("destroy", () => window.removeEventListener("pageshow", reloadIfRestored));
}
