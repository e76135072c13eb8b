import { splitByMatches } from "../../../utilities/split-by-matches.ts";

/** Highlights the typed text in an item's text. */
export const MarkedText = ({ text = "", highlight = "" }: { text?: string; highlight?: string }) => (
  <>
    {splitByMatches(text, highlight).map(({ text: part, isMatch, startIndex }) =>
      isMatch ? (
        <mark key={startIndex} className="qv-match">
          {part}
        </mark>
      ) : (
        <span key={startIndex}>{part}</span>
      ),
    )}
  </>
);
