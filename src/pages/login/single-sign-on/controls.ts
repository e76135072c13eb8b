import { faIdCard } from "@fortawesome/free-solid-svg-icons";
import type { Kiv } from "../../../core/kiv.ts";
import { t } from "../../../phrases/translator.ts";
import type { View, ViewEvents } from "../../../screen/index.ts";
import { registerIcons } from "../../../shell/icons.ts";
import "./saml-buttons.hbs";
import "./single-sign-on.css";
import "./spid-block.hbs";
import "./spid-buttons.hbs";

registerIcons({ "id-card": faIdCard });

/** Room below the list of providers in a frame that has to grow for it, in px. */
const FRAME_MARGIN = 10;

/** Goes to the provider by code that most people, who have a password, never need. */
export async function signOn(KIV: Kiv, go: (by: typeof import("./redirection.ts")) => Promise<void>): Promise<void> {
  KIV.TM.blockLoading();
  try {
    await go(await KIV.retryLoad(() => import("./redirection.ts")));
  } catch (failure) {
    KIV.log(failure);
    KIV.TM.unblockLoading();
    KIV.execute("KIV:alert:danger", { msg: t("Something Went Wrong") });
  }
}

export const toSpidProvider = (KIV: Kiv, { dataset }: HTMLElement) =>
  signOn(KIV, ({ spidLoginProvider }) => spidLoginProvider(KIV, dataset.idp ?? ""));

function chooseSpidProvider(KIV: Kiv, view: View, button: HTMLElement): void {
  if (KIV.config.isMobile()) {
    void signOn(KIV, async () => {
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
  KIV.TM.resizeThisFrame(isOpen && overflow > 0 ? overflow + FRAME_MARGIN : 0);
}

/** The sign-in form's controls for every way in that is not the password. */
export function signOnEvents(KIV: Kiv, view: View): ViewEvents {
  const instead = (action: (KIV: Kiv) => void) => (event: Event) => {
    event.preventDefault();
    action(KIV);
  };
  // Came with the form of the insurer's clinics, the only one that has these buttons.
  const external = (go: (by: typeof import("./external-login.ts")) => void) =>
    instead(() => void import("./external-login.ts").then(go, KIV.log));
  return {
    "click .qv-js-loginWithSaml": (_, button) =>
      signOn(KIV, ({ loginWithSaml }) => loginWithSaml(KIV, Number(button.getAttribute("saml-id")))),
    "click .qv-js-loginWithSpid": (_, button) => chooseSpidProvider(KIV, view, button),
    "click .qv-js-spid-button": (_, button) => toSpidProvider(KIV, button),
    "click #externalLoginBtn": external(({ externalLogin }) => externalLogin(KIV)),
    "click #externalRegisterBtn": external(({ externalRegistration }) => externalRegistration(KIV)),
    "click #externalForgotPwdBtn": external(({ externalPasswordRecovery }) => externalPasswordRecovery(KIV)),
    "click #ot_registration": instead(() => KIV.changePage("profile", "profile/ot_registration")),
  };
}
