import { createContext, useContext } from "react";
import { useSelector } from "react-redux";
import type { Search } from "./search.ts";
import type { CriteriaSearchState } from "./state.ts";

const SearchContext = createContext<Search | undefined>(undefined);

export const SearchProvider = SearchContext.Provider;

/** The running search, which the steps take as their first argument. */
export function useSearch(): Search {
  const search = useContext(SearchContext);
  if (!search) throw new Error("There is no search around this component");
  return search;
}

/** A part of the page's state; the component draws again when it changes. */
export const useSearchState = useSelector.withTypes<CriteriaSearchState>();
