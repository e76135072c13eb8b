/** A piece of text in one style. */
export interface TextRun {
  text: string;
  isBold?: boolean;
  isItalic?: boolean;
  isUnderlined?: boolean;
  /** As the clinic wrote it. */
  color?: string;
  href?: string;
}

export interface Paragraph {
  runs: TextRun[];
  /** Stands before an entry of a list: a dot, or its number. */
  mark?: string;
  isTitle?: boolean;
}

type Style = Omit<TextRun, "text">;

const BLOCKS =
  "ADDRESS ARTICLE BLOCKQUOTE DIV DL DT DD FOOTER H1 H2 H3 H4 H5 H6 HEADER LI OL P PRE SECTION TABLE TR UL";
const isBlock = new Set(BLOCKS.split(" "));
const isTitle = /^H[1-6]$/;
const SILENT = new Set(["SCRIPT", "STYLE", "TEMPLATE", "HEAD", "TITLE"]);
const BOLD = /^(?:bold|[6-9]00)/;
const SAFE_LINK = /^(?:https?|mailto|tel):/i;

function styleOf(element: Element, around: Style): Style {
  const { tagName } = element;
  const href = tagName === "A" ? (element.getAttribute("href") ?? "") : "";
  const { color, fontWeight, fontStyle, textDecoration } = (element as HTMLElement).style ?? {};
  const isBold = BOLD.test(fontWeight) || ["B", "STRONG", "TH"].includes(tagName);
  return {
    ...around,
    ...(isBold && { isBold }),
    ...((fontStyle === "italic" || tagName === "I" || tagName === "EM") && { isItalic: true }),
    ...((textDecoration?.includes("underline") || tagName === "U") && { isUnderlined: true }),
    ...(color && { color }),
    ...(SAFE_LINK.test(href) && { href }),
  };
}

function markOf(item: Element): string | undefined {
  if (item.tagName !== "LI") return undefined;
  const list = item.parentElement;
  if (list?.tagName !== "OL") return "•";
  return `${[...list.children].indexOf(item) + 1}.`;
}

/**
 * Texts that clinics write as markup, as paragraphs of plain runs: whatever else the markup holds, no word of it gets
 * lost. Line breaks of a text without markup count.
 */
export function paragraphsOf(markup: string): Paragraph[] {
  const hasMarkup = /<[a-z]/i.test(markup);
  const html = hasMarkup ? markup : markup.replace(/\r\n?|\n/g, "<br>");
  const paragraphs: Paragraph[] = [];
  let open: Paragraph | undefined;

  const begin = (more: Partial<Paragraph> = {}) => {
    open = { runs: [], ...more };
    paragraphs.push(open);
  };
  const write = (text: string, style: Style) => {
    const isFirst = !open || open.runs.length === 0;
    const written = text.replace(/[\s\u00a0]+/g, " ");
    const shown = isFirst ? written.trimStart() : written;
    if (!shown) return;
    if (!open) begin();
    open?.runs.push({ text: shown, ...style });
  };
  const walk = (node: Node, style: Style) => {
    for (const child of node.childNodes) {
      if (child instanceof Text) write(child.data, style);
      if (!(child instanceof Element) || SILENT.has(child.tagName)) continue;
      const closes = isBlock.has(child.tagName);
      if (closes || child.tagName === "BR") open = undefined;
      const mark = markOf(child);
      if (mark || isTitle.test(child.tagName)) begin({ mark, isTitle: isTitle.test(child.tagName) || undefined });
      walk(child, styleOf(child, style));
      if (child.tagName === "TD" || child.tagName === "TH") write(" ", style);
      if (closes) open = undefined;
    }
  };
  walk(new DOMParser().parseFromString(html, "text/html").body, {});
  return paragraphs.filter(({ runs }) => runs.some(({ text }) => text.trim()));
}
