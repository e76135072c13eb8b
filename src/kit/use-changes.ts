import { useReducer } from "react";
import { useAppEvent } from "./use-app-event.ts";

/** Draws the component again whenever the outcome of a change has become open, or known. */
export function useChanges(): void {
  const [, draw] = useReducer((turn: number) => turn + 1, 0);
  useAppEvent("change:state", draw);
}

/** The same whenever the own details or the family have changed, which another device may have done. */
export function useOwnDetails(): void {
  const [, draw] = useReducer((turn: number) => turn + 1, 0);
  useAppEvent("data:changed", (data) => void (data === "family" && draw()));
}
