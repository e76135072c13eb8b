import { useEffect, useState } from "react";
import type { Id } from "../../core/envelope.ts";
import { cancellationReasons } from "../../records/cancellation-reasons.ts";
import type { CancellationReason } from "../../records/reservation-requests.ts";
import { useKiv } from "../kiv-context.ts";

/** The reasons to choose from, asked for anew with each question; nothing until they are there, or where none is asked. */
export function useCancellationReasons(isAsked: boolean, resid: Id | null | undefined) {
  const KIV = useKiv();
  const [reasons, setReasons] = useState<CancellationReason[]>();
  const [reason, setReason] = useState<Id>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each appointment is asked about anew
  useEffect(() => {
    setReasons(undefined);
    setReason(undefined);
    if (!isAsked) return;
    let isCurrent = true;
    cancellationReasons(KIV)
      .catch(() => [])
      .then((found) => isCurrent && setReasons(found));
    return () => {
      isCurrent = false;
    };
  }, [KIV, isAsked, resid]);
  return { reasons, reason, setReason };
}
