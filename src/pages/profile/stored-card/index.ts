/*
 * Prepares the page on which a signed-in user stores or replaces a payment card. The session's
 * user data supply the provider's settings and the present card; from them the provider is loaded
 * and its form created. A submitted card goes through storePaymentCard, and the result leads to
 * the interrupted booking, to the card page again, or to a fresh form with the error. If no
 * provider can be loaded, the page gives back a function that leads the user away instead of a
 * view.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { AlertOptions } from "../../../core/page/commands.ts";
import type { View } from "../../../framework/index.ts";
import { getStoredPaymentCard, storePaymentCard } from "../../../records/payment-cards.ts";
import { fetchSignedInUser } from "../../../records/user-requests.ts";
import { getBookingDraft } from "../../../scheduling/booking-draft.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { omitKeys } from "../../../utilities/record-keys.ts";
import type { CardToStore, PaymentProviderSettings } from "../../payment/index.ts";
import type { CreateScreen } from "../open-screen.ts";
import { returnToProfileWithAlert } from "../profile-navigation.ts";

/** Fields that the platform knows already, or that only the provider's form needs. */
const CARD_FIELDS_NOT_SENT = ["user_payment_info", "user_payment", "business", "public_key", "method"] as const;

/** Returns the saved card and the provider's settings, with which the provider's form starts. */
function createInitialCardData(KIV: Kiv): CardToStore {
  const user = KIV.getLoggedUserData() ?? {};
  const { user_payment_info = {} } = user;
  const user_payment = getStoredPaymentCard(user);
  const payment_data = user_payment_info.payment_data as PaymentProviderSettings | null | undefined;
  // Without a stored card this is undefined, and spreading it below adds nothing. The card's id is
  // repeated at the top level because `user_payment` is removed before sending, while the id has
  // to reach the platform.
  const storedFields = user_payment && {
    user_payment: { ...user_payment, card_type: user_payment.card_type?.toLowerCase() },
    user_paymentid: user_payment.user_paymentid,
  };
  return {
    user_payment_info,
    method: String(user_payment_info.payment_method ?? ""),
    ...(payment_data && { business: payment_data.data_1 }),
    ...storedFields,
  };
}

/** Fetches the card settings of a one-time user, because the session only contains the data that the user has typed. */
async function fetchMissingCardSettings(KIV: Kiv): Promise<void> {
  // Other users, and one-time users whose settings are already in the session, cause no request.
  if (!KIV.isOneTimeUser() || !empty(KIV.getLoggedUserDataField("user_payment_info"))) return;
  const currentUser = await fetchSignedInUser(KIV);
  if (currentUser) KIV.updateLoggedUserData({ user_payment_info: currentUser.user_payment_info });
}

/** Returns to the interrupted booking, or to the profile. */
const leavePage = (KIV: Kiv, alert: AlertOptions) =>
  getBookingDraft(KIV, "interruptedBookingSlot") === undefined
    ? returnToProfileWithAlert(KIV, alert)
    : KIV.goToAnchorPage(alert);

export const paymentMethod: CreateScreen<void> = async (KIV) => {
  // Has to come first: the method and the provider's settings are read from the session just
  // below, and without them the method would be an empty text.
  await fetchMissingCardSettings(KIV);
  const { loadProvider } = await import("../../payment/providers/index.ts");
  const payment_data = KIV.getLoggedUserDataField("user_payment_info")?.payment_data as
    | PaymentProviderSettings
    | undefined;
  const provider = await loadProvider(KIV, createInitialCardData(KIV).method, payment_data);
  if (!provider) {
    // The way out is returned, not taken here, so that the caller decides whether to run it.
    return () => leavePage(KIV, { type: "danger", msg: t("Kiv Stored Card Unavailable") });
  }

  const { ProviderView, ProviderUtilities } = provider;
  // Holds the form created last. createCardForm replaces it after a refusal, and isShown below
  // reads it at the time of the call, so it refers to the form of the latest attempt.
  let view: View;
  const createCardForm = (): View => {
    const info = KIV.getLoggedUserDataField("user_payment_info") ?? {};
    // Reads the session anew for every form, so a form created after a refusal starts from the
    // current data and not from what was typed.
    const payment_model = ProviderUtilities.completeProfilePaymentModel(createInitialCardData(KIV), info);
    view = new ProviderView.View(KIV, { payment_model, userid: KIV.getLoggedUserId() });
    // saveCard is declared further down. That works because the handler runs only on a submit,
    // long after the constant has its value.
    view.on("form:submit:card", (card: CardToStore) => void saveCard(card));
    view.on("card:removed", (alert: AlertOptions) => leavePage(KIV, alert));
    return view;
  };

  const saveCard = (card: CardToStore) =>
    storePaymentCard(KIV, omitKeys(card, CARD_FIELDS_NOT_SENT), {
      subjectName: t("Kiv Profile Payment Card"),
      // Once the form is destroyed, for example because another view has replaced it, the card
      // page no longer counts as shown.
      isShown: () => !view.isDestroyed,
      show({ state }, alert, requestContext) {
        // An interrupted booking takes precedence over showing the card page again. Only the
        // presence of the draft counts, not its content.
        if (state === "made" && getBookingDraft(KIV, "interruptedBookingSlot") !== undefined) {
          KIV.goToAnchorPage();
        } else if (state === "made") {
          KIV.trigger("profile:payment_method");
        } else {
          // Creates a new form, because the provider's card token is valid for one attempt only.
          KIV.mainRegion.show(createCardForm(), "never ages");
          requestContext.notify(alert);
        }
      },
    });

  KIV.trigger("showBack", false);
  KIV.trigger("showBack", true);
  return [createCardForm(), "never ages"];
};
