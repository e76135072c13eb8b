import type { TOTP } from "otpauth";
import { empty, UrlHelpers } from "../../utilities/index.ts";
import type { Kiv } from "../kiv.ts";

/** The clinic's setting `requestProtection`. */
interface RequestProtection {
  enabled?: unknown;
  secret?: string;
  period?: number;
  digits?: number;
}

let signer: TOTP | undefined;

/** The generator of the codes that sign requests, once the start has prepared it. */
export const getRequestSigner = (): TOTP | undefined => signer;

/**
 * Prepares request signing where the clinic wants it. Answers false for an automated browser on the maker's own web
 * app, which must not start.
 */
export async function startRequestProtection(KIV: Kiv): Promise<boolean> {
  const setting = KIV.config.getInstanceConfig("requestProtection") as RequestProtection | undefined;
  if (empty(setting?.enabled)) return true;
  if (UrlHelpers.isMakerWebAppHost() && navigator.webdriver) return false;
  const { Secret, TOTP } = await KIV.retryLoad(() => import("otpauth"));
  signer = new TOTP({
    secret: Secret.fromBase32(setting?.secret ?? ""),
    period: setting?.period ?? 30,
    digits: setting?.digits ?? 6,
  });
  return true;
}
