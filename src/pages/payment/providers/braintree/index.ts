import { braintree } from "./module.ts";

export default braintree(false);
