import "./focus-room.css";

/** What stays in sight below the header, or gets the focus, stands clear of it, however high that is. */
export function watchHeaderHeight(): void {
  const header = document.getElementById("header-region");
  if (!header || typeof ResizeObserver === "undefined") return;
  new ResizeObserver(() => {
    const height = getComputedStyle(header).position === "sticky" ? header.offsetHeight : 0;
    document.documentElement.style.setProperty("--header-height", `${height}px`);
  }).observe(header);
}
