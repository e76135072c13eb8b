/*
 * A form field for attaching a single file, driven by the step that `useUploadState` holds. At the
 * start it shows a button that opens the file picker; a chosen file leads to the dialogs, and an
 * accepted one to a row with its name. The row's delete button only changes the step, which opens
 * a confirmation, and that either resets the field or returns to the row. All parts receive the
 * same `upload` object, so a step set in one of them changes what the others show.
 */
import { useId, useState } from "react";
import { t } from "../../translations/translator.ts";
import { UiActionRow } from "../actions/action-row.tsx";
import { UiFlexBox } from "../display/flex-box.tsx";
import { UiIcon } from "../display/icon.tsx";
import { UiText } from "../display/text.tsx";
import { FormFieldTitle } from "../inputs/form-field.tsx";
import { FieldError } from "../inputs/use-field.tsx";
import { createLazyComponentLoader } from "../lazy-component.ts";
import { UiConfirmDialog } from "../overlays/confirm-dialog.tsx";
import { useLazyComponent } from "../use-lazy-component.ts";
import type { UploadDialogsProps } from "./document-upload-dialogs.tsx";
import { getAcceptAttribute } from "./file-types.ts";
import { type UploadState, useUploadState } from "./use-upload-state.ts";
import "./document-upload.css";

interface UiDocumentUploadProps {
  title?: string;
  /** May contain HTML. */
  description?: string;
  isRequired?: boolean;
  error?: string;
  /** Staff need not accept the privacy policy, and may upload more types of files. */
  isAdmin: boolean;
  uploadDoc?: (file: File) => unknown;
  deleteDoc?: () => unknown;
  /** The privacy policy. May contain HTML. */
  policy?: string;
  /** Name of the document, shown above the filename. */
  label?: string;
  /** Name of a file that was attached earlier. */
  filename?: string;
  /** Patient's name, shown to staff because the dialog covers the patient's page. */
  patientName?: string;
}

/**
 * The dynamic import keeps the dialogs out of the initial code. The import of their props above is
 * only a type, so it does not load the module.
 */
const lazyUploadDialogs = createLazyComponentLoader<UploadDialogsProps>(
  async () => (await import("./document-upload-dialogs.tsx")).UploadDialogs,
);

export function UiDocumentUpload(props: UiDocumentUploadProps) {
  const { title, description, isRequired, error, isAdmin = false, policy, label, patientName } = props;
  const upload = useUploadState({
    isAdmin,
    uploadDoc: props.uploadDoc,
    deleteDoc: props.deleteDoc,
    filename: props.filename,
  });
  // Gives each field on a page its own id, so that the hidden input is labelled by its own title.
  const id = useId();
  // The deletion step counts as attached, so the file's row stays visible behind the confirmation.
  const isAttached = ["STATUS_POLICY_ACCEPTED", "STATUS_POLICY_DELETE_FILE"].includes(upload.step);
  // For example, `STATUS_FILE_SUPPORTED` and `STATUS_READ_POLICY` need the dialogs, whereas
  // `STATUS_START` and `STATUS_POLICY_DELETE_FILE` do not.
  const isDialogNeeded = upload.step !== "STATUS_START" && !isAttached;
  // If the dialogs cannot be loaded, resets the field, so that the user can choose the file again.
  const UploadDialogs = useLazyComponent(lazyUploadDialogs, isDialogNeeded, upload.reset);
  return (
    <UiFlexBox gap="small">
      <div id={id}>
        <FormFieldTitle isRequired={isRequired}>{title}</FormFieldTitle>
      </div>
      {description && (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: UiText sanitizes the markup
        <UiText size="medium" color="text_light" dangerouslySetInnerHTML={description} />
      )}
      <input
        ref={upload.inputRef}
        type="file"
        hidden
        aria-labelledby={id}
        accept={getAcceptAttribute(isAdmin)}
        // Clears the input, so that the same file can be chosen again.
        onClick={(event) => {
          event.currentTarget.value = "";
        }}
        onChange={upload.handleFileChange}
      />
      <div>
        {isAttached ? (
          <FileRow upload={upload} label={label} />
        ) : (
          <UiActionRow icon="PlusSolid" onClick={upload.openFilePicker}>
            {t("KIV Add Document Button")}
          </UiActionRow>
        )}
      </div>
      {error && <FieldError>{error}</FieldError>}
      {UploadDialogs && <UploadDialogs upload={upload} policy={policy} patientName={patientName} />}
      <DeleteDialog upload={upload} />
    </UiFlexBox>
  );
}

const FileRow = ({ upload, label }: { upload: UploadState; label?: string }) => (
  <div className="ui-upload__file">
    <UiIcon name="FileLinesLight" color="primary" size="medium" />
    <div className="ui-upload__names">
      <UiText size="medium">{label}</UiText>
      <UiText color="text_light">{upload.filename}</UiText>
    </div>
    <button
      type="button"
      className="ui-square-button ui-upload__mark"
      aria-label={`${t("KIV Delete Document")} ${upload.filename}`}
      onClick={() => upload.setStep("STATUS_POLICY_DELETE_FILE")}
    >
      <UiIcon name="TrashCanLight" color="danger" size="medium" />
    </button>
  </div>
);

/**
 * Confirms and carries out the deletion. It is rendered at every step and merely opened by one of
 * them, so its two flags outlive a closed dialog and have to be reset by hand.
 */
function DeleteDialog({ upload }: { upload: UploadState }) {
  const [isDeleting, setIsDeleting] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const deleteFile = async () => {
    setIsDeleting(true);
    // Brings back the question in place of the error text while a new attempt runs.
    setHasFailed(false);
    try {
      // The field is reset only after the deletion has succeeded. If it rejects, the step stays
      // the same, so the dialog remains open with the error text and confirming again retries.
      // Without a `deleteDoc`, the field is reset straight away.
      await upload.deleteDoc?.();
      upload.reset();
    } catch {
      setHasFailed(true);
    }
    setIsDeleting(false);
  };
  const cancel = () => {
    // Otherwise the next opening would start with the old error instead of the question.
    setHasFailed(false);
    upload.setStep("STATUS_POLICY_ACCEPTED");
  };
  return (
    <UiConfirmDialog
      open={upload.step === "STATUS_POLICY_DELETE_FILE"}
      label={t(hasFailed ? "KIV Delete Document Error" : "KIV Delete Document Question", [upload.filename])}
      loading={isDeleting}
      confirmLabel={t("KIV Delete Document")}
      onConfirm={deleteFile}
      onCancel={cancel}
    />
  );
}
