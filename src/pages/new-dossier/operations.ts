/*
 * Loads the episodes of the open record into the store and keeps them current. `fetchEpisodes` is
 * the visible load, `rereadRecord` refreshes quietly, and `watchDossierSync` waits for the
 * clinic's system and then fetches once more. All three compare the store's request marker before
 * and after waiting, so that an outdated answer is not written over a newer state.
 */
import type { Kiv } from "../../core/kiv.ts";
import { resetDossierAuth } from "../../core/session/dossier-auth.ts";
import { fetchEpisodesRequest, readEpisodes as readAnswer, rereadEpisodes } from "../../health-record/requests.ts";
import { isParentsDossierManualUpdate } from "../../health-record/settings.ts";
import { t } from "../../phrases/translator.ts";
import { isDossierSyncFresh } from "../../records/health-record-person.ts";
import { healthRecordUser } from "../../records/health-record-user.ts";
import { empty } from "../../utilities/emptiness.ts";
import { readEpisodes } from "./episodes.ts";
import { askForAccess } from "./guard.ts";
import {
  currentUser,
  episodesFailed,
  episodesReceived,
  type Operation,
  refreshUsers,
  requestEpisodes,
  setDossierAuthCopy,
} from "./store.ts";

/** The person's episodes. With `withSync` the clinic's own system is asked first, and the page waits for what it sends. */
export const fetchEpisodes =
  (KIV: Kiv, withSync = false): Operation =>
  async (dispatch, getState) => {
    const { currentUserId } = getState();
    if (currentUserId === null) return;
    dispatch(requestEpisodes());
    // Read after the dispatch, so that it marks this very fetch. A later fetch or closing the
    // record changes it, and the check after the answer then drops this one.
    const { request } = getState().episodes;
    const isFresh = isDossierSyncFresh(KIV, currentUser(getState())?.dossier_syncd);
    const answer = await fetchEpisodesRequest(KIV, currentUserId, { forceSync: withSync && !isFresh ? 1 : 0 });
    if (getState().episodes.request !== request) return;
    const outcome = readAnswer(KIV, answer);
    if (outcome.state === "ready") {
      dispatch(episodesReceived(readEpisodes(KIV, outcome.episodes)));
      // Not awaited, so the fetch ends as soon as the list is there.
      if (withSync) void dispatch(watchDossierSync(KIV));
      return;
    }
    if (outcome.state === "code" && getState().auth.otp) {
      // The phone may have signed in anew: its owner types one code, and keeps face or finger for the next times.
      const closed = resetDossierAuth(KIV, true);
      if (closed) dispatch(setDossierAuthCopy(closed));
      askForAccess(KIV, currentUserId);
      return;
    }
    // A missing message becomes an empty text, which still counts as a failure; only undefined
    // means that there was none.
    dispatch(episodesFailed(outcome.state === "failed" ? (outcome.msg ?? "") : (answer.msg ?? "")));
  };

/** Behind a page that is looked at again. */
export const rereadRecord =
  (KIV: Kiv, isLatest: () => boolean): Operation<Promise<boolean>> =>
  async (dispatch, getState) => {
    const { currentUserId, episodes } = getState();
    if (currentUserId === null || !episodes.data || episodes.requesting) return false;
    const found = await rereadEpisodes(KIV, currentUserId);
    // Rereading sets no marker of its own, so a fetch started in the meantime wins.
    const isWanted = isLatest() && getState().episodes.request === episodes.request;
    if (found && isWanted) dispatch(episodesReceived(readEpisodes(KIV, found)));
    // True means that an answer came, even if it was too late to be used.
    return found !== undefined;
  };

/** What the clinic's own system still sends appears by itself, for as long as the page is open. */
const watchDossierSync =
  (KIV: Kiv): Operation =>
  async (dispatch, getState) => {
    const user = healthRecordUser(KIV);
    const { currentUserId, episodes } = getState();
    const person = currentUser(getState());
    const isOwn = String(currentUserId) === String(user.id);
    if ((isParentsDossierManualUpdate(KIV) && !isOwn) || isDossierSyncFresh(KIV, person?.dossier_syncd)) return;
    // Determined before waiting, because the refreshed users may carry a new synchronization date.
    const isFirst = empty(person?.dossier_syncd);
    const route = KIV.getCurrentRoute();
    const isLeft = () => KIV.getCurrentRoute() !== route || getState().episodes.request !== episodes.request;
    const tell = (type: "warning" | "success" | "danger", msg: string) => {
      if (isFirst) KIV.execute("KIV:alert", { type, msg });
    };
    tell("warning", t("Dossier Loading"));
    try {
      await user._confirmDossierSyncronization(currentUserId);
    } catch (failure) {
      // Only a timeout is reported; other failures end the watch without a message.
      const isLate = (failure as { type?: string } | undefined)?.type === "maxExecutionTime";
      if (isLate && !isLeft()) tell("danger", t("Dossier Fail Alert"));
      return;
    }
    if (isLeft()) return;
    dispatch(refreshUsers(user._getDossierUsers()));
    // Called without `withSync`, otherwise each fetch could start another watch.
    await dispatch(fetchEpisodes(KIV));
    const { data, failure } = getState().episodes;
    // Compares only the route, because the fetch above has changed the request marker and
    // `isLeft()` would be true.
    if (!data || KIV.getCurrentRoute() !== route) return;
    if (failure === undefined) tell("success", t("Dossier Sync Success"));
    // The list says by itself that something may be missing.
    else if (isFirst) KIV.execute("KIV:clearAlert");
  };
