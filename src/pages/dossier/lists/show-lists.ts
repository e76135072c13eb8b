import type { Kiv } from "../../../core/kiv.ts";
import type { View } from "../../../framework/index.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { getGroupEpisodesByTag, isParentsDossierManualUpdate } from "../../../health-record/settings.ts";
import { getLoggedHealthRecordUser } from "../../../records/health-record-user.ts";
import { createTemplatePageRefresh } from "../../../shell/template-page-refresh.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type DossierApp, redirectTo, routeBuilders } from "../dossier-app.ts";
import { refetchRecord, refreshRecordInBackground, showWithEpisodes } from "../fetch-record.ts";
import { TagsView, Timeline } from "./list-views.ts";
import { removeOutdatedNotice, showOutdatedNotice } from "./outdated-notice.ts";
import { groupByTags } from "./tag-groups.ts";

/** A list that was fetched longer ago is fetched again as soon as it is shown. */
const LIST_MAX_AGE_MS = 30_000;

/**
 * Waits until the clinic's own system has sent its documents, then reloads the list, unless the user has left the page.
 * Returns at once if the documents are complete already, or if the user updates this record manually.
 */
async function reloadAfterSynchronisation(
  KIV: Kiv,
  view: View,
  userid: string,
  reload: () => Promise<boolean>,
): Promise<void> {
  const user = getLoggedHealthRecordUser(KIV);
  const isOwnRecord = userid === String(KIV.getLoggedUserId());
  if ((isParentsDossierManualUpdate(KIV) && !isOwnRecord) || user.isDossierSynced(userid)) return;
  const isFirstSync = empty(user.getDossierSynced(userid));
  if (isFirstSync) KIV.execute("KIV:alert", { type: "warning", msg: t("Dossier Loading") });
  try {
    await user._confirmDossierSyncronization(userid);
    if (view.isDestroyed) return;
    const isListCurrent = await reload();
    if (isFirstSync && isListCurrent) KIV.execute("KIV:alert", { type: "success", msg: t("Dossier Sync Success") });
  } catch (error) {
    const isTimeout = (error as { type?: string } | undefined)?.type === "maxExecutionTime";
    if (isFirstSync && isTimeout && !view.isDestroyed)
      KIV.execute("KIV:alert:danger", { msg: t("Dossier Fail Alert") });
  }
}

/** Shows the view that `createView` returns for the episodes, and refreshes it while it is visible. */
function showList(
  KIV: Kiv,
  app: DossierApp,
  userid: string,
  createView: (episodes: EpisodeFields[]) => View | undefined,
) {
  const show = (episodes: EpisodeFields[]) => {
    const view = createView(episodes);
    if (!view) return;
    /** Fetches the list again. Resolves with true if the page then shows the current list. */
    const reload = async (showsLoading = false): Promise<boolean> => {
      let newEpisodes: EpisodeFields[] | undefined;
      try {
        newEpisodes = await refetchRecord(KIV, app, userid, showsLoading);
      } catch {
        if (!view.isDestroyed) showOutdatedNotice(KIV, view, () => reload(true));
        return false;
      }
      if (!newEpisodes || view.isDestroyed) return false;
      removeOutdatedNotice(view);
      if (JSON.stringify(newEpisodes) !== JSON.stringify(episodes)) show(newEpisodes);
      return true;
    };
    // Shows the list again when the family has changed, because the page contains a dropdown of family members.
    view.listenTo(KIV, "data:changed", (data) => void (data === "family" && show(episodes)));
    view.on("dossier:manual_update", () => reload(true));
    const refresh = async () => {
      const newEpisodes = await refreshRecordInBackground(KIV, app, userid);
      if (newEpisodes) removeOutdatedNotice(view);
      return newEpisodes;
    };
    KIV.mainRegion.show(view, createTemplatePageRefresh(KIV, view, episodes, refresh, show));

    if (Date.now() - (app.state.record?.fetchedAt ?? 0) > LIST_MAX_AGE_MS) reload();
    reloadAfterSynchronisation(KIV, view, userid, reload);
  };
  showWithEpisodes(KIV, app, userid, show);
}

/** Redirects to the list of tags or to the timeline, depending on the clinic's settings. */
export const redirectToTagsOrTimeline = (KIV: Kiv, userid: string): void =>
  redirectTo(KIV, getGroupEpisodesByTag(KIV) ? routeBuilders.tags(userid) : routeBuilders.timeline(userid));

export const showTimeline = (KIV: Kiv, app: DossierApp, userid: string): void =>
  showList(KIV, app, userid, (episodes) => new Timeline(KIV, userid, episodes));

export const showTimelineWithTag = (KIV: Kiv, app: DossierApp, userid: string, tag: string): void =>
  showList(KIV, app, userid, (episodes) => {
    const group = groupByTags(episodes).find((tagGroup) => tagGroup.tag === tag);
    if (group) return new Timeline(KIV, userid, group.episodes, tag);
    redirectTo(KIV, routeBuilders.tags(userid));
    return undefined;
  });

export const showTags = (KIV: Kiv, app: DossierApp, userid: string): void =>
  showList(KIV, app, userid, (episodes) => {
    const groups = groupByTags(episodes);
    if (groups.length > 0) return new TagsView(KIV, userid, groups);
    redirectTo(KIV, routeBuilders.timeline(userid));
    return undefined;
  });
