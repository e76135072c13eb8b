/*
 * Opens the page of one document in a person's record. The episodes are obtained first and handed
 * to an inner callback, which finds the document and then leaves for the record, falls back to the
 * episode, or puts a DocumentPage in the main region. The same callback also takes the episodes
 * that arrive later, so each pass decides anew from the data it is given.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { EpisodeFields } from "../../../health-record/episode.ts";
import { isPaymentAwaited } from "../../../health-record/late-payment.ts";
import { t } from "../../../phrases/translator.ts";
import { keepFresh } from "../../../shell/keep-fresh.ts";
import { type DossierApp, leadTo, routes } from "../app.ts";
import { rowState } from "../episode/documents.ts";
import { showEpisode } from "../episode/episode.ts";
import { refreshRecord, rereadRecord, withEpisodes } from "../record.ts";
import { DocumentPage } from "./page.ts";

/** The document with this id, and the episode that it belongs to. */
export function findDocument(episodes: EpisodeFields[], downloadid: string) {
  for (const episode of episodes) {
    // Compared as text, so a numeric 9 in the record matches the id "9". An episode without
    // downloads is passed over.
    const document = episode.downloads?.find((one) => String(one.downloadid) === downloadid);
    if (document) return { episode, document };
  }
  return undefined;
}

export function leaveUnknownDocument(KIV: Kiv, userid: string): void {
  leadTo(KIV, routes.record(userid));
  KIV.execute("KIV:alert:danger", { msg: t("Document non trovato") });
}

export function showDocument(
  KIV: Kiv,
  app: DossierApp,
  userid: string,
  id: string,
  from: { tag?: string; episodeid?: string } = {},
): void {
  const show = (episodes: EpisodeFields[]) => {
    const found = findDocument(episodes, id);
    if (!found) {
      leaveUnknownDocument(KIV, userid);
      return;
    }
    const { episode, document } = found;
    // The episode given by the caller wins over the one found, so that the way back keeps the list
    // and tag the user came through.
    const back = routes.episode(userid, from.episodeid ?? episode.episodeid, from.tag);
    // Its row there says why it cannot be had.
    if (rowState(document) !== "open") {
      // It opens here as soon as its payment has arrived.
      if (isPaymentAwaited(KIV, document)) showEpisode(KIV, app, userid, String(episode.episodeid), from.tag, show);
      else leadTo(KIV, back);
      return;
    }
    const view = new DocumentPage(KIV, userid, app, episode, document, back);
    view.on("document:arrived", async () => {
      const fresh = await refreshRecord(KIV, app, userid);
      // The page may have been closed during the await. Showing the new episodes would then
      // replace whatever the user has moved on to.
      if (view.isDestroyed) return;
      if (fresh) show(fresh);
      else view.showContent();
    });
    KIV.mainRegion.show(
      view,
      keepFresh(KIV, view, episodes, () => rereadRecord(KIV, app, userid), show),
    );
    view.listenTo(KIV, "data:changed", (data) => void (data === "documents" && view.showShares()));
  };
  withEpisodes(KIV, app, userid, show);
}
