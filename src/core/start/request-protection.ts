import { UrlHelpers } from "../../utilities/index.ts";
import type { Kiv } from "../kiv.ts";
import { isFlagOn } from "../platform-data.ts";

interface RequestProtection {
  enabled?: unknown;
  secret?: string;
  period?: number;
  digits?: number;
}

/**
 * Checks the secret in the clinic's setting by creating a generator for one-time codes, which fails if the secret is
 * invalid. The app's own requests contain no code. Returns false for an automated browser on our own web app, where the
 * app must not start.
 */
export async function canStartWithRequestProtection(KIV: Kiv): Promise<boolean> {
  const setting = KIV.config.getInstanceConfig("requestProtection") as RequestProtection | undefined;
  if (!isFlagOn(setting?.enabled)) return true;
  if (UrlHelpers.isMakerWebAppHost() && navigator.webdriver) return false;
  const { Secret, TOTP } = await KIV.retryLoad(() => import("otpauth"));
  new TOTP({
    secret: Secret.fromBase32(setting?.secret ?? ""),
    period: setting?.period ?? 30,
    digits: setting?.digits ?? 6,
  });
  return true;
}
