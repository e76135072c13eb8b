/*
 * Shows the episode page in the main region, turning missing ids and tags into empty strings, with
 * a callback that rereads the record into the store the page uses.
 */
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import type { NewDossierApp } from "../index.ts";
import { rereadRecord } from "../operations.ts";
import { EpisodePage } from "./episode-page.tsx";

export function showEpisode(
  KIV: Kiv,
  app: NewDossierApp,
  userid: Id | null | undefined,
  tag: string | null | undefined,
  episodeid: Id | null | undefined,
): void {
  const page = <EpisodePage episodeId={episodeid ?? ""} tagId={tag ?? ""} />;
  const store = app.storeOf(userid ?? "");
  KIV.mainRegion.show(kitView(KIV, page, store), (isLatest) => store.dispatch(rereadRecord(KIV, isLatest)));
}
