/*
 * Renders the gallery page for what surrounds an appointment: print frames, check-in codes, the
 * area card, banners, ratings and the patient search. The page has no state of its own. Its
 * pictures are drawn as SVG text by the helpers at the top and turned into data URLs, and the
 * check-in codes wrap such a URL once more, since their imgUrl answers with the address of an
 * image and not with the image. The patient search is the one sample that needs a Redux store
 * around it.
 */
import { Provider } from "react-redux";
import { StoreFactory } from "../../../core/page/store-factory.ts";
import { searchPatientReducer } from "../../clinic/patient-search.ts";
import { PatientSearchField } from "../../clinic/patient-search-field.tsx";
import {
  KivProvider,
  UiAreaMapCard,
  UiBadge,
  UiCheckinCode,
  UiDateLine,
  UiDownloadAppBanner,
  UiFastCheckinBanner,
  UiImageButton,
  UiOneTimeSessionBanner,
  UiPrintFrame,
  UiRating,
  UiText,
  UiTitleText,
  UiTooltip,
} from "../../index.ts";
import { Example } from "../example.tsx";
import { galleryKiv } from "../gallery-kiv.ts";

export const title = "Appointment";

/**
 * Encodes the complete markup, because a "#" in a colour would otherwise end the URL early. The
 * drawing goes in as it is, so it must already be valid SVG.
 */
const createSvgUrl = (width: number, height: number, drawing: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}">${drawing}</svg>`,
  )}`;
/**
 * Draws 30 bars, one every 4 units, with widths that repeat 1, 2, 3. The last bar starts at 116
 * and is 3 wide, so it ends at 119 and fits the 120 units given below. The pattern encodes
 * nothing.
 */
const barcodeMarkup = Array.from(
  { length: 30 },
  (_, at) => `<rect x="${at * 4}" width="${1 + (at % 3)}" height="40"/>`,
).join("");
/**
 * Fills a grid of 10 by 10 squares from a fixed formula, so the picture is the same on each load.
 * Index 1 gives 20 % 11 = 9 and stays blank; index 13 gives 2288 % 11 = 0 and is drawn in column 3
 * of row 1. It only looks like a code and cannot be scanned.
 */
const qrCodeMarkup = Array.from({ length: 100 }, (_, at) =>
  (at * at * 13 + at * 7) % 11 < 5 ? `<rect x="${at % 10}" y="${Math.floor(at / 10)}" width="1" height="1"/>` : "",
).join("");
/**
 * White text on a rectangle without a fill, which SVG paints black. The width does not follow the
 * text, so the caller must choose one that fits.
 */
const badge = (width: number, text: string) =>
  createSvgUrl(width, 44, `<rect width="${width}" height="44" rx="6"/><text x="14" y="27" fill="#fff">${text}</text>`);
/** Simulates the platform's response: the image's URL as text. */
const createResponseUrl = (url: string) => `data:text/plain,${encodeURIComponent(url)}`;

/**
 * Created once for the module. A store made inside the component would be replaced on each render,
 * and the search would lose its state.
 */
const store = StoreFactory(undefined, { searchPatient: searchPatientReducer });

export default function Appointment() {
  // The text of UiTitleText stands in braces because a plain JSX attribute would keep the
  // backslash and the "n" instead of making a line break.
  return (
    <>
      <Example name="UiPrintFrame, UiDateLine">
        <UiPrintFrame status="success" text="Confirmed" note="No. 4711">
          <div style={{ padding: 16 }}>
            <UiDateLine>Monday 3 March 2031, 10:30</UiDateLine>
          </div>
        </UiPrintFrame>
        <UiPrintFrame status="warning" text="To be paid">
          <div style={{ padding: 16 }}>
            <UiDateLine isNoShow>Monday 3 March 2031, 10:30</UiDateLine>
          </div>
        </UiPrintFrame>
        <UiPrintFrame text="Cancelled">
          <div style={{ padding: 16 }}>
            <UiDateLine isCancelled color="text_light" size="large">
              Monday 3 March 2031, 10:30
            </UiDateLine>
          </div>
        </UiPrintFrame>
      </Example>
      <Example name="UiCheckinCode">
        <UiCheckinCode
          type={0}
          code="K7 42"
          imgUrl={createResponseUrl(createSvgUrl(10, 10, qrCodeMarkup))}
          message="Show this code."
        />
        <UiCheckinCode
          type={1}
          code="0042 1337"
          fontSize="1.5rem"
          imgUrl={createResponseUrl(createSvgUrl(120, 40, barcodeMarkup))}
          message="Hold this code under the reader at the entrance."
        />
        <UiCheckinCode type={2} code="A 17" message="You are called up by this number." />
      </Example>
      <Example name="UiAreaMapCard, UiTitleText">
        <UiAreaMapCard
          areaName="Clinic at the Park"
          address="Via Roma 12, 20100 Milano"
          phone="+39 02 123 456"
          addressOnClick={() => {}}
          apiKey="none"
          lat={45.46}
          lng={9.19}
          showMap
        />
        <UiTitleText title="How to prepare" text={"Do not eat for <b>six hours</b>.\nDrink water as you like."} />
      </Example>
      <Example name="UiFastCheckinBanner, UiDownloadAppBanner, UiOneTimeSessionBanner, UiImageButton">
        <UiFastCheckinBanner />
        <UiDownloadAppBanner ios="#" android="#" />
        <UiOneTimeSessionBanner />
        <UiImageButton label="Add to the wallet" imgSrc={badge(147, "Wallet")} onClick={() => {}} />
      </Example>
      <Example name="UiRating, UiTooltip">
        <div className="gallery-row">
          {[0, 2.5, 4.5, 5].map((value) => (
            <UiRating key={value} value={value} size="large" />
          ))}
        </div>
        <div className="gallery-row">
          <UiTooltip text="Patient with a season ticket" maxWidth="160px">
            <UiBadge color="#3E5789">Gold</UiBadge>
          </UiTooltip>
          <UiText color="text_light">Point at the badge</UiText>
        </div>
      </Example>
      <Example name="PatientSearchField (5,000 patients)">
        <Provider store={store}>
          <KivProvider value={galleryKiv}>
            <PatientSearchField />
          </KivProvider>
        </Provider>
      </Example>
    </>
  );
}
