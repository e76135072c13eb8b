import { readTexts } from "./translator.ts";

const files = import.meta.glob<string>("./**/*_customers.json", {
  query: "?url&no-inline",
  import: "default",
  eager: true,
});

/** Some clinics treat customers. Whatever else is called differently there has a text of its own. */
const words: Record<string, string> = {
  patient: "customer",
  Patient: "Customer",
  pazient: "client",
  Pazient: "Client",
  refert: "risultat",
  Refert: "Risultat",
};

/** `language` is the file of the usual texts, without its ending. */
export async function toCustomers(texts: Record<string, string>, language: string): Promise<Record<string, string>> {
  const own = files[`${language}_customers.json`];
  return Object.fromEntries(
    Object.entries({ ...texts, ...(own && (await readTexts(own))) }).map(([key, text]) => [
      key,
      text.replace(/[Pp]a[tz]ient|[Rr]efert/g, (word) => words[word] ?? word),
    ]),
  );
}
