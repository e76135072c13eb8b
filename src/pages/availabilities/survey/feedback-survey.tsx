import { type ComponentType, useEffect, useState } from "react";
import { useKiv } from "../../../kit/index.ts";
import { useAvailabilities } from "../../../scheduling/store/index.ts";

/**
 * Loads the survey on demand, because few clinics use it. If loading fails, nothing is shown, because the patient has
 * not asked for it.
 */
export function AvailabilitiesFeedbackSurvey() {
  const KIV = useKiv();
  const isEnabled = useAvailabilities((state) => state.availabilitiesFeedbackDialog);
  const [Survey, setSurvey] = useState<ComponentType>();
  useEffect(() => {
    if (isEnabled)
      import("./survey-questions.tsx").then((surveyModule) => setSurvey(() => surveyModule.Survey), KIV.log);
  }, [KIV, isEnabled]);
  return isEnabled && Survey && <Survey />;
}
