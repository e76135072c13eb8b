import { useEffect, useRef, useState } from "react";
import { afterSecondTap, putAt, secondTapPlace } from "../../core/page/second-tap.ts";

/**
 * Whoever taps twice to open a dialog means neither to close it nor to press what has come up under the finger.
 * `isUp` tells whether a tap may still be such a second one.
 */
export function useSecondTapShield(isOpen: boolean) {
  const [place, setPlace] = useState(() => (isOpen ? secondTapPlace() : undefined));
  const isUp = useRef(isOpen);
  useEffect(() => {
    isUp.current = isOpen;
    // While it fades out, too: whoever taps an answer twice has given one.
    setPlace(secondTapPlace());
    return afterSecondTap(() => {
      isUp.current = false;
      setPlace(undefined);
    });
  }, [isOpen]);
  return {
    isUp: () => isUp.current,
    shield: place && <div className="ui-dialog__shield" style={place} ref={(shield) => putAt(place, shield)} />,
  };
}
