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

/** Effects that pages register when they load; a store runs them when it is made with the `middleware`. */
export const StoreListeners = createListenerMiddleware();

export interface PageStore<State> extends Omit<Store<State>, "dispatch"> {
  dispatch: ThunkDispatch<State, unknown, UnknownAction>;
}

/**
 * A page's store. A slice that the given state lacks starts from its own initial value; actions may be functions of
 * dispatch and state.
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
    // Slices hold files and dates, and the checks would walk thousands of slots on every action.
    middleware: (standard) => standard({ serializableCheck: false, immutableCheck: false }).prepend(...middlewares),
  });
}
