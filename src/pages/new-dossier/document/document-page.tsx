import type { Id } from "../../../core/envelope.ts";
import { DOCUMENT_EXPIRED_TYPE } from "../../../health-record/constants.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { useHeaderBack, WayBack } from "../../../shell/components/index.ts";
import { openTimelineOrTag } from "../episode/episode-page.tsx";
import { DocumentHeader } from "../episode/headers.tsx";
import { Card, FetchFailure, Markup, Page } from "../frame.tsx";
import { goBack } from "../guard.ts";
import { useDossier } from "../store.ts";
import { OndemandDocumentBody } from "./ondemand-body.tsx";
import { PayableDocumentBody } from "./payable-body.tsx";
import { DownloadableDocumentBody } from "./readable-body.tsx";
import { canBeOpened, documentAvailability, getDocumentState } from "./states.ts";
import { useDocument } from "./use-document.ts";

interface DocumentPageProps {
  documentId: Id;
  tagId: string;
}

export function DocumentPage({ documentId, tagId }: DocumentPageProps) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const { found, failure, fetchAgain } = useDocument(documentId);
  const episode = found?.episode;
  // The list leads past the page of an episode with a single document, and so does the way back.
  const isOnly = episode?.downloads.length === 1;
  const leave = () =>
    goBack(KIV, () => {
      if (!episode || isOnly) openTimelineOrTag(KIV, userid, tagId);
      else KIV.trigger("new-dossier:showEpisode", userid, tagId, episode.episodeid);
    });
  useHeaderBack(leave);
  if (failure !== undefined) return <FetchFailure reason={failure} onRetry={fetchAgain} />;
  if (!found) return <UiSpinner />;
  const { document } = found;
  const notes = document.description?.notes;
  const hasName = !isOnly && found.episode.title;
  const body = { document, tagId };
  const state = getDocumentState(document);
  return (
    <Page>
      <WayBack onClick={leave}>
        {hasName ? t("Kiv Dossier Back To Episode Name", [found.episode.title]) : t("Back")}
      </WayBack>
      <Card>
        <DocumentHeader document={document} episode={found.episode} />
        {notes && <p className="qv-health__notes">{t(notes)}</p>}
        {!canBeOpened(document) ? (
          <Markup
            text={t(
              documentAvailability(document) === DOCUMENT_EXPIRED_TYPE
                ? "Dossier Document Expired"
                : "KIV Dossier Document Not Downloadable Get In Touch",
            )}
          />
        ) : state === "DOCUMENT_ONDEMAND" ? (
          <OndemandDocumentBody document={document} />
        ) : state === "DOCUMENT_DOWNLOADABLE" ? (
          <DownloadableDocumentBody {...body} />
        ) : (
          <PayableDocumentBody state={state} {...body} />
        )}
      </Card>
    </Page>
  );
}
