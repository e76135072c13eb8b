/*
 * Runs the upload thunks and reducer in a store against a faked platform, and checks the state,
 * alerts and requests that remain. `page` builds such a store for either mode; `withLetter` puts a
 * small simulated clinic behind it, which can lose an answer and still carry out the change.
 * Uploads without an answer stay in `openChanges`, which outlives a store and is therefore emptied
 * before each test. Only `setTimeout` is faked, so a test must move the clock past the waits
 * itself, while files are read in real time.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { openChanges } from "../../core/page/open-changes.ts";
import { StoreFactory } from "../../core/page/store-factory.ts";
import { ApiStatus } from "../../core/requests/api-status.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { fakeKiv, windowStore } from "../../core/testing.ts";
import { namesApart } from "./document-changes.ts";
import {
  addDocument,
  deleteDocument,
  documentUploadBody,
  loadDocuments,
  setInitData,
  updateToken,
  uploadDocumentReducer,
} from "./upload-document.ts";

/**
 * `ajaxRest` has no answer of its own here, so an online test has to supply one. `state` reads the
 * store anew at each call and so sees what later actions have changed.
 */
function page(mode: "online" | "offline") {
  const ajaxRest = vi.fn();
  const alert = vi.fn();
  const KIV = fakeKiv({
    ajaxRest,
    getLoggedUserId: () => 7,
    clearResponseCacheItemsByJsonFn: () => {},
    localStorage: windowStore({}, "7"),
    constants: { KIV_UPLOAD_DOCUMENT_OFFLINE_MODE: "offline" },
  });
  KIV.commands.setHandler("KIV:alert", alert);
  const store = StoreFactory(undefined, { uploadDocument: uploadDocumentReducer });
  // The thunks read the mode and the reservation from the slice when they run, so both are set
  // before anything else is dispatched.
  store.dispatch(setInitData({ mode, reservation: { resid: "9@park", whom: "Ines Costa" } }));
  return { KIV, ajaxRest, alert, store, state: () => store.getState().uploadDocument };
}

/**
 * Five bytes long: name and size together identify an upload, so another file with this name and
 * content counts as the same one.
 */
const file = new File(["hello"], "letter.pdf", { type: "application/pdf" });

test("a document waits in the page until there is an appointment to send it to", async () => {
  const { KIV, ajaxRest, store, state } = page("offline");
  await store.dispatch(addDocument(KIV, { file, id: "custom_2", type: 3 }));
  const [waiting] = state().documents.data;
  // If nothing were waiting, the empty object would yield only default values and the comparison
  // would fail.
  expect(documentUploadBody(waiting ?? {})).toEqual({
    filename: "letter.pdf",
    content: "data:application/pdf;base64,aGVsbG8=",
    type: 3,
    custom_field: "custom_2",
  });
  // The id is the one that the page made up when the file was added, as the platform has not seen
  // the document.
  await store.dispatch(deleteDocument(KIV, { downloadid: waiting?.downloadid ?? "" }));
  expect(state().documents.data).toEqual([]);
  expect(ajaxRest).not.toHaveBeenCalled();
});

test("the documents of an appointment follow what the platform accepts", async () => {
  const { KIV, ajaxRest, alert, store, state } = page("online");
  ajaxRest.mockResolvedValueOnce({
    result: "OK",
    return: { results: [{ downloadid: 1, token: "old", filename: "<a>.pdf" }] },
  });
  await store.dispatch(loadDocuments(KIV, {}));
  // The status is checked before this load is awaited: a silent load leaves it fulfilled, where a
  // plain one would show pending.
  const silent = store.dispatch(loadDocuments(KIV, { silent: true }));
  expect(state().documents.apiStatus).toBe(ApiStatus.fulfilled);
  ajaxRest.mockResolvedValue({ result: "ERROR", msg: "No" });
  await silent;
  await store.dispatch(loadDocuments(KIV, { background: true }));
  expect(ajaxRest).toHaveBeenLastCalledWith(expect.objectContaining({ background: true }));
  // A failed load changes status and error only; the document that was loaded earlier stays in the
  // list.
  expect(state().documents).toMatchObject({ apiStatus: ApiStatus.rejected, data: [{ downloadid: 1 }] });

  await store.dispatch(deleteDocument(KIV, { downloadid: 1 }));
  // The file name precedes the platform's reason, and its angle brackets are shown as entities.
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ msg: "&lt;a&gt;.pdf: No" }));
  // A rejection without any reason still ends as a rejected deletion, but raises no second alert.
  ajaxRest.mockRejectedValueOnce(undefined);
  await store.dispatch(deleteDocument(KIV, { downloadid: 1 }));
  expect(alert).toHaveBeenCalledTimes(1);
  // As the list's last load failed, the upload first asks for the documents again. That failure is
  // swallowed; only the refused upload adds an alert.
  await store.dispatch(addDocument(KIV, { file }));
  expect(state()).toMatchObject({
    documents: { data: [{ downloadid: 1 }] },
    deleteDocument: { apiStatus: ApiStatus.rejected },
    addDocument: { apiStatus: ApiStatus.rejected },
  });
  expect(alert).toHaveBeenCalledTimes(2);

  ajaxRest.mockResolvedValue({ result: "OK", return: { token: "new" } });
  // No document has the id 2, so the new token is dropped and document 1 keeps its old one.
  await store.dispatch(updateToken(KIV, { downloadid: 2 }));
  expect(state().documents.data[0]?.token).toBe("old");
  await store.dispatch(updateToken(KIV, { downloadid: 1 }));
  expect(state().documents.data[0]?.token).toBe("new");
});

/** An appointment with one document; `isDown` loses every answer, also of what is carried out. */
async function withLetter() {
  const { KIV, ajaxRest, alert, store, state } = page("online");
  const clinic = { stored: [{ downloadid: 1, filename: "letter.pdf" }], isDown: false, carriesOut: true, uploads: 0 };
  // The change is applied before the answer is chosen, so a lost answer says nothing about whether
  // it was carried out.
  ajaxRest.mockImplementation(async ({ ajax }: RequestOptions) => {
    const method = ajax?.options?.method;
    // The next id follows from the count: with one document stored, the new one gets 2.
    const document = { downloadid: clinic.stored.length + 1, filename: "letter.pdf" };
    if (method === "POST") clinic.uploads += 1;
    if (method === "POST" && clinic.carriesOut) clinic.stored = [...clinic.stored, document];
    if (method === "DELETE" && clinic.carriesOut) clinic.stored = [];
    if (clinic.isDown || (method !== "GET" && isLost)) return { result: "ERROR", exception: "NO_ANSWER" };
    return { result: "OK", return: method === "GET" ? { results: clinic.stored } : document };
  });
  let isLost = false;
  // This first load must be answered: it makes document 1 known, so that a later document of the
  // same name can be told from it. From then on the answers to POST and DELETE are lost, while GET
  // works unless `isDown` is set.
  await store.dispatch(loadDocuments(KIV, {}));
  isLost = true;
  const add = async (chosen = file) => {
    const adding = store.dispatch(addDocument(KIV, { file: chosen }));
    // Files are read by the browser, in its own time.
    for (let turn = 0; turn < 20; turn += 1) await new Promise((resolve) => setImmediate(resolve));
    // The look-up after a lost answer waits on the faked timer, so `adding` settles only once the
    // clock has moved.
    await vi.advanceTimersByTimeAsync(3000);
    await adding;
  };
  return { KIV, alert, store, state, clinic, add };
}

beforeEach(() => {
  openChanges.clear();
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  // Vitest runs a function returned from `beforeEach` after the test.
  return () => void vi.useRealTimers();
});

test.each([
  ["has arrived", true, ApiStatus.fulfilled],
  ["has not arrived", false, ApiStatus.rejected],
])("a document whose answer was lost is looked up: it %s", async (_, carriesOut, outcome) => {
  const { clinic, add, state, alert } = await withLetter();
  clinic.carriesOut = carriesOut;
  await add();
  // If it has arrived, the look-up finds document 2 beside the known 1, which makes two and no
  // alert. Otherwise one document remains and the user is told.
  expect([state().addDocument.apiStatus, state().documents.data.length]).toEqual([outcome, carriesOut ? 2 : 1]);
  expect(alert).toHaveBeenCalledTimes(carriesOut ? 0 : 1);
});

test("a picture is sent once, although an iPhone gives it a new date each time, and nobody could tell before", async () => {
  const { clinic, add, state } = await withLetter();
  clinic.isDown = true;
  await add();
  // Same name and same size as the open upload, so it is treated as the same matter and is not
  // posted again.
  await add(new File(["hello"], "letter.pdf", { lastModified: 5 }));
  expect([state().addDocument.error, clinic.uploads]).toEqual(["Kiv Change Unknown", 1]);
  // Staff read it beside the next patient.
  expect([...openChanges.values()].map(({ about }) => about)).toEqual(["Ines Costa, letter.pdf"]);
  clinic.isDown = false;
  // The platform can be asked again: document 2, stored by the first attempt, was not known before
  // and is taken as the result, without a second POST.
  await add(new File(["hello"], "letter.pdf", { lastModified: 6 }));
  expect([state().addDocument.apiStatus, clinic.uploads]).toEqual([ApiStatus.fulfilled, 1]);
  expect(state().documents.data.map(({ downloadid }) => downloadid)).toEqual([1, 2]);
});

test("a document whose answer was lost is not taken for an older one that nobody had seen before", async () => {
  const { KIV, ajaxRest, store, state } = page("online");
  const lost = { result: "ERROR", exception: "NO_ANSWER" };
  // This store has loaded no list, so the first lost answer is the one about what was there
  // before; the second falls to the upload.
  ajaxRest.mockResolvedValueOnce(lost).mockResolvedValueOnce(lost);
  ajaxRest.mockResolvedValue({ result: "OK", return: { results: [{ downloadid: 1, filename: "letter.pdf" }] } });
  const adding = store.dispatch(addDocument(KIV, { file }));
  await vi.waitFor(() => expect(ajaxRest).toHaveBeenCalledTimes(3));
  await vi.advanceTimersByTimeAsync(3000);
  await adding;
  // A `letter.pdf` is found, but without the earlier ids it could be an older one, so the outcome
  // stays unknown.
  expect(state().addDocument.error).toBe("Kiv Booking Files Unknown");
});

test.each([
  ["carried out", true, ApiStatus.fulfilled],
  ["not carried out", false, ApiStatus.rejected],
])("a deletion without an answer follows what the platform still has: it was %s", async (_, carriesOut, outcome) => {
  const { KIV, clinic, store, state } = await withLetter();
  clinic.carriesOut = carriesOut;
  const deleting = store.dispatch(deleteDocument(KIV, { downloadid: 1 }));
  // No file is read for a deletion, so moving the clock is enough.
  await vi.advanceTimersByTimeAsync(3000);
  await deleting;
  expect(state().deleteDocument.apiStatus).toBe(outcome);
});

test("pictures to which a phone has given one name can be told apart", () => {
  const files = ["image.jpg", "letter.pdf", "image.jpg", "image.jpg"].map((filename) => ({
    filename,
    downloadid: "",
    token: "",
  }));
  // The first file keeps its name and later ones are numbered per name; `letter.pdf` in between
  // does not count.
  expect(namesApart(files)).toEqual(["image.jpg", "letter.pdf", "image.jpg (2)", "image.jpg (3)"]);
});
