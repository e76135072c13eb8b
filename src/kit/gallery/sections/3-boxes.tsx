/*
 * Renders the gallery page for cards, notices, list items, dialogs, the search box and the booking
 * button. The parts with more behaviour are small components of their own, so that typing in the
 * search or opening a dialog re-renders that part and not the whole page. The page itself keeps
 * just the booking counter and the visibility of the booking sheet. Patients and the portrait are
 * made up in memory, and a timer stands for the server's delay.
 */
import { useRef, useState } from "react";
import { UiArrowLink } from "../../actions/arrow-link.tsx";
import {
  KivProvider,
  UiAvatarText,
  UiBookButton,
  UiButton,
  UiCard,
  UiComparisonSlotCard,
  UiDialog,
  UiDoctorOrAreaPicture,
  UiImage,
  UiListItem,
  UiNotice,
  UiRefBox,
  UiReservationCard,
  UiSettingsDropdown,
  UiSpinner,
  UiText,
  UiTitledSection,
  useIsNarrowWindow,
} from "../../index.ts";
import { UiSearchBox, UiSearchResultItem } from "../../inputs/search-box.tsx";
import { withClickOutside } from "../../with-click-outside.tsx";
import { Example } from "../example.tsx";
import { galleryKiv } from "../gallery-kiv.ts";

export const title = "Boxes and dialogs";

/**
 * Wrapped once at module level. A call inside Search would create a new component type on each
 * render, and React would then unmount the box and lose its typed text and focus.
 */
const SearchBox = withClickOutside(UiSearchBox);
/**
 * Ids are strings that count from 0, while names count from 1: id "0" is "Anna Bianchi 1" and id
 * "4999" is "Anna Bianchi 5000".
 */
const patients = Array.from({ length: 5000 }, (_, at) => ({ id: String(at), name: `Anna Bianchi ${at + 1}` }));
/**
 * A portrait drawn as SVG inside the URL, so no image file is needed. The encoding is required
 * because the colours contain "#", which would otherwise start the URL's fragment and cut the
 * drawing off.
 */
const portraitUrl = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 60"><rect width="40" height="60" fill="#cfe3f5"/><circle cx="20" cy="18" r="9" fill="#3E5789"/><path d="M4 44a16 14 0 0 1 32 0z" fill="#3E5789"/></svg>',
)}`;

/**
 * Feeds the search box as a real page would: the box reports the text through onSearch, and the
 * matches come back as its children after a delay.
 */
function Search() {
  // The type argument is needed because an empty array alone does not tell the compiler what the
  // list will hold.
  const [found, setFound] = useState<typeof patients>([]);
  const [loading, setLoading] = useState(false);
  // Clears the old matches first, so that they do not stay under the new text while it waits. Each
  // call has its own timer with the same delay, so the timers fire in the order of the calls and
  // the latest text decides the final list.
  const search = (text: string) => {
    setLoading(true);
    setFound([]);
    setTimeout(() => {
      setLoading(false);
      // Compares in lower case on both sides. The text "bianchi 499" finds 11 patients, number 499
      // and numbers 4990 to 4999. An empty text is part of every name and so finds all 5000.
      setFound(patients.filter(({ name }) => name.toLowerCase().includes(text.toLowerCase())));
    }, 300);
  };
  return (
    <SearchBox placeholder="Search for a patient" loading={loading} onSearch={search}>
      {found.map(({ id, name }) => (
        <UiSearchResultItem key={id} memberid={id} firstRow={name} secondRow={`Born 1 May 1980, number ${id}`} />
      ))}
    </SearchBox>
  );
}

/**
 * Shows three kinds of dialog from three buttons. All of them depend on one state, so at most one
 * can be open.
 */
function Dialogs() {
  // Names the open dialog; undefined means that none is open.
  const [open, setOpen] = useState<"text" | "full" | "question">();
  const anchor = useRef<HTMLDivElement>(null);
  const close = () => setOpen(undefined);
  // The question dialog has no close button, ignores clicks outside and gets no onClose, so its
  // two footer buttons are what resets the state here. Both must keep calling close. In the first
  // dialog, the number before each line makes the otherwise equal texts unique as React keys.
  return (
    <UiRefBox ref={anchor}>
      <div className="gallery-row">
        <UiButton onClick={() => setOpen("text")}>Dialog</UiButton>
        <UiButton type="light" onClick={() => setOpen("full")}>
          Full screen
        </UiButton>
        <UiButton type="light" danger onClick={() => setOpen("question")}>
          Must be answered
        </UiButton>
      </div>
      <UiDialog open={open === "text"} title="Before your visit" onClose={close}>
        <UiDialog.Content>
          {Array.from({ length: 12 }, (_, at) => `${at + 1}. Eat and drink nothing for six hours.`).map((line) => (
            <UiText key={line}>{line}</UiText>
          ))}
        </UiDialog.Content>
        <UiDialog.Footer>
          <UiButton onClick={close}>Understood</UiButton>
        </UiDialog.Footer>
      </UiDialog>
      <UiDialog open={open === "full"} title="Your document" fullScreen onClose={close}>
        <UiText>A document takes the whole window.</UiText>
      </UiDialog>
      <UiDialog open={open === "question"} title="Cancel the appointment?" closeButton={false} outClick={false}>
        <UiText size="medium">The time will be offered to other patients.</UiText>
        <UiDialog.Footer>
          <UiButton type="light" onClick={close}>
            Keep it
          </UiButton>
          <UiButton danger onClick={close}>
            Cancel it
          </UiButton>
        </UiDialog.Footer>
      </UiDialog>
    </UiRefBox>
  );
}

export default function Boxes() {
  const [booked, setBooked] = useState(0);
  const mobile = useIsNarrowWindow();
  // Starts as false in a narrow window and true in a wide one. React reads this initial value on
  // the first render only, so resizing the window later does not change it. The button that flips
  // it is rendered for narrow windows alone.
  const [booking, setBooking] = useState(!mobile);
  // The first reservation card gets every detail along with handlers to reschedule and cancel. The
  // second leaves out the resource, insurance and area and gets a handler to book again, which
  // shows the card with little data.
  return (
    <>
      <Example name="UiReservationCard">
        <UiReservationCard
          data={{
            date: "Monday, 4 May, 10:30",
            typology: "Dermatology",
            activity: "First visit",
            resource: "Dr Laura Conti",
            insurance: "Private",
            area: "Clinic in the old town",
            tags: ["APPOINTMENT_STATUS_TAG_PAID_CHECKED_IN", "APPOINTMENT_TAG_REMOTE"],
            // The handlers are empty, so using the card changes nothing on this page.
            onClick: () => {},
            onReschedule: () => {},
            onCancel: () => {},
          }}
        />
        <UiReservationCard
          data={{
            date: "Friday, 9 January, 08:00",
            typology: "Laboratory",
            activity: "Blood test",
            tags: ["APPOINTMENT_STATUS_TAG_PAYMENT_REFUNDED", "APPOINTMENT_STATUS_TAG_NOT_PAID"],
            onClick: () => {},
            onBookAgain: () => {},
          }}
        />
      </Example>
      <Example name="UiNotice">
        <UiNotice>Your documents are being checked.</UiNotice>
        <UiNotice type="success" onClose={() => {}}>
          Your appointment is booked.
        </UiNotice>
        <UiNotice type="warning">Please pay before your visit.</UiNotice>
        <UiNotice type="danger" padding="standard" onClose={() => {}}>
          The payment did not go through. Nothing was taken from your card.
        </UiNotice>
      </Example>
      <Example name="UiComparisonSlotCard">
        <UiComparisonSlotCard title="Private" subtitle="Tuesday" time="09:15" price="80 €" slotCount={12} />
        <UiComparisonSlotCard title="Health fund" subtitle="Tuesday" time="14:00" slotCount={3} coloredHeader />
      </Example>
      <Example name="UiCard">
        <UiCard border="standard" padding="standard">
          <UiText>With a border</UiText>
        </UiCard>
        <UiCard shadow padding="standard" viewportAware>
          <UiText>With a shadow, and a width that follows the window</UiText>
        </UiCard>
        <UiCard scrollable border="standard" padding="xsmall" height="90px" backgroundColor="ghost_white">
          {Array.from({ length: 8 }, (_, at) => `Line ${at + 1} of a longer text`).map((line) => (
            <UiText key={line}>{line}</UiText>
          ))}
        </UiCard>
      </Example>
      <Example name="UiListItem, UiDoctorOrAreaPicture">
        <KivProvider value={galleryKiv}>
          <UiListItem
            title="Dr Laura Conti"
            lines={["Clinic in the old town", "Clinic at the station"]}
            picture={<UiDoctorOrAreaPicture of="doctor" url={portraitUrl} />}
            route=""
          />
          <UiListItem title="Clinic in the old town" picture={<UiDoctorOrAreaPicture of="area" />} />
        </KivProvider>
      </Example>
      <Example name="UiTitledSection, UiAvatarText, UiImage, UiArrowLink, UiSpinner">
        <UiTitledSection title="Insurance">Private</UiTitledSection>
        <UiAvatarText imgSrc={portraitUrl} title="Dr Laura Conti" text="Dermatologist" />
        <UiImage src={portraitUrl} alt="A person" />
        <UiArrowLink arrow onClick={() => {}}>
          Clinic in the old town
        </UiArrowLink>
        <UiSpinner />
      </Example>
      <Example name="UiDialog">
        <Dialogs />
      </Example>
      <Example name="UiSettingsDropdown, search box (5,000 patients)">
        <UiSettingsDropdown>
          <UiText>Show past appointments</UiText>
        </UiSettingsDropdown>
        <Search />
      </Example>
      <Example name="UiBookButton">
        <UiText>Booked {booked} times</UiText>
        {/* On a phone, the booking sheet is hidden at first, because it covers the gallery's lower edge. */}
        {mobile && (
          <UiButton type="light" onClick={() => setBooking(!booking)}>
            Show or hide the booking sheet
          </UiButton>
        )}
        {booking && (
          <UiBookButton
            data={{
              title: "80 € to pay now",
              description: "You can cancel free of charge until the day before your visit.",
              firstStepButtonTitle: "Book",
              secondStepButtonTitle: "Book and pay",
            }}
            onClick={() => setBooked(booked + 1)}
          />
        )}
      </Example>
    </>
  );
}
