import { type ProviderUtilities, WAIT_FOR_PROVIDER } from "../../provider-contract.ts";
import { FORM_POST_UTILITIES } from "./form-post-view.ts";

declare module "../../../../core/config/clinic-settings.ts" {
  interface ConfigFields {
    /** Data about the clinic for PayPal's pages. */
    payment: { lc?: string; cbt?: string; night_phone_a?: string };
  }
}

const PRO_ACCOUNT = "pro";

/**
 * Shared by both kinds of PayPal accounts. With PayPal Pro, the patient pays inside the page, which then polls the
 * platform.
 */
export const PAYPAL_UTILITIES: ProviderUtilities = {
  ...FORM_POST_UTILITIES,
  completePaymentModel(KIV, model, { payment_data }) {
    const { lc = "", cbt = "", night_phone_a = "" } = KIV.config.get("payment") ?? {};
    const template = KIV.config.isMobile() ? "mobile-iframe" : "templateD";
    return { ...model, account_type: payment_data?.data_3 ?? "", lc, cbt, night_phone_a, template };
  },
  rightSubmitMethod: (_KIV, { account_type }) => (account_type === PRO_ACCOUNT ? WAIT_FOR_PROVIDER : null),
};
