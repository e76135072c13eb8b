import { useEffect, useState } from "react";

/**
 * How often the person has come back to the open page: from the device's settings, or hours later at the clinic. What
 * depends on the time and the place is then looked at again.
 */
export function useReturns(): number {
  const [returns, setReturns] = useState(0);
  useEffect(() => {
    const count = () => document.visibilityState === "visible" && setReturns((before) => before + 1);
    document.addEventListener("visibilitychange", count);
    return () => document.removeEventListener("visibilitychange", count);
  }, []);
  return returns;
}
