import { useEffect, useState } from "react";

const MIN_ROW_HEIGHT_PX = 44;

/**
 * Renders a long list in batches: when the element with `endRef` below the list scrolls into view, more items are
 * added. `height` (px) is filled at once, to restore a scroll position.
 */
export function useInfiniteScroll<Item>(items: readonly Item[], minCount: number, height = 0) {
  const batchSize = minCount + Math.ceil(height / MIN_ROW_HEIGHT_PX);
  const [count, setCount] = useState(batchSize);
  const [endElement, setEndElement] = useState<HTMLElement | null>(null);
  useEffect(() => {
    if (!endElement) return;
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setCount((currentCount) => currentCount + batchSize),
    );
    observer.observe(endElement);
    return () => observer.disconnect();
  }, [endElement, batchSize]);
  return { visibleItems: items.slice(0, count), isComplete: count >= items.length, endRef: setEndElement };
}
