/** Given to the build as environment variables, since they differ by deployment and must not stand in the code. */
const settings: Record<string, string | undefined> = import.meta.env;

const list = (text: string | undefined) => (text ?? "").split(",").flatMap((part) => part.trim() || []);

/** Hosts, besides this computer, on which developers run a platform without https. */
export const developmentHosts = list(settings.VITE_DEVELOPMENT_HOSTS);

/** Where the app's pictures and styles are served from when the page is on our own hosts. */
export const contentDeliveryBase = settings.VITE_CONTENT_DELIVERY_BASE ?? "";

/** The drop-in script of the outside file service to which documents can be saved, and our key there. */
export const fileSaver = {
  address: settings.VITE_FILE_SAVER_SCRIPT ?? "",
  appKey: settings.VITE_FILE_SAVER_KEY ?? "",
};

/** One a service and platform, so that each can be restricted to its own origin. */
export const googleKeys = {
  COM_KIV_GOOGLE_STATIC_MAP_API_KEY: settings.VITE_COM_KIV_GOOGLE_STATIC_MAP_API_KEY ?? "",
  NET_KIV_GOOGLE_STATIC_MAP_API_KEY: settings.VITE_NET_KIV_GOOGLE_STATIC_MAP_API_KEY ?? "",
  ANDROID_KIV_GOOGLE_STATIC_MAP_API_KEY: settings.VITE_ANDROID_KIV_GOOGLE_STATIC_MAP_API_KEY ?? "",
  IOS_KIV_GOOGLE_STATIC_MAP_API_KEY: settings.VITE_IOS_KIV_GOOGLE_STATIC_MAP_API_KEY ?? "",
  COM_KIV_PLACES_API_KEY: settings.VITE_COM_KIV_PLACES_API_KEY ?? "",
  NET_KIV_PLACES_API_KEY: settings.VITE_NET_KIV_PLACES_API_KEY ?? "",
  ANDROID_KIV_PLACES_API_KEY: settings.VITE_ANDROID_KIV_PLACES_API_KEY ?? "",
  IOS_KIV_PLACES_API_KEY: settings.VITE_IOS_KIV_PLACES_API_KEY ?? "",
  COM_KIV_MAPS_SCRIPT_API_KEY: settings.VITE_COM_KIV_MAPS_SCRIPT_API_KEY ?? "",
  NET_KIV_MAPS_SCRIPT_API_KEY: settings.VITE_NET_KIV_MAPS_SCRIPT_API_KEY ?? "",
  ANDROID_KIV_MAPS_SCRIPT_API_KEY: settings.VITE_ANDROID_KIV_MAPS_SCRIPT_API_KEY ?? "",
  IOS_KIV_MAPS_SCRIPT_API_KEY: settings.VITE_IOS_KIV_MAPS_SCRIPT_API_KEY ?? "",
  COM_KIV_AREA_CRITERION_ADDRESS_API_KEY: settings.VITE_COM_KIV_AREA_CRITERION_ADDRESS_API_KEY ?? "",
  NET_KIV_AREA_CRITERION_ADDRESS_API_KEY: settings.VITE_NET_KIV_AREA_CRITERION_ADDRESS_API_KEY ?? "",
  ANDROID_KIV_AREA_CRITERION_ADDRESS_API_KEY: settings.VITE_ANDROID_KIV_AREA_CRITERION_ADDRESS_API_KEY ?? "",
  IOS_KIV_AREA_CRITERION_ADDRESS_API_KEY: settings.VITE_IOS_KIV_AREA_CRITERION_ADDRESS_API_KEY ?? "",
};
