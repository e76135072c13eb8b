import { useEffect, useRef } from "react";
import { canAppMoveFocus, moveFocusTo } from "../../../core/page/focus.ts";
import { UiBadge, UiButton, UiTooltip, useKiv } from "../../../kit/index.ts";
import { PatientNameAndAge } from "../../../staff/patient-name-and-age.tsx";
import { t } from "../../../translations/translator.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { getPatientsReturnRoute, startBookingForPatient } from "../book-for-patient.ts";
import { formatPatientName } from "../patient-card.ts";
import { useConsoleState, useIsSearchingNextPatient } from "../store.ts";

/** Shows the patient's name, and buttons to book and to edit. The bar stays visible while the page scrolls. */
export function PatientBar() {
  const KIV = useKiv();
  const card = useConsoleState((state) => state.user.data);
  const isEditHidden = useConsoleState((state) => state.global.hideEditPatient);
  const { memberid = "", segments_info = [] } = card;
  const nameElement = useRef<HTMLDivElement>(null);
  const isSelectedInSearch = useConsoleState((state) => Boolean(state.searchPatient.selectedUser));
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once for each patient
  useEffect(() => {
    // Moves the focus to the new patient's name, unless staff are already typing somewhere else.
    const canTakeFocus =
      canAppMoveFocus() || (isSelectedInSearch && document.activeElement?.closest(".ui-patient-search"));
    if (nameElement.current && canTakeFocus) moveFocusTo(nameElement.current);
  }, [memberid]);
  const isSearchingNextPatient = useIsSearchingNextPatient();
  const isMobile = KIV.config.isMobile();
  const tags = segments_info.map(({ title, label }) => (
    <UiTooltip key={title} text={title}>
      <UiBadge color={`#${label}`}>{title}</UiBadge>
    </UiTooltip>
  ));
  const openProfile = () =>
    KIV.changePage("profile", `admin/profile/${encodePathSegment(memberid)}`, { anchor: getPatientsReturnRoute(KIV) });
  const editButton = !isEditHidden && (
    <UiButton
      type="text"
      size={isMobile ? "big" : "small"}
      icon="PenSolid"
      disabled={isSearchingNextPatient}
      onClick={openProfile}
    >
      {t("Kiv Patients Search Edit")}
    </UiButton>
  );
  return (
    <>
      <div className="qv-patient-bar" data-e2eid="patient-bar">
        <div ref={nameElement} className="qv-patient-bar__who">
          <PatientNameAndAge name={formatPatientName(card)} birthday={card.birthday}>
            {!isMobile && tags}
          </PatientNameAndAge>
        </div>
        {!isMobile && editButton}
        {KIV.TM.isMenuPageVisibileForUserRole("search") && (
          <UiButton
            size={isMobile ? "big" : "small"}
            icon={isMobile ? undefined : "PlusSolid"}
            disabled={isSearchingNextPatient}
            onClick={() => startBookingForPatient(KIV, memberid ?? "", card)}
          >
            {t("Kiv Patients Search New Appt")}
          </UiButton>
        )}
      </div>
      {/*
       * On a phone, tags and the edit button stand below the bar. The bar covers part of the list, so it must be small.
       */}
      {isMobile && (
        <div className="qv-patient-more">
          {tags}
          {editButton}
        </div>
      )}
    </>
  );
}
