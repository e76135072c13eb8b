/**
 * Inserts markup from the clinic's settings into the page and returns the new nodes. Creates each script again, because
 * browsers do not run scripts that are inserted as markup.
 */
export function injectHtml(markup: string, selector: string, shouldPrepend = false): Node[] {
  const target = document.querySelector(selector);
  if (!target) throw new Error(`The page has no element ${selector}`);
  const parsed = document.createElement("template");
  parsed.innerHTML = markup;
  return Array.from(parsed.content.childNodes, (node) => {
    const copy = node instanceof HTMLScriptElement ? createRunnableScript(node) : document.importNode(node, true);
    if (shouldPrepend) target.prepend(copy);
    else target.append(copy);
    return copy;
  });
}

function createRunnableScript(source: HTMLScriptElement): HTMLScriptElement {
  const script = document.createElement("script");
  for (const { name, value } of source.attributes) script.setAttribute(name, value);
  script.text = source.text;
  return script;
}

/**
 * Whether the node takes up space in the page's content, unlike a fixed chat button or an element that is not visible
 * yet.
 */
export const isInPageFlow = (node: Node): boolean =>
  node instanceof HTMLElement
    ? node.offsetHeight > 0 && !/fixed|absolute/.test(getComputedStyle(node).position)
    : node instanceof Text && node.data.trim() !== "";
