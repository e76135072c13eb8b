import { useEffect, useEffectEvent } from "react";
import type { AppEvents } from "../core/kiv.ts";
import type { Reading } from "../core/page/readings.ts";
import { useKiv } from "./kiv-context.ts";

/** Follows an event of the application object for as long as the component stands. */
export function useAppEvent<Name extends keyof AppEvents>(
  name: Name,
  handler: (...args: AppEvents[Name]) => void,
): void {
  const KIV = useKiv();
  const handle = useEffectEvent(handler);
  useEffect(() => {
    const follow = (...args: AppEvents[Name]) => handle(...args);
    KIV.on(name, follow);
    return () => void KIV.off(name, follow);
  }, [KIV, name]);
}

/** How a part of a page is read anew, which belongs to no page's own reading. */
export function useReading(reading: Reading): void {
  const KIV = useKiv();
  const read = useEffectEvent(reading);
  useEffect(() => {
    const readAgain: Reading = (isLatest) => read(isLatest);
    KIV.readings.add(readAgain);
    return () => void KIV.readings.delete(readAgain);
  }, [KIV]);
}
