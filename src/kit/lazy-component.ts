import type { ComponentType } from "react";

export interface LazyComponentLoader<Props> {
  /** Undefined until the code has been loaded. */
  current?: ComponentType<Props>;
  load(): Promise<void>;
}

/** All loaders that have been created. Tests load their components in advance. */
export const lazyComponentLoaders = new Set<Pick<LazyComponentLoader<never>, "load">>();

/**
 * Creates a loader for a component whose code is loaded when the browser is idle, or when the component is needed. Use
 * this with `useLazyComponent` for parts that a page does not need at first, such as dialogs.
 */
export function createLazyComponentLoader<Props>(
  load: () => Promise<ComponentType<Props>>,
): LazyComponentLoader<Props> {
  let loadPromise: Promise<void> | undefined;
  const loader: LazyComponentLoader<Props> = {
    load() {
      loadPromise ??= load().then(
        (component) => {
          loader.current = component;
        },
        (failure) => {
          loadPromise = undefined;
          throw failure;
        },
      );
      return loadPromise;
    },
  };
  lazyComponentLoaders.add(loader);
  return loader;
}

/**
 * Loads code in advance when the browser is idle, or at once if the browser has no `requestIdleCallback`. Ignores
 * errors, because the code is loaded again when it is needed.
 */
export function loadWhenIdle(load: () => Promise<unknown> | undefined): void {
  const loadIgnoringErrors = () => void load()?.catch(() => {});
  if (window.requestIdleCallback) window.requestIdleCallback(loadIgnoringErrors);
  else loadIgnoringErrors();
}
