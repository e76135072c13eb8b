import type { Kiv } from "../../../core/kiv.ts";
import { UiDivider, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { isBlockAllowed } from "../../../records/embedded-blocks.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isReservationCancelled } from "../../../records/reservation-status.ts";
import { ReservationDocumentsWidget } from "../../../shell/components/reservation-documents.tsx";
import { wholeNumber } from "../../../utilities/numbers.ts";

/** What the clinic lets this person do with the appointment's files. */
export function documentRights(KIV: Kiv): { showUploadButton: boolean; showDocuments: boolean } {
  const display = wholeNumber(KIV.config.getInstanceConfig("dossierPatientShowDownloadOnReservation"));
  const upload = wholeNumber(KIV.config.getInstanceConfig("dossierPatientDownloadUploads")?.enabled);
  const isStaff = KIV.isAdminLoggedIn();
  const isClosed = !isStaff && display === 0 && upload === 1;
  // Without a session the request for the files would lead to the sign-in, away from what was just booked.
  if (isClosed || !KIV.isLoggedIn()) return { showUploadButton: false, showDocuments: false };
  return {
    showUploadButton: isStaff || (!Number.isNaN(upload) && upload !== 0),
    showDocuments: (isStaff || display !== 0) && isBlockAllowed(KIV, "upload_documents"),
  };
}

export function DocumentsBlock({ reservation }: { reservation: ReservationFields }) {
  const KIV = useKiv();
  const rights = documentRights(KIV);
  // Nobody needs anything for a visit that does not take place.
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
