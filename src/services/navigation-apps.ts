/*
 * Shows a position on a map. In a browser it opens one map URL at once; in the phone app it builds
 * the candidate apps, keeps those that the bridge reports as installed, and asks the patient to
 * choose. The dialog's buttons and the final lookup share one array, so its order must not change
 * between them.
 */
import { assertApp } from "../core/assert-app.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../translations/translator.ts";
import { isAppleDevice, isMobileApp } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";

interface NavigationApp {
  /**
   * Identifies the app when the phone checks whether it is installed: a URL scheme on iOS, a package name on Android.
   */
  schema: string;
  app: string;
  schemaUrl: string;
}

function getNavigationApps(position: string, label: string | null | undefined, isApple: boolean): NavigationApp[] {
  const name = empty(label) ? "" : encodeURIComponent(String(label));
  // With a label, "45.4,11" and "Studio" give "geo:45.4,11?q=Studio". Without one, the position
  // moves into the search: "geo:0,0?q=45.4,11".
  const googleMapsUrl = isApple
    ? `comgooglemaps://?q=${name ? `${name}&center=` : ""}${position}`
    : `geo:${name ? position : "0,0"}?q=${name || position}`;
  return [
    {
      schema: isApple ? "comgooglemaps://" : "com.google.android.apps.maps",
      app: "Google Maps",
      schemaUrl: googleMapsUrl,
    },
    {
      schema: isApple ? "waze://" : "com.waze",
      app: "Waze",
      schemaUrl: `https://waze.com/ul?ll=${position}`,
    },
  ];
}

async function filterInstalledApps(KIV: Kiv, apps: NavigationApp[]): Promise<NavigationApp[]> {
  const installed: NavigationApp[] = [];
  await Promise.all(
    apps.map(async (app) => {
      // A failed check counts as not installed; otherwise one rejection would keep the whole
      // dialog from opening. Apps are added as their checks finish, so their order can vary.
      if (await KIV.bridge.apps.isInstalled(app.schema).catch(() => false)) installed.push(app);
    }),
  );
  return installed;
}

/** Shows a location on a map. In the phone app, the patient chooses one of the installed navigation apps. */
export async function openRightMap(
  KIV: Kiv,
  latitude: number | string,
  longitude: number | string,
  label?: string | null,
): Promise<void> {
  assertApp(KIV);
  const position = `${latitude},${longitude}`;
  const isApple = isAppleDevice();
  const systemMaps = `maps://?q=${position}`;
  if (!isMobileApp()) {
    window.open(isApple ? systemMaps : `https://maps.google.com/maps?q=${position}`, "_system");
    return;
  }
  const apps = await filterInstalledApps(KIV, getNavigationApps(position, label, isApple));
  if (isApple) apps.push({ schema: "maps", app: t("App Maps Dialog Maps", [], true), schemaUrl: systemMaps });
  const pressedButton = await KIV.bridge.dialogs.confirm({
    message: t("App Maps Dialog Description", [], true),
    title: "",
    buttons: [...apps.map(({ app }) => app), t("App Maps Dialog Cancel", [], true)],
  });
  // Buttons count from 1. With two apps, 2 picks `apps[1]`, while 3 is Cancel and finds nothing,
  // so no app opens.
  const chosen = apps[pressedButton - 1];
  if (chosen) KIV.bridge.openInSystem(chosen.schemaUrl);
}
