import { createLazyComponent } from "../lazy-component.ts";
import type { ChoiceListProps } from "./choice-list.tsx";

export interface UiOption {
  label: string;
  value: string | number;
}

/** Longer lists render only the visible rows, and scroll inside their own box. */
export const LONG_LIST_LENGTH = 100;
export const ROW_HEIGHT_PX = 41;

export const lazyChoiceList = createLazyComponent<ChoiceListProps<UiOption>>(
  async () => (await import("./choice-list.tsx")).ChoiceList,
);
