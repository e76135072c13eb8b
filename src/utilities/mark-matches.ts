import { comparable } from "./comparable.ts";

interface Stretch {
  text: string;
  isMatch: boolean;
  at: number;
}

/** Cuts a text where the typed one occurs, whatever the accents and the case; the text keeps its own letters. */
export function markMatches(text: string, highlight: string): Stretch[] {
  const typed = comparable(highlight);
  if (typed.trim() === "") return [{ text, isMatch: false, at: 0 }];
  // Letter by letter, since a letter with its accent may count as one or as two.
  const letters = [...text.normalize("NFC")];
  const starts: number[] = [];
  let plain = "";
  for (const [index, letter] of letters.entries()) {
    const compared = comparable(letter);
    for (let unit = 0; unit < compared.length; unit++) starts.push(index);
    plain += compared;
  }
  const stretches: Stretch[] = [];
  const add = (from: number, to: number, isMatch: boolean) => {
    if (to > from) stretches.push({ text: letters.slice(from, to).join(""), isMatch, at: from });
  };
  let done = 0;
  for (let found = plain.indexOf(typed); found >= 0; found = plain.indexOf(typed, found + typed.length)) {
    const start = starts[found] ?? 0;
    const end = (starts[found + typed.length - 1] ?? letters.length) + 1;
    add(done, start, false);
    add(start, end, true);
    done = end;
  }
  add(done, letters.length, false);
  return stretches;
}
