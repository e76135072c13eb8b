import { useState } from "react";
import { awaitAccess, missingDatumText, tellDone } from "../../../health-record/outcomes.ts";
import { isParentsDossierManualUpdate } from "../../../health-record/settings.ts";
import { UiButton, UiDialog, UiNotice, UiText, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { healthRecordUser } from "../../../records/health-record-user.ts";
import { followAppWideRefusal } from "../../../shell/refusals.ts";
import { fetchEpisodes } from "../operations.ts";
import { asRefusal, refusalText } from "../refusal.ts";
import { useDossier, useDossierDispatch } from "../store.ts";

/** Some clinics bring a relative's record up to date only when they are asked, by the id of a new result. */
export function ManualUpdateBlock() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const [isOpen, setIsOpen] = useState(false);
  const [isLoading, setIsLoading] = useState(false);
  const [error, setError] = useState("");
  const [resultId, setResultId] = useState("");

  const isOwn = String(userid) === String(KIV.getLoggedUserId());
  if (isOwn || !isParentsDossierManualUpdate(KIV) || !KIV.config.isDossierIntegrated(KIV)) return null;

  const open = () => {
    setError("");
    setResultId("");
    setIsOpen(true);
  };
  const update = async () => {
    if (isLoading) return;
    setError(resultId.trim() ? "" : t("Dossier Fields Alert"));
    if (!resultId.trim()) return;
    setIsLoading(true);
    const outcome = awaitAccess(KIV, userid);
    try {
      await healthRecordUser(KIV)._confirmDossierTwoFactor(userid, null, resultId.trim(), false);
      if (!outcome.isHere()) {
        tellDone(KIV, outcome);
        return;
      }
      // The dialog goes with the old list. Where no new one comes, the page says so.
      await dispatch(fetchEpisodes(KIV));
      setIsOpen(false);
    } catch (refusal) {
      const isFollowed = followAppWideRefusal(KIV, asRefusal(refusal));
      const msg = missingDatumText(KIV, userid, refusal) ?? refusalText(refusal);
      if (!isFollowed && outcome.isHere()) setError(msg);
      else if (!isFollowed) outcome.tell({ type: "danger", msg });
    }
    setIsLoading(false);
  };

  return (
    <div className="qv-health__update">
      <UiButton type="light" onClick={open}>
        {t("Dossier Check Updates")}
      </UiButton>
      <UiText size="medium" color="text_light">
        {t("Dossier Check Updates Description")}
      </UiText>
      <UiDialog
        open={isOpen}
        title={t("Dossier Check Updates Title")}
        outClick={false}
        onClose={() => setIsOpen(false)}
      >
        <div className="qv-health__form">
          {error && <UiNotice type="danger">{error}</UiNotice>}
          <UiText>{t("Dossier Check Updates Desc")}</UiText>
          <UiTextInput
            label={t("Insert Medical Result ID")}
            placeholder={t("Insert Medical Result ID")}
            value={resultId}
            onChange={setResultId}
            keySubmit={update}
          />
          <UiButton loading={isLoading} onClick={update}>
            {t("Update: documents")}
          </UiButton>
        </div>
      </UiDialog>
    </div>
  );
}
