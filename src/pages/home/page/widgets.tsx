/*
 * Turns a list of widget kinds into the sections of the home page and loads their data. Each kind
 * is looked up in a table that says how to draw the widget, fetch its data and judge its state.
 * Fetches dispatch into the home store, and the state read from there decides which sections may
 * appear. The order of the kinds sets both the layout and the order in which fetched sections are
 * revealed.
 */
import { type ComponentType, type ReactNode, useEffect } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { usePartRefresh } from "../../../kit/use-app-event.ts";
import { hasAppointmentListPage } from "../../../records/appointment-list-page.ts";
import { FadeTransition300 } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { getServiceName } from "../../../utilities/service-name.ts";
import { type FetchWidgetData, getCampaigns, getNewDocument, getReservations } from "../requests.ts";
import { type HomeState, type NextAppointment, useHomeDispatch, useHomeState } from "../store.ts";
import { CampaignCard } from "./campaign-card.tsx";

/**
 * The optional members have meaningful defaults: a widget without `isEnabled` is enabled, and one
 * without `isWaiting` never holds back those below it.
 */
interface HomeWidget {
  Content: ComponentType;
  /** Fetches the widget's data when the page opens and at each refresh. */
  fetch?: FetchWidgetData;
  isWaiting?: (state: HomeState) => boolean;
  /**
   * A widget without this test is drawn at once, with no placeholder or fade. With it, the widget
   * stays hidden while the test is false, even after loading.
   */
  hasContent?: (state: HomeState) => boolean;
  isEnabled?: (KIV: Kiv) => boolean;
}

const TitledWidgetSection = ({ title, link, children }: { title: string; link?: ReactNode; children: ReactNode }) => (
  <section className="qv-home__widget">
    <div className="qv-home__heading">
      <h2>{title}</h2>
      {link}
    </div>
    {children}
  </section>
);

function SearchLink() {
  const KIV = useKiv();
  return (
    <button type="button" className="qv-home__search" onClick={() => KIV.changePage("search")}>
      <UiIcon name="MagnifyingGlassLight" size="large" />
      <span>{t("KIV Logged Home Find Activity Or Doctor")}</span>
    </button>
  );
}

function NextAppointmentRow({ appointment }: { appointment: NextAppointment }) {
  const KIV = useKiv();
  const { id, resourceName, startTime, date } = appointment;
  // The row shows the doctor only if the resource may be shown and has a name. Otherwise the name
  // and picture describe the service and its area, so both always match.
  const isDoctor = appointment.showResource && resourceName !== "";
  // The default is paired with the chosen kind of picture and is used when the appointment's own
  // picture is an empty string.
  const [picture, defaultPicture] = isDoctor
    ? [appointment.resourceImage, "doctor-avatar-default.svg"]
    : [appointment.areaImage, "hospital-avatar-default.svg"];
  return (
    <li>
      <button
        type="button"
        className="qv-home__row"
        onClick={() => KIV.goToPrintReservation(id, undefined, null, false, "home")}
      >
        <img
          className="qv-home__picture"
          src={picture || `${KIV.config.getKivImageBaseUrl()}/${defaultPicture}`}
          alt=""
        />
        <span className="qv-home__text">
          <strong>{isDoctor ? resourceName : getServiceName(appointment)}</strong>
          <span>{`${date}, ${startTime}`}</span>
        </span>
        <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
      </button>
    </li>
  );
}

function NextAppointments() {
  const KIV = useKiv();
  const appointments = useHomeState((state) => state.reservations.data);
  // Without an appointment list page this is false, which React renders as nothing, so the heading
  // has no link.
  const showAllLink = hasAppointmentListPage(KIV) && (
    <button type="button" className="qv-link qv-home__all" onClick={() => KIV.changePage("reservations")}>
      {t("KIV Logged Home Show All")} <UiIcon name="ArrowRightLight" size="standard" />
    </button>
  );
  return (
    <TitledWidgetSection title={t("KIV Logged Home Next Reservations")} link={showAllLink}>
      <ul className="qv-home__list">
        {appointments.map((appointment) => (
          <NextAppointmentRow key={appointment.id} appointment={appointment} />
        ))}
      </ul>
    </TitledWidgetSection>
  );
}

function NewDocumentsLink() {
  const KIV = useKiv();
  return (
    <TitledWidgetSection title={t("KIV Logged Home Dossier")}>
      <button type="button" className="qv-home__row" onClick={() => KIV.changePage("dossier")}>
        <UiIcon name="CircleInfoSolid" size="large" />
        <span className="qv-home__text">{t("KIV Home Dossier New Downloads Available")}</span>
        <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
      </button>
    </TitledWidgetSection>
  );
}

function Campaigns() {
  const campaigns = useHomeState((state) => state.campaigns.data);
  return (
    <TitledWidgetSection title={t("KIV Home Campaigns Section Title")}>
      <ul className="qv-home__campaigns">
        {campaigns.map((campaign) => (
          <CampaignCard key={campaign.campaigns__campaignid} campaign={campaign} />
        ))}
      </ul>
    </TitledWidgetSection>
  );
}

/**
 * The keys are compared exactly with the kinds in the clinic's settings, so `campaings` must keep
 * this spelling. Each key also ends up in the class name of the placeholder, so renaming one
 * affects the styles too.
 */
const widgets: Record<string, HomeWidget> = {
  search: { Content: SearchLink, isEnabled: (KIV) => KIV.TM.isMenuPageVisibileForUserRole("search") },
  next_appointments: {
    Content: NextAppointments,
    fetch: getReservations,
    isWaiting: ({ reservations }) => !reservations.isLoaded,
    hasContent: ({ reservations }) => reservations.data.length > 0,
  },
  new_dossier_document_available: {
    Content: NewDocumentsLink,
    fetch: getNewDocument,
    isWaiting: ({ dossier }) => !dossier.isLoaded,
    hasContent: ({ dossier }) => dossier.newDocument,
    // The widget needs the setting and a menu page open to the user's role, and it is left out
    // while an admin is logged in.
    isEnabled: (KIV) =>
      KIV.config.isSettingOn("personalHealthRecord") &&
      KIV.TM.isMenuPageVisibileForUserRole("dossier") &&
      !KIV.isAdminLoggedIn(),
  },
  campaings: {
    Content: Campaigns,
    fetch: getCampaigns,
    isWaiting: ({ campaigns }) => !campaigns.isLoaded,
    hasContent: ({ campaigns }) => campaigns.data.length > 0,
  },
};

/**
 * The own-property check matters because kinds come from settings. A kind such as `toString` would
 * otherwise find an inherited function instead of undefined.
 */
const findHomeWidget = (kind: string) => (Object.hasOwn(widgets, kind) ? widgets[kind] : undefined);

/**
 * Shows the widgets from top to bottom. A widget with fetched data appears only after all widgets above it are loaded.
 * Otherwise the widget would move down when they appear.
 */
export function Widgets({ kinds }: { kinds: string[] }) {
  const KIV = useKiv();
  const dispatch = useHomeDispatch();
  // Takes the whole state, because each widget's tests look at a different part of it.
  const state = useHomeState((homeState) => homeState);
  // Unknown and disabled kinds are dropped before anything is fetched, so they neither cause
  // requests nor block the widgets below. The comparison with false keeps widgets whose
  // `isEnabled` is missing.
  const visibleWidgets = kinds.flatMap((kind) => {
    const widget = findHomeWidget(kind);
    return widget && widget.isEnabled?.(KIV) !== false ? [{ kind, ...widget }] : [];
  });
  // Gives -1 when no widget is waiting, which is why the check below treats a negative index as
  // permission to show everything.
  const firstWaitingIndex = visibleWidgets.findIndex(({ isWaiting }) => isWaiting?.(state));

  const fetchAll = async (isRefresh?: boolean) => {
    // The requests run side by side. A widget without `fetch` contributes undefined, which doesn't
    // count as a failure; only an explicit false makes the whole result false.
    const results = await Promise.all(visibleWidgets.map(({ fetch }) => fetch?.(KIV, dispatch, isRefresh)));
    return !results.includes(false);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: fetches only once, when the page opens
  useEffect(() => void fetchAll(), [KIV, dispatch]);
  // Refreshing passes true to each fetch and returns the joint result to `usePartRefresh`.
  usePartRefresh(() => fetchAll(true));

  return visibleWidgets.map(({ kind, Content, isWaiting, hasContent }, index) => {
    if (!hasContent) return <Content key={kind} />;
    const isFirstWaiting = index === firstWaitingIndex;
    // With search, appointments and campaigns in this order and appointments still loading, the
    // first waiting index is 1. Search is visible, appointments have the placeholder, and
    // campaigns stay hidden even if already loaded. Once nothing waits, the index is -1 and both
    // may appear.
    const canShow = firstWaitingIndex < 0 || index < firstWaitingIndex;
    // The outer element stays in place even when the widget has nothing to show, so the fade has a
    // stable parent.
    return (
      <div key={kind} className="qv-home__place" aria-busy={isWaiting?.(state)}>
        {isFirstWaiting && <div className={`qv-home__waiting qv-home__waiting--${kind}`} />}
        <FadeTransition300 in={canShow && hasContent(state)}>
          <Content />
        </FadeTransition300>
      </div>
    );
  });
}
