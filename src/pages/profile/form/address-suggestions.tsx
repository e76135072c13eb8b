import { useEffect, useRef } from "react";
import { loadGooglePlacesAPI } from "../../../core/config/maps-script.ts";
import { useKiv } from "../../../kit/index.ts";
import { addressOf } from "./address.ts";
import type { FormField, FormValues } from "./types.ts";

interface AddressSuggestionsProps {
  fields: readonly FormField[];
  onChoose(values: FormValues): void;
}

/** Offers whole addresses below the street's field, where the clinic uses the maps service. Typing works without it. */
export function AddressSuggestions({ fields, onChoose }: AddressSuggestionsProps) {
  const KIV = useKiv();
  const latest = useRef({ fields, onChoose });
  latest.current = { fields, onChoose };
  const isOffered = KIV.config.isSettingOn("enablesAddressAutocomplete");
  const street = fields.find(({ name }) => name === "address");
  const isOpen = isOffered && street !== undefined && !street.isLocked;
  useEffect(() => {
    if (!isOpen) return;
    let isHere = true;
    loadGooglePlacesAPI(KIV, String(KIV.config.get("lang")))
      .then(() => {
        const input = document.querySelector<HTMLInputElement>('#profileForm input[name="address"]');
        if (!isHere || !input) return;
        KIV.DM.startGoogleAutocomplete(input.id, (isMissing, place) => {
          if (isMissing || !place) return;
          const prefix = KIV.config.getInstanceConfig("defaultPrefix");
          latest.current.onChoose(addressOf(place, latest.current.fields, prefix));
        });
      })
      .catch(KIV.log);
    return () => {
      isHere = false;
    };
  }, [KIV, isOpen]);
  return null;
}
