import { type ComponentType, useEffect, useState } from "react";
import { useKiv } from "../../../kit/index.ts";
import { useAvailabilities } from "../../../visit/store/index.ts";

/** Few clinics have the survey. Nobody has asked for it: where its code cannot be had, nobody hears of it. */
export function AvailabilitiesFeedbackSurvey() {
  const KIV = useKiv();
  const isEnabled = useAvailabilities((state) => state.availabilitiesFeedbackDialog);
  const [Survey, setSurvey] = useState<ComponentType>();
  useEffect(() => {
    if (isEnabled) import("./survey-questions.tsx").then((code) => setSurvey(() => code.Survey), KIV.log);
  }, [KIV, isEnabled]);
  return isEnabled && Survey && <Survey />;
}
