import type { ComponentType } from "react";

export interface LatePart<Props> {
  /** The component, once its code is there. */
  current?: ComponentType<Props>;
  load(): Promise<void>;
}

/** All parts that the loaded code may need. */
export const lateParts = new Set<Pick<LatePart<never>, "load">>();

/**
 * A part of a control that is seen only after a tap. Its code comes when the device has nothing else to do, or with the
 * tap when that is earlier.
 */
export function latePart<Props>(load: () => Promise<ComponentType<Props>>): LatePart<Props> {
  let loading: Promise<void> | undefined;
  const part: LatePart<Props> = {
    load() {
      loading ??= load().then(
        (component) => {
          part.current = component;
        },
        (failure) => {
          loading = undefined;
          throw failure;
        },
      );
      return loading;
    },
  };
  lateParts.add(part);
  return part;
}

/** Fetches what is probably wanted next. What does not come now is asked for again when it is wanted. */
export function loadWhenIdle(load: () => Promise<unknown> | undefined): void {
  const loadQuietly = () => void load()?.catch(() => {});
  if (window.requestIdleCallback) window.requestIdleCallback(loadQuietly);
  else loadQuietly();
}
