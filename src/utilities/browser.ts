const userAgentMatches = (pattern: RegExp) => pattern.test(navigator.userAgent);
const hasWindowProperty = (name: string) => Boolean(Reflect.get(window, name));

/**
 * Returns true in the phone app, and in a browser that simulates the phone app with `forceMobileApp`. With
 * `excludesSimulation`, returns true only in the real phone app.
 */
export function isMobileApp(excludesSimulation = false): boolean {
  const globals = window.KIV_globals;
  return Boolean(globals?.fromMobileApp) && !(excludesSimulation && globals?.isFakeMobileApp);
}

export const isMobileNavigator = () =>
  userAgentMatches(/Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i);
export const isAndroidDevice = () => userAgentMatches(/Android/i);
export const isIpad = () => userAgentMatches(/iPad/);

export function isAppleDevice(): boolean {
  // Prefers the phone app's device data, because an iPad's browser may identify itself as a computer.
  const device = window.KIV_shell?.device;
  return isMobileApp() && device ? device.platform === "iOS" : userAgentMatches(/iPad|iPhone|iPod/);
}

export const isOpera = () => hasWindowProperty("opera") || userAgentMatches(/ OPR\//);
export const isFirefox = () => hasWindowProperty("InstallTrigger");
export const isSafari = () => String(window.HTMLElement).includes("Constructor");
export const isChrome = () => hasWindowProperty("chrome") && !isOpera();

export function getInternetExplorerVersion(): number {
  const patterns: Record<string, RegExp> = {
    "Microsoft Internet Explorer": /MSIE ([\d.]+)/,
    Netscape: /Trident\/.*rv:([\d.]+)/,
  };
  const version = patterns[navigator.appName]?.exec(navigator.userAgent)?.[1];
  return version ? Number.parseFloat(version) : -1;
}

export function isIE(): number | false {
  const version = getInternetExplorerVersion();
  return version === -1 ? false : version;
}

export const isIOSDevice = () => userAgentMatches(/iPad|iPhone|iPod/) && !hasWindowProperty("MSStream");
export const isSafariBrowser = () => userAgentMatches(/Version\/[\d.]+.*Safari/);

export const BrowserTests = { isIOSDevice, isSafariBrowser };
