import { requireApp } from "../core/app-argument.ts";
import type { Kiv } from "../core/kiv.ts";
import { t } from "../phrases/translator.ts";
import { isAppleDevice, isMobileApp } from "../utilities/browser.ts";
import { empty } from "../utilities/emptiness.ts";

interface NavigationApp {
  /** What the device looks for to tell whether the app is installed. */
  schema: string;
  app: string;
  schemaUrl: string;
}

function knownApps(position: string, label: string | null | undefined, onApple: boolean): NavigationApp[] {
  const name = empty(label) ? "" : encodeURIComponent(String(label));
  const google = onApple
    ? `comgooglemaps://?q=${name ? `${name}&center=` : ""}${position}`
    : `geo:${name ? position : "0,0"}?q=${name || position}`;
  return [
    {
      schema: onApple ? "comgooglemaps://" : "com.google.android.apps.maps",
      app: "Google Maps",
      schemaUrl: google,
    },
    {
      schema: onApple ? "waze://" : "com.waze",
      app: "Waze",
      schemaUrl: `https://waze.com/ul?ll=${position}`,
    },
  ];
}

async function installedApps(KIV: Kiv, apps: NavigationApp[]): Promise<NavigationApp[]> {
  const found: NavigationApp[] = [];
  await Promise.all(
    apps.map(async (app) => {
      if (await KIV.bridge.apps.isInstalled(app.schema).catch(() => false)) found.push(app);
    }),
  );
  return found;
}

/** Leads the patient to a place with the navigation app that the patient chooses. */
export async function openRightMap(
  KIV: Kiv,
  latitude: number | string,
  longitude: number | string,
  label?: string | null,
): Promise<void> {
  requireApp(KIV);
  const position = `${latitude},${longitude}`;
  const onApple = isAppleDevice();
  const systemMaps = `maps://?q=${position}`;
  if (!isMobileApp()) {
    window.open(onApple ? systemMaps : `https://maps.google.com/maps?q=${position}`, "_system");
    return;
  }
  const apps = await installedApps(KIV, knownApps(position, label, onApple));
  if (onApple) apps.push({ schema: "maps", app: t("App Maps Dialog Maps", [], true), schemaUrl: systemMaps });
  const pressed = await KIV.bridge.dialogs.confirm({
    message: t("App Maps Dialog Description", [], true),
    title: "",
    buttons: [...apps.map(({ app }) => app), t("App Maps Dialog Cancel", [], true)],
  });
  const chosen = apps[pressed - 1];
  if (chosen) KIV.bridge.openInSystem(chosen.schemaUrl);
}
