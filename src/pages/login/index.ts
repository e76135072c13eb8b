import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, type SubApp } from "../../screen/index.ts";
import { showLateScreen } from "../../shell/late-screen.ts";
import { loginGuard } from "./login-guard.ts";
import { type SignInParameters, signInController } from "./sign-in/controller.ts";
import { signOn } from "./single-sign-on/controls.ts";
import { readSsoRoute, type SsoParameters } from "./sso-post.ts";

export interface LoginApp extends SubApp {
  /** Sends the browser to an identity provider that wants its parameters posted. */
  handleSSOPostRedirection(url: string, params: SsoParameters): void;
}

declare module "../../core/kiv.ts" {
  interface AppEvents {
    "login:index": [parameters?: SignInParameters];
    "login:index:forced": [parameters?: SignInParameters];
    "login:forgot": [parameters?: { username?: string }];
    "login:vcode": [];
  }
}

export function register(KIV: Kiv): void {
  const app: LoginApp = {
    name: "LoginApp",
    page: "login",
    handleSSOPostRedirection: (url, params) =>
      void signOn(KIV, async ({ handleSSOPostRedirection }) => handleSSOPostRedirection(KIV, url, params)),
  };
  KIV.registerSubApp(app);

  const signIn = signInController(KIV);

  const run = <Parameters>(action: (parameters: Parameters) => void, parameters: Parameters) =>
    KIV.executeAction(app.name, action, [parameters], () => loginGuard(KIV));

  const late =
    <Code, Parameters>(load: () => Promise<Code>, show: (code: Code, parameters: Parameters) => void) =>
    (parameters: Parameters) =>
      void showLateScreen(KIV, load, (code) => show(code, parameters));
  const passwordRecovery = late(
    () => import("./recovery/screens.tsx"),
    ({ showRecovery }, parameters: { username?: string }) => showRecovery(KIV, parameters),
  );
  const loginCode = late(
    () => import("./login-code/screen.tsx"),
    ({ showLoginCode }, _: undefined) => showLoginCode(KIV),
  );

  const login = (parameters?: SignInParameters) => run(signIn.login, parameters);
  const loginForced = (parameters?: SignInParameters) => run(signIn.login, { ...parameters, forced: true });
  const forgotPassword = (parameters?: { username?: string }) => run(passwordRecovery, parameters ?? {});
  const contactCode = late(
    () => import("./contact-code/view.ts"),
    ({ showContactCode }, _: undefined) => showContactCode(KIV),
  );
  const validationCode = () => run(contactCode, undefined);
  const secondEmail = late(
    () => import("./second-email/view.ts"),
    ({ showSecondEmail }, token: string) => showSecondEmail(KIV, token),
  );

  KIV.addInitializer(() =>
    addRoutes({
      login: () => login(),
      "login/deferred": () => run(signIn.login, { isDeferred: true }),
      "login/forced": () => loginForced(),
      "login/forgot": () => forgotPassword(),
      "login/forgot/username/:username": (username) => forgotPassword({ username: username ?? undefined }),
      "login/vcode": () => validationCode(),
      "login/email-validation-code/:token": (token) => run(secondEmail, token ?? ""),
      "login/otp": () => run(loginCode, undefined),
      "login/spidFromApp/url/:url/params/:params": (url, params) => {
        const redirection = readSsoRoute(url ?? null, params ?? null);
        if (redirection) run(signIn.spidFromApp, redirection);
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
