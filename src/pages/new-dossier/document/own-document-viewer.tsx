/*
 * Shows a document in the viewer, or sends the user to the document's page if its content may not
 * be read yet. The document is looked up in the loaded episodes, so the component passes through
 * an error card or a spinner before the viewer appears. The same `showDocument` callback serves as
 * the redirect target and as the argument for going back.
 */
import { useEffect } from "react";
import type { Id } from "../../../core/platform-data.ts";
import { formatSubjectWithFamilyMember } from "../../../health-record/alerts.ts";
import { DocumentViewer } from "../../../health-record/viewer/index.tsx";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { getDocumentCategoryLabel, getDocumentTitle } from "../episode/headers.tsx";
import { goBack, redirect } from "../guard.ts";
import { FetchErrorCard } from "../page-components.tsx";
import { useDossier } from "../store.ts";
import { canReadDocument } from "./document-state.ts";
import { useDocumentOrRedirect } from "./use-document.ts";

export function OwnDocumentViewer({ documentId, tagId }: { documentId: Id; tagId: string }) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const { found, errorMessage, fetchAgain } = useDocumentOrRedirect(documentId);
  const showDocument = () => KIV.trigger("new-dossier:showDocument", userid, tagId, documentId);
  // Stays false until the document is found, so loading does not cause a redirect.
  const isUnreadable = !!found && !canReadDocument(found.document);
  // biome-ignore lint/correctness/useExhaustiveDependencies: redirects only once
  useEffect(() => {
    if (isUnreadable) redirect(showDocument);
  }, [isUnreadable]);
  if (errorMessage !== undefined) return <FetchErrorCard reason={errorMessage} onRetry={fetchAgain} />;
  // An unreadable document keeps the spinner while the redirect runs, so the viewer is not mounted
  // for it.
  if (!found || isUnreadable) return <UiSpinner />;
  const { document } = found;
  return (
    <DocumentViewer
      downloadid={document.downloadid}
      type={document.type}
      title={formatSubjectWithFamilyMember(
        KIV,
        userid,
        getDocumentTitle(document) || getDocumentCategoryLabel(document),
      )}
      onBack={() => goBack(KIV, showDocument)}
    />
  );
}
