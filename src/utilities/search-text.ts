const ACCENT_PATTERN = /[\u0300-\u036f]/g;
const ASCII_PATTERN = /^[\0-\x7f]*$/;

/** Returns ASCII texts unchanged. Most texts contain no accents, and this check is faster than removing them. */
export const removeAccents = (text: string): string =>
  ASCII_PATTERN.test(text) ? text : text.normalize("NFD").replace(ACCENT_PATTERN, "");

/** Converts a text for comparisons, so that a search for "pediatria" finds "Pediatría". */
export const normalizeForSearch = (text: string): string => removeAccents(text.toLowerCase());

/**
 * Removes the last two letters of a long specialty's name, because the ending may be different in a service's name:
 * "Cardiologia", "Visita cardiologica".
 */
const getStem = (group: string): string => (group.length > 7 ? group.slice(0, -2) : group);

/**
 * Adds the group's name to a title: "Eye care: First visit". Returns the title unchanged if it already contains the
 * group's name, such as "Eye care visit".
 */
export const addGroupToTitle = (group: string, title: string): string =>
  normalizeForSearch(title).includes(getStem(normalizeForSearch(group))) ? title : `${group}: ${title}`;

/**
 * Returns a function that checks whether a normalized text contains all words of the search, in any order. An empty
 * search matches every text.
 */
export function createWordFilter(searchText: string): (normalizedText: string) => boolean {
  const words = normalizeForSearch(searchText).split(/\s+/).filter(Boolean);
  return (text) => words.every((word) => text.includes(word));
}
