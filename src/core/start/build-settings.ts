/** Environment variables of the build. They differ by deployment and must not be in the code. */
const environmentVariables: Record<string, string | undefined> = import.meta.env;

const parseList = (text: string | undefined) => (text ?? "").split(",").flatMap((part) => part.trim() || []);

/** Hosts on which developers run a platform without https, besides localhost. */
export const DEVELOPMENT_HOSTS = parseList(environmentVariables.VITE_DEVELOPMENT_HOSTS);

/** The base URL of the app's images and styles when the page is on our own hosts. */
export const CONTENT_DELIVERY_URL = environmentVariables.VITE_CONTENT_DELIVERY_BASE ?? "";

/** The script and the key of the external file service to which documents can be saved. */
export const fileServiceSettings = {
  scriptUrl: environmentVariables.VITE_FILE_SAVER_SCRIPT ?? "",
  appKey: environmentVariables.VITE_FILE_SAVER_KEY ?? "",
};

/** One key for each service and platform, so that each can be restricted to its own origin. */
export const GOOGLE_API_KEYS = {
  COM_KIV_GOOGLE_STATIC_MAP_API_KEY: environmentVariables.VITE_COM_KIV_GOOGLE_STATIC_MAP_API_KEY ?? "",
  NET_KIV_GOOGLE_STATIC_MAP_API_KEY: environmentVariables.VITE_NET_KIV_GOOGLE_STATIC_MAP_API_KEY ?? "",
  ANDROID_KIV_GOOGLE_STATIC_MAP_API_KEY: environmentVariables.VITE_ANDROID_KIV_GOOGLE_STATIC_MAP_API_KEY ?? "",
  IOS_KIV_GOOGLE_STATIC_MAP_API_KEY: environmentVariables.VITE_IOS_KIV_GOOGLE_STATIC_MAP_API_KEY ?? "",
  COM_KIV_PLACES_API_KEY: environmentVariables.VITE_COM_KIV_PLACES_API_KEY ?? "",
  NET_KIV_PLACES_API_KEY: environmentVariables.VITE_NET_KIV_PLACES_API_KEY ?? "",
  ANDROID_KIV_PLACES_API_KEY: environmentVariables.VITE_ANDROID_KIV_PLACES_API_KEY ?? "",
  IOS_KIV_PLACES_API_KEY: environmentVariables.VITE_IOS_KIV_PLACES_API_KEY ?? "",
  COM_KIV_MAPS_SCRIPT_API_KEY: environmentVariables.VITE_COM_KIV_MAPS_SCRIPT_API_KEY ?? "",
  NET_KIV_MAPS_SCRIPT_API_KEY: environmentVariables.VITE_NET_KIV_MAPS_SCRIPT_API_KEY ?? "",
  ANDROID_KIV_MAPS_SCRIPT_API_KEY: environmentVariables.VITE_ANDROID_KIV_MAPS_SCRIPT_API_KEY ?? "",
  IOS_KIV_MAPS_SCRIPT_API_KEY: environmentVariables.VITE_IOS_KIV_MAPS_SCRIPT_API_KEY ?? "",
  COM_KIV_AREA_CRITERION_ADDRESS_API_KEY: environmentVariables.VITE_COM_KIV_AREA_CRITERION_ADDRESS_API_KEY ?? "",
  NET_KIV_AREA_CRITERION_ADDRESS_API_KEY: environmentVariables.VITE_NET_KIV_AREA_CRITERION_ADDRESS_API_KEY ?? "",
  ANDROID_KIV_AREA_CRITERION_ADDRESS_API_KEY:
    environmentVariables.VITE_ANDROID_KIV_AREA_CRITERION_ADDRESS_API_KEY ?? "",
  IOS_KIV_AREA_CRITERION_ADDRESS_API_KEY: environmentVariables.VITE_IOS_KIV_AREA_CRITERION_ADDRESS_API_KEY ?? "",
};
