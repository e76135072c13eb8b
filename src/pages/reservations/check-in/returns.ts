import { useState } from "react";
import { useAppEvent } from "../../../kit/use-app-event.ts";

/**
 * How often the person has come back to the open page: from the device's settings, or hours later at the clinic. What
 * depends on the time and the place is then looked at again.
 */
export function useReturns(): number {
  const [returns, setReturns] = useState(0);
  useAppEvent("app:seen", () => setReturns((before) => before + 1));
  return returns;
}
