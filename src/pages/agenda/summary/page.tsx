/*
 * Shows the doctor's view of one appointment, choosing between a spinner, the appointment card and
 * a notice that there is no appointment to show. Mounting the page starts the first fetch through
 * the operations from context, and the result comes back through the store, which the components
 * read with selectors. The components keep no state of their own, so whatever changes on screen
 * has first passed through the store. The notes and the documents are added only once an
 * appointment is loaded.
 */
import { useEffect } from "react";
import { formatAppointmentDateTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isReservationCancelled, isReservationNoShow } from "../../../records/reservation-status.ts";
import {
  EmptyStateCard,
  ErrorCard,
  PageBackButton,
  SvgSpinner,
  useHeaderBackButton,
} from "../../../shell/components/index.ts";
import { ReservationDocumentsWidget } from "../../../shell/components/reservation-documents.tsx";
import { findJustBookedAppointment, getOngoingAppointmentLink } from "../../../staff/ongoing-appointment.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { AgendaSummaryCard } from "./agenda-summary-card.tsx";
import { findNewBookingWithColleague, getPatientNameAndBirthday, patientName } from "./appointment-patient.ts";
import { useReservation, useSummaryOperations } from "./context.ts";
import { OrphanedNoteDrafts } from "./notes/orphaned-note-drafts.tsx";
import { ResourceNotesSection } from "./notes/resource-notes-section.tsx";
import { useSummaryState } from "./store.ts";
import "./summary.css";

export function AgendaSummaryPage({ onBack }: { onBack: () => void }) {
  useHeaderBackButton(onBack);
  const KIV = useKiv();
  const { fetchReservationIfNeeded, leave } = useSummaryOperations();
  const isFetching = useSummaryState(({ reservation }) => reservation.isFetching);
  const reservation = useReservation();
  // The record in the store starts as an empty object, so a missing `resid` means that nothing was
  // received yet. It stays true during a later fetch, because starting a fetch keeps the old
  // record.
  const isLoaded = !empty(reservation.resid);
  const resid = useSummaryState((state) => state.reservationid);
  // `showSummary` makes the same check before it renders the page, and deletes the ongoing
  // appointment if this one was not just booked.
  const isJustBooked = findJustBookedAppointment(KIV, resid) !== undefined;
  const ongoingAppointmentLink = getOngoingAppointmentLink(KIV, isJustBooked);

  // Both functions must keep their identity while the page is open. If one changed, React would
  // run the cleanup, and so `leave`, on a page that is still shown.
  useEffect(() => {
    fetchReservationIfNeeded();
    // Serves as the effect's cleanup, so React calls it when the page is removed.
    return leave;
  }, [fetchReservationIfNeeded, leave]);

  const isCancelledOrNoShow = isReservationCancelled(reservation) || isReservationNoShow(reservation);
  // The status is checked first: a cancelled or missed appointment shows no documents, whatever
  // the clinic's configuration allows.
  const canSeeDocuments = !isCancelledOrNoShow && KIV.config.canResourceSeeDocument(KIV);
  return (
    <div className="qv-agenda-visit" data-e2eid="agenda-summary">
      <PageBackButton onClick={onBack}>{t("KIV Summary Back")}</PageBackButton>
      {ongoingAppointmentLink && (
        <UiButton icon="ArrowLeftLight" onClick={ongoingAppointmentLink.open} e2eid="back-to-visit">
          {ongoingAppointmentLink.label}
        </UiButton>
      )}
      {isFetching && <SvgSpinner />}
      {!isFetching && (isLoaded ? <AgendaSummaryCard /> : <MissingAppointment />)}
      {!isFetching && !isLoaded && <OrphanedNoteDrafts />}
      {/* Keeps the notes on the page during a refresh, because the doctor may be writing one. */}
      {isLoaded && <ResourceNotesSection />}
      {isLoaded && !isFetching && canSeeDocuments && (
        <div className="qv-agenda-visit__box">
          <ReservationDocumentsWidget
            patientName={getPatientNameAndBirthday(reservation)}
            id="agenda"
            title={t("KIV Document Widget Title")}
            description={
              KIV.config.isSettingOn("personalHealthRecord")
                ? t("KIV Document Widget Admin Description")
                : t("KIV Document Widget Admin Description Dossier Disabled")
            }
            reservation={reservation}
            mode={KIV.constants.KIV_UPLOAD_DOCUMENT_ONLINE_MODE}
            documentTypes={[]}
            showUploadButton
            showDocuments
          />
        </div>
      )}
    </div>
  );
}

const getBookedWithColleagueText = (KIV: Kiv, bookedReservation: ReservationFields): string =>
  t("KIV Summary Booked Elsewhere", [
    patientName(bookedReservation),
    formatAppointmentDateTime(KIV, bookedReservation.start_date ?? "", bookedReservation.startTime),
    bookedReservation.resourceName,
  ]);

/**
 * Distinguishes two reasons for an empty page: the doctor has just booked the appointment with a
 * colleague, which is a success, or the appointment could not be loaded, which can be retried.
 */
function MissingAppointment() {
  const KIV = useKiv();
  const { fetchReservationIfNeeded } = useSummaryOperations();
  const bookedReservation = findNewBookingWithColleague(
    KIV,
    useSummaryState((state) => state.reservationid),
  );
  // Must stay above the early return, because React needs the same hooks in the same order on
  // every render.
  const failureText = useSummaryState(({ reservation }) => reservation.failureText);
  if (bookedReservation)
    return <EmptyStateCard icon="CircleCheckLight" title={getBookedWithColleagueText(KIV, bookedReservation)} isPage />;
  // Retrying without an argument is a visible fetch: the store's loading flag turns on, and the
  // page replaces this card with the spinner.
  return (
    <ErrorCard
      title={t("KIV Summary Missing")}
      reason={failureText}
      isPage
      onRetry={() => void fetchReservationIfNeeded()}
    />
  );
}
