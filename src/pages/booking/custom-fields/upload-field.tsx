/*
 * Lets a patient attach files to one of the clinic's own fields. The files are kept in the shared
 * documents store under the id of the field, not in the booking data, so onChange is not used
 * here. One empty upload control is followed by a control for each file already added, which can
 * delete it.
 */
import { useEffect } from "react";
import { getDistinctFilenames } from "../../../kit/clinic/document-changes.ts";
import { UiDocumentUpload } from "../../../kit/clinic/document-upload.tsx";
import {
  addDocument,
  deleteDocument,
  setInitData,
  useUploadedDocumentsStore,
} from "../../../kit/clinic/documents-slice.ts";
import { UiFlexBox, UiText, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { uploadFieldProps } from "./field-props.ts";
import type { CustomFieldComponentProps } from "./fields.tsx";

/** Collects files. They are uploaded once the appointment exists. */
export function CustomUploadField({ definition, field }: CustomFieldComponentProps) {
  const KIV = useKiv();
  const [uploads, dispatch] = useUploadedDocumentsStore();
  // The store holds the files of all upload fields, so each field picks out its own by id.
  const files = uploads.documents.data.filter(({ id }) => id === field.id);
  // The names are read by index below, so this list and the files must keep the same order.
  const filenames = getDistinctFilenames(files);
  const { title, descriptionContent, label } = uploadFieldProps(definition);
  const { KIV_UPLOAD_DOCUMENT_OFFLINE_MODE: mode, DOCUMENT_GENERIC } = KIV.constants;

  // An effect may return only a cleanup function, so void discards the result of dispatch.
  useEffect(() => void dispatch(setInitData({ mode, reservation: null })), [dispatch, mode]);

  const sharedProps = {
    isAdmin: KIV.isAdminLoggedIn(),
    policy: String(KIV.config.getInstanceConfig("dossierPrivacyPolicy") ?? ""),
    label,
  };
  const type = empty(label) ? undefined : DOCUMENT_GENERIC;
  // With unwrap a failed upload rejects the promise, so the upload control can notice it.
  const uploadFile = (file: File) => dispatch(addDocument(KIV, { file, id: field.id, type })).unwrap();
  // The error depends on the number of files as well, so it disappears once a file is added,
  // although the field in the store is unchanged.
  return (
    <UiFlexBox gap="small">
      {/* The key changes with each upload. React then creates an empty field for the next file. */}
      <UiDocumentUpload
        key={files.length}
        {...sharedProps}
        title={title}
        description={descriptionContent}
        isRequired={field.required}
        error={field.error && files.length === 0 ? t("Kiv Field Mandatory") : undefined}
        uploadDoc={uploadFile}
      />
      {KIV.isKioskKiv() && field.required && files.length === 0 && (
        <UiText size="medium">{t("Kiosk File Elsewhere")}</UiText>
      )}
      {files.map(({ downloadid }, index) => (
        <UiDocumentUpload
          key={downloadid}
          {...sharedProps}
          filename={filenames[index]}
          deleteDoc={() => dispatch(deleteDocument(KIV, { downloadid })).unwrap()}
        />
      ))}
    </UiFlexBox>
  );
}
