import { useEffect, useEffectEvent } from "react";
import type { KivEventMap } from "../core/kiv.ts";
import type { RefreshFunction } from "../core/page/page-refresh.ts";
import { useKiv } from "./kiv-context.ts";

/** Listens to an event of the application object while the component is mounted. */
export function useAppEvent<Name extends keyof KivEventMap>(
  name: Name,
  handler: (...args: KivEventMap[Name]) => void,
): void {
  const KIV = useKiv();
  const handleEvent = useEffectEvent(handler);
  useEffect(() => {
    const listener = (...args: KivEventMap[Name]) => handleEvent(...args);
    KIV.on(name, listener);
    return () => void KIV.off(name, listener);
  }, [KIV, name]);
}

/**
 * Calls `refresh` at each auto-refresh while the component is mounted, for data that the page's own refresh does not
 * fetch.
 */
export function usePartRefresh(refresh: RefreshFunction): void {
  const KIV = useKiv();
  const runRefresh = useEffectEvent(refresh);
  useEffect(() => {
    const partRefresh: RefreshFunction = (isLatest) => runRefresh(isLatest);
    KIV.partRefreshes.add(partRefresh);
    return () => void KIV.partRefreshes.delete(partRefresh);
  }, [KIV]);
}
