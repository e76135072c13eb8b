import type { ReactNode } from "react";
import { UiIcon } from "../display/icon.tsx";
import "./button.css";

export const UiBackButton = ({ children, onClick }: { children?: ReactNode; onClick?: () => void }) => (
  <button type="button" className="ui-back-button" onClick={() => onClick?.()}>
    <UiIcon name="ArrowLeftLight" size="medium" color="primary" />
    {children}
  </button>
);
