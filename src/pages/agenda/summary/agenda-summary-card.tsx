/*
 * Lays out the summary of one appointment: status, patient, details, actions and the dialogs that
 * the actions open. The card owns the course of a video visit. Starting the meeting sets a flag,
 * that flag helps to decide whether an outcome is due, and the outcome dialog opens either right
 * after the start or from the action button. Most other data comes from the reservation in the
 * context, which the child components read for themselves.
 */
import { useState } from "react";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { sanitizeClinicHtml } from "../../../kit/sanitize-html.ts";
import { useRerenderOnPendingChange } from "../../../kit/use-rerender.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getReservationStatusTag, isReservationCancelled } from "../../../records/reservation-status.ts";
import { openVideoMeeting } from "../../../records/video-meeting.ts";
import { t } from "../../../translations/translator.ts";
import { isSameStartTime } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { AgendaSummaryActions } from "./actions/agenda-summary-actions.tsx";
import { CancelAndNoShowMenu } from "./actions/cancel-and-no-show-menu.tsx";
import { patientName } from "./appointment-patient.ts";
import { useReservation } from "./context.ts";
import { DetailsList, PatientContactRows } from "./details.tsx";
import { SummaryCancelDialog, SummaryNoShowDialog } from "./dialogs/cancel-and-no-show-dialogs.tsx";
import { SendJoinLinkDialog } from "./dialogs/send-join-link-dialog.tsx";
import { isVideoOutcomeDue, mustDoctorEnterOutcome, PatientPresenceText, VideoStatusDialog } from "./video-outcome.tsx";
import "../../../shell/appointment-status.css";

/** Holds a flag that resets when the appointment is rescheduled or cancelled. */
function useFlagUntilRescheduled(reservation: ReservationFields) {
  // Stores the reservation as it was when flagged instead of a boolean. The flag is then worked
  // out on each render: set for a 10:00 appointment, it reads false once the reservation starts at
  // 11:00 or is cancelled, with no effect needed to clear it.
  const [flaggedReservation, setFlaggedReservation] = useState<ReservationFields>();
  const isFlagged =
    flaggedReservation !== undefined &&
    isSameStartTime(flaggedReservation, reservation) &&
    !isReservationCancelled(reservation);
  // The setter uses the reservation of the render that created it, so after a wait it still flags
  // the appointment that was shown at the click.
  return [isFlagged, (shouldFlag: boolean) => setFlaggedReservation(shouldFlag ? reservation : undefined)] as const;
}

export function AgendaSummaryCard() {
  const KIV = useKiv();
  const reservation = useReservation();
  // The two flags are independent: closing the outcome dialog leaves hasVideoStarted as it was, so
  // the outcome can still be offered afterwards.
  const [isOutcomeDialogOpen, setOutcomeDialogOpen] = useFlagUntilRescheduled(reservation);
  const [hasVideoStarted, setVideoStarted] = useFlagUntilRescheduled(reservation);
  useRerenderOnPendingChange();

  const { status_text, status_class } = getReservationStatusTag(KIV, reservation);
  // This text is inserted as HTML, so it has to pass through sanitizeClinicHtml on its way to the
  // page.
  const information = reservation.printReservationAdditionalInfo;
  const isMobile = KIV.config.isMobile();
  const startVideo = async () => {
    // Handed to openVideoMeeting as the way to open the link through the app's in-app browser. The
    // promise or value it returns is discarded.
    const openOnPhone = (url: string) => void KIV.bridge.inAppBrowser.open(url, "_blank");
    // When the meeting was not opened nothing is flagged, so no outcome is asked for a visit that
    // did not begin.
    if (!(await openVideoMeeting(KIV, reservation, "meeting_start_url", openOnPhone))) return;
    setVideoStarted(true);
    // Only where the doctor must enter an outcome does the dialog open by itself. Otherwise it
    // waits for the action button.
    if (mustDoctorEnterOutcome(KIV)) setOutcomeDialogOpen(true);
  };
  // The handler passed to the actions is undefined while no outcome is due, which tells them that
  // there is nothing to enter.
  const isOutcomeDue = isVideoOutcomeDue(KIV, reservation, hasVideoStarted);
  return (
    <>
      {information && !empty(information) && (
        <div className="qv-alert qv-customer-alert">
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: sanitized */}
          <div className="qv-alert__content" dangerouslySetInnerHTML={sanitizeClinicHtml(information)} />
        </div>
      )}
      <article className="qv-agenda-visit__card qv-js-open-dialog-summary">
        <div className={`qv-appointment-status qv-appointment-status--${status_class}`}>{status_text}</div>
        <div className="qv-agenda-visit__body">
          <div className="qv-agenda-visit__details">
            {isMobile && isReservationCancelled(reservation) && (
              <p className="qv-reservation-resource-summary-status--cancelled">{t("Kiv Resource Cancel Success")}</p>
            )}
            <Header />
            <PatientContactRows />
            <DetailsList />
          </div>
          <div className="qv-agenda-visit__actions">
            <AgendaSummaryActions
              onStart={startVideo}
              onEnterOutcome={isOutcomeDue ? () => setOutcomeDialogOpen(true) : undefined}
            />
            <SummaryNoShowDialog />
            <SendJoinLinkDialog />
            <SummaryCancelDialog />
          </div>
        </div>
      </article>
      <VideoStatusDialog open={isOutcomeDialogOpen} onClose={() => setOutcomeDialogOpen(false)} />
    </>
  );
}

/**
 * Shows who the patient is, and on a phone also carries the menu for ending the appointment. The
 * menu needs the right to act on the appointment's resource, and a missing resourceid is passed to
 * that check as an empty string.
 */
function Header() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { birthday, resourceid } = reservation;
  const canAct = KIV.config.canAdvancedResourceSeeRelatedActions(KIV, resourceid ?? "");
  return (
    <header className="qv-agenda-visit__header">
      <UiIcon name="UserLight" color="manatee" size="xl" />
      <div className="qv-agenda-visit__patient">
        <h1>{patientName(reservation)}</h1>
        {birthday && !empty(birthday) && <p>{t("KIV Summary Born", [birthday])}</p>}
        <PatientPresenceText />
      </div>
      {KIV.config.isMobile() && canAct && <CancelAndNoShowMenu icon="EllipsisVerticalSolid" />}
    </header>
  );
}
