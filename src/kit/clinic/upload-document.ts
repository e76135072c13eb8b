import { createSlice, nanoid, type PayloadAction, type ThunkDispatch, type UnknownAction } from "@reduxjs/toolkit";
import { useDispatch, useSelector } from "react-redux";
import { type Id, itemsOf, type ListReturn, type ResponseEnvelope } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import { announceChange, awaitOutcome, type Outcome } from "../../core/page/outcome.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import { platformAction } from "../../core/requests/platform-action.ts";
import { Refusal, reasonOf } from "../../core/requests/refusal.ts";
import { NO_ANSWER } from "../../core/requests/requests.ts";
import { TokenService } from "../../core/requests/token-service.ts";
import { t } from "../../phrases/translator.ts";
import { uploadReservationDocument } from "../../records/reservation-requests.ts";
import { pathSegment } from "../../utilities/path-segment.ts";
import { lateRequestsArrive } from "../../utilities/pending.ts";
import { escapeMarkup } from "../../utilities/text.ts";

export interface UploadedDocument {
  /** The platform's id, or one of our own while the document waits in the page. */
  downloadid: Id;
  token: string;
  /** Key of the clinic's upload field that the document was chosen for. */
  id?: string;
  filename?: string;
  /** What kind of document it is, such as `constants.DOCUMENT_GENERIC`. */
  type?: number | string;
  /** The file as a data address, as long as it waits in the page. */
  content?: string;
  category_description?: string;
  created?: string;
}

interface RequestState {
  apiStatus: ApiStatus;
  error: string | null;
}

export interface UploadDocumentState {
  /** `constants.KIV_UPLOAD_DOCUMENT_ONLINE_MODE`, or `…OFFLINE_MODE` while there is no appointment yet. */
  mode: string | null;
  reservation: { resid?: Id } | null;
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

/** Whoever waits in front of a dialog or a spinner has to hear of every failure. */
const certain = { preventThrowException: true, handlesNoAnswer: true };

type StateWithDocuments = { uploadDocument: UploadDocumentState };
const stateOf = (state: () => unknown) => (state() as StateWithDocuments).uploadDocument;

const isOffline = (KIV: Kiv, { mode }: UploadDocumentState) => mode === KIV.constants.KIV_UPLOAD_DOCUMENT_OFFLINE_MODE;

const documentsPath = ({ reservation }: UploadDocumentState, downloadid?: Id) =>
  `reservations/${pathSegment(reservation?.resid)}/downloads${downloadid ? `/${pathSegment(downloadid)}` : ""}`;

function accepted<Value>(answer: ResponseEnvelope<Value>): Value | undefined {
  if (answer.result !== "OK") throw new Error(answer.msg);
  return answer.return;
}

/** Why a file is not taken. Sending it again helps only where nobody has a reason. */
export const uploadProblem = (failure: unknown): string => reasonOf(failure) || t("KIV Summary Upload Document Error");

const readContent = (file: File): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

async function fetchDocuments(KIV: Kiv, state: UploadDocumentState, background: boolean): Promise<UploadedDocument[]> {
  const ajax = { options: { method: "GET" as const } };
  const request = { ...certain, background, searchPath: documentsPath(state), ajax };
  return itemsOf(accepted(await KIV.ajaxRest<ListReturn<UploadedDocument>>(request)));
}

interface DocumentsWanted {
  silent?: boolean;
  /** Nobody has asked for them: a failure must not cover what the page says, such as that a payment has arrived. */
  background?: boolean;
}

export const loadDocuments = platformAction(
  "uploadDocument/loadDocuments",
  async (KIV, { background = false }: DocumentsWanted, state): Promise<{ documents: UploadedDocument[] }> => {
    const current = stateOf(state);
    if (isOffline(KIV, current)) return { documents: current.documents.data };
    return { documents: await fetchDocuments(KIV, current, background) };
  },
);

/**
 * Files of which nobody knows whether they have arrived, with the documents that were there before. Sent again without a
 * look, they would stand twice in the patient's record.
 */
const unsure = new Map<string, ReadonlySet<string>>();

const idsOf = (documents: readonly UploadedDocument[]) =>
  new Set(documents.map(({ downloadid }) => String(downloadid)));

/** What was there before a file is sent, as far as the platform tells. Not every page shows it. */
async function knownBefore(KIV: Kiv, state: UploadDocumentState): Promise<ReadonlySet<string> | undefined> {
  const { apiStatus, data } = state.documents;
  if (apiStatus === ApiStatus.fulfilled) return idsOf(data);
  return fetchDocuments(KIV, state, true).then(idsOf, () => undefined);
}

/** The document that has come from a file; null when there is none, nothing when the platform cannot tell. */
async function findSent(
  KIV: Kiv,
  state: UploadDocumentState,
  filename: string,
  known: ReadonlySet<string>,
): Promise<UploadedDocument | null | undefined> {
  const now = await fetchDocuments(KIV, state, true).catch(() => undefined);
  const isSent = (one: UploadedDocument) => one.filename === filename && !known.has(String(one.downloadid));
  return now && (now.find(isSent) ?? null);
}

/** Deleted all the same when only the answer was lost, or before in another window. */
async function isGone(KIV: Kiv, state: UploadDocumentState, id: Id, { exception }: ResponseEnvelope): Promise<boolean> {
  if (exception === NO_ANSWER) await lateRequestsArrive();
  const now = await fetchDocuments(KIV, state, true).catch(() => undefined);
  return now !== undefined && !now.some(({ downloadid }) => String(downloadid) === String(id));
}

/** The dialog speaks to whoever still stands in front of it. */
function tellGone(KIV: Kiv, outcome: Outcome): void {
  announceChange(KIV, "documents");
  if (!outcome.isHere()) outcome.tell({ type: "success", msg: t("Your request was processed successfully.") });
}

interface NewDocument {
  file: File;
  /** Key of the clinic's upload field. */
  id?: string;
  type?: number | string;
}

export const addDocument = platformAction(
  "uploadDocument/addDocument",
  async (KIV, { file, id, type }: NewDocument, state): Promise<{ document: UploadedDocument }> => {
    const outcome = awaitOutcome(KIV, { about: file.name });
    try {
      const current = stateOf(state);
      const content = await readContent(file);
      const document = { downloadid: nanoid(), token: "", id, filename: file.name, type, content };
      if (isOffline(KIV, current)) return { document };
      const arrived = (stored: UploadedDocument) => {
        tellGone(KIV, outcome);
        // What was said of an earlier try is no longer true.
        if (current.addDocument.error !== null && outcome.isHere()) KIV.execute("KIV:clearAlert");
        return { document: stored };
      };
      const resid = current.reservation?.resid ?? "";
      const name = [resid, file.name, file.size, file.lastModified].join();
      const earlier = unsure.get(name);
      const known = earlier ?? (await knownBefore(KIV, current));
      const found = async () => {
        // An older file of the same name, as phones give all their pictures, would be taken for this one.
        if (!known) throw new Refusal(t("Kiv Booking Files Unknown"));
        const sent = await findSent(KIV, current, file.name, known);
        if (sent === undefined) {
          unsure.set(name, known);
          throw new Refusal(t("KIV Upload Document Unknown"));
        }
        unsure.delete(name);
        return sent && arrived(sent);
      };
      const before = earlier && (await found());
      if (before) return before;
      const answer = await uploadReservationDocument(KIV, documentUploadBody(document), resid, outcome);
      if (answer.exception === NO_ANSWER) {
        await lateRequestsArrive();
        const sent = await found();
        if (sent) return sent;
      }
      if (answer.result === "ERROR" && answer.exception !== NO_ANSWER) throw new Refusal(answer.msg ?? "");
      const stored = accepted(answer) as Partial<UploadedDocument> | undefined;
      return arrived({ ...document, content: undefined, ...stored });
    } catch (error) {
      outcome.tell({ type: "danger", msg: uploadProblem(error) });
      throw error;
    }
  },
);

export const deleteDocument = platformAction(
  "uploadDocument/deleteDocument",
  async (KIV, { downloadid }: { downloadid: Id }, state) => {
    const current = stateOf(state);
    if (isOffline(KIV, current)) return { downloadid };
    const { filename = "" } = current.documents.data.find((one) => one.downloadid === downloadid) ?? {};
    const outcome = awaitOutcome(KIV, { about: filename });
    try {
      const answer = await KIV.ajaxRest({
        ...certain,
        outcome,
        searchPath: documentsPath(current, downloadid),
        ajax: { options: { method: "DELETE" } },
      });
      if (answer.result !== "OK" && !(await isGone(KIV, current, downloadid, answer))) {
        throw answer.exception === NO_ANSWER ? new Error(answer.msg) : new Refusal(answer.msg ?? "");
      }
    } catch (error) {
      const [name, reason] = [escapeMarkup(filename), reasonOf(error)];
      const msg = reason ? `${name}: ${reason}` : t("KIV Delete Document Error", [name]);
      // Of an exception, which leaves no error, the person has heard.
      if (error) outcome.tell({ type: "danger", msg }, "");
      throw error;
    }
    tellGone(KIV, outcome);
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
    return { downloadid, token };
  },
);

const idle: RequestState = { apiStatus: ApiStatus.initial, error: null };
const initialState: UploadDocumentState = {
  mode: null,
  reservation: null,
  documents: { ...idle, data: [] },
  addDocument: idle,
  deleteDocument: idle,
  updateToken: idle,
};

const fail = (request: RequestState, error: { message?: string }) => {
  request.apiStatus = ApiStatus.rejected;
  request.error = error.message ?? "";
};

const slice = createSlice({
  name: "uploadDocument",
  initialState,
  reducers: {
    setInitData(state, { payload }: PayloadAction<Pick<UploadDocumentState, "mode" | "reservation">>) {
      state.mode = payload.mode;
      state.reservation = payload.reservation;
    },
    /** Files that the page has kept while the patient was elsewhere. */
    restoreDocuments(state, { payload }: PayloadAction<UploadedDocument[]>) {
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
      .addCase(loadDocuments.rejected, ({ documents }, { error }) => fail(documents, error))
      .addCase(addDocument.pending, (state) => {
        state.addDocument.apiStatus = ApiStatus.pending;
      })
      .addCase(addDocument.fulfilled, (state, { payload }) => {
        state.addDocument = { apiStatus: ApiStatus.fulfilled, error: null };
        state.documents.data.push(payload.document);
      })
      .addCase(addDocument.rejected, (state, { error }) => fail(state.addDocument, error))
      .addCase(deleteDocument.pending, (state) => {
        state.deleteDocument.apiStatus = ApiStatus.pending;
      })
      .addCase(deleteDocument.fulfilled, (state, { payload }) => {
        state.deleteDocument.apiStatus = ApiStatus.fulfilled;
        state.documents.data = state.documents.data.filter(({ downloadid }) => downloadid !== payload.downloadid);
      })
      .addCase(deleteDocument.rejected, (state, { error }) => fail(state.deleteDocument, error))
      .addCase(updateToken.pending, (state) => {
        state.updateToken.apiStatus = ApiStatus.pending;
      })
      .addCase(updateToken.fulfilled, (state, { payload }) => {
        state.updateToken.apiStatus = ApiStatus.fulfilled;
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
