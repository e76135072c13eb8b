import type { DeviceData } from "../../bridge/bridge.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import type { ContactArea } from "../page/contact-panel.ts";

export { type RatingMembers, ratingMembers } from "./app-rating.ts";

type DeviceProperty = keyof DeviceData;

/** `device_model`, `device_uuid` … as the platform takes them; null when the device does not tell. */
export type DeviceDatas = { [Name in DeviceProperty as `device_${Name}`]?: string | null };

export interface DeviceModule {
  init(options?: unknown): Promise<void>;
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
/** Right after coming to the front a phone still drops page changes. */
export const WAKE_UP_MS = 300;

/** Browsers have no use for it. */
const phoneApp = () => import("./phone-app.ts");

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

  const resumeRedirect = () => {
    if (!KIV.localStorage.has("paymentAnchor")) return;
    KIV.localStorage.unset("paymentAnchor");
    if (KIV.getCurrentPage() === "reservations") KIV.refreshKIV();
    else KIV.changePage("reservations");
  };
  const resumeAppHandler = () => void setTimeout(resumeRedirect, WAKE_UP_MS);

  return {
    getDeviceObject,
    deviceKeyExist,
    getDeviceData,
    getDeviceDatas,
    _setDeviceAttribute,
    attachPushNotification: () => phoneApp().then((phone) => phone.attachPushNotification(KIV), KIV.log),
    resumeAppHandler,
    resumeRedirect,

    init: async () => {
      if (isMobileApp(true)) await phoneApp().then((phone) => phone.startPhoneApp(KIV), KIV.log);
    },

    async initCheckinBanner() {
      const isPatient = KIV.isLoggedIn() && !KIV.isAdminLoggedIn();
      if (!KIV.config.isSettingOn("doMobileCheckInByLocation") || !isPatient) return;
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
