import type { ReactNode } from "react";
import { UiBackButton, useKiv } from "../../kit/index.ts";
import { describePage } from "../header/active-page.ts";

interface WayBackProps {
  /** Where it leads; otherwise the words of the phone's header. */
  children?: ReactNode;
  onClick: () => void;
}

/** The way back above a page. On a phone it stands in the header. */
export function WayBack({ children, onClick }: WayBackProps) {
  const KIV = useKiv();
  if (KIV.config.isMobile()) return null;
  const words = () =>
    describePage(KIV.pages, KIV.getCurrentPage(), KIV.getCurrentRoute() ?? "", KIV.isLoggedIn()).title;
  return <UiBackButton onClick={onClick}>{children ?? words()}</UiBackButton>;
}
