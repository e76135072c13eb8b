/**
 * Creates the script with which the parent page scrolls. Inserts only whole numbers, so that no other code can get into
 * the script.
 */
export function createParentScrollScript(x: number, y: number, smooth: boolean, topOffset: unknown): string {
  const offset = Number.parseInt(String(topOffset), 10);
  const scrollY = Math.trunc(y);
  const statements = [
    "var frame = document.getElementById('kiv_iframe');",
    "var top = frame.getBoundingClientRect().top + window.pageYOffset;",
  ];
  if (scrollY === 0) {
    statements.push("resp.y = typeof getNodePosition === 'function' ? getNodePosition(frame)[0] : 0;");
  }
  // 0 means that the clinic's website has no fixed header.
  if (x === 0 && scrollY === 0 && offset !== 0 && Number.isSafeInteger(offset)) {
    statements.push(
      // Does not scroll if the parent page's own function `getNodePosition` returns the current scroll position. The
      // parent page does this while the visitor has not used the app yet.
      "var stays = typeof getNodePosition === 'function' && resp.y === window.pageYOffset;",
      `if (top >= ${offset}) { if (!stays) resp.y = top - ${offset}; }`,
      `else { frame.style.marginTop = (${offset} + top) + 'px'; }`,
    );
  }
  if (x === 0 && scrollY !== 0) statements.push(`resp.y = ${scrollY} + top;`);
  statements.push(
    smooth ? "window.scrollTo({ top: resp.y, behavior: 'smooth' });" : "window.scrollTo(resp.x, resp.y);",
  );
  // Wrapped in a function, because the global variable `top` cannot be changed.
  return `(function () { ${statements.join(" ")} })();`;
}
