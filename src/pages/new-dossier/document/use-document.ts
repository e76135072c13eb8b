/*
 * Looks up a document by id across the loaded episodes and returns it with the episode that
 * contains it. `found` stays undefined while nothing matches.
 */
import type { Id } from "../../../core/platform-data.ts";
import type { DossierDocumentFields } from "../../../health-record/document.ts";
import type { Episode } from "../episodes.ts";
import { type EpisodesState, useEpisodes, useRedirectIfMissing } from "../use-episodes.ts";

interface DocumentResult extends Pick<EpisodesState, "errorMessage" | "fetchAgain"> {
  found?: { document: DossierDocumentFields; episode: Episode };
}

/** Finds a document and its episode, or redirects to the record if there is none. */
export function useDocumentOrRedirect(documentId: Id): DocumentResult {
  const { episodes, isLoading, errorMessage, fetchAgain } = useEpisodes();
  // Ids may be numbers or strings, so both sides are compared as text: 12 matches "12".
  const hasDocumentId = ({ downloadid }: DossierDocumentFields) => String(downloadid) === String(documentId);
  const episode = episodes.find(({ downloads }) => downloads.some(hasDocumentId));
  const document = episode?.downloads.find(hasDocumentId);
  // Waits for a finished load without an error, since a missing document proves nothing before
  // that.
  useRedirectIfMissing(!isLoading && errorMessage === undefined && !document, "Document non trovato");
  return { found: episode && document && { episode, document }, errorMessage, fetchAgain };
}
