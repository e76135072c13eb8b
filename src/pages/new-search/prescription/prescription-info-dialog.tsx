/*
 * Offers a button that opens a dialog of instructions and images for finding the codes; opening
 * and closing is handled by local state, independent of the surrounding form.
 */
import { useState } from "react";
import { UiButton, UiDialog, useIsMobilePage } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { UrlHelpers } from "../../../utilities/url-helpers.ts";

/** Shows where the codes are printed on a prescription. */
export function PrescriptionInfoDialog() {
  const [isOpen, setOpen] = useState(false);
  const isMobile = useIsMobilePage();
  // Used by the dialog's onClose and by the button in its footer.
  const close = () => setOpen(false);
  // The base address is chosen by whether the page runs in the mobile app; the folder below it is
  // the same for both.
  const imagesUrl = `${UrlHelpers.getImageBaseUrl(isMobileApp())}/new-search/prescription`;
  // One name yields both the path and the alt text, so "codice-fiscale" becomes codice-fiscale.svg
  // under imagesUrl. The size attributes tell the browser the ratio of 480 to 260 while the file
  // loads.
  const renderImage = (name: string) => <img src={`${imagesUrl}/${name}.svg`} alt={name} width="480" height="260" />;
  return (
    <>
      <button type="button" className="prescription-link" onClick={() => setOpen(true)}>
        {t("KIV How To Find Prescription Codes")}
      </button>
      <UiDialog
        open={isOpen}
        fullScreen={isMobile}
        maxHeight="40rem"
        title={t("KIV Booking With A Prescription")}
        onClose={close}
      >
        <div className="prescription-guide">
          <p>{t("KIV Booking With A Prescription Paragraph 1")}</p>
          <p>{t("KIV Booking With A Prescription Paragraph 2")}</p>
          <p>{t("KIV Booking With A Prescription Paragraph 3")}</p>
          {renderImage("codice-doppio")}
          <p>{t("KIV Booking With A Prescription Paragraph 4")}</p>
          {renderImage("codice-singolo")}
          <p>{t("KIV Booking With A Prescription Paragraph 5")}</p>
          <p>{t("KIV Booking With A Prescription Paragraph 6")}</p>
          {renderImage("codice-fiscale")}
        </div>
        <UiDialog.Footer>
          <UiButton width="100%" onClick={close}>
            {t("KIV Booking With A Prescription Back To Booking")}
          </UiButton>
        </UiDialog.Footer>
      </UiDialog>
    </>
  );
}
