import { useEffect } from "react";
import { useKiv } from "../../kit/index.ts";
import { t } from "../../translations/translator.ts";
import type { Episode } from "./episodes.ts";
import { redirect } from "./guard.ts";
import { useDossier, useDossierDispatch } from "./store.ts";
import { fetchEpisodes } from "./thunks.ts";

export interface EpisodesState {
  episodes: readonly Episode[];
  /** True until the first list has been fetched or the request has failed. */
  isLoading: boolean;
  /** Why there is no list to show. Empty if the user has been notified already. */
  errorMessage?: string;
  /** The last refresh failed, so new documents may be missing. */
  isOutdated: boolean;
  fetchAgain(): Promise<void>;
}

const none: readonly Episode[] = [];

/** Returns the record's episodes. Fetches them if the store has none yet, or always if `isFetchRequired` is true. */
export function useEpisodes(isFetchRequired = false, withSync = false): EpisodesState {
  const KIV = useKiv();
  const dispatch = useDossierDispatch();
  const { data, requesting, errorMessage } = useDossier((state) => state.episodes);
  const fetchAgain = () => dispatch(fetchEpisodes(KIV, withSync));
  // biome-ignore lint/correctness/useExhaustiveDependencies: fetches only once, when the page opens
  useEffect(() => {
    if (!data || isFetchRequired) void fetchAgain();
  }, []);
  const clearAlertAndFetch = () => {
    KIV.execute("KIV:clearAlert");
    return fetchAgain();
  };
  return {
    episodes: data ?? none,
    isLoading: !data && errorMessage === undefined,
    errorMessage: data || requesting ? undefined : errorMessage,
    isOutdated: data !== undefined && errorMessage !== undefined,
    fetchAgain: clearAlertAndFetch,
  };
}

/** Redirects to the record if the URL names an episode or document that the record does not contain. */
export function useRedirectIfMissing(isMissing: boolean, message: "Episode Not Found" | "Document non trovato"): void {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: redirects only once
  useEffect(() => {
    if (!isMissing) return;
    redirect(() => KIV.trigger("new-dossier:show", userid));
    KIV.execute("KIV:alert", { type: "danger", msg: t(message) });
  }, [isMissing]);
}
