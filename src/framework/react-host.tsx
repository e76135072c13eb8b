import type { Store } from "@reduxjs/toolkit";
import type { ReactNode } from "react";
import { createRoot, type Root } from "react-dom/client";
import { Provider } from "react-redux";
import { View } from "./view.ts";

export interface ReactHostOptions {
  tree: ReactNode;
  store?: Store;
  /** CSS custom properties for the component library, such as `--ui-color-primary`. */
  theme?: Record<`--${string}`, string>;
  className?: string;
  onShow?: () => void;
  onDestroy?: () => void;
}

/**
 * A view that contains React elements. They are mounted when the view is rendered, and unmounted when it is destroyed.
 */
export class ReactHost extends View {
  private root: Root | undefined;

  constructor(private readonly options: ReactHostOptions) {
    super({ className: options.className });
  }

  override onRender(): void {
    const { tree, store, theme } = this.options;
    for (const [name, value] of Object.entries(theme ?? {})) this.el.style.setProperty(name, value);
    this.root ??= createRoot(this.el);
    this.root.render(store ? <Provider store={store}>{tree}</Provider> : tree);
  }

  override onShow(): void {
    this.options.onShow?.();
  }

  override onDestroy(): void {
    this.root?.unmount();
    this.options.onDestroy?.();
  }
}
