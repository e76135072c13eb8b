import { createAction, type UnknownAction } from "@reduxjs/toolkit";

/**
 * Fields of the store are replaced, never changed in place: the helper that would allow that walks through everything
 * that is stored, and a search brings thousands of slots.
 */
export type FieldReducer<Value> = (value: Value | undefined, action: UnknownAction) => Value;

/** A field that is replaced as a whole. */
export function valueField<Value>(name: string, initial: Value) {
  const set = createAction(`${name}/set`, (payload: Value) => ({ payload }));
  const reducer: FieldReducer<Value> = (value = initial, action) => (set.match(action) ? action.payload : value);
  return { set, reducer };
}

/** A record of which some members are replaced at a time. */
export function recordField<Value extends object>(name: string, initial: Value) {
  const change = createAction(`${name}/change`, (payload: Partial<Value>) => ({ payload }));
  const reducer: FieldReducer<Value> = (value = initial, action) =>
    change.match(action) ? { ...value, ...action.payload } : value;
  return { change, reducer };
}
