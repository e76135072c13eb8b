import { useEffect, useState } from "react";
import { isTimestampBeforeNow } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { AccessToken } from "../../../core/requests/token-service.ts";
import { UiButton, UiConfirmDialog, useKiv } from "../../../kit/index.ts";
import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import {
  type CustomButtonName,
  getCustomButtonLabel,
  getCustomButtonToken,
  openCustomButtonUrl,
} from "../../../records/custom-buttons.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { t } from "../../../translations/translator.ts";
import type { AppointmentAction } from "./appointment-action.ts";

/**
 * Returns whether the page may show the first custom button. Always true, unless the patient comes from the clinic's
 * own booking page, for which the clinic can hide the button. If the new setting is missing there, an older one
 * applies.
 */
function isFirstCustomButtonAllowed(KIV: Kiv): boolean {
  const blocks = KIV.config.getInstanceConfig("kez111Buttons")?.print_reservation ?? {};
  return isPageBlockVisible(KIV, "custom_button" in blocks ? "custom_button" : "download_invoice_button");
}

/** Fetches the link's token before the click, so that the page opens immediately. */
function TokenLinkButton({ name, reservation }: { name: string; reservation: ReservationFields }) {
  const button = name as CustomButtonName;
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
      const newToken = await getCustomButtonToken(KIV, button, resid ?? "");
      setToken(newToken);
      return newToken;
    } catch (error) {
      if (error) KIV.execute("KIV:alert:danger", { msg: t("Something went wrong.") });
      return undefined;
    } finally {
      setRenewing(false);
    }
  };
  const openLink = () => {
    if (token && isTimestampBeforeNow(token.expiration)) setExpired(true);
    else void openCustomButtonUrl(KIV, button, async () => token ?? renew());
  };
  return (
    <div>
      <UiButton
        type="light"
        width={KIV.config.isMobile() ? "100%" : undefined}
        loading={isRenewing}
        onClick={openLink}
        e2eid={button}
      >
        {getCustomButtonLabel(KIV, button, reservation)}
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

const createCustomLinkAction = (button: CustomButtonName, isAllowed: (KIV: Kiv) => boolean): AppointmentAction => ({
  name: button,
  place: "links",
  label: (KIV, reservation) => getCustomButtonLabel(KIV, button, reservation),
  isShown: (KIV, reservation) => isAllowed(KIV) && getCustomButtonLabel(KIV, button, reservation) !== "",
  Control: TokenLinkButton,
});

/** Buttons for the clinic's own pages about an appointment, such as the invoice. */
export const customLinkActions = [
  createCustomLinkAction("reservationCustomButton", isFirstCustomButtonAllowed),
  createCustomLinkAction("reservationCustomButton2", (KIV) => isPageBlockVisible(KIV, "custom_button2")),
];
