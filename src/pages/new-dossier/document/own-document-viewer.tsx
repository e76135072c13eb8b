import { useEffect } from "react";
import type { Id } from "../../../core/envelope.ts";
import { aboutRecord } from "../../../health-record/outcomes.ts";
import { DocumentViewer } from "../../../health-record/viewer/index.tsx";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { documentKind, documentName } from "../episode/headers.tsx";
import { FetchFailure } from "../frame.tsx";
import { goBack, lead } from "../guard.ts";
import { useDossier } from "../store.ts";
import { canBeRead } from "./states.ts";
import { useDocument } from "./use-document.ts";

export function OwnDocumentViewer({ documentId, tagId }: { documentId: Id; tagId: string }) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const { found, failure, fetchAgain } = useDocument(documentId);
  const showDocument = () => KIV.trigger("new-dossier:showDocument", userid, tagId, documentId);
  const isClosed = !!found && !canBeRead(found.document);
  // biome-ignore lint/correctness/useExhaustiveDependencies: left once
  useEffect(() => {
    if (isClosed) lead(showDocument);
  }, [isClosed]);
  if (failure !== undefined) return <FetchFailure reason={failure} onRetry={fetchAgain} />;
  if (!found || isClosed) return <UiSpinner />;
  const { document } = found;
  return (
    <DocumentViewer
      downloadid={document.downloadid}
      type={document.type}
      title={aboutRecord(KIV, userid, documentName(document) || documentKind(document))}
      onBack={() => goBack(KIV, showDocument)}
    />
  );
}
