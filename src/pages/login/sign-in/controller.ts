import type { Kiv } from "../../../core/kiv.ts";
import { readDraft } from "../../../core/memory/drafts.ts";
import { nameOfHolder, waitingRelative } from "../../../core/memory/waiting-relative.ts";
import { isInsurersPortal } from "../../../core/session/insurer-portal.ts";
import type { LoginData } from "../../../core/session/login.ts";
import { showLateScreen } from "../../../shell/late-screen.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { keepWayBack } from "../../../visit/behind-sign-in.ts";
import { signOn } from "../single-sign-on/controls.ts";
import type { SsoParameters } from "../sso-post.ts";
import type { SignInParameters } from "./context.ts";
import { DRAFT, type SentPassword, signInView } from "./view.ts";

export type { SignInParameters };

/** What other pages left for the sign-in page; each is told once. */
function collectParameters(KIV: Kiv, given?: SignInParameters): SignInParameters {
  const { localStorage } = KIV;
  // Whoever is here again has given it up.
  localStorage.unset("signsOnSince");
  const kept = localStorage.get("forgotPasswordOptions");
  const start = empty(given) ? localStorage.take("forgotPasswordOptions") : given;
  const fromRegister = localStorage.take("fromRegister") ?? kept?.fromRegister;
  const { name } = readDraft(KIV, DRAFT) as Record<string, string | undefined>;
  return {
    ...start,
    // What the platform has stored since wins over what was typed.
    ...(name && !start?.phone && { phone: name }),
    ...(fromRegister !== undefined && { fromRegister }),
    familyToAdd: waitingRelative(KIV),
    nameOfHolder: nameOfHolder(KIV),
  };
}

export function signInController(KIV: Kiv) {
  function login(given?: SignInParameters): void {
    keepWayBack(KIV);
    const parameters = collectParameters(KIV, given);
    const show = (sentPassword?: SentPassword) => {
      const view = signInView(KIV, parameters, sentPassword);
      view.on("form:submit", (data: LoginData) => {
        // Asked again: the page may have stood open for hours.
        KIV.LM.doLogin(data, view, waitingRelative(KIV), false);
      });
      KIV.mainRegion.show(view, "never ages");
      if (parameters.familyToAdd) {
        KIV.retryLoad(() => import("./promises.ts")).then(({ endPromises }) => endPromises(KIV, view), KIV.log);
      }
      return view;
    };
    if (isInsurersPortal(KIV) && !parameters.forced) {
      void showLateScreen(
        KIV,
        () => import("../single-sign-on/portal-forms.ts"),
        () => show(),
      );
      return;
    }
    if (!parameters.status && !parameters.media) {
      show();
      return;
    }
    // Whoever has to load the page again must still hear of it.
    KIV.localStorage.set("forgotPasswordOptions", parameters);
    void showLateScreen(
      KIV,
      () => import("../sent-password/controls.ts"),
      (sentPassword) => {
        const view = show(sentPassword);
        // A phone may load the page again while its owner looks for the message.
        KIV.localStorage.set("forgotPasswordOptions", parameters);
        view.on("destroy", () => {
          const { status, media } = KIV.localStorage.get("forgotPasswordOptions") ?? {};
          // Otherwise it is the name that the next step leads back to.
          if (status || media) KIV.localStorage.unset("forgotPasswordOptions");
        });
      },
    );
  }

  return {
    login,
    /** The form stands behind it, for the case that the sign-on leads nowhere. */
    spidFromApp(redirection: { url: string; params: SsoParameters }): void {
      login();
      void signOn(KIV, ({ spidFromApp }) => spidFromApp(KIV, redirection));
    },
  };
}
