import { useLayoutEffect } from "react";
import "./global-styles.css";

const GLOBAL_STYLES_CLASS = "ui-global";
let mountCount = 0;

/** Applies the kit's base styles to the whole page, including template pages. */
export function UiGlobalStyles(): null {
  useLayoutEffect(() => {
    mountCount += 1;
    document.documentElement.classList.add(GLOBAL_STYLES_CLASS);
    return () => {
      mountCount -= 1;
      if (!mountCount) document.documentElement.classList.remove(GLOBAL_STYLES_CLASS);
    };
  }, []);
  return null;
}
