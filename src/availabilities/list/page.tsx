import { useEffect } from "react";
import { SvgSpinner } from "../../shell/components/index.ts";
import { fetchAvailabilities, useAvailabilities, useStoreAction } from "../store/index.ts";

export function AvailabilitiesPage() {
  const isLoading = useAvailabilities((state) => state.loader);
  const isEmpty = useAvailabilities((state) => state.slots.data.length === 0);
  const fetchSlots = useStoreAction(fetchAvailabilities);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a list that is there already is shown as it was left
  useEffect(() => {
    if (isEmpty) void fetchSlots();
  }, []);
  return isLoading ? <SvgSpinner size="large" /> : null;
}
