import { declareTranslationKeys, t } from "../../translations/translator.ts";
import { assertApp } from "../assert-app.ts";
import { NATIONAL_DOCUMENT_CODE } from "../constants.ts";
import type { Kiv } from "../kiv.ts";

/** The translation keys of the national identity document, by the country's phone prefix. */
const NATIONAL_DOCUMENT_TEXT_KEYS: Record<string, string | undefined> = declareTranslationKeys({
  "+39": "Idnumber_it",
  "+34": "Idnumber_es",
  "+55": "Idnumber_br",
  "+52": "Idnumber_mx",
  "+56": "Idnumber_cl",
});

/**
 * Returns the name of an identity document. The name of the national document usually depends on the clinic's country,
 * and other names are in the clinic's settings.
 */
export function translateIDType(KIV: Kiv, code: string | number | null | undefined | false): string {
  assertApp(KIV);
  if (!code) return t("Document");
  const nationalKey =
    Number.parseInt(String(code), 10) === NATIONAL_DOCUMENT_CODE &&
    NATIONAL_DOCUMENT_TEXT_KEYS[KIV.config.getInstanceConfig("defaultPrefix") ?? ""];
  return t(nationalKey || (KIV.config.getInstanceConfig("idtypes")?.[code] ?? "Document"));
}
