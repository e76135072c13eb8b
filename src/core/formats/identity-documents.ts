import { phraseKeys, t } from "../../phrases/translator.ts";
import { requireApp } from "../app-argument.ts";
import { NATIONAL_DOCUMENT } from "../constants.ts";
import type { Kiv } from "../kiv.ts";

/** The national document has a name of its own in these countries. */
const NATIONAL_DOCUMENTS: Record<string, string | undefined> = phraseKeys({
  "+39": "Idnumber_it",
  "+34": "Idnumber_es",
  "+55": "Idnumber_br",
  "+52": "Idnumber_mx",
  "+56": "Idnumber_cl",
});

/** The label of an identity document by its code and the clinic's country. */
export function translateIDType(KIV: Kiv, code: string | number | null | undefined | false): string {
  requireApp(KIV);
  if (!code) return t("Document");
  const national =
    Number.parseInt(String(code), 10) === NATIONAL_DOCUMENT &&
    NATIONAL_DOCUMENTS[KIV.config.getInstanceConfig("defaultPrefix") ?? ""];
  return t(national || (KIV.config.getInstanceConfig("idtypes")?.[code] ?? "Document"));
}
