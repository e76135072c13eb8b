import { animate, appRouter, fadeIn, fadeOut, Region, type View } from "../../framework/index.ts";
import { showModalInVisibleArea } from "../../utilities/visible-area.ts";
import type { Kiv, Regions } from "../kiv.ts";
import type { AlertOptions } from "./commands.ts";
import { blockDoubleTap, changeLayoutAndBlockTaps } from "./double-tap-blocker.ts";
import type { PageRefreshMode } from "./page-refresh.ts";

const FADE_DURATION_MS = 600;
const SLIDE_DURATION_MS = 500;
const SUCCESS_ALERT_DURATION_MS = 5000;

class FadeInRegion extends Region {
  protected override onShow(): void {
    fadeIn(this.el, FADE_DURATION_MS);
  }
}

export const getShownAlertOptions = ({ currentView }: Region): AlertOptions | undefined =>
  (currentView as { model?: AlertOptions } | undefined)?.model;

export class AlertRegion extends Region {
  private closeTimer: ReturnType<typeof setTimeout> | undefined;
  private fadeAnimation: Animation | undefined;

  constructor(
    selector: string,
    private readonly scrollToTop: () => void,
  ) {
    super(selector);
  }

  override show(view: View): this {
    // Stops the timer of the previous alert, because it would close the new one too early.
    this.cancelClosing();
    return super.show(view);
  }

  override reset(): this {
    this.cancelClosing();
    return super.reset();
  }

  protected override onShow(view: View): void {
    view.on("alert:close", () => this.closeAlert());
    fadeIn(this.el, FADE_DURATION_MS);
    if (this.closesAutomatically(getShownAlertOptions(this)))
      this.closeTimer = setTimeout(() => this.closeAlert(), SUCCESS_ALERT_DURATION_MS);
    this.scrollToTop();
  }

  get isFadingOut(): boolean {
    return this.fadeAnimation !== undefined;
  }

  /** Only success alerts close automatically. Others may ask the patient to do something. */
  protected closesAutomatically(alert?: AlertOptions): boolean {
    return alert?.type === "success" && !alert.ignoreTimeout;
  }

  closeAlert(): void {
    this.cancelClosing();
    if (!this.currentView) return;
    // Marks the alert as outdated, so that screen readers do not announce it again.
    this.currentView.el.dataset.isGoing = "";
    this.fadeAnimation = fadeOut(this.el, FADE_DURATION_MS);
    if (this.fadeAnimation) this.fadeAnimation.onfinish = () => changeLayoutAndBlockTaps(() => this.reset());
    else this.reset();
  }

  /**
   * Removes a fading alert at once. Otherwise the next page would begin below it and then move up under the user's
   * finger.
   */
  finishFadeOut(): void {
    if (this.fadeAnimation) this.reset();
  }

  private cancelClosing(): void {
    clearTimeout(this.closeTimer);
    this.fadeAnimation?.cancel();
    this.fadeAnimation = undefined;
  }
}

/**
 * Opens the view's `<dialog role="dialog">` over the page. Escape, a click on the backdrop and elements with
 * `data-dismiss="modal"` close the dialog. With `data-backdrop="static"` only these elements close it.
 */
class ModalRegion extends Region {
  private dialog: HTMLDialogElement | undefined;
  /**
   * Closes the dialog when the browser's Back button leaves the page. A page that only saves its state in the URL keeps
   * its dialog.
   */
  private readonly closeOnBack = () => queueMicrotask(() => appRouter.hasUnhandledUrl() && this.reset());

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
    // Only closes the dialog if the mouse was also pressed outside. A user who selects text may release the mouse
    // there, and would lose the typed text.
    let hasPressedBackdrop = false;
    dialog.addEventListener("mousedown", (event) => {
      hasPressedBackdrop = event.target === dialog;
    });
    dialog.addEventListener("click", (event) => {
      const isBackdropClick = hasPressedBackdrop && event.target === dialog && !isStatic;
      const isDismissed = event.target instanceof Element && event.target.closest("[data-dismiss=modal]");
      if (isBackdropClick || isDismissed) this.reset();
    });
    dialog.addEventListener("keydown", (event) => {
      if (isStatic && event.key === "Escape") event.preventDefault();
    });
    dialog.addEventListener("close", () => {
      if (this.dialog === dialog) this.reset();
    });
    this.dialog = dialog;
    window.addEventListener("popstate", this.closeOnBack);
    showModalInVisibleArea(dialog);
    blockDoubleTap(dialog);
  }

  /** Closes the dialog before its element is removed, because only then does the browser return the focus. */
  private closeDialog(): void {
    const { dialog } = this;
    this.dialog = undefined;
    window.removeEventListener("popstate", this.closeOnBack);
    if (dialog?.open) dialog.close();
  }
}

/** Two regions share the page's main element. Each destroys the other's view before it shows its own. */
class MainRegion extends Region {
  sharedWith: Region | undefined;
  refresh?: PageRefreshMode | undefined;
  isAutoRefreshed?: boolean | undefined;

  override show(view: View, refresh?: PageRefreshMode, isAutoRefreshed?: boolean): this {
    this.resetSharedRegion();
    this.refresh = refresh;
    this.isAutoRefreshed = isAutoRefreshed;
    return super.show(view);
  }

  override reset(): this {
    super.reset();
    this.resetSharedRegion();
    return this;
  }

  protected override onShow({ placeholderKind }: View): void {
    if (!placeholderKind) blockDoubleTap(this.el, true);
  }

  private resetSharedRegion(): void {
    if (this.sharedWith?.currentView) this.sharedWith.reset();
  }
}

class SlideRegion extends MainRegion {
  protected override attach(view: View): void {
    const startOffset = window.KIV_regionDirectionReverse ? "-100%" : "100%";
    window.KIV_regionDirectionReverse = false;
    super.attach(view);
    const { el } = this;
    const slideAnimation = animate(
      view.el,
      [{ transform: `translateX(${startOffset})` }, { transform: "none" }],
      SLIDE_DURATION_MS,
    );
    if (!slideAnimation) return;
    // Hides the part of the view that is still outside. Otherwise the page would scroll sideways.
    el.style.overflowX = "clip";
    slideAnimation.onfinish = () => el.style.removeProperty("overflow-x");
  }
}

export function createRegions(KIV: Kiv): Regions {
  const mainRegion = new MainRegion("#main-region");
  const mainTransitionRegion = new SlideRegion("#main-region");
  mainRegion.sharedWith = mainTransitionRegion;
  mainTransitionRegion.sharedWith = mainRegion;
  const alertRegion = new AlertRegion("#alert-region", () => KIV.TM.scrollTo(0, 0));
  KIV.on("route:action", () => alertRegion.finishFadeOut());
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
