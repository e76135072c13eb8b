/*
 * Lets the user pull a new result into a family member's record by entering its id in a dialog.
 * The id is sent to the platform first, and after that the episode list in the store is fetched
 * again, so the page behind the dialog updates itself. A request context created before the
 * request decides where the outcome appears: in the dialog while the user is still on the page,
 * otherwise as a notification.
 */
import { useState } from "react";
import {
  createHealthRecordRequestContext,
  getMissingIdentityDataText,
  notifyDocumentSuccess,
} from "../../../health-record/alerts.ts";
import { isParentsDossierManualUpdate } from "../../../health-record/settings.ts";
import { UiButton, UiDialog, UiNotice, UiText, UiTextInput, useKiv } from "../../../kit/index.ts";
import { getLoggedHealthRecordUser } from "../../../records/health-record-user.ts";
import { handleAppWideError } from "../../../shell/response-errors.ts";
import { t } from "../../../translations/translator.ts";
import { getErrorText, toErrorResponse } from "../response-errors.ts";
import { useDossier, useDossierDispatch } from "../store.ts";
import { fetchEpisodes } from "../thunks.ts";

/**
 * Asks for the id of a new result, and then updates the family member's record. Some clinics do not update these
 * records automatically.
 */
export function ManualUpdateBlock() {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const userid = useDossier((state) => state.currentUserId) ?? "";
  const [isOpen, setIsOpen] = useState(false);
  const [isLoading, setIsLoading] = useState(false);
  const [error, setError] = useState("");
  const [resultId, setResultId] = useState("");

  // Both ids are turned into strings, so 42 and "42" count as the same person.
  const isOwnRecord = String(userid) === String(KIV.getLoggedUserId());
  // The block appears only for somebody else's record, with the manual update setting on and the
  // dossier integrated. The return has to stay below the hooks.
  if (isOwnRecord || !isParentsDossierManualUpdate(KIV) || !KIV.config.isDossierIntegrated(KIV)) return null;

  const open = () => {
    // Closing the dialog only hides it, so the error and the id from the previous attempt are
    // cleared on opening.
    setError("");
    setResultId("");
    setIsOpen(true);
  };
  const update = async () => {
    // The text field can submit as well as the button, so a second submission during a running
    // request is stopped here.
    if (isLoading) return;
    // An id of spaces only, such as "  ", trims to an empty string: the alert is set and no
    // request is sent. A usable id clears the previous error.
    setError(resultId.trim() ? "" : t("Dossier Fields Alert"));
    if (!resultId.trim()) return;
    setIsLoading(true);
    const requestContext = createHealthRecordRequestContext(KIV, userid);
    try {
      await getLoggedHealthRecordUser(KIV)._confirmDossierTwoFactor(userid, null, resultId.trim(), false);
      // Once the user has left the page, success is reported by notification, and neither the list
      // nor the dialog is touched.
      if (!requestContext.isStillOnPage()) {
        notifyDocumentSuccess(KIV, requestContext);
        return;
      }
      // Closes the dialog even if the new list cannot be fetched, because the page then shows the error.
      await dispatch(fetchEpisodes(KIV));
      setIsOpen(false);
    } catch (errorResponse) {
      // App-wide errors are offered first; if one is handled there, no message of this block is
      // shown.
      const isHandled = handleAppWideError(KIV, toErrorResponse(errorResponse));
      // A text about missing identity data takes precedence over the general error text, which is
      // used when the first is null or undefined.
      const msg = getMissingIdentityDataText(KIV, userid, errorResponse) ?? getErrorText(errorResponse);
      if (!isHandled && requestContext.isStillOnPage()) setError(msg);
      else if (!isHandled) requestContext.notify({ type: "danger", msg });
    }
    // Reached after a successful update and after an error, so the dialog can be submitted again.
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
