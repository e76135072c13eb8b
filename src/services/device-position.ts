import type { Kiv } from "../core/kiv.ts";
import type { Position } from "../utilities/distance.ts";

/**
 * Returns the device's position, or undefined after the timeout. `onFound` also receives a position that arrives later,
 * for example because the user was slow to allow it.
 */
export async function locateDevice(
  KIV: Kiv,
  options: PositionOptions & { timeout: number },
  onFound?: (position: Position) => void,
): Promise<Position | undefined> {
  if (KIV.config.isMobileApp()) await KIV.bridge.whenReady();
  return new Promise((resolve) => {
    // Needs its own timer, because the browser's timeout only starts when the user has allowed access to the position.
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
