import { constants } from "../core/constants.ts";
import type { Flag, Id } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { type AccessToken, TokenService } from "../core/requests/token-service.ts";
import { openWhenFound } from "../services/late-window.ts";
import { isAndroidDevice } from "../utilities/browser.ts";
import { objectToQueryString } from "../utilities/query.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    reservationCustomButton2: { enabled?: Flag; url?: string };
  }
}

/** A button of the clinic's own on an appointment, which opens for example its invoice. */
export type CustomButton = "reservationCustomButton" | "reservationCustomButton2";

/** Rejects when no token can be had. */
export function getCustomButtonToken(
  KIV: Kiv,
  button: CustomButton,
  resid: Id,
  background = false,
): Promise<AccessToken> {
  const reason =
    button === "reservationCustomButton" ? constants.GET_TOKEN_GET_INVOICE : constants.GET_RESERVATION_CUSTOM_DOCUMENT;
  return TokenService(KIV, constants.GET_TOKEN_ENTITY_RESERVATION, resid, reason, false, background);
}

function customButtonAddress(KIV: Kiv, button: CustomButton): string {
  const setting = KIV.config.getInstanceConfig(button) as { url?: string } | undefined;
  if (button === "reservationCustomButton" && KIV.config.isOldCustomButton(KIV)) {
    return String(setting ?? "").split(constants.DESCRIPTION_SEPARATOR)[1] ?? "";
  }
  return setting?.url ?? "";
}

/** The address that the button opens; empty when the clinic has set none. */
export function buildCustomButtonUrl(KIV: Kiv, button: CustomButton, { token }: Pick<AccessToken, "token">): string {
  const address = customButtonAddress(KIV, button);
  if (!address) return "";
  const query = objectToQueryString({ dbName: KIV.getDbName(), mobile: KIV.config.isMobile() ? 1 : 0, token });
  return `${address}&${query}${KIV.isFromKEZ111() ? `&auth_mode=${constants.AUTH_MODE_KEZ111}` : ""}`;
}

/** Opens the button's page for a token that may still have to be asked for. */
export const openCustomButton = (
  KIV: Kiv,
  button: CustomButton,
  findToken: () => Promise<AccessToken | undefined>,
): Promise<boolean> =>
  openWhenFound(
    KIV,
    async () => {
      const token = await findToken();
      return token && buildCustomButtonUrl(KIV, button, token);
    },
    // An Android phone shows such files only outside the app.
    isAndroidDevice() ? undefined : (address) => KIV.bridge.inAppBrowser.open(address, "_blank", "location=no"),
  );
