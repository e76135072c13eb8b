import type { Kiv } from "../core/kiv.ts";
import { type Flag, isFlagOn } from "../core/platform-data.ts";

/** Parts of the appointment page that a clinic can hide from patients who come from the clinic's own booking page. */
type AppointmentPageBlock =
  | "book_again_button"
  | "reservation_preparation_button"
  | "upload_documents"
  | "confirm_button"
  | "cancel_button"
  | "reschedule_button"
  | "checkin_button"
  | "pay_button"
  | "start_video_button"
  | "custom_button"
  | "download_invoice_button"
  | "custom_button2";

declare module "../core/config/instance-settings.ts" {
  interface InstanceSettings {
    kez111Buttons: { book_again_button?: Flag; print_reservation?: { [Block in AppointmentPageBlock]?: Flag } };
  }
}

/**
 * Whether this part of the appointment page is visible. Always true, unless the patient comes from the clinic's own
 * booking page.
 */
export const isPageBlockVisible = (KIV: Kiv, block: AppointmentPageBlock): boolean =>
  !KIV.isFromKEZ111() || isFlagOn(KIV.config.getInstanceConfig("kez111Buttons")?.print_reservation?.[block]);
