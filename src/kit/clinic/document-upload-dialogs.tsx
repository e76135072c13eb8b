import { useState } from "react";
import { t } from "../../phrases/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiIcon } from "../display/icon.tsx";
import { UiText } from "../display/text.tsx";
import { UiCheckbox } from "../inputs/checkbox.tsx";
import { FieldError } from "../inputs/field.tsx";
import { UiTextInput } from "../inputs/text-input.tsx";
import { UiDialog } from "../overlays/dialog.tsx";
import { supportedExtensions } from "./file-types.ts";
import { uploadProblem } from "./upload-document.ts";
import type { UploadState } from "./upload-state.ts";

function UnsupportedFileDialog({ upload }: { upload: UploadState }) {
  const isEmpty = upload.inputRef.current?.files?.[0]?.size === 0;
  const chooseAnother = () => {
    upload.reset();
    upload.chooseFile();
  };
  return (
    <UiDialog
      open={upload.status === "STATUS_FILE_NOT_SUPPORTED"}
      title={t("KIV Upload File Not Supported Title")}
      onClose={upload.reset}
    >
      <UiDialog.Content>
        {isEmpty ? (
          <UiText size="medium">{t("Kiv File Empty")}</UiText>
        ) : (
          <>
            <UiText size="medium">{t("KIV Upload File Not Supported Description")}</UiText>
            <ul className="ui-upload__extensions">
              {supportedExtensions(upload.isAdmin).map((extension) => (
                <li key={extension}>{extension.toUpperCase()}</li>
              ))}
            </ul>
          </>
        )}
      </UiDialog.Content>
      <UiDialog.Footer>
        <UiButton onClick={chooseAnother}>{t("KIV Upload Another Document")}</UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}

export interface UploadDialogsProps {
  upload: UploadState;
  policy?: string;
  whom?: string;
}

/** What a chosen file leads to. */
export const UploadDialogs = (props: UploadDialogsProps) => (
  <>
    <UploadDialog {...props} />
    <UnsupportedFileDialog upload={props.upload} />
  </>
);

function UploadDialog({ upload, policy, whom }: UploadDialogsProps) {
  const { status, setStatus, privacyAccepted, setPrivacyAccepted, isAdmin } = upload;
  const [problem, setProblem] = useState<string>();
  const [sending, setSending] = useState(false);
  const isReading = status === "STATUS_READ_POLICY";

  const close = () => {
    if (sending) return;
    // Whoever has read the notice goes on with the file.
    if (isReading) return setStatus("STATUS_FILE_SUPPORTED");
    upload.reset();
    setProblem(undefined);
  };
  const insert = async () => {
    const file = upload.inputRef.current?.files?.[0];
    if (!privacyAccepted) return setProblem(t("KIV Dialog Upload Document Privacy Validation Error"));
    if (!file) return;
    setProblem(undefined);
    setSending(true);
    try {
      await upload.uploadDoc?.(file);
      setStatus("STATUS_POLICY_ACCEPTED");
    } catch (failure) {
      setProblem(uploadProblem(failure));
    }
    setSending(false);
  };
  const tick = () => {
    setPrivacyAccepted(!privacyAccepted);
    setProblem(undefined);
  };

  return (
    <UiDialog
      open={isReading || status === "STATUS_FILE_SUPPORTED"}
      title={isReading ? undefined : t("KIV Dialog Upload Document Title")}
      label={t("KIV Dialog Upload Document Privacy")}
      onClose={close}
    >
      <UiDialog.Content>
        {isReading ? (
          <>
            <button
              type="button"
              className="ui-square-button ui-upload__mark ui-upload__mark--back"
              aria-label={t("Back")}
              onClick={() => setStatus("STATUS_FILE_SUPPORTED")}
            >
              <UiIcon name="AngleLeftSolid" color="text" size="large" />
            </button>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText */}
            {policy && <UiText size="medium" dangerouslySetInnerHTML={policy} />}
          </>
        ) : (
          <>
            {whom && (
              <UiText size="medium" weight="semiBold">
                {whom}
              </UiText>
            )}
            <UiTextInput
              disabled
              icon="FileArrowUpLight"
              placeholder={upload.filename}
              label={`${t("KIV Chosen Document")} ${upload.filename}`}
            />
            {!isAdmin && (
              <UiCheckbox checked={privacyAccepted} onClick={tick}>
                <button type="button" className="ui-inline-link" onClick={() => setStatus("STATUS_READ_POLICY")}>
                  {t("KIV Dialog Upload Document Privacy")}
                </button>
              </UiCheckbox>
            )}
            {problem && <FieldError>{problem}</FieldError>}
          </>
        )}
      </UiDialog.Content>
      {!isReading && (
        <UiDialog.Footer>
          <UiButton loading={sending} onClick={insert}>
            {t("Insert")}
          </UiButton>
        </UiDialog.Footer>
      )}
    </UiDialog>
  );
}
