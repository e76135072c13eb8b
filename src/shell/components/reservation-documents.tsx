import { useEffect, useEffectEvent, useRef, useState } from "react";
import { Provider, useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import type { RefreshFunction } from "../../core/page/page-refresh.ts";
import { pendingChanges } from "../../core/page/pending-changes.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { NOT_OFFERED_EXCEPTION } from "../../core/requests/response-check.ts";
import { fetchReservationDocuments, getDistinctFilenames } from "../../kit/clinic/document-changes.ts";
import { UiDocumentUpload } from "../../kit/clinic/document-upload.tsx";
import {
  addDocument,
  deleteDocument,
  loadDocuments,
  type StateWithDocuments,
  setInitData,
  type UploadedDocument,
  uploadDocumentReducer,
} from "../../kit/clinic/documents-slice.ts";
import { UiButton, UiConfirmDialog, UiFlexBox, UiIcon, UiNotice, UiSpinner, UiText, useKiv } from "../../kit/index.ts";
import { useAppEvent, usePartRefresh } from "../../kit/use-app-event.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { getDownloadDocumentUrl } from "../../services/download-urls.ts";
import { openUrlWhenReady } from "../../services/open-url-when-ready.ts";
import { t } from "../../translations/translator.ts";
import { toInteger } from "../../utilities/numbers.ts";
import "./reservation-documents.css";

/** Type of documents that the clinic uploads. Patients cannot delete them. */
const MEDICAL_REPORT_TYPE = 0;

const useDocumentsSelector = useSelector.withTypes<StateWithDocuments>();
const useDocumentsDispatch = useDispatch.withTypes<PageStore<StateWithDocuments>["dispatch"]>();

interface ReservationDocumentsWidgetProps {
  /** Identifies the widget if a page contains several. */
  id: string;
  title: string;
  /** Explains what can be uploaded, or says that there are no documents. */
  description: string;
  reservation: ReservationFields;
  mode: string;
  /** Document types for uploads. Only the first one is used. */
  documentTypes: readonly (number | string)[];
  showUploadButton: boolean;
  showDocuments: boolean;
  /** Shown to staff in the upload dialog. */
  patientName?: string;
}

/** The documents of an appointment, for patients on its page, and for staff in the patient's card and the agenda. */
export function ReservationDocumentsWidget(props: ReservationDocumentsWidgetProps) {
  // Creates its own store, because the pages that use the widget have different stores.
  const [store] = useState(() => StoreFactory<StateWithDocuments>({}, { uploadDocument: uploadDocumentReducer }));
  return (
    <Provider store={store}>
      <DocumentsSection {...props} />
    </Provider>
  );
}

function DocumentsSection(props: ReservationDocumentsWidgetProps) {
  const { id, title, description, reservation, mode, documentTypes, showUploadButton, showDocuments, patientName } =
    props;
  const KIV = useKiv();
  const dispatch = useDocumentsDispatch();
  const { data, apiStatus, error } = useDocumentsSelector((state) => state.uploadDocument.documents);
  const hasFailed = showDocuments && apiStatus === ApiStatus.rejected;
  // Without a list, shows the number of documents that came with the appointment, and those that were just uploaded.
  const isListOffered = !hasFailed || error !== NOT_OFFERED_EXCEPTION;
  const documentCount = toInteger(reservation.documents_number);
  const isEmpty = data.length === 0 && (isListOffered ? apiStatus === ApiStatus.fulfilled : documentCount === 0);
  const filenames = getDistinctFilenames(data);
  const [uploadFieldKey, setUploadFieldKey] = useState(0);

  useEffect(() => {
    dispatch(setInitData({ mode, reservation: { resid: reservation.resid ?? undefined, patientName } }));
    if (showDocuments) dispatch(loadDocuments(KIV, {}));
  }, [KIV, dispatch, mode, reservation.resid, showDocuments, patientName]);

  /** Fetches documents that others have added. After an error, the current list stays. */
  const refresh: RefreshFunction = async (isLatest) => {
    if (!showDocuments) return true;
    const documents = await fetchReservationDocuments(KIV, reservation.resid ?? undefined).catch(() => undefined);
    if (documents && isLatest()) dispatch(loadDocuments.fulfilled({ documents }, "", {}));
    // Does not retry at once if the platform offers no list.
    return documents !== undefined || !isListOffered;
  };
  usePartRefresh(refresh);
  const refreshSilently = useEffectEvent(refresh);

  useEffect(() => {
    const widgetHandle = {
      loadDocuments({ silent, id: requestedId }: { silent: boolean; id: string }) {
        if (requestedId !== id || !showDocuments) return;
        if (silent) void refreshSilently(() => true);
        else dispatch(loadDocuments(KIV, {}));
      },
    };
    KIV.UploadDocument = widgetHandle;
    return () => {
      if (KIV.UploadDocument === widgetHandle) delete KIV.UploadDocument;
    };
  }, [KIV, dispatch, id, showDocuments]);

  // After a failed upload, the file stays in the upload field for another attempt. Empties the field when the upload is
  // no longer pending, for example because the app has found the document on the platform.
  const hasUploadFailed = useRef(false);
  useAppEvent("change:state", (subject) => {
    const isUploadOfAppointment = subject.startsWith(`document:${reservation.resid}:`);
    if (!hasUploadFailed.current || !isUploadOfAppointment || pendingChanges.get(subject)?.state !== "made") return;
    hasUploadFailed.current = false;
    setUploadFieldKey((count) => count + 1);
  });

  const upload = async (file: File) => {
    try {
      const [type = KIV.isAdminLoggedIn() ? MEDICAL_REPORT_TYPE : undefined] = documentTypes;
      await dispatch(addDocument(KIV, { file, type })).unwrap();
    } catch (error) {
      // Reloads the list, so that the user can see whether the document has arrived.
      dispatch(loadDocuments(KIV, { silent: true }));
      hasUploadFailed.current = true;
      throw error;
    }
    // Fetches the new document's id, because users can open and remove the document only with this id.
    if (showDocuments) await dispatch(loadDocuments(KIV, { silent: true }));
    // A new key replaces the upload field with an empty one for the next file.
    setUploadFieldKey(uploadFieldKey + 1);
  };
  return (
    <section className="qv-documents" data-e2eid={`reservation-documents-${id}`}>
      <UiFlexBox gap="small">
        <h2 className="qv-documents__title">{title}</h2>
        {(showUploadButton || isEmpty) && (
          <UiText size="medium" color="text_light">
            {description}
          </UiText>
        )}
        {showDocuments && apiStatus === ApiStatus.pending && <UiSpinner />}
        {!isListOffered && data.length === 0 && documentCount > 0 && (
          <UiText size="medium">{t("KIV Documents Number", [documentCount])}</UiText>
        )}
        {hasFailed && isListOffered && (
          <UiNotice type="warning">
            {t("KIV Documents Not Loaded")}{" "}
            <UiButton type="text" onClick={() => dispatch(loadDocuments(KIV, { redirectsToSignIn: true }))}>
              {t("Retry")}
            </UiButton>
          </UiNotice>
        )}
        {showDocuments &&
          data.map((document, index) => (
            <DocumentRow
              key={document.downloadid}
              document={document}
              filename={filenames[index] ?? ""}
              isReadOnly={!isListOffered}
            />
          ))}
        {showUploadButton && (
          <UiDocumentUpload
            key={uploadFieldKey}
            isAdmin={KIV.isAdminLoggedIn()}
            policy={String(KIV.config.getInstanceConfig("dossierPrivacyPolicy") ?? "")}
            uploadDoc={upload}
            patientName={props.patientName}
          />
        )}
      </UiFlexBox>
    </section>
  );
}

/** Patients can delete only their own documents, which always have the general type. */
const canDeleteDocument = (KIV: Kiv, { type }: UploadedDocument): boolean =>
  KIV.isAdminLoggedIn() || toInteger(type) === KIV.constants.DOCUMENT_GENERIC;

interface DocumentRowProps {
  document: UploadedDocument;
  filename: string;
  /** Shows only the name, because the document's id is unknown. */
  isReadOnly: boolean;
}

function DocumentRow({ document, filename, isReadOnly }: DocumentRowProps) {
  const KIV = useKiv();
  const dispatch = useDocumentsDispatch();
  const [isConfirming, setIsConfirming] = useState(false);
  const [isDeleting, setIsDeleting] = useState(false);
  const { downloadid } = document;

  const openDocument = async () => {
    const isFound = await openUrlWhenReady(KIV, () => getDownloadDocumentUrl(KIV, downloadid));
    if (!isFound) KIV.execute("KIV:alert", { type: "danger", msg: t("Something Went Wrong") });
  };
  const confirmDelete = async () => {
    setIsDeleting(true);
    const action = await dispatch(deleteDocument(KIV, { downloadid }));
    if (deleteDocument.rejected.match(action)) {
      setIsDeleting(false);
      setIsConfirming(false);
      dispatch(loadDocuments(KIV, { silent: true }));
    }
  };
  return (
    <div className="qv-documents__row">
      <UiText
        size="medium"
        icon={{ name: "FileLinesLight", color: "primary" }}
        onClick={isReadOnly || KIV.isKioskKiv() ? undefined : openDocument}
      >
        {filename}
      </UiText>
      {!isReadOnly && canDeleteDocument(KIV, document) && (
        <button
          type="button"
          className="qv-documents__delete"
          aria-label={`${t("KIV Delete Document")} ${filename}`}
          onClick={() => setIsConfirming(true)}
        >
          <UiIcon name="TrashCanLight" color="danger" size="medium" />
        </button>
      )}
      <UiConfirmDialog
        open={isConfirming}
        label={t("KIV Delete Document Question", [filename])}
        confirmLabel={t("KIV Delete Document")}
        loading={isDeleting}
        onConfirm={confirmDelete}
        onCancel={() => setIsConfirming(false)}
      />
    </div>
  );
}
