import { useEffect, useRef, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { UiDialog, UiSpinner, useKiv } from "../../kit/index.ts";
import { t } from "../../translations/translator.ts";
import { parseAccentColor } from "../../utilities/accent-color.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { getPrivacyPolicyUrl, isPrivacyPolicyExternal } from "./privacy-policy.ts";
import "./privacy.css";

interface PrivacyPolicyDialogProps {
  /** URL of the privacy policy. The default is the clinic's. */
  url?: string;
  isExternal?: boolean;
  open: boolean;
  onClose?: () => void;
}

const DIALOG_SIZE_PX = { width: 620, height: 500 };
/** Identifies the platform's page, whose iframe is as high as its text. Other pages scroll inside the iframe. */
const PLATFORM_PRIVACY_PATH = "guest.php?service=Privacy";

async function openInPhoneBrowser(KIV: Kiv, url: string): Promise<void> {
  const { browserView, inAppBrowser } = KIV.bridge;
  const barColor = parseAccentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd"));
  try {
    if (await browserView.isAvailable()) return await browserView.open(url, { barColor });
  } catch (error) {
    KIV.log(error);
  }
  inAppBrowser.open(url, "_blank", "location=no");
}

/**
 * Returns the content height of the platform's privacy page, or undefined for other pages, which scroll inside the
 * iframe.
 */
function findPrivacyPageHeight({ contentDocument }: HTMLIFrameElement): number | undefined {
  return contentDocument?.URL.includes(PLATFORM_PRIVACY_PATH)
    ? contentDocument.documentElement.scrollHeight
    : undefined;
}

function PrivacyIframe({ url, barHeight }: { url: string; barHeight: number }) {
  const { config } = useKiv();
  const [height, setHeight] = useState<string>();
  const fullHeight = config.isMobile() ? "var(--screen-height, 100vh)" : `${DIALOG_SIZE_PX.height}px`;
  const remainingHeight = `calc(${fullHeight} - 2 * var(--ui-dialog-padding) - ${barHeight}px)`;
  return (
    <>
      {!height && <UiSpinner />}
      <iframe
        className="qv-privacy-frame"
        title={t("Privacy Policy")}
        src={url}
        style={{ height, visibility: height ? undefined : "hidden" }}
        onLoad={({ currentTarget }) => {
          const contentHeight = findPrivacyPageHeight(currentTarget);
          setHeight(contentHeight ? `${contentHeight}px` : remainingHeight);
        }}
      />
    </>
  );
}

/** Shows a privacy policy in a dialog, a new browser tab, or the phone's browser. */
export function PrivacyPolicyDialog(props: PrivacyPolicyDialogProps) {
  const KIV = useKiv();
  const { open, onClose } = props;
  const url = props.url || getPrivacyPolicyUrl(KIV);
  const isExternal = props.isExternal ?? isPrivacyPolicyExternal(KIV);
  const isPhoneApp = isMobileApp();
  const opensElsewhere = isPhoneApp || isExternal;
  const [barHeight, setBarHeight] = useState(0);
  const measureBar = useRef((bar: HTMLDivElement | null) => setBarHeight(bar?.offsetHeight ?? 0));

  // biome-ignore lint/correctness/useExhaustiveDependencies: the page opens only once each time the dialog opens
  useEffect(() => {
    if (!open) return;
    if (isPhoneApp) void openInPhoneBrowser(KIV, url);
    else if (isExternal) KIV.DM.openURLNewTab(url);
    if (opensElsewhere) onClose?.();
  }, [open]);

  const fullScreen = KIV.config.isMobile();
  return (
    <UiDialog
      open={open && !opensElsewhere}
      title={t("Privacy Policy")}
      onClose={onClose}
      fullScreen={fullScreen}
      maxHeight={`${DIALOG_SIZE_PX.height}px`}
      customStyle={fullScreen ? undefined : { ...DIALOG_SIZE_PX, maxWidth: "100%" }}
      titleAnchorEl={measureBar.current}
    >
      <PrivacyIframe url={url} barHeight={barHeight} />
    </UiDialog>
  );
}
