import { createLazyComponentLoader } from "../lazy-component.ts";
import type { ChoiceListProps } from "./choice-list.tsx";

export interface UiOption {
  label: string;
  value: string | number;
}

/** Longer lists render only the visible rows, and have their own scroll bar. */
export const MAX_FULLY_RENDERED_OPTIONS = 100;
export const CHOICE_ROW_HEIGHT_PX = 41;

export const lazyChoiceList = createLazyComponentLoader<ChoiceListProps<UiOption>>(
  async () => (await import("./choice-list.tsx")).ChoiceList,
);
