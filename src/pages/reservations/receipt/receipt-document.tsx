/*
 * Renders the receipt content as an A4 PDF document with react-pdf. The fonts and the
 * word-breaking rule are registered globally when the module is loaded, so they are ready before
 * the first document is rendered. The root component distributes the content to the header,
 * appointment, price and check-in components, and renders the text sections itself. Each paragraph
 * is split into styled parts, which become either plain text or links. Nothing is loaded from the
 * reservation here; apart from one translated label, the texts arrive finished in the props.
 */
import regularFontUrl from "@expo-google-fonts/roboto/400Regular/Roboto_400Regular.ttf?url";
import italicFontUrl from "@expo-google-fonts/roboto/400Regular_Italic/Roboto_400Regular_Italic.ttf?url";
import mediumFontUrl from "@expo-google-fonts/roboto/500Medium/Roboto_500Medium.ttf?url";
import semiBoldFontUrl from "@expo-google-fonts/work-sans/600SemiBold/WorkSans_600SemiBold.ttf?url";
import { Document, Font, Image, Link, Page, StyleSheet, Text, View } from "@react-pdf/renderer";
import { getReadableColor } from "../../../kit/theme/contrast.ts";
import { uiTheme } from "../../../kit/theme/theme.ts";
import { t } from "../../../translations/translator.ts";
import type { PriceRow } from "../price/price-rows.ts";
import type { ReceiptContent } from "./receipt-content.ts";
import { convertToHexColor } from "./receipt-images.ts";
import type { Paragraph, TextRun } from "./rich-text.ts";

const { colors } = uiTheme;
/**
 * Measured for each part after the word has been split at its hyphens, not for the whole word.
 * "AB-" followed by 26 digits gives "AB-" and then groups of 8, 8, 8 and 2 digits; with 24 digits,
 * the number would stay in one piece.
 */
const MAX_WORD_PART_LENGTH = 24;
/** A list item with fewer characters is not split between two pages. */
const MAX_UNSPLIT_LIST_ITEM_LENGTH = 600;

// Each combination of weight and style needs its own file. The styles below refer to the family by
// this name, and `StyledText` relies on weight 500 for bold text.
Font.register({
  family: "Roboto",
  fonts: [
    { src: regularFontUrl, fontWeight: 400 },
    { src: mediumFontUrl, fontWeight: 500 },
    { src: italicFontUrl, fontWeight: 400, fontStyle: "italic" },
  ],
});
Font.register({ family: "Work Sans", fonts: [{ src: semiBoldFontUrl, fontWeight: 600 }] });
// Breaks words only after existing hyphens, and very long words (such as URLs) after every eight characters. Adds no
// hyphens, because they would look like part of a name or number.
Font.registerHyphenationCallback((word) =>
  (word.match(/[^-]+-*|-+/g) ?? [word])
    .flatMap((part) => (part.length > MAX_WORD_PART_LENGTH ? (part.match(/.{1,8}/gsu) ?? [part]) : [part]))
    .map((string) => ({ string, hyphen: null })),
);

/**
 * Shared by the clinic name, the titles, the date and the check-in code, which add their own
 * sizes. The font weight has to match the file registered for "Work Sans".
 */
const headingStyle = { fontFamily: "Work Sans", fontWeight: 600, color: colors.text } as const;

/**
 * The footer lies outside the normal flow, 30 points above the page edge. The page's
 * `paddingBottom` of 64 reserves the space for it, so both values have to be changed together. In
 * `page`, `paddingBottom` overrides the general padding of 44 for that one side.
 */
const styles = StyleSheet.create({
  page: {
    gap: 18,
    padding: 44,
    paddingBottom: 64,
    fontFamily: "Roboto",
    fontSize: 11,
    lineHeight: 1.45,
    color: "#333A41",
  },
  head: { flexDirection: "row", justifyContent: "space-between", alignItems: "flex-end", gap: 20 },
  logo: { maxWidth: 150, maxHeight: 60, objectFit: "contain" },
  clinic: { ...headingStyle, fontSize: 16 },
  patient: { flex: 1, textAlign: "right" },
  title: { ...headingStyle, fontSize: 12 },
  when: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", gap: 8 },
  date: { ...headingStyle, fontSize: 14 },
  tag: { padding: "4 6", borderRadius: 4, fontSize: 10, lineHeight: 1 },
  line: { borderBottom: `1 solid ${colors.bright_gray}` },
  row: { flexDirection: "row", justifyContent: "space-between", gap: 20, paddingVertical: 4 },
  value: { maxWidth: "60%", alignItems: "flex-end", textAlign: "right" },
  checkin: { flexDirection: "row", alignItems: "center", gap: 20 },
  code: { ...headingStyle, fontSize: 20, textAlign: "center" },
  section: { gap: 3 },
  paragraph: { flexDirection: "row", gap: 6 },
  link: { color: "inherit", textDecoration: "underline" },
  footer: {
    position: "absolute",
    bottom: 30,
    left: 44,
    right: 44,
    fontSize: 10,
    textAlign: "center",
    color: getReadableColor(colors.manatee, "#ffffff"),
  },
});

/**
 * Both values are prepared before rendering: the content with its images already loaded, and the
 * names of font families that are already registered.
 */
interface ReservationPdfDocumentProps {
  content: ReceiptContent;
  /** Additional fonts for characters that the default font does not contain. */
  fonts: string[];
}

/**
 * The additional fonts come after Roboto, so Roboto is used wherever it has the character. Empty
 * prices, a missing check-in and an empty footer are not rendered at all, which also avoids the
 * page's gap of 18 points around an empty block. The footer is `fixed` and therefore appears on
 * every page.
 */
export const ReservationPdfDocument = ({ content, fonts }: ReservationPdfDocumentProps) => (
  <Document title={content.title} author={content.clinic} language={content.language}>
    <Page size="A4" style={[styles.page, { fontFamily: ["Roboto", ...fonts] }]}>
      <ReceiptHeader {...content} />
      <AppointmentSection {...content} />
      {content.prices.length > 0 && <Prices rows={content.prices} />}
      {content.checkin && <CheckinSection {...content.checkin} />}
      {content.sections.map(({ title, paragraphs }) => (
        <View key={title} style={styles.section}>
          <Text style={styles.title} minPresenceAhead={30}>
            {title}
          </Text>
          {paragraphs.map((paragraph, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the paragraphs never change their order
            <RichParagraph key={index} {...paragraph} />
          ))}
        </View>
      ))}
      {content.footer !== "" && (
        <Text style={styles.footer} fixed>
          {content.footer}
        </Text>
      )}
    </Page>
  </Document>
);

/**
 * Shows either the logo or the clinic name, never both. Without an accent color, the border is
 * gray and the name uses the theme's text color. The inline border color comes after `styles.line`
 * because later styles override earlier ones.
 */
const ReceiptHeader = ({ logo, clinic, accent, patient }: ReceiptContent) => (
  <View style={[styles.head, styles.line, { paddingBottom: 12, borderBottomColor: accent ?? colors.bright_gray }]}>
    {logo ? (
      <Image src={logo} style={styles.logo} />
    ) : (
      <Text style={[styles.clinic, { color: getReadableColor(accent ?? colors.text, "#ffffff") }]}>{clinic}</Text>
    )}
    <View style={styles.patient}>
      <Text style={styles.title}>{t("Client")}</Text>
      <Text>{patient}</Text>
    </View>
  </View>
);

/**
 * The date and the status tag share a row that may wrap, so a long status moves below the date
 * instead of being squeezed. The lines arrive already filtered and are rendered in the given
 * order.
 */
const AppointmentSection = ({ date, status, lines }: ReceiptContent) => (
  <View style={styles.section}>
    <View style={styles.when}>
      <Text style={styles.date}>{date}</Text>
      {status && <Text style={[styles.tag, getStatusTagColors(status)]}>{status.text}</Text>}
    </View>
    {lines.map((line) => (
      <Text key={line}>{line}</Text>
    ))}
  </View>
);

function getStatusTagColors({ color, background }: NonNullable<ReceiptContent["status"]>) {
  // Both colors are names that are looked up in the theme. The background has to be known first,
  // because the text color is adjusted to contrast with it; an unknown background name counts as
  // white.
  const backgroundColor = colors[background] ?? "#ffffff";
  return { backgroundColor, color: getReadableColor(colors[color] ?? "#000000", backgroundColor) };
}

/**
 * `wrap={false}` applies to each row and not to the whole list, so a long list can continue on the
 * next page while a label and its values stay together.
 */
const Prices = ({ rows }: { rows: PriceRow[] }) => (
  <View>
    {rows.map(({ label, values }) => (
      <View key={[label, ...values].join()} style={[styles.row, styles.line]} wrap={false}>
        <Text>{label}</Text>
        <View style={styles.value}>
          {values.map((value) => (
            <Text key={value}>{value}</Text>
          ))}
        </View>
      </View>
    ))}
  </View>
);

/** Type 0 has a square image next to the text, type 1 a wide image below the text, and type 2 no image. */
function CheckinSection({ type, text, code, image }: NonNullable<ReceiptContent["checkin"]>) {
  // The image is optional even for this type, because loading it may have failed. The text column
  // has `flex: 1` and then takes the full width.
  if (type === 0) {
    return (
      <View style={[styles.checkin, styles.line, { paddingBottom: 12 }]} wrap={false}>
        {image && <Image src={image} style={{ width: 100, height: 100, objectFit: "contain" }} />}
        <View style={{ flex: 1, gap: 8 }}>
          <Text>{text}</Text>
          <Text style={styles.code}>{code}</Text>
        </View>
      </View>
    );
  }
  // Handles every type other than 0. The code is printed as text below the image, so it can still
  // be read if the image is missing.
  return (
    <View style={[styles.line, { gap: 8, paddingBottom: 12 }]} wrap={false}>
      <Text>{text}</Text>
      {image && <Image src={image} style={{ height: 100, width: "40%", alignSelf: "center", objectFit: "contain" }} />}
      <Text style={styles.code}>{code}</Text>
    </View>
  );
}

/**
 * Counts the text of all parts together, because one item may consist of many: 350 and 249
 * characters give 599, which is kept on one page, while a total of 600 may be split.
 */
const isShortParagraph = (runs: TextRun[]) =>
  runs.reduce((length, { text }) => length + text.length, 0) < MAX_UNSPLIT_LIST_ITEM_LENGTH;

/**
 * Only paragraphs with a list marker are kept together, and only if they are short; other text
 * flows across the page break. A title asks for 30 points of following content, so that it does
 * not end up alone at the bottom of a page.
 */
const RichParagraph = ({ runs, listMarker, isTitle }: Paragraph) => (
  <View
    style={styles.paragraph}
    wrap={!(listMarker && isShortParagraph(runs))}
    minPresenceAhead={isTitle ? 30 : undefined}
  >
    {listMarker && <Text>{listMarker}</Text>}
    <Text style={[{ flex: 1 }, isTitle ? styles.title : {}]}>
      {runs.map((run, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of the text never change their order
        <StyledText key={index} {...run} />
      ))}
    </Text>
  </View>
);

/** Darkens light colors, because they would be invisible on white paper. */
const getPrintableColor = (color: string) => getReadableColor(convertToHexColor(color), "#ffffff");

function StyledText({ text, isBold, isItalic, isUnderlined, color, href }: TextRun) {
  // Only the properties that apply are set, so that everything else is inherited, for example the
  // heading font inside a title. The color is first converted to hexadecimal, where a
  // semi-transparent one becomes black, and then adjusted for white paper.
  const style = {
    ...(isBold && { fontWeight: 500 }),
    ...(isItalic && { fontStyle: "italic" as const }),
    ...(isUnderlined && { textDecoration: "underline" as const }),
    ...(color && { color: getPrintableColor(color) }),
  };
  if (!href) return <Text style={style}>{text}</Text>;
  // `styles.link` comes first, so a color set in the text replaces `inherit`. The underline
  // remains in either case and marks the link on paper.
  return (
    <Link src={href} style={[styles.link, style]}>
      {text}
    </Link>
  );
}
