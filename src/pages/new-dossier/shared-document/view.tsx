import type { Kiv } from "../../../core/kiv.ts";
import { kitView } from "../../../kit/index.ts";
import { SharedDocumentPage } from "./shared-document-page.tsx";

/** For whoever was sent a document; needs no account, and shows nothing of anybody's record. */
export function showSharedDocument(
  KIV: Kiv,
  documentId: string | null | undefined,
  sharingId: string | null | undefined,
  hasPasscode: boolean,
): void {
  const page = (
    <SharedDocumentPage documentId={documentId ?? ""} sharingId={sharingId ?? ""} hasPasscode={hasPasscode} />
  );
  KIV.mainRegion.show(kitView(KIV, page), "never ages");
}
