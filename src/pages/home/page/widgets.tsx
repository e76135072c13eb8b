import { type ComponentType, type ReactNode, useEffect } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { useReading } from "../../../kit/use-app-event.ts";
import { t } from "../../../phrases/translator.ts";
import { hasAppointmentList } from "../../../records/appointment-list.ts";
import { FadeTransition300 } from "../../../shell/components/index.ts";
import { serviceName } from "../../../utilities/service-name.ts";
import { type Fetch, getCampaigns, getNewDocument, getReservations } from "../requests.ts";
import { type HomeState, type NextAppointment, useHome, useHomeDispatch } from "../store.ts";
import { CampaignCard } from "./campaigns.tsx";

interface Widget {
  Content: ComponentType;
  /** Runs each time the page opens, and again when it has aged. */
  fetch?: Fetch;
  isWaiting?: (state: HomeState) => boolean;
  hasContent?: (state: HomeState) => boolean;
  isOn?: (KIV: Kiv) => boolean;
}

const Section = ({ title, link, children }: { title: string; link?: ReactNode; children: ReactNode }) => (
  <section className="qv-home__widget">
    <div className="qv-home__heading">
      <h2>{title}</h2>
      {link}
    </div>
    {children}
  </section>
);

function Search() {
  const KIV = useKiv();
  return (
    <button type="button" className="qv-home__search" onClick={() => KIV.changePage("search")}>
      <UiIcon name="MagnifyingGlassLight" size="large" />
      <span>{t("KIV Logged Home Find Activity Or Doctor")}</span>
    </button>
  );
}

function Appointment({ appointment }: { appointment: NextAppointment }) {
  const KIV = useKiv();
  const { id, resourceName, startTime, date } = appointment;
  const isDoctor = appointment.showResource && resourceName !== "";
  const [picture, standard] = isDoctor
    ? [appointment.resourceImage, "doctor-avatar-default.svg"]
    : [appointment.areaImage, "hospital-avatar-default.svg"];
  return (
    <li>
      <button
        type="button"
        className="qv-home__row"
        onClick={() => KIV.goToPrintReservation(id, undefined, null, false, "home")}
      >
        <img className="qv-home__picture" src={picture || `${KIV.config.getKivImageBaseUrl()}/${standard}`} alt="" />
        <span className="qv-home__text">
          <strong>{isDoctor ? resourceName : serviceName(appointment)}</strong>
          <span>
            {date}, {startTime}
          </span>
        </span>
        <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
      </button>
    </li>
  );
}

function NextAppointments() {
  const KIV = useKiv();
  const appointments = useHome((state) => state.reservations.data);
  const all = hasAppointmentList(KIV) && (
    <button type="button" className="qv-link qv-home__all" onClick={() => KIV.changePage("reservations")}>
      {t("KIV Logged Home Show All")} <UiIcon name="ArrowRightLight" size="standard" />
    </button>
  );
  return (
    <Section title={t("KIV Logged Home Next Reservations")} link={all}>
      <ul className="qv-home__list">
        {appointments.map((one) => (
          <Appointment key={one.id} appointment={one} />
        ))}
      </ul>
    </Section>
  );
}

function NewDocuments() {
  const KIV = useKiv();
  return (
    <Section title={t("KIV Logged Home Dossier")}>
      <button type="button" className="qv-home__row" onClick={() => KIV.changePage("dossier")}>
        <UiIcon name="CircleInfoSolid" size="large" />
        <span className="qv-home__text">{t("KIV Home Dossier New Downloads Available")}</span>
        <UiIcon name="ChevronRightSolid" color="primary" size="medium" />
      </button>
    </Section>
  );
}

function Campaigns() {
  const campaigns = useHome((state) => state.campaigns.data);
  return (
    <Section title={t("KIV Home Campaigns Section Title")}>
      <ul className="qv-home__campaigns">
        {campaigns.map((one) => (
          <CampaignCard key={one.campaigns__campaignid} campaign={one} />
        ))}
      </ul>
    </Section>
  );
}

const widgets: Record<string, Widget> = {
  search: { Content: Search, isOn: (KIV) => KIV.TM.isMenuPageVisibileForUserRole("search") },
  next_appointments: {
    Content: NextAppointments,
    fetch: getReservations,
    isWaiting: ({ reservations }) => !reservations.isKnown,
    hasContent: ({ reservations }) => reservations.data.length > 0,
  },
  new_dossier_document_available: {
    Content: NewDocuments,
    fetch: getNewDocument,
    isWaiting: ({ dossier }) => !dossier.isKnown,
    hasContent: ({ dossier }) => dossier.newDocument,
    isOn: (KIV) =>
      KIV.config.isSettingOn("personalHealthRecord") &&
      KIV.TM.isMenuPageVisibileForUserRole("dossier") &&
      !KIV.isAdminLoggedIn(),
  },
  campaings: {
    Content: Campaigns,
    fetch: getCampaigns,
    isWaiting: ({ campaigns }) => !campaigns.isKnown,
    hasContent: ({ campaigns }) => campaigns.data.length > 0,
  },
};

const widgetOf = (kind: string) => (Object.hasOwn(widgets, kind) ? widgets[kind] : undefined);

/** What waits is not overtaken by what stands below it, which would have to move aside later. */
export function Widgets({ kinds }: { kinds: string[] }) {
  const KIV = useKiv();
  const dispatch = useHomeDispatch();
  const state = useHome((all) => all);
  const shown = kinds.flatMap((kind) => {
    const widget = widgetOf(kind);
    return widget && widget.isOn?.(KIV) !== false ? [{ kind, ...widget }] : [];
  });
  const firstWaiting = shown.findIndex(({ isWaiting }) => isWaiting?.(state));

  const fetchAll = async (isAgain?: boolean) => {
    const answers = await Promise.all(shown.map(({ fetch }) => fetch?.(KIV, dispatch, isAgain)));
    return !answers.includes(false);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: fetched once each time the page opens
  useEffect(() => void fetchAll(), [KIV, dispatch]);
  useReading(() => fetchAll(true));

  return shown.map(({ kind, Content, isWaiting, hasContent }, position) => {
    if (!hasContent) return <Content key={kind} />;
    const isFirstWaiting = position === firstWaiting;
    const mayShow = firstWaiting < 0 || position < firstWaiting;
    return (
      <div key={kind} className="qv-home__place" aria-busy={isWaiting?.(state)}>
        {isFirstWaiting && <div className={`qv-home__waiting qv-home__waiting--${kind}`} />}
        <FadeTransition300 in={mayShow && hasContent(state)}>
          <Content />
        </FadeTransition300>
      </div>
    );
  });
}
