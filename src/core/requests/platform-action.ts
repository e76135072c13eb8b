import { createAsyncThunk } from "@reduxjs/toolkit";
import type { Kiv } from "../kiv.ts";

/**
 * An asynchronous action of a page's store that needs the application object: dispatch `action(KIV, argument)`. The
 * object itself stays out of the store's actions. Reducers match `action.pending`, `.fulfilled` and `.rejected`.
 */
export function platformAction<Value, Argument>(
  type: string,
  run: (KIV: Kiv, argument: Argument, state: () => unknown) => Promise<Value>,
) {
  const bind = (KIV: Kiv) =>
    createAsyncThunk(
      type,
      (argument: Argument, { getState }): Promise<Value> =>
        run(KIV, argument, getState).catch((failure) => {
          // Of a failure without a word the store would make the text "Rejected".
          throw failure ?? new Error("");
        }),
    );
  const { pending, fulfilled, rejected } = createAsyncThunk<Value, Argument>(type, () => {
    throw new Error("This one only lends its types");
  });
  return Object.assign((KIV: Kiv, argument: Argument) => bind(KIV)(argument as never), {
    pending,
    fulfilled,
    rejected,
  });
}
