import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../screen/index.ts";
import { toSpidProvider } from "./controls.ts";
import { spidProviders } from "./offer.ts";
import "./login-mobile-spid-providers-dialog.hbs";

/** On a phone the list of providers would push the form away. */
export class SpidProvidersDialog extends View {
  override template = "login-mobile-spid-providers-dialog";

  constructor(private readonly KIV: Kiv) {
    super();
  }

  override data() {
    return { spidProviders: spidProviders(this.KIV) };
  }

  override events() {
    return {
      "click .qv-js-modal-spid-button": (_: Event, button: HTMLElement) => {
        this.KIV.execute("KIV:dialog:destroy");
        void toSpidProvider(this.KIV, button);
      },
    };
  }
}
