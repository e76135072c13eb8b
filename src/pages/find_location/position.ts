import type { Position } from "../../utilities/distance.ts";
import { round } from "../../utilities/numbers.ts";

const PATIENCE = 10_000;

/** Where the device is, to about a hundred metres; nothing when it does not tell in time. */
export function locateUser(): Promise<Position | undefined> {
  return new Promise((resolve) => {
    // The browser counts only from the moment at which the person has allowed it, which may never come.
    const timer = setTimeout(() => resolve(undefined), PATIENCE);
    const settle = (position?: Position) => {
      clearTimeout(timer);
      resolve(position);
    };
    if (!navigator.geolocation) {
      settle();
      return;
    }
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => settle({ latitude: round(coords.latitude, 3), longitude: round(coords.longitude, 3) }),
      () => settle(),
      { timeout: PATIENCE },
    );
  });
}
