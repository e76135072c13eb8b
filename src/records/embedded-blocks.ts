import { type Flag, isOn } from "../core/envelope.ts";
import type { Kiv } from "../core/kiv.ts";

/** What a clinic's own booking page lets the patients do whom it signs in to the app. */
type EmbeddedBlock =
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
    kez111Buttons: { book_again_button?: Flag; print_reservation?: { [Block in EmbeddedBlock]?: Flag } };
  }
}

/** Whether the appointment's page may show a block; only a clinic's own booking page holds any back. */
export const isBlockAllowed = (KIV: Kiv, block: EmbeddedBlock): boolean =>
  !KIV.isFromKEZ111() || isOn(KIV.config.getInstanceConfig("kez111Buttons")?.print_reservation?.[block]);
