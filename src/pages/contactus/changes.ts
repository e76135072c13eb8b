import type { ChangeKind } from "../../core/page/ledger.ts";
import { t } from "../../phrases/translator.ts";

/**
 * A message to the clinic, for the ledger of changes. Nothing can be looked up that would tell whether it has arrived:
 * only the person can decide on a second one.
 */
export const supportMessage: ChangeKind<object> = {
  name: "supportMessage",
  look: async () => ({}),
  words(_KIV, _data, { state, answer }) {
    if (state === "made") return { msg: t("Contact Us Success Message"), ignoreTimeout: true };
    if (state === "unknown") return { msg: t("Kiv Message Unknown") };
    return answer?.exception === "VELQUIN_SENDING_MESSAGE_ERROR" ? { msg: t("Kiv Support Request Error") } : {};
  },
};
