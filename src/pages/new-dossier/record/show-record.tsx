import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { getGroupEpisodesByTag } from "../../../health-record/settings.ts";
import { createKitView } from "../../../kit/index.ts";
import { updateDossierLastAccessRequest } from "../../../records/user-requests.ts";
import type { NewDossierApp } from "../index.ts";
import { refreshRecordInBackground } from "../thunks.ts";
import { DossierIndex } from "./dossier-index.tsx";

/** Shows a person's record as a timeline, or grouped by tags if the clinic has chosen that. */
export function showRecord(KIV: Kiv, app: NewDossierApp, userid: Id | null | undefined, tag?: string | null): void {
  const id = userid ?? "";
  const isGroupedByTag = getGroupEpisodesByTag(KIV);
  const listType = !isGroupedByTag ? "TIMELINE" : tag ? "TAG" : "TAGS";
  // Ignores errors, because this request only tells the platform when the record was last opened.
  updateDossierLastAccessRequest(KIV, id).catch(() => {});
  const store = app.getStore(id);
  const page = <DossierIndex show={listType} tagId={tag ?? ""} />;
  KIV.mainRegion.show(createKitView(KIV, page, store), (isLatest) =>
    store.dispatch(refreshRecordInBackground(KIV, isLatest)),
  );
}
