import { useReducer } from "react";
import { useAppEvent } from "./use-app-event.ts";

/** Renders the component again when a change becomes pending, or when its result is known. */
export function useRerenderOnPendingChange(): void {
  const [, rerender] = useReducer((count: number) => count + 1, 0);
  useAppEvent("change:state", rerender);
}

/**
 * Renders the component again when the user's own details or family members have changed, perhaps on another device.
 */
export function useRerenderOnFamilyChange(): void {
  const [, rerender] = useReducer((count: number) => count + 1, 0);
  useAppEvent("data:changed", (data) => void (data === "family" && rerender()));
}
