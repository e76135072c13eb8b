/*
 * Shows one document of an episode with its header, its notes and a body that fits its state.
 * `useDocumentOrRedirect` supplies the document, an error message or nothing yet, and the page
 * shows the content, a retry card or a spinner accordingly. The body is then chosen in two steps:
 * first whether the page can be opened at all, then what the patient can do with the document.
 */
import type { Id } from "../../../core/platform-data.ts";
import { DOCUMENT_EXPIRED_TYPE } from "../../../health-record/constants.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { PageBackButton, useHeaderBackButton } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { openTimelineOrTag } from "../episode/episode-page.tsx";
import { DocumentHeader } from "../episode/headers.tsx";
import { goBack } from "../guard.ts";
import { Card, FetchErrorCard, Page, SafeMarkup } from "../page-components.tsx";
import { useDossier } from "../store.ts";
import { canOpenDocumentPage, getDocumentPageAvailability, getDocumentPageState } from "./document-state.ts";
import { DownloadableDocumentBody } from "./downloadable-body.tsx";
import { OndemandDocumentBody } from "./ondemand-body.tsx";
import { PayableDocumentBody } from "./payable-body.tsx";
import { useDocumentOrRedirect } from "./use-document.ts";

interface DocumentPageProps {
  documentId: Id;
  tagId: string;
}

export function DocumentPage({ documentId, tagId }: DocumentPageProps) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const { found, errorMessage, fetchAgain } = useDocumentOrRedirect(documentId);
  const episode = found?.episode;
  // The list opens the only document of an episode directly, so Back also skips the episode's page.
  const isOnlyDocument = episode?.downloads.length === 1;
  const leave = () =>
    goBack(KIV, () => {
      // Without a loaded episode there is no episode page to return to, so leaving during loading
      // or after an error leads to the timeline or tag.
      if (!episode || isOnlyDocument) openTimelineOrTag(KIV, userid, tagId);
      else KIV.trigger("new-dossier:showEpisode", userid, tagId, episode.episodeid);
    });
  // Registered before the early returns because React needs the same hooks on every render. The
  // header button therefore also works while the spinner or the error card is shown.
  useHeaderBackButton(leave);
  // The error is checked before `found`; in the other order, a failed fetch without a document
  // would show the spinner forever.
  if (errorMessage !== undefined) return <FetchErrorCard reason={errorMessage} onRetry={fetchAgain} />;
  if (!found) return <UiSpinner />;
  const { document } = found;
  const notes = document.description?.notes;
  // An episode without a title gets the plain "Back" label, as does an only document, whose Back
  // skips the episode.
  const showsEpisodeTitle = !isOnlyDocument && found.episode.title;
  const bodyProps = { document, tagId };
  // The state alone does not show that the document can be opened: an expired unpaid one still has
  // "DOCUMENT_TO_PAY". That is why `canOpenDocumentPage` is checked first below.
  const state = getDocumentPageState(document);
  return (
    <Page>
      <PageBackButton onClick={leave}>
        {showsEpisodeTitle ? t("Kiv Dossier Back To Episode Name", [found.episode.title]) : t("Back")}
      </PageBackButton>
      <Card>
        <DocumentHeader document={document} episode={found.episode} />
        {notes && <p className="qv-health__notes">{t(notes)}</p>}
        {!canOpenDocumentPage(document) ? (
          <SafeMarkup
            text={t(
              getDocumentPageAvailability(document) === DOCUMENT_EXPIRED_TYPE
                ? "Dossier Document Expired"
                : "KIV Dossier Document Not Downloadable Get In Touch",
            )}
          />
        ) : state === "DOCUMENT_ONDEMAND" ? (
          <OndemandDocumentBody document={document} />
        ) : state === "DOCUMENT_DOWNLOADABLE" ? (
          <DownloadableDocumentBody {...bodyProps} />
        ) : (
          <PayableDocumentBody state={state} {...bodyProps} />
        )}
      </Card>
    </Page>
  );
}
