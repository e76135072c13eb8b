import { useState } from "react";
import { formatTodayInstanceDate } from "../../../core/formats/date-helpers.ts";
import { formatWrittenMoment } from "../../../core/formats/written-moment.ts";
import { awaitOutcome } from "../../../core/page/outcome.ts";
import { aboutDocument, type DossierDocumentFields } from "../../../health-record/document.ts";
import { aboutRecord, tellDone } from "../../../health-record/outcomes.ts";
import { getDownload, sendOnDemandDocumentRequest } from "../../../health-record/requests.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { refusalText } from "../refusal.ts";
import { setEpisodeDocument, useDossier, useDossierDispatch } from "../store.ts";

/** A document that the clinic makes when it is asked for. */
export function OndemandDocumentBody({ document }: { document: DossierDocumentFields }) {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const [isLoading, setIsLoading] = useState(false);
  const { downloadid, episodeid = "", demanded, max_processing_hours } = document;

  const requestOndemandDocument = async () => {
    KIV.execute("KIV:clearAlert");
    setIsLoading(true);
    const outcome = awaitOutcome(KIV, { about: aboutRecord(KIV, userid, aboutDocument(document)) });
    try {
      await sendOnDemandDocumentRequest(KIV, episodeid, downloadid, userid, outcome);
      if (!outcome.isHere()) {
        tellDone(KIV, outcome);
        return;
      }
      const { return: known } = await getDownload(KIV, downloadid, userid, true);
      // The clinic has the request, whether or not it can be heard about it.
      const today = formatTodayInstanceDate(KIV);
      dispatch(setEpisodeDocument({ ...document, ...known, demanded: known?.demanded || today }));
    } catch (refusal) {
      // Of an exception the person has been told already.
      if (refusal) outcome.tell({ type: "danger", msg: refusalText(refusal) });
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
          >{`${t("Dossier Request Document Sent Button")} ${formatWrittenMoment(KIV, demanded)}`}</UiButton>
        )}
      </div>
    </>
  );
}
