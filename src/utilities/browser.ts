const agentHolds = (pattern: RegExp) => pattern.test(navigator.userAgent);
const pageOffers = (name: string) => Boolean(Reflect.get(window, name));

/** True in the phone app. A browser may emulate it with `forceMobileApp`; `onlyReal` leaves that out. */
export function isMobileApp(onlyReal = false): boolean {
  const globals = window.KIV_globals;
  return Boolean(globals?.fromMobileApp) && !(onlyReal && globals?.isFakeMobileApp);
}

export const isMobileNavigator = () => agentHolds(/Android|webOS|iPhone|iPad|iPod|BlackBerry|IEMobile|Opera Mini/i);
export const isAndroidDevice = () => agentHolds(/Android/i);
export const isIpad = () => agentHolds(/iPad/);

export function isAppleDevice(): boolean {
  // Tablets call themselves computers, so in the phone app the shell's word counts.
  const device = window.KIV_shell?.device;
  return isMobileApp() && device ? device.platform === "iOS" : agentHolds(/iPad|iPhone|iPod/);
}

export const isOpera = () => pageOffers("opera") || agentHolds(/ OPR\//);
export const isFirefox = () => pageOffers("InstallTrigger");
export const isSafari = () => String(window.HTMLElement).includes("Constructor");
export const isChrome = () => pageOffers("chrome") && !isOpera();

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

export const isIOSDevice = () => agentHolds(/iPad|iPhone|iPod/) && !pageOffers("MSStream");
export const isSafariBrowser = () => agentHolds(/Version\/[\d.]+.*Safari/);

export const BrowserTests = { isIOSDevice, isSafariBrowser };
