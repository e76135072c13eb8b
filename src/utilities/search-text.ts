const ACCENT_PATTERN = /[\u0300-\u036f]/g;
const ASCII_PATTERN = /^[\0-\x7f]*$/;

/** Returns texts without accents unchanged, because that is faster and true for most of them. */
export const removeAccents = (text: string): string =>
  ASCII_PATTERN.test(text) ? text : text.normalize("NFD").replace(ACCENT_PATTERN, "");

/** Converts a text for comparisons, so that a search for "pediatria" finds "Pediatría". */
export const normalizeForSearch = (text: string): string => removeAccents(text.toLowerCase());

/**
 * Removes the ending of a specialty's name, which may be different in the service's name: "Cardiologia", "Visita
 * cardiologica".
 */
const getStem = (group: string): string => (group.length > 7 ? group.slice(0, -2) : group);

/** Returns "Eye care: First visit", but only "Eye care visit" if the title already contains the group. */
export const addGroupToTitle = (group: string, title: string): string =>
  normalizeForSearch(title).includes(getStem(normalizeForSearch(group))) ? title : `${group}: ${title}`;

/**
 * Returns a function that tells whether a normalized text contains all words of the search, in any order. An empty
 * search matches every text.
 */
export function createWordFilter(searchText: string): (normalizedText: string) => boolean {
  const words = normalizeForSearch(searchText).split(/\s+/).filter(Boolean);
  return (text) => words.every((word) => text.includes(word));
}
