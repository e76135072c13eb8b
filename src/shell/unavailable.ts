import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { View } from "../screen/index.ts";
import "./unavailable.hbs";

export interface UnavailablePage {
  /** Phrase keys. */
  title: string;
  backLabel: string;
  onBack: () => void;
}

/** Stands where a page will come, and says so: the patient needs a way on, not an empty screen. */
export function unavailableView(KIV: Kiv, page: UnavailablePage): View {
  return new (class extends View {
    override template = "unavailable";

    override data() {
      return {
        title: t(page.title),
        backLabel: t(page.backLabel),
        phone: KIV.config.getInstanceConfig("adminPhone"),
      };
    }

    override events() {
      return { "click .js-unavailable-back": page.onBack };
    }
  })();
}
