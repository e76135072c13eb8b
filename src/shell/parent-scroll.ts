/** The script by which the embedding page scrolls itself; only whole numbers are written into it. */
export function parentScrollScript(x: number, y: number, smooth: boolean, topOffset: unknown): string {
  const offset = Number.parseInt(String(topOffset), 10);
  const target = Math.trunc(y);
  const lines = [
    "var frame = document.getElementById('kiv_iframe');",
    "var top = frame.getBoundingClientRect().top + window.pageYOffset;",
  ];
  if (target === 0) {
    lines.push("resp.y = typeof getNodePosition === 'function' ? getNodePosition(frame)[0] : 0;");
  }
  // Clinics whose site has no fixed header write 0.
  if (x === 0 && target === 0 && offset !== 0 && Number.isSafeInteger(offset)) {
    lines.push(
      // A page that names its present place wants to stay there: nobody uses the app yet.
      "var stays = typeof getNodePosition === 'function' && resp.y === window.pageYOffset;",
      `if (top >= ${offset}) { if (!stays) resp.y = top - ${offset}; }`,
      `else { frame.style.marginTop = (${offset} + top) + 'px'; }`,
    );
  }
  if (x === 0 && target !== 0) lines.push(`resp.y = ${target} + top;`);
  lines.push(smooth ? "window.scrollTo({ top: resp.y, behavior: 'smooth' });" : "window.scrollTo(resp.x, resp.y);");
  // Wrapped, because a page-wide "top" is the browser's own and cannot be set.
  return `(function () { ${lines.join(" ")} })();`;
}
