import type { Kiv } from "../../core/kiv.ts";
import { View, type ViewEvents } from "../../screen/index.ts";
import { goToKeptPlace, openFromList } from "../../shell/list-place.ts";
import { isForNewWindow } from "../../utilities/page-elements.ts";
import { goBack, goTo } from "./app.ts";
import { initDropdown } from "./people/dropdown.ts";

/** A copied code may bring blanks along, and nothing else than digits belongs into one. */
export function keepDigits(_: Event, field: HTMLElement): void {
  const input = field as HTMLInputElement;
  const digits = input.value.replace(/\D/g, "");
  if (digits !== input.value) input.value = digits;
}

let lastShown: string | undefined;

/** A page of one person's record: the choice of person above, and the way back where there is one. */
export abstract class RecordView extends View {
  constructor(
    protected readonly KIV: Kiv,
    protected readonly userid: string,
    /** The page above this one. */
    private readonly above?: string,
  ) {
    super({ className: "qv-dossier" });
  }

  /** On a phone the header's arrow leads back, on a large screen the page's own. */
  readonly goBack = () => this.above && goBack(this.KIV, this.above);

  override events(): ViewEvents {
    return {
      "click .js-back": this.goBack,
      "click a[href^='#dossier/']": (event, link) => {
        if (isForNewWindow(event as MouseEvent)) return;
        event.preventDefault();
        openFromList(this.KIV, () => goTo(this.KIV, link.getAttribute("href")?.slice(1) ?? ""));
      },
    };
  }

  override onRender(): void {
    initDropdown(this.KIV, this, this.userid);
  }

  override onShow(): void {
    // A page that is only drawn anew stays where it is.
    const route = this.KIV.getCurrentRoute();
    if (route !== lastShown) {
      this.KIV.TM.scrollTo(0, 0);
      goToKeptPlace(this.KIV, true);
    }
    lastShown = route;
    this.KIV.trigger("showBack", false);
    if (this.above && this.KIV.config.isMobile()) this.KIV.trigger("showBack", true, this.goBack);
  }

  /** What was asked about this page is not to be answered on the next. */
  override onDestroy(): void {
    this.KIV.execute("KIV:dialog:destroy");
  }
}
