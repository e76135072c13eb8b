import { useEffect, useReducer } from "react";
import { useKiv } from "./kiv-context.ts";

/** Draws the component again whenever the outcome of a change has become open, or known. */
export function useChanges(): void {
  const KIV = useKiv();
  const [, draw] = useReducer((turn: number) => turn + 1, 0);
  useEffect(() => {
    KIV.on("change:state", draw);
    return () => void KIV.off("change:state", draw);
  }, [KIV]);
}
