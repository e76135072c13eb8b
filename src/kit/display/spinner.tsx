/*
 * Shows a rotating icon as a loading indicator, with a translated label for screen readers.
 */
import { t } from "../../translations/translator.ts";
import { UiIcon } from "./icon.tsx";
import "./display.css";

export const UiSpinner = () => (
  <div className="ui-spinner" role="status" aria-label={t("Loading")}>
    <UiIcon name="SpinnerThirdSolid" color="primary" size="xl" rotate />
  </div>
);
