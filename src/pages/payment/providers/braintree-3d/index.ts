import { braintree } from "../braintree/module.ts";

export default braintree(true);
