import { type ComponentType, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { UiChip, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { DayListSlot } from "../../../visit/grouping/rows.ts";
import { useAvailabilities } from "../../../visit/store/index.ts";
import type { AgendaOf } from "../agenda/resource-agenda-dialog.tsx";
import { useMobileForm } from "../list/mobile-form.ts";

interface OperatorResourceHeaderProps {
  slot: DayListSlot;
  /** Leaves the way to the doctor's calendar out. */
  isShort?: boolean;
}

export function OperatorResourceHeader({ slot, isShort = false }: OperatorResourceHeaderProps) {
  const { resourceName: name, showResource, resource_score } = slot;
  const offersSponsored = useAvailabilities((state) => state.sponsoredResources.visible);
  if (empty(showResource)) return null;
  return (
    <div className="qv-slot-resource">
      <span className="qv-slot-name">{name}</span>
      {offersSponsored && !empty(resource_score) && (
        <UiChip color="success_light" data={{ label: t("KIV Sponsored Tag"), color: "success" }} />
      )}
      {!isShort && <AgendaLink slot={slot} />}
    </div>
  );
}

function agendaOf(KIV: Kiv, slot: DayListSlot, isMobile: boolean): AgendaOf | undefined {
  const { start_date, machid, areaid } = slot;
  const isAllowed =
    !empty(KIV.getLoggedUserDataField("is_operator_allowed_view_resource_agenda")) &&
    !isMobile &&
    !KIV.config.isPortalInstance();
  if (!isAllowed || !start_date || !machid || !areaid) return undefined;
  return { ...slot, machid };
}

interface AgendaDialogProps {
  agenda: AgendaOf;
  onClose: () => void;
}

/** Fetched by those who open it. */
async function loadDialog(KIV: Kiv): Promise<ComponentType<AgendaDialogProps>> {
  if (!KIV.config.isSettingOn("kivUseNewAvailabilitiesAgendaComponent")) {
    const { PrintableResourceCalendarDialog } = await import("../agenda/printable-calendar-dialog.tsx");
    return ({ agenda, onClose }) => <PrintableResourceCalendarDialog show agenda={agenda} onClose={onClose} />;
  }
  const { ResourceAgendaDialog } = await import("../agenda/resource-agenda-dialog.tsx");
  return ({ agenda, onClose }) => <ResourceAgendaDialog open agenda={agenda} close={onClose} />;
}

function AgendaLink({ slot }: { slot: DayListSlot }) {
  const KIV = useKiv();
  const agenda = agendaOf(KIV, slot, useMobileForm());
  const [shown, setShown] = useState<{ Dialog: ComponentType<AgendaDialogProps> }>();
  if (!agenda) return null;
  const openerClass = `qv-js-open-dialog-resource-agenda-${agenda.start_date}${agenda.machid}${agenda.areaid}`;
  const open = () =>
    KIV.retryLoad(() => loadDialog(KIV)).then(
      (Dialog) => setShown({ Dialog }),
      (failure) => {
        KIV.log(failure);
        KIV.execute("KIV:alert", { type: "danger", msg: t("Service Not Reachable") });
      },
    );
  return (
    <>
      <button type="button" className={`qv-link ${openerClass}`} onClick={() => void open()}>
        {t("Agenda")}
      </button>
      {shown && <shown.Dialog agenda={agenda} onClose={() => setShown(undefined)} />}
    </>
  );
}
