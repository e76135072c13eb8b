import "./focus-scroll-padding.css";

/**
 * Keeps the CSS property `--header-height` up to date, so that the sticky header covers neither focused elements nor
 * other sticky ones.
 */
export function observeHeaderHeight(): void {
  const header = document.getElementById("header-region");
  if (!header || typeof ResizeObserver === "undefined") return;
  new ResizeObserver(() => {
    const height = getComputedStyle(header).position === "sticky" ? header.offsetHeight : 0;
    document.documentElement.style.setProperty("--header-height", `${height}px`);
  }).observe(header);
}
