import { type Id, itemsOf, type ListReturn } from "../../core/envelope.ts";
import type { Kiv } from "../../core/kiv.ts";
import type { ChangeKind } from "../../core/page/ledger.ts";
import { certain } from "../../core/requests/requests.ts";
import { t } from "../../phrases/translator.ts";
import { pathSegment } from "../../utilities/path-segment.ts";

/** What is done to the documents of an appointment, for the ledger of changes. */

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

/** Phones give all their pictures one name: from the second on they are counted. */
export const namesApart = (documents: readonly UploadedDocument[]): string[] =>
  documents.map(({ filename = "" }, at) => {
    const before = documents.slice(0, at).filter((one) => one.filename === filename).length;
    return before > 0 ? `${filename} (${before + 1})` : filename;
  });

export const documentsPath = (resid: Id | undefined, downloadid?: Id) =>
  `reservations/${pathSegment(resid)}/downloads${downloadid ? `/${pathSegment(downloadid)}` : ""}`;

/** Rejects when the platform cannot tell. */
export async function fetchDocuments(
  KIV: Kiv,
  resid: Id | undefined,
  background: boolean,
): Promise<UploadedDocument[]> {
  const answer = await KIV.ajaxRest<ListReturn<UploadedDocument>>({
    searchPath: documentsPath(resid),
    ajax: { options: { method: "GET" } },
    ...certain,
    background,
  });
  if (answer.result !== "OK") throw new Error(answer.msg);
  return itemsOf(answer.return);
}

interface NewDocument {
  resid: Id;
  filename: string;
  /** What was there before, as far as the platform has told: phones give all their pictures the same name. */
  known: string[] | undefined;
}

export const newDocument: ChangeKind<NewDocument, UploadedDocument> = {
  name: "newDocument",
  touches: "documents",
  isNew: true,
  isBeside: (before, now) => String(before.resid) === String(now.resid),
  // Its matter tells one file from another of the same name.
  isSame: () => true,
  async look(KIV, { resid, filename, known }) {
    const documents = await fetchDocuments(KIV, resid, true);
    if (!known) return {};
    const now = documents.find((one) => one.filename === filename && !known.includes(String(one.downloadid)));
    return { isMade: now !== undefined, now };
  },
  words(_, { known }, { state, answer }) {
    if (state === "made") return { msg: t("Your request was processed successfully.") };
    if (state === "unknown" && !known) return { msg: t("Kiv Booking Files Unknown") };
    // A program's own words help nobody.
    const hasReason = answer?.result === "ERROR" && answer.msg;
    return state === "refused" && !hasReason ? { msg: t("KIV Summary Upload Document Error") } : {};
  },
};

export const removedDocument: ChangeKind<{ resid: Id; downloadid: Id }> = {
  name: "removedDocument",
  touches: "documents",
  async look(KIV, { resid, downloadid }) {
    const documents = await fetchDocuments(KIV, resid, true);
    return { isMade: !documents.some((one) => String(one.downloadid) === String(downloadid)) };
  },
  words: (_KIV, _data, { state }) => (state === "made" ? { msg: t("Your request was processed successfully.") } : {}),
};
