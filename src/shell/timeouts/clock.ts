import { twoDigits } from "../../utilities/numbers.ts";

/** A device that sleeps holds its timers up, so the clock is looked at again after at most this time. */
const LOOK_AGAIN = 30_000;

/** Runs the action at that moment, or at once when it has passed. Answers how to call it off. */
export function runAt(moment: number, action: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const wait = () => {
    const left = Math.max(0, moment - Date.now());
    timer = setTimeout(left > LOOK_AGAIN ? wait : action, Math.min(left, LOOK_AGAIN));
  };
  wait();
  return () => clearTimeout(timer);
}

/** Tells the seconds left until then, again and again, until it is stopped. */
export function countDown(end: number, tell: (seconds: number) => void): () => void {
  const tick = () => tell(Math.max(0, Math.round((end - Date.now()) / 1000)));
  tick();
  const timer = setInterval(tick, 250);
  return () => clearInterval(timer);
}

export const clockText = (seconds: number): string =>
  `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
