import { useEffect } from "react";

/**
 * What stays in sight while the page scrolls stands right below the header, however high that is. Returns what ends the
 * watch.
 */
export function watchHeaderHeight(): (() => void) | undefined {
  const header = document.getElementById("header-region");
  if (!header || typeof ResizeObserver === "undefined") return;
  const measure = () => {
    const height = getComputedStyle(header).position === "sticky" ? header.offsetHeight : 0;
    document.documentElement.style.setProperty("--header-height", `${height}px`);
  };
  const watcher = new ResizeObserver(measure);
  watcher.observe(header);
  return () => watcher.disconnect();
}

export const useHeaderHeight = (): void => useEffect(watchHeaderHeight, []);
