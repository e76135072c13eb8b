import type { BehaviorFactory, View } from "../../screen/index.ts";

/** A view whose suggestion list follows what is typed into its field. */
interface SuggestingView extends View {
  optionTyped?(event: Event): void;
}

// These move through the open list and choose from it.
const listKeys = new Set(["ArrowUp", "ArrowDown", " "]);

export const hotDogBehavior: BehaviorFactory = (view: SuggestingView) => ({
  events: {
    "keyup input.input-block-level": (event) => {
      if (event instanceof KeyboardEvent && listKeys.has(event.key)) return;
      event.stopPropagation();
      view.optionTyped?.(event);
    },
  },
});
