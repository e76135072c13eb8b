import { type ComponentType, type RefCallback, useEffect, useState } from "react";

export interface ClickOutsideProps {
  open?: boolean;
  /** Opens what is closed, and closes what is open. */
  onClick?: () => void;
  /** Belongs on the outermost element: a press beyond it closes. */
  hocRef?: RefCallback<HTMLElement>;
}

/** Gives a drop-down its open state, and closes it when the user turns to another part of the page or presses Escape. */
export function withClickOutside<Props extends ClickOutsideProps>(Component: ComponentType<Props>) {
  return function ClickOutside(props: Omit<Props, keyof ClickOutsideProps>) {
    const [open, setOpen] = useState(false);
    const [element, setElement] = useState<HTMLElement | null>(null);
    useEffect(() => {
      if (!open) return;
      const pressed = (event: MouseEvent) => {
        if (!element?.contains(event.target as Node)) setOpen(false);
      };
      const typed = (event: KeyboardEvent) => {
        if (event.key !== "Escape") return;
        // What closes may hold the focus, which goes back to the button or input that opened it.
        if (element?.contains(document.activeElement)) {
          const opener = element.querySelector<HTMLElement>("[aria-expanded=true]");
          (opener ?? element.querySelector<HTMLElement>("button, input"))?.focus();
        }
        setOpen(false);
      };
      document.addEventListener("mousedown", pressed);
      document.addEventListener("keydown", typed);
      return () => {
        document.removeEventListener("mousedown", pressed);
        document.removeEventListener("keydown", typed);
      };
    }, [open, element]);
    const given = { open, onClick: () => setOpen(!open), hocRef: setElement };
    return <Component {...(props as Props)} {...given} />;
  };
}
