import { createElement } from "react";
import type { Id } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { StoreFactory } from "../../../core/page/store-factory.ts";
import { kitView } from "../../../kit/index.ts";
import { getInitialPoliciesState, type PoliciesRoot, policiesReducer } from "../../../records/policies-state.ts";
import { Region } from "../../../screen/index.ts";
import { InsurancePolicyDialog } from "../policies/dialog.tsx";

const place = new Region("#qv-policy-number-select");

function unmount(): void {
  window.removeEventListener("hashchange", unmount);
  place.reset();
}

/** Opens a person's insurance cards above the profile. Answers the operation that takes the dialog away again. */
export function start(KIV: Kiv, userid: Id | null = null): undefined | (() => void) {
  if (!document.querySelector(place.selector)) return undefined;
  const store = StoreFactory<PoliciesRoot>(getInitialPoliciesState(true, userid), { policies: policiesReducer });
  const dialog = createElement(InsurancePolicyDialog, { onClose: () => KIV.destroyInsuranceCardNumberSelect() });
  place.show(kitView(KIV, dialog, store));
  // The browser's way back leaves the profile without its link, and the dialog would stay above the next page.
  window.addEventListener("hashchange", unmount);
  return unmount;
}
