import type { ChangeKind } from "../../core/page/change-tracker.ts";
import { t } from "../../translations/translator.ts";

/**
 * Change for the change tracker: a message to the clinic. The platform cannot tell whether it has arrived, so only the
 * user can decide to send it again.
 */
export const supportMessageChange: ChangeKind<object> = {
  name: "supportMessageChange",
  check: async () => ({}),
  getAlert(_KIV, _data, { state, response }) {
    if (state === "made") return { msg: t("Contact Us Success Message"), ignoreTimeout: true };
    if (state === "unknown") return { msg: t("Kiv Message Unknown") };
    return response?.exception === "VELQUIN_SENDING_MESSAGE_ERROR" ? { msg: t("Kiv Support Request Error") } : {};
  },
};
