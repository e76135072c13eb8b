import { faFileImage, faFileLines } from "@fortawesome/free-solid-svg-icons";
import type { Id } from "../../../core/envelope.ts";
import { formatDayMonth } from "../../../core/formats/date-helpers.ts";
import { showPrice } from "../../../core/formats/money.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { DOCUMENT_EXPIRED_TYPE, DOCUMENT_OPENABLE_TYPE } from "../../../health-record/constants.ts";
import {
  type DossierDocumentFields,
  getDocumentPayment,
  isNewDossierDocument,
  isPicture,
} from "../../../health-record/document.ts";
import { isPaymentAwaited } from "../../../health-record/late-payment.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { useHeaderBack, WayBack } from "../../../shell/components/index.ts";
import { openFromList, useKeptPlace } from "../../../shell/list-place.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { documentAvailability } from "../document/states.ts";
import { Card, Drawings, FetchFailure, Markup, Page, Row } from "../frame.tsx";
import { goBack } from "../guard.ts";
import { useDossier } from "../store.ts";
import { useEpisodes, useLeaveMissing } from "../use-episodes.ts";
import { documentKind, documentName, EpisodeHeader } from "./headers.tsx";

/** Back to the list that the person came from. */
export function openTimelineOrTag(KIV: Kiv, userid: Id | null, tagId: string): void {
  if (empty(tagId)) KIV.trigger("new-dossier:showTimeline", userid);
  else KIV.trigger("new-dossier:showTagsTimeline", userid, tagId);
}

export function EpisodePage({ episodeId, tagId }: { episodeId: Id; tagId: string }) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const { episodes, isLoading, failure, fetchAgain } = useEpisodes();
  const episode = episodes.find(({ episodeid }) => String(episodeid) === String(episodeId));
  const leave = () => goBack(KIV, () => openTimelineOrTag(KIV, userid, tagId));
  useHeaderBack(leave);
  useKeptPlace(KIV, Boolean(episode));
  useLeaveMissing(!isLoading && failure === undefined && !episode, "Episode Not Found");
  if (failure !== undefined) return <FetchFailure reason={failure} onRetry={fetchAgain} />;
  if (!episode) return <UiSpinner />;
  return (
    <Page>
      <WayBack onClick={leave}>{t("Back")}</WayBack>
      <Card>
        <EpisodeHeader episode={episode} />
        {episode.downloads.length === 0 && <Markup text={t("Kiv Dossier Empty Episode")} />}
        <Drawings icons={[faFileImage, faFileLines]} />
        <ul className="qv-health-list">
          {episode.downloads.map((document) => (
            <EpisodeDocumentRow key={document.downloadid} document={document} tagId={tagId} />
          ))}
        </ul>
      </Card>
    </Page>
  );
}

/** What is still to be paid, unless the patient has just done so. */
function PaymentNote({ document }: { document: DossierDocumentFields }) {
  const KIV = useKiv();
  const payment = getDocumentPayment(document);
  if (payment === "submitted") return t("Dossier Payment Submitted");
  if (payment !== "due") return null;
  if (isPaymentAwaited(KIV, document)) return t("Dossier Payment Under Way");
  return (
    <strong>
      {t("KIV Document Price")} {showPrice(KIV, document.price)}
    </strong>
  );
}

function EpisodeDocumentRow({ document, tagId }: { document: DossierDocumentFields; tagId: string }) {
  const KIV = useKiv();
  const userid = useDossier((state) => state.currentUserId);
  const availability = documentAvailability(document);
  const isOpenable = availability === DOCUMENT_OPENABLE_TYPE;
  const day = empty(document.date) ? document.created : document.date;
  const notes = document.description?.notes;
  const state =
    availability === DOCUMENT_EXPIRED_TYPE
      ? t("Dossier Document Expired")
      : t("KIV Dossier Document Not Downloadable Get In Touch");
  const open = () => KIV.trigger("new-dossier:showDocument", userid, tagId, document.downloadid);
  return (
    <Row
      icon={isPicture(document.type) ? faFileImage : faFileLines}
      head={[day && formatDayMonth(KIV, day), documentKind(document)].filter(Boolean).join(" · ")}
      title={documentName(document) || documentKind(document)}
      note={
        <>
          <PaymentNote document={document} />
          {isOpenable ? notes && <span className="qv-health__notes">{t(notes)}</span> : <Markup text={state} />}
        </>
      }
      isNew={isOpenable && isNewDossierDocument(KIV, document)}
      onClick={isOpenable ? () => openFromList(KIV, open) : undefined}
      e2eid={`document-${document.downloadid}`}
    />
  );
}
