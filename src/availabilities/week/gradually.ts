import { useDeferredValue } from "react";

/** The first rows at once, and the others while the patient already reads and chooses. */
export const useGradually = <Row>(rows: readonly Row[], first: number): readonly Row[] =>
  useDeferredValue(rows, rows.slice(0, first));
