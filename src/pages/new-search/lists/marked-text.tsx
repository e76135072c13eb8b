import { splitByMatches } from "../../../utilities/split-by-matches.ts";

/** Highlights the typed text in an item's text. */
export const MarkedText = ({ text = "", highlight = "" }: { text?: string; highlight?: string }) => (
  <>
    {splitByMatches(text, highlight).map(({ text: part, isMatch, at }) =>
      isMatch ? (
        <mark key={at} className="qv-match">
          {part}
        </mark>
      ) : (
        <span key={at}>{part}</span>
      ),
    )}
  </>
);
