import { useEffect, useState } from "react";
import { isOn } from "../../../../core/envelope.ts";
import type { Kiv } from "../../../../core/kiv.ts";
import { UiButton, UiDialog, UiSpinner, useKiv } from "../../../../kit/index.ts";
import { t } from "../../../../phrases/translator.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { isWebAddress } from "../../../../utilities/app-scheme.ts";
import { lockBodyScroll, unlockBodyScroll } from "../../../../utilities/body-scroll.ts";
import { UrlHelpers } from "../../../../utilities/url-helpers.ts";
import { useReservation } from "../context.ts";

/** The clinic's page, told of whom and what it is about by the ids of the clinic's own system. */
export const customPageAddress = (KIV: Kiv, url: string, reservation: ReservationFields): string =>
  UrlHelpers.addUrlParameters(url, {
    user_legacyid: reservation.l_legacyid,
    user_member: KIV.config.isPortalInstance() ? reservation.portal_memberid : reservation.memberid,
    res_resid: reservation.resid,
    res_legacyid: reservation.legacyid,
    res_resourceid: reservation.resourceid,
    resource_legacyid: reservation.resource_legacyid,
  });

export function CustomButtonDialog() {
  const KIV = useKiv();
  const reservation = useReservation();
  const [isOpen, setOpen] = useState(false);
  const [isLoading, setLoading] = useState(false);
  useEffect(() => {
    if (!isOpen) return;
    lockBodyScroll();
    return unlockBodyScroll;
  }, [isOpen]);

  const { enabled, url, label = "" } = KIV.config.getInstanceConfig("resourceCustomButton") ?? {};
  if (!isOn(enabled) || !isWebAddress(url)) return null;
  const open = () => {
    setLoading(true);
    setOpen(true);
  };
  return (
    <>
      <UiButton type="light" size="small" width="100%" onClick={open} e2eid="resource-custom-button">
        {t(label)}
      </UiButton>
      <UiDialog open={isOpen} title={t(label)} fullScreen outClick={false} onClose={() => setOpen(false)}>
        {isLoading && <UiSpinner />}
        <iframe
          className="qv-agenda-visit__frame"
          title={t(label)}
          src={customPageAddress(KIV, url, reservation)}
          hidden={isLoading}
          onLoad={() => setLoading(false)}
        />
      </UiDialog>
    </>
  );
}
