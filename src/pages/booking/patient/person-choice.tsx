import { useState } from "react";
import { UiActionRow, UiDivider, UiIcon, UiOptionList, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import { wholeNumber } from "../../../utilities/numbers.ts";
import type { BookableUser } from "../../../visit/store/index.ts";

/** From this number of people on, the others wait in a dialog. */
const MANY = 5;
const DIALOG_PLACE = "qv-js-open-dialog-select-user";
/** The element that shows who is chosen. */
export const CHOSEN_PERSON = "qv-book-for";

interface PersonChoiceProps {
  title: string;
  people: readonly BookableUser[];
  chosen: unknown;
  hint?: string | undefined;
  onChoose: (id: string) => void;
  /** Leads to the page on which a relative is added. */
  onAdd: () => void;
}

/** For whom it is: the patient, or one of the family. */
export function PersonChoice(props: PersonChoiceProps) {
  const KIV = useKiv();
  const { title, people, chosen, hint } = props;
  const isMany = people.length >= MANY;
  const shown = isMany ? people.filter(({ id }) => String(id) === String(chosen)) : people;
  if (!KIV.config.allowFamilies() || KIV.isOneTimeUser()) return <OnlyRelative {...props} />;
  return (
    <UiTitledSection title={title}>
      {hint && <p>{hint}</p>}
      <div id={CHOSEN_PERSON}>
        <PeopleList {...props} people={shown} />
      </div>
      {isMany ? <OtherPeople {...props} /> : <AddRelative {...props} />}
    </UiTitledSection>
  );
}

/**
 * Without a choice, a link or an earlier visit may still have led here for a relative. Where somebody has booked without an
 * account, the next visitor of the same browser may be here in their name, and nothing else says so.
 */
export function OnlyRelative({ title, people, chosen, hint }: Omit<PersonChoiceProps, "onChoose" | "onAdd">) {
  const KIV = useKiv();
  const person = people.find(({ id }) => String(id) === String(chosen));
  const isOwn = String(person?.id) === String(KIV.getLoggedUserId());
  if (!person || (isOwn && !KIV.isOneTimeUser())) return null;
  return (
    <UiTitledSection title={title}>
      <p>{person.name}</p>
      {hint && <p>{hint}</p>}
    </UiTitledSection>
  );
}

const PeopleList = ({ title, people, chosen, onChoose }: PersonChoiceProps) => (
  <UiOptionList
    label={title}
    options={people.map(({ id, name }) => ({ value: String(id), label: name }))}
    selected={{ value: String(chosen), label: "" }}
    onSelect={({ value }) => onChoose(value)}
  />
);

function AddRelative({ people, onAdd }: PersonChoiceProps) {
  const KIV = useKiv();
  const most = wholeNumber(KIV.config.getInstanceConfig("maxRelativesNum"));
  if (people.length >= most || KIV.isAdminLoggedIn()) return null;
  return (
    <>
      <UiDivider />
      <UiActionRow icon="PlusSolid" onClick={onAdd} e2eid="summary-add-relative">
        {t("Family Add User")}
      </UiActionRow>
    </>
  );
}

function OtherPeople(props: PersonChoiceProps) {
  const KIV = useKiv();
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  const choose = (id: string) => {
    close();
    props.onChoose(id);
  };
  return (
    <div className={DIALOG_PLACE}>
      <UiDivider />
      <UiActionRow icon="UserPlusLight" onClick={() => setOpen(true)} e2eid="summary-select-user">
        {t("Family Select User")} <UiIcon name="ChevronRightSolid" />
      </UiActionRow>
      <UiDivider />
      <ContentDialog
        KIV={KIV}
        open={isOpen}
        title={props.title}
        fullScreen={KIV.config.isMobile()}
        showCloseButton
        onClose={close}
      >
        <PeopleList {...props} onChoose={choose} />
        <AddRelative {...props} />
      </ContentDialog>
    </div>
  );
}
