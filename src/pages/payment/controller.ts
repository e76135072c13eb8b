import type { Digits, Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { reloadPage } from "../../core/navigation/leave-page.ts";
import { showFailedPage } from "../../core/navigation/page-problem.ts";
import { forgetChange } from "../../core/page/ledger.ts";
import { awaitOutcome, dropAnswers } from "../../core/page/outcome.ts";
import { t } from "../../phrases/translator.ts";
import { aboutVisit } from "../../records/about-visit.ts";
import { keepForItsPerson } from "../../records/link-of-other.ts";
import { takeProviderEnd } from "../../services/late-payment.ts";
import { findUnderWay, isLeftToProvider, paymentKey } from "../../services/payments-under-way.ts";
import { empty } from "../../utilities/emptiness.ts";
import { noteSent } from "./after-leaving.ts";
import { watchBehindPage } from "./arriving.ts";
import { paymentMatter } from "./changes.ts";
import { POST_TO_PLATFORM, WAIT_FOR_PROVIDER } from "./contract.ts";
import { documentEnds } from "./ends/document.ts";
import type { EndsOf, PaymentEnds, ProviderEnd } from "./ends/ends.ts";
import { requestEnds } from "./ends/request.ts";
import { reservationEnds } from "./ends/reservation.ts";
import type { CardModel, PaymentKind } from "./model.ts";
import { getPaymentEntity, type OpenedPayment } from "./payment-model.ts";
import { RefusedEntity } from "./requests.ts";
import type { RunningPayment } from "./running-payment.ts";
import { saveUserPayment } from "./stored-card.ts";
import {
  findOut,
  isStillDue,
  leaveToProvider,
  rereadPayment,
  sendPayment,
  takeReport,
  tellOfProvider,
  waitForProvider,
} from "./taking-payment.ts";
import type { Pay } from "./view/pay-view.ts";

const endsOf: Record<PaymentKind, EndsOf> = {
  reservation: reservationEnds,
  document: documentEnds,
  request: requestEnds,
};

/** The page that was opened last; whatever an earlier one still waits for has no effect. */
let latest: symbol | undefined;

export const leavePaymentPage = (): void => {
  latest = undefined;
};

function tellFailure(KIV: Kiv, failure: unknown, isUnderWay: boolean): void {
  const isRefused = failure instanceof RefusedEntity;
  // The clinic has answered, so that the connection is not to blame.
  const texts = isRefused ? { title: t("Kiv Payment Refused Title"), text: t("Kiv Payment Refused Text") } : undefined;
  // The failed page takes the alerts of the page before away.
  showFailedPage(KIV, "payment", KIV.getCurrentRoute() ?? "payment", undefined, texts);
  const reason = isRefused ? failure.message : "";
  const ownText = isUnderWay ? t("Kiv Payment Unknown Text") : t("Kiv Payment Not Loaded");
  if (failure || isUnderWay) KIV.execute("KIV:alert", { type: "danger", msg: reason || ownText });
  if (isRefused) keepForItsPerson(KIV);
}

/**
 * Fetches what is to be paid and shows the page of its provider, unless it cannot be paid. `named` is an amount for
 * which the page is opened once more.
 */
export async function openPayment(
  KIV: Kiv,
  kind: PaymentKind,
  id: Id,
  userid?: Id | null,
  named?: Digits,
): Promise<void> {
  const opening = Symbol();
  latest = opening;
  const route = KIV.getCurrentRoute();
  const isLeft = () => latest !== opening || KIV.getCurrentRoute() !== route;

  KIV.TM.blockLoading();
  dropAnswers(KIV, "appointments");
  let opened: OpenedPayment;
  try {
    opened = await getPaymentEntity(KIV, id, userid, kind);
  } catch (failure) {
    KIV.log(failure);
    // An ended session has led to the sign-in page already.
    if (isLeft() || !KIV.isLoggedIn()) return;
    tellFailure(KIV, failure, findUnderWay(KIV, paymentKey(kind, id)) !== undefined);
    return;
  }
  const { response: entity, provider, payment_model } = opened;
  if (isLeft() || (provider && !payment_model)) return;
  const ends = endsOf[kind](KIV, entity, id, userid);
  takeProviderEnd(KIV, paymentKey(kind, id));
  if (ends.turnsAway(provider)) return;
  if (findUnderWay(KIV, paymentKey(kind, id))?.by === "paid") {
    ends.reported("success");
    return;
  }
  if (!provider || !payment_model) {
    tellFailure(KIV, new RefusedEntity(t("Kiv Payment Provider Error")), false);
    return;
  }
  const amounts = [payment_model.amount, named ?? payment_model.amount];
  showProvider(KIV, { response: entity, provider, payment_model }, { kind, id, userid, amounts }, ends, isLeft);
}

function showProvider(
  KIV: Kiv,
  {
    response: entity,
    provider,
    payment_model,
  }: Required<{ [Name in keyof OpenedPayment]: NonNullable<OpenedPayment[Name]> }>,
  { kind, id, userid, amounts }: Pick<RunningPayment, "kind" | "id" | "userid" | "amounts">,
  ends: PaymentEnds,
  isLeft: () => boolean,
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
  const key = paymentKey(kind, id);
  const about = aboutVisit(
    KIV,
    kind === "reservation" ? entity : { ...entity, activityTitle: payment_model.item_name },
  );
  const matter = paymentMatter(key);
  const outcome = awaitOutcome(KIV, { about, matter, isShown: () => !view.isDestroyed && !isLeft() });
  const payment: RunningPayment = {
    kind,
    id,
    userid,
    key,
    about,
    view,
    ends,
    provider: ProviderUtilities,
    amounts,
    reopen: (amount) => openPayment(KIV, kind, id, userid, amount),
    outcome,
    isOver: () => !outcome.isHere(),
  };

  view.isStillDue = () => isStillDue(KIV, payment);
  view.on("reloadView", () => {
    if (kind === "reservation") KIV.trigger("payment:pay", id, userid);
  });
  view.on("form:submit", (data: Record<string, unknown>) => {
    const way = ProviderUtilities.rightSubmitMethod(KIV, data);
    if (way === WAIT_FOR_PROVIDER) waitForProvider(KIV, payment);
    else if (way === POST_TO_PLATFORM) sendPayment(KIV, payment, data);
    else watchBehindPage(KIV, payment);
  });
  view.on("form:submit:card", (card: CardModel) =>
    saveUserPayment(KIV, { ...card, payment_item: itemOf[kind] }, payment),
  );
  view.on("form:iframe:submit", (end: ProviderEnd) => takeReport(KIV, payment, end));
  view.on("paymentCondition:confirm", () => view.startRightPaymentMethod());
  view.on("payment:handOver", () => leaveToProvider(KIV, payment));
  view.on("destroy", () => noteSent(KIV, payment));
  reopenOnReturn(view);

  KIV.mainRegion.show(view, () => rereadPayment(KIV, payment));
  // This page asks the platform by itself.
  forgetChange(KIV, matter);
  const before = findUnderWay(KIV, key);
  if (before?.by === "sent" && view.progress.advance("reopen")) {
    payment.attempt = before.at;
    findOut(KIV, payment, before.at);
    return;
  }
  if (before && isLeftToProvider(before)) {
    tellOfProvider(KIV, payment, before);
  } else if (!empty(entity.payment_legacy_message)) {
    KIV.execute("KIV:alert", { type: "warning", msg: entity.payment_legacy_message ?? "" });
  }
  setTimeout(() => {
    if (!payment.isOver()) KIV.TM.unblockLoading();
  }, ProviderUtilities.delayPostExternalPayment());
}

const itemOf = { reservation: "reservation", document: "download", request: "request" } as const;

/** A browser may bring the page back as it was left, with the way to the provider still open on it. */
function reopenOnReturn(view: Pay): void {
  const reopen = ({ persisted }: PageTransitionEvent) => {
    if (persisted) reloadPage();
  };
  window.addEventListener("pageshow", reopen);
  view.on("destroy", () => window.removeEventListener("pageshow", reopen));
}
