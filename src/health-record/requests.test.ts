/*
 * Checks how requests for documents behave when the platform answers late, incompletely or not at
 * all. Each test passes a fake `KIV` whose `ajaxRest`, storage or alert handler plays the platform
 * or the browser, and then looks at what the caller receives. After a lost response, the code
 * under test reads the current state again to find out whether the change was made. The tests of
 * episodes combine the platform's data with a payment remembered in the browser.
 */
import { expect, it, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { createRequestContext } from "../core/page/request-context.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { NO_RESPONSE_EXCEPTION } from "../core/requests/requests.ts";
import { fakeKiv } from "../core/testing.ts";
import { sleep } from "../utilities/promises.ts";
import { notifyDocumentShared } from "./alerts.ts";
import {
  createDocumentSharer,
  handleEpisodesResponse,
  requestFileFromClinicSystem,
  sendOnDemandDocumentRequest,
} from "./requests.ts";

/**
 * The code under test recognises a lost response by this exception, not by the result or the
 * message.
 */
const noResponse = { result: "ERROR", exception: NO_RESPONSE_EXCEPTION, msg: "Not reachable" };

const createContext = (KIV: Kiv) => createRequestContext(KIV, { subjectName: "" });

/** Creates a platform whose responses to changes are lost. `isChangeMade` says whether it makes the changes. */
const createUnreliableKiv = (isChangeMade: boolean) => {
  // The recipient already has one share, so finding the address in the list proves nothing.
  // Success has to come from the count rising from 1 to 2.
  const shares = [{ email: "dr@clinic.com" }];
  let requestedAt = "";
  return fakeKiv({
    getLoggedUserId: () => "7",
    async ajaxRest({ searchPath, ajax, querystring }: RequestOptions) {
      // Holds for reads and changes alike: each request has to name the person whose record it
      // concerns.
      expect(querystring).toEqual({ userid: "7" });
      if (ajax?.options?.method === "POST") {
        // The change is made before the response is lost, as when the connection breaks on the way
        // back.
        if (isChangeMade) shares.push({ email: "dr@clinic.com" });
        if (isChangeMade) requestedAt = "01/02/2026";
        return noResponse;
      }
      const isList = String(searchPath).endsWith("/shares");
      // The copy keeps the list that was fetched first at its old length when a share is added
      // later.
      return { result: "OK", return: isList ? { results: [...shares] } : { downloadid: 1, demanded: requestedAt } };
    },
  });
};

it.each([
  ["success if the platform has made the change", true],
  ["a failure if the platform has not made the change", false],
])("after a lost response, reports %s", async (_, isChangeMade) => {
  const KIV = createUnreliableKiv(isChangeMade);
  // Creating the sharer already fetches the shares, so the count from before the email is known.
  const response = await createDocumentSharer(KIV, 1, "7")(
    { id: 1, email: "dr@clinic.com" },
    false,
    createContext(KIV),
  );
  expect(response?.result).toBe(isChangeMade ? "OK" : "ERROR");
  const requestResult = await sendOnDemandDocumentRequest(KIV, 2, 1, "7", createContext(KIV)).catch(({ msg }) => msg);
  // The function resolves with true or rejects with the platform's message, which `catch` turns
  // into a plain value. A filled `demanded` is what proves that the request arrived.
  expect(requestResult).toBe(isChangeMade || "Not reachable");
});

it("reports an unknown result if the platform does not respond to the check whether a document was shared", async () => {
  // Both lists of shares fail too, so there is nothing to compare and neither success nor failure
  // can be claimed.
  const KIV = fakeKiv({ getLoggedUserId: () => "7", ajaxRest: async () => noResponse });
  const response = await createDocumentSharer(KIV, 1, "7")(
    { id: 1, email: "dr@clinic.com" },
    false,
    createContext(KIV),
  );
  expect(response).toMatchObject({ result: "ERROR", msg: "Kiv Message Unknown" });
});

it("accepts a file that arrives after 50 seconds, although the platform then responds slowly", async () => {
  vi.useFakeTimers();
  const KIV = fakeKiv({
    async ajaxRest() {
      // The URL is chosen when a request starts, three seconds before its response. A poll at 49
      // seconds therefore still brings an empty URL at 52 seconds, and a later one has to fetch
      // the file.
      const url = Date.now() - start > 50_000 ? "https://clinic.example/knee.pdf" : "";
      await sleep(3000);
      return { result: "OK", return: { downloadid: "1", url } };
    },
  });
  // Has to be set before the first request, because `ajaxRest` reads it.
  const start = Date.now();
  const { content } = requestFileFromClinicSystem(KIV, { downloadid: "1" }, "7");
  // Goes past the limit of 70 seconds, so `content` has settled either way. The async variant also
  // lets promises continue between timers, which repeated polling needs.
  await vi.advanceTimersByTimeAsync(80_000);
  await expect(content).resolves.toMatchObject({ return: { url: "https://clinic.example/knee.pdf" } });
  vi.useRealTimers();
});

it.each([null, undefined, ""])("parses an episode whose documents, types and texts are %j", (emptyValue) => {
  const document = { downloadid: "1", type: emptyValue, category_description: emptyValue, filename: "knee.pdf" };
  // Documents can come as a list, as an object keyed by id, or not at all. The result has to be a
  // list in each case.
  const episodes = [
    { episodeid: "1", downloads: emptyValue, description: null },
    { episodeid: "2", downloads: { 1: document } },
  ];
  const response = { result: "OK", return: episodes } as unknown as Parameters<typeof handleEpisodesResponse>[1];
  // The patient has just paid, but the platform's record does not show it yet.
  const pendingPayments = { "document/1": [{ step: "paid", ownerid: "7", startedAt: Date.now() }] };
  const KIV = fakeKiv({
    querystring: {},
    getLoggedUserId: () => "7",
    permanentLocalStorage: { get: () => pendingPayments },
  });
  // The type "pdf" is taken from the file name "knee.pdf", and the status 1 from the payment
  // stored in the browser.
  expect(handleEpisodesResponse(KIV, response)).toMatchObject({
    episodes: [{ downloads: [] }, { downloads: [{ downloadid: "1", type: "pdf", payment_status: 1 }] }],
  });
});

// A stored payment raises an unpaid or refunded document to 1, submitted. It must not lower status
// 2, which says that the clinic already has the money.
it.each([
  [0, 1],
  // The first payment was refunded.
  [3, 1],
  [2, 2],
])("converts payment status %s to %s after the provider has reported a payment", (payment_status, expectedStatus) => {
  const downloads = [{ downloadid: "1", payment_status }];
  const response = { result: "OK", return: [{ episodeid: "2", downloads }] } as Parameters<
    typeof handleEpisodesResponse
  >[1];
  // The key joins the kind of payment and the `downloadid`, so it has to match the document above.
  const pendingPayments = { "document/1": [{ step: "paid", ownerid: "7", startedAt: Date.now() }] };
  const KIV = fakeKiv({
    querystring: {},
    getLoggedUserId: () => "7",
    permanentLocalStorage: { get: () => pendingPayments },
  });
  expect(handleEpisodesResponse(KIV, response)).toMatchObject({
    episodes: [{ downloads: [{ payment_status: expectedStatus }] }],
  });
});

it("notifies the user on another page about a new link, which can be copied from the message", async () => {
  const writeText = vi.fn(async () => {});
  vi.stubGlobal("navigator", { clipboard: { writeText } });
  const alerts: AlertOptions[] = [];
  const KIV = fakeKiv({ getLoggedUserId: () => "7", isLoggedIn: () => true });
  KIV.commands.setHandler("KIV:alert", (alert) => void (alert && alerts.push(alert)));
  // `isShown` returns false, as if the user had already left the page where the sharing began.
  const contextOfLeftPage = createRequestContext(KIV, { subjectName: "Blood count", isShown: () => false });
  notifyDocumentShared(KIV, contextOfLeftPage, { result: "OK", download_sharing_link: "https://clinic.example/a" });
  // The action is not awaited, so it has to reach the clipboard before it first waits for
  // anything.
  alerts[0]?.action?.run();
  expect(writeText).toHaveBeenCalledWith("https://clinic.example/a");
  // An alert of the type "success" could disappear before the user has copied the link.
  expect(alerts[0]?.type).toBe("info");
  vi.unstubAllGlobals();
});
