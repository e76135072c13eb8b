/*
 * Keeps the documents attached to an appointment in a Redux slice, with a separate status and
 * error for loading, adding, deleting and renewing a token. The thunks take mode and reservation
 * from that slice, so `setInitData` has to come first. In offline mode loading, adding and
 * deleting touch only the list in the page; otherwise uploads and deletions go through
 * `makeChange`, which can also settle a change whose answer was lost. A change that is not made is
 * thrown as a `Refusal`, and the reducers then record the failure and leave the list as it was.
 */
import { createSlice, nanoid, type PayloadAction, type ThunkDispatch, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import type { Id } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { openEntries } from "../../core/page/change-states.ts";
import { forgetChange, makeChange, tellFailure } from "../../core/page/ledger.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { platformAction } from "../../core/requests/platform-action.ts";
import { Refusal, reasonOf } from "../../core/requests/refusal.ts";
import { certain } from "../../core/requests/requests.ts";
import { TokenService } from "../../core/requests/token-service.ts";
import { t } from "../../phrases/translator.ts";
import { uploadReservationDocument } from "../../records/reservation-requests.ts";
import {
  documentsPath,
  fetchDocuments,
  newDocument,
  removedDocument,
  type UploadedDocument,
} from "./document-changes.ts";

export type { UploadedDocument } from "./document-changes.ts";

/**
 * Go by `apiStatus`: the `error` of an earlier failure is still there while the next request is
 * pending.
 */
interface RequestState {
  apiStatus: ApiStatus;
  error: string | null;
}

export interface UploadDocumentState {
  /** `constants.KIV_UPLOAD_DOCUMENT_ONLINE_MODE`, or `…OFFLINE_MODE` while there is no appointment yet. */
  mode: string | null;
  /** `whom`: whose appointment it is, for whoever looks after several people. */
  reservation: { resid?: Id; whom?: string | undefined } | null;
  /**
   * A document that waits in the page carries its `content`; `addDocument` drops that once the
   * file is uploaded.
   */
  documents: RequestState & { data: UploadedDocument[] };
  addDocument: RequestState;
  deleteDocument: RequestState;
  updateToken: RequestState;
}

/** The body with which a document that waited in the page is uploaded to its appointment or request. */
export const documentUploadBody = ({ filename = "", content = "", type = 3, id = "" }: Partial<UploadedDocument>) => ({
  filename,
  content,
  type,
  custom_field: id,
});

type StateWithDocuments = { uploadDocument: UploadDocumentState };
/**
 * The cast holds only where the slice is mounted under `uploadDocument`; in another store the
 * result is undefined and the thunks fail on it.
 */
const stateOf = (state: () => unknown) => (state() as StateWithDocuments).uploadDocument;

/**
 * Any other mode counts as online, also the null from before `setInitData`.
 */
const isOffline = (KIV: Kiv, { mode }: UploadDocumentState) => mode === KIV.constants.KIV_UPLOAD_DOCUMENT_OFFLINE_MODE;

/** Why a file is not taken. Sending it again helps only where nobody has a reason. */
export const uploadProblem = (failure: unknown): string => reasonOf(failure) || t("KIV Summary Upload Document Error");

/**
 * Gives the whole data URL, prefix included: a PDF containing "hello" becomes
 * `data:application/pdf;base64,aGVsbG8=`. A file that cannot be read rejects, which makes
 * `addDocument` fail before anything is sent.
 */
const readContent = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

interface DocumentsWanted {
  /**
   * Leaves the status alone while loading, so a list already on show does not turn to pending;
   * success or failure is still recorded.
   */
  silent?: boolean;
  /** Nobody has asked for them: a failure must not cover what the page says, such as that a payment has arrived. */
  background?: boolean;
}

export const loadDocuments = platformAction(
  "uploadDocument/loadDocuments",
  async (KIV, { background = false }: DocumentsWanted, state): Promise<{ documents: UploadedDocument[] }> => {
    const current = stateOf(state);
    // The fulfilled reducer replaces the whole list, so the waiting documents are handed back to
    // it unchanged.
    if (isOffline(KIV, current)) return { documents: current.documents.data };
    return { documents: await fetchDocuments(KIV, current.reservation?.resid, background) };
  },
);

/** What was there before a file is sent, as far as the platform tells. Not every page shows it. */
async function knownBefore(KIV: Kiv, state: UploadDocumentState): Promise<string[] | undefined> {
  // Only a fulfilled list will do: at the start `data` is empty and after a failed load it may be
  // out of date, so an older document would look new. If fetching fails too, the result is
  // undefined, which means "not known" and differs from an empty array, "there were none".
  const { apiStatus, data } = state.documents;
  const known =
    apiStatus === ApiStatus.fulfilled
      ? data
      : await fetchDocuments(KIV, state.reservation?.resid, true).catch(() => undefined);
  // As strings, so that an id compares equal whether it came as 1 or as "1".
  return known?.map(({ downloadid }) => String(downloadid));
}

/** For whoever has gone on to the next patient by then. */
const aboutDocument = ({ reservation }: UploadDocumentState, filename: string): string =>
  [reservation?.whom, filename].filter(Boolean).join(", ");

interface NewDocument {
  file: File;
  /** Key of the clinic's upload field. */
  id?: string;
  type?: number | string;
}

/**
 * Reads the file, then either keeps it in the page or uploads it. While an earlier upload of the
 * same matter has no known outcome, a further attempt looks for its document before it sends
 * anything.
 */
export const addDocument = platformAction(
  "uploadDocument/addDocument",
  async (KIV, { file, id, type = 3 }: NewDocument, state): Promise<{ document: UploadedDocument }> => {
    // Taken before the file is read: if the page turns to another appointment meanwhile, the
    // upload still goes to the one for which the file was chosen.
    const current = stateOf(state);
    const { name: filename, size } = file;
    const content = await readContent(file);
    // The made-up id lets a waiting document be found and deleted; after an upload the platform's
    // own id replaces it.
    const document = { downloadid: nanoid(), token: "", id, filename, type, content };
    if (isOffline(KIV, current)) return { document };
    // Part of `matter`, so that the same file can be sent to two appointments: five bytes of
    // `letter.pdf` for `9@park` give `document:9@park:letter.pdf:5`.
    const resid = current.reservation?.resid ?? "";
    // Not by its date, which an iPhone makes anew for the same picture.
    const matter = `document:${resid}:${filename}:${size}`;
    // Has to be asked before sending. Afterwards the new document would be among the known ones,
    // and a look-up could not recognise it as the one that has arrived.
    const known = await knownBefore(KIV, current);
    const {
      state: outcome,
      answer,
      now,
      msg,
    } = await makeChange(KIV, newDocument, {
      matter,
      about: aboutDocument(current, filename),
      data: { resid, filename, known },
      show: tellFailure,
      // `before` is the document of an earlier attempt, if one was found. It is passed off as a
      // successful answer, so the file is not uploaded twice.
      send: async (heard, before) =>
        before
          ? { result: "OK", return: before }
          : uploadReservationDocument(KIV, documentUploadBody(document), resid, heard),
    });
    // An unknown outcome ends here as well as a refusal, so the list gains a document only if it
    // is certain to be stored.
    if (outcome !== "made") throw new Refusal(msg ?? "");
    // Whether another file of this name has arrived nobody can tell any more: sent again, it must not be taken for this one.
    for (const { kind, matter: other } of openEntries(KIV)) {
      // After `document:9@park:letter.pdf:5` has been made, an open `document:9@park:letter.pdf:8`
      // is forgotten, while entries for other names or appointments stay.
      const isOther = other !== matter && other.startsWith(`document:${resid}:${filename}:`);
      if (kind === newDocument.name && isOther) forgetChange(KIV, other);
    }
    // `now` is what a look-up found and takes precedence; otherwise the platform's answer to the
    // upload describes the document.
    const stored = now ?? (answer?.return as Partial<UploadedDocument> | undefined);
    // The platform's fields come last, so its id and token win over the provisional ones. The
    // content is dropped, as the platform now has the file.
    return { document: { ...document, content: undefined, ...stored } };
  },
);

/**
 * Removes the document from the platform first and from the list only if that succeeded. When the
 * answer is lost, what the platform still has decides the outcome.
 */
export const deleteDocument = platformAction(
  "uploadDocument/deleteDocument",
  async (KIV, { downloadid }: { downloadid: Id }, state) => {
    const current = stateOf(state);
    if (isOffline(KIV, current)) return { downloadid };
    // The name only serves the messages to the user; a document missing from the list is still
    // deleted, with an empty name.
    const { filename = "" } = current.documents.data.find((one) => one.downloadid === downloadid) ?? {};
    const resid = current.reservation?.resid ?? "";
    const { state: outcome, msg } = await makeChange(KIV, removedDocument, {
      matter: `document:${downloadid}`,
      about: aboutDocument(current, filename),
      whom: filename,
      data: { resid, downloadid },
      show: tellFailure,
      send: (heard) =>
        KIV.ajaxRest({
          ...certain,
          outcome: heard,
          searchPath: documentsPath(resid, downloadid),
          ajax: { options: { method: "DELETE" } },
        }),
    });
    // Throwing keeps the document in the list, since the platform may still have it.
    if (outcome !== "made") throw new Refusal(msg ?? "");
    return { downloadid };
  },
);

/** A new token for the address under which the document opens. */
export const updateToken = platformAction(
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
    // The id goes along because the reducer has to find the document again in a list that may have
    // changed meanwhile.
    return { downloadid, token };
  },
);

/**
 * Several requests start from this one object. Reducers may still assign to their request, as
 * Immer copies it instead of changing the original.
 */
const idle: RequestState = { apiStatus: ApiStatus.initial, error: null };
const initialState: UploadDocumentState = {
  mode: null,
  reservation: null,
  documents: { ...idle, data: [] },
  addDocument: idle,
  deleteDocument: idle,
  updateToken: idle,
};

/**
 * Has to be given part of an Immer draft, as it assigns in place. An error without a message
 * becomes an empty string, not null.
 */
const fail = (request: RequestState, error: { message?: string }) => {
  request.apiStatus = ApiStatus.rejected;
  request.error = error.message ?? "";
};

const slice = createSlice({
  name: "uploadDocument",
  initialState,
  reducers: {
    // Leaves the documents as they are: a new reservation does not by itself replace the list.
    setInitData(state, { payload }: PayloadAction<Pick<UploadDocumentState, "mode" | "reservation">>) {
      state.mode = payload.mode;
      state.reservation = payload.reservation;
    },
    /** Files that the page has kept while the patient was elsewhere. */
    restoreDocuments(state, { payload }: PayloadAction<UploadedDocument[]>) {
      // The load status is not touched, so restoring files does not by itself make them count as
      // the platform's list in `knownBefore`.
      state.documents.data = payload;
    },
    // Resets the status only; the documents and the last error text stay.
    resetAddDocumentApiStatus(state) {
      state.addDocument.apiStatus = ApiStatus.initial;
    },
  },
  extraReducers: (builder) =>
    builder
      .addCase(loadDocuments.pending, ({ documents }, { meta }) => {
        // The argument may be absent, and such a load counts as not silent.
        if (meta.arg?.silent !== true) documents.apiStatus = ApiStatus.pending;
      })
      .addCase(loadDocuments.fulfilled, ({ documents }, { payload }) => {
        documents.apiStatus = ApiStatus.fulfilled;
        documents.data = payload.documents;
      })
      .addCase(loadDocuments.rejected, ({ documents }, { error }) => fail(documents, error))
      .addCase(addDocument.pending, (state) => {
        state.addDocument.apiStatus = ApiStatus.pending;
      })
      .addCase(addDocument.fulfilled, (state, { payload }) => {
        // A new object, so that the error of an earlier attempt disappears together with its
        // status.
        state.addDocument = { apiStatus: ApiStatus.fulfilled, error: null };
        state.documents.data.push(payload.document);
      })
      .addCase(addDocument.rejected, (state, { error }) => fail(state.addDocument, error))
      .addCase(deleteDocument.pending, (state) => {
        state.deleteDocument.apiStatus = ApiStatus.pending;
      })
      .addCase(deleteDocument.fulfilled, (state, { payload }) => {
        state.deleteDocument.apiStatus = ApiStatus.fulfilled;
        // Ids are compared strictly, so the caller must pass the id just as the list holds it: "1"
        // would not remove 1.
        state.documents.data = state.documents.data.filter(({ downloadid }) => downloadid !== payload.downloadid);
      })
      .addCase(deleteDocument.rejected, (state, { error }) => fail(state.deleteDocument, error))
      .addCase(updateToken.pending, (state) => {
        state.updateToken.apiStatus = ApiStatus.pending;
      })
      .addCase(updateToken.fulfilled, (state, { payload }) => {
        state.updateToken.apiStatus = ApiStatus.fulfilled;
        // The document may have been deleted while its token was fetched; the token is then
        // discarded.
        const renewed = state.documents.data.find(({ downloadid }) => downloadid === payload.downloadid);
        if (renewed) renewed.token = payload.token;
      })
      .addCase(updateToken.rejected, (state, { error }) => fail(state.updateToken, error)),
});

export const { setInitData, restoreDocuments, resetAddDocumentApiStatus } = slice.actions;
/** Mounted under the key `uploadDocument`. */
export const uploadDocumentReducer = slice.reducer;

/** The documents of whatever page's store, and how to change them. */
export const useUploads = (): [UploadDocumentState, ThunkDispatch<StateWithDocuments, unknown, UnknownAction>] => [
  useSelector((state: StateWithDocuments) => state.uploadDocument),
  useDispatch(),
];
