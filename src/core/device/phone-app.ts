import type { PushNotification } from "../../bridge/bridge.ts";
import { t } from "../../phrases/translator.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { announceChange } from "../page/outcome.ts";
import { pageGlobals } from "../start/globals.ts";
import { reportAppEvent } from "./app-rating.ts";
import { WAKE_UP_MS } from "./device.ts";
import { disconnectAlertInformation } from "./offline-dialog.ts";

const ANALYTICS_DISPATCH_SECONDS = 30;
const SECOND_BUTTON = 2;

/** The page that a notification asks for, in either of the forms that the push service delivers. */
export function pushTarget({ additionalData = {} }: PushNotification): { page: string; route: string } {
  const asked =
    additionalData.custom_kiv_reason === undefined
      ? { page: additionalData.custom?.kiv?.forcePage, route: additionalData.custom?.kiv?.forceRoute }
      : { page: additionalData.custom_kiv_forcePage, route: additionalData.custom_kiv_forceRoute };
  return asked.page ? { page: asked.page, route: asked.route || "" } : { page: "notifications", route: "" };
}

const pushButtons: Record<string, string> = { delay: "Go To Delay", reservations: "Go To Appointments" };

async function onNotification(KIV: Kiv, notification: PushNotification): Promise<void> {
  const { page, route } = pushTarget(notification);
  // What is kept is older than the message.
  const drop = () => {
    for (const data of ["appointments", "documents"] as const) announceChange(KIV, data);
  };
  if (Number(notification.additionalData?.foreground) !== 1) {
    setTimeout(() => {
      drop();
      KIV.changePage(page, route);
    }, WAKE_UP_MS);
    return;
  }
  drop();
  const pressed = await KIV.bridge.dialogs.confirm({
    message: notification.message ?? "",
    title: KIV.config.getInstanceConfig("title"),
    buttons: [t("OK"), t(pushButtons[page] ?? "Go To Notifications")],
  });
  if (pressed === SECOND_BUTTON) KIV.changePage(page, route);
}

export function attachPushNotification(KIV: Kiv): void {
  KIV.bridge.push.register(
    { android: {}, ios: { alert: "true", badge: "true", sound: "true" } },
    {
      registration: ({ registrationId }) => void KIV.MAM._setDeviceAttribute("token", registrationId),
      notification: (notification) => onNotification(KIV, notification),
    },
  );
}

function startAnalytics(KIV: Kiv): void {
  const tracker = pageGlobals().customerConfig?.googleAnalytics;
  if (!tracker) return;
  KIV.bridge.analytics?.start(tracker, ANALYTICS_DISPATCH_SECONDS);
  KIV.bridge.analytics?.setAppVersion(String(KIV.config.get("version")));
}

function followNetwork(KIV: Kiv): void {
  KIV.bridge.on("online", () => {
    // A form may hold files, which no new start brings back.
    const mayReload = !document.querySelector("input[type=file]");
    if (!KIV.state.networkReachability && mayReload) disconnectAlertInformation(KIV, KIV.refreshKIV);
    KIV.state.networkReachability = true;
  });
  KIV.bridge.on("offline", () => {
    KIV.state.networkReachability = false;
  });
  // A sleeping app hears nothing of the network, and would go on refusing every page as offline.
  KIV.bridge.on("resume", () => {
    KIV.state.networkReachability = navigator.onLine;
  });
}

/** What the app does inside the phone shell, and no browser has a use for. */
export function startPhoneApp(KIV: Kiv): void {
  // Web views otherwise wait after each tap for a second one.
  document.body.style.touchAction = "manipulation";
  window.open = (address, target, options) =>
    KIV.bridge.inAppBrowser.open(String(address ?? ""), target, options) as unknown as Window;
  attachPushNotification(KIV);
  KIV.bridge.on("resume", KIV.MAM.resumeAppHandler);
  startAnalytics(KIV);
  KIV.bridge.on("back", (event) => event.preventDefault());
  followNetwork(KIV);
  KIV.bridge.on("resume", () => reportAppEvent(KIV, constants.APP_EVENT_RESUME_APP));
  KIV.bridge.on("pause", () => reportAppEvent(KIV, constants.APP_EVENT_CLOSE_APP));
  reportAppEvent(KIV, constants.APP_EVENT_ACCESS);
}
