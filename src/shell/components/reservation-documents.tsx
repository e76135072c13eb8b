import { useEffect, useEffectEvent, useRef, useState } from "react";
import { Provider, useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import { openChanges } from "../../core/page/open-changes.ts";
import type { Reading } from "../../core/page/readings.ts";
import { type PageStore, StoreFactory } from "../../core/page/store-factory.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { fetchDocuments, namesApart } from "../../kit/clinic/document-changes.ts";
import { UiDocumentUpload } from "../../kit/clinic/document-upload.tsx";
import {
  addDocument,
  deleteDocument,
  loadDocuments,
  setInitData,
  type UploadDocumentState,
  type UploadedDocument,
  uploadDocumentReducer,
} from "../../kit/clinic/upload-document.ts";
import { UiButton, UiConfirmDialog, UiFlexBox, UiIcon, UiNotice, UiSpinner, UiText, useKiv } from "../../kit/index.ts";
import { useAppEvent, useReading } from "../../kit/use-app-event.ts";
import { t } from "../../phrases/translator.ts";
import type { ReservationFields } from "../../records/reservation-fields.ts";
import { getDownloadDocumentUrl } from "../../services/downloads.ts";
import { openWhenFound } from "../../services/late-window.ts";
import { wholeNumber } from "../../utilities/numbers.ts";
import "./reservation-documents.css";

/** The kind of what the clinic adds, so that it is told from the patient's own, which the patient may take back. */
const MEDICAL_REPORT = 0;

interface DocumentsState {
  uploadDocument: UploadDocumentState;
}

const useDocuments = useSelector.withTypes<DocumentsState>();
const useDocumentsDispatch = useDispatch.withTypes<PageStore<DocumentsState>["dispatch"]>();

interface ReservationDocumentsWidgetProps {
  /** Tells several widgets of a page apart. */
  id: string;
  title: string;
  /** What can be added; where nothing can, it says that there is nothing. */
  description: string;
  reservation: ReservationFields;
  mode: string;
  /** Kinds that an upload can be given; the first one is taken. */
  documentTypes: readonly (number | string)[];
  showUploadButton: boolean;
  showDocuments: boolean;
  /** Named in the window that adds a file. */
  whom?: string;
}

/** The files of an appointment: for patients on its page, for the clinic in the patient's card and the agenda. */
export function ReservationDocumentsWidget(props: ReservationDocumentsWidgetProps) {
  // The widget brings its own store, since the pages around it have stores of different shapes.
  const [store] = useState(() => StoreFactory<DocumentsState>({}, { uploadDocument: uploadDocumentReducer }));
  return (
    <Provider store={store}>
      <Documents {...props} />
    </Provider>
  );
}

function Documents(props: ReservationDocumentsWidgetProps) {
  const { id, title, description, reservation, mode, documentTypes, showUploadButton, showDocuments, whom } = props;
  const KIV = useKiv();
  const dispatch = useDocumentsDispatch();
  const { data, apiStatus } = useDocuments((state) => state.uploadDocument.documents);
  const names = namesApart(data);
  const [added, setAdded] = useState(0);

  useEffect(() => {
    dispatch(setInitData({ mode, reservation: { resid: reservation.resid ?? undefined, whom } }));
    if (showDocuments) dispatch(loadDocuments(KIV, { background: true }));
  }, [KIV, dispatch, mode, reservation.resid, showDocuments, whom]);

  /** What others have sent since. A failure leaves what stands there. */
  const refresh: Reading = async (isLatest) => {
    if (!showDocuments) return true;
    const documents = await fetchDocuments(KIV, reservation.resid ?? undefined, true).catch(() => undefined);
    if (documents && isLatest()) dispatch(loadDocuments.fulfilled({ documents }, "", {}));
    return documents !== undefined;
  };
  useReading(refresh);
  const refreshSilently = useEffectEvent(refresh);

  useEffect(() => {
    const refresher = {
      loadDocuments({ silent, id: asked }: { silent: boolean; id: string }) {
        if (asked !== id || !showDocuments) return;
        if (silent) void refreshSilently(() => true);
        else dispatch(loadDocuments(KIV, {}));
      },
    };
    KIV.UploadDocument = refresher;
    return () => {
      if (KIV.UploadDocument === refresher) delete KIV.UploadDocument;
    };
  }, [KIV, dispatch, id, showDocuments]);

  // A file whose answer was lost has arrived: its field has nothing to say any more.
  const hasFailed = useRef(false);
  useAppEvent("change:state", (matter) => {
    if (!hasFailed.current || !matter.startsWith(`document:${reservation.resid}:`) || openChanges.has(matter)) return;
    hasFailed.current = false;
    setAdded((count) => count + 1);
  });

  const upload = async (file: File) => {
    try {
      const [type = KIV.isAdminLoggedIn() ? MEDICAL_REPORT : undefined] = documentTypes;
      await dispatch(addDocument(KIV, { file, type })).unwrap();
    } catch (failure) {
      // Without the list of before, only the patient can tell whether the document has arrived.
      dispatch(loadDocuments(KIV, { silent: true }));
      hasFailed.current = true;
      throw failure;
    }
    // The connection is back, and with it what could not be had before.
    if (apiStatus === ApiStatus.rejected) dispatch(loadDocuments(KIV, { silent: true }));
    // A new field takes the place of the one that holds the file, ready for another file.
    setAdded(added + 1);
  };
  return (
    <section className="qv-documents" data-e2eid={`reservation-documents-${id}`}>
      <UiFlexBox gap="small">
        <h2 className="qv-documents__title">{title}</h2>
        {(showUploadButton || (apiStatus === ApiStatus.fulfilled && data.length === 0)) && (
          <UiText size="medium" color="text_light">
            {description}
          </UiText>
        )}
        {showDocuments && apiStatus === ApiStatus.pending && <UiSpinner />}
        {showDocuments && apiStatus === ApiStatus.rejected && (
          <UiNotice type="warning">
            {t("KIV Documents Not Loaded")}{" "}
            <UiButton type="text" onClick={() => dispatch(loadDocuments(KIV, {}))}>
              {t("Retry")}
            </UiButton>
          </UiNotice>
        )}
        {showDocuments &&
          data.map((document, at) => (
            <DocumentRow key={document.downloadid} document={document} filename={names[at] ?? ""} />
          ))}
        {showUploadButton && (
          <UiDocumentUpload
            key={added}
            isAdmin={KIV.isAdminLoggedIn()}
            policy={String(KIV.config.getInstanceConfig("dossierPrivacyPolicy") ?? "")}
            uploadDoc={upload}
            whom={props.whom}
          />
        )}
      </UiFlexBox>
    </section>
  );
}

/** The platform names no sender, but what patients send is of the general kind. */
const mayBeRemoved = (KIV: Kiv, { type }: UploadedDocument): boolean =>
  KIV.isAdminLoggedIn() || wholeNumber(type) === KIV.constants.DOCUMENT_GENERIC;

function DocumentRow({ document, filename }: { document: UploadedDocument; filename: string }) {
  const KIV = useKiv();
  const dispatch = useDocumentsDispatch();
  const [asking, setAsking] = useState(false);
  const [deleting, setDeleting] = useState(false);
  const { downloadid } = document;

  const open = async () => {
    const isFound = await openWhenFound(KIV, () => getDownloadDocumentUrl(KIV, downloadid));
    if (!isFound) KIV.execute("KIV:alert", { type: "danger", msg: t("Something Went Wrong") });
  };
  const remove = async () => {
    setDeleting(true);
    const outcome = await dispatch(deleteDocument(KIV, { downloadid }));
    if (deleteDocument.rejected.match(outcome)) {
      setDeleting(false);
      setAsking(false);
      dispatch(loadDocuments(KIV, { silent: true }));
    }
  };
  return (
    <div className="qv-documents__row">
      <UiText
        size="medium"
        icon={{ name: "FileLinesLight", color: "primary" }}
        onClick={KIV.isKioskKiv() ? undefined : open}
      >
        {filename}
      </UiText>
      {mayBeRemoved(KIV, document) && (
        <button
          type="button"
          className="qv-documents__delete"
          aria-label={`${t("KIV Delete Document")} ${filename}`}
          onClick={() => setAsking(true)}
        >
          <UiIcon name="TrashCanLight" color="danger" size="medium" />
        </button>
      )}
      <UiConfirmDialog
        open={asking}
        label={t("KIV Delete Document Question", [filename])}
        confirmLabel={t("KIV Delete Document")}
        loading={deleting}
        onConfirm={remove}
        onCancel={() => setAsking(false)}
      />
    </div>
  );
}
