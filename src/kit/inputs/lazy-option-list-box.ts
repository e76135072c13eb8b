import { createLazyComponentLoader } from "../lazy-component.ts";
import type { OptionListBoxProps } from "./option-list-box.tsx";

export interface UiOption {
  label: string;
  value: string | number;
}

/** Longer lists render only the visible rows, and have their own scroll bar. */
export const MAX_FULLY_RENDERED_OPTIONS = 100;
export const OPTION_ROW_HEIGHT_PX = 41;

export const lazyOptionListBox = createLazyComponentLoader<OptionListBoxProps<UiOption>>(
  async () => (await import("./option-list-box.tsx")).OptionListBox,
);
