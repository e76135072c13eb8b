import { empty, UrlHelpers } from "../../utilities/index.ts";
import type { Kiv } from "../kiv.ts";

declare module "../config/instance-settings.ts" {
  interface InstanceSettings {
    requestProtection: { enabled?: unknown };
  }
}

/** Where a clinic protects its requests, no automated browser may use them through the maker's own web app. */
export const refusesAutomatedBrowser = (KIV: Kiv): boolean =>
  !empty(KIV.config.getInstanceConfig("requestProtection")?.enabled) &&
  UrlHelpers.isMakerWebAppHost() &&
  navigator.webdriver;
