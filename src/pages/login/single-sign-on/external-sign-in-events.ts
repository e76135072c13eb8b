import type { Kiv } from "../../../core/kiv.ts";
import type { View, ViewEvents } from "../../../framework/index.ts";
import { t } from "../../../translations/translator.ts";
import "./saml-buttons.hbs";
import "./single-sign-on.css";
import "./spid-block.hbs";
import "./spid-buttons.hbs";

/** Space below the list of providers when the app's frame grows. */
const SPACE_BELOW_LIST_PX = 10;

/**
 * Imports the code for external sign-ins and calls `run` with it. This code is lazy, because most users sign in with a
 * password.
 */
export async function importAndRunExternalSignIn(
  KIV: Kiv,
  run: (code: typeof import("./provider-redirect.ts")) => Promise<void>,
): Promise<void> {
  KIV.TM.blockLoading();
  try {
    await run(await KIV.retryLoad(() => import("./provider-redirect.ts")));
  } catch (error) {
    KIV.log(error);
    KIV.TM.unblockLoading();
    KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
  }
}

export const openSpidProvider = (KIV: Kiv, { dataset }: HTMLElement) =>
  importAndRunExternalSignIn(KIV, ({ spidLoginProvider }) => spidLoginProvider(KIV, dataset.idp ?? ""));

function toggleSpidProviders(KIV: Kiv, view: View, button: HTMLElement): void {
  if (KIV.config.isMobile()) {
    void importAndRunExternalSignIn(KIV, async () => {
      const { SpidProvidersDialog } = await KIV.retryLoad(() => import("./providers-dialog.ts"));
      KIV.TM.unblockLoading();
      KIV.execute("KIV:dialog:show", new SpidProvidersDialog(KIV));
    });
    return;
  }
  const list = view.find(".qv-spid-buttons-container");
  if (!list) return;
  KIV.TM.invertVisibility(list);
  const isOpen = !KIV.TM.isHidden(list);
  button.setAttribute("aria-expanded", String(isOpen));
  const overflow = list.getBoundingClientRect().bottom - document.body.getBoundingClientRect().height;
  KIV.TM.resizeThisFrame(isOpen && overflow > 0 ? overflow + SPACE_BELOW_LIST_PX : 0);
}

/** Creates the event handlers for the buttons of external sign-ins and of the insurer's own forms. */
export function createExternalSignInEvents(KIV: Kiv, view: View): ViewEvents {
  const createClickHandler = (action: (KIV: Kiv) => void) => (event: Event) => {
    event.preventDefault();
    action(KIV);
  };
  // Imports the code without a retry or loading mask. Only the form of the insurer's clinics has these buttons, and
  // that form has already loaded the code.
  const createInsurerHandler = (action: (code: typeof import("./insurer-sign-in.ts")) => void) =>
    createClickHandler(() => void import("./insurer-sign-in.ts").then(action, KIV.log));
  return {
    "click .qv-js-loginWithSaml": (_, button) =>
      importAndRunExternalSignIn(KIV, ({ loginWithSaml }) =>
        loginWithSaml(KIV, Number(button.getAttribute("saml-id"))),
      ),
    "click .qv-js-loginWithSpid": (_, button) => toggleSpidProviders(KIV, view, button),
    "click .qv-js-spid-button": (_, button) => openSpidProvider(KIV, button),
    "click #externalLoginBtn": createInsurerHandler(({ externalLogin }) => externalLogin(KIV)),
    "click #externalRegisterBtn": createInsurerHandler(({ openInsurerRegistration }) => openInsurerRegistration(KIV)),
    "click #externalForgotPwdBtn": createInsurerHandler(({ openInsurerPasswordRecovery }) =>
      openInsurerPasswordRecovery(KIV),
    ),
    "click #ot_registration": createClickHandler(() => KIV.changePage("profile", "profile/ot_registration")),
  };
}
