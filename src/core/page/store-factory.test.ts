import { createAction, createSlice, type PayloadAction, type ThunkAction, type UnknownAction } from "@reduxjs/toolkit";
import { expect, it } from "vitest";
import { StoreFactory, StoreListeners } from "./store-factory.ts";

const places = createSlice({
  name: "places",
  initialState: { names: ["none"] },
  reducers: { arrived: (_, { payload }: PayloadAction<string[]>) => ({ names: payload }) },
});
const user = createSlice({ name: "user", initialState: { id: 0 }, reducers: {} });
type State = { places: { names: string[] }; user: { id: number } };

it("starts slices from the given state or their initial value, and runs asynchronous actions and listeners", async () => {
  const store = StoreFactory<State>({ user: { id: 7 } }, { places: places.reducer, user: user.reducer }, [
    StoreListeners.middleware,
  ]);
  expect(store.getState()).toEqual({ places: { names: ["none"] }, user: { id: 7 } });

  const reload = createAction("reload");
  StoreListeners.startListening({
    actionCreator: reload,
    effect: (_, { dispatch }) => void dispatch(places.actions.arrived(["Centre"])),
  });
  const load = (): ThunkAction<Promise<string[]>, State, unknown, UnknownAction> => async (dispatch, getState) => {
    dispatch(reload());
    await Promise.resolve();
    return getState().places.names;
  };
  expect(await store.dispatch(load())).toEqual(["Centre"]);
});

it("takes one reducer for the whole state", () => {
  const store = StoreFactory({ id: 3 }, user.reducer);
  expect(store.getState().id).toBe(3);
});
