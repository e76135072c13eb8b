/*
 * Checks that StoreFactory accepts a map of reducers as well as a single one, and that thunks and
 * listeners work in the store it returns.
 */
import { createAction, createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { expect, it } from "vitest";
import { StoreFactory, StoreListeners } from "./store-factory.ts";

const placesSlice = createSlice({
  name: "places",
  initialState: { names: ["none"] },
  reducers: { arrived: (_, { payload }: PayloadAction<string[]>) => ({ names: payload }) },
});
const userSlice = createSlice({ name: "user", initialState: { id: 0 }, reducers: {} });
type State = { places: { names: string[] }; user: { id: number } };

it("starts slices from the given state or their initial value, and runs asynchronous actions and listeners", async () => {
  // `places` is left out of the given state, so its reducer is first called with undefined and
  // supplies ["none"].
  const store = StoreFactory<State>({ user: { id: 7 } }, { places: placesSlice.reducer, user: userSlice.reducer }, [
    StoreListeners.middleware,
  ]);
  expect(store.getState()).toEqual({ places: { names: ["none"] }, user: { id: 7 } });

  const reload = createAction("reload");
  // No slice handles `reload` itself. The listener turns it into `arrived`, which puts "Centre"
  // into the state.
  StoreListeners.startListening({
    actionCreator: reload,
    effect: (_, { dispatch }) => void dispatch(placesSlice.actions.arrived(["Centre"])),
  });
  const load = (): ThunkAction<Promise<string[]>, State, unknown, UnknownAction> => async (dispatch, getState) => {
    dispatch(reload());
    await Promise.resolve();
    return getState().places.names;
  };
  // The thunk reads the names after its own dispatch, so it returns "Centre" only if the listener
  // has run in this store.
  expect(await store.dispatch(load())).toEqual(["Centre"]);
});

it("takes one reducer for the whole state", () => {
  const store = StoreFactory({ id: 3 }, userSlice.reducer);
  expect(store.getState().id).toBe(3);
});
