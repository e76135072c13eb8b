/*
 * Shows one episode with its documents, and takes the user back to the list it came from. The
 * episode is picked by id from the loaded episodes; until it is there, the page shows a spinner or
 * an error card, or redirects if loading ended without it. Each document becomes a row whose
 * availability decides whether it can be clicked and which note it carries. A click triggers the
 * event that shows the document's page.
 */
import { faFileImage, faFileLines } from "@fortawesome/free-solid-svg-icons";
import { formatDayMonth } from "../../../core/formats/date-helpers.ts";
import { formatPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import type { Id } from "../../../core/platform-data.ts";
import { DOCUMENT_EXPIRED_TYPE, DOCUMENT_OPENABLE_TYPE } from "../../../health-record/constants.ts";
import {
  type DossierDocumentFields,
  getDocumentPaymentStatus,
  isNewDossierDocument,
  isWebImageType,
} from "../../../health-record/document.ts";
import { isPaymentUnconfirmed } from "../../../health-record/pending-document-payments.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { PageBackButton, useHeaderBackButton } from "../../../shell/components/index.ts";
import { openFromList, useRestoredListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { getDocumentPageAvailability } from "../document/document-state.ts";
import { goBack } from "../guard.ts";
import { Card, FetchErrorCard, IconSpriteDefinitions, ListRow, Page, SafeMarkup } from "../page-components.tsx";
import { useDossier } from "../store.ts";
import { useEpisodes, useRedirectIfMissing } from "../use-episodes.ts";
import { EpisodeHeader, getDocumentCategoryLabel, getDocumentTitle } from "./headers.tsx";

/** Opens the list that contains the episode: the tag's list, or all episodes. */
export function openTimelineOrTag(KIV: Kiv, userid: Id | null, tagId: string): void {
  // An empty tag means the user did not come through a tag, so all episodes are shown.
  if (empty(tagId)) KIV.trigger("new-dossier:showTimeline", userid);
  else KIV.trigger("new-dossier:showTagsTimeline", userid, tagId);
}

export function EpisodePage({ episodeId, tagId }: { episodeId: Id; tagId: string }) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const { episodes, isLoading, errorMessage, fetchAgain } = useEpisodes();
  // Compared as text, because an id may be a number on one side and a string on the other.
  const episode = episodes.find(({ episodeid }) => String(episodeid) === String(episodeId));
  // Shared by the header's back button and the one on the page, so both lead to the same place.
  const leave = () => goBack(KIV, () => openTimelineOrTag(KIV, userid, tagId));
  useHeaderBackButton(leave);
  // The flag turns true once the episode is found, which is when the rows exist and a list
  // position can apply.
  useRestoredListPosition(KIV, Boolean(episode));
  // This and the other hooks stand above the early returns, because React needs the same hooks in
  // the same order on every render.
  useRedirectIfMissing(!isLoading && errorMessage === undefined && !episode, "Episode Not Found");
  // Checked before the missing episode; otherwise a failed load would leave the spinner running
  // with no way to retry.
  if (errorMessage !== undefined) return <FetchErrorCard reason={errorMessage} onRetry={fetchAgain} />;
  if (!episode) return <UiSpinner />;
  return (
    <Page>
      <PageBackButton onClick={leave}>{t("Back")}</PageBackButton>
      <Card>
        <EpisodeHeader episode={episode} />
        {episode.downloads.length === 0 && <SafeMarkup text={t("Kiv Dossier Empty Episode")} />}
        <IconSpriteDefinitions icons={[faFileImage, faFileLines]} />
        <ul className="qv-health-list">
          {episode.downloads.map((document) => (
            <EpisodeDocumentRow key={document.downloadid} document={document} tagId={tagId} />
          ))}
        </ul>
      </Card>
    </Page>
  );
}

/** Shows the price of an unpaid document, or that its payment is not confirmed yet. */
function PaymentNote({ document }: { document: DossierDocumentFields }) {
  const KIV = useKiv();
  const payment = getDocumentPaymentStatus(document);
  // The order matters: "submitted" has its own text, other states except "due" show nothing, and a
  // due payment may still be under way. The price appears when none of these apply.
  if (payment === "submitted") return <span>{t("Dossier Payment Submitted")}</span>;
  if (payment !== "due") return null;
  if (isPaymentUnconfirmed(KIV, document)) return <span>{t("Dossier Payment Under Way")}</span>;
  return (
    <strong>
      {t("KIV Document Price")} {formatPrice(KIV, document.price)}
    </strong>
  );
}

function EpisodeDocumentRow({ document, tagId }: { document: DossierDocumentFields; tagId: string }) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  // This is the availability for the page, not for the content: a row can be clickable while its
  // document still waits for payment.
  const availability = getDocumentPageAvailability(document);
  const isOpenable = availability === DOCUMENT_OPENABLE_TYPE;
  // Falls back to the creation date if the document has no date of its own. If both are missing,
  // the row's head shows just the category.
  const day = empty(document.date) ? document.created : document.date;
  const notes = document.description?.notes;
  // Rendered for rows that cannot be opened; openable rows show the document's notes in its place,
  // if there are any.
  const state =
    availability === DOCUMENT_EXPIRED_TYPE
      ? t("Dossier Document Expired")
      : t("KIV Dossier Document Not Downloadable Get In Touch");
  const open = () => KIV.trigger("new-dossier:showDocument", userid, tagId, document.downloadid);
  return (
    <ListRow
      icon={isWebImageType(document.type) ? faFileImage : faFileLines}
      head={[day && formatDayMonth(KIV, day), getDocumentCategoryLabel(document)].filter(Boolean).join(" · ")}
      title={getDocumentTitle(document) || getDocumentCategoryLabel(document)}
      note={
        <>
          <PaymentNote document={document} />
          {isOpenable ? notes && <span className="qv-health__notes">{t(notes)}</span> : <SafeMarkup text={state} />}
        </>
      }
      isNew={isOpenable && isNewDossierDocument(KIV, document)}
      onClick={isOpenable ? () => openFromList(KIV, open) : undefined}
      e2eid={`document-${document.downloadid}`}
    />
  );
}
