/*
 * Keeps a count of opened appointments in permanent storage and shows the rating dialog when the
 * count reaches the limit. The answer writes the count again, which decides whether the dialog can
 * come back for the same app version.
 */
import { t } from "../../translations/translator.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { getPageGlobals } from "../start/globals.ts";
import { sendPhoneAppEvent } from "./app-rating.ts";

const APPOINTMENT_VIEWS_BEFORE_PROMPT = 3;
const PROMPT_DELAY_MS = 3000;

/** Counts how often the patient opens an appointment, and asks for a rating at the third time. */
export function countViewAndAskForRating(KIV: Kiv): void {
  const { permanentLocalStorage: store } = KIV;

  const askForRating = async (ios: string, android: string) => {
    const choice = await KIV.bridge.rating?.ask({
      title: t("App Rating Title"),
      message: t("App Rating Description"),
      rateButton: t("App Rating Rate Button"),
      laterButton: t("App Alert Not Now"),
      neverButton: t("App Alert Dismiss Forever"),
      stores: { ios, android: `market://details?id=${android}` },
    });
    if (choice === "rate") sendPhoneAppEvent(KIV, constants.APP_EVENT_SHOW_RATING_VOTE);
    if (choice === "later") {
      // Starts over, so the dialog returns after three more views.
      store.set("AppRateCounter", 0);
      sendPhoneAppEvent(KIV, constants.APP_EVENT_SHOW_RATING_LATER);
    }
    if (choice === "never") {
      // Stores 4, so the next view makes 5 and the count no longer meets the limit of 3 until a
      // new version resets it.
      store.set("AppRateCounter", APPOINTMENT_VIEWS_BEFORE_PROMPT + 1);
      sendPhoneAppEvent(KIV, constants.APP_EVENT_SHOW_RATING_CANCEL);
    }
  };

  const { appRating_iOS: ios, appRating_Android: android, appVersion } = getPageGlobals().customerConfig ?? {};
  const route = KIV.getCurrentRoute() ?? "";
  const isAppointment = route.includes("reservations") && route.includes("print");
  if (!KIV.config.isSettingOn("enableAppRating") || !ios || !android || !isAppointment) return;

  // A new app version clears the count, also after "never".
  if (store.get("AppRateVersion") !== appVersion) {
    store.set({ AppRateVersion: appVersion, AppRateCounter: 0 });
  }
  const views = (store.get("AppRateCounter") ?? 0) + 1;
  store.set("AppRateCounter", views);
  // Compares for equality, so a fourth view does not ask again after "rate", which leaves the
  // count at 3.
  if (views !== APPOINTMENT_VIEWS_BEFORE_PROMPT || !KIV.bridge.rating) return;
  setTimeout(() => askForRating(ios, android), PROMPT_DELAY_MS);
  sendPhoneAppEvent(KIV, constants.APP_EVENT_SHOW_RATING);
}
