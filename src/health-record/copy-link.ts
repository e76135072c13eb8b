import { t } from "../phrases/translator.ts";
import { copyText } from "../utilities/copy-text.ts";

/** Answers whether the browser has taken it. */
export const copyLink = (link: string): Promise<boolean> => copyText(link, t("Dossier Document Copy Link"));
