import type { Kiv } from "../../../core/kiv.ts";
import { forgetDrafts } from "../../../core/session/drafts.ts";
import { View } from "../../../screen/index.ts";
import { forgetAllUnderWay } from "../../../services/payments-under-way.ts";
import "./availabilities-kiosk.hbs";
import "./kiosk.css";

/** Time to read, before the next person's turn. */
const READING = 10_000;
/** Longest wait for the platform's word on the end of the session. */
const PATIENCE = 5000;

/** Signs the patient out, whatever the platform says to it, and leaves the next person a fresh search. */
async function makeRoom(KIV: Kiv): Promise<void> {
  if (KIV.isLoggedIn()) {
    const asked = KIV.ajaxRest({ fetch_fn: "logout", background: true }).catch(() => undefined);
    await Promise.race([asked, new Promise((resolve) => setTimeout(resolve, PATIENCE))]);
  }
  KIV.resetSession();
  KIV.resetSessionCookies();
  KIV.resetResponseCache();
  forgetDrafts();
  forgetAllUnderWay(KIV);
  KIV.localStorage.attributes = {};
  KIV.changePage("search", null, { force: true });
  // Changing the page remembers the one before.
  KIV.localStorage.attributes = {};
}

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
