/*
 * Renders a gear button with a popover for the given content. It holds no open state of its own:
 * `open` comes in as a prop, and a click on the button only calls `onClick`.
 */
import { type ReactNode, useState } from "react";
import { t } from "../../translations/translator.ts";
import { UiIcon } from "../display/icon.tsx";
import { UiPopover } from "../overlays/popover.tsx";
import { type DropdownStateProps, withClickOutside } from "../with-click-outside.tsx";

function SettingsDropdown({ open, onClick, hocRef, children }: DropdownStateProps & { children?: ReactNode }) {
  // Kept in state, because the popover needs the element as its anchor, and filling a plain ref
  // would cause no new render.
  const [button, setButton] = useState<HTMLElement | null>(null);
  return (
    <div ref={hocRef} className="ui-settings">
      <button
        ref={setButton}
        type="button"
        className="ui-settings__button"
        aria-label={t("Settings")}
        aria-expanded={open}
        onClick={() => onClick?.()}
      >
        <UiIcon name="GearSolid" color="primary" size="large" />
        <UiIcon name="CaretDownSolid" color="primary" />
      </button>
      <UiPopover open={open} anchorEl={button}>
        {children}
      </UiPopover>
    </div>
  );
}

export const UiSettingsDropdown = withClickOutside(SettingsDropdown);
