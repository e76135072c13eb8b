import { useEffect, useState } from "react";
import { constants } from "../../../core/constants.ts";
import { type Flag, isOn } from "../../../core/envelope.ts";
import { isTimestampBeforeNow } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { AccessToken } from "../../../core/requests/token-service.ts";
import { UiButton, UiConfirmDialog, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { type CustomButton, getCustomButtonToken, openCustomButton } from "../../../records/custom-buttons.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isPaymentMade } from "../../../records/reservation-status.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { AppointmentAction } from "./action.ts";

declare module "../../../core/config/instance-settings.ts" {
  interface InstanceSettings {
    /** Shows the first of the clinic's own buttons also before the appointment is paid. */
    reservationCustomButtonForceVisibility: Flag;
  }
}

/** What the clinic has written on its button; nothing where the button is not complete. */
function buttonLabel(KIV: Kiv, button: CustomButton): string {
  const setting: unknown = KIV.config.getInstanceConfig(button);
  if (button === "reservationCustomButton" && KIV.config.isOldCustomButton(KIV)) {
    const [label, address] = String(setting ?? "").split(constants.DESCRIPTION_SEPARATOR);
    return address ? (label ?? "") : "";
  }
  const { enabled, url, label } = (setting ?? {}) as { enabled?: Flag; url?: string; label?: string };
  return isOn(enabled) && url && label ? label : "";
}

/** For a clinic's own booking page an older setting speaks where the newer one is missing. */
function isFirstAllowed(KIV: Kiv): boolean {
  const blocks = KIV.config.getInstanceConfig("kez111Buttons")?.print_reservation ?? {};
  return isBlockAllowed(KIV, "custom_button" in blocks ? "custom_button" : "download_invoice_button");
}

function isFirstDue(KIV: Kiv, reservation: ReservationFields): boolean {
  const { isCustomButtonVisible } = reservation;
  if (isCustomButtonVisible !== undefined) return !empty(isCustomButtonVisible);
  const isForced = KIV.config.isSettingOn("reservationCustomButtonForceVisibility");
  return isForced || isPaymentMade(reservation);
}

/** The link's token is there before the press, so that the page opens at once. */
function TokenLinkButton({ name, reservation }: { name: string; reservation: ReservationFields }) {
  const button = name as CustomButton;
  const KIV = useKiv();
  const [token, setToken] = useState<AccessToken>();
  const [isRenewing, setRenewing] = useState(false);
  const [isExpired, setExpired] = useState(false);
  const { resid } = reservation;

  useEffect(() => {
    getCustomButtonToken(KIV, button, resid ?? "", true).then(setToken, KIV.log);
  }, [KIV, button, resid]);

  const renew = async () => {
    setExpired(false);
    setToken(undefined);
    setRenewing(true);
    try {
      const found = await getCustomButtonToken(KIV, button, resid ?? "");
      setToken(found);
      return found;
    } catch (failure) {
      if (failure) KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
      return undefined;
    } finally {
      setRenewing(false);
    }
  };
  const press = () => {
    if (token && isTimestampBeforeNow(token.expiration)) setExpired(true);
    else void openCustomButton(KIV, button, async () => token ?? renew());
  };
  return (
    <div>
      <UiButton
        type="light"
        width={KIV.config.isMobile() ? "100%" : undefined}
        loading={isRenewing}
        onClick={press}
        e2eid={button}
      >
        {t(buttonLabel(KIV, button))}
      </UiButton>
      <UiConfirmDialog
        open={isExpired}
        label={t("Kiv Token Expired Message: custom link")}
        confirmLabel={t("Kiv Token Expired Retry")}
        onConfirm={renew}
      />
    </div>
  );
}

const customLink = (button: CustomButton, isShown: AppointmentAction["isShown"]): AppointmentAction => ({
  name: button,
  place: "links",
  label: (KIV) => t(buttonLabel(KIV, button)),
  isShown: (KIV, reservation) => buttonLabel(KIV, button) !== "" && isShown(KIV, reservation),
  Control: TokenLinkButton,
});

/** The clinic's own pages about an appointment, such as its invoice. */
export const customLinks = [
  customLink("reservationCustomButton", (KIV, reservation) => isFirstAllowed(KIV) && isFirstDue(KIV, reservation)),
  customLink(
    "reservationCustomButton2",
    (KIV, { isCustomButton2Visible }) =>
      isBlockAllowed(KIV, "custom_button2") && (isCustomButton2Visible === undefined || !empty(isCustomButton2Visible)),
  ),
];
