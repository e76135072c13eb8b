import { UrlHelpers } from "../../utilities/index.ts";
import { isOn } from "../envelope.ts";
import type { Kiv } from "../kiv.ts";

/** The clinic's setting `requestProtection`. */
interface RequestProtection {
  enabled?: unknown;
  secret?: string;
  period?: number;
  digits?: number;
}

/**
 * Has the generator of one-time codes ready where the clinic protects its requests; a secret that it cannot use shows at
 * the start. The app's own requests carry no such code. Answers false for an automated browser on the maker's own web
 * app, which must not start.
 */
export async function startRequestProtection(KIV: Kiv): Promise<boolean> {
  const setting = KIV.config.getInstanceConfig("requestProtection") as RequestProtection | undefined;
  if (!isOn(setting?.enabled)) return true;
  if (UrlHelpers.isMakerWebAppHost() && navigator.webdriver) return false;
  const { Secret, TOTP } = await KIV.retryLoad(() => import("otpauth"));
  new TOTP({
    secret: Secret.fromBase32(setting?.secret ?? ""),
    period: setting?.period ?? 30,
    digits: setting?.digits ?? 6,
  });
  return true;
}
