/*
 * Draws the patient's card from the console store: groups of entries, each with a title and a
 * value. The panel picks the groups, `Entries` lays out one group, and `EntryValue` chooses by
 * kind between a mail link, a number with a call button and plain text. The call button goes back
 * to the store for the patient's data, so the entries need not carry it.
 */
import { UiButton, UiIcon, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { calledName, useVoiceCall } from "../../../staff/voice-call.ts";
import type { CardEntry, CardGroup } from "../card.ts";
import { useConsole, useNextAwaited } from "../store.ts";

/** What the clinic knows of the patient, in groups. On a phone the appointments would be far below all of them. */
export function PatientCardPanel({ groups }: { groups?: readonly CardGroup["name"][] }) {
  const KIV = useKiv();
  const infos = useConsole((state) => state.user.data.infos);
  // Filtering keeps the order of `infos`, not that of `groups`. Without `infos` the result is
  // undefined, which the next check treats like an empty list.
  const shown = groups ? infos?.filter(({ name }) => groups.includes(name)) : infos;
  // Of somebody new the clinic may know no more than the name.
  if (!shown?.length) return null;
  // `index` counts the shown groups only. With three of them on a phone, the first stands open and
  // the other two are folded into `details`.
  return (
    <div className="qv-patient-card" data-e2eid="patient-card">
      {shown.map(({ name, title, values }, index) =>
        KIV.config.isMobile() && index > 0 ? (
          <details key={name}>
            <summary>
              <h2 className="qv-patient-card__title">{title}</h2>
            </summary>
            <Entries values={values} />
          </details>
        ) : (
          <section key={name}>
            <h2 className="qv-patient-card__title">{title}</h2>
            <Entries values={values} />
          </section>
        ),
      )}
    </div>
  );
}

/**
 * The titles serve as React keys, so they have to differ within a group.
 */
const Entries = ({ values }: { values: readonly CardEntry[] }) => (
  <dl className="qv-patient-card__entries">
    {values.map((entry) => (
      <div key={entry.title} className="qv-patient-card__entry">
        <dt>{entry.title}</dt>
        <dd>
          {entry.icon && <UiIcon name={entry.icon} size="small" color="auro_metal_saurus" />}
          <EntryValue entry={entry} />
        </dd>
      </div>
    ))}
  </dl>
);

function EntryValue({ entry: { kind, value } }: { entry: CardEntry }) {
  // Read for every kind of entry, because a hook may not depend on a condition. A phone number
  // without this permission falls through to plain text.
  const canCall = useConsole((state) => state.user.data.canSeeVoipWidget);
  if (kind === "email") return <EmailLink address={value} />;
  if (kind === "phone" && canCall) return <CallButton number={value} />;
  return value;
}

/** A long address breaks where it is read best, and is copied as it is. */
function EmailLink({ address }: { address: string }) {
  // Only the visible text is split; the link keeps the whole address. Without an `@`, `place` is
  // undefined and the name stands alone.
  const [name, place] = address.split("@");
  return (
    <a href={`mailto:${encodeURI(address)}`}>
      {name}
      {place && (
        <>
          @<wbr />
          {place}
        </>
      )}
    </a>
  );
}

/**
 * Shows the number as text too, so it stays readable while the button is disabled, be it by a busy
 * call or by `isNextAwaited`.
 */
function CallButton({ number }: { number: string }) {
  const KIV = useKiv();
  const card = useConsole((state) => state.user.data);
  const { call, isBusy } = useVoiceCall();
  const isNextAwaited = useNextAwaited();
  // The call is started with the member's id and name, not with the number shown beside the
  // button.
  const start = () => call({ memberid: card.memberid ?? "", name: calledName(card), fromNewPatientsPage: true });
  return (
    <>
      <span>{number}</span>
      <UiButton
        type="light"
        size="small"
        icon="PhoneSolid"
        disabled={isBusy || isNextAwaited}
        onClick={start}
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
