/*
 * Lists the clinic's languages in a dialog and restarts the app in the one that is clicked.
 */
import type { Kiv } from "../../core/kiv.ts";
import { View } from "../../framework/index.ts";
import template from "./language-dialog.hbs";
import { getLanguageChoices, switchLanguage } from "./languages.ts";

class LanguageDialog extends View {
  override template = template;

  constructor(private readonly KIV: Kiv) {
    super();
  }

  override data() {
    return { languages: getLanguageChoices(this.KIV) };
  }

  override events() {
    return {
      "click [value]": (_: Event, { value }: HTMLElement & { value?: string }) => {
        // Closes the dialog before the restart; an element with an empty value does nothing more
        // than this.
        this.KIV.execute("KIV:dialog:destroy");
        if (value) switchLanguage(this.KIV, value);
      },
    };
  }
}

export const showLanguageDialog = (KIV: Kiv): void => void KIV.execute("KIV:dialog:show", new LanguageDialog(KIV));
