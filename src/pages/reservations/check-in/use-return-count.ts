import { useState } from "react";
import { useAppEvent } from "../../../kit/use-app-event.ts";

/**
 * Counts how often the user has returned to the open page, for example from the device's settings. The page then checks
 * the time and location again.
 */
export function useReturnCount(): number {
  const [returnCount, setReturnCount] = useState(0);
  useAppEvent("app:seen", () => setReturnCount((previousCount) => previousCount + 1));
  return returnCount;
}
