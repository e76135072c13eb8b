/*
 * Tests the documents slice in a real store, with a mock in place of the platform's requests.
 * `createPage` suits tests that script each response, while `createPageWithLetter` adds a small
 * simulated clinic that remembers its documents, so that a change can take effect although its
 * response is lost. Those tests start a change, advance the faked clock and only then await the
 * result. Pending changes are shared between tests, so they are cleared before each one.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { pendingChanges } from "../../core/page/pending-changes.ts";
import { StoreFactory } from "../../core/page/store-factory.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { NOT_OFFERED_EXCEPTION } from "../../core/requests/response-check.ts";
import { createTestWindowStore, fakeKiv } from "../../core/testing.ts";
import { getDistinctFilenames } from "./document-changes.ts";
import {
  addDocument,
  createUploadBody,
  deleteDocument,
  loadDocuments,
  setInitData,
  updateToken,
  uploadDocumentReducer,
} from "./documents-slice.ts";

/**
 * The slice compares the mode only with the offline constant. So "offline" keeps documents in the
 * store, and "online" sends requests.
 */
function createPage(mode: "online" | "offline") {
  const ajaxRest = vi.fn();
  const alert = vi.fn();
  const KIV = fakeKiv({
    ajaxRest,
    getLoggedUserId: () => 7,
    clearResponseCacheItemsByJsonFn: () => {},
    localStorage: createTestWindowStore({}, "7"),
    constants: { KIV_UPLOAD_DOCUMENT_OFFLINE_MODE: "offline" },
  });
  KIV.commands.setHandler("KIV:alert", alert);
  const store = StoreFactory(undefined, { uploadDocument: uploadDocumentReducer });
  store.dispatch(setInitData({ mode, reservation: { resid: "9@park", patientName: "Ines Costa" } }));
  return { KIV, ajaxRest, alert, store, getState: () => store.getState().uploadDocument };
}

/**
 * It has 5 bytes, so the subject of its upload is `document:9@park:letter.pdf:5`.
 */
const file = new File(["hello"], "letter.pdf", { type: "application/pdf" });

test("a document stays in the store until there is an appointment to upload it to", async () => {
  const { KIV, ajaxRest, store, getState } = createPage("offline");
  await store.dispatch(addDocument(KIV, { file, id: "custom_2", type: 3 }));
  // The id is generated when the document is added, so the test has to read it from the store
  // before it can delete the document.
  const [pendingDocument] = getState().documents.data;
  expect(createUploadBody(pendingDocument ?? {})).toEqual({
    filename: "letter.pdf",
    content: "data:application/pdf;base64,aGVsbG8=",
    type: 3,
    custom_field: "custom_2",
  });
  await store.dispatch(deleteDocument(KIV, { downloadid: pendingDocument?.downloadid ?? "" }));
  expect(getState().documents.data).toEqual([]);
  expect(ajaxRest).not.toHaveBeenCalled();
});

test("the list of documents changes only if the platform accepts the request", async () => {
  const { KIV, ajaxRest, alert, store, getState } = createPage("online");
  ajaxRest.mockResolvedValueOnce({
    result: "OK",
    return: { results: [{ downloadid: 1, token: "old", filename: "<a>.pdf" }] },
  });
  await store.dispatch(loadDocuments(KIV, {}));
  const silentRequest = store.dispatch(loadDocuments(KIV, { silent: true }));
  // Checked before the silent request is awaited, because a silent load must not replace the
  // earlier status with `pending`.
  expect(getState().documents.apiStatus).toBe(ApiStatus.fulfilled);
  ajaxRest.mockResolvedValue({ result: "ERROR", msg: "No" });
  await silentRequest;
  // A failed load changes the status but keeps the documents that were loaded before.
  expect(getState().documents).toMatchObject({ apiStatus: ApiStatus.rejected, data: [{ downloadid: 1 }] });

  await store.dispatch(deleteDocument(KIV, { downloadid: 1 }));
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ msg: "&lt;a&gt;.pdf: No" }));
  // A request that rejects without a reason still fails the deletion, but adds no alert. The count
  // stays at 1 until the refused upload below raises it to 2.
  ajaxRest.mockRejectedValueOnce(undefined);
  await store.dispatch(deleteDocument(KIV, { downloadid: 1 }));
  expect(alert).toHaveBeenCalledTimes(1);
  await store.dispatch(addDocument(KIV, { file }));
  // `toMatchObject` also compares the length of arrays, so the single entry shows that nothing was
  // added or removed.
  expect(getState()).toMatchObject({
    documents: { data: [{ downloadid: 1 }] },
    deleteDocument: { apiStatus: ApiStatus.rejected },
    addDocument: { apiStatus: ApiStatus.rejected },
  });
  expect(alert).toHaveBeenCalledTimes(2);

  ajaxRest.mockResolvedValue({ result: "OK", return: { token: "new" } });
  // No document in the list has id 2, so the fetched token must not end up on another document.
  await store.dispatch(updateToken(KIV, { downloadid: 2 }));
  expect(getState().documents.data[0]?.token).toBe("old");
  await store.dispatch(updateToken(KIV, { downloadid: 1 }));
  expect(getState().documents.data[0]?.token).toBe("new");
});

// The last column is false where the error becomes `NOT_OFFERED_EXCEPTION`. The first row has no
// exception at all, which is treated like an unknown one.
test.each([
  ["an error", { result: "ERROR", msg: "Unknown request" }, false],
  ["an exception", { result: "EXCEPTION", exception: "ANY_OTHER" }, false],
  ["a lost response", { result: "ERROR", exception: "NO_ANSWER" }, true],
  ["an unavailable platform", { result: "EXCEPTION", exception: "VELQUIN_SERVICE_UNAVAILABLE" }, true],
  ["a busy platform", { result: "EXCEPTION", exception: "VELQUIN_MAX_API_THROUGHPUT_REACHED" }, true],
  ["an expired session", { result: "EXCEPTION", exception: "VELQUIN_NOT_LOGGED_IN" }, true],
])("knows after %s whether the platform offers the list of documents", async (...[, response, isOffered]) => {
  const { KIV, ajaxRest, store, getState } = createPage("online");
  ajaxRest.mockResolvedValue(response);
  await store.dispatch(loadDocuments(KIV, {}));
  // A temporary failure leaves open whether the list exists, so it must not be reported as not
  // offered.
  expect(getState().documents.error !== NOT_OFFERED_EXCEPTION).toBe(isOffered);
});

/**
 * Creates the page of an appointment with one document. Responses to uploads and deletions are always lost. Responses
 * to other requests are only lost while `isResponseLost` is true.
 */
async function createPageWithLetter() {
  const { KIV, ajaxRest, alert, store, getState } = createPage("online");
  // The tests change these flags while they run. `processesChanges` decides whether the clinic
  // acts on a request, independently of whether the response arrives.
  const clinic = {
    storedDocuments: [{ downloadid: 1, filename: "letter.pdf" }],
    isResponseLost: false,
    processesChanges: true,
    uploadCount: 0,
  };
  ajaxRest.mockImplementation(async ({ ajax }: RequestOptions) => {
    const method = ajax?.options?.method;
    // With one stored document, the new one gets id 2, which tells it apart from the older
    // document of the same name.
    const document = { downloadid: clinic.storedDocuments.length + 1, filename: "letter.pdf" };
    // Counted before a response can be lost, so that uploads without a response are included.
    if (method === "POST") clinic.uploadCount += 1;
    // Creates a new array instead of changing the old one, which an earlier response may have
    // passed to the store.
    if (method === "POST" && clinic.processesChanges) clinic.storedDocuments = [...clinic.storedDocuments, document];
    if (method === "DELETE" && clinic.processesChanges) clinic.storedDocuments = [];
    if (clinic.isResponseLost || (method !== "GET" && isChangeResponseLost))
      return { result: "ERROR", exception: "NO_ANSWER" };
    return { result: "OK", return: method === "GET" ? { results: clinic.storedDocuments } : document };
  });
  // The mock above reads this variable only when a request is made, so it must be declared before
  // the first `loadDocuments`.
  let isChangeResponseLost = false;
  // Loading the list first makes id 1 known as an existing document. Without known ids, an upload
  // with a lost response could not be confirmed.
  await store.dispatch(loadDocuments(KIV, {}));
  isChangeResponseLost = true;
  const uploadFile = async (chosenFile = file) => {
    // Not awaited yet, because a faked `setTimeout` does not fire until the clock is advanced
    // below.
    const upload = store.dispatch(addDocument(KIV, { file: chosenFile }));
    // Waits until the browser has read the file.
    for (let attempt = 0; attempt < 20; attempt += 1) await new Promise((resolve) => setImmediate(resolve));
    await vi.advanceTimersByTimeAsync(3000);
    await upload;
  };
  return { KIV, alert, store, getState, clinic, uploadFile };
}

beforeEach(() => {
  // A leftover upload with the same subject would otherwise be taken for an earlier attempt in the
  // next test.
  pendingChanges.clear();
  // Only `setTimeout` is faked. `setImmediate` must stay real, because `uploadFile` uses it to
  // wait for the file.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  // Vitest runs the returned function after each test.
  return () => void vi.useRealTimers();
});

test.each([
  ["has arrived", true, ApiStatus.fulfilled],
  ["has not arrived", false, ApiStatus.rejected],
])("after a lost response, detects that the document %s", async (_, processesChanges, expectedStatus) => {
  const { clinic, uploadFile, getState, alert } = await createPageWithLetter();
  clinic.processesChanges = processesChanges;
  await uploadFile();
  // If the clinic stored the upload, the check finds id 2 and the store holds two documents.
  // Otherwise only id 1 is found, and the upload is rejected.
  expect([getState().addDocument.apiStatus, getState().documents.data.length]).toEqual([
    expectedStatus,
    processesChanges ? 2 : 1,
  ]);
  // An upload that is confirmed afterwards needs no alert, since only failures are announced.
  expect(alert).toHaveBeenCalledTimes(processesChanges ? 0 : 1);
});

test("uploads a file only once, even if the first response was lost and the file has a new date", async () => {
  const { clinic, uploadFile, getState } = await createPageWithLetter();
  // Now the list cannot be fetched after the upload either, so the outcome remains unknown.
  clinic.isResponseLost = true;
  await uploadFile();
  // Same name and size, hence the same subject. The second attempt must not send another POST.
  await uploadFile(new File(["hello"], "letter.pdf", { lastModified: 5 }));
  expect([getState().addDocument.error, clinic.uploadCount]).toEqual(["Kiv Change Unknown", 1]);
  // The subject includes the patient's name, because staff may be helping the next patient when the alert appears.
  expect([...pendingChanges.values()].map(({ subjectName }) => subjectName)).toEqual(["Ines Costa, letter.pdf"]);
  // With the list available again, the check finds id 2, which is not among the known ids. The
  // third attempt therefore succeeds while the count of uploads stays at 1.
  clinic.isResponseLost = false;
  await uploadFile(new File(["hello"], "letter.pdf", { lastModified: 6 }));
  expect([getState().addDocument.apiStatus, clinic.uploadCount]).toEqual([ApiStatus.fulfilled, 1]);
  expect(getState().documents.data.map(({ filename }) => filename)).toEqual(["letter.pdf", "letter.pdf"]);
});

test("after a lost response, an older document with the same name is not mistaken for the new one", async () => {
  const { KIV, ajaxRest, store, getState } = createPage("online");
  const lostResponse = { result: "ERROR", exception: "NO_ANSWER" };
  // The first lost response is to the request for the existing ids, which is needed because no
  // list was loaded. The second is to the upload itself.
  ajaxRest.mockResolvedValueOnce(lostResponse).mockResolvedValueOnce(lostResponse);
  ajaxRest.mockResolvedValue({ result: "OK", return: { results: [{ downloadid: 1, filename: "letter.pdf" }] } });
  const upload = store.dispatch(addDocument(KIV, { file }));
  // The third call is the check, which does find a "letter.pdf". Without the earlier ids it cannot
  // tell whether that is the new document, so the result must be unknown and not a success.
  await vi.waitFor(() => expect(ajaxRest).toHaveBeenCalledTimes(3));
  await vi.advanceTimersByTimeAsync(3000);
  await upload;
  expect(getState().addDocument.error).toBe("Kiv Booking Files Unknown");
});

test.each([
  ["carried out", true, ApiStatus.fulfilled],
  ["not carried out", false, ApiStatus.rejected],
])("after a lost response, detects that the deletion was %s", async (_, processesChanges, expectedStatus) => {
  const { KIV, clinic, store, getState } = await createPageWithLetter();
  // If the deletion is processed, the list is empty and the check confirms it. If not, id 1 is
  // still listed and the deletion counts as failed.
  clinic.processesChanges = processesChanges;
  const deletion = store.dispatch(deleteDocument(KIV, { downloadid: 1 }));
  await vi.advanceTimersByTimeAsync(3000);
  await deletion;
  expect(getState().deleteDocument.apiStatus).toBe(expectedStatus);
});

test("adds numbers to pictures that have the same filename", () => {
  const files = ["image.jpg", "letter.pdf", "image.jpg", "image.jpg"].map((filename) => ({
    filename,
    downloadid: "",
    token: "",
  }));
  // Each name is compared with those before it. The last "image.jpg" follows two others and so
  // gets number 3, while the first one stays unchanged.
  expect(getDistinctFilenames(files)).toEqual(["image.jpg", "letter.pdf", "image.jpg (2)", "image.jpg (3)"]);
});
