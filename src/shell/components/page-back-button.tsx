import { type ReactNode, useEffectEvent, useLayoutEffect } from "react";
import { UiBackButton, useKiv } from "../../kit/index.ts";
import { getActivePage } from "../header/active-page.ts";

interface PageBackButtonProps {
  /** Text of the button. The default is the text of the phone's header. */
  children?: ReactNode;
  onClick: () => void;
}

/**
 * The back button above a page. Renders nothing on a phone, where `useHeaderBackButton` adds the button to the header.
 */
export function PageBackButton({ children, onClick }: PageBackButtonProps) {
  const KIV = useKiv();
  if (KIV.config.isMobile()) return null;
  const getTitle = () =>
    getActivePage(KIV.pages, KIV.getCurrentPage(), KIV.getCurrentRoute() ?? "", KIV.isLoggedIn()).title;
  return <UiBackButton onClick={onClick}>{children ?? getTitle()}</UiBackButton>;
}

/** Hides the phone's bottom bar while the component is mounted. */
export function useHideBottomBar(): void {
  const KIV = useKiv();
  useLayoutEffect(() => {
    KIV.trigger("hideBottomBar", true);
    return () => void KIV.trigger("hideBottomBar", false);
  }, [KIV]);
}

/** Shows a back button in the phone's header while the page is open. Without `onBack`, removes the previous button. */
export function useHeaderBackButton(onBack?: () => void, text?: string): void {
  const KIV = useKiv();
  const goBack = useEffectEvent(() => onBack?.());
  const hasBackAction = onBack !== undefined;
  useLayoutEffect(() => {
    let isMounted = true;
    const showBackButton = () => KIV.trigger("showBack", true, handleBack, undefined, text);
    const handleBack = () => {
      goBack();
      // Shows the button again if the page is still open, because the header removes it after each use.
      if (isMounted) showBackButton();
    };
    KIV.trigger("showBack", false);
    if (hasBackAction) showBackButton();
    return () => {
      isMounted = false;
      KIV.trigger("showBack", false);
    };
  }, [KIV, hasBackAction, text]);
}
