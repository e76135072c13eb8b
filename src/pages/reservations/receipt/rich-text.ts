/** A piece of text with a single style. */
export interface TextRun {
  text: string;
  isBold?: boolean;
  isItalic?: boolean;
  isUnderlined?: boolean;
  /** The CSS color from the clinic's text. */
  color?: string;
  /**
   * Set only if the link's address matches SAFE_URL_PATTERN. Otherwise the text is kept without a
   * link.
   */
  href?: string;
}

export interface Paragraph {
  runs: TextRun[];
  listMarker?: string;
  isTitle?: boolean;
}

type TextStyle = Omit<TextRun, "text">;

const SPACE_SEPARATED_BLOCK_TAGS =
  "ADDRESS ARTICLE BLOCKQUOTE DIV DL DT DD FOOTER H1 H2 H3 H4 H5 H6 HEADER LI OL P PRE SECTION TABLE TR UL";
/**
 * Names must be in upper case, because tagName is in upper case for HTML elements.
 */
const BLOCK_TAGS = new Set(SPACE_SEPARATED_BLOCK_TAGS.split(" "));
const HEADING_TAG_PATTERN = /^H[1-6]$/;
const SKIPPED_TAGS = new Set(["SCRIPT", "STYLE", "TEMPLATE", "HEAD", "TITLE"]);
/**
 * Matches the start of the inline value, so "bolder" counts as well as "bold" and 600 to 900.
 */
const BOLD_WEIGHT_PATTERN = /^(?:bold|[6-9]00)/;
const SAFE_URL_PATTERN = /^(?:https?|mailto|tel):/i;

/**
 * Copies the parent's style first and then adds the element's own, so an inner color replaces an
 * outer one. Conditions that fail add no key at all, so a nested element cannot switch off bold,
 * italic or underline.
 */
function getTextStyle(element: Element, parentStyle: TextStyle): TextStyle {
  const { tagName } = element;
  const href = tagName === "A" ? (element.getAttribute("href") ?? "") : "";
  const { color, fontWeight, fontStyle, textDecoration } = (element as HTMLElement).style ?? {};
  const isBold = BOLD_WEIGHT_PATTERN.test(fontWeight) || ["B", "STRONG", "TH"].includes(tagName);
  return {
    ...parentStyle,
    ...(isBold && { isBold }),
    ...((fontStyle === "italic" || tagName === "I" || tagName === "EM") && { isItalic: true }),
    ...((textDecoration?.includes("underline") || tagName === "U") && { isUnderlined: true }),
    ...(color && { color }),
    ...(SAFE_URL_PATTERN.test(href) && { href }),
  };
}

function getListMarker(item: Element): string | undefined {
  if (item.tagName !== "LI") return undefined;
  const list = item.parentElement;
  if (list?.tagName !== "OL") return "•";
  // Numbers come from the position among the list's child elements, so the second item gets "2.".
  return `${[...list.children].indexOf(item) + 1}.`;
}

/**
 * Converts a clinic's HTML text to paragraphs for the PDF. Unknown tags are ignored, but their text is kept. In plain
 * text, line breaks start a new paragraph.
 */
export function parseRichText(markup: string): Paragraph[] {
  const hasMarkup = /<[a-z]/i.test(markup);
  const html = hasMarkup ? markup : markup.replace(/\r\n?|\n/g, "<br>");
  const paragraphs: Paragraph[] = [];
  // Undefined means that the next visible text has to open a new paragraph.
  let currentParagraph: Paragraph | undefined;

  const startParagraph = (fields: Partial<Paragraph> = {}) => {
    currentParagraph = { runs: [], ...fields };
    paragraphs.push(currentParagraph);
  };
  const addText = (text: string, style: TextStyle) => {
    const isFirst = !currentParagraph || currentParagraph.runs.length === 0;
    const normalizedText = text.replace(/[\s\u00a0]+/g, " ");
    // Leading space is removed only at the start of a paragraph. Line breaks between block tags
    // therefore become empty and open no paragraph.
    const visibleText = isFirst ? normalizedText.trimStart() : normalizedText;
    if (!visibleText) return;
    if (!currentParagraph) startParagraph();
    currentParagraph?.runs.push({ text: visibleText, ...style });
  };
  const addNode = (node: Node, style: TextStyle) => {
    for (const child of node.childNodes) {
      if (child instanceof Text) addText(child.data, style);
      if (!(child instanceof Element) || SKIPPED_TAGS.has(child.tagName)) continue;
      const isBlock = BLOCK_TAGS.has(child.tagName);
      // Only ends the paragraph. The next text opens another, so several breaks in a row leave no
      // empty paragraphs.
      if (isBlock || child.tagName === "BR") currentParagraph = undefined;
      const listMarker = getListMarker(child);
      // List items and headings open their paragraph at once, because addText would open one
      // without the marker or the title flag.
      if (listMarker || HEADING_TAG_PATTERN.test(child.tagName))
        startParagraph({ listMarker, isTitle: HEADING_TAG_PATTERN.test(child.tagName) || undefined });
      addNode(child, getTextStyle(child, style));
      // Keeps neighboring cells apart: "9:00" and "Blood" become "9:00 Blood " in one paragraph
      // for the row.
      if (child.tagName === "TD" || child.tagName === "TH") addText(" ", style);
      if (isBlock) currentParagraph = undefined;
    }
  };
  addNode(new DOMParser().parseFromString(html, "text/html").body, {});
  // Drops paragraphs that were opened for a list item or heading but received no visible text.
  return paragraphs.filter(({ runs }) => runs.some(({ text }) => text.trim()));
}
