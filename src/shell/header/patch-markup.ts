const renderedMarkup = new WeakMap<Element, string>();

const getLinksAndButtons = (container: Element) => [...container.querySelectorAll<HTMLElement>("a, button")];

/** Returns a menu item's or button's `data-e2eid` or text, and undefined for other nodes. */
function getMenuItemKey(node: Node): string | undefined {
  if (!(node instanceof HTMLElement) || !node.matches("li, a, button")) return undefined;
  const elementWithId = node.matches("[data-e2eid]") ? node : node.querySelector<HTMLElement>("[data-e2eid]");
  return elementWithId?.dataset.e2eid || node.textContent.trim();
}

const isMatchingNode = (node: Node, next: Node) =>
  node.nodeName === next.nodeName && getMenuItemKey(node) === getMenuItemKey(next);

/**
 * Returns the node that can be changed into `next`, or null. Usually checks only `start`. If `next` is a menu item or
 * button, also checks the nodes after `start`, because earlier items may have been removed from the menu.
 * `patchChildren` removes the skipped nodes.
 */
function findReusableNode(start: ChildNode | null, next: Node): ChildNode | null {
  let node = start;
  while (node && !isMatchingNode(node, next)) node = getMenuItemKey(next) === undefined ? null : node.nextSibling;
  return node;
}

function patchNode(node: Node, next: Node): void {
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

function patchChildren(parent: Node, newParent: Node): void {
  let currentNode = parent.firstChild;
  for (const next of [...newParent.childNodes]) {
    const reusedNode = findReusableNode(currentNode, next);
    if (!reusedNode) {
      parent.insertBefore(next, currentNode);
      continue;
    }
    while (currentNode && currentNode !== reusedNode) {
      const removedNode: ChildNode = currentNode;
      currentNode = removedNode.nextSibling;
      removedNode.remove();
    }
    patchNode(reusedNode, next);
    currentNode = reusedNode.nextSibling;
  }
  while (currentNode) {
    const removedNode: ChildNode = currentNode;
    currentNode = removedNode.nextSibling;
    removedNode.remove();
  }
}

/**
 * Updates the container to new HTML and changes only what is different. Unchanged buttons keep their elements, because
 * a tap on a replaced element would be lost. The focus stays at the same position.
 */
export function patchMarkup(container: Element, markup: string): void {
  if (renderedMarkup.get(container) === markup) return;
  const focusedIndex = getLinksAndButtons(container).indexOf(document.activeElement as HTMLElement);
  renderedMarkup.set(container, markup);
  const template = document.createElement("template");
  template.innerHTML = markup;
  patchChildren(container, template.content);
  if (focusedIndex >= 0 && !container.contains(document.activeElement)) {
    getLinksAndButtons(container)[focusedIndex]?.focus({ preventScroll: true });
  }
}
