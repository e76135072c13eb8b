import type { Kiv } from "../../../core/kiv.ts";
import type { LoginData } from "../../../core/session/login.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { changeVisit, readVisit } from "../../../visit/visit.ts";
import { spidFromApp } from "../single-sign-on/redirection.ts";
import type { SsoParameters } from "../sso-post.ts";
import type { SignInParameters } from "./context.ts";
import { signInView } from "./view.ts";

export type { SignInParameters };

/** What other pages left for the sign-in page; each is told once. */
function collectParameters(KIV: Kiv, given?: SignInParameters): SignInParameters {
  const take = <Value>(key: string): Value | undefined => {
    const value = KIV.localStorage.get<Value>(key);
    if (value !== undefined) KIV.localStorage.unset(key);
    return value;
  };
  const start = empty(given) ? take<SignInParameters>("forgotPasswordOptions") : given;
  const fromRegister = take<string>("fromRegister");
  const visit = { selectedAvl: readVisit(KIV, "selected"), selectedAvl_searchObj: readVisit(KIV, "selectedFor") };
  changeVisit(KIV, { selected: undefined, selectedFor: undefined });
  return {
    ...start,
    ...(fromRegister !== undefined && { fromRegister }),
    familyToAdd: KIV.localStorage.get<SignInParameters["familyToAdd"]>("familyToAdd") ?? null,
    ...visit,
  };
}

export function signInController(KIV: Kiv) {
  function login(given?: SignInParameters): void {
    const parameters = collectParameters(KIV, given);
    const view = signInView(KIV, parameters);
    view.on("form:submit", (data: LoginData) => {
      KIV.LM.doLogin(data, view, parameters.familyToAdd, false);
    });
    KIV.mainRegion.show(view);
  }

  return {
    login,
    /** The form stands behind it, for the case that the sign-on leads nowhere. */
    spidFromApp(redirection: { url: string; params: SsoParameters }): void {
      login();
      spidFromApp(KIV, redirection);
    },
  };
}
