import { markMatches } from "../../../utilities/mark-matches.ts";

/** A text with what the person has typed marked in it. */
export const MarkedText = ({ text = "", highlight = "" }: { text?: string; highlight?: string }) => (
  <>
    {markMatches(text, highlight).map(({ text: stretch, isMatch, at }) =>
      isMatch ? (
        <mark key={at} className="qv-match">
          {stretch}
        </mark>
      ) : (
        <span key={at}>{stretch}</span>
      ),
    )}
  </>
);
