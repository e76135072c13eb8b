import { fetchTranslationFile } from "./translator.ts";

const files = import.meta.glob<string>("./**/*_customers.json", {
  query: "?url&no-inline",
  import: "default",
  eager: true,
});

/**
 * Replacements for clinics that have customers instead of patients. Other differences are in the `_customers.json`
 * files.
 */
const words: Record<string, string> = {
  patient: "customer",
  Patient: "Customer",
  pazient: "client",
  Pazient: "Client",
  refert: "risultat",
  Refert: "Risultat",
};

/**
 * Replaces the words for patients in the app's texts, and adds the texts of the `_customers.json` file.
 * `pathWithoutExtension` is the path of the translation file without ".json".
 */
export async function replacePatientWords(
  texts: Record<string, string>,
  pathWithoutExtension: string,
): Promise<Record<string, string>> {
  const customerTextsUrl = files[`${pathWithoutExtension}_customers.json`];
  return Object.fromEntries(
    Object.entries({ ...texts, ...(customerTextsUrl && (await fetchTranslationFile(customerTextsUrl))) }).map(
      ([key, text]) => [key, text.replace(/[Pp]a[tz]ient|[Rr]efert/g, (word) => words[word] ?? word)],
    ),
  );
}
