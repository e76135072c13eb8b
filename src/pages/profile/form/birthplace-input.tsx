import { useEffect, useId, useState } from "react";
import { itemsOf, type ListReturn } from "../../../core/envelope.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { FieldFrame } from "./field-frame.tsx";
import type { FormField, FormValue } from "./types.ts";

interface BirthplaceInputProps {
  field: FormField;
  value: FormValue;
  error?: string;
  onChange(value: string): void;
}

const DELAY = 500;
const LEAST_LETTERS = 3;
const MOST_CITIES = 50;

async function findCities(KIV: Kiv, textToSearch: string): Promise<string[]> {
  const answer = await KIV.ajaxRest<ListReturn<{ description: string }>>({
    searchPath: "cities",
    querystring: { textToSearch, country: KIV.config.getInstanceConfig("country") },
    ajax: { options: { method: "GET" } },
    bypassCheckResponse: true,
  });
  return itemsOf(answer.return)
    .slice(0, MOST_CITIES)
    .map(({ description }) => description);
}

/** Names of cities that fit what is typed. Without an answer the person types on. */
function useCities(typed: string) {
  const KIV = useKiv();
  const [cities, setCities] = useState<string[]>([]);
  const [isSearching, setSearching] = useState(false);
  const isOffered = !empty(KIV.config.get("instance")?.useWorldCities);
  const isChosen = cities.includes(typed);
  useEffect(() => {
    if (!isOffered || isChosen || typed.trim().length < LEAST_LETTERS) return;
    let isLatest = true;
    const timer = setTimeout(async () => {
      setSearching(true);
      const found = await findCities(KIV, typed).catch(() => []);
      if (!isLatest) return;
      setCities(found);
      setSearching(false);
    }, DELAY);
    return () => {
      isLatest = false;
      setSearching(false);
      clearTimeout(timer);
    };
  }, [KIV, isOffered, isChosen, typed]);
  return { cities, isSearching };
}

/** Free text with suggestions, as not everybody was born in a place that the list knows. */
export function BirthplaceInput({ field, value, error, onChange }: BirthplaceInputProps) {
  const [typed, setTyped] = useState("");
  const { cities, isSearching } = useCities(typed);
  const listId = useId();
  const change = (text: string) => {
    setTyped(text);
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
            onChange={(event) => change(event.target.value)}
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
