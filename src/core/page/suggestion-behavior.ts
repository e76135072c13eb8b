import type { BehaviorFactory, View } from "../../framework/index.ts";

/** A view with a list of suggestions for the text that is typed into its field. */
interface SuggestionView extends View {
  optionTyped?(event: Event): void;
}

// Keys that move through the open list and choose from it.
const LIST_NAVIGATION_KEYS = new Set(["ArrowUp", "ArrowDown", " "]);

export const suggestionBehavior: BehaviorFactory = (view: SuggestionView) => ({
  events: {
    "keyup input.input-block-level": (event) => {
      if (event instanceof KeyboardEvent && LIST_NAVIGATION_KEYS.has(event.key)) return;
      event.stopPropagation();
      view.optionTyped?.(event);
    },
  },
});
