/*
 * Mounts the document page or the viewer in the main region with the store that `storeOf` returns
 * for the user. The page is given a callback that rereads the record, and the viewer is marked
 * "never ages".
 */
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import type { NewDossierApp } from "../index.ts";
import { rereadRecord } from "../operations.ts";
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
  // Null and undefined become "", so the page's props are never nullish.
  const page = <DocumentPage documentId={id ?? ""} tagId={tag ?? ""} />;
  const store = app.storeOf(userid ?? "");
  KIV.mainRegion.show(kitView(KIV, page, store), (isLatest) => store.dispatch(rereadRecord(KIV, isLatest)));
}

export function showViewer(KIV: Kiv, app: NewDossierApp, userid: IdParam, tag: string | null | undefined, id: IdParam) {
  const page = <OwnDocumentViewer documentId={id ?? ""} tagId={tag ?? ""} />;
  KIV.mainRegion.show(kitView(KIV, page, app.storeOf(userid ?? "")), "never ages");
}
