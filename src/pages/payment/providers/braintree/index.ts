/*
 * Builds the default export once, on import, with the flag off.
 */
import { createBraintreeProvider } from "./braintree-provider.ts";

export default createBraintreeProvider(false);
