import { type ComponentType, type RefCallback, useEffect, useState } from "react";

export interface DropdownStateProps {
  open?: boolean;
  /** Toggles the open state. */
  onClick?: () => void;
  /** For the outermost element. A press outside of it closes the drop-down. */
  hocRef?: RefCallback<HTMLElement>;
}

/** Adds an open state to a drop-down. Closes it when the user presses Escape or clicks outside. */
export function withClickOutside<Props extends DropdownStateProps>(Component: ComponentType<Props>) {
  return function ClickOutside(props: Omit<Props, keyof DropdownStateProps>) {
    const [open, setOpen] = useState(false);
    const [element, setElement] = useState<HTMLElement | null>(null);
    useEffect(() => {
      if (!open) return;
      const closeOnOutsidePress = (event: MouseEvent) => {
        if (!element?.contains(event.target as Node)) setOpen(false);
      };
      const closeOnEscape = (event: KeyboardEvent) => {
        if (event.key !== "Escape") return;
        // Returns the focus to the button or input that opened the drop-down, because the focused element may
        // disappear.
        if (element?.contains(document.activeElement)) {
          const opener = element.querySelector<HTMLElement>("[aria-expanded=true]");
          (opener ?? element.querySelector<HTMLElement>("button, input"))?.focus();
        }
        setOpen(false);
      };
      document.addEventListener("mousedown", closeOnOutsidePress);
      document.addEventListener("keydown", closeOnEscape);
      return () => {
        document.removeEventListener("mousedown", closeOnOutsidePress);
        document.removeEventListener("keydown", closeOnEscape);
      };
    }, [open, element]);
    const dropdownStateProps = { open, onClick: () => setOpen(!open), hocRef: setElement };
    return <Component {...(props as Props)} {...dropdownStateProps} />;
  };
}
