import type { Kiv } from "../../core/kiv.ts";
import { View } from "../../screen/index.ts";
import { offerBack } from "./app.ts";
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
    private readonly back?: string,
  ) {
    super({ className: "qv-dossier" });
  }

  override onRender(): void {
    initDropdown(this.KIV, this, this.userid);
  }

  override onShow(): void {
    // A page that is only drawn anew stays where it is.
    const route = this.KIV.getCurrentRoute();
    if (route !== lastShown) this.KIV.TM.scrollTo(0, 0);
    lastShown = route;
    if (this.back) offerBack(this.KIV, this, this.back);
    else this.KIV.trigger("showBack", false);
  }

  /** What was asked about this page is not to be answered on the next. */
  override onDestroy(): void {
    this.KIV.execute("KIV:dialog:destroy");
  }
}
