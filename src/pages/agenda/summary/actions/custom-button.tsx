/*
 * Adds a button, set up in the instance configuration, that opens the clinic's own page in a
 * full-screen dialog. The page's address is built from the configured URL plus identifiers of the
 * patient and the appointment, and is loaded in an iframe. Two local states drive it: one for the
 * open dialog, one for the spinner that covers the loading time.
 */
import { useEffect, useState } from "react";
import type { Kiv } from "../../../../core/kiv.ts";
import { isFlagOn } from "../../../../core/platform-data.ts";
import { UiButton, UiDialog, UiSpinner, useKiv } from "../../../../kit/index.ts";
import type { ReservationFields } from "../../../../records/reservation-fields.ts";
import { t } from "../../../../translations/translator.ts";
import { lockBodyScroll, unlockBodyScroll } from "../../../../utilities/body-scroll.ts";
import { isWebUrl } from "../../../../utilities/url-checks.ts";
import { UrlHelpers } from "../../../../utilities/url-helpers.ts";
import { useReservation } from "../context.ts";

/** Returns the URL of the clinic's own page, with the patient and the appointment as parameters. */
export const getCustomPageUrl = (KIV: Kiv, baseUrl: string, reservation: ReservationFields): string =>
  UrlHelpers.addUrlParameters(baseUrl, {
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
  // Locks the page's scrolling while the dialog is open. The returned cleanup runs on closing and
  // also on unmounting, so leaving the page with the dialog open does not keep the body locked.
  useEffect(() => {
    if (!isOpen) return;
    lockBodyScroll();
    return unlockBodyScroll;
  }, [isOpen]);

  // Without any configuration the empty object leaves enabled undefined.
  const { enabled, url, label = "" } = KIV.config.getInstanceConfig("resourceCustomButton") ?? {};
  // Both the flag and a web URL are required, and the check stands below the effect because hooks
  // may not follow a conditional return.
  if (!isFlagOn(enabled) || !isWebUrl(url)) return null;
  const openDialog = () => {
    // Set again on opening, so the frame stays hidden behind the spinner until its load event.
    setLoading(true);
    setOpen(true);
  };
  return (
    <>
      <UiButton type="light" size="small" width="100%" onClick={openDialog} e2eid="resource-custom-button">
        {t(label)}
      </UiButton>
      <UiDialog open={isOpen} title={t(label)} fullScreen outClick={false} onClose={() => setOpen(false)}>
        {isLoading && <UiSpinner />}
        <iframe
          className="qv-agenda-visit__frame"
          title={t(label)}
          src={getCustomPageUrl(KIV, url, reservation)}
          hidden={isLoading}
          onLoad={() => setLoading(false)}
        />
      </UiDialog>
    </>
  );
}
