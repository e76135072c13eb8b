/*
 * Draws the column of buttons for one appointment and decides which of them apply. The main
 * component first checks whether the user may act on the appointment's resource, then derives a
 * few flags from its status, its meeting link and the instance configuration. The smaller
 * components make their own check and render nothing when it fails. Clicks go to the operations
 * from the context, while the loading states of the prescription, record and summon buttons come
 * back through the summary store.
 */
import { useState } from "react";
import { UiButton, useKiv } from "../../../../kit/index.ts";
import { t } from "../../../../phrases/translator.ts";
import { mayStaffCancel } from "../../../../records/cancelling.ts";
import { insuranceOf } from "../../../../records/reservation-patient.ts";
import {
  isRemoteMeetingReservation,
  isReservationCancelled,
  isReservationNoShow,
} from "../../../../records/reservation-status.ts";
import { isForOthersToChange } from "../../../../staff/rights.ts";
import { beginFromVisit } from "../../../../staff/visit-under-way.ts";
import { empty } from "../../../../utilities/emptiness.ts";
import { startVisit } from "../../../../visit/visit.ts";
import { useOperations, useReservation } from "../context.ts";
import { isOwnVisit, patientId } from "../patient.ts";
import { useSummary } from "../store.ts";
import { prescriptionProviders } from "../widgets/operations.ts";
import { NoShowButton, SummaryActionsMenu } from "./cancel.tsx";
import { CustomButtonDialog } from "./custom-button.tsx";

interface AgendaSummaryActionsProps {
  /**
   * The start button shows its loading state until this promise settles, so it has to settle on
   * failure too.
   */
  onStart: () => Promise<void>;
  /** Missing while there is nothing to tell of a video visit. */
  onOutcome?: () => void;
}

/** Everything that a doctor can do for the patient of an appointment. */
export function AgendaSummaryActions({ onStart, onOutcome }: AgendaSummaryActionsProps) {
  const KIV = useKiv();
  const reservation = useReservation();
  const { setSendLinkModalVisibility } = useOperations();
  const [isStarting, setStarting] = useState(false);
  const mayAct = KIV.config.canAdvancedResourceSeeRelatedActions(KIV, reservation.resourceid ?? "");
  // Either false, which React renders as nothing, or the hint. It is shown alone to a user who may
  // not act, and below the buttons to one who may.
  const whoCan = isForOthersToChange(KIV, reservation, mayAct) && (
    <p className="qv-agenda-visit__hint">{t("Kiv Change By Colleague")}</p>
  );
  // Has to stay below the hooks, since React needs the same hooks to run on each render.
  if (!mayAct) return whoCan;

  // A no-show counts as off here, yet the summon button further down tests only for cancellation
  // and so remains for it.
  const isOff = isReservationCancelled(reservation) || isReservationNoShow(reservation);
  const { meeting_start_url } = reservation;
  const holdsMeetings = !isOff && !empty(KIV.config.getInstanceConfig("defaultMeetingGateway"));
  // Only undefined hides the start button. An empty link keeps it visible but disabled, and
  // beginsHere is then true, so the summon button becomes the solid one. With a real link
  // beginsHere is false and the summon button is light, which leaves one prominent way to begin.
  const hasStart =
    holdsMeetings && meeting_start_url !== undefined && !KIV.config.isKIVLauncherFromVideoConsultation(KIV);
  // What begins the visit stands out, whichever way it is held.
  const beginsHere = !isOff && !(hasStart && meeting_start_url);
  // On a phone the endings are left out of this column, because the card's header holds the menu
  // there. Elsewhere, staff who may cancel get the menu with its cancel button beside it, and
  // others get the no-show button directly, as a menu with a single entry would only add a step.
  return (
    <>
      {hasStart && (
        <UiButton
          width="100%"
          disabled={!meeting_start_url}
          loading={isStarting}
          onClick={() => {
            setStarting(true);
            // Using finally ends the loading state after a rejection as well, so the button can be
            // pressed again.
            void onStart().finally(() => setStarting(false));
          }}
          e2eid="start-video"
        >
          {t("Kiv Resource Start Video Consultation")}
        </UiButton>
      )}
      {onOutcome && (
        <UiButton type="light" width="100%" onClick={onOutcome} e2eid="video-outcome">
          {t("KIV Summary Enter Outcome")}
        </UiButton>
      )}
      {holdsMeetings && isRemoteMeetingReservation(reservation) && (
        <UiButton type="light" width="100%" onClick={() => setSendLinkModalVisibility(true)} e2eid="send-join-link">
          {t("Kiv Resource Send Join Link")}
        </UiButton>
      )}
      <PrescriptionButton />
      <HealthRecordButton />
      <CustomButtonDialog />
      <NewAppointmentButton />
      {/* Who had been taken for missing may still come. */}
      {!isReservationCancelled(reservation) && <SummonPatientButton isMain={beginsHere} />}
      {!KIV.config.isMobile() && !isOff && (
        <div className="qv-agenda-visit__endings">
          {mayStaffCancel(KIV, reservation) ? <SummaryActionsMenu icon="CaretDownSolid" /> : <NoShowButton />}
        </div>
      )}
      {whoCan}
    </>
  );
}

/**
 * Appears when the configured provider is one of those in prescriptionProviders, and passes that
 * same provider on to the operation. The arrow icon gives way to the loading state while the
 * store's flag is set.
 */
function PrescriptionButton() {
  const KIV = useKiv();
  const { addPrescriptionScript } = useOperations();
  const isLoading = useSummary((state) => state.prescriptionButtonLoader);
  const provider = KIV.config.getInstanceConfig("defaultPrescriptionProvider") ?? "";
  if (!prescriptionProviders.includes(provider)) return null;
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
  const { addEhrScript } = useOperations();
  const reservation = useReservation();
  const isLoading = useSummary((state) => state.ehrButtonLoader);
  const provider = KIV.config.getInstanceConfig("defaultEhrProvider") ?? "";
  // Both conditions must hold: the instance uses this exact provider, and the appointment is the
  // signed-in user's own. A colleague who may act on the appointment otherwise still gets no
  // button.
  if (provider !== "osigu" || !isOwnVisit(KIV, reservation)) return null;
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
 * Starts a booking for the same patient from the current appointment, provided that the user's
 * role can see the search page.
 */
function NewAppointmentButton() {
  const KIV = useKiv();
  const reservation = useReservation();
  if (!KIV.TM.isMenuPageVisibileForUserRole("search")) return null;
  const search = () => {
    beginFromVisit(KIV, reservation);
    // The price depends on it.
    const insuranceid = insuranceOf(KIV, reservation);
    // The insuranceid key is left out entirely when empty, because spreading false adds nothing.
    // The anchor records the current page and route, with "agenda" as the page when none is known.
    startVisit(
      KIV,
      { userid: patientId(KIV, reservation), ...(!empty(insuranceid) && { insuranceid }) },
      { anchor: { page: KIV.getCurrentPage() ?? "agenda", route: KIV.getCurrentRoute() }, isSuggestion: true },
    );
  };
  return (
    <UiButton type="light" width="100%" onClick={search} e2eid="new-appointment">
      {t("Kiv Resource New Appointment")}
    </UiButton>
  );
}

/**
 * The caller decides through isMain whether this is the prominent button. For a no-show it is
 * drawn light, since beginsHere is false once the appointment is off.
 */
function SummonPatientButton({ isMain }: { isMain: boolean }) {
  const KIV = useKiv();
  const { callPatient } = useOperations();
  const isLoading = useSummary((state) => state.callPatientLoader);
  if (!KIV.config.isSettingOn("enableKivSummonPatientButton")) return null;
  return (
    <UiButton
      type={isMain ? "solid" : "light"}
      width="100%"
      loading={isLoading}
      onClick={() => void callPatient()}
      e2eid="summon-patient"
    >
      {t("Kiv Resource Summon Patient Button")}
    </UiButton>
  );
}
