/*
 * Draws the patient's data from the store as titled lists, with a mail link for email addresses
 * and a call button for a number that staff may ring. The panel picks the groups, a shared list
 * component lays out their entries, and the `kind` of an entry decides how its value is drawn.
 * Loading happens elsewhere: these components read the card and start calls, but never change the
 * store themselves.
 */
import { UiButton, UiIcon, useKiv } from "../../../kit/index.ts";
import { formatCalledPatientName, useVoipCall } from "../../../staff/voip-call.ts";
import { t } from "../../../translations/translator.ts";
import type { CardEntry, CardGroup } from "../patient-card.ts";
import { useConsoleState, useIsSearchingNextPatient } from "../store.ts";

/**
 * Shows the patient's data in groups. On a phone all groups but the first are collapsed, so that the appointments stay
 * within reach.
 */
export function PatientCardPanel({ groups }: { groups?: readonly CardGroup["name"][] }) {
  const KIV = useKiv();
  const infos = useConsoleState((state) => state.user.data.infos);
  // The order comes from `infos`, not from `groups`. The phone layout counts positions in this
  // filtered list, so the first visible group is the open one, whichever group that is.
  const visibleGroups = groups ? infos?.filter(({ name }) => groups.includes(name)) : infos;
  // Renders nothing without data, because the clinic may know only the name of a new patient.
  if (!visibleGroups?.length) return null;
  return (
    <div className="qv-patient-card" data-e2eid="patient-card">
      {visibleGroups.map(({ name, title, values }, index) =>
        KIV.config.isMobile() && index > 0 ? (
          <details key={name}>
            <summary>
              <h2 className="qv-patient-card__title">{title}</h2>
            </summary>
            <CardEntries values={values} />
          </details>
        ) : (
          <section key={name}>
            <h2 className="qv-patient-card__title">{title}</h2>
            <CardEntries values={values} />
          </section>
        ),
      )}
    </div>
  );
}

/**
 * The title serves as the React key, so two entries of one group must not have the same title.
 */
const CardEntries = ({ values }: { values: readonly CardEntry[] }) => (
  <dl className="qv-patient-card__entries">
    {values.map((entry) => (
      <div key={entry.title} className="qv-patient-card__entry">
        <dt>{entry.title}</dt>
        <dd>
          {entry.icon && <UiIcon name={entry.icon} size="small" color="auro_metal_saurus" />}
          <CardEntryValue entry={entry} />
        </dd>
      </div>
    ))}
  </dl>
);

/**
 * A phone number falls through to plain text when the user may not call.
 */
function CardEntryValue({ entry: { kind, value } }: { entry: CardEntry }) {
  const canCall = useConsoleState((state) => state.user.data.canSeeVoipWidget);
  if (kind === "email") return <EmailLink address={value} />;
  if (kind === "phone" && canCall) return <CallButton number={value} />;
  return value;
}

/** Email link with a possible line break before the domain. `<wbr>` adds no character when the address is copied. */
function EmailLink({ address }: { address: string }) {
  const [name, domain] = address.split("@");
  return (
    <a href={`mailto:${encodeURI(address)}`}>
      {name}
      {domain && (
        <>
          @<wbr />
          {domain}
        </>
      )}
    </a>
  );
}

function CallButton({ number }: { number: string }) {
  const KIV = useKiv();
  const card = useConsoleState((state) => state.user.data);
  const { call, isBusy } = useVoipCall();
  const isSearchingNextPatient = useIsSearchingNextPatient();
  // The call identifies the patient by `memberid`, not by `number`, because `number` may be the
  // text that stands in for a hidden phone number.
  const startCall = () =>
    call({ memberid: card.memberid ?? "", name: formatCalledPatientName(card), fromNewPatientsPage: true });
  return (
    <>
      <span>{number}</span>
      <UiButton
        type="light"
        size="small"
        icon="PhoneSolid"
        disabled={isBusy || isSearchingNextPatient}
        onClick={startCall}
        e2eid="call-patient"
      >
        {t("KIV Voip Widget Call Now")}
      </UiButton>
      {!KIV.config.isMobile() && (
        <small className="qv-patient-card__hint">{t("KIV Voip Widget Call Description")}</small>
      )}
    </>
  );
}
