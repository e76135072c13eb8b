/*
 * Shows a session warning as a React dialog above the page and hands back the function that
 * removes it. The dialog counts down to the end of the warning and passes clicks on to its
 * callbacks. It never closes itself, not even at zero, so the caller has to call the returned
 * function.
 */
import { useEffect, useState } from "react";
import { formatCountdown } from "../../core/formats/date-helpers.ts";
import type { Kiv } from "../../core/kiv.ts";
import { kitView, UiButton, UiDialog, UiFlexBox, UiText } from "../../kit/index.ts";
import { t } from "../../phrases/translator.ts";
import { countDown } from "./clock.ts";
import { type ShowWarning, type Warning, warningLabel, warningTexts } from "./warning-content.ts";

function TimeoutDialog({ KIV, ...warning }: Warning & { KIV: Kiv }) {
  const { type, end, onConfirm, onLeave } = warning;
  // Computed only on the first render, so the label keeps the time that was left at opening while
  // the visible countdown moves on.
  const [label] = useState(() => warningLabel(KIV, warning));
  const [secondsLeft, setSecondsLeft] = useState(0);
  const [loading, setLoading] = useState(false);
  useEffect(() => countDown(end, setSecondsLeft), [end]);
  const { lines, button } = warningTexts(KIV, type);
  const confirm = () => {
    // Not set back here: the button stays busy until the caller closes the dialog.
    setLoading(true);
    onConfirm();
  };
  return (
    <UiDialog open closeButton={false} outClick={false} label={label}>
      <UiDialog.Content>
        <UiFlexBox gap="standard">
          {lines.map((line) => (
            <UiText key={line} size="medium">
              {line}
            </UiText>
          ))}
          <div role="timer">
            <UiText size="large" weight="semiBold">
              {formatCountdown(KIV, secondsLeft)}
            </UiText>
          </div>
        </UiFlexBox>
      </UiDialog.Content>
      <UiDialog.Footer>
        {onLeave && (
          <UiButton type="light" onClick={onLeave}>
            {t("Kiosk Somebody Else")}
          </UiButton>
        )}
        <UiButton loading={loading} onClick={confirm}>
          {button}
        </UiButton>
      </UiDialog.Footer>
    </UiDialog>
  );
}

export const showWarning: ShowWarning = (KIV, warning) => {
  const view = kitView(KIV, <TimeoutDialog KIV={KIV} {...warning} />);
  document.body.append(view.render().el);
  view.show();
  return () => view.destroy();
};
