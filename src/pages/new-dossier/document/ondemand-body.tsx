/*
 * Lets the patient ask for a document that is made on demand, and shows when it was asked for once
 * that is known. A click sends the request, then fetches the document again and puts the merged
 * result into the dossier store. The `demanded` field of the document decides between the active
 * button and the disabled one. If the user has left the page before the answer arrives, the
 * success is reported through an alert and the store is left as it is.
 */
import { useState } from "react";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import { formatDateTimeFromPlatform } from "../../../core/formats/platform-date-time.ts";
import { createRequestContext } from "../../../core/page/request-context.ts";
import { formatSubjectWithFamilyMember, notifyDocumentSuccess } from "../../../health-record/alerts.ts";
import { type DossierDocumentFields, getDocumentName } from "../../../health-record/document.ts";
import { getDownload, sendOnDemandDocumentRequest } from "../../../health-record/requests.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getErrorText } from "../response-errors.ts";
import { setEpisodeDocument, useDossier, useDossierDispatch } from "../store.ts";

/** Shows a button that asks the clinic to create the document. */
export function OndemandDocumentBody({ document }: { document: DossierDocumentFields }) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const [isLoading, setIsLoading] = useState(false);
  const { downloadid, episodeid = "", demanded, max_processing_hours } = document;

  const requestOndemandDocument = async () => {
    KIV.execute("KIV:clearAlert");
    setIsLoading(true);
    // Created before the request goes out, because it must tell afterwards whether the user is
    // still on the page where the click happened.
    const requestContext = createRequestContext(KIV, {
      subjectName: formatSubjectWithFamilyMember(KIV, userid, getDocumentName(document)),
    });
    try {
      await sendOnDemandDocumentRequest(KIV, episodeid, downloadid, userid, requestContext);
      if (!requestContext.isStillOnPage()) {
        notifyDocumentSuccess(KIV, requestContext);
        return;
      }
      const { return: updatedDocument } = await getDownload(KIV, downloadid, userid, true);
      // Marks the document as requested even if the new data cannot be fetched, because the request has succeeded.
      const today = formatTodayInstanceDate(KIV);
      // Later spreads win, so fresh fields replace the old ones, and an undefined
      // `updatedDocument` adds nothing. `||` also replaces an empty string: a fetched `demanded`
      // of "" becomes today's date, which keeps the request button from coming back.
      dispatch(setEpisodeDocument({ ...document, ...updatedDocument, demanded: updatedDocument?.demanded || today }));
    } catch (errorResponse) {
      // `errorResponse` is empty if the user has been notified already.
      if (errorResponse) requestContext.notify({ type: "danger", msg: getErrorText(errorResponse) });
    }
    setIsLoading(false);
  };
  return (
    <>
      <p>{t("Dossier Request Document", [max_processing_hours])}</p>
      <div className="qv-health__actions">
        {empty(demanded) ? (
          <UiButton loading={isLoading} onClick={requestOndemandDocument}>
            {t("Dossier Request Document Button")}
          </UiButton>
        ) : (
          <UiButton
            disabled
          >{`${t("Dossier Request Document Sent Button")} ${formatDateTimeFromPlatform(KIV, demanded)}`}</UiButton>
        )}
      </div>
    </>
  );
}
