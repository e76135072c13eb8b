/*
 * Shows the clinic's SPID providers as buttons in a dialog and starts the sign-in with the button
 * that is tapped. The list is read from the settings through `data()` when the template needs it.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../framework/index.ts";
import { openSpidProvider } from "./external-sign-in-events.ts";
import { getSpidProviders } from "./external-sign-in-options.ts";
import "./login-mobile-spid-providers-dialog.hbs";

/** Dialog for phones, where the list of providers would push the form off the screen. */
export class SpidProvidersDialog extends View {
  override template = "login-mobile-spid-providers-dialog";

  constructor(private readonly KIV: Kiv) {
    super();
  }

  override data() {
    return { spidProviders: getSpidProviders(this.KIV) };
  }

  override events() {
    return {
      "click .qv-js-modal-spid-button": (_: Event, button: HTMLElement) => {
        // The dialog goes first; the removed button element can still be read by the sign-in.
        this.KIV.execute("KIV:dialog:destroy");
        void openSpidProvider(this.KIV, button);
      },
    };
  }
}
