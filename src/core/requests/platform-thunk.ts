import { createAsyncThunk } from "@reduxjs/toolkit";
import type { Kiv } from "../kiv.ts";

/**
 * Creates an asynchronous action for a page's store that needs the application object: dispatch `action(KIV,
 * argument)`. The object itself is not stored in the action. Reducers match `action.pending`, `.fulfilled` and
 * `.rejected`.
 */
export function createPlatformThunk<Value, Argument>(
  type: string,
  run: (KIV: Kiv, argument: Argument, state: () => unknown) => Promise<Value>,
) {
  const createThunk = (KIV: Kiv) =>
    createAsyncThunk(
      type,
      (argument: Argument, { getState }): Promise<Value> =>
        run(KIV, argument, getState).catch((failure) => {
          // Throws an error without a message if the request was rejected without a reason. Otherwise the store would
          // use the message "Rejected".
          throw failure ?? new Error("");
        }),
    );
  const { pending, fulfilled, rejected } = createAsyncThunk<Value, Argument>(type, () => {
    throw new Error("This one only lends its types");
  });
  return Object.assign((KIV: Kiv, argument: Argument) => createThunk(KIV)(argument as never), {
    pending,
    fulfilled,
    rejected,
  });
}
