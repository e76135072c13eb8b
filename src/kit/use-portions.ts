import { useEffect, useState } from "react";

/** Pixels that any list's rows take. */
const LEAST_HEIGHT = 44;

/**
 * Draws a long list piece by piece: its `end` element, put after the drawn items, brings the next ones. A list that stood
 * further down before fills that `height`, in pixels, at once.
 */
export function usePortions<Item>(items: readonly Item[], least: number, height = 0) {
  const portion = least + Math.ceil(height / LEAST_HEIGHT);
  const [count, setCount] = useState(portion);
  const [end, setEnd] = useState<HTMLElement | null>(null);
  useEffect(() => {
    if (!end) return;
    const watcher = new IntersectionObserver(([mark]) => mark?.isIntersecting && setCount((drawn) => drawn + portion));
    watcher.observe(end);
    return () => watcher.disconnect();
  }, [end, portion]);
  return { drawn: items.slice(0, count), isWhole: count >= items.length, endRef: setEnd };
}
