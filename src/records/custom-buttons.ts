import { constants } from "../core/constants.ts";
import type { Kiv } from "../core/kiv.ts";
import { type Flag, type Id, isFlagOn } from "../core/platform-data.ts";
import { type AccessToken, TokenService } from "../core/requests/token-service.ts";
import { openUrlWhenReady } from "../services/open-url-when-ready.ts";
import { t } from "../translations/translator.ts";
import { isAndroidDevice } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";
import { objectToQueryString } from "../utilities/query.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPaymentSubmittedOrReceived } from "./reservation-status.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    reservationCustomButton2: unknown;
    /** Shows the first custom button also before the appointment is paid. */
    reservationCustomButtonForceVisibility: Flag;
  }
}

/** Names of the settings for the buttons that a clinic adds to appointments, for example to open the invoice. */
export const CUSTOM_BUTTON_NAMES = ["reservationCustomButton", "reservationCustomButton2"] as const;
export type CustomButtonName = (typeof CUSTOM_BUTTON_NAMES)[number];

/** Rejects if the platform returns no token. */
export function getCustomButtonToken(
  KIV: Kiv,
  button: CustomButtonName,
  resid: Id,
  background = false,
): Promise<AccessToken> {
  const reason =
    button === "reservationCustomButton" ? constants.GET_TOKEN_GET_INVOICE : constants.GET_RESERVATION_CUSTOM_DOCUMENT;
  return TokenService(KIV, constants.GET_TOKEN_ENTITY_RESERVATION, resid, reason, false, background);
}

/** Older settings of the first button contain label and URL in one text. */
function getCustomButtonSettings(KIV: Kiv, button: CustomButtonName): { label?: string; url?: string } {
  const setting: unknown = KIV.config.getInstanceConfig(button);
  if (button === "reservationCustomButton" && KIV.config.isOldCustomButton(KIV)) {
    const [label, url] = String(setting ?? "").split(constants.DESCRIPTION_SEPARATOR);
    return { label, url };
  }
  const { enabled, ...buttonSettings } = (setting ?? {}) as { enabled?: Flag; label?: string; url?: string };
  return isFlagOn(enabled) ? buttonSettings : {};
}

function isButtonVisible(KIV: Kiv, button: CustomButtonName, reservation: ReservationFields): boolean {
  const isFirst = button === "reservationCustomButton";
  const platformFlag = isFirst ? reservation.isCustomButtonVisible : reservation.isCustomButton2Visible;
  if (platformFlag !== undefined) return !empty(platformFlag);
  const isForced = KIV.config.isSettingOn("reservationCustomButtonForceVisibility");
  return !isFirst || isForced || isPaymentSubmittedOrReceived(reservation);
}

/** Returns the button's label, or an empty text if the button is incomplete or not visible for this appointment. */
export function getCustomButtonLabel(KIV: Kiv, button: CustomButtonName, reservation: ReservationFields): string {
  const { label, url } = getCustomButtonSettings(KIV, button);
  return label && url && isButtonVisible(KIV, button, reservation) ? t(label) : "";
}

/**
 * Returns the URL that the button opens, or an empty text if the clinic has no URL for this button or has disabled it.
 */
export function buildCustomButtonUrl(
  KIV: Kiv,
  button: CustomButtonName,
  { token }: Pick<AccessToken, "token">,
): string {
  const { url } = getCustomButtonSettings(KIV, button);
  if (!url) return "";
  const query = objectToQueryString({ dbName: KIV.getDbName(), mobile: KIV.config.isMobile() ? 1 : 0, token });
  return `${url}&${query}${KIV.isFromKEZ111() ? `&auth_mode=${constants.AUTH_MODE_KEZ111}` : ""}`;
}

/** Opens the button's page with the access token from `getToken`. Returns false if there is no token or no URL. */
export const openCustomButtonUrl = (
  KIV: Kiv,
  button: CustomButtonName,
  getToken: () => Promise<AccessToken | undefined>,
): Promise<boolean> =>
  openUrlWhenReady(
    KIV,
    async () => {
      const token = await getToken();
      return token && buildCustomButtonUrl(KIV, button, token);
    },
    // Android phones cannot show these files inside the app, so the URL opens outside.
    isAndroidDevice() ? undefined : (url) => KIV.bridge.inAppBrowser.open(url, "_blank", "location=no"),
  );
