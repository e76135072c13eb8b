import { constants } from "../core/constants.ts";
import { type Flag, type Id, isOn } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";
import { type AccessToken, TokenService } from "../core/requests/token-service.ts";
import { t } from "../phrases/translator.ts";
import { openWhenFound } from "../services/late-window.ts";
import { isAndroidDevice } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";
import { objectToQueryString } from "../utilities/query.ts";
import type { ReservationFields } from "./reservation-fields.ts";
import { isPaymentMade } from "./reservation-status.ts";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    reservationCustomButton2: unknown;
    /** Shows the first of the clinic's own buttons also before the appointment is paid. */
    reservationCustomButtonForceVisibility: Flag;
  }
}

/** A button of the clinic's own on an appointment, which opens for example its invoice. */
export const customButtons = ["reservationCustomButton", "reservationCustomButton2"] as const;
export type CustomButton = (typeof customButtons)[number];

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

/** Older settings of the first button hold label and address in one text. */
function readButton(KIV: Kiv, button: CustomButton): { label?: string; url?: string } {
  const setting: unknown = KIV.config.getInstanceConfig(button);
  if (button === "reservationCustomButton" && KIV.config.isOldCustomButton(KIV)) {
    const [label, url] = String(setting ?? "").split(constants.DESCRIPTION_SEPARATOR);
    return { label, url };
  }
  const { enabled, ...read } = (setting ?? {}) as { enabled?: Flag; label?: string; url?: string };
  return isOn(enabled) ? read : {};
}

function isDue(KIV: Kiv, button: CustomButton, reservation: ReservationFields): boolean {
  const isFirst = button === "reservationCustomButton";
  const told = isFirst ? reservation.isCustomButtonVisible : reservation.isCustomButton2Visible;
  if (told !== undefined) return !empty(told);
  const isForced = KIV.config.isSettingOn("reservationCustomButtonForceVisibility");
  return !isFirst || isForced || isPaymentMade(reservation);
}

/** What the clinic has written on its button; nothing where that is incomplete, or not for this appointment. */
export function customButtonLabel(KIV: Kiv, button: CustomButton, reservation: ReservationFields): string {
  const { label, url } = readButton(KIV, button);
  return label && url && isDue(KIV, button, reservation) ? t(label) : "";
}

/** The address that the button opens; empty when the clinic has set none. */
export function buildCustomButtonUrl(KIV: Kiv, button: CustomButton, { token }: Pick<AccessToken, "token">): string {
  const { url } = readButton(KIV, button);
  if (!url) return "";
  const query = objectToQueryString({ dbName: KIV.getDbName(), mobile: KIV.config.isMobile() ? 1 : 0, token });
  return `${url}&${query}${KIV.isFromKEZ111() ? `&auth_mode=${constants.AUTH_MODE_KEZ111}` : ""}`;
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
