import type { PushNotification } from "../../bridge/bridge.ts";
import { t } from "../../translations/translator.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { invalidateData } from "../page/request-context.ts";
import { getPageGlobals } from "../start/globals.ts";
import { sendPhoneAppEvent } from "./app-rating.ts";
import { RESUME_DELAY_MS } from "./device.ts";
import { disconnectAlertInformation } from "./offline-dialog.ts";

const ANALYTICS_DISPATCH_SECONDS = 30;
const OPEN_BUTTON_NUMBER = 2;

/** Returns the page that a notification opens. The push service uses two formats. */
export function getNotificationTarget({ additionalData = {} }: PushNotification): { page: string; route: string } {
  const target =
    additionalData.custom_kiv_reason === undefined
      ? { page: additionalData.custom?.kiv?.forcePage, route: additionalData.custom?.kiv?.forceRoute }
      : { page: additionalData.custom_kiv_forcePage, route: additionalData.custom_kiv_forceRoute };
  return target.page ? { page: target.page, route: target.route || "" } : { page: "notifications", route: "" };
}

const OPEN_BUTTON_TEXT_KEYS_BY_PAGE: Record<string, string> = {
  delay: "Go To Delay",
  reservations: "Go To Appointments",
};

async function handleNotification(KIV: Kiv, notification: PushNotification): Promise<void> {
  const { page, route } = getNotificationTarget(notification);
  // Deletes the cached data, because the notification is about newer data.
  const refreshData = () => {
    for (const data of ["appointments", "documents"] as const) invalidateData(KIV, data);
  };
  if (Number(notification.additionalData?.foreground) !== 1) {
    setTimeout(() => {
      refreshData();
      KIV.changePage(page, route);
    }, RESUME_DELAY_MS);
    return;
  }
  refreshData();
  const pressedButton = await KIV.bridge.dialogs.confirm({
    message: notification.message ?? "",
    title: KIV.config.getInstanceConfig("title"),
    buttons: [t("OK"), t(OPEN_BUTTON_TEXT_KEYS_BY_PAGE[page] ?? "Go To Notifications")],
  });
  if (pressedButton === OPEN_BUTTON_NUMBER) KIV.changePage(page, route);
}

export function attachPushNotification(KIV: Kiv): void {
  KIV.bridge.push.register(
    { android: {}, ios: { alert: "true", badge: "true", sound: "true" } },
    {
      registration: ({ registrationId }) => void KIV.MAM._setDeviceAttribute("token", registrationId),
      notification: (notification) => handleNotification(KIV, notification),
    },
  );
}

function startAnalytics(KIV: Kiv): void {
  const tracker = getPageGlobals().customerConfig?.googleAnalytics;
  if (!tracker) return;
  KIV.bridge.analytics?.start(tracker, ANALYTICS_DISPATCH_SECONDS);
  KIV.bridge.analytics?.setAppVersion(String(KIV.config.get("version")));
}

function trackNetworkAndOfferReload(KIV: Kiv): void {
  KIV.bridge.on("online", () => {
    // Offers no reload if the page has a file field, because a reload would lose the chosen files.
    const canReload = !document.querySelector("input[type=file]");
    if (!KIV.state.networkReachability && canReload) disconnectAlertInformation(KIV, KIV.refreshKIV);
    KIV.state.networkReachability = true;
  });
  KIV.bridge.on("offline", () => {
    KIV.state.networkReachability = false;
  });
  // Checks the network after the app wakes up, because a sleeping app gets no network events. Otherwise the app would
  // still treat itself as offline.
  KIV.bridge.on("resume", () => {
    KIV.state.networkReachability = navigator.onLine;
  });
}

/** Starts everything that only works inside the phone app. */
export function startPhoneApp(KIV: Kiv): void {
  // Turns off the zoom by a double tap. Otherwise web views wait after each tap for a second one.
  document.body.style.touchAction = "manipulation";
  window.open = (url, target, options) =>
    KIV.bridge.inAppBrowser.open(String(url ?? ""), target, options) as unknown as Window;
  attachPushNotification(KIV);
  KIV.bridge.on("resume", KIV.MAM.resumeAppHandler);
  startAnalytics(KIV);
  KIV.bridge.on("back", (event) => event.preventDefault());
  trackNetworkAndOfferReload(KIV);
  KIV.bridge.on("resume", () => sendPhoneAppEvent(KIV, constants.APP_EVENT_RESUME_APP));
  KIV.bridge.on("pause", () => sendPhoneAppEvent(KIV, constants.APP_EVENT_CLOSE_APP));
  sendPhoneAppEvent(KIV, constants.APP_EVENT_ACCESS);
}
