/*
 * Puts the episode page into the main region with the user's store, and hands over a callback that
 * refreshes the record in the background through that same store.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/index.ts";
import type { NewDossierApp } from "../index.ts";
import { refreshRecordInBackground } from "../thunks.ts";
import { EpisodePage } from "./episode-page.tsx";

export function showEpisode(
  KIV: Kiv,
  app: NewDossierApp,
  userid: Id | null | undefined,
  tag: string | null | undefined,
  episodeid: Id | null | undefined,
): void {
  const page = <EpisodePage episodeId={episodeid ?? ""} tagId={tag ?? ""} />;
  const store = app.getStore(userid ?? "");
  KIV.mainRegion.show(createKitView(KIV, page, store), (isLatest) =>
    store.dispatch(refreshRecordInBackground(KIV, isLatest)),
  );
}
