/*
 * Puts together the summary card of an appointment and steers its video visit. The action block
 * calls back into the card to start the meeting; the card then remembers the start, works out
 * whether an outcome is due and gives the block a handler for it. The no-show, join-link and
 * cancel dialogs sit beside the block and receive no props, as their visibility is set through the
 * operations. The outcome dialog alone is controlled by the card's own state.
 */
import { useState } from "react";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { safeMarkup } from "../../../kit/markup.ts";
import { useChanges } from "../../../kit/use-changes.ts";
import { t } from "../../../phrases/translator.ts";
import { openMeeting } from "../../../records/meeting.ts";
import type { ReservationFields } from "../../../records/reservation-fields.ts";
import { getReservationStatusTag, isReservationCancelled } from "../../../records/reservation-status.ts";
import { isSameStart } from "../../../utilities/clock.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { AgendaSummaryActions } from "./actions/block.tsx";
import { SummaryActionsMenu } from "./actions/cancel.tsx";
import { useReservation } from "./context.ts";
import { ContactRows, DetailsList } from "./details.tsx";
import { SendJoinLinkDialog } from "./dialogs/join-link.tsx";
import { SummaryCancelDialog, SummaryNoShowDialog } from "./dialogs/questions.tsx";
import { patientName } from "./patient.ts";
import { asksForVideoOutcome, isVideoOutcomeDue, VideoNote, VideoStatusDialog } from "./video.tsx";
import "../../../shell/appointment-status.css";

/** What is so until the visit is moved, since its patient is still to come then, or cancelled. */
function useWhileItStands(reservation: ReservationFields) {
  // Remembers which reservation the statement was made about. If it was made for a start at 9:00
  // and the visit moves to 9:30, isSo becomes false in the very next render, and the same happens
  // on cancellation.
  const [visit, setVisit] = useState<ReservationFields>();
  const isSo = visit !== undefined && isSameStart(visit, reservation) && !isReservationCancelled(reservation);
  // Switching off stores undefined, which gives false whatever the reservation says. Switching on
  // stores the reservation of the current render.
  return [isSo, (isOn: boolean) => setVisit(isOn ? reservation : undefined)] as const;
}

export function AgendaSummaryCard() {
  const KIV = useKiv();
  const reservation = useReservation();
  const [asksForOutcome, setAsksForOutcome] = useWhileItStands(reservation);
  // Kept apart from asksForOutcome, so that dismissing the question does not undo the fact that
  // the meeting was started.
  const [hasStarted, setStarted] = useWhileItStands(reservation);
  useChanges();

  const { status_text, status_class } = getReservationStatusTag(KIV, reservation);
  const information = reservation.printReservationAdditionalInfo;
  const isMobile = KIV.config.isMobile();
  // Returns a promise because the action block keeps its start button loading until the whole
  // sequence is over.
  const startVideo = async () => {
    const openOnPhone = (address: string) => void KIV.bridge.inAppBrowser.open(address, "_blank");
    // A falsy result ends the sequence before either state is touched, so a meeting that did not
    // open leaves the card unchanged.
    if (!(await openMeeting(KIV, reservation, "meeting_start_url", openOnPhone))) return;
    // Set whether or not the outcome is asked for at once, since isVideoOutcomeDue needs it in
    // later renders.
    setStarted(true);
    if (asksForVideoOutcome(KIV)) setAsksForOutcome(true);
  };
  // Decides whether the block shows its outcome button: it draws the button when onOutcome is
  // given and omits it for undefined.
  const isOutcomeDue = isVideoOutcomeDue(KIV, reservation, hasStarted);
  return (
    <>
      {information && !empty(information) && (
        <div className="qv-alert qv-customer-alert">
          {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned markup */}
          <div className="qv-alert__content" dangerouslySetInnerHTML={safeMarkup(information)} />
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
            <ContactRows />
            <DetailsList />
          </div>
          <div className="qv-agenda-visit__actions">
            <AgendaSummaryActions
              onStart={startVideo}
              onOutcome={isOutcomeDue ? () => setAsksForOutcome(true) : undefined}
            />
            <SummaryNoShowDialog />
            <SendJoinLinkDialog />
            <SummaryCancelDialog />
          </div>
        </div>
      </article>
      <VideoStatusDialog open={asksForOutcome} onClose={() => setAsksForOutcome(false)} />
    </>
  );
}

/**
 * Names the patient and, on a phone, holds the menu that the action block leaves out there.
 * Exactly one of the two places shows the endings, because both test isMobile.
 */
function Header() {
  const KIV = useKiv();
  const reservation = useReservation();
  const { birthday, resourceid } = reservation;
  // The same check that the action block makes, repeated because the header is rendered outside
  // the block and would otherwise offer the menu to users without that right.
  const mayAct = KIV.config.canAdvancedResourceSeeRelatedActions(KIV, resourceid ?? "");
  return (
    <header className="qv-agenda-visit__header">
      <UiIcon name="UserLight" color="manatee" size="xl" />
      <div className="qv-agenda-visit__patient">
        <h1>{patientName(reservation)}</h1>
        {birthday && !empty(birthday) && <p>{t("KIV Summary Born", [birthday])}</p>}
        <VideoNote />
      </div>
      {KIV.config.isMobile() && mayAct && <SummaryActionsMenu icon="EllipsisVerticalSolid" />}
    </header>
  );
}
