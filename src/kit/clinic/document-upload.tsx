import { useId, useState } from "react";
import { t } from "../../phrases/translator.ts";
import { UiActionRow } from "../actions/action-row.tsx";
import { UiFlexBox } from "../display/flex-box.tsx";
import { UiIcon } from "../display/icon.tsx";
import { UiText } from "../display/text.tsx";
import { FieldError } from "../inputs/field.tsx";
import { FieldTitle } from "../inputs/form-field.tsx";
import { latePart } from "../late-part.ts";
import { UiConfirmDialog } from "../overlays/confirm-dialog.tsx";
import { useLatePart } from "../use-late-part.ts";
import type { UploadDialogsProps } from "./document-upload-dialogs.tsx";
import { acceptedTypes } from "./file-types.ts";
import { type UploadState, useUploadState } from "./upload-state.ts";
import "./document-upload.css";

interface UiDocumentUploadProps {
  title?: string;
  /** May hold markup. */
  description?: string;
  isRequired?: boolean;
  error?: string;
  /** Staff accept no privacy text, and may attach more kinds of files. */
  isAdmin: boolean;
  uploadDoc?: (file: File) => unknown;
  deleteDoc?: () => unknown;
  /** The privacy text; may hold markup. */
  policy?: string;
  /** The document's name in the row of the attached file. */
  label?: string;
  /** Name of the file that is attached already. */
  filename?: string;
  /** Whose document it becomes, for staff: the window covers the patient's page. */
  whom?: string;
}

const uploadDialogs = latePart<UploadDialogsProps>(
  async () => (await import("./document-upload-dialogs.tsx")).UploadDialogs,
);

export function UiDocumentUpload(props: UiDocumentUploadProps) {
  const { title, description, isRequired, error, isAdmin = false, policy, label, whom } = props;
  const upload = useUploadState({
    isAdmin,
    uploadDoc: props.uploadDoc,
    deleteDoc: props.deleteDoc,
    filename: props.filename,
  });
  const id = useId();
  const isAttached = ["STATUS_POLICY_ACCEPTED", "STATUS_POLICY_DELETE_FILE"].includes(upload.status);
  const isChosen = upload.status !== "STATUS_START" && !isAttached;
  // Whose line has failed chooses the file again.
  const UploadDialogs = useLatePart(uploadDialogs, isChosen, upload.reset);
  return (
    <UiFlexBox gap="small">
      <div id={id}>
        <FieldTitle isRequired={isRequired}>{title}</FieldTitle>
      </div>
      {description && (
        // biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned by UiText
        <UiText size="medium" color="text_light" dangerouslySetInnerHTML={description} />
      )}
      <input
        ref={upload.inputRef}
        type="file"
        hidden
        aria-labelledby={id}
        accept={acceptedTypes(isAdmin)}
        // The same file chosen again counts as a new choice.
        onClick={(event) => {
          event.currentTarget.value = "";
        }}
        onChange={upload.takeFile}
      />
      <div>
        {isAttached ? (
          <FileRow upload={upload} label={label} />
        ) : (
          <UiActionRow icon="PlusSolid" onClick={upload.chooseFile}>
            {t("KIV Add Document Button")}
          </UiActionRow>
        )}
      </div>
      {error && <FieldError>{error}</FieldError>}
      {UploadDialogs && <UploadDialogs upload={upload} policy={policy} whom={whom} />}
      <DeleteStep upload={upload} />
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
      onClick={() => upload.setStatus("STATUS_POLICY_DELETE_FILE")}
    >
      <UiIcon name="TrashCanLight" color="danger" size="medium" />
    </button>
  </div>
);

function DeleteStep({ upload }: { upload: UploadState }) {
  const [deleting, setDeleting] = useState(false);
  const [failed, setFailed] = useState(false);
  const remove = async () => {
    setDeleting(true);
    setFailed(false);
    try {
      await upload.deleteDoc?.();
      upload.reset();
    } catch {
      setFailed(true);
    }
    setDeleting(false);
  };
  const keep = () => {
    setFailed(false);
    upload.setStatus("STATUS_POLICY_ACCEPTED");
  };
  return (
    <UiConfirmDialog
      open={upload.status === "STATUS_POLICY_DELETE_FILE"}
      label={t(failed ? "KIV Delete Document Error" : "KIV Delete Document Question", [upload.filename])}
      loading={deleting}
      confirmLabel={t("KIV Delete Document")}
      onConfirm={remove}
      onCancel={keep}
    />
  );
}
