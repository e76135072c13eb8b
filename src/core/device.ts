import type { DeviceData } from "../bridge/bridge.ts";
import type { Kiv } from "./kiv.ts";

type DeviceProperty = keyof DeviceData;

/** `device_model`, `device_uuid` … as the platform takes them; null when the device does not tell. */
export type DeviceDatas = { [Name in DeviceProperty as `device_${Name}`]?: string | null };

export interface DeviceModule {
  init(options?: unknown): void;
  initCheckinBanner(): void;
  getDeviceObject(): DeviceData | undefined;
  deviceKeyExist(name: DeviceProperty): string | undefined;
  getDeviceData(name: DeviceProperty): string | null;
  getDeviceDatas(names: DeviceProperty[]): DeviceDatas;
  attachPushNotification(): void;
  resumeAppHandler(): void;
  resumeRedirect(): void;
  _setDeviceAttribute(name: DeviceProperty, value: string): DeviceData | null;
  showContactus(areas: { toJSON(): unknown }): void;
  startContactus(): Promise<void>;
}

export interface RatingMembers {
  /** Counts the views of an appointment and asks for a rating on the third. */
  checkOpenAppRateDialog(): void;
}

export declare function deviceModule(KIV: Kiv): DeviceModule;
export declare function ratingMembers(KIV: Kiv): RatingMembers;
