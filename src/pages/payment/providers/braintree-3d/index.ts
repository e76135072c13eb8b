import { braintree } from "../braintree/braintree-provider.ts";

export default braintree(true);
