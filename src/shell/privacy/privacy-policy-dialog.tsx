import { useEffect, useRef, useState } from "react";
import type { Kiv } from "../../core/kiv.ts";
import { UiDialog, UiSpinner, useKiv } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { accentColor } from "../../utilities/accent-color.ts";
import { isMobileApp } from "../../utilities/browser.ts";
import { getPrivacyPolicyUrl, isPrivacyPolicyExternal } from "./privacy-policy.ts";
import "./privacy.css";

interface PrivacyPolicyDialogProps {
  /** The clinic's own privacy page when absent. */
  url?: string;
  isExternal?: boolean;
  open: boolean;
  onClose?: () => void;
}

const SIZE = { width: 620, height: 500 };
/** The platform's page is as long as its text and scrolls with the dialog; any other page scrolls by itself. */
const PLATFORM_PAGE = "guest.php?service=Privacy";

async function openOnPhone(KIV: Kiv, address: string): Promise<void> {
  const { browserView, inAppBrowser } = KIV.bridge;
  const barColor = accentColor(KIV.config.getInstanceConfig("kiv_buttonBckgnd"));
  try {
    if (await browserView.isAvailable()) return await browserView.open(address, { barColor });
  } catch (error) {
    KIV.log(error);
  }
  inAppBrowser.open(address, "_blank", "location=no");
}

/** Height of the framed text; nothing for a page of another host, which cannot be measured. */
function textHeight({ contentDocument }: HTMLIFrameElement): number | undefined {
  return contentDocument?.URL.includes(PLATFORM_PAGE) ? contentDocument.documentElement.scrollHeight : undefined;
}

function PrivacyFrame({ address, barHeight }: { address: string; barHeight: number }) {
  const { config } = useKiv();
  const [height, setHeight] = useState<string>();
  const fullHeight = config.isMobile() ? "var(--screen-height, 100vh)" : `${SIZE.height}px`;
  const restOfDialog = `calc(${fullHeight} - 2 * var(--ui-dialog-padding) - ${barHeight}px)`;
  return (
    <>
      {!height && <UiSpinner />}
      <iframe
        className="qv-privacy-frame"
        title={t("Privacy Policy")}
        src={address}
        style={{ height, visibility: height ? undefined : "hidden" }}
        onLoad={({ currentTarget }) => {
          const text = textHeight(currentTarget);
          setHeight(text ? `${text}px` : restOfDialog);
        }}
      />
    </>
  );
}

/** Shows a privacy text: in a dialog, in a window of its own, or in the phone's browser. */
export function PrivacyPolicyDialog(props: PrivacyPolicyDialogProps) {
  const KIV = useKiv();
  const { open, onClose } = props;
  const address = props.url || getPrivacyPolicyUrl(KIV);
  const isExternal = props.isExternal ?? isPrivacyPolicyExternal(KIV);
  const isPhoneApp = isMobileApp();
  const opensElsewhere = isPhoneApp || isExternal;
  const [barHeight, setBarHeight] = useState(0);
  const measureBar = useRef((bar: HTMLDivElement | null) => setBarHeight(bar?.offsetHeight ?? 0));

  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening shows the page once
  useEffect(() => {
    if (!open) return;
    if (isPhoneApp) void openOnPhone(KIV, address);
    else if (isExternal) KIV.DM.openURLNewTab(address);
    if (opensElsewhere) onClose?.();
  }, [open]);

  const fullScreen = KIV.config.isMobile();
  return (
    <UiDialog
      open={open && !opensElsewhere}
      title={t("Privacy Policy")}
      onClose={onClose}
      fullScreen={fullScreen}
      maxHeight={`${SIZE.height}px`}
      customStyle={fullScreen ? undefined : { ...SIZE, maxWidth: "100%" }}
      titleAnchorEl={measureBar.current}
    >
      <PrivacyFrame address={address} barHeight={barHeight} />
    </UiDialog>
  );
}
