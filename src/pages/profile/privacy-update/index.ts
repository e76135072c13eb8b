import { isPrivacyOutdated } from "../../../core/navigation/guard.ts";
import type { CreateScreen } from "../open-screen.ts";
import { createUpdatePrivacyView } from "./update-privacy-form.tsx";

/**
 * Asks patients to accept the clinic's new privacy policy. Redirects users who have accepted it already, such as after
 * going back.
 */
export const index: CreateScreen<void> = (KIV) =>
  isPrivacyOutdated(KIV) ? [createUpdatePrivacyView(KIV), "never ages"] : () => KIV.goToLastPage(null, "search");
