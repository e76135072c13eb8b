/*
 * Connects Google's address autocomplete to the form's street input and renders nothing itself.
 * Once the script has loaded, the effect looks up the input in the document and starts the
 * autocomplete on it. A chosen place goes through `parseAddress` and reaches the form by
 * `onChoose`.
 */
import { useEffect, useRef } from "react";
import { loadGooglePlacesAPI } from "../../../core/config/maps-script.ts";
import { useKiv } from "../../../kit/index.ts";
import { parseAddress } from "./parse-address.ts";
import type { FormField, FormValues } from "./types.ts";

interface AddressSuggestionsProps {
  fields: readonly FormField[];
  onChoose(values: FormValues): void;
}

/**
 * Suggests complete addresses below the street field, if the clinic uses the maps service. The user can also type the
 * address.
 */
export function AddressSuggestions({ fields, onChoose }: AddressSuggestionsProps) {
  const KIV = useKiv();
  const latestProps = useRef({ fields, onChoose });
  // Renewed at each render, because the autocomplete callback outlives the render that created it.
  // With the props as dependencies instead, new ones would start the autocomplete again.
  latestProps.current = { fields, onChoose };
  const isEnabled = KIV.config.isSettingOn("enablesAddressAutocomplete");
  const streetField = fields.find(({ name }) => name === "address");
  // A locked street field gets no suggestions, since choosing one would change it.
  const isActive = isEnabled && streetField !== undefined && !streetField.isLocked;
  useEffect(() => {
    if (!isActive) return;
    let isMounted = true;
    loadGooglePlacesAPI(KIV, String(KIV.config.get("lang")))
      .then(() => {
        const input = document.querySelector<HTMLInputElement>('#profileForm input[name="address"]');
        // The script may arrive after the form has closed or the field was locked.
        if (!isMounted || !input) return;
        KIV.DM.startGoogleAutocomplete(input.id, (hasFailed, place) => {
          if (hasFailed || !place) return;
          const prefix = KIV.config.getInstanceConfig("defaultPrefix");
          latestProps.current.onChoose(parseAddress(place, latestProps.current.fields, prefix));
        });
      })
      .catch(KIV.log);
    return () => {
      isMounted = false;
    };
  }, [KIV, isActive]);
  return null;
}
