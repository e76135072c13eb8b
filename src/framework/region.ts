import type { View } from "./view.ts";

/** An element of the page that shows one view at a time. Destroys the previous view. */
export class Region {
  currentView: View | undefined;

  constructor(readonly selector: string) {}

  /** The region's element. Throws if the page does not contain it. */
  get el(): HTMLElement {
    const element = document.querySelector<HTMLElement>(this.selector);
    if (!element) throw new Error(`The page has no element ${this.selector}`);
    return element;
  }

  show(view: View): this {
    if (this.currentView !== view) this.currentView?.destroy();
    this.currentView = view;
    view.render();
    this.attach(view);
    view.show();
    this.onShow(view);
    return this;
  }

  reset(): this {
    this.currentView?.destroy();
    this.currentView = undefined;
    document.querySelector(this.selector)?.replaceChildren();
    return this;
  }

  protected attach(view: View): void {
    this.el.replaceChildren(view.el);
  }

  protected onShow(_view: View): void {}
}

/** Starts an animation. Returns undefined if the browser does not support it or the user prefers reduced motion. */
export function animate(element: HTMLElement, frames: Keyframe[], duration: number): Animation | undefined {
  if (!element.animate || window.matchMedia?.("(prefers-reduced-motion: reduce)").matches) return undefined;
  return element.animate(frames, { duration, easing: "ease" });
}

export const fadeIn = (element: HTMLElement, duration: number) =>
  animate(element, [{ opacity: 0 }, { opacity: 1 }], duration);

export const fadeOut = (element: HTMLElement, duration: number) =>
  animate(element, [{ opacity: 1 }, { opacity: 0 }], duration);
