import { useEffect } from "react";
import { namesApart } from "../../../kit/clinic/document-changes.ts";
import { UiDocumentUpload } from "../../../kit/clinic/document-upload.tsx";
import { addDocument, deleteDocument, setInitData, useUploads } from "../../../kit/clinic/upload-document.ts";
import { UiFlexBox, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { uploadFieldProps } from "./field-props.ts";
import type { CustomFieldComponentProps } from "./fields.tsx";

/** Files wait in the page until there is an appointment to send them to. */
export function CustomUploadField({ definition, field }: CustomFieldComponentProps) {
  const KIV = useKiv();
  const [uploads, dispatch] = useUploads();
  const files = uploads.documents.data.filter(({ id }) => id === field.id);
  const names = namesApart(files);
  const { title, descriptionContent, label } = uploadFieldProps(definition);
  const { KIV_UPLOAD_DOCUMENT_OFFLINE_MODE: mode, DOCUMENT_GENERIC } = KIV.constants;

  useEffect(() => void dispatch(setInitData({ mode, reservation: null })), [dispatch, mode]);

  const shared = {
    isAdmin: KIV.isAdminLoggedIn(),
    policy: String(KIV.config.getInstanceConfig("dossierPrivacyPolicy") ?? ""),
    label,
  };
  const type = empty(label) ? undefined : DOCUMENT_GENERIC;
  const upload = (file: File) => dispatch(addDocument(KIV, { file, id: field.id, type })).unwrap();
  return (
    <UiFlexBox gap="small">
      {/* The field that has taken a file gives way to one for the next file. */}
      <UiDocumentUpload
        key={files.length}
        {...shared}
        title={title}
        description={descriptionContent}
        isRequired={field.required}
        error={field.error && files.length === 0 ? t("Kiv Field Mandatory") : undefined}
        uploadDoc={upload}
      />
      {KIV.isKioskKiv() && field.required && files.length === 0 && (
        <UiText size="medium">{t("Kiosk File Elsewhere")}</UiText>
      )}
      {files.map(({ downloadid }, at) => (
        <UiDocumentUpload
          key={downloadid}
          {...shared}
          filename={names[at]}
          deleteDoc={() => dispatch(deleteDocument(KIV, { downloadid })).unwrap()}
        />
      ))}
    </UiFlexBox>
  );
}
