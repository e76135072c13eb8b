const drawn = new WeakMap<Element, string>();

const controls = (container: Element) => [...container.querySelectorAll<HTMLElement>("a, button")];

/** What a menu's entry or control stands for; nothing for what only holds or decorates them. */
function meaning(node: Node): string | undefined {
  if (!(node instanceof HTMLElement) || !node.matches("li, a, button")) return undefined;
  const marked = node.matches("[data-e2eid]") ? node : node.querySelector<HTMLElement>("[data-e2eid]");
  return marked?.dataset.e2eid || node.textContent.trim();
}

const isSame = (node: Node, next: Node) => node.nodeName === next.nodeName && meaning(node) === meaning(next);

/** The node that goes on as `next`. Entries before it may have gone; anything else has to stand in its place. */
function findKept(start: ChildNode | null, next: Node): ChildNode | null {
  let node = start;
  while (node && !isSame(node, next)) node = meaning(next) === undefined ? null : node.nextSibling;
  return node;
}

function patch(node: Node, next: Node): void {
  if (!(node instanceof Element && next instanceof Element)) {
    if (node.nodeValue !== next.nodeValue) node.nodeValue = next.nodeValue;
    return;
  }
  for (const { name } of [...node.attributes]) if (!next.hasAttribute(name)) node.removeAttribute(name);
  for (const { name, value } of next.attributes) {
    if (node.getAttribute(name) !== value) node.setAttribute(name, value);
  }
  patchChildren(node, next);
}

function patchChildren(parent: Node, wanted: Node): void {
  let at = parent.firstChild;
  for (const next of [...wanted.childNodes]) {
    const kept = findKept(at, next);
    if (!kept) {
      parent.insertBefore(next, at);
      continue;
    }
    while (at && at !== kept) {
      const gone: ChildNode = at;
      at = gone.nextSibling;
      gone.remove();
    }
    patch(kept, next);
    at = kept.nextSibling;
  }
  while (at) {
    const gone: ChildNode = at;
    at = gone.nextSibling;
    gone.remove();
  }
}

/**
 * Changes what differs from the new markup. A control that stays what it was stays the same element: a press that began
 * on one that is then replaced is lost. The focus stays on the control at the same place.
 */
export function redraw(container: Element, markup: string): void {
  if (drawn.get(container) === markup) return;
  const focused = controls(container).indexOf(document.activeElement as HTMLElement);
  drawn.set(container, markup);
  const template = document.createElement("template");
  template.innerHTML = markup;
  patchChildren(container, template.content);
  if (focused >= 0 && !container.contains(document.activeElement)) {
    controls(container)[focused]?.focus({ preventScroll: true });
  }
}
