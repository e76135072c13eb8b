import type { Kiv } from "../core/kiv.ts";
import type { Position } from "../utilities/distance.ts";

/** Where the device is; nothing when it does not tell in time. `onFound` hears of it then, too, once it is allowed. */
export async function locateDevice(
  KIV: Kiv,
  options: PositionOptions & { timeout: number },
  onFound?: (position: Position) => void,
): Promise<Position | undefined> {
  if (KIV.config.isMobileApp()) await KIV.bridge.whenReady();
  return new Promise((resolve) => {
    // The browser counts only from the moment at which the person has allowed it, which may never come.
    const timer = setTimeout(() => resolve(undefined), options.timeout);
    const settle = (position?: Position) => {
      clearTimeout(timer);
      if (position) onFound?.(position);
      resolve(position);
    };
    if (!navigator.geolocation) {
      settle();
      return;
    }
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) => settle({ latitude, longitude }),
      () => settle(),
      options,
    );
  });
}
