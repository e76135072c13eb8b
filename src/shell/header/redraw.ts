const drawn = new WeakMap<Element, string>();

const controls = (container: Element) => [...container.querySelectorAll<HTMLElement>("a, button")];

/** Puts new markup in place where it differs, and leaves the focus on the control at the same place. */
export function redraw(container: Element, markup: string): void {
  if (drawn.get(container) === markup) return;
  const focused = controls(container).indexOf(document.activeElement as HTMLElement);
  drawn.set(container, markup);
  container.innerHTML = markup;
  if (focused >= 0) controls(container)[focused]?.focus({ preventScroll: true });
}
