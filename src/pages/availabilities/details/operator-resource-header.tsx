/*
 * Shows the doctor's name above an operator's slots, with a tag for sponsored doctors and a link
 * to the agenda. The link appears only if `getDoctorDay` returns a day, which needs both
 * permission and a complete slot. The dialog's code is loaded on click and kept in local state
 * while the dialog is open.
 */
import { type ComponentType, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { UiChip, useKiv } from "../../../kit/index.ts";
import type { DayListSlot } from "../../../scheduling/grouping/row-types.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { DoctorDay } from "../agenda/resource-agenda-dialog.tsx";
import { useIsMobileList } from "../list/mobile-list-context.ts";

interface OperatorResourceHeaderProps {
  slot: DayListSlot;
  hidesAgendaLink?: boolean;
}

export function OperatorResourceHeader({ slot, hidesAgendaLink = false }: OperatorResourceHeaderProps) {
  const { resourceName: name, showResource, resource_score } = slot;
  const offersSponsored = useAvailabilities((state) => state.sponsoredResources.visible);
  if (empty(showResource)) return null;
  return (
    <div className="qv-slot-resource">
      <span className="qv-slot-name">{name}</span>
      {offersSponsored && !empty(resource_score) && (
        <UiChip color="success_light" data={{ label: t("KIV Sponsored Tag"), color: "success" }} />
      )}
      {!hidesAgendaLink && <AgendaLink slot={slot} />}
    </div>
  );
}

function getDoctorDay(KIV: Kiv, slot: DayListSlot, isMobile: boolean): DoctorDay | undefined {
  const { start_date, machid, areaid } = slot;
  // All three must hold: the logged-in user has the permission, the list is not in its phone
  // layout, and the instance is no portal.
  const isAllowed =
    !empty(KIV.getLoggedUserDataField("is_operator_allowed_view_resource_agenda")) &&
    !isMobile &&
    !KIV.config.isPortalInstance();
  if (!isAllowed || !start_date || !machid || !areaid) return undefined;
  // `machid` is repeated after the spread because the check above narrows only the local variable,
  // not the property of `slot`, and `DoctorDay` needs it to be set.
  return { ...slot, machid };
}

interface AgendaDialogProps {
  agenda: DoctorDay;
  onClose: () => void;
}

/**
 * Loads the dialog that the clinic has set: the doctor's appointments of one day, or the platform's printable calendar.
 */
async function importAgendaDialog(KIV: Kiv): Promise<ComponentType<AgendaDialogProps>> {
  // The two dialogs name their props differently (`isShown` and `onClose`, `open` and `close`).
  // Each branch wraps its dialog into the same interface, so `AgendaLink` need not know which one
  // it got. The imports are dynamic, so only the chosen dialog is loaded.
  if (!KIV.config.isSettingOn("kivUseNewAvailabilitiesAgendaComponent")) {
    const { PrintableResourceCalendarDialog } = await import("../agenda/printable-calendar-dialog.tsx");
    return ({ agenda, onClose }) => <PrintableResourceCalendarDialog isShown agenda={agenda} onClose={onClose} />;
  }
  const { ResourceAgendaDialog } = await import("../agenda/resource-agenda-dialog.tsx");
  return ({ agenda, onClose }) => <ResourceAgendaDialog open agenda={agenda} close={onClose} />;
}

function AgendaLink({ slot }: { slot: DayListSlot }) {
  const KIV = useKiv();
  const agenda = getDoctorDay(KIV, slot, useIsMobileList());
  // The component sits inside an object because a state setter calls a bare function as an updater
  // instead of storing it.
  const [openDialog, setOpenDialog] = useState<{ Dialog: ComponentType<AgendaDialogProps> }>();
  if (!agenda) return null;
  const openerClass = `qv-js-open-dialog-resource-agenda-${agenda.start_date}${agenda.machid}${agenda.areaid}`;
  // The error handler is the second argument of `then`, so it deals with failed loading only. The
  // user then gets an alert, no dialog opens, and another click tries again.
  const open = () =>
    KIV.retryLoad(() => importAgendaDialog(KIV)).then(
      (Dialog) => setOpenDialog({ Dialog }),
      (error) => {
        KIV.log(error);
        KIV.execute("KIV:alert", { type: "danger", msg: t("Service Not Reachable") });
      },
    );
  return (
    <>
      <button type="button" className={`qv-link ${openerClass}`} onClick={() => void open()}>
        {t("Agenda")}
      </button>
      {openDialog && <openDialog.Dialog agenda={agenda} onClose={() => setOpenDialog(undefined)} />}
    </>
  );
}
