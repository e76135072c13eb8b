import type { Screen } from "../screen.ts";
import { updatePrivacyView } from "./update-privacy-form.tsx";

/** Patients are led here until they have accepted the clinic's present privacy policy. */
export const index: Screen<void> = updatePrivacyView;
