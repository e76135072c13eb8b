import type { AlertOptions } from "../../core/commands.ts";
import { fadeIn, fadeOut, Region, type View } from "../../screen/index.ts";

const FADE_MS = 600;
const SHOWN_MS = 5000;

/** Notices beside the criteria. They go by themselves, but for those that keep the patient from going on. */
export class SearchAlertRegion extends Region {
  private closeTimer: ReturnType<typeof setTimeout> | undefined;
  private fading: Animation | undefined;

  override show(view: View): this {
    this.cancelClosing();
    return super.show(view);
  }

  override reset(): this {
    this.cancelClosing();
    return super.reset();
  }

  protected override onShow(view: View): void {
    view.on("search:alert:close", () => this.closeAlert());
    // The alert itself knows the page's own alert region only.
    view.find(".js-alert-close")?.addEventListener("click", () => this.closeAlert());
    fadeIn(this.el, FADE_MS);
    const { model } = view as View & { model?: AlertOptions };
    if (model?.type !== "danger") this.closeTimer = setTimeout(() => this.closeAlert(), SHOWN_MS);
  }

  closeAlert(): void {
    this.cancelClosing();
    if (!this.currentView) return;
    this.fading = fadeOut(this.el, FADE_MS);
    if (this.fading) this.fading.onfinish = () => this.reset();
    else this.reset();
  }

  private cancelClosing(): void {
    clearTimeout(this.closeTimer);
    this.fading?.cancel();
    this.fading = undefined;
  }
}
