import { escapePattern } from "../../utilities/text.ts";
import type { UiColor, UiFontSize, UiFontWeight } from "../theme/theme.ts";

interface UiHighlightTextProps {
  toHighlight?: string;
  /** What the user searched for. */
  highlightText?: string;
  size?: UiFontSize;
  weight?: UiFontWeight;
  color?: UiColor;
}

export function UiHighlightText(props: UiHighlightTextProps) {
  const { toHighlight = "", highlightText = "", size = "standard", weight = "regular", color = "black" } = props;
  const style = { fontSize: `var(--ui-text-${size})`, fontWeight: `var(--ui-weight-${weight})` };
  return (
    <span className="ui-highlight" style={style}>
      {highlightRuns(toHighlight, highlightText).map(({ text, found, at }) => (
        <span key={at} style={{ color: `var(--ui-ink-${found ? "primary" : color})` }}>
          {text}
        </span>
      ))}
    </span>
  );
}

interface Run {
  text: string;
  found: boolean;
  at: number;
}

/** Cuts a text at every occurrence of the searched one, whatever their case. */
export function highlightRuns(text: string, searched: string): Run[] {
  if (!searched.trim()) return text ? [{ text, found: false, at: 0 }] : [];
  const runs: Run[] = [];
  let at = 0;
  // Splitting at a captured group leaves the occurrences at the odd places.
  for (const [index, part] of text.split(new RegExp(`(${escapePattern(searched)})`, "i")).entries()) {
    if (part) runs.push({ text: part, found: index % 2 === 1, at });
    at += part.length;
  }
  return runs;
}
