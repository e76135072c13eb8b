/** A link that is clicked so opens in another tab or window, which the browser does by itself. */
export const isForNewWindow = ({ ctrlKey, metaKey, shiftKey }: Pick<MouseEvent, "ctrlKey" | "metaKey" | "shiftKey">) =>
  ctrlKey || metaKey || shiftKey;

export function insertAfterNode(node: Node, reference: Node): void {
  reference.parentNode?.insertBefore(node, reference.nextSibling);
}

export function insertBeforeNode(node: Node, reference: Node): void {
  reference.parentNode?.insertBefore(node, reference);
}

/** Tells scripts of the hosting page that something is shown; they listen to "onShow" on the body. */
export function triggerExternalEvent(event: Record<string, unknown>): boolean {
  event.type = "onShow";
  return document.body.dispatchEvent(new CustomEvent("onShow", { detail: event, bubbles: true }));
}

/** Settles with whether the file has arrived. `onLoad` may name a global callback that the file itself calls. */
export function loadjscssfile(
  address: string,
  onLoad?: (() => void) | string | null,
  onError?: (() => void) | null,
): Promise<boolean> {
  const isScript = address.includes("js");
  const callback = typeof onLoad === "string" && address.includes("google") ? `&callback=${onLoad}` : "";
  const element = isScript
    ? Object.assign(document.createElement("script"), { type: "text/javascript", src: address + callback })
    : Object.assign(document.createElement("link"), { rel: "stylesheet", type: "text/css", href: address });
  return new Promise((resolve) => {
    element.onload = () => {
      resolve(true);
      if (typeof onLoad === "function") onLoad();
    };
    element.onerror = () => {
      resolve(false);
      onError?.();
    };
    (isScript ? document.body : document.head).append(element);
  });
}
