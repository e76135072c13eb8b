import type { ResponseEnvelope } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import { NO_ANSWER } from "../../../core/requests/requests.ts";
import { t } from "../../../phrases/translator.ts";
import type { StoredPayment } from "../../../records/user.ts";
import { findNewCard } from "../../../records/user-requests.ts";
import type { View } from "../../../screen/index.ts";
import { readVisit } from "../../../visit/visit.ts";
import type { CardModel, PaymentData } from "../../payment/index.ts";
import type { Screen } from "../screen.ts";
import { storedCard } from "./card.ts";

/** Known to the platform, or of use to the provider's form only. */
const NOT_SENT = ["user_payment_info", "user_payment", "business", "public_key", "method"];

/** What the provider's card form starts from. */
function cardModel(KIV: Kiv): CardModel {
  const user = KIV.getLoggedUserData() ?? {};
  const { user_payment_info = {} } = user;
  const user_payment = storedCard(user);
  const payment_data = user_payment_info.payment_data as PaymentData | null | undefined;
  const stored = user_payment && {
    user_payment: { ...user_payment, card_type: user_payment.card_type?.toLowerCase() },
    user_paymentid: user_payment.user_paymentid,
  };
  return {
    user_payment_info,
    method: String(user_payment_info.payment_method ?? ""),
    ...(payment_data && { business: payment_data.data_1 }),
    ...stored,
  };
}

/** Nothing when the person has been told already why there is no answer. */
function storeCard(KIV: Kiv, card: CardModel, outcome: Outcome): Promise<ResponseEnvelope<StoredPayment> | undefined> {
  const data = Object.fromEntries(Object.entries(card).filter(([name]) => !NOT_SENT.includes(name)));
  const request = {
    searchPath: "user_payments",
    ajax: { options: { method: "POST" as const }, data },
    loading: { enabled: true },
    preventThrowException: true,
    outcome,
  };
  return KIV.ajaxRest<StoredPayment>(request).catch(() => undefined);
}

export const paymentMethod: Screen<void> = async (KIV) => {
  const { loadProvider } = await import("../../payment/providers/index.ts");
  const payment_data = KIV.getLoggedUserDataField("user_payment_info")?.payment_data as PaymentData | undefined;
  const provider = await loadProvider(KIV, cardModel(KIV).method, payment_data);
  if (!provider) {
    return () => {
      KIV.trigger("profile:edit");
      KIV.execute("KIV:alert", { type: "danger", msg: t("Kiv Stored Card Unavailable") });
    };
  }

  const { ProviderView, ProviderUtilities } = provider;
  const cardForm = (): View => {
    const info = KIV.getLoggedUserDataField("user_payment_info") ?? {};
    const payment_model = ProviderUtilities.completeProfilePaymentModel(cardModel(KIV), info);
    const view = new ProviderView.View(KIV, { payment_model, userid: KIV.getLoggedUserId() });
    view.on("form:submit:card", (card: CardModel) => void save(view, card));
    return view;
  };

  async function save(view: View, card: CardModel): Promise<void> {
    const userid = KIV.getLoggedUserId();
    const outcome = awaitOutcome(KIV, { about: t("Kiv Profile Payment Card") });
    const answer = await storeCard(KIV, card, outcome);
    const found = answer?.exception === NO_ANSWER ? await findNewCard(KIV) : undefined;
    const isStored = answer?.result === "OK" || found !== undefined;
    if (isStored && KIV.getLoggedUserId() === userid) {
      KIV.updateLoggedUserData({ user_payment: found ?? answer?.return });
    }
    if (!outcome.isHere() || view.isDestroyed) {
      if (isStored) outcome.tell({ type: "success", msg: t("Your request was processed successfully.") });
      else if (answer) outcome.tell({ type: "danger", msg: answer.msg });
      return;
    }
    if (!isStored) {
      // What the provider has made of the refused card is good for one attempt only.
      KIV.mainRegion.show(cardForm());
      if (answer) KIV.execute("KIV:alert", { type: "danger", msg: answer.msg });
    } else if (readVisit(KIV, "selected") !== undefined) {
      KIV.goToAnchorPage();
    } else {
      // What was said of the card before is no longer true.
      KIV.execute("KIV:clearAlert");
      KIV.trigger("profile:payment_method");
    }
  }

  KIV.trigger("showBack", false);
  KIV.trigger("showBack", true);
  return cardForm();
};
