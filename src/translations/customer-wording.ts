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

/** `language` is the path of the texts' file without ".json". */
export async function replacePatientWords(
  texts: Record<string, string>,
  language: string,
): Promise<Record<string, string>> {
  const customerTexts = files[`${language}_customers.json`];
  return Object.fromEntries(
    Object.entries({ ...texts, ...(customerTexts && (await fetchTranslationFile(customerTexts))) }).map(
      ([key, text]) => [key, text.replace(/[Pp]a[tz]ient|[Rr]efert/g, (word) => words[word] ?? word)],
    ),
  );
}
