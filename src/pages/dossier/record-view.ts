import type { Kiv } from "../../core/kiv.ts";
import { View, type ViewEvents } from "../../framework/index.ts";
import { openFromList, restoreListPosition } from "../../shell/list-position.ts";
import { isNewWindowClick } from "../../utilities/page-elements.ts";
import { goBack, openRoute } from "./dossier-app.ts";
import { initDropdown } from "./people/people-dropdown.ts";

/** Removes everything but digits, because copied codes may contain blanks. */
export function removeNonDigitsFromField(_: Event, field: HTMLElement): void {
  const input = field as HTMLInputElement;
  const digits = input.value.replace(/\D/g, "");
  if (digits !== input.value) input.value = digits;
}

let scrollRestoredRoute: string | undefined;

/** Base class for pages of a record, with the dropdown of family members and the Back button. */
export abstract class RecordViewBase extends View {
  constructor(
    protected readonly KIV: Kiv,
    protected readonly userid: string,
    /** Route that Back opens if the page was not opened from a list. Pages without this route have no Back button. */
    private readonly parentRoute?: string,
  ) {
    super({ className: "qv-dossier" });
  }

  /** Used by the arrow in the phone's header and by the page's own button on large screens. */
  readonly goBack = () => this.parentRoute && goBack(this.KIV, this.parentRoute);

  override events(): ViewEvents {
    return {
      "click .js-back": this.goBack,
      "click a[href^='#dossier/']": (event, link) => {
        if (isNewWindowClick(event as MouseEvent)) return;
        event.preventDefault();
        openFromList(this.KIV, () => openRoute(this.KIV, link.getAttribute("href")?.slice(1) ?? ""));
      },
    };
  }

  override onRender(): void {
    initDropdown(this.KIV, this, this.userid);
  }

  override onShow(): void {
    // Restores the scroll position only on a new page. A refreshed page keeps its position.
    const route = this.KIV.getCurrentRoute();
    if (route !== scrollRestoredRoute) {
      this.KIV.TM.scrollTo(0, 0);
      restoreListPosition(this.KIV, true);
    }
    scrollRestoredRoute = route;
    this.KIV.trigger("showBack", false);
    if (this.parentRoute && this.KIV.config.isMobile()) this.KIV.trigger("showBack", true, this.goBack);
  }

  /** Closes an open dialog, because it belongs to the page that the user is leaving. */
  override onDestroy(): void {
    this.KIV.execute("KIV:dialog:destroy");
  }
}
