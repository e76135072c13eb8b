import {
  type ListPartView,
  setListPartView,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../scheduling/store/index.ts";

const COLLAPSED: ListPartView = { isExpanded: false };

/**
 * Returns which part of the list the user has expanded, and a function to change it. It is still expanded when the user
 * returns from the summary.
 */
export function usePartView(partKey: string): [ListPartView, (partView: ListPartView) => void] {
  const dispatch = useAvailabilitiesDispatch();
  const partView = useAvailabilities((state) => state.partViews[partKey]) ?? COLLAPSED;
  return [partView, (next) => void dispatch(setListPartView(partKey, next))];
}
