import { useEffect, useRef, useState } from "react";
import { SECOND_TAP } from "../../core/page/second-tap.ts";

/**
 * Whoever taps twice to open a dialog means neither to close it nor to press what has come up under the finger.
 * `isUp` tells whether a tap may still be such a second one.
 */
export function useSecondTapShield(isOpen: boolean) {
  const [isShown, setShown] = useState(isOpen);
  const isUp = useRef(isOpen);
  useEffect(() => {
    const raise = (up: boolean) => {
      isUp.current = up;
      setShown(up);
    };
    raise(isOpen);
    const timer = setTimeout(() => raise(false), SECOND_TAP);
    return () => clearTimeout(timer);
  }, [isOpen]);
  return { isUp: () => isUp.current, shield: isShown && <div className="ui-dialog__shield" /> };
}
