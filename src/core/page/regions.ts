import { animate, fadeIn, fadeOut, history, Region, type View } from "../../screen/index.ts";
import { showModalInView } from "../../utilities/seen-part.ts";
import type { Kiv, Regions } from "../kiv.ts";
import type { AlertOptions } from "./commands.ts";
import type { PageReading } from "./readings.ts";
import { shieldFromMove, shieldFromSecondTap } from "./second-tap.ts";

const FADE_MS = 600;
const SLIDE_MS = 500;
const ALERT_MS = 5000;

class FadeInRegion extends Region {
  protected override onShow(): void {
    fadeIn(this.el, FADE_MS);
  }
}

export const alertOf = ({ currentView }: Region): AlertOptions | undefined =>
  (currentView as { model?: AlertOptions } | undefined)?.model;

export class AlertRegion extends Region {
  private closeTimer: ReturnType<typeof setTimeout> | undefined;
  private fading: Animation | undefined;

  constructor(
    selector: string,
    private readonly scrollToTop: () => void,
  ) {
    super(selector);
  }

  override show(view: View): this {
    // The former alert's timer would take this one away too early.
    this.cancelClosing();
    return super.show(view);
  }

  override reset(): this {
    this.cancelClosing();
    return super.reset();
  }

  protected override onShow(view: View): void {
    view.on("alert:close", () => this.closeAlert());
    fadeIn(this.el, FADE_MS);
    if (this.goesByItself(alertOf(this))) this.closeTimer = setTimeout(() => this.closeAlert(), ALERT_MS);
    this.scrollToTop();
  }

  /** It is just fading away. */
  get isGoing(): boolean {
    return this.fading !== undefined;
  }

  /** What the patient has to act on stays until it is closed. */
  protected goesByItself(alert?: AlertOptions): boolean {
    return alert?.type === "success" && !alert.ignoreTimeout;
  }

  closeAlert(): void {
    this.cancelClosing();
    if (!this.currentView) return;
    // It is true no longer, and not to be read once more.
    this.currentView.el.dataset.isGoing = "";
    this.fading = fadeOut(this.el, FADE_MS);
    if (this.fading) this.fading.onfinish = () => shieldFromMove(() => this.reset());
    else this.reset();
  }

  /** The next page does not begin below an alert that is about to go, and move up when somebody wants to tap on it. */
  makeRoom(): void {
    if (this.fading) this.reset();
  }

  private cancelClosing(): void {
    clearTimeout(this.closeTimer);
    this.fading?.cancel();
    this.fading = undefined;
  }
}

/**
 * Opens the view's `<dialog role="dialog">` over the page. Escape, a click beside it and elements with
 * `data-dismiss="modal"` close it; `data-backdrop="static"` on the dialog leaves only the last.
 */
class ModalRegion extends Region {
  private dialog: HTMLDialogElement | undefined;
  /** The browser's Back leads away from the page that has asked. A page that notes its state in the address stays. */
  private readonly onBack = () => queueMicrotask(() => history.isBehind() && this.reset());

  override show(view: View): this {
    this.closeDialog();
    return super.show(view);
  }

  override reset(): this {
    this.closeDialog();
    return super.reset();
  }

  protected override onShow(view: View): void {
    const dialog = view.find<HTMLDialogElement>("dialog[role=dialog]");
    if (!dialog) return;
    const isStatic = dialog.dataset.backdrop === "static";
    // Marking text may end beside the dialog, which must not lose what was typed.
    let isPressedBeside = false;
    dialog.addEventListener("mousedown", (event) => {
      isPressedBeside = event.target === dialog;
    });
    dialog.addEventListener("click", (event) => {
      const isBeside = isPressedBeside && event.target === dialog && !isStatic;
      const isDismissed = event.target instanceof Element && event.target.closest("[data-dismiss=modal]");
      if (isBeside || isDismissed) this.reset();
    });
    dialog.addEventListener("keydown", (event) => {
      if (isStatic && event.key === "Escape") event.preventDefault();
    });
    dialog.addEventListener("close", () => {
      if (this.dialog === dialog) this.reset();
    });
    this.dialog = dialog;
    window.addEventListener("popstate", this.onBack);
    showModalInView(dialog);
    shieldFromSecondTap(dialog);
  }

  /** Closed before it leaves the page: only then does focus return to where the person was. */
  private closeDialog(): void {
    const { dialog } = this;
    this.dialog = undefined;
    window.removeEventListener("popstate", this.onBack);
    if (dialog?.open) dialog.close();
  }
}

/** Two regions share the page's main element; whichever shows a view destroys the one that the other had shown. */
class MainRegion extends Region {
  sharedWith: Region | undefined;
  reading?: PageReading | undefined;
  isWatched?: boolean | undefined;

  override show(view: View, reading?: PageReading, isWatched?: boolean): this {
    this.releaseOther();
    this.reading = reading;
    this.isWatched = isWatched;
    return super.show(view);
  }

  override reset(): this {
    super.reset();
    this.releaseOther();
    return this;
  }

  protected override onShow({ standsFor }: View): void {
    if (!standsFor) shieldFromSecondTap(this.el, true);
  }

  private releaseOther(): void {
    if (this.sharedWith?.currentView) this.sharedWith.reset();
  }
}

class SlideRegion extends MainRegion {
  protected override attach(view: View): void {
    const from = window.KIV_regionDirectionReverse ? "-100%" : "100%";
    window.KIV_regionDirectionReverse = false;
    super.attach(view);
    const { el } = this;
    const sliding = animate(view.el, [{ transform: `translateX(${from})` }, { transform: "none" }], SLIDE_MS);
    if (!sliding) return;
    // What is still outside would make the whole page scroll sideways.
    el.style.overflowX = "clip";
    sliding.onfinish = () => el.style.removeProperty("overflow-x");
  }
}

export function createRegions(KIV: Kiv): Regions {
  const mainRegion = new MainRegion("#main-region");
  const mainTransitionRegion = new SlideRegion("#main-region");
  mainRegion.sharedWith = mainTransitionRegion;
  mainTransitionRegion.sharedWith = mainRegion;
  const alertRegion = new AlertRegion("#alert-region", () => KIV.TM.scrollTo(0, 0));
  KIV.on("route:action", () => alertRegion.makeRoom());
  return {
    bodyRegion: new Region("#body-region"),
    mobileMenuRegion: new Region("#mobile-menu-region"),
    headerRegion: new Region("#header-region"),
    mainRegion,
    mainTransitionRegion,
    footerRegion: new Region("#footer-region"),
    loadingRegion: new Region("#loading-region"),
    alertRegion,
    permanentAlert: new FadeInRegion("#permanentAlert-region"),
    bannerRegion: new FadeInRegion("#banner-region"),
    dialogRegion: new ModalRegion("#dialog-region"),
  };
}
