import { expect, it, vi } from "vitest";
import type { Kiv } from "../core/kiv.ts";
import type { AlertOptions } from "../core/page/commands.ts";
import { awaitOutcome } from "../core/page/outcome.ts";
import type { RequestOptions } from "../core/requests/request-types.ts";
import { NO_ANSWER } from "../core/requests/requests.ts";
import { fakeKiv } from "../core/testing.ts";
import { tellShared } from "./outcomes.ts";
import { documentSharer, readEpisodes, sendOnDemandDocumentRequest } from "./requests.ts";

const lost = { result: "ERROR", exception: NO_ANSWER, msg: "Not reachable" };

const outcome = (KIV: Kiv) => awaitOutcome(KIV, { about: "" });

/** Loses the answer to every change. `isHeard` says whether the platform acted all the same. */
const unreliable = (isHeard: boolean) => {
  const shares = [{ email: "dr@clinic.com" }];
  let demanded = "";
  return fakeKiv({
    getLoggedUserId: () => "7",
    async ajaxRest({ searchPath, ajax, querystring }: RequestOptions) {
      expect(querystring).toEqual({ userid: "7" });
      if (ajax?.options?.method === "POST") {
        if (isHeard) shares.push({ email: "dr@clinic.com" });
        if (isHeard) demanded = "01/02/2026";
        return lost;
      }
      const isList = String(searchPath).endsWith("/shares");
      return { result: "OK", return: isList ? { results: [...shares] } : { downloadid: 1, demanded } };
    },
  });
};

it.each([true, false])("tells what became of a change whose answer was lost: done %s", async (isHeard) => {
  const KIV = unreliable(isHeard);
  const answer = await documentSharer(KIV, 1, "7")({ id: 1, email: "dr@clinic.com" }, false, outcome(KIV));
  expect(answer?.result).toBe(isHeard ? "OK" : "ERROR");
  const asked = await sendOnDemandDocumentRequest(KIV, 2, 1, "7", outcome(KIV)).catch(({ msg }) => msg);
  expect(asked).toBe(isHeard || "Not reachable");
});

it("does not claim that a document was not sent when nobody can say so", async () => {
  const KIV = fakeKiv({ getLoggedUserId: () => "7", ajaxRest: async () => lost });
  const answer = await documentSharer(KIV, 1, "7")({ id: 1, email: "dr@clinic.com" }, false, outcome(KIV));
  expect(answer).toMatchObject({ result: "ERROR", msg: "Kiv Message Unknown" });
});

it.each([null, undefined, ""])("reads an episode whose documents, kinds and texts are %j", (nothing) => {
  const document = { downloadid: "1", type: nothing, category_description: nothing, filename: "knee.pdf" };
  const episodes = [
    { episodeid: "1", downloads: nothing, description: null },
    { episodeid: "2", downloads: { 1: document } },
  ];
  const answer = { result: "OK", return: episodes } as unknown as Parameters<typeof readEpisodes>[1];
  // The patient has just paid for it, and the clinic has not heard of that yet.
  const stored = { "document/1": [{ by: "paid", ownerid: "7", at: Date.now() }] };
  const KIV = fakeKiv({ querystring: {}, getLoggedUserId: () => "7", permanentLocalStorage: { get: () => stored } });
  expect(readEpisodes(KIV, answer)).toMatchObject({
    episodes: [{ downloads: [] }, { downloads: [{ downloadid: "1", type: "pdf", payment_status: 1 }] }],
  });
});

it.each([
  [0, 1],
  // The money of the first payment was given back.
  [3, 1],
  [2, 2],
])("shows a document in state %s that has just been paid at the provider's as %s", (payment_status, shown) => {
  const downloads = [{ downloadid: "1", payment_status }];
  const answer = { result: "OK", return: [{ episodeid: "2", downloads }] } as Parameters<typeof readEpisodes>[1];
  const stored = { "document/1": [{ by: "paid", ownerid: "7", at: Date.now() }] };
  const KIV = fakeKiv({ querystring: {}, getLoggedUserId: () => "7", permanentLocalStorage: { get: () => stored } });
  expect(readEpisodes(KIV, answer)).toMatchObject({ episodes: [{ downloads: [{ payment_status: shown }] }] });
});

it("hands a link that was made meanwhile to whoever has gone on, to be copied for as long as it stands there", async () => {
  const writeText = vi.fn(async () => {});
  vi.stubGlobal("navigator", { clipboard: { writeText } });
  const alerts: AlertOptions[] = [];
  const KIV = fakeKiv({ getLoggedUserId: () => "7", isLoggedIn: () => true });
  KIV.commands.setHandler("KIV:alert", (alert) => void (alert && alerts.push(alert)));
  const left = awaitOutcome(KIV, { about: "Blood count", isShown: () => false });
  tellShared(KIV, left, { result: "OK", download_sharing_link: "https://clinic.example/a" });
  alerts[0]?.action?.run();
  expect(writeText).toHaveBeenCalledWith("https://clinic.example/a");
  // A success would go by itself.
  expect(alerts[0]?.type).toBe("info");
  vi.unstubAllGlobals();
});
