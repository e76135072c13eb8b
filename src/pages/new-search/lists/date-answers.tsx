/*
 * Loads the calendar module on demand and shows a spinner until it arrives, or a message if
 * loading fails. Props pass through unchanged to the loaded component.
 */
import { type ComponentType, useEffect, useState } from "react";
import { UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { useSearch } from "../store/context.ts";
import type { DateCriterionProps } from "./date-criterion.tsx";

/** The calendar, whose code comes when somebody wants to choose a day. */
export function DateAnswers(props: DateCriterionProps) {
  const { KIV } = useSearch();
  const [Calendar, setCalendar] = useState<ComponentType<DateCriterionProps>>();
  const [hasFailed, setFailed] = useState(false);
  useEffect(() => {
    // React calls a function given to a state setter as an updater, so the component is wrapped in
    // another function; passed directly, it would be run and its result stored.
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
