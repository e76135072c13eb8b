import { t } from "../../../translations/translator.ts";
import { useConsole } from "../store.ts";

/** Link to the back office's report of all appointments. */
export function ReportLink() {
  const url = useConsole((state) => state.global.statistics);
  if (!url) return null;
  return (
    <a href={url} target="_blank" rel="noopener">
      {t("openOperatorReport")}
    </a>
  );
}
