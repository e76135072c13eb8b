import type { Kiv } from "../../../core/kiv.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { getGroupEpisodesByTag, isParentsDossierManualUpdate } from "../../../health-record/settings.ts";
import { t } from "../../../phrases/translator.ts";
import { healthRecordUser } from "../../../records/health-record-user.ts";
import type { View } from "../../../screen/index.ts";
import { keepFresh } from "../../../shell/keep-fresh.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type DossierApp, leadTo, routes } from "../app.ts";
import { fetchLatestRecord, rereadRecord, withEpisodes } from "../record.ts";
import { groupByTags } from "./groups.ts";
import { clearOutdated, tellOutdated } from "./outdated.ts";
import { TagsView, Timeline } from "./views.ts";

/** Milliseconds for which a list that was shown before is as good as a new one. */
const FRESH = 30_000;

/** Waits until the clinic's own system has sent what it has. Ends without a word when the page is left. */
async function watchSynchronisation(
  KIV: Kiv,
  view: View,
  userid: string,
  reload: () => Promise<boolean>,
): Promise<void> {
  const user = healthRecordUser(KIV);
  const isOwn = userid === String(KIV.getLoggedUserId());
  if ((isParentsDossierManualUpdate(KIV) && !isOwn) || user.isDossierSynced(userid)) return;
  const isFirst = empty(user.getDossierSynced(userid));
  if (isFirst) KIV.execute("KIV:alert", { type: "warning", msg: t("Dossier Loading") });
  try {
    await user._confirmDossierSyncronization(userid);
    if (view.isDestroyed) return;
    const isThere = await reload();
    if (isFirst && isThere) KIV.execute("KIV:alert", { type: "success", msg: t("Dossier Sync Success") });
  } catch (failure) {
    const isTooLate = (failure as { type?: string } | undefined)?.type === "maxExecutionTime";
    if (isFirst && isTooLate && !view.isDestroyed) KIV.execute("KIV:alert:danger", { msg: t("Dossier Fail Alert") });
  }
}

/** Shows a list that `draw` makes of the episodes, and keeps it up to date while it stands there. */
function showList(KIV: Kiv, app: DossierApp, userid: string, draw: (episodes: EpisodeFields[]) => View | undefined) {
  const show = (episodes: EpisodeFields[]) => {
    const view = draw(episodes);
    if (!view) return;
    /** Answers whether the latest list stands on the page now. */
    const reload = async (loading = false): Promise<boolean> => {
      let fresh: EpisodeFields[] | undefined;
      try {
        fresh = await fetchLatestRecord(KIV, app, userid, loading);
      } catch {
        if (!view.isDestroyed) tellOutdated(KIV, view, () => reload(true));
        return false;
      }
      if (!fresh || view.isDestroyed) return false;
      clearOutdated(view);
      if (JSON.stringify(fresh) !== JSON.stringify(episodes)) show(fresh);
      return true;
    };
    // The list begins with the choice of a person.
    view.listenTo(KIV, "data:changed", (data) => void (data === "family" && show(episodes)));
    view.on("dossier:manual_update", () => reload(true));
    const reread = async () => {
      const fresh = await rereadRecord(KIV, app, userid);
      if (fresh) clearOutdated(view);
      return fresh;
    };
    KIV.mainRegion.show(view, keepFresh(KIV, view, episodes, reread, show));

    if (Date.now() - (app.state.record?.fetched ?? 0) > FRESH) reload();
    watchSynchronisation(KIV, view, userid, reload);
  };
  withEpisodes(KIV, app, userid, show);
}

/** The record opens on the list that the clinic has chosen. */
export const showRecord = (KIV: Kiv, userid: string): void =>
  leadTo(KIV, getGroupEpisodesByTag(KIV) ? routes.tags(userid) : routes.timeline(userid));

export const showTimeline = (KIV: Kiv, app: DossierApp, userid: string): void =>
  showList(KIV, app, userid, (episodes) => new Timeline(KIV, userid, episodes));

export const showTimelineWithTag = (KIV: Kiv, app: DossierApp, userid: string, tag: string): void =>
  showList(KIV, app, userid, (all) => {
    const group = groupByTags(all).find((one) => one.tag === tag);
    if (group) return new Timeline(KIV, userid, group.episodes, tag);
    leadTo(KIV, routes.tags(userid));
    return undefined;
  });

export const showTags = (KIV: Kiv, app: DossierApp, userid: string): void =>
  showList(KIV, app, userid, (episodes) => {
    const groups = groupByTags(episodes);
    if (groups.length > 0) return new TagsView(KIV, userid, groups);
    leadTo(KIV, routes.timeline(userid));
    return undefined;
  });
