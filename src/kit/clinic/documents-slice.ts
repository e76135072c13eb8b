import { createSlice, nanoid, type PayloadAction, type ThunkDispatch, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Kiv } from "../../core/kiv.ts";
import { notifyIfFailed, submitChange, untrackChange } from "../../core/page/change-tracker.ts";
import { getPendingChanges } from "../../core/page/pending-change-storage.ts";
import type { Id } from "../../core/platform-data.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { createPlatformThunk } from "../../core/requests/platform-thunk.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../core/requests/requests.ts";
import { TokenService } from "../../core/requests/token-service.ts";
import { getUserFacingMessage, UserFacingError } from "../../core/requests/user-facing-error.ts";
import { uploadReservationDocument } from "../../records/reservation-requests.ts";
import { t } from "../../translations/translator.ts";
import {
  fetchReservationDocuments,
  getReservationDocumentsPath,
  newDocumentChange,
  removedDocumentChange,
  type UploadedDocument,
} from "./document-changes.ts";

export type { UploadedDocument } from "./document-changes.ts";

interface RequestState {
  apiStatus: ApiStatus;
  error: string | null;
}

export interface UploadedDocumentsState {
  /** `constants.KIV_UPLOAD_DOCUMENT_ONLINE_MODE`, or `…OFFLINE_MODE` if the appointment has not been booked yet. */
  mode: string | null;
  /** Only the agenda sets `patientName`, so that messages to staff about a document contain the patient's name. */
  reservation: { resid?: Id; patientName?: string | undefined } | null;
  documents: RequestState & { data: UploadedDocument[] };
  addDocument: RequestState;
  deleteDocument: RequestState;
  updateToken: RequestState;
}

/** Creates the request body for uploading a document to an appointment or a deferred request. */
export const createUploadBody = ({ filename = "", content = "", type = 3, id = "" }: Partial<UploadedDocument>) => ({
  filename,
  content,
  type,
  custom_field: id,
});

export type StateWithDocuments = { uploadDocument: UploadedDocumentsState };
const getUploadedDocumentsState = (state: () => unknown) => (state() as StateWithDocuments).uploadDocument;

const isForBookingDraft = (KIV: Kiv, { mode }: UploadedDocumentsState) =>
  mode === KIV.constants.KIV_UPLOAD_DOCUMENT_OFFLINE_MODE;

/** Returns the platform's reason for rejecting a file, or a default text that asks to try again. */
export const getUploadErrorText = (error: unknown): string =>
  getUserFacingMessage(error) || t("KIV Summary Upload Document Error");

const readAsDataUrl = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

interface LoadDocumentsOptions {
  silent?: boolean;
  /** Whether an ended session leads to the sign-in. Set this only if the user has pressed a button. */
  redirectsToSignIn?: boolean;
}

export const loadDocuments = createPlatformThunk(
  "uploadDocument/loadDocuments",
  async (KIV, options: LoadDocumentsOptions, state): Promise<{ documents: UploadedDocument[] }> => {
    const uploadState = getUploadedDocumentsState(state);
    if (isForBookingDraft(KIV, uploadState)) return { documents: uploadState.documents.data };
    const { resid } = uploadState.reservation ?? {};
    return { documents: await fetchReservationDocuments(KIV, resid, options.redirectsToSignIn) };
  },
);

/** Returns the ids of the existing documents, or undefined if they cannot be fetched. */
async function fetchExistingDocumentIds(KIV: Kiv, state: UploadedDocumentsState): Promise<string[] | undefined> {
  const { apiStatus, data } = state.documents;
  const documents =
    apiStatus === ApiStatus.fulfilled
      ? data
      : await fetchReservationDocuments(KIV, state.reservation?.resid).catch(() => undefined);
  return documents?.map(({ downloadid }) => String(downloadid));
}

/**
 * Returns the name of a document for messages. Includes the patient's name, because staff may already be helping the
 * next patient when the message appears.
 */
const getSubjectName = ({ reservation }: UploadedDocumentsState, filename: string): string =>
  [reservation?.patientName, filename].filter(Boolean).join(", ");

interface DocumentToAdd {
  file: File;
  /** Key of the clinic's custom field for which the document is uploaded. */
  id?: string;
  type?: number | string;
}

export const addDocument = createPlatformThunk(
  "uploadDocument/addDocument",
  async (KIV, { file, id, type = 3 }: DocumentToAdd, state): Promise<{ document: UploadedDocument }> => {
    const uploadState = getUploadedDocumentsState(state);
    const { name: filename, size } = file;
    const content = await readAsDataUrl(file);
    const document = { downloadid: nanoid(), token: "", id, filename, type, content };
    if (isForBookingDraft(KIV, uploadState)) return { document };
    const resid = uploadState.reservation?.resid ?? "";
    // Leaves out the file's date, because an iPhone sets a new date each time the same picture is chosen.
    const subject = `document:${resid}:${filename}:${size}`;
    const existingIds = await fetchExistingDocumentIds(KIV, uploadState);
    const { state: changeState, msg } = await submitChange(KIV, newDocumentChange, {
      subject,
      subjectName: getSubjectName(uploadState, filename),
      data: { resid, filename, existingIds },
      show: notifyIfFailed,
      send: async (requestContext, createdDocument) =>
        createdDocument
          ? { result: "OK" }
          : uploadReservationDocument(KIV, createUploadBody(document), resid, requestContext),
    });
    if (changeState !== "made") throw new UserFacingError(msg ?? "");
    // Stops tracking pending uploads of other files with the same name. Otherwise a retry of such an upload could
    // mistake this document for its own.
    for (const { kind, subject: otherSubject } of getPendingChanges(KIV)) {
      const isSameFilename = otherSubject !== subject && otherSubject.startsWith(`document:${resid}:${filename}:`);
      if (kind === newDocumentChange.name && isSameFilename) untrackChange(KIV, otherSubject);
    }
    return { document: { ...document, content: undefined } };
  },
);

export const deleteDocument = createPlatformThunk(
  "uploadDocument/deleteDocument",
  async (KIV, { downloadid }: { downloadid: Id }, state) => {
    const uploadState = getUploadedDocumentsState(state);
    if (isForBookingDraft(KIV, uploadState)) return { downloadid };
    const { filename = "" } = uploadState.documents.data.find((document) => document.downloadid === downloadid) ?? {};
    const resid = uploadState.reservation?.resid ?? "";
    const { state: changeState, msg } = await submitChange(KIV, removedDocumentChange, {
      subject: `document:${downloadid}`,
      subjectName: getSubjectName(uploadState, filename),
      patientName: filename,
      data: { resid, downloadid },
      show: notifyIfFailed,
      send: (requestContext) =>
        KIV.ajaxRest({
          ...ALWAYS_SETTLE_OPTIONS,
          requestContext,
          isOptional: true,
          searchPath: getReservationDocumentsPath(resid, downloadid),
          ajax: { options: { method: "DELETE" } },
        }),
    });
    if (changeState !== "made") throw new UserFacingError(msg ?? "");
    return { downloadid };
  },
);

/** Fetches a new token for the document's download URL. */
export const updateToken = createPlatformThunk(
  "uploadDocument/updateToken",
  async (KIV, { downloadid }: { downloadid: Id }) => {
    const { GET_TOKEN_ENTITY_DOWNLOAD, GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT } = KIV.constants;
    const { token } = await TokenService(
      KIV,
      GET_TOKEN_ENTITY_DOWNLOAD,
      downloadid,
      GET_TOKEN_DOWNLOAD_YOUR_DOCUMENT,
      true,
    );
    return { downloadid, token };
  },
);

const initialRequestState: RequestState = { apiStatus: ApiStatus.initial, error: null };
const initialState: UploadedDocumentsState = {
  mode: null,
  reservation: null,
  documents: { ...initialRequestState, data: [] },
  addDocument: initialRequestState,
  deleteDocument: initialRequestState,
  updateToken: initialRequestState,
};

const markAsRejected = (request: RequestState, error: { message?: string }) => {
  request.apiStatus = ApiStatus.rejected;
  request.error = error.message ?? "";
};

const slice = createSlice({
  name: "uploadDocument",
  initialState,
  reducers: {
    setInitData(state, { payload }: PayloadAction<Pick<UploadedDocumentsState, "mode" | "reservation">>) {
      state.mode = payload.mode;
      state.reservation = payload.reservation;
    },
    /** Replaces all documents, for example with those that were saved when the patient left the page. */
    replaceDocuments(state, { payload }: PayloadAction<UploadedDocument[]>) {
      state.documents.data = payload;
    },
    resetAddDocumentApiStatus(state) {
      state.addDocument.apiStatus = ApiStatus.initial;
    },
  },
  extraReducers: (builder) =>
    builder
      .addCase(loadDocuments.pending, ({ documents }, { meta }) => {
        if (meta.arg?.silent !== true) documents.apiStatus = ApiStatus.pending;
      })
      .addCase(loadDocuments.fulfilled, ({ documents }, { payload }) => {
        documents.apiStatus = ApiStatus.fulfilled;
        documents.data = payload.documents;
      })
      .addCase(loadDocuments.rejected, ({ documents }, { error }) => markAsRejected(documents, error))
      .addCase(addDocument.pending, (state) => {
        state.addDocument.apiStatus = ApiStatus.pending;
      })
      .addCase(addDocument.fulfilled, (state, { payload }) => {
        state.addDocument = { apiStatus: ApiStatus.fulfilled, error: null };
        state.documents.data.push(payload.document);
      })
      .addCase(addDocument.rejected, (state, { error }) => markAsRejected(state.addDocument, error))
      .addCase(deleteDocument.pending, (state) => {
        state.deleteDocument.apiStatus = ApiStatus.pending;
      })
      .addCase(deleteDocument.fulfilled, (state, { payload }) => {
        state.deleteDocument.apiStatus = ApiStatus.fulfilled;
        state.documents.data = state.documents.data.filter(({ downloadid }) => downloadid !== payload.downloadid);
      })
      .addCase(deleteDocument.rejected, (state, { error }) => markAsRejected(state.deleteDocument, error))
      .addCase(updateToken.pending, (state) => {
        state.updateToken.apiStatus = ApiStatus.pending;
      })
      .addCase(updateToken.fulfilled, (state, { payload }) => {
        state.updateToken.apiStatus = ApiStatus.fulfilled;
        const document = state.documents.data.find(({ downloadid }) => downloadid === payload.downloadid);
        if (document) document.token = payload.token;
      })
      .addCase(updateToken.rejected, (state, { error }) => markAsRejected(state.updateToken, error)),
});

export const { setInitData, replaceDocuments, resetAddDocumentApiStatus } = slice.actions;
/** Use this reducer under the key `uploadDocument`. */
export const uploadDocumentReducer = slice.reducer;

/** Returns the documents' state in the page's store, and the store's dispatch function. */
export const useUploadedDocumentsStore = (): [
  UploadedDocumentsState,
  ThunkDispatch<StateWithDocuments, unknown, UnknownAction>,
] => [useSelector((state: StateWithDocuments) => state.uploadDocument), useDispatch()];
