import { expect, test, vi } from "vitest";
import { ApiStatus } from "../../core/requests/api-status.ts";
import type { RequestOptions } from "../../core/requests/request-types.ts";
import { StoreFactory } from "../../core/session/store-factory.ts";
import { fakeKiv } from "../../core/testing.ts";
import {
  addDocument,
  deleteDocument,
  documentUploadBody,
  loadDocuments,
  setInitData,
  updateToken,
  uploadDocumentReducer,
} from "./upload-document.ts";

function page(mode: "online" | "offline") {
  const ajaxRest = vi.fn();
  const alert = vi.fn();
  const clearAlert = vi.fn();
  const KIV = fakeKiv({
    ajaxRest,
    getLoggedUserId: () => 7,
    constants: { KIV_UPLOAD_DOCUMENT_OFFLINE_MODE: "offline" },
  });
  KIV.commands.setHandler("KIV:alert", alert);
  KIV.commands.setHandler("KIV:clearAlert", clearAlert);
  const store = StoreFactory(undefined, { uploadDocument: uploadDocumentReducer });
  store.dispatch(setInitData({ mode, reservation: { resid: "9@park" } }));
  return { KIV, ajaxRest, alert, clearAlert, store, state: () => store.getState().uploadDocument };
}

const file = new File(["hello"], "letter.pdf", { type: "application/pdf" });

test("a document waits in the page until there is an appointment to send it to", async () => {
  const { KIV, ajaxRest, store, state } = page("offline");
  await store.dispatch(addDocument(KIV, { file, id: "custom_2", type: 3 }));
  const [waiting] = state().documents.data;
  expect(documentUploadBody(waiting ?? {})).toEqual({
    filename: "letter.pdf",
    content: "data:application/pdf;base64,aGVsbG8=",
    type: 3,
    custom_field: "custom_2",
  });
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
  const silent = store.dispatch(loadDocuments(KIV, { silent: true }));
  expect(state().documents.apiStatus).toBe(ApiStatus.fulfilled);
  ajaxRest.mockResolvedValue({ result: "ERROR", msg: "No" });
  await silent;
  await store.dispatch(loadDocuments(KIV, { background: true }));
  expect(ajaxRest).toHaveBeenLastCalledWith(expect.objectContaining({ background: true }));
  expect(state().documents).toMatchObject({ apiStatus: ApiStatus.rejected, data: [{ downloadid: 1 }] });

  await store.dispatch(deleteDocument(KIV, { downloadid: 1 }));
  expect(alert).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ msg: "&lt;a&gt;.pdf: No" }));
  ajaxRest.mockRejectedValueOnce(undefined);
  await store.dispatch(deleteDocument(KIV, { downloadid: 1 }));
  expect(alert).toHaveBeenCalledTimes(1);
  await store.dispatch(addDocument(KIV, { file }));
  expect(state()).toMatchObject({
    documents: { data: [{ downloadid: 1 }] },
    deleteDocument: { apiStatus: ApiStatus.rejected },
    addDocument: { apiStatus: ApiStatus.rejected },
  });
  expect(alert).toHaveBeenCalledTimes(2);

  ajaxRest.mockResolvedValue({ result: "OK", return: { token: "new" } });
  await store.dispatch(updateToken(KIV, { downloadid: 2 }));
  expect(state().documents.data[0]?.token).toBe("old");
  await store.dispatch(updateToken(KIV, { downloadid: 1 }));
  expect(state().documents.data[0]?.token).toBe("new");
});

test.each([
  ["has arrived", 1, ApiStatus.fulfilled],
  ["has not arrived", 0, ApiStatus.rejected],
])("a document whose answer was lost is looked up: it %s", async (_, arrived, outcome) => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { KIV, ajaxRest, alert, store, state } = page("online");
  const older = { downloadid: 1, filename: "letter.pdf" };
  const list = (...results: object[]) => ({ result: "OK", return: { results } });
  ajaxRest.mockResolvedValueOnce(list(older));
  await store.dispatch(loadDocuments(KIV, {}));
  ajaxRest.mockResolvedValueOnce({ result: "ERROR", exception: "NO_ANSWER" });
  ajaxRest.mockResolvedValueOnce(list(older, ...[{ ...older, downloadid: 2 }].slice(0, arrived)));
  const adding = store.dispatch(addDocument(KIV, { file }));
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
  await vi.runAllTimersAsync();
  await adding;
  expect([state().addDocument.apiStatus, state().documents.data.length]).toEqual([outcome, 1 + arrived]);
  expect(alert).toHaveBeenCalledTimes(1 - arrived);
  vi.useRealTimers();
});

test.each([
  ["has arrived", 1],
  ["has not arrived", 0],
])("a document of which nobody can tell is looked up before it is sent again: it %s", async (_, arrived) => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { KIV, ajaxRest, alert, clearAlert, store, state } = page("online");
  const older = { downloadid: 1, filename: "letter.pdf" };
  let stored = [older];
  let isDown = false;
  let uploads = 0;
  ajaxRest.mockImplementation(async ({ ajax }: RequestOptions) => {
    if (ajax?.options?.method === "POST") uploads += 1;
    if (isDown) return { result: "ERROR", exception: "NO_ANSWER" };
    return { result: "OK", return: ajax?.options?.method === "POST" ? { downloadid: 3 } : { results: stored } };
  });
  await store.dispatch(loadDocuments(KIV, {}));
  isDown = true;
  // Each try looks first, and sends nothing as long as it cannot.
  for (let tries = 0; tries < 2; tries += 1) {
    const adding = store.dispatch(addDocument(KIV, { file }));
    if (tries === 0) await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
    await vi.runAllTimersAsync();
    await adding;
    expect(state().addDocument.error).toBe("KIV Upload Document Unknown");
  }
  expect([uploads, alert.mock.calls.length]).toEqual([1, 2]);
  isDown = false;
  if (arrived) stored = [older, { ...older, downloadid: 2 }];
  await store.dispatch(addDocument(KIV, { file }));
  expect(state().addDocument.apiStatus).toBe(ApiStatus.fulfilled);
  expect([uploads, clearAlert.mock.calls.length]).toEqual([2 - arrived, 1]);
  vi.useRealTimers();
});

test("a document whose answer was lost is not taken for an older one that nobody had seen before", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { KIV, ajaxRest, store, state } = page("online");
  const lost = { result: "ERROR", exception: "NO_ANSWER" };
  ajaxRest.mockResolvedValueOnce(lost).mockResolvedValueOnce(lost);
  ajaxRest.mockResolvedValue({ result: "OK", return: { results: [{ downloadid: 1, filename: "letter.pdf" }] } });
  const adding = store.dispatch(addDocument(KIV, { file }));
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
  await vi.runAllTimersAsync();
  await adding;
  expect(state().addDocument.error).toBe("Kiv Booking Files Unknown");
  vi.useRealTimers();
});

test.each([
  ["lost", "NO_ANSWER", 0],
  ["lost before the platform acted", "NO_ANSWER", 1],
  ["no, since it was deleted before", "GONE", 0],
])("a deletion whose answer is %s follows what the platform still has", async (_, exception, left) => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const { KIV, ajaxRest, store, state } = page("online");
  const list = (...results: object[]) => ({ result: "OK", return: { results } });
  const document = { downloadid: 1, filename: "letter.pdf" };
  ajaxRest.mockResolvedValueOnce(list(document));
  await store.dispatch(loadDocuments(KIV, {}));
  ajaxRest.mockResolvedValueOnce({ result: "ERROR", exception });
  ajaxRest.mockResolvedValueOnce(list(...[document].slice(0, left)));
  const deleting = store.dispatch(deleteDocument(KIV, { downloadid: 1 }));
  await vi.runAllTimersAsync();
  await deleting;
  expect(state().deleteDocument.apiStatus).toBe(left ? ApiStatus.rejected : ApiStatus.fulfilled);
  vi.useRealTimers();
});
