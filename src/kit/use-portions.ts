import { useEffect, useState } from "react";

/** Draws a long list piece by piece: its `end` element, put after the drawn items, brings the next ones. */
export function usePortions<Item>(items: readonly Item[], portion: number) {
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
