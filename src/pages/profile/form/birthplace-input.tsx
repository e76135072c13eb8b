/*
 * Offers city suggestions for a birthplace through the browser's own `datalist`. Typed text goes
 * two ways: to the form by `onChange`, and into `searchText`, which drives the search in
 * `useCitySuggestions`. The hook waits for a pause in typing, asks the platform and keeps the
 * cities found for the list.
 */
import { useEffect, useId, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { getResponseItems, type ResponseList } from "../../../core/platform-data.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { FieldFrame } from "./field-frame.tsx";
import type { FormField, FormValue } from "./types.ts";

interface BirthplaceInputProps {
  field: FormField;
  value: FormValue;
  error?: string;
  onChange(value: string): void;
}

/**
 * Each change restarts this wait, so fast typing leads to one request instead of one per letter.
 */
const SEARCH_DELAY_MS = 500;
const MIN_SEARCH_LENGTH = 3;
const MAX_CITIES = 50;

async function searchCities(KIV: Kiv, textToSearch: string): Promise<string[]> {
  const response = await KIV.ajaxRest<ResponseList<{ description: string }>>({
    searchPath: "cities",
    querystring: { textToSearch, country: KIV.config.getInstanceConfig("country") },
    ajax: { options: { method: "GET" } },
    bypassCheckResponse: true,
  });
  // The limit is applied to the answer, not to the request, and keeps the list short enough for
  // the browser to show.
  return getResponseItems(response.return)
    .slice(0, MAX_CITIES)
    .map(({ description }) => description);
}

/** Searches cities that match the typed text. Shows no suggestions if the request fails. */
function useCitySuggestions(searchText: string) {
  const KIV = useKiv();
  const [cities, setCities] = useState<string[]>([]);
  const [isSearching, setIsSearching] = useState(false);
  const isEnabled = !empty(KIV.config.get("instance")?.useWorldCities);
  // Choosing a suggestion changes the input just as typing does. Text that equals a listed city
  // counts as chosen and starts no further search.
  const isSelected = cities.includes(searchText);
  useEffect(() => {
    // Spaces around the text do not count: "Ro " has two letters and is not searched, "Rom" is.
    // The cities found before stay in the list.
    if (!isEnabled || isSelected || searchText.trim().length < MIN_SEARCH_LENGTH) return;
    let isLatest = true;
    const timer = setTimeout(async () => {
      setIsSearching(true);
      const foundCities = await searchCities(KIV, searchText).catch(() => []);
      // If "Roma" is typed while "Rom" is still being searched, the cleanup has marked the older
      // search as outdated, and its late answer must not replace the newer one.
      if (!isLatest) return;
      setCities(foundCities);
      setIsSearching(false);
    }, SEARCH_DELAY_MS);
    return () => {
      isLatest = false;
      // An outdated search returns before it resets this itself, so without this line the hint
      // could stay after the text has become too short.
      setIsSearching(false);
      clearTimeout(timer);
    };
  }, [KIV, isEnabled, isSelected, searchText]);
  return { cities, isSearching };
}

/** A text field with suggestions. Users can type any place, because the list is not complete. */
export function BirthplaceInput({ field, value, error, onChange }: BirthplaceInputProps) {
  // Starts empty instead of with the saved value, so that opening the form does not search for a
  // place already entered.
  const [searchText, setSearchText] = useState("");
  const { cities, isSearching } = useCitySuggestions(searchText);
  const listId = useId();
  const handleChange = (text: string) => {
    setSearchText(text);
    onChange(text);
  };
  return (
    <FieldFrame {...field} error={error}>
      {({ describedBy, ...attributes }) => (
        <>
          <input
            {...attributes}
            className="qv-input"
            type="text"
            autoComplete="off"
            list={listId}
            disabled={field.isLocked}
            value={String(value)}
            onChange={(event) => handleChange(event.target.value)}
            aria-describedby={describedBy}
          />
          <datalist id={listId}>
            {cities.map((city) => (
              <option key={city} value={city} />
            ))}
          </datalist>
          {isSearching && (
            <span className="qv-profile__hint" role="status">
              {t("Searching")} …
            </span>
          )}
        </>
      )}
    </FieldFrame>
  );
}
