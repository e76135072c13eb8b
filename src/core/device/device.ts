import type { DeviceData } from "../../bridge/bridge.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import type { Kiv } from "../kiv.ts";
import type { ClinicLocation } from "../page/contact-panel.ts";

export { type AppRatingMembers, createAppRatingMembers } from "./app-rating.ts";

type DeviceProperty = keyof DeviceData;

/**
 * The device's data with the platform's field names, such as `device_model`. Null if the device does not provide a
 * value.
 */
export type PlatformDeviceData = { [Name in DeviceProperty as `device_${Name}`]?: string | null };

export interface DeviceModule {
  init(options?: unknown): Promise<void>;
  initCheckinBanner(): Promise<void>;
  getDeviceObject(): DeviceData | undefined;
  deviceKeyExist(name: DeviceProperty): string | undefined;
  getDeviceData(name: DeviceProperty): string | null;
  getDeviceDatas(names: DeviceProperty[]): PlatformDeviceData;
  attachPushNotification(): void;
  resumeAppHandler(): void;
  resumeRedirect(): void;
  _setDeviceAttribute(name: DeviceProperty, value: string): DeviceData | null;
  /** Shows the contact panel in place of the page, or hides it again. */
  showContactus(areas: ClinicLocation[]): Promise<void>;
  startContactus(): Promise<void>;
}

export const SENT_DEVICE_PROPERTIES: DeviceProperty[] = ["model", "platform", "uuid", "version", "token"];
/** Delay of page changes after the phone app has come to the front. The app ignores earlier page changes. */
export const RESUME_DELAY_MS = 300;

/** Imported on demand, because browsers do not need this code. */
const importPhoneApp = () => import("./phone-app.ts");

export function createDeviceModule(KIV: Kiv): DeviceModule {
  const getDeviceObject = () => KIV.bridge.device;
  const deviceKeyExist = (name: DeviceProperty) => getDeviceObject()?.[name];
  const getDeviceData = (name: DeviceProperty) => deviceKeyExist(name) || null;
  const getDeviceDatas = (names: DeviceProperty[]): PlatformDeviceData =>
    Object.fromEntries(names.map((name) => [`device_${name}`, getDeviceData(name)]));

  const _setDeviceAttribute = (name: DeviceProperty, value: string) => {
    const device = getDeviceObject();
    if (!device || device[name]) return null;
    device[name] = value;
    if (KIV.isLoggedIn()) KIV.getLoggedUser().updateDeviceDatas(getDeviceDatas(SENT_DEVICE_PROPERTIES));
    return device;
  };

  const resumeRedirect = () => {
    if (!KIV.localStorage.has("paymentAnchor")) return;
    KIV.localStorage.unset("paymentAnchor");
    if (KIV.getCurrentPage() === "reservations") KIV.refreshKIV();
    else KIV.changePage("reservations");
  };
  const resumeAppHandler = () => void setTimeout(resumeRedirect, RESUME_DELAY_MS);

  return {
    getDeviceObject,
    deviceKeyExist,
    getDeviceData,
    getDeviceDatas,
    _setDeviceAttribute,
    attachPushNotification: () => importPhoneApp().then((phone) => phone.attachPushNotification(KIV), KIV.log),
    resumeAppHandler,
    resumeRedirect,

    init: async () => {
      if (isMobileApp(true)) await importPhoneApp().then((phone) => phone.startPhoneApp(KIV), KIV.log);
    },

    async initCheckinBanner() {
      const isPatient = KIV.isLoggedIn() && !KIV.isAdminLoggedIn();
      if (!KIV.config.isSettingOn("doMobileCheckInByLocation") || !isPatient) return;
      try {
        const [{ createNearbyCheckinOffer }] = await Promise.all([
          import("./nearby-checkin.ts"),
          import("../../shell/dialogs/index.ts"),
        ]);
        const checkinOffer = createNearbyCheckinOffer(KIV);
        const sessionid = KIV.getSessionid();
        const checkinCandidates = await checkinOffer.fetchCandidates();
        // Finding the position may take long, and another user may have signed in meanwhile.
        if (KIV.getSessionid() === sessionid) checkinOffer.offerCheckin(checkinCandidates);
      } catch (failure) {
        // Errors are only logged, because the patient has not asked for the check-in.
        KIV.log(failure);
      }
    },

    async showContactus(areas) {
      const { toggleContactPanel } = await import("../page/contact-panel.ts");
      toggleContactPanel(KIV, areas);
    },

    async startContactus() {
      const opener = document.activeElement;
      const { toggleContactPanel, fetchClinicLocations } = await import("../page/contact-panel.ts");
      KIV.TM.blockLoading();
      const areas = await fetchClinicLocations(KIV);
      toggleContactPanel(KIV, areas, opener);
      KIV.loadingRegion.reset();
    },
  };
}
