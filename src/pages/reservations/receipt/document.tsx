/*
 * Lays the receipt's content out as an A4 document for react-pdf. Loading the module registers the
 * typefaces and the rule for breaking words, both of which must be in place before anything is
 * rendered. `ReservationPdfDocument` then hands the content down to one component for each part of
 * the sheet and leaves out the parts that are empty. Rich text goes down one level further, from
 * paragraph to run, where bold, colour and links are applied. Colours of text that come from
 * outside pass through `readable` against their ground, so that they stay legible on paper.
 */
import regular from "@expo-google-fonts/roboto/400Regular/Roboto_400Regular.ttf?url";
import italic from "@expo-google-fonts/roboto/400Regular_Italic/Roboto_400Regular_Italic.ttf?url";
import medium from "@expo-google-fonts/roboto/500Medium/Roboto_500Medium.ttf?url";
import semiBold from "@expo-google-fonts/work-sans/600SemiBold/WorkSans_600SemiBold.ttf?url";
import { Document, Font, Image, Link, Page, StyleSheet, Text, View } from "@react-pdf/renderer";
import { readable } from "../../../kit/theme/contrast.ts";
import { uiTheme } from "../../../kit/theme/theme.ts";
import { t } from "../../../phrases/translator.ts";
import type { PriceRow } from "../price/price.ts";
import type { ReceiptContent } from "./content.ts";
import { hexColor } from "./pictures.ts";
import type { Paragraph, TextRun } from "./rich-text.ts";

const { colors } = uiTheme;
/**
 * Applies to each piece left after the split at hyphens. A piece of 24 stays whole, while one of
 * 30 letters is cut into 8, 8, 8 and 6, so that it can wrap inside a narrow column.
 */
const LONGEST_PART = 24;
/** A paragraph of a list moves to the next page as a whole, with its mark, unless it is very long. */
const LONGEST_WHOLE = 600;

// The family name must match the one in the page style. Weight 500 is what `Run` uses for bold,
// and the italic file serves its `fontStyle`.
Font.register({
  family: "Roboto",
  fonts: [
    { src: regular, fontWeight: 400 },
    { src: medium, fontWeight: 500 },
    { src: italic, fontWeight: 400, fontStyle: "italic" },
  ],
});
Font.register({ family: "Work Sans", fonts: [{ src: semiBold, fontWeight: 600 }] });
// A line may end after a hyphen that is there; addresses and numbers without one break where they must. No hyphen is
// added, which would read as part of a name or a payment number.
Font.registerHyphenationCallback((word) =>
  (word.match(/[^-]+-*|-+/g) ?? [word])
    .flatMap((part) => (part.length > LONGEST_PART ? (part.match(/.{1,8}/gsu) ?? [part]) : [part]))
    .map((string) => ({ string, hyphen: null })),
);

/**
 * Weight 600 is the one registered for this family, so a style that spreads this should keep it.
 */
const heading = { fontFamily: "Work Sans", fontWeight: 600, color: colors.text } as const;

/**
 * Sizes are in points. The footer is placed absolutely and takes no room in the flow, so the
 * page's bottom padding of 64 has to stay larger than the footer's offset of 30 plus its text, or
 * the content would run into it. Its left and right offsets of 44 repeat the page padding.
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
  clinic: { ...heading, fontSize: 16 },
  patient: { flex: 1, textAlign: "right" },
  title: { ...heading, fontSize: 12 },
  when: { flexDirection: "row", flexWrap: "wrap", alignItems: "center", gap: 8 },
  date: { ...heading, fontSize: 14 },
  tag: { padding: "4 6", borderRadius: 4, fontSize: 10, lineHeight: 1 },
  line: { borderBottom: `1 solid ${colors.bright_gray}` },
  row: { flexDirection: "row", justifyContent: "space-between", gap: 20, paddingVertical: 4 },
  value: { maxWidth: "60%", alignItems: "flex-end", textAlign: "right" },
  checkin: { flexDirection: "row", alignItems: "center", gap: 20 },
  code: { ...heading, fontSize: 20, textAlign: "center" },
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
    color: readable(colors.manatee, "#ffffff"),
  },
});

interface DocumentProps {
  content: ReceiptContent;
  /** Typefaces for what the first one lacks. */
  fonts: string[];
}

/**
 * The families in `fonts` must be registered before rendering; they follow Roboto in the list, so
 * they step in for characters that it lacks. `minPresenceAhead` moves a section's title to the
 * next page when fewer than 30 points would be left for what follows it. The footer is `fixed`,
 * which repeats it on every page.
 */
export const ReservationPdfDocument = ({ content, fonts }: DocumentProps) => (
  <Document title={content.title} author={content.clinic} language={content.language}>
    <Page size="A4" style={[styles.page, { fontFamily: ["Roboto", ...fonts] }]}>
      <Head {...content} />
      <Appointment {...content} />
      {content.prices.length > 0 && <Prices rows={content.prices} />}
      {content.checkin && <Checkin {...content.checkin} />}
      {content.sections.map(({ title, paragraphs }) => (
        <View key={title} style={styles.section}>
          <Text style={styles.title} minPresenceAhead={30}>
            {title}
          </Text>
          {paragraphs.map((paragraph, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a paragraph is its place
            <RichParagraph key={at} {...paragraph} />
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
 * The clinic's name stands in when there is no logo. The border takes the accent colour as it is,
 * but the name takes it through `readable`, since a pale accent is fine as a rule and not as text.
 */
const Head = ({ logo, clinic, accent, patient }: ReceiptContent) => (
  <View style={[styles.head, styles.line, { paddingBottom: 12, borderBottomColor: accent ?? colors.bright_gray }]}>
    {logo ? (
      <Image src={logo} style={styles.logo} />
    ) : (
      <Text style={[styles.clinic, { color: readable(accent ?? colors.text, "#ffffff") }]}>{clinic}</Text>
    )}
    <View style={styles.patient}>
      <Text style={styles.title}>{t("Client")}</Text>
      <Text>{patient}</Text>
    </View>
  </View>
);

/**
 * The tag is left out when there is no look for the status. Each line is its own React key, so
 * equal lines would share one.
 */
const Appointment = ({ date, status, lines }: ReceiptContent) => (
  <View style={styles.section}>
    <View style={styles.when}>
      <Text style={styles.date}>{date}</Text>
      {status && <Text style={[styles.tag, tagColours(status)]}>{status.text}</Text>}
    </View>
    {lines.map((line) => (
      <Text key={line}>{line}</Text>
    ))}
  </View>
);

function tagColours({ color, background }: NonNullable<ReceiptContent["status"]>) {
  // The ground is settled first because the text colour is measured against it. Names that the
  // theme does not know fall back to black on white.
  const ground = colors[background] ?? "#ffffff";
  return { backgroundColor: ground, color: readable(colors[color] ?? "#000000", ground) };
}

/**
 * Rows do not break across pages, so a label stays with its values. Several values stand below
 * each other on the right, such as a transaction's id above its date.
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

/** Type 0 has a square picture beside its text, type 1 a wide one below it, type 2 none. */
function Checkin({ type, text, code, image }: NonNullable<ReceiptContent["checkin"]>) {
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
  // Reached by type 2 as well, for which no picture was loaded, so just the text and the code
  // remain.
  return (
    <View style={[styles.line, { gap: 8, paddingBottom: 12 }]} wrap={false}>
      <Text>{text}</Text>
      {image && <Image src={image} style={{ height: 100, width: "40%", alignSelf: "center", objectFit: "contain" }} />}
      <Text style={styles.code}>{code}</Text>
    </View>
  );
}

/**
 * Adds up all the runs, since formatting may cut one sentence into several: runs of 400 and 199
 * characters make 599 and count as short, 400 and 200 do not.
 */
const isShort = (runs: TextRun[]) => runs.reduce((length, { text }) => length + text.length, 0) < LONGEST_WHOLE;

/**
 * The mark has a column of its own, so the wrapped lines of an item align with its text and not
 * with the mark. A paragraph without a mark may always break across pages, whatever its length.
 */
const RichParagraph = ({ runs, mark, isTitle }: Paragraph) => (
  <View style={styles.paragraph} wrap={!(mark && isShort(runs))} minPresenceAhead={isTitle ? 30 : undefined}>
    {mark && <Text>{mark}</Text>}
    <Text style={[{ flex: 1 }, isTitle ? styles.title : {}]}>
      {runs.map((run, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a run is its place
        <Run key={at} {...run} />
      ))}
    </Text>
  </View>
);

/** What was written for a dark ground must not vanish on paper. */
const onPaper = (color: string) => readable(hexColor(color), "#ffffff");

function Run({ text, isBold, isItalic, isUnderlined, color, href }: TextRun) {
  // Spreading a false or missing value adds nothing, so a plain run has an empty style and
  // inherits from the text around it. Bold text in "red" gets weight 500 and a colour that starts
  // from "#ff0000".
  const style = {
    ...(isBold && { fontWeight: 500 }),
    ...(isItalic && { fontStyle: "italic" as const }),
    ...(isUnderlined && { textDecoration: "underline" as const }),
    ...(color && { color: onPaper(color) }),
  };
  if (!href) return <Text style={style}>{text}</Text>;
  // The run's style comes second, so its own colour wins over the inherited one; a link without a
  // colour keeps that of its paragraph.
  return (
    <Link src={href} style={[styles.link, style]}>
      {text}
    </Link>
  );
}
