import {
  type ListPartView,
  setListPartView,
  useAvailabilities,
  useAvailabilitiesDispatch,
} from "../../../scheduling/store/index.ts";

const COLLAPSED_VIEW: ListPartView = { isExpanded: false };

/**
 * Returns how a part of the list is shown, for example whether it is expanded, and a function to change this. The part
 * looks the same when the user returns from the summary.
 */
export function useListPartView(partKey: string): [ListPartView, (partView: ListPartView) => void] {
  const dispatch = useAvailabilitiesDispatch();
  const partView = useAvailabilities((state) => state.partViews[partKey]) ?? COLLAPSED_VIEW;
  return [partView, (next) => void dispatch(setListPartView(partKey, next))];
}
