import { useContext, useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { t } from "../translations/translator.ts";
import { KivContext } from "./kiv-context.ts";
import { type LazyComponentLoader, loadWhenIdle } from "./lazy-component.ts";

/** Delay before lazy components are preloaded, so that the page's own requests come first. */
const PRELOAD_DELAY_MS = 3000;

type AnyLazyComponentLoader = Pick<LazyComponentLoader<never>, "load"> & { current?: unknown };

function schedulePreload({ current, load }: AnyLazyComponentLoader): () => void {
  const timer = current ? undefined : setTimeout(loadWhenIdle, PRELOAD_DELAY_MS, load);
  return () => clearTimeout(timer);
}

/** Returns the component once its code has been loaded. If it is needed and cannot be loaded, shows an alert. */
export function useLazyComponent<Lazy extends AnyLazyComponentLoader>(
  loader: Lazy,
  isNeeded: boolean,
  onFailure?: () => void,
): Lazy["current"] {
  const KIV = useContext(KivContext);
  const [, rerender] = useState(0);
  useEffect(() => schedulePreload(loader), [loader]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only when `isNeeded` changes
  useEffect(() => {
    if (!isNeeded || loader.current) return;
    let isMounted = true;
    (KIV ? KIV.retryLoad(loader.load) : loader.load()).then(
      // Renders one component at a time, because two dialogs that open together would block each other.
      () => isMounted && flushSync(() => rerender((count) => count + 1)),
      () => {
        if (!isMounted) return;
        KIV?.execute("KIV:alert:danger", { msg: t("Page Failed Text"), showReloadPage: true });
        onFailure?.();
      },
    );
    return () => {
      isMounted = false;
    };
  }, [loader, isNeeded]);
  return loader.current;
}
