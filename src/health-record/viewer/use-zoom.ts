import { type RefObject, useCallback, useEffect, useRef, useState } from "react";

export const LEAST_ZOOM = 0.9;
const MOST_ZOOM = 10;
const STEP = 0.1;

interface Point {
  x: number;
  y: number;
}

const between = ([one, other]: TouchList): { distance: number; middle: Point } | undefined =>
  one && other
    ? {
        distance: Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY),
        middle: { x: (one.clientX + other.clientX) / 2, y: (one.clientY + other.clientY) / 2 },
      }
    : undefined;

/**
 * Zoom by buttons, by two fingers, and by the wheel with Ctrl, which is also how a touch pad tells of two fingers. What
 * lies under the fingers stays there. The pages read the zoom from the style sheet, so they grow without being drawn.
 */
export function useZoom(scroller: RefObject<HTMLElement | null>) {
  const [zoom, setZoom] = useState(LEAST_ZOOM);
  const inForce = useRef(LEAST_ZOOM);

  const zoomTo = useCallback(
    (wanted: number, at?: Point) => {
      const element = scroller.current;
      if (!element) return;
      const next = Math.min(MOST_ZOOM, Math.max(LEAST_ZOOM, Math.round(wanted * 100) / 100));
      const growth = next / inForce.current;
      const box = element.getBoundingClientRect();
      // A button keeps the beginning of the lines.
      const x = at ? at.x - box.left : 0;
      const y = at ? at.y - box.top : 0;
      const left = (element.scrollLeft + x) * growth - x;
      const top = (element.scrollTop + y) * growth - y;
      element.style.setProperty("--zoom", String(next));
      element.scrollTo({ left, top });
      inForce.current = next;
      setZoom(next);
    },
    [scroller],
  );

  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    let start: { distance: number; zoom: number } | undefined;
    const onStart = ({ touches }: TouchEvent) => {
      const fingers = touches.length === 2 ? between(touches) : undefined;
      start = fingers && { distance: fingers.distance, zoom: inForce.current };
    };
    const onMove = (event: TouchEvent) => {
      const fingers = start && between(event.touches);
      if (!start || !fingers) return;
      event.preventDefault();
      zoomTo((start.zoom * fingers.distance) / start.distance, fingers.middle);
    };
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      zoomTo(inForce.current * Math.exp(-event.deltaY / 200), { x: event.clientX, y: event.clientY });
    };
    element.addEventListener("touchstart", onStart, { passive: true });
    element.addEventListener("touchend", onStart, { passive: true });
    element.addEventListener("touchmove", onMove, { passive: false });
    element.addEventListener("wheel", onWheel, { passive: false });
    return () => {
      element.removeEventListener("touchstart", onStart);
      element.removeEventListener("touchend", onStart);
      element.removeEventListener("touchmove", onMove);
      element.removeEventListener("wheel", onWheel);
    };
  }, [scroller, zoomTo]);

  return {
    zoom,
    zoomIn: () => zoomTo(zoom + STEP),
    zoomOut: () => zoomTo(zoom - STEP),
  };
}
