import { normalizeForSearch } from "./search-text.ts";

interface TextPart {
  text: string;
  isMatch: boolean;
  startIndex: number;
}

/** Splits a text into parts that match the search and parts that do not. The search ignores accents and case. */
export function splitByMatches(text: string, searchText: string): TextPart[] {
  const normalizedSearch = normalizeForSearch(searchText);
  if (normalizedSearch.trim() === "") return [{ text, isMatch: false, startIndex: 0 }];
  // Normalizes each letter separately to find its position in the original text, because the normalized text may have a
  // different length.
  const letters = [...text.normalize("NFC")];
  const letterPositions: number[] = [];
  let normalizedText = "";
  for (const [index, letter] of letters.entries()) {
    const normalizedLetter = normalizeForSearch(letter);
    for (let unitIndex = 0; unitIndex < normalizedLetter.length; unitIndex++) letterPositions.push(index);
    normalizedText += normalizedLetter;
  }
  const parts: TextPart[] = [];
  const addPart = (from: number, to: number, isMatch: boolean) => {
    if (to > from) parts.push({ text: letters.slice(from, to).join(""), isMatch, startIndex: from });
  };
  let lastEnd = 0;
  for (
    let matchIndex = normalizedText.indexOf(normalizedSearch);
    matchIndex >= 0;
    matchIndex = normalizedText.indexOf(normalizedSearch, matchIndex + normalizedSearch.length)
  ) {
    const start = letterPositions[matchIndex] ?? 0;
    const end = (letterPositions[matchIndex + normalizedSearch.length - 1] ?? letters.length) + 1;
    addPart(lastEnd, start, false);
    addPart(start, end, true);
    lastEnd = end;
  }
  addPart(lastEnd, letters.length, false);
  return parts;
}
