import { type ProviderUtilities, WAIT_FOR_PROVIDER } from "../../contract.ts";
import { formPostUtilities } from "./form-post-view.ts";

declare module "../../../../core/config/config-settings.ts" {
  interface ConfigFields {
    /** What PayPal's pages are told about the clinic. */
    payment: { lc?: string; cbt?: string; night_phone_a?: string };
  }
}

const PRO = "pro";

/** The same for both kinds of account; PayPal Pro takes the money inside the page, which then waits for the platform. */
export const paypalUtilities: ProviderUtilities = {
  ...formPostUtilities,
  completePaymentModel(KIV, model, { payment_data }) {
    const { lc = "", cbt = "", night_phone_a = "" } = KIV.config.get("payment") ?? {};
    const template = KIV.config.isMobile() ? "mobile-iframe" : "templateD";
    return { ...model, account_type: payment_data?.data_3 ?? "", lc, cbt, night_phone_a, template };
  },
  rightSubmitMethod: (_KIV, { account_type }) => (account_type === PRO ? WAIT_FOR_PROVIDER : null),
};
