import { latePart } from "../late-part.ts";
import type { ChoiceListProps } from "./choice-list.tsx";

export interface UiOption {
  label: string;
  value: string | number;
}

/** From this length on, only the rows in view are drawn, and the list scrolls in a box of its own. */
export const LONG_LIST = 100;
export const ROW_HEIGHT = 41;

export const choiceList = latePart<ChoiceListProps<UiOption>>(
  async () => (await import("./choice-list.tsx")).ChoiceList,
);
