/*
 * Connects the login addresses and the "login:…" events to the screens behind them. A route or an
 * event ends in the same action, which runGuarded hands to KIV.executeAction together with
 * signInPageGuard. Sign-in itself goes to the controller created here, while the recovery, code
 * and e-mail screens are imported when their action runs. Events differ from routes in that they
 * change the address themselves and can carry parameters.
 */
import type { Kiv } from "../../core/kiv.ts";
import { addRoutes, type SubApp } from "../../framework/index.ts";
import { showLazyScreen } from "../../shell/lazy-screen.ts";
import { createSignInController, type SignInParameters } from "./sign-in/sign-in-controller.ts";
import { signInPageGuard } from "./sign-in-page-guard.ts";
import { importAndRunExternalSignIn } from "./single-sign-on/external-sign-in-events.ts";
import { parseSsoRoute, type SsoParameters } from "./sso-parameters.ts";

export interface LoginApp extends SubApp {
  /** Redirects the browser to an identity provider that requires a POST request. */
  handleSSOPostRedirection(url: string, params: SsoParameters): void;
}

/**
 * Adds the events to the shared map by declaration merging. A tuple lists the arguments of its
 * event, and the optional element allows triggering it without parameters.
 */
declare module "../../core/kiv.ts" {
  interface KivEventMap {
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
    // The redirect code is imported on the first call. The void operator drops the promise,
    // because the interface promises no result.
    handleSSOPostRedirection: (url, params) =>
      void importAndRunExternalSignIn(KIV, async ({ handleSSOPostRedirection }) =>
        handleSSOPostRedirection(KIV, url, params),
      ),
  };
  KIV.registerSubApp(app);

  const signInController = createSignInController(KIV);

  // Wraps the single parameter in an array, because executeAction takes a list of arguments. The
  // guard is passed as a function, so it judges the state at the time of the call and not at
  // registration.
  const runGuarded = <Parameters>(action: (parameters: Parameters) => void, parameters: Parameters) =>
    KIV.executeAction(app.name, action, [parameters], () => signInPageGuard(KIV));

  // Works in two steps: load and show are fixed at registration, the parameters follow with the
  // call. The import must stay inside the load function, otherwise the screen's code would be
  // fetched at startup.
  const createLazyAction =
    <Code, Parameters>(load: () => Promise<Code>, show: (code: Code, parameters: Parameters) => void) =>
    (parameters: Parameters) =>
      void showLazyScreen(KIV, load, (code) => show(code, parameters));
  const passwordRecovery = createLazyAction(
    () => import("./recovery/recovery-pages.tsx"),
    ({ showPasswordRecovery }, parameters: { username?: string }) => showPasswordRecovery(KIV, parameters),
  );
  // The unused parameter typed undefined fixes the type of the action's parameters, so callers
  // have to pass undefined explicitly.
  const loginCode = createLazyAction(
    () => import("./login-code/login-code-page.tsx"),
    ({ showLoginCodePage }, _: undefined) => showLoginCodePage(KIV),
  );

  const login = (parameters?: SignInParameters) => runGuarded(signInController.login, parameters);
  // The flag stands after the spread, so it wins over a forced value in the parameters. { status:
  // "waiting" } becomes { status: "waiting", forced: true }, and undefined becomes { forced: true
  // }.
  const loginForced = (parameters?: SignInParameters) =>
    runGuarded(signInController.login, { ...parameters, forced: true });
  // The empty object is needed because showPasswordRecovery destructures its second argument.
  const forgotPassword = (parameters?: { username?: string }) => runGuarded(passwordRecovery, parameters ?? {});
  const verificationPage = createLazyAction(
    () => import("./contact-code/verification-page.ts"),
    ({ showVerificationPage }, _: undefined) => showVerificationPage(KIV),
  );
  const validationCode = () => runGuarded(verificationPage, undefined);
  const secondEmail = createLazyAction(
    () => import("./second-email/validate-email.ts"),
    ({ showEmailValidation }, token: string) => showEmailValidation(KIV, token),
  );

  KIV.addInitializer(() =>
    addRoutes({
      // The arrow function drops whatever the router passes, so no route value can end up as
      // sign-in parameters.
      login: () => login(),
      "login/deferred": () => runGuarded(signInController.login, { isDeferred: true }),
      "login/forced": () => loginForced(),
      "login/forgot": () => forgotPassword(),
      "login/forgot/username/:username": (username) => forgotPassword({ username: username ?? undefined }),
      "login/vcode": () => validationCode(),
      "login/email-validation-code/:token": (token) => runGuarded(secondEmail, token ?? ""),
      "login/otp": () => runGuarded(loginCode, undefined),
      "login/spidFromApp/url/:url/params/:params": (url, params) => {
        // Without a usable redirection nothing happens at all: neither the guard nor the
        // controller is called.
        const redirection = parseSsoRoute(url ?? null, params ?? null);
        if (redirection) runGuarded(signInController.spidFromApp, redirection);
      },
    }),
  );

  const createPageOpener =
    <Parameters>(route: string, action: (parameters?: Parameters) => void) =>
    (parameters?: Parameters) => {
      // The address changes before the action starts, because the guard decides by the current
      // route. The action is then called directly, since the route handler could not receive the
      // event's parameters.
      KIV.navigate(route, {});
      action(parameters);
    };
  KIV.on("login:index", createPageOpener("login", login));
  KIV.on("login:index:forced", createPageOpener("login/forced", loginForced));
  KIV.on("login:forgot", createPageOpener("login/forgot", forgotPassword));
  KIV.on("login:vcode", createPageOpener("login/vcode", validationCode));
}
