/*
 * Decides what the user sees for a document id: its page, its episode, or the record with an
 * error. The decision sits in a callback that takes episodes, and it runs for the first load, for
 * a background refresh and after the content of the document has arrived. A document can therefore
 * move from its episode to its own page without a new navigation.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { isPaymentUnconfirmed } from "../../../health-record/pending-document-payments.ts";
import { createTemplatePageRefresh } from "../../../shell/template-page-refresh.ts";
import { t } from "../../../translations/translator.ts";
import { type DossierApp, redirectTo, routeBuilders } from "../dossier-app.ts";
import { getDocumentState } from "../episode/document-rows.ts";
import { showEpisode } from "../episode/show-episode.ts";
import { refreshRecordInBackground, showWithEpisodes, tryRefetchRecord } from "../fetch-record.ts";
import { DocumentPage } from "./document-page.ts";

/**
 * Returns undefined if no episode holds the id. If several do, the first episode in the given
 * order wins.
 */
export function findDocumentWithEpisode(episodes: EpisodeFields[], downloadid: string) {
  for (const episode of episodes) {
    const document = episode.downloads?.find((download) => String(download.downloadid) === downloadid);
    if (document) return { episode, document };
  }
  return undefined;
}

export function redirectFromMissingDocument(KIV: Kiv, userid: string): void {
  // Replaces the history entry, so that Back does not lead to the unknown id again.
  redirectTo(KIV, routeBuilders.record(userid));
  KIV.execute("KIV:alert:danger", { msg: t("Document non trovato") });
}

export function showDocument(
  KIV: Kiv,
  app: DossierApp,
  userid: string,
  id: string,
  listRoute: { tag?: string; episodeid?: string } = {},
): void {
  const show = (episodes: EpisodeFields[]) => {
    const found = findDocumentWithEpisode(episodes, id);
    if (!found) {
      redirectFromMissingDocument(KIV, userid);
      return;
    }
    const { episode, document } = found;
    // Without a listRoute the parent is the episode that holds the document, on its plain route
    // without a tag.
    const parentRoute = routeBuilders.episode(userid, listRoute.episodeid ?? episode.episodeid, listRoute.tag);
    // A document that cannot be opened has no page. Redirects to its episode, which shows why.
    if (getDocumentState(document) !== "open") {
      // If the payment is not confirmed yet, shows the episode without a redirect. The URL stays, so that a refresh
      // opens the document after the confirmation.
      if (isPaymentUnconfirmed(KIV, document))
        showEpisode(KIV, app, userid, String(episode.episodeid), listRoute.tag, show);
      else redirectTo(KIV, parentRoute);
      return;
    }
    const view = new DocumentPage(KIV, userid, app, episode, document, parentRoute);
    view.on("document:arrived", async () => {
      // The arrival changes the record on the platform's side too, so the page is rebuilt from
      // newly fetched episodes. If that fetch gives nothing, the current page stays and only shows
      // its content as present.
      const newEpisodes = await tryRefetchRecord(KIV, app, userid);
      if (view.isDestroyed) return;
      if (newEpisodes) show(newEpisodes);
      else view.showContent();
    });
    KIV.mainRegion.show(
      view,
      createTemplatePageRefresh(KIV, view, episodes, () => refreshRecordInBackground(KIV, app, userid), show),
    );
    // Other kinds of changed data are ignored here. The void drops the promise of showShares, as
    // the listener does not wait for the list.
    view.listenTo(KIV, "data:changed", (data) => void (data === "documents" && view.showShares()));
  };
  showWithEpisodes(KIV, app, userid, show);
}
