import { useEffect, useState } from "react";
import type { Id } from "../../core/platform-data.ts";
import { fetchCancellationReasons } from "../../records/cancellation-reasons.ts";
import type { CancellationReason } from "../../records/reservation-requests.ts";
import { useKiv } from "../kiv-context.ts";

/**
 * Fetches the reasons from which the user can choose when cancelling an appointment. `reasons` is undefined while they
 * load, or if no reason is required.
 */
export function useCancellationReasons(shouldAskReason: boolean, resid: Id | null | undefined) {
  const KIV = useKiv();
  const [reasons, setReasons] = useState<CancellationReason[]>();
  const [reason, setReason] = useState<Id>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the reasons are fetched once for each appointment
  useEffect(() => {
    setReasons(undefined);
    setReason(undefined);
    if (!shouldAskReason) return;
    let isCurrent = true;
    fetchCancellationReasons(KIV)
      .catch(() => [])
      .then((loadedReasons) => isCurrent && setReasons(loadedReasons));
    return () => {
      isCurrent = false;
    };
  }, [KIV, shouldAskReason, resid]);
  return { reasons, reason, setReason };
}
