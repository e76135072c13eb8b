/**
 * Puts the clinic's own markup into the page. A browser never runs a script that arrives as markup, so each script is
 * made anew. Answers what stands in the page now.
 */
export function injectHtml(markup: string, selector: string, prepend = false): Node[] {
  const target = document.querySelector(selector);
  if (!target) throw new Error(`The page has no element ${selector}`);
  const parsed = document.createElement("template");
  parsed.innerHTML = markup;
  return Array.from(parsed.content.childNodes, (node) => {
    const copy = node instanceof HTMLScriptElement ? runnableCopy(node) : document.importNode(node, true);
    if (prepend) target.prepend(copy);
    else target.append(copy);
    return copy;
  });
}

function runnableCopy(source: HTMLScriptElement): HTMLScriptElement {
  const script = document.createElement("script");
  for (const { name, value } of source.attributes) script.setAttribute(name, value);
  script.text = source.text;
  return script;
}

/** Whether it is read in its place on the page, unlike a chat button that stands in the window, or is still to come. */
export const isReadInPlace = (node: Node): boolean =>
  node instanceof HTMLElement
    ? node.offsetHeight > 0 && !/fixed|absolute/.test(getComputedStyle(node).position)
    : node instanceof Text && node.data.trim() !== "";
