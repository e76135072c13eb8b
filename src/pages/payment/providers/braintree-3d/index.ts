/*
 * Braintree provider whose card fields are created with the bank check on.
 */
import { createBraintreeProvider } from "../braintree/braintree-provider.ts";

export default createBraintreeProvider(true);
