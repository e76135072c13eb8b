import type { Kiv } from "../../core/kiv.ts";
import { Refusal, reasonOf } from "../../core/requests/refusal.ts";
import { keepBehindCode } from "../../health-record/access.ts";
import type { EpisodeFields } from "../../health-record/episode.ts";
import { fetchEpisodesRequest, readEpisodes, rereadEpisodes } from "../../health-record/requests.ts";
import { t } from "../../phrases/translator.ts";
import { healthRecordUser } from "../../records/health-record-user.ts";
import { type DossierApp, leadTo, routes, stayingHere } from "./app.ts";
import { showProblem } from "./problem.ts";

type Query = Parameters<typeof fetchEpisodesRequest>[2];

/** Counts the requests: only the answer to the latest one is taken in. */
let latest = 0;

/**
 * Fetches a person's episodes. Undefined when the page has been left meanwhile, or the person was led elsewhere.
 * Rejects with what can be said of a failure.
 */
async function fetchRecord(
  KIV: Kiv,
  app: DossierApp,
  userid: string,
  query: Query = {},
  loading = true,
): Promise<EpisodeFields[] | undefined> {
  const request = ++latest;
  const isHere = stayingHere(KIV);
  const user = healthRecordUser(KIV);
  const forceSync = !query.nocache && !user.isDossierSynced(userid) ? { forceSync: 1 as const } : {};
  const answer = await fetchEpisodesRequest(KIV, userid, { ...query, ...forceSync }, loading);
  if (request !== latest || !isHere()) return undefined;

  const outcome = readEpisodes(KIV, answer);
  if (outcome.state === "code") {
    KIV.permanentLocalStorage.unset("dossierOTPVerification");
    app.state.record = undefined;
    keepBehindCode(KIV, userid);
    leadTo(KIV, routes.auth(userid));
    return undefined;
  }
  if (!isHere()) return undefined;
  if (outcome.state === "failed") throw new Refusal(outcome.msg);
  app.state.record = { userid, episodes: outcome.episodes, fetched: Date.now() };
  user.updateDossierLastAccess().catch(KIV.log);
  return outcome.episodes;
}

/** Runs `show` with the person's episodes, at once when they are known. Where they cannot be had, the page says so. */
export async function withEpisodes(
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
  // What stands there may be another person's.
  KIV.mainRegion.reset();
  try {
    const episodes = await fetchRecord(KIV, app, userid);
    if (episodes) show(episodes);
  } catch (failure) {
    const retry = () => {
      KIV.execute("KIV:clearAlert");
      withEpisodes(KIV, app, userid, show);
    };
    KIV.log(failure);
    showProblem(KIV, reasonOf(failure) || t("Something Went Wrong"), retry, t("Dossier Fetch Failed"));
  }
}

/** Fetches again what stands on the page already. Undefined and rejections as for `fetchRecord`. */
export const fetchLatestRecord = (KIV: Kiv, app: DossierApp, userid: string, loading = false) =>
  fetchRecord(KIV, app, userid, { nocache: 1 }, loading);

/** The same without a word; undefined when nothing new can be shown. */
export const refreshRecord = (KIV: Kiv, app: DossierApp, userid: string): Promise<EpisodeFields[] | undefined> =>
  fetchLatestRecord(KIV, app, userid).catch(() => undefined);

/** For a page that is looked at again after a while. */
export async function rereadRecord(KIV: Kiv, app: DossierApp, userid: string): Promise<EpisodeFields[] | undefined> {
  const isHere = stayingHere(KIV);
  const episodes = await rereadEpisodes(KIV, userid);
  if (!episodes || !isHere()) return undefined;
  app.state.record = { userid, episodes, fetched: Date.now() };
  return episodes;
}
