import { useEffect, useState } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { isPrivacyOutdated } from "../../../core/navigation/guard.ts";
import { submitChange } from "../../../core/page/change-tracker.ts";
import type { RequestContext } from "../../../core/page/request-context.ts";
import { ALWAYS_SETTLE_OPTIONS } from "../../../core/requests/requests.ts";
import {
  createKitView,
  UiButton,
  UiCheckbox,
  UiFlexBox,
  UiSpinner,
  UiStickyButton,
  UiText,
  useKiv,
} from "../../../kit/index.ts";
import { SignInStepCard, useHeaderBackButton, useHideBottomBar } from "../../../shell/components/index.ts";
import { PrivacyPolicyDialog } from "../../../shell/privacy/index.ts";
import { t } from "../../../translations/translator.ts";
import { getTimestamp } from "../../../utilities/clock.ts";
import { encodePathSegment } from "../../../utilities/path-segment.ts";
import { privacyPolicyChange } from "../profile-changes.ts";

/**
 * Saves the acceptance as a normal change of the user's data, for platforms that have no request for it. If the
 * platform then has no date of the acceptance, lets the user in until the session ends.
 */
async function saveConsentInProfile(KIV: Kiv, requestContext: RequestContext, before: string) {
  const userid = KIV.getLoggedUserId();
  const response = await KIV.ajaxRest({
    searchPath: `users/${encodePathSegment(userid)}`,
    ajax: { options: { method: "PUT" }, data: { userid, privacy: 1 } },
    ...ALWAYS_SETTLE_OPTIONS,
    requestContext,
  });
  if (response.result !== "OK") return response;
  await privacyPolicyChange.check(KIV, { before });
  if (KIV.isLoggedIn() && requestContext.isSameUser() && isPrivacyOutdated(KIV))
    KIV.permanentLocalStorage.set("privacyAcceptedAt", getTimestamp());
  return response;
}

/** Saves the acceptance of the privacy policy. Returns false if that fails; the user has then seen an error. */
async function acceptPrivacyPolicy(KIV: Kiv): Promise<boolean> {
  const before = String(KIV.getPrivacyHistoryPrivacyModified());
  const { state } = await submitChange(KIV, privacyPolicyChange, {
    subject: "privacy-policy",
    subjectName: t("Privacy Policy"),
    data: { before },
    async send(requestContext) {
      const response = await KIV.ajaxRest<number | string>({
        searchPath: `users/${encodePathSegment(KIV.getLoggedUserId())}/_privacy`,
        ajax: { options: { method: "PUT" } },
        background: true,
        requestContext,
      });
      // Saves nothing in another user's profile.
      if (!KIV.isLoggedIn() || !requestContext.isSameUser()) return response;
      // Without the date of the acceptance, the route guard would lead back to this page.
      if (response.result !== "OK" || !response.return) return saveConsentInProfile(KIV, requestContext, before);
      KIV.setPrivacyHistoryPrivacyModified(response.return);
      return response;
    },
    show({ state }, alert, requestContext) {
      // Opens the page that the user wanted to visit. If the sign-in has another pending step, that step opens first
      // and keeps the return route.
      if (state === "made") KIV.goToAnchorPage(null, "search");
      else requestContext.notify(alert);
    },
  });
  return state === "made";
}

export function UpdatePrivacyForm() {
  const KIV = useKiv();
  const [isAccepted, setIsAccepted] = useState(false);
  const [isPending, setIsPending] = useState(false);
  const [isPolicyOpen, setIsPolicyOpen] = useState(false);

  useHeaderBackButton();
  useHideBottomBar();
  useEffect(() => {
    // Disables the menu, because every entry would lead back to this page. The user can still sign out.
    KIV.trigger("setDisabled", true);
    return () => void KIV.trigger("setDisabled", KIV.isNavigationBlocked());
  }, [KIV]);

  const submitAcceptance = async () => {
    setIsPending(true);
    if (!(await acceptPrivacyPolicy(KIV))) setIsPending(false);
  };

  if (isPending) {
    return (
      <UiFlexBox horizontalAlign="center" verticalAlign="center">
        <UiSpinner />
      </UiFlexBox>
    );
  }
  const buttonProps = { disabled: !isAccepted, onClick: () => void submitAcceptance(), children: t("Update") };
  return (
    <>
      <SignInStepCard title={t("KIV Update Password Title")}>
        <UiText size="medium">
          {t("KIV Update Password SubTitle")} <b>{t("KIV General Privacy Policy")}</b>
        </UiText>
        <UiCheckbox checked={isAccepted} onClick={() => setIsAccepted(!isAccepted)} isTextClickable>
          {t("KIV Privacy Policy Accept")}{" "}
          <button type="button" className="ui-inline-link" onClick={() => setIsPolicyOpen(true)}>
            {t("KIV Updated Privacy Policy")}
          </button>
        </UiCheckbox>
        {KIV.config.isMobile() ? <UiStickyButton {...buttonProps} /> : <UiButton {...buttonProps} />}
      </SignInStepCard>
      <PrivacyPolicyDialog open={isPolicyOpen} onClose={() => setIsPolicyOpen(false)} />
    </>
  );
}

export const createUpdatePrivacyView = (KIV: Kiv) => createKitView(KIV, <UpdatePrivacyForm />);
