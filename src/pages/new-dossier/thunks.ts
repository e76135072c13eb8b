import type { Kiv } from "../../core/kiv.ts";
import { resetDossierAuth } from "../../core/session/dossier-auth.ts";
import { fetchEpisodesRequest, handleEpisodesResponse, refetchEpisodes } from "../../health-record/requests.ts";
import { isParentsDossierManualUpdate } from "../../health-record/settings.ts";
import { isDossierSyncFresh } from "../../records/base-health-record-user.ts";
import { getLoggedHealthRecordUser } from "../../records/health-record-user.ts";
import { t } from "../../translations/translator.ts";
import { empty } from "../../utilities/emptiness.ts";
import { toSortedEpisodes } from "./episodes.ts";
import { redirectToAccessSteps } from "./guard.ts";
import {
  type DossierThunk,
  episodesFailed,
  episodesReceived,
  episodesRequested,
  getRecordOwner,
  setDossierAuthCopy,
  setUsers,
} from "./store.ts";

/** Fetches the person's episodes. With `withSync` the platform first asks the clinic's own system for new documents. */
export const fetchEpisodes =
  (KIV: Kiv, withSync = false): DossierThunk =>
  async (dispatch, getState) => {
    const { currentUserId } = getState();
    if (currentUserId === null) return;
    dispatch(episodesRequested());
    const { request } = getState().episodes;
    const isSynchronised = isDossierSyncFresh(KIV, getRecordOwner(getState())?.dossier_syncd);
    const response = await fetchEpisodesRequest(KIV, currentUserId, { forceSync: withSync && !isSynchronised ? 1 : 0 });
    if (getState().episodes.request !== request) return;
    const result = handleEpisodesResponse(KIV, response);
    if (result.state === "ready") {
      dispatch(episodesReceived(toSortedEpisodes(KIV, result.episodes)));
      if (withSync) void dispatch(watchDossierSync(KIV));
      return;
    }
    if (result.state === "code" && getState().auth.otp) {
      // A renewed session on the phone requires a new code. The user's choice of biometrics is kept.
      const clearedAuth = resetDossierAuth(KIV, true);
      if (clearedAuth) dispatch(setDossierAuthCopy(clearedAuth));
      redirectToAccessSteps(KIV, currentUserId);
      return;
    }
    dispatch(episodesFailed(result.state === "failed" ? (result.msg ?? "") : (response.msg ?? "")));
  };

/** Refreshes the episodes without a loading mask or error messages. Resolves with false if nothing was fetched. */
export const refreshRecordInBackground =
  (KIV: Kiv, isLatest: () => boolean): DossierThunk<Promise<boolean>> =>
  async (dispatch, getState) => {
    const { currentUserId, episodes } = getState();
    if (currentUserId === null || !episodes.data || episodes.requesting) return false;
    const newEpisodes = await refetchEpisodes(KIV, currentUserId);
    const isCurrent = isLatest() && getState().episodes.request === episodes.request;
    if (newEpisodes && isCurrent) dispatch(episodesReceived(toSortedEpisodes(KIV, newEpisodes)));
    return newEpisodes !== undefined;
  };

/** Waits until the clinic's own system has sent its documents, then refreshes the list if the page is still open. */
const watchDossierSync =
  (KIV: Kiv): DossierThunk =>
  async (dispatch, getState) => {
    const user = getLoggedHealthRecordUser(KIV);
    const { currentUserId, episodes } = getState();
    const person = getRecordOwner(getState());
    const isOwnRecord = String(currentUserId) === String(user.id);
    if ((isParentsDossierManualUpdate(KIV) && !isOwnRecord) || isDossierSyncFresh(KIV, person?.dossier_syncd)) return;
    const isFirstSync = empty(person?.dossier_syncd);
    const route = KIV.getCurrentRoute();
    const hasLeftPage = () => KIV.getCurrentRoute() !== route || getState().episodes.request !== episodes.request;
    const notifyFirstSync = (type: "warning" | "success" | "danger", msg: string) => {
      if (isFirstSync) KIV.execute("KIV:alert", { type, msg });
    };
    notifyFirstSync("warning", t("Dossier Loading"));
    try {
      await user._confirmDossierSyncronization(currentUserId);
    } catch (error) {
      const isTimeout = (error as { type?: string } | undefined)?.type === "maxExecutionTime";
      if (isTimeout && !hasLeftPage()) notifyFirstSync("danger", t("Dossier Fail Alert"));
      return;
    }
    if (hasLeftPage()) return;
    dispatch(setUsers(user._getDossierUsers()));
    await dispatch(fetchEpisodes(KIV));
    const { data, errorMessage } = getState().episodes;
    if (!data || KIV.getCurrentRoute() !== route) return;
    if (errorMessage === undefined) notifyFirstSync("success", t("Dossier Sync Success"));
    // The page already shows that the list is outdated, so this only removes the loading message.
    else if (isFirstSync) KIV.execute("KIV:clearAlert");
  };
