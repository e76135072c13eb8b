import type { Kiv } from "../../core/kiv.ts";
import { getUserFacingMessage, UserFacingError } from "../../core/requests/user-facing-error.ts";
import { saveProtectedRoute } from "../../health-record/access.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { fetchEpisodesRequest, handleEpisodesResponse, refetchEpisodes } from "../../health-record/requests.ts";
import { getLoggedHealthRecordUser } from "../../records/health-record-user.ts";
import { t } from "../../translations/translator.ts";
import { createSamePageCheck, type DossierApp, redirectTo, routeBuilders } from "./dossier-app.ts";
import { showErrorView } from "./error-view.ts";

type EpisodesQuery = Parameters<typeof fetchEpisodesRequest>[2];

/** Number of the latest request. Responses of earlier requests are ignored. */
let latestRequestNumber = 0;

/**
 * Fetches a person's episodes, and caches them in `app.state.record`. Resolves with undefined if the user has left the
 * page, if a later request has started, or if a code is required. In the last case, redirects to the page that asks for
 * the code. Rejects with a `UserFacingError`.
 */
async function fetchRecord(
  KIV: Kiv,
  app: DossierApp,
  userid: string,
  query: EpisodesQuery = {},
  showsLoading = true,
): Promise<EpisodeFields[] | undefined> {
  const request = ++latestRequestNumber;
  const isStillOnPage = createSamePageCheck(KIV);
  const user = getLoggedHealthRecordUser(KIV);
  const forceSync = !query.nocache && !user.isDossierSynced(userid) ? { forceSync: 1 as const } : {};
  const response = await fetchEpisodesRequest(KIV, userid, { ...query, ...forceSync }, showsLoading);
  if (request !== latestRequestNumber || !isStillOnPage()) return undefined;

  const result = handleEpisodesResponse(KIV, response);
  if (result.state === "code") {
    KIV.permanentLocalStorage.unset("dossierOTPVerification");
    app.state.record = undefined;
    saveProtectedRoute(KIV, userid);
    redirectTo(KIV, routeBuilders.auth(userid));
    return undefined;
  }
  if (!isStillOnPage()) return undefined;
  if (result.state === "failed") throw new UserFacingError(result.msg);
  app.state.record = { userid, episodes: result.episodes, fetchedAt: Date.now() };
  user.updateDossierLastAccess().catch(KIV.log);
  return result.episodes;
}

/**
 * Calls `show` with the person's episodes, at once if they are cached. If they cannot be fetched, shows an error with a
 * retry button.
 */
export async function showWithEpisodes(
  KIV: Kiv,
  app: DossierApp,
  userid: string,
  show: (episodes: EpisodeFields[]) => void,
): Promise<void> {
  const { record } = app.state;
  if (record?.userid === userid) {
    show(record.episodes);
    return;
  }
  app.state.record = undefined;
  // Clears the page while loading, because it may still show another person's episodes.
  KIV.mainRegion.reset();
  try {
    const episodes = await fetchRecord(KIV, app, userid);
    if (episodes) show(episodes);
  } catch (error) {
    const retry = () => {
      KIV.execute("KIV:clearAlert");
      showWithEpisodes(KIV, app, userid, show);
    };
    KIV.log(error);
    showErrorView(KIV, getUserFacingMessage(error) || t("Something Went Wrong"), retry, t("Dossier Fetch Failed"));
  }
}

/** Fetches episodes that are shown already, without the platform's cache. Resolves and rejects like `fetchRecord`. */
export const refetchRecord = (KIV: Kiv, app: DossierApp, userid: string, showsLoading = false) =>
  fetchRecord(KIV, app, userid, { nocache: 1 }, showsLoading);

/** Like `refetchRecord`, but resolves with undefined instead of rejecting. */
export const tryRefetchRecord = (KIV: Kiv, app: DossierApp, userid: string): Promise<EpisodeFields[] | undefined> =>
  refetchRecord(KIV, app, userid).catch(() => undefined);

/**
 * Fetches the current episodes without a loading mask or error messages. Resolves with undefined if the request fails,
 * if the record is locked, or if the user has left the page.
 */
export async function refreshRecordInBackground(
  KIV: Kiv,
  app: DossierApp,
  userid: string,
): Promise<EpisodeFields[] | undefined> {
  const isStillOnPage = createSamePageCheck(KIV);
  const episodes = await refetchEpisodes(KIV, userid);
  if (!episodes || !isStillOnPage()) return undefined;
  app.state.record = { userid, episodes, fetchedAt: Date.now() };
  return episodes;
}
