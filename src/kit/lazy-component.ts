import type { ComponentType } from "react";

export interface LazyComponent<Props> {
  /** Undefined until the code has been loaded. */
  current?: ComponentType<Props>;
  load(): Promise<void>;
}

/** All lazy components that have been created. Tests load them in advance. */
export const lazyComponents = new Set<Pick<LazyComponent<never>, "load">>();

/**
 * Creates a component whose code is loaded when the browser is idle, or when the component is needed. Use this for
 * parts that a page does not need at first, such as dialogs.
 */
export function createLazyComponent<Props>(load: () => Promise<ComponentType<Props>>): LazyComponent<Props> {
  let loadPromise: Promise<void> | undefined;
  const lazyComponent: LazyComponent<Props> = {
    load() {
      loadPromise ??= load().then(
        (component) => {
          lazyComponent.current = component;
        },
        (failure) => {
          loadPromise = undefined;
          throw failure;
        },
      );
      return loadPromise;
    },
  };
  lazyComponents.add(lazyComponent);
  return lazyComponent;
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
