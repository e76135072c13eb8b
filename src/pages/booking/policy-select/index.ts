import { createElement } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { StoreFactory } from "../../../core/page/store-factory.ts";
import type { Id } from "../../../core/platform-data.ts";
import { Region } from "../../../framework/index.ts";
import { createKitView } from "../../../kit/index.ts";
import {
  getInitialPoliciesState,
  policiesReducer,
  type StateWithInsuranceCards,
} from "../../../records/insurance-cards-state.ts";
import { InsurancePolicyDialog } from "../policies/dialog.tsx";

const cardDialogRegion = new Region("#qv-policy-number-select");

function closeDialog(): void {
  window.removeEventListener("hashchange", closeDialog);
  cardDialogRegion.reset();
}

/**
 * Opens a patient's insurance cards in a dialog above the profile. Returns a function that closes the dialog, or
 * undefined if the page has no element for it.
 */
export function start(KIV: Kiv, userid: Id | null = null): undefined | (() => void) {
  if (!document.querySelector(cardDialogRegion.selector)) return undefined;
  const store = StoreFactory<StateWithInsuranceCards>(getInitialPoliciesState(true, userid), {
    policies: policiesReducer,
  });
  const dialog = createElement(InsurancePolicyDialog, { onClose: () => KIV.destroyInsuranceCardNumberSelect() });
  cardDialogRegion.show(createKitView(KIV, dialog, store));
  // Closes the dialog when the user goes back in the browser. Otherwise it would stay above the next page.
  window.addEventListener("hashchange", closeDialog);
  return closeDialog;
}
