import { createContext, useContext } from "react";
import { useSelector } from "react-redux";
import type { Search } from "./create-search.ts";
import type { CriteriaSearchState } from "./search-state.ts";

const SearchContext = createContext<Search | undefined>(undefined);

export const SearchProvider = SearchContext.Provider;

/** Returns the current search. Most functions of this folder take it as their first argument. */
export function useSearch(): Search {
  const search = useContext(SearchContext);
  if (!search) throw new Error("There is no search around this component");
  return search;
}

/** Returns a part of the search's state. The component renders again when that part changes. */
export const useSearchState = useSelector.withTypes<CriteriaSearchState>();
