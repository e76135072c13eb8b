import { type RefObject, useCallback, useEffect, useRef, useState } from "react";

export const MIN_ZOOM = 0.9;
const MAX_ZOOM = 10;
const ZOOM_STEP = 0.1;

interface Point {
  x: number;
  y: number;
}

const measureTouches = ([firstTouch, secondTouch]: TouchList): { distance: number; middle: Point } | undefined =>
  firstTouch && secondTouch
    ? {
        distance: Math.hypot(firstTouch.clientX - secondTouch.clientX, firstTouch.clientY - secondTouch.clientY),
        middle: {
          x: (firstTouch.clientX + secondTouch.clientX) / 2,
          y: (firstTouch.clientY + secondTouch.clientY) / 2,
        },
      }
    : undefined;

/**
 * Handles zooming with buttons, with two fingers, and with Ctrl and the mouse wheel, which is also what touchpads send.
 * The point under the fingers or the pointer keeps its position. Sets a CSS variable, so that the pages grow at once.
 * They are drawn again when the zooming has ended.
 */
export function useZoom(scroller: RefObject<HTMLElement | null>) {
  const [zoom, setZoom] = useState(MIN_ZOOM);
  const currentZoom = useRef(MIN_ZOOM);

  const zoomTo = useCallback(
    (requestedZoom: number, center?: Point) => {
      const element = scroller.current;
      if (!element) return;
      const next = Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, Math.round(requestedZoom * 100) / 100));
      const growth = next / currentZoom.current;
      const box = element.getBoundingClientRect();
      // When the user zooms with the buttons, the top left corner keeps its position, so that the beginning of the
      // lines stays visible.
      const x = center ? center.x - box.left : 0;
      const y = center ? center.y - box.top : 0;
      const left = (element.scrollLeft + x) * growth - x;
      const top = (element.scrollTop + y) * growth - y;
      element.style.setProperty("--zoom", String(next));
      element.scrollTo({ left, top });
      currentZoom.current = next;
      setZoom(next);
    },
    [scroller],
  );

  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    let start: { distance: number; zoom: number } | undefined;
    const onStart = ({ touches }: TouchEvent) => {
      const fingers = touches.length === 2 ? measureTouches(touches) : undefined;
      start = fingers && { distance: fingers.distance, zoom: currentZoom.current };
    };
    const onMove = (event: TouchEvent) => {
      const fingers = start && measureTouches(event.touches);
      if (!start || !fingers) return;
      event.preventDefault();
      zoomTo((start.zoom * fingers.distance) / start.distance, fingers.middle);
    };
    const onWheel = (event: WheelEvent) => {
      if (!event.ctrlKey) return;
      event.preventDefault();
      zoomTo(currentZoom.current * Math.exp(-event.deltaY / 200), { x: event.clientX, y: event.clientY });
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
    zoomIn: () => zoomTo(zoom + ZOOM_STEP),
    zoomOut: () => zoomTo(zoom - ZOOM_STEP),
  };
}
