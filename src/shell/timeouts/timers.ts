import { formatTwoDigits } from "../../utilities/numbers.ts";

/**
 * Longest time between two checks of the clock. A sleeping device delays its timers, so one long timer would run too
 * late.
 */
const MAX_TIME_BETWEEN_CHECKS_MS = 30_000;

/** Runs the action at a timestamp (ms), or at once if it has passed. Returns a function that cancels it. */
export function scheduleAt(timestamp: number, action: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  const setNextTimer = () => {
    const remainingMs = Math.max(0, timestamp - Date.now());
    timer = setTimeout(
      remainingMs > MAX_TIME_BETWEEN_CHECKS_MS ? setNextTimer : action,
      Math.min(remainingMs, MAX_TIME_BETWEEN_CHECKS_MS),
    );
  };
  setNextTimer();
  return () => clearTimeout(timer);
}

/**
 * Calls `onTick` four times a second with the seconds left until `end` (ms). Returns a function that stops the
 * countdown.
 */
export function startCountdown(end: number, onTick: (seconds: number) => void): () => void {
  const updateSeconds = () => onTick(Math.max(0, Math.round((end - Date.now()) / 1000)));
  updateSeconds();
  const timer = setInterval(updateSeconds, 250);
  return () => clearInterval(timer);
}

export const formatMinutesAndSeconds = (seconds: number): string =>
  `${formatTwoDigits(Math.floor(seconds / 60))}:${formatTwoDigits(seconds % 60)}`;
