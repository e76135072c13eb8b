import type { Kiv } from "../../../core/kiv.ts";
import { isInsurerPortal } from "../../../core/session/insurer-portal.ts";
import type { LoginData } from "../../../core/session/login.ts";
import { loadDraft } from "../../../core/storage/drafts.ts";
import { getAccountHolderLogin, loadPendingFamilyMember } from "../../../core/storage/pending-family-member.ts";
import { syncReturnRouteWithHistory } from "../../../scheduling/booking-return-route.ts";
import { showLazyScreen } from "../../../shell/lazy-screen.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { importAndRunExternalSignIn } from "../single-sign-on/external-sign-in-events.ts";
import type { SsoParameters } from "../sso-parameters.ts";
import type { SignInParameters } from "./sign-in-template-data.ts";
import { createSignInView, type SentPasswordModule, USERNAME_DRAFT_STORAGE_KEY } from "./sign-in-view.ts";

export type { SignInParameters };

/** Collects the values that other pages have saved for the sign-in page, and deletes most of them. */
function takeSavedSignInParameters(KIV: Kiv, newParameters?: SignInParameters): SignInParameters {
  const { localStorage } = KIV;
  // Deletes the start time of an external sign-in, because the user has returned without completing it.
  localStorage.unset("externalSignInStartedAt");
  const savedParameters = localStorage.get("forgotPasswordOptions");
  const initialParameters = empty(newParameters) ? localStorage.take("forgotPasswordOptions") : newParameters;
  const fromRegister = localStorage.take("fromRegister") ?? savedParameters?.fromRegister;
  const { name } = loadDraft(KIV, USERNAME_DRAFT_STORAGE_KEY) as Record<string, string | undefined>;
  return {
    ...initialParameters,
    // Uses the typed username only if no other page has passed on a username.
    ...(name && !initialParameters?.phone && { phone: name }),
    ...(fromRegister !== undefined && { fromRegister }),
    familyToAdd: loadPendingFamilyMember(KIV),
    accountHolderLogin: getAccountHolderLogin(KIV),
  };
}

export function createSignInController(KIV: Kiv) {
  function login(newParameters?: SignInParameters): void {
    syncReturnRouteWithHistory(KIV);
    const parameters = takeSavedSignInParameters(KIV, newParameters);
    const showView = (sentPassword?: SentPasswordModule) => {
      const view = createSignInView(KIV, parameters, sentPassword);
      view.on("form:submit", (data: LoginData) => {
        // Loads the family member from storage again, because the saved data may have expired while the page was open.
        KIV.LM.doLogin(data, view, loadPendingFamilyMember(KIV), false);
      });
      KIV.mainRegion.show(view, "never ages");
      if (parameters.familyToAdd) {
        KIV.retryLoad(() => import("./family-reminder.ts")).then(
          ({ removeReminderOnExpiry }) => removeReminderOnExpiry(KIV, view),
          KIV.log,
        );
      }
      return view;
    };
    if (isInsurerPortal(KIV) && !parameters.forced) {
      void showLazyScreen(
        KIV,
        () => import("../single-sign-on/portal-forms.ts"),
        () => showView(),
      );
      return;
    }
    if (!parameters.status && !parameters.media) {
      showView();
      return;
    }
    // Saves the message about the new password, so that it is still shown after a reload.
    KIV.localStorage.set("forgotPasswordOptions", parameters);
    void showLazyScreen(
      KIV,
      () => import("../sent-password/sent-password.ts"),
      (sentPassword) => {
        const view = showView(sentPassword);
        // Saves the message again, because closing the previous sign-in form may have deleted it.
        KIV.localStorage.set("forgotPasswordOptions", parameters);
        view.on("destroy", () => {
          const { status, media } = KIV.localStorage.get("forgotPasswordOptions") ?? {};
          // Deletes the message when the form closes. An entry without `status` and `media` contains only a username,
          // which the next page still needs.
          if (status || media) KIV.localStorage.unset("forgotPasswordOptions");
        });
      },
    );
  }

  return {
    login,
    /**
     * Redirects to an identity provider with the parameters from the phone app. Opens the sign-in form first, so that
     * it is shown if the external sign-in fails.
     */
    spidFromApp(redirection: { url: string; params: SsoParameters }): void {
      login();
      void importAndRunExternalSignIn(KIV, ({ spidFromApp }) => spidFromApp(KIV, redirection));
    },
  };
}
