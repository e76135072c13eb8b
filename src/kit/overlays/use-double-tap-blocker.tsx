import { useEffect, useRef, useState } from "react";
import { getDoubleTapArea, positionBlocker, runAfterDoubleTap } from "../../core/page/double-tap-blocker.ts";

/**
 * Blocks the second tap of a double tap that opens a dialog, because it would close the dialog or hit a button.
 * `isBlocking` returns whether the second tap may still come.
 */
export function useDoubleTapBlocker(isOpen: boolean) {
  const [blockedArea, setBlockedArea] = useState(() => (isOpen ? getDoubleTapArea() : undefined));
  const isBlockingRef = useRef(isOpen);
  useEffect(() => {
    isBlockingRef.current = isOpen;
    // Also blocks taps while the dialog fades out, so that a double tap counts once.
    setBlockedArea(getDoubleTapArea());
    return runAfterDoubleTap(() => {
      isBlockingRef.current = false;
      setBlockedArea(undefined);
    });
  }, [isOpen]);
  return {
    isBlocking: () => isBlockingRef.current,
    blocker: blockedArea && (
      <div
        className="ui-dialog__shield"
        style={blockedArea}
        ref={(blockerElement) => positionBlocker(blockedArea, blockerElement)}
      />
    ),
  };
}
