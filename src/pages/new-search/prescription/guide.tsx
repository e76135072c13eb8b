/*
 * Renders a button and the dialog it opens, which explains with translated paragraphs and three
 * pictures where to find the codes; the open state lives here, so a parent needs to pass nothing.
 */
import { useState } from "react";
import { UiButton, UiDialog, useWindowForm } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isMobileApp } from "../../../utilities/browser.ts";
import { UrlHelpers } from "../../../utilities/url-helpers.ts";

/** Shows where the codes stand on paper. */
export function PrescriptionInfoDialog() {
  const [isOpen, setOpen] = useState(false);
  const isMobile = useWindowForm();
  // Shared by the dialog's own onClose and the footer button, so both ways out leave the same
  // state.
  const close = () => setOpen(false);
  const folder = `${UrlHelpers.getImageBaseUrl(isMobileApp())}/new-search/prescription`;
  // The name serves as file name and as alternative text: "codice-doppio" loads codice-doppio.svg
  // from the folder. Width and height give the browser the ratio of 480 to 260 before the picture
  // has loaded.
  const picture = (name: string) => <img src={`${folder}/${name}.svg`} alt={name} width="480" height="260" />;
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
          {picture("codice-doppio")}
          <p>{t("KIV Booking With A Prescription Paragraph 4")}</p>
          {picture("codice-singolo")}
          <p>{t("KIV Booking With A Prescription Paragraph 5")}</p>
          <p>{t("KIV Booking With A Prescription Paragraph 6")}</p>
          {picture("codice-fiscale")}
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
