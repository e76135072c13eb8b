import { braintree } from "./braintree-provider.ts";

export default braintree(false);
