import type { Kiv } from "../../../core/kiv.ts";
import { createKitView } from "../../../kit/index.ts";
import { SharedDocumentPage } from "./shared-document-page.tsx";

/** Shows a shared document to its recipient, who needs no account. */
export function showSharedDocument(
  KIV: Kiv,
  documentId: string | null | undefined,
  sharingId: string | null | undefined,
  hasPasscode: boolean,
): void {
  const page = (
    <SharedDocumentPage documentId={documentId ?? ""} sharingId={sharingId ?? ""} hasPasscode={hasPasscode} />
  );
  KIV.mainRegion.show(createKitView(KIV, page), "never ages");
}
