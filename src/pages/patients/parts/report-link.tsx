import { t } from "../../../phrases/translator.ts";
import { useConsole } from "../store.ts";

/** The back office's report of all appointments. */
export function ReportLink() {
  const address = useConsole((state) => state.global.statistics);
  if (!address) return null;
  return (
    <a href={address} target="_blank" rel="noopener">
      {t("openOperatorReport")}
    </a>
  );
}
