const ACCENTS = /[\u0300-\u036f]/g;
const PLAIN = /^[\0-\x7f]*$/;

/** Most texts have no accents and pass at once. */
export const withoutAccents = (text: string): string =>
  PLAIN.test(text) ? text : text.normalize("NFD").replace(ACCENTS, "");

/** So that "pediatria" finds "Pediatría". */
export const comparable = (text: string): string => withoutAccents(text.toLowerCase());

/** Names of fields end otherwise in the names of their visits: "Cardiologia", "Visita cardiologica". */
const stemOf = (group: string): string => (group.length > 7 ? group.slice(0, -2) : group);

/** "Eye care: First visit", but "Eye care visit". */
export const groupedTitle = (group: string, title: string): string =>
  comparable(title).includes(stemOf(comparable(group))) ? title : `${group}: ${title}`;

/** Whether a comparable text holds each of the typed words, in any order; nothing typed fits everything. */
export function wordFilter(typed: string): (comparableText: string) => boolean {
  const words = comparable(typed).split(/\s+/).filter(Boolean);
  return (text) => words.every((word) => text.includes(word));
}
