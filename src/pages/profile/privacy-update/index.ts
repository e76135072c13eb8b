import { isPrivacyOutdated } from "../../../core/navigation/guard.ts";
import type { Screen } from "../screen.ts";
import { updatePrivacyView } from "./update-privacy-form.tsx";

/** Patients are led here until they have accepted the clinic's present privacy policy; who goes back here is led on. */
export const index: Screen<void> = (KIV) =>
  isPrivacyOutdated(KIV) ? [updatePrivacyView(KIV), "never ages"] : () => KIV.goToLastPage(null, "search");
