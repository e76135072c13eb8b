import type { DeviceData, PushNotification } from "../../bridge/bridge.ts";
import { t } from "../../phrases/translator.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { empty } from "../../utilities/emptiness.ts";
import { constants } from "../constants.ts";
import type { Kiv } from "../kiv.ts";
import { reloadPage } from "../navigation/leave-page.ts";
import type { ContactArea } from "../page/contact-panel.ts";
import { pageGlobals } from "../start/globals.ts";
import { reportAppEvent } from "./app-rating.ts";
import { disconnectAlertInformation } from "./offline-dialog.ts";

export { type RatingMembers, ratingMembers } from "./app-rating.ts";

type DeviceProperty = keyof DeviceData;

/** `device_model`, `device_uuid` … as the platform takes them; null when the device does not tell. */
export type DeviceDatas = { [Name in DeviceProperty as `device_${Name}`]?: string | null };

export interface DeviceModule {
  init(options?: unknown): void;
  initCheckinBanner(): Promise<void>;
  getDeviceObject(): DeviceData | undefined;
  deviceKeyExist(name: DeviceProperty): string | undefined;
  getDeviceData(name: DeviceProperty): string | null;
  getDeviceDatas(names: DeviceProperty[]): DeviceDatas;
  attachPushNotification(): void;
  resumeAppHandler(): void;
  resumeRedirect(): void;
  _setDeviceAttribute(name: DeviceProperty, value: string): DeviceData | null;
  /** Shows the contact panel in the page's place, or puts the page back. */
  showContactus(areas: ContactArea[]): Promise<void>;
  startContactus(): Promise<void>;
}

/** What the platform is told of the device. */
export const deviceProperties: DeviceProperty[] = ["model", "platform", "uuid", "version", "token"];
const ANALYTICS_DISPATCH_SECONDS = 30;
/** Right after coming to the front a phone still drops page changes. */
const WAKE_UP_MS = 300;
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

export function deviceModule(KIV: Kiv): DeviceModule {
  const getDeviceObject = () => KIV.bridge.device;
  const deviceKeyExist = (name: DeviceProperty) => getDeviceObject()?.[name];
  const getDeviceData = (name: DeviceProperty) => deviceKeyExist(name) || null;
  const getDeviceDatas = (names: DeviceProperty[]): DeviceDatas =>
    Object.fromEntries(names.map((name) => [`device_${name}`, getDeviceData(name)]));

  const _setDeviceAttribute = (name: DeviceProperty, value: string) => {
    const device = getDeviceObject();
    if (!device || device[name]) return null;
    device[name] = value;
    if (KIV.isLoggedIn()) KIV.getLoggedUser().updateDeviceDatas(getDeviceDatas(deviceProperties));
    return device;
  };

  const onNotification = async (notification: PushNotification) => {
    const { page, route } = pushTarget(notification);
    if (Number(notification.additionalData?.foreground) !== 1) {
      setTimeout(() => KIV.changePage(page, route), WAKE_UP_MS);
      return;
    }
    const pressed = await KIV.bridge.dialogs.confirm({
      message: notification.message ?? "",
      title: KIV.config.getInstanceConfig("title"),
      buttons: [t("OK"), t(pushButtons[page] ?? "Go To Notifications")],
    });
    if (pressed === SECOND_BUTTON) KIV.changePage(page, route);
  };

  const attachPushNotification = () =>
    KIV.bridge.push.register(
      { android: {}, ios: { alert: "true", badge: "true", sound: "true" } },
      {
        registration: ({ registrationId }) => void _setDeviceAttribute("token", registrationId),
        notification: onNotification,
      },
    );

  const resumeRedirect = () => {
    if (!KIV.localStorage.has("paymentAnchor")) return;
    KIV.localStorage.unset("paymentAnchor");
    if (KIV.getCurrentPage() === "reservations") reloadPage();
    else KIV.changePage("reservations");
  };
  const resumeAppHandler = () => void setTimeout(resumeRedirect, WAKE_UP_MS);

  const startAnalytics = () => {
    const tracker = pageGlobals().customerConfig?.googleAnalytics;
    if (!tracker) return;
    KIV.bridge.analytics?.start(tracker, ANALYTICS_DISPATCH_SECONDS);
    KIV.bridge.analytics?.setAppVersion(String(KIV.config.get("version")));
  };

  const followNetwork = () => {
    KIV.bridge.on("online", () => {
      if (!KIV.state.networkReachability) disconnectAlertInformation(KIV, reloadPage);
      KIV.state.networkReachability = true;
    });
    KIV.bridge.on("offline", () => {
      KIV.state.networkReachability = false;
    });
    // A sleeping app hears nothing of the network, and would go on refusing every page as offline.
    KIV.bridge.on("resume", () => {
      KIV.state.networkReachability = navigator.onLine;
    });
  };

  return {
    getDeviceObject,
    deviceKeyExist,
    getDeviceData,
    getDeviceDatas,
    _setDeviceAttribute,
    attachPushNotification,
    resumeAppHandler,
    resumeRedirect,

    init() {
      if (!isMobileApp(true)) return;
      // Web views otherwise wait after each tap for a second one.
      document.body.style.touchAction = "manipulation";
      window.open = (address, target, options) =>
        KIV.bridge.inAppBrowser.open(String(address ?? ""), target, options) as unknown as Window;
      attachPushNotification();
      KIV.bridge.on("resume", resumeAppHandler);
      startAnalytics();
      KIV.bridge.on("back", (event) => event.preventDefault());
      followNetwork();
      KIV.bridge.on("resume", () => reportAppEvent(KIV, constants.APP_EVENT_RESUME_APP));
      KIV.bridge.on("pause", () => reportAppEvent(KIV, constants.APP_EVENT_CLOSE_APP));
      reportAppEvent(KIV, constants.APP_EVENT_ACCESS);
    },

    async initCheckinBanner() {
      const isPatient = KIV.isLoggedIn() && !KIV.isAdminLoggedIn();
      if (empty(KIV.config.getInstanceConfig("doMobileCheckInByLocation")) || !isPatient) return;
      try {
        const [{ checkinBanner }] = await Promise.all([
          import("./checkin-banner.ts"),
          import("../../shell/dialogs/index.ts"),
        ]);
        const banner = checkinBanner(KIV);
        const sessionid = KIV.getSessionid();
        const offer = await banner.init();
        // The position can take long, and by then the phone may be in other hands.
        if (KIV.getSessionid() === sessionid) banner.run(offer);
      } catch (failure) {
        // An offer that nobody asked for: when it cannot be made, the patient is not troubled with it.
        KIV.log(failure);
      }
    },

    async showContactus(areas) {
      const { toggleContactPanel } = await import("../page/contact-panel.ts");
      toggleContactPanel(KIV, areas);
    },

    async startContactus() {
      const opener = document.activeElement;
      const { toggleContactPanel, fetchAreas } = await import("../page/contact-panel.ts");
      KIV.TM.blockLoading();
      const areas = await fetchAreas(KIV);
      toggleContactPanel(KIV, areas, opener);
      KIV.loadingRegion.reset();
    },
  };
}
