import type { Kiv } from "../core/kiv.ts";
import type { Position } from "../utilities/distance.ts";

/**
 * Returns the device's position, or undefined if it is unavailable or the timeout is over. `onFound` also receives a
 * position that arrives after the timeout, for example because the user was slow to allow access.
 */
export async function locateDevice(
  KIV: Kiv,
  options: PositionOptions & { timeout: number },
  onFound?: (position: Position) => void,
): Promise<Position | undefined> {
  if (KIV.config.isMobileApp()) await KIV.bridge.whenReady();
  return new Promise((resolve) => {
    // Uses a timer in addition to the browser's timeout, which only starts when the user has allowed access to the
    // position.
    const timer = setTimeout(() => resolve(undefined), options.timeout);
    const finish = (position?: Position) => {
      clearTimeout(timer);
      if (position) onFound?.(position);
      resolve(position);
    };
    if (!navigator.geolocation) {
      finish();
      return;
    }
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) => finish({ latitude, longitude }),
      () => finish(),
      options,
    );
  });
}
