import type { Kiv } from "../../../core/kiv.ts";
import { View } from "../../../screen/index.ts";
import { makeRoom } from "../../../shell/next-on-kiosk.ts";
import "./availabilities-kiosk.hbs";
import "./kiosk.css";

/** Time to read, before the next person's turn. */
const READING = 10_000;

class KioskLanding extends View {
  override template = "availabilities-kiosk";

  constructor(
    private readonly KIV: Kiv,
    private readonly isRequest: boolean,
  ) {
    super();
  }

  override data() {
    return { isRequest: this.isRequest };
  }

  override onShow(): void {
    this.KIV.trigger("showBack", false);
    // Goes on when the page is left: whoever walks away over the menu is signed out too.
    setTimeout(() => void makeRoom(this.KIV), READING);
  }
}

/** The last page of a booking, or of a request to the clinic, on a device that one person after another uses. */
export function showKioskLanding(KIV: Kiv, done?: string | null): void {
  KIV.TM.unblockLoading();
  KIV.mainRegion.show(new KioskLanding(KIV, done === "request"));
}
