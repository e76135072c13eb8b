import { t } from "../../../translations/translator.ts";
import { useConsoleState } from "../store.ts";

/** Link to the back office's report of all appointments. */
export function AllAppointmentsReportLink() {
  const url = useConsoleState((state) => state.global.statistics);
  if (!url) return null;
  return (
    <a href={url} target="_blank" rel="noopener">
      {t("openOperatorReport")}
    </a>
  );
}
