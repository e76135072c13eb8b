import { useEffect } from "react";
import { formatAppointmentTime } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiButton, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { isReservationCancelled, isReservationNoShow } from "../../../records/reservation-status.ts";
import { FailedCard, StateCard, SvgSpinner, useHeaderBack, WayBack } from "../../../shell/components/index.ts";
import { ReservationDocumentsWidget } from "../../../shell/components/reservation-documents.tsx";
import { bookedLast, wayToVisit } from "../../../staff/visit-under-way.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { AgendaSummaryCard } from "./card.tsx";
import { useOperations, useReservation } from "./context.ts";
import { LeftNotes } from "./notes/left-notes.tsx";
import { ResourceNotesSection } from "./notes/section.tsx";
import { bookedWithColleague, patientInWindow, patientName } from "./patient.ts";
import { useSummary } from "./store.ts";
import "./summary.css";

export function AgendaSummaryPage({ onBack }: { onBack: () => void }) {
  useHeaderBack(onBack);
  const KIV = useKiv();
  const { fetchReservationIfNeeded, leave } = useOperations();
  const isFetching = useSummary(({ reservation }) => reservation.isFetching);
  const reservation = useReservation();
  const isKnown = !empty(reservation.resid);
  const resid = useSummary((state) => state.reservationid);
  const isBooked = bookedLast(KIV, resid) !== undefined;
  const toVisit = wayToVisit(KIV, isBooked);

  useEffect(() => {
    fetchReservationIfNeeded();
    return leave;
  }, [fetchReservationIfNeeded, leave]);

  const isOff = isReservationCancelled(reservation) || isReservationNoShow(reservation);
  const canSeeDocuments = !isOff && KIV.config.canResourceSeeDocument(KIV);
  return (
    <div className="qv-agenda-visit" data-e2eid="agenda-summary">
      <WayBack onClick={onBack}>{t("KIV Summary Back")}</WayBack>
      {toVisit && (
        <UiButton icon="ArrowLeftLight" onClick={toVisit.open} e2eid="back-to-visit">
          {toVisit.label}
        </UiButton>
      )}
      {isFetching && <SvgSpinner />}
      {!isFetching && (isKnown ? <AgendaSummaryCard /> : <MissingAppointment />)}
      {!isFetching && !isKnown && <LeftNotes />}
      {/* Stays while the appointment is fetched again: somebody may be writing. */}
      {isKnown && <ResourceNotesSection />}
      {isKnown && !isFetching && canSeeDocuments && (
        <div className="qv-agenda-visit__box">
          <ReservationDocumentsWidget
            whom={patientInWindow(reservation)}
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

const bookedText = (KIV: Kiv, booked: ReservationFields): string =>
  t("KIV Summary Booked Elsewhere", [
    patientName(booked),
    formatAppointmentTime(KIV, booked.start_date ?? "", booked.startTime),
    booked.resourceName,
  ]);

function MissingAppointment() {
  const KIV = useKiv();
  const { fetchReservationIfNeeded } = useOperations();
  const booked = bookedWithColleague(
    KIV,
    useSummary((state) => state.reservationid),
  );
  const failure = useSummary(({ reservation }) => reservation.failure);
  if (booked) return <StateCard icon="CalendarXmarkLight" title={bookedText(KIV, booked)} isPage />;
  return (
    <FailedCard
      title={t("KIV Summary Missing")}
      reason={failure}
      isPage
      onRetry={() => void fetchReservationIfNeeded()}
    />
  );
}
