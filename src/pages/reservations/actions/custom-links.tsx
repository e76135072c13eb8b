import { useEffect, useState } from "react";
import { isTimestampBeforeNow } from "../../../core/formats/date-helpers.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { AccessToken } from "../../../core/requests/token-service.ts";
import { UiButton, UiConfirmDialog, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import {
  type CustomButton,
  customButtonLabel,
  getCustomButtonToken,
  openCustomButton,
} from "../../../records/custom-buttons.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import type { AppointmentAction } from "./action.ts";

/** For a clinic's own booking page an older setting speaks where the newer one is missing. */
function isFirstAllowed(KIV: Kiv): boolean {
  const blocks = KIV.config.getInstanceConfig("kez111Buttons")?.print_reservation ?? {};
  return isBlockAllowed(KIV, "custom_button" in blocks ? "custom_button" : "download_invoice_button");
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
      if (failure) KIV.execute("KIV:alert:danger", { msg: t("Something went wrong.") });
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
        {customButtonLabel(KIV, button, reservation)}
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

const customLink = (button: CustomButton, isAllowed: (KIV: Kiv) => boolean): AppointmentAction => ({
  name: button,
  place: "links",
  label: (KIV, reservation) => customButtonLabel(KIV, button, reservation),
  isShown: (KIV, reservation) => isAllowed(KIV) && customButtonLabel(KIV, button, reservation) !== "",
  Control: TokenLinkButton,
});

/** The clinic's own pages about an appointment, such as its invoice. */
export const customLinks = [
  customLink("reservationCustomButton", isFirstAllowed),
  customLink("reservationCustomButton2", (KIV) => isBlockAllowed(KIV, "custom_button2")),
];
