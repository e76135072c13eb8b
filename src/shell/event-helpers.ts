/**
 * Wraps DOM events behind small helpers that keep no state. The two that stop an event return
 * false, so a handler can pass that on as its own result, and `disableEvent` ends with
 * `stopPropagation`.
 */
export interface EventHelpers {
  getEvent(event?: Event): Event | undefined;
  stopPropagation(event: Event): false;
  disableEvent(event: Event): false;
  getTarget(event: Event): EventTarget | null;
  getCurrentTarget(event: Event): EventTarget | null;
  addEvent(name: string, element: EventTarget, handler: EventListener): void;
}

const stopPropagation = (event: Event): false => {
  event.stopPropagation();
  return false;
};

export const createEventHelpers = (): EventHelpers => ({
  getEvent: (event) => event ?? window.event,
  stopPropagation,
  disableEvent(event) {
    // `preventDefault` has no effect on events that cannot be cancelled.
    if (event.cancelable) event.preventDefault();
    return stopPropagation(event);
  },
  getTarget: (event) => event.target ?? event.srcElement,
  getCurrentTarget: (event) => event.currentTarget ?? event.srcElement,
  addEvent: (name, element, handler) => element.addEventListener(name, handler),
});
