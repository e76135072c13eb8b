/*
 * Decides whether a user sees the documents of an appointment and may add new ones, then renders
 * the documents widget accordingly. The rights come from two clinic settings, the kind of user and
 * the page's block settings. The block then narrows them for cancelled appointments before it
 * passes them on.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { UiDivider, useKiv } from "../../../kit/index.ts";
import { isPageBlockVisible } from "../../../records/appointment-page-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { ReservationDocumentsWidget } from "../../../shell/components/reservation-documents.tsx";
import { t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";

/** Returns whether the user may see and upload documents of an appointment. */
export function getDocumentRights(KIV: Kiv): { showUploadButton: boolean; showDocuments: boolean } {
  const displaySetting = toInteger(KIV.config.getInstanceConfig("dossierPatientShowDownloadOnReservation"));
  const uploadSetting = toInteger(KIV.config.getInstanceConfig("dossierPatientDownloadUploads")?.enabled);
  const isStaff = KIV.isAdminLoggedIn();
  // Applies only to this exact pair of settings. With display 0 and upload 1 a patient gets
  // neither right, while display 0 and upload 2 still gives a signed-in patient the upload button.
  const areDocumentsHidden = !isStaff && displaySetting === 0 && uploadSetting === 1;
  // Hides the documents if the clinic's settings require it. Also hides them for visitors, because the request would
  // open the sign-in page instead of the new appointment.
  if (areDocumentsHidden || !KIV.isLoggedIn()) return { showUploadButton: false, showDocuments: false };
  // The two settings treat NaN differently: an upload setting that is not a number counts as off,
  // whereas only an exact 0 turns the display off for patients.
  return {
    showUploadButton: isStaff || (!Number.isNaN(uploadSetting) && uploadSetting !== 0),
    showDocuments: (isStaff || displaySetting !== 0) && isPageBlockVisible(KIV, "upload_documents"),
  };
}

export function DocumentsBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const rights = getDocumentRights(KIV);
  // Changes only this render's rights, because getDocumentRights returns a new object on each
  // call. Documents can stay visible after a cancellation, and the description below then no
  // longer invites the patient to upload.
  if (isReservationCancelled(reservation)) rights.showUploadButton = false;
  if (!rights.showUploadButton && !rights.showDocuments) return null;
  return (
    <>
      <UiDivider />
      <ReservationDocumentsWidget
        id="print"
        title={t("KIV Document Widget Title")}
        description={t(rights.showUploadButton ? "KIV Document Widget Patient Description" : "KIV Documents None")}
        reservation={reservation}
        mode={KIV.constants.KIV_UPLOAD_DOCUMENT_ONLINE_MODE}
        documentTypes={[]}
        {...rights}
      />
    </>
  );
}
