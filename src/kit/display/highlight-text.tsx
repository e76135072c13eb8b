import { escapeRegExp } from "../../utilities/text.ts";
import type { UiColor, UiFontSize, UiFontWeight } from "../theme/theme.ts";

interface UiHighlightTextProps {
  toHighlight?: string;
  /** The text that the user has searched for. */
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
      {splitByMatch(toHighlight, highlightText).map(({ text, found, position }) => (
        <span key={position} style={{ color: `var(--ui-ink-${found ? "primary" : color})` }}>
          {text}
        </span>
      ))}
    </span>
  );
}

interface HighlightPart {
  text: string;
  found: boolean;
  position: number;
}

/** Splits a text at every match of the search text, ignoring upper and lower case. */
export function splitByMatch(text: string, searchText: string): HighlightPart[] {
  if (!searchText.trim()) return text ? [{ text, found: false, position: 0 }] : [];
  const parts: HighlightPart[] = [];
  let position = 0;
  // Matches have odd indexes, because the text is split at a captured group.
  for (const [index, partText] of text.split(new RegExp(`(${escapeRegExp(searchText)})`, "i")).entries()) {
    if (partText) parts.push({ text: partText, found: index % 2 === 1, position });
    position += partText.length;
  }
  return parts;
}
