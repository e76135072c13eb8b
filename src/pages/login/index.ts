import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { unavailableView } from "../../shell/unavailable.ts";
import { loginGuard } from "./login-guard.ts";
import { type SignInParameters, signInController } from "./sign-in/controller.ts";
import { handleSSOPostRedirection, readSsoRoute, type SsoParameters } from "./sso-post.ts";

export interface LoginApp extends SubApp {
  /** Sends the browser to an identity provider that wants its parameters posted. */
  handleSSOPostRedirection(url: string, params: SsoParameters): void;
}

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "login:index": [parameters?: SignInParameters];
    "login:index:forced": [parameters?: SignInParameters];
    "login:forgot": [parameters?: { username?: string }];
    "login:vcode": [parameters?: unknown];
  }
}

export function register(KIV: Kiv): void {
  const app: LoginApp = {
    name: "LoginApp",
    page: "login",
    handleSSOPostRedirection: (url, params) => handleSSOPostRedirection(KIV, url, params),
  };
  KIV.registerSubApp(app);

  const signIn = signInController(KIV);

  const run = <Parameters>(action: (parameters: Parameters) => void, parameters: Parameters) =>
    KIV.executeAction(app.name, action, [parameters], () => loginGuard(KIV));

  // Each page that is still to come takes the place of its `comingPage` here.
  const comingPage = (title: string) => (_parameters: unknown) => {
    const isSignedIn = KIV.isLoggedIn();
    const onBack = () => (isSignedIn ? KIV.LM.doLogout() : KIV.changePage("login"));
    const backLabel = isSignedIn ? "Logout" : "Back To Sign In";
    KIV.mainRegion.show(unavailableView(KIV, { title, backLabel, onBack }));
  };
  const passwordRecovery = comingPage("I Forgot My Password");
  const contactValidation = comingPage("Contact Validation Title");
  const emailValidation = comingPage("Email Validation Title");
  const loginCode = comingPage("Login Code Title");
  const ssoFromPhoneApp = comingPage("Single Sign On Title");

  const login = (parameters?: SignInParameters) => run(signIn.login, parameters);
  const loginForced = (parameters?: SignInParameters) => run(signIn.login, { ...parameters, forced: true });
  const forgotPassword = (parameters?: { username?: string }) => run(passwordRecovery, parameters);
  const validationCode = (parameters?: unknown) => run(contactValidation, parameters);

  KIV.addInitializer(() =>
    addRoutes({
      login: () => login(),
      "login/deferred": () => run(signIn.login, { isDeferred: true }),
      "login/forced": () => loginForced(),
      "login/forgot": () => forgotPassword(),
      "login/forgot/username/:username": (username) => forgotPassword({ username: username ?? undefined }),
      "login/vcode": () => validationCode(),
      "login/email-validation-code/:token": (token) => run(emailValidation, { token }),
      "login/otp": () => run(loginCode, undefined),
      "login/spidFromApp/url/:url/params/:params": (url, params) => {
        const redirection = readSsoRoute(url ?? null, params ?? null);
        if (redirection) run(ssoFromPhoneApp, redirection);
      },
    }),
  );

  const show =
    <Parameters>(route: string, action: (parameters?: Parameters) => void) =>
    (parameters?: Parameters) => {
      KIV.navigate(route, {});
      action(parameters);
    };
  KIV.on("login:index", show("login", login));
  KIV.on("login:index:forced", show("login/forced", loginForced));
  KIV.on("login:forgot", show("login/forgot", forgotPassword));
  KIV.on("login:vcode", show("login/vcode", validationCode));
}
