/** A patient's insurance cards, as far as a store holds them. Their dialog loads when it is opened. */
export type { PoliciesRoot, PoliciesState } from "./state.ts";
export { getInitialPoliciesState, policiesReducer, setAvailabilitySelected, setPolicyUserId } from "./state.ts";
