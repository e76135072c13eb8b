/** Some clinics treat customers. Whatever else is called differently there has a text of its own. */
const words: Record<string, string> = {
  patient: "customer",
  Patient: "Customer",
  pazient: "client",
  Pazient: "Client",
  refert: "risultat",
  Refert: "Risultat",
};

export const toCustomers = (texts: Record<string, string>): Record<string, string> =>
  Object.fromEntries(
    Object.entries(texts).map(([key, text]) => [
      key,
      text.replace(/[Pp]a[tz]ient|[Rr]efert/g, (word) => words[word] ?? word),
    ]),
  );
