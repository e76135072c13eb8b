import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { getGroupEpisodesByTag } from "../../../health-record/settings.ts";
import { kitView } from "../../../kit/index.ts";
import { updateDossierLastAccessRequest } from "../../../records/user-requests.ts";
import type { NewDossierApp } from "../index.ts";
import { rereadRecord } from "../operations.ts";
import { DossierIndex } from "./dossier-index.tsx";

/** A person's record: by time, or by tags where the clinic has it so. */
export function showRecord(KIV: Kiv, app: NewDossierApp, userid: Id | null | undefined, tag?: string | null): void {
  const id = userid ?? "";
  const isGrouped = getGroupEpisodesByTag(KIV);
  const show = !isGrouped ? "TIMELINE" : tag ? "TAG" : "TAGS";
  // Only the platform's own note of the visit: whether it arrives is nobody's concern.
  updateDossierLastAccessRequest(KIV, id).catch(() => {});
  const store = app.storeOf(id);
  const page = <DossierIndex show={show} tagId={tag ?? ""} />;
  KIV.mainRegion.show(kitView(KIV, page, store), (isLatest) => store.dispatch(rereadRecord(KIV, isLatest)));
}
