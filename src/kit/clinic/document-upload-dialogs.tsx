/*
 * Asks the user to confirm a chosen file, or rejects it, depending on the step in the shared
 * `upload` object. The file itself is read from the file input when it is needed, so the input
 * must keep it until the upload ends. A successful upload moves on to `STATUS_POLICY_ACCEPTED`,
 * which closes the dialog, while a failed one leaves the step alone and shows an error. The
 * privacy policy is a second view of the confirmation dialog, with its own step.
 */
import { useState } from "react";
import { t } from "../../translations/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiIcon } from "../display/icon.tsx";
import { UiText } from "../display/text.tsx";
import { UiCheckbox } from "../inputs/checkbox.tsx";
import { UiTextInput } from "../inputs/text-input.tsx";
import { FieldError } from "../inputs/use-field.tsx";
import { UiDialog } from "../overlays/dialog.tsx";
import { getUploadErrorText } from "./documents-slice.ts";
import { getSupportedExtensions } from "./file-types.ts";
import type { UploadState } from "./use-upload-state.ts";

function UnsupportedFileDialog({ upload }: { upload: UploadState }) {
  // Distinguishes a file of 0 bytes from one of the wrong type, because both lead to the same
  // step. Without a file the comparison is false, and the list of extensions is shown.
  const isEmpty = upload.inputRef.current?.files?.[0]?.size === 0;
  // Resets first, so that the field does not stay at the unsupported file if the user cancels the
  // picker.
  const chooseAnotherFile = () => {
    upload.reset();
    upload.openFilePicker();
  };
  return (
    <UiDialog
      open={upload.step === "STATUS_FILE_NOT_SUPPORTED"}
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
              {getSupportedExtensions(upload.isAdmin).map((extension) => (
                <li key={extension}>{extension.toUpperCase()}</li>
              ))}
            </ul>
          </>
        )}
      </UiDialog.Content>
      <UiDialog.Footer>
        <UiButton onClick={chooseAnotherFile}>{t("KIV Upload Another Document")}</UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}

export interface UploadDialogsProps {
  upload: UploadState;
  policy?: string;
  patientName?: string;
}

/**
 * After the user has chosen a file, shows a dialog to upload the file, or a dialog that explains why the file is not
 * supported.
 */
export const UploadDialogs = (props: UploadDialogsProps) => (
  <>
    <ConfirmUploadDialog {...props} />
    <UnsupportedFileDialog upload={props.upload} />
  </>
);

function ConfirmUploadDialog({ upload, policy, patientName }: UploadDialogsProps) {
  const { step, setStep, privacyAccepted, setPrivacyAccepted, isAdmin } = upload;
  const [errorText, setErrorText] = useState<string>();
  const [isUploading, setIsUploading] = useState(false);
  // Both views belong to one component, so an error text is still there when the user returns from
  // the policy.
  const isPolicyShown = step === "STATUS_READ_POLICY";

  const close = () => {
    // A running upload is not cancelled by closing. If the field were reset now, the end of the
    // upload would still set the step to `STATUS_POLICY_ACCEPTED`.
    if (isUploading) return;
    // Closing the privacy policy returns to the upload dialog.
    if (isPolicyShown) return setStep("STATUS_FILE_SUPPORTED");
    upload.reset();
    // The error is kept here and not in `upload`, so it is cleared separately. Otherwise it could
    // appear beside the next file.
    setErrorText(undefined);
  };
  const uploadFile = async () => {
    const file = upload.inputRef.current?.files?.[0];
    // This also applies to staff, who see no checkbox, so `privacyAccepted` must already be true
    // for them.
    if (!privacyAccepted) return setErrorText(t("KIV Dialog Upload Document Privacy Validation Error"));
    if (!file) return;
    setErrorText(undefined);
    setIsUploading(true);
    try {
      // A rejection skips the next line, so the dialog stays open and the button can send the same
      // file again. Without an `uploadDoc`, the step advances at once.
      await upload.uploadDoc?.(file);
      setStep("STATUS_POLICY_ACCEPTED");
    } catch (error) {
      setErrorText(getUploadErrorText(error));
    }
    // Reached after success and failure alike, because the error is caught above. Until then,
    // `close` does nothing.
    setIsUploading(false);
  };
  const togglePrivacyAccepted = () => {
    setPrivacyAccepted(!privacyAccepted);
    // Removes the error of a failed upload too, because both kinds of error share one text.
    setErrorText(undefined);
  };

  return (
    <UiDialog
      open={isPolicyShown || step === "STATUS_FILE_SUPPORTED"}
      title={isPolicyShown ? undefined : t("KIV Dialog Upload Document Title")}
      label={t("KIV Dialog Upload Document Privacy")}
      onClose={close}
    >
      <UiDialog.Content>
        {isPolicyShown ? (
          <>
            <button
              type="button"
              className="ui-square-button ui-upload__mark ui-upload__mark--back"
              aria-label={t("Back")}
              onClick={() => setStep("STATUS_FILE_SUPPORTED")}
            >
              <UiIcon name="AngleLeftSolid" color="text" size="large" />
            </button>
            {/* biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup */}
            {policy && <UiText size="medium" dangerouslySetInnerHTML={policy} />}
          </>
        ) : (
          <>
            {patientName && (
              <UiText size="medium" weight="semiBold">
                {patientName}
              </UiText>
            )}
            <UiTextInput
              disabled
              icon="FileArrowUpLight"
              placeholder={upload.filename}
              label={`${t("KIV Chosen Document")} ${upload.filename}`}
            />
            {!isAdmin && (
              <UiCheckbox checked={privacyAccepted} onClick={togglePrivacyAccepted}>
                <button type="button" className="ui-inline-link" onClick={() => setStep("STATUS_READ_POLICY")}>
                  {t("KIV Dialog Upload Document Privacy")}
                </button>
              </UiCheckbox>
            )}
            {errorText && <FieldError>{errorText}</FieldError>}
          </>
        )}
      </UiDialog.Content>
      {!isPolicyShown && (
        <UiDialog.Footer>
          <UiButton loading={isUploading} onClick={uploadFile}>
            {t("Insert")}
          </UiButton>
        </UiDialog.Footer>
      )}
    </UiDialog>
  );
}
