import { useEffect } from "react";
import { useKiv } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import type { Episode } from "./episodes.ts";
import { lead } from "./guard.ts";
import { fetchEpisodes } from "./operations.ts";
import { useDossier, useDossierDispatch } from "./store.ts";

export interface EpisodesInView {
  episodes: readonly Episode[];
  /** Nothing can be shown yet. */
  isLoading: boolean;
  /** Why nothing can be shown; empty where the person has been told. */
  failure?: string;
  /** The list on the page could not be fetched again: new documents may be missing. */
  isOutdated: boolean;
  fetchAgain(): Promise<void>;
}

const none: readonly Episode[] = [];

/** The record's episodes, fetched by the first page that needs them, and anew where `isFetchRequired`. */
export function useEpisodes(isFetchRequired = false, withSync = false): EpisodesInView {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const { data, requesting, failure } = useDossier((state) => state.episodes);
  const fetchAgain = () => dispatch(fetchEpisodes(KIV, withSync));
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page asks once
  useEffect(() => {
    if (!data || isFetchRequired) void fetchAgain();
  }, []);
  const tryAgain = () => {
    KIV.execute("KIV:clearAlert");
    return fetchAgain();
  };
  return {
    episodes: data ?? none,
    isLoading: !data && failure === undefined,
    failure: data || requesting ? undefined : failure,
    isOutdated: data !== undefined && failure !== undefined,
    fetchAgain: tryAgain,
  };
}

/** An address may name what the record does not hold, or holds no longer: the record itself shows what there is. */
export function useLeaveMissing(isMissing: boolean, message: "Episode Not Found" | "Document non trovato"): void {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: left once
  useEffect(() => {
    if (!isMissing) return;
    lead(() => KIV.trigger("new-dossier:show", userid));
    KIV.execute("KIV:alert", { type: "danger", msg: t(message) });
  }, [isMissing]);
}
