import {
  combineReducers,
  configureStore,
  createListenerMiddleware,
  type Middleware,
  type Reducer,
  type ReducersMapObject,
  type Store,
  type ThunkDispatch,
  type UnknownAction,
} from "@reduxjs/toolkit";

/** Side effects that pages register when they load. They run in stores that were created with this `middleware`. */
export const StoreListeners = createListenerMiddleware();

export interface PageStore<State> extends Omit<Store<State>, "dispatch"> {
  dispatch: ThunkDispatch<State, unknown, UnknownAction>;
}

/**
 * Creates a page's store. Slices that are missing in `state` start from their own initial value. Actions can also be
 * thunks.
 */
export function StoreFactory<State extends object>(
  state: NoInfer<Partial<State>> | undefined,
  reducers: Reducer<State> | ReducersMapObject<State>,
  middlewares: readonly Middleware[] = [],
): PageStore<State> {
  const reducer = typeof reducers === "function" ? reducers : (combineReducers(reducers) as unknown as Reducer<State>);
  return configureStore({
    reducer,
    preloadedState: state as State | undefined,
    // Turns off the checks of the state. Slices contain files and dates, which are not serializable, and the checks
    // would walk through thousands of slots on every action.
    middleware: (getDefaultMiddleware) =>
      getDefaultMiddleware({ serializableCheck: false, immutableCheck: false }).prepend(...middlewares),
  });
}
