import { useEffect, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { awaitOutcome, type Outcome } from "../../../core/page/outcome.ts";
import {
  kitView,
  UiButton,
  UiCheckbox,
  UiFlexBox,
  UiSpinner,
  UiStickyButton,
  UiText,
  useKiv,
} from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ScreenCard } from "../../../shell/components/index.ts";
import { PrivacyPolicyDialog } from "../../../shell/privacy/index.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";

/** Resolves with true when the platform has taken note; otherwise the person knows why not. */
async function acceptPrivacy(KIV: Kiv, outcome: Outcome): Promise<boolean> {
  const answer = await KIV.ajaxRest<number | string>({
    searchPath: `users/${pathSegment(KIV.getLoggedUserId())}/_privacy`,
    ajax: { options: { method: "PUT" } },
    preventThrowException: true,
    outcome,
  }).catch(() => undefined);
  if (answer?.result === "OK" && answer.return) {
    if (KIV.isLoggedIn()) KIV.setPrivacyHistoryPrivacyModified(answer.return);
    return true;
  }
  if (answer) outcome.tell({ type: "danger", msg: answer.msg || t("Something Went Wrong") });
  return false;
}

export function UpdatePrivacyForm() {
  const KIV = useKiv();
  const [isAccepted, setAccepted] = useState(false);
  const [isPending, setPending] = useState(false);
  const [isPolicyOpen, setPolicyOpen] = useState(false);

  useEffect(() => {
    KIV.trigger("showBack", false);
    KIV.trigger("hideBottomBar", true);
    // Every menu entry leads back here; signing out is the other way on.
    KIV.trigger("setDisabled", true);
    return () => {
      KIV.trigger("hideBottomBar", false);
      KIV.trigger("setDisabled", KIV.isUserHeld());
    };
  }, [KIV]);

  const update = async () => {
    setPending(true);
    const outcome = awaitOutcome(KIV, { about: t("Privacy Policy") });
    if (!(await acceptPrivacy(KIV, outcome))) setPending(false);
    // A step of the sign-in that still waits finds its own way on to where the person was going.
    else if (outcome.isHere()) KIV.goToAnchorPage(null, "search");
  };

  if (isPending) {
    return (
      <UiFlexBox horizontalAlign="center" verticalAlign="center">
        <UiSpinner />
      </UiFlexBox>
    );
  }
  const button = { disabled: !isAccepted, onClick: () => void update(), children: t("Update") };
  return (
    <>
      <ScreenCard title={t("KIV Update Password Title")}>
        <UiText size="medium">
          {t("KIV Update Password SubTitle")} <b>{t("KIV General Privacy Policy")}</b>
        </UiText>
        <UiCheckbox checked={isAccepted} onClick={() => setAccepted(!isAccepted)}>
          {t("KIV Privacy Policy Accept")}{" "}
          <button type="button" className="ui-inline-link" onClick={() => setPolicyOpen(true)}>
            {t("KIV Updated Privacy Policy")}
          </button>
        </UiCheckbox>
        {KIV.config.isMobile() ? <UiStickyButton {...button} /> : <UiButton {...button} />}
      </ScreenCard>
      <PrivacyPolicyDialog open={isPolicyOpen} onClose={() => setPolicyOpen(false)} />
    </>
  );
}

export const updatePrivacyView = (KIV: Kiv) => kitView(KIV, <UpdatePrivacyForm />);
