import { type ReactNode, useEffectEvent, useLayoutEffect } from "react";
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

/** The phone's lower bar gives its room to the page. */
export function useHiddenBottomBar(): void {
  const KIV = useKiv();
  useLayoutEffect(() => {
    KIV.trigger("hideBottomBar", true);
    return () => void KIV.trigger("hideBottomBar", false);
  }, [KIV]);
}

/** Keeps the way back in a phone's header for as long as the page stands. A page without one clears what was there. */
export function useHeaderBack(onBack?: () => void, text?: string): void {
  const KIV = useKiv();
  const goBack = useEffectEvent(() => onBack?.());
  const hasWay = onBack !== undefined;
  useLayoutEffect(() => {
    let isOpen = true;
    const offer = () => KIV.trigger("showBack", true, goBackAndStay, undefined, text);
    const goBackAndStay = () => {
      goBack();
      // The header forgets a way back once it is taken, and the page may have stayed.
      if (isOpen) offer();
    };
    KIV.trigger("showBack", false);
    if (hasWay) offer();
    return () => {
      isOpen = false;
      KIV.trigger("showBack", false);
    };
  }, [KIV, hasWay, text]);
}
