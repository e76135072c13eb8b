/*
 * Shows the platform's printable week of a doctor in an iframe inside a dialog. The doctor's day
 * is turned into the address of that page, and a spinner stays above the frame until the browser
 * reports it as loaded.
 */
import { useState } from "react";
import { humanDateToDateObj } from "../../../core/formats/human-dates.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { UiSpinner, useKiv } from "../../../kit/index.ts";
import { UiDialog } from "../../../kit/overlays/dialog.tsx";
import { t } from "../../../translations/translator.ts";
import type { DoctorDay } from "./resource-agenda-dialog.tsx";
import "./agenda.css";

/** Returns the URL of the platform's page with a doctor's week. */
function getPrintableCalendarUrl(KIV: Kiv, { start_date, machid, areaid }: DoctorDay): string {
  // The query needs month-day-year without leading zeros, so the date is parsed first. getMonth
  // counts from 0, hence the added 1: 5 March 2024 becomes 3-5-2024.
  const day = humanDateToDateObj(KIV, start_date);
  const query = {
    pg: "printableResCalendar",
    weeks: 1,
    view: 1,
    fromKiv: 1,
    machid,
    areaid,
    date: `${day.getMonth() + 1}-${day.getDate()}-${day.getFullYear()}`,
    dbName: KIV.getDbName(),
  };
  // Only the values are encoded, since the names are the fixed keys above.
  const parameters = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(String(value))}`);
  return `${KIV.config.getProtocol()}//${KIV.config.get("hostname")}/index.php?${parameters.join("&")}`;
}

interface PrintableResourceCalendarDialogProps {
  agenda: DoctorDay;
  isShown: boolean;
  onClose: () => void;
}

const DIALOG_STYLE = { width: "700px", maxWidth: "100%", overflow: "hidden" };

export function PrintableResourceCalendarDialog(props: PrintableResourceCalendarDialogProps) {
  const { agenda, isShown, onClose } = props;
  const KIV = useKiv();
  const [isLoading, setLoading] = useState(true);
  // Must stay below the hooks, which React expects in the same order on each render. While the
  // dialog is hidden there is no iframe, so the page is not requested.
  if (!isShown) return null;
  return (
    <UiDialog open label={t("Agenda")} onClose={onClose} customStyle={DIALOG_STYLE} e2eid="resource-calendar">
      {isLoading && (
        <div className="qv-agenda__wait">
          <UiSpinner />
        </div>
      )}
      <iframe
        className="qv-agenda__frame"
        title={t("Agenda")}
        src={getPrintableCalendarUrl(KIV, agenda)}
        onLoad={() => setLoading(false)}
      />
    </UiDialog>
  );
}
