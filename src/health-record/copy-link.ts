import { t } from "../translations/translator.ts";
import { copyText } from "../utilities/copy-text.ts";

/** Returns whether the browser has copied the link. */
export const copyLink = (link: string): Promise<boolean> => copyText(link, t("Dossier Document Copy Link"));
