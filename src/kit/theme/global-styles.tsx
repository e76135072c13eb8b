import { useLayoutEffect } from "react";
import "./global-styles.css";

const className = "ui-global";
let mounted = 0;

/** Base styles for the whole page, classic parts included, for as long as it is mounted. */
export function UiGlobalStyles(): null {
  useLayoutEffect(() => {
    mounted += 1;
    document.documentElement.classList.add(className);
    return () => {
      mounted -= 1;
      if (!mounted) document.documentElement.classList.remove(className);
    };
  }, []);
  return null;
}
