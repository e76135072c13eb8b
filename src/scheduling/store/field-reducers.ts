import { createAction, type UnknownAction } from "@reduxjs/toolkit";

/**
 * A reducer for one field of the store. It replaces the field and does not use Immer, which would walk through
 * thousands of slots.
 */
export type FieldReducer<Value> = (value: Value | undefined, action: UnknownAction) => Value;

/** Creates the reducer and the action of a field that is always replaced as a whole. */
export function createValueField<Value>(name: string, initial: Value) {
  const set = createAction(`${name}/set`, (payload: Value) => ({ payload }));
  const reducer: FieldReducer<Value> = (value = initial, action) => (set.match(action) ? action.payload : value);
  return { set, reducer };
}

/**
 * Creates the reducer and the action of a field that contains an object. The action replaces single members of the
 * object.
 */
export function createRecordField<Value extends object>(name: string, initial: Value) {
  const change = createAction(`${name}/change`, (payload: Partial<Value>) => ({ payload }));
  const reducer: FieldReducer<Value> = (value = initial, action) =>
    change.match(action) ? { ...value, ...action.payload } : value;
  return { change, reducer };
}
