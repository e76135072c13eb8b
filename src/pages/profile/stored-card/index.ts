import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import { t } from "../../../phrases/translator.ts";
import { storeCard, storedCard } from "../../../records/payment-cards.ts";
import { lookUpOwner } from "../../../records/user-requests.ts";
import type { View } from "../../../screen/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import { readVisit } from "../../../visit/visit.ts";
import type { CardModel, PaymentData } from "../../payment/index.ts";
import { reopenProfile } from "../parts.ts";
import type { Screen } from "../screen.ts";

/** Known to the platform, or of use to the provider's form only. */
const NOT_SENT = ["user_payment_info", "user_payment", "business", "public_key", "method"] as const;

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

/** The session of somebody who comes once knows only what they have typed. */
async function readCardSettings(KIV: Kiv): Promise<void> {
  if (!KIV.isOneTimeUser() || !empty(KIV.getLoggedUserDataField("user_payment_info"))) return;
  const own = await lookUpOwner(KIV);
  if (own) KIV.updateLoggedUserData({ user_payment_info: own.user_payment_info });
}

/** A booking that waits for the card is not lost without it. */
const leave = (KIV: Kiv, alert: AlertOptions) =>
  readVisit(KIV, "selected") === undefined ? reopenProfile(KIV, alert) : KIV.goToAnchorPage(alert);

export const paymentMethod: Screen<void> = async (KIV) => {
  await readCardSettings(KIV);
  const { loadProvider } = await import("../../payment/providers/index.ts");
  const payment_data = KIV.getLoggedUserDataField("user_payment_info")?.payment_data as PaymentData | undefined;
  const provider = await loadProvider(KIV, cardModel(KIV).method, payment_data);
  if (!provider) {
    return () => leave(KIV, { type: "danger", msg: t("Kiv Stored Card Unavailable") });
  }

  const { ProviderView, ProviderUtilities } = provider;
  let view: View;
  const cardForm = (): View => {
    const info = KIV.getLoggedUserDataField("user_payment_info") ?? {};
    const payment_model = ProviderUtilities.completeProfilePaymentModel(cardModel(KIV), info);
    view = new ProviderView.View(KIV, { payment_model, userid: KIV.getLoggedUserId() });
    view.on("form:submit:card", (card: CardModel) => void save(card));
    view.on("card:removed", (alert: AlertOptions) => leave(KIV, alert));
    return view;
  };

  const save = (card: CardModel) =>
    storeCard(KIV, omitKeys(card, NOT_SENT), {
      about: t("Kiv Profile Payment Card"),
      isShown: () => !view.isDestroyed,
      show({ state }, alert, outcome) {
        if (state === "made" && readVisit(KIV, "selected") !== undefined) {
          KIV.goToAnchorPage();
        } else if (state === "made") {
          KIV.trigger("profile:payment_method");
        } else {
          // What the provider has made of the card is good for one attempt only.
          KIV.mainRegion.show(cardForm(), "never ages");
          outcome.tell(alert);
        }
      },
    });

  KIV.trigger("showBack", false);
  KIV.trigger("showBack", true);
  return [cardForm(), "never ages"];
};
