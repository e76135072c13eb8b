/*
 * Puts the document page or the document viewer into the main region, each bound to the store of
 * the given user. Missing ids and tags become empty strings before they reach the pages. The
 * document page comes with a callback that refreshes the record in the background, while the
 * viewer is shown with "never ages" instead.
 */
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { createKitView } from "../../../kit/index.ts";
import type { NewDossierApp } from "../index.ts";
import { refreshRecordInBackground } from "../thunks.ts";
import { DocumentPage } from "./document-page.tsx";
import { OwnDocumentViewer } from "./own-document-viewer.tsx";

type IdParam = Id | null | undefined;

export function showDocument(
  KIV: Kiv,
  app: NewDossierApp,
  userid: IdParam,
  tag: string | null | undefined,
  id: IdParam,
) {
  const page = <DocumentPage documentId={id ?? ""} tagId={tag ?? ""} />;
  const store = app.getStore(userid ?? "");
  KIV.mainRegion.show(createKitView(KIV, page, store), (isLatest) =>
    store.dispatch(refreshRecordInBackground(KIV, isLatest)),
  );
}

export function showDocumentViewer(
  KIV: Kiv,
  app: NewDossierApp,
  userid: IdParam,
  tag: string | null | undefined,
  id: IdParam,
) {
  const page = <OwnDocumentViewer documentId={id ?? ""} tagId={tag ?? ""} />;
  KIV.mainRegion.show(createKitView(KIV, page, app.getStore(userid ?? "")), "never ages");
}
