import { useEffect, useRef } from "react";
import { isFocusFree, restFocus } from "../../../core/page/focus.ts";
import { UiBadge, UiButton, UiTooltip, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { PatientLine } from "../../../staff/patient-line.tsx";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { bookForPatient, here } from "../bookings.ts";
import { cardName } from "../card.ts";
import { useConsole, useNextAwaited } from "../store.ts";

/** Stays in sight whatever of the patient is looked at. */
export function PatientBar() {
  const KIV = useKiv();
  const card = useConsole((state) => state.user.data);
  const hidesEdit = useConsole((state) => state.global.hideEditPatient);
  const { memberid = "", segments_info = [] } = card;
  const who = useRef<HTMLDivElement>(null);
  const isChosen = useConsole((state) => Boolean(state.searchPatient.selectedUser));
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each patient
  useEffect(() => {
    // The work goes on with the patient, unless somebody looks for the next one already.
    const isDone = isFocusFree() || (isChosen && document.activeElement?.closest(".ui-patient-search"));
    if (who.current && isDone) restFocus(who.current);
  }, [memberid]);
  const isNextAwaited = useNextAwaited();
  const isMobile = KIV.config.isMobile();
  const tags = segments_info.map(({ title, label }) => (
    <UiTooltip key={title} text={title}>
      <UiBadge color={`#${label}`}>{title}</UiBadge>
    </UiTooltip>
  ));
  const edit = () => KIV.changePage("profile", `admin/profile/${pathSegment(memberid)}`, { anchor: here(KIV) });
  const editButton = !hidesEdit && (
    <UiButton type="text" size={isMobile ? "big" : "small"} icon="PenSolid" disabled={isNextAwaited} onClick={edit}>
      {t("Kiv Patients Search Edit")}
    </UiButton>
  );
  return (
    <>
      <div className="qv-patient-bar" data-e2eid="patient-bar">
        <div ref={who} className="qv-patient-bar__who">
          <PatientLine name={cardName(card)} birthday={card.birthday}>
            {!isMobile && tags}
          </PatientLine>
        </div>
        {!isMobile && editButton}
        {KIV.TM.isMenuPageVisibileForUserRole("search") && (
          <UiButton
            size={isMobile ? "big" : "small"}
            icon={isMobile ? undefined : "PlusSolid"}
            disabled={isNextAwaited}
            onClick={() => bookForPatient(KIV, memberid ?? "", card)}
          >
            {t("Kiv Patients Search New Appt")}
          </UiButton>
        )}
      </div>
      {/* The bar lies over the list, of which a phone must show as much as it can. */}
      {isMobile && (
        <div className="qv-patient-more">
          {tags}
          {editButton}
        </div>
      )}
    </>
  );
}
