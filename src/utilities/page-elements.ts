/** Whether this click on a link opens another tab or window. The app must then leave the click to the browser. */
export const isNewWindowClick = ({
  ctrlKey,
  metaKey,
  shiftKey,
}: Pick<MouseEvent, "ctrlKey" | "metaKey" | "shiftKey">) => ctrlKey || metaKey || shiftKey;

export function insertAfterNode(node: Node, reference: Node): void {
  reference.parentNode?.insertBefore(node, reference.nextSibling);
}

export function insertBeforeNode(node: Node, reference: Node): void {
  reference.parentNode?.insertBefore(node, reference);
}

/** Fires an "onShow" event on the body, for scripts on the clinic's page around the app. */
export function triggerExternalEvent(event: Record<string, unknown>): boolean {
  event.type = "onShow";
  return document.body.dispatchEvent(new CustomEvent("onShow", { detail: event, bubbles: true }));
}

/**
 * Loads a script or style sheet. Returns whether this was successful. For Google's scripts, `onLoad` can be the name of
 * a global function that the script calls.
 */
export function loadjscssfile(
  url: string,
  onLoad?: (() => void) | string | null,
  onError?: (() => void) | null,
): Promise<boolean> {
  const isScript = url.includes("js");
  const callback = typeof onLoad === "string" && url.includes("google") ? `&callback=${onLoad}` : "";
  const element = isScript
    ? Object.assign(document.createElement("script"), { type: "text/javascript", src: url + callback })
    : Object.assign(document.createElement("link"), { rel: "stylesheet", type: "text/css", href: url });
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
