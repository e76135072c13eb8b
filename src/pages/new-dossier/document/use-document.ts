import type { Id } from "../../../core/envelope.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import type { Episode } from "../episodes.ts";
import { type EpisodesInView, useEpisodes, useLeaveMissing } from "../use-episodes.ts";

interface DocumentInView extends Pick<EpisodesInView, "failure" | "fetchAgain"> {
  found?: { document: DossierDocumentFields; episode: Episode };
}

/** A document of the record with its episode. */
export function useDocument(documentId: Id): DocumentInView {
  const { episodes, isLoading, failure, fetchAgain } = useEpisodes();
  const isWanted = ({ downloadid }: DossierDocumentFields) => String(downloadid) === String(documentId);
  const episode = episodes.find(({ downloads }) => downloads.some(isWanted));
  const document = episode?.downloads.find(isWanted);
  useLeaveMissing(!isLoading && failure === undefined && !document, "Document non trovato");
  return { found: episode && document && { episode, document }, failure, fetchAgain };
}
