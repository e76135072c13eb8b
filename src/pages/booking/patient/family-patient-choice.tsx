import { useState } from "react";
import { UiActionRow, UiDivider, UiIcon, UiOptionList, UiTitledSection, useKiv } from "../../../kit/index.ts";
import type { BookableUser } from "../../../scheduling/store/index.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { toInteger } from "../../../utilities/numbers.ts";

/** From this number of people, the page only shows the chosen one, and a dialog shows all of them. */
const DIALOG_MIN_USERS = 5;
const DIALOG_ANCHOR_CLASS = "qv-js-open-dialog-select-user";
export const PATIENT_OPTIONS_ELEMENT_ID = "qv-book-for";

interface FamilyPatientChoiceProps {
  title: string;
  people: readonly BookableUser[];
  chosenUserid: unknown;
  hint?: string | undefined;
  onChoose: (id: string) => void;
  /** Opens the page that adds a family member. */
  onAdd: () => void;
}

/** Lets a user choose themselves or a family member as patient. */
export function FamilyPatientChoice(props: FamilyPatientChoiceProps) {
  const KIV = useKiv();
  const { title, people, chosenUserid, hint } = props;
  const hasDialog = people.length >= DIALOG_MIN_USERS;
  const visiblePeople = hasDialog ? people.filter(({ id }) => String(id) === String(chosenUserid)) : people;
  if (!KIV.config.allowFamilies() || KIV.isOneTimeUser()) return <ChosenPatientText {...props} />;
  return (
    <UiTitledSection title={title}>
      {hint && <p>{hint}</p>}
      <div id={PATIENT_OPTIONS_ELEMENT_ID}>
        <PatientOptions {...props} people={visiblePeople} />
      </div>
      {hasDialog ? <PatientOptionsDialog {...props} /> : <AddFamilyMemberButton {...props} />}
    </UiTitledSection>
  );
}

/**
 * Names the patient if the user cannot choose one. Signed-in users do not see their own name, only that of a family
 * member whom a link has chosen. One-time users also see their own name, because somebody else may have used this
 * browser before.
 */
export function ChosenPatientText({
  title,
  people,
  chosenUserid,
  hint,
}: Omit<FamilyPatientChoiceProps, "onChoose" | "onAdd">) {
  const KIV = useKiv();
  const person = people.find(({ id }) => String(id) === String(chosenUserid));
  const isSignedInUser = String(person?.id) === String(KIV.getLoggedUserId());
  if (!person || (isSignedInUser && !KIV.isOneTimeUser())) return null;
  return (
    <UiTitledSection title={title}>
      <p>{person.name}</p>
      {hint && <p>{hint}</p>}
    </UiTitledSection>
  );
}

const PatientOptions = ({ title, people, chosenUserid, onChoose }: FamilyPatientChoiceProps) => (
  <UiOptionList
    label={title}
    options={people.map(({ id, name }) => ({ value: String(id), label: name }))}
    selected={{ value: String(chosenUserid), label: "" }}
    onSelect={({ value }) => onChoose(value)}
  />
);

function AddFamilyMemberButton({ people, onAdd }: FamilyPatientChoiceProps) {
  const KIV = useKiv();
  const maxFamilyMembers = toInteger(KIV.config.getInstanceConfig("maxRelativesNum"));
  if (people.length >= maxFamilyMembers || KIV.isAdminLoggedIn()) return null;
  return (
    <>
      <UiDivider />
      <UiActionRow icon="PlusSolid" onClick={onAdd} e2eid="summary-add-relative">
        {t("Family Add User")}
      </UiActionRow>
    </>
  );
}

function PatientOptionsDialog(props: FamilyPatientChoiceProps) {
  const KIV = useKiv();
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
  const chooseAndClose = (id: string) => {
    close();
    props.onChoose(id);
  };
  return (
    <div className={DIALOG_ANCHOR_CLASS}>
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
        <PatientOptions {...props} onChoose={chooseAndClose} />
        <AddFamilyMemberButton {...props} />
      </ContentDialog>
    </div>
  );
}
