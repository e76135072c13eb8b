import { useEffect, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { makeChange } from "../../../core/page/ledger.ts";
import { certain } from "../../../core/requests/requests.ts";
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
import { ScreenCard, useHeaderBack, useHiddenBottomBar } from "../../../shell/components/index.ts";
import { PrivacyPolicyDialog } from "../../../shell/privacy/index.ts";
import { pathSegment } from "../../../utilities/path-segment.ts";
import { acceptedPolicy } from "../changes.ts";

/** Answers whether the platform has taken note; otherwise the person knows why not. */
async function acceptPrivacy(KIV: Kiv): Promise<boolean> {
  const { state } = await makeChange(KIV, acceptedPolicy, {
    matter: "privacy-policy",
    about: t("Privacy Policy"),
    data: { before: String(KIV.getPrivacyHistoryPrivacyModified()) },
    async send(outcome) {
      const answer = await KIV.ajaxRest<number | string>({
        searchPath: `users/${pathSegment(KIV.getLoggedUserId())}/_privacy`,
        ajax: { options: { method: "PUT" } },
        ...certain,
        outcome,
      });
      // Without the moment the guard would lead back here.
      if (!answer.return) return { ...answer, result: "ERROR" };
      if (KIV.isLoggedIn() && outcome.isOurs()) KIV.setPrivacyHistoryPrivacyModified(answer.return);
      return answer;
    },
    show({ state }, alert, outcome) {
      // A step of the sign-in that still waits finds its own way on to where the person was going.
      if (state === "made") KIV.goToAnchorPage(null, "search");
      else outcome.tell(alert);
    },
  });
  return state === "made";
}

export function UpdatePrivacyForm() {
  const KIV = useKiv();
  const [isAccepted, setAccepted] = useState(false);
  const [isPending, setPending] = useState(false);
  const [isPolicyOpen, setPolicyOpen] = useState(false);

  useHeaderBack();
  useHiddenBottomBar();
  useEffect(() => {
    // Every menu entry leads back here; signing out is the other way on.
    KIV.trigger("setDisabled", true);
    return () => void KIV.trigger("setDisabled", KIV.isUserHeld());
  }, [KIV]);

  const update = async () => {
    setPending(true);
    if (!(await acceptPrivacy(KIV))) setPending(false);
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
        <UiCheckbox checked={isAccepted} onClick={() => setAccepted(!isAccepted)} ticksByText>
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
