/*
 * Shows a spinner while the date criterion's module is being imported, then renders its component
 * with the props received here, or an error text if the import fails.
 */
import { type ComponentType, useEffect, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { useSearch } from "../store/search-context.ts";
import type { DateCriterionProps } from "./date-criterion.tsx";

/** Loads the calendar when the user wants to choose a day. */
export function LazyDateCriterion(props: DateCriterionProps) {
  const { KIV } = useSearch();
  const [Calendar, setCalendar] = useState<ComponentType<DateCriterionProps>>();
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    // The component is wrapped in a function because React would take a bare function for a state
    // updater, call it and store its result.
    KIV.retryLoad(() => import("./date-criterion.tsx")).then(
      ({ DateCriterion }) => setCalendar(() => DateCriterion),
      () => setFailed(true),
    );
  }, [KIV]);
  return (
    <div className="date-answers" data-e2eid="search-date-content">
      {Calendar ? (
        <Calendar {...props} />
      ) : (
        <p className="criterion-list__none" role="status">
          {hasFailed ? t("Kiv Criterion Not Loaded") : <UiIcon name="SpinnerThirdSolid" color="primary" rotate />}
        </p>
      )}
    </div>
  );
}
