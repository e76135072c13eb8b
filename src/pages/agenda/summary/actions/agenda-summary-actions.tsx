/*
 * Decides which actions the summary of an appointment offers and draws their buttons. The main
 * component works out permission, status and video support from the configuration and the
 * reservation; the smaller buttons check their own conditions and render nothing where these are
 * not met. Clicks go to the shared summary operations, whose loading flags come back through the
 * store. Starting a video appointment is the exception, with its promise and loading state handled
 * here.
 */
import { useState } from "react";
import { UiButton, useKiv } from "../../../../kit/index.ts";
import { canStaffCancel } from "../../../../records/cancellation-rules.ts";
import { getInsuranceId } from "../../../../records/reservation-patient.ts";
import {
  isRemoteMeetingReservation,
  isReservationCancelled,
  isReservationNoShow,
} from "../../../../records/reservation-status.ts";
import { openSearchForNewBooking } from "../../../../scheduling/booking-draft.ts";
import { saveOngoingAppointment } from "../../../../staff/ongoing-appointment.ts";
import { canOnlyColleaguesChange } from "../../../../staff/staff-permissions.ts";
import { t } from "../../../../translations/translator.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import { getPatientIdOrNull, isOwnAppointment } from "../appointment-patient.ts";
import { useReservation, useSummaryOperations } from "../context.ts";
import { useSummaryState } from "../store.ts";
import { isPrescriptionProviderAvailable } from "../widgets/prescription-script.ts";
import { CancelAndNoShowMenu, NoShowButton } from "./cancel-and-no-show-menu.tsx";
import { CustomButtonDialog } from "./custom-button.tsx";

/**
 * The promise from onStart must settle when starting is over, because the video button shows its
 * loading state until then.
 */
interface AgendaSummaryActionsProps {
  onStart: () => Promise<void>;
  /** Opens the dialog for the result of a video appointment. Undefined if there is nothing to enter. */
  onEnterOutcome?: () => void;
}

/**
 * Shows the actions that a doctor can take for an appointment. On a phone, the card's header contains the menu for
 * cancellation and no-show instead.
 */
export function AgendaSummaryActions({ onStart, onEnterOutcome }: AgendaSummaryActionsProps) {
  const KIV = useKiv();
  const reservation = useReservation();
  const { setSendLinkModalVisibility } = useSummaryOperations();
  const [isStarting, setStarting] = useState(false);
  // A reservation without a resource is checked with an empty id.
  const canAct = KIV.config.canAdvancedResourceSeeRelatedActions(KIV, reservation.resourceid ?? "");
  // This is either the hint or false, which React renders as nothing. It stands alone when the
  // user may not act, and below the buttons otherwise.
  const colleagueHint = canOnlyColleaguesChange(KIV, reservation, canAct) && (
    <p className="qv-agenda-visit__hint">{t("Kiv Change By Colleague")}</p>
  );
  // Stays below the hooks, because React needs them to run in the same order on each render.
  if (!canAct) return colleagueHint;

  const isCancelledOrNoShow = isReservationCancelled(reservation) || isReservationNoShow(reservation);
  const { meeting_start_url } = reservation;
  // A cancelled or missed appointment has no video actions, and neither has an instance without a
  // meeting gateway.
  const hasVideoMeetings = !isCancelledOrNoShow && !empty(KIV.config.getInstanceConfig("defaultMeetingGateway"));
  // An undefined link hides the button, while an empty one shows it disabled. Only a filled link
  // makes it usable, and the button for calling the patient in then steps back to the light style.
  const hasVideoButton =
    hasVideoMeetings && meeting_start_url !== undefined && !KIV.config.isKIVLauncherFromVideoConsultation(KIV);
  // Highlights the button that starts the appointment: the video button, or the one that calls the patient in.
  const isSummonPrimary = !isCancelledOrNoShow && !(hasVideoButton && meeting_start_url);
  // After a no-show, the video buttons and the endings are gone, but calling the patient in
  // remains. After a cancellation that goes too, while prescription, health record, custom and new
  // appointment buttons still follow their own conditions.
  return (
    <>
      {hasVideoButton && (
        <UiButton
          width="100%"
          disabled={!meeting_start_url}
          loading={isStarting}
          onClick={() => {
            // Set before the call, so the button shows loading at once. It is reset when the
            // promise settles, whether starting worked or failed, so the doctor can try again.
            setStarting(true);
            void onStart().finally(() => setStarting(false));
          }}
          e2eid="start-video"
        >
          {t("Kiv Resource Start Video Consultation")}
        </UiButton>
      )}
      {onEnterOutcome && (
        <UiButton type="light" width="100%" onClick={onEnterOutcome} e2eid="video-outcome">
          {t("KIV Summary Enter Outcome")}
        </UiButton>
      )}
      {hasVideoMeetings && isRemoteMeetingReservation(reservation) && (
        <UiButton type="light" width="100%" onClick={() => setSendLinkModalVisibility(true)} e2eid="send-join-link">
          {t("Kiv Resource Send Join Link")}
        </UiButton>
      )}
      <PrescriptionButton />
      <HealthRecordButton />
      <CustomButtonDialog />
      <NewAppointmentButton />
      {/* The button that calls the patient in stays available after a no-show, because the patient may still arrive. */}
      {!isReservationCancelled(reservation) && <SummonPatientButton isPrimary={isSummonPrimary} />}
      {!KIV.config.isMobile() && !isCancelledOrNoShow && (
        <div className="qv-agenda-visit__endings">
          {canStaffCancel(KIV, reservation) ? <CancelAndNoShowMenu icon="CaretDownSolid" /> : <NoShowButton />}
        </div>
      )}
      {colleagueHint}
    </>
  );
}

/**
 * Loading is read from the store and not kept here, so it follows the operation itself. While it
 * lasts, the arrow icon is left out.
 */
function PrescriptionButton() {
  const KIV = useKiv();
  const { addPrescriptionScript } = useSummaryOperations();
  const isLoading = useSummaryState((state) => state.prescriptionButtonLoader);
  const provider = KIV.config.getInstanceConfig("defaultPrescriptionProvider") ?? "";
  // Without a configured provider, the check receives an empty text.
  if (!isPrescriptionProviderAvailable(KIV, provider)) return null;
  return (
    <UiButton
      type="light"
      width="100%"
      icon={isLoading ? undefined : "ArrowUpRightSolid"}
      loading={isLoading}
      onClick={() => void addPrescriptionScript(provider)}
      e2eid="send-prescription"
    >
      {t("Kiv Resource Send Prescription")}
    </UiButton>
  );
}

function HealthRecordButton() {
  const KIV = useKiv();
  const { addEhrScript } = useSummaryOperations();
  const reservation = useReservation();
  const isLoading = useSummaryState((state) => state.ehrButtonLoader);
  const provider = KIV.config.getInstanceConfig("defaultEhrProvider") ?? "";
  // Two conditions must hold: the configured provider is the one supported here, and the
  // appointment is the user's own. Being allowed to act for a colleague is not enough.
  if (provider !== "osigu" || !isOwnAppointment(KIV, reservation)) return null;
  return (
    <UiButton
      type="light"
      width="100%"
      icon={isLoading ? undefined : "ArrowUpRightSolid"}
      loading={isLoading}
      onClick={() => void addEhrScript(provider)}
      e2eid="open-ehr"
    >
      {t("Kiv Resource Send Ehr")}
    </UiButton>
  );
}

/**
 * Starts a booking for the same patient from this appointment. It is offered only where the user's
 * role has the search page in its menu.
 */
function NewAppointmentButton() {
  const KIV = useKiv();
  const reservation = useReservation();
  if (!KIV.TM.isMenuPageVisibileForUserRole("search")) return null;
  const startFollowUpBooking = () => {
    // Saved before the search opens, while this reservation is at hand. Opening the agenda list
    // deletes it again.
    saveOngoingAppointment(KIV, reservation);
    // Passes the insurance of this appointment to the new booking, because the price depends on the insurance.
    const insuranceid = getInsuranceId(KIV, reservation);
    // An empty insurance is left out of the draft altogether, not passed on as an empty value. The
    // anchor records the page and route of this moment, so it has to be read before the search
    // takes over.
    openSearchForNewBooking(
      KIV,
      { userid: getPatientIdOrNull(KIV, reservation), ...(!empty(insuranceid) && { insuranceid }) },
      { anchor: { page: KIV.getCurrentPage() ?? "agenda", route: KIV.getCurrentRoute() }, isSuggestion: true },
    );
  };
  return (
    <UiButton type="light" width="100%" onClick={startFollowUpBooking} e2eid="new-appointment">
      {t("Kiv Resource New Appointment")}
    </UiButton>
  );
}

/**
 * Solid when calling the patient in is the way to start, light when a usable video link takes that
 * role or the patient was marked as a no-show. The instance setting can remove the button
 * entirely.
 */
function SummonPatientButton({ isPrimary }: { isPrimary: boolean }) {
  const KIV = useKiv();
  const { callPatient } = useSummaryOperations();
  const isLoading = useSummaryState((state) => state.callPatientLoader);
  if (!KIV.config.isSettingOn("enableKivSummonPatientButton")) return null;
  return (
    <UiButton
      type={isPrimary ? "solid" : "light"}
      width="100%"
      loading={isLoading}
      onClick={() => void callPatient()}
      e2eid="summon-patient"
    >
      {t("Kiv Resource Summon Patient Button")}
    </UiButton>
  );
}
