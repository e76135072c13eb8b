/**
 * Puts the clinic's own markup into the page. A browser never runs a script that arrives as markup, so each script is
 * made anew.
 */
export function injectHtml(markup: string, selector: string, prepend = false): void {
  const target = document.querySelector(selector);
  if (!target) throw new Error(`The page has no element ${selector}`);
  const parsed = document.createElement("template");
  parsed.innerHTML = markup;
  for (const node of parsed.content.childNodes) {
    const copy = node instanceof HTMLScriptElement ? runnableCopy(node) : document.importNode(node, true);
    if (prepend) target.prepend(copy);
    else target.append(copy);
  }
}

function runnableCopy(source: HTMLScriptElement): HTMLScriptElement {
  const script = document.createElement("script");
  for (const { name, value } of source.attributes) script.setAttribute(name, value);
  script.text = source.text;
  return script;
}
