import { useState } from "react";
import { UiActionRow, UiDivider, UiIcon, UiOptionList, UiTitledSection, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { wholeNumber } from "../../../records/reservation-fields.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import { type BookableUser, useAvailabilities, useStoreAction } from "../../availabilities/index.ts";
import { leaveForProfile } from "../kept-booking.ts";
import { selectPatient } from "./choose-patient.ts";

/** From this number of people on, the others wait in a dialog. */
const MANY = 5;
const DIALOG_PLACE = "qv-js-open-dialog-select-user";

const isChosen = ({ id }: BookableUser, userid: unknown) => String(id) === String(userid);

/** For whom a patient books: the patient, or one of the family. */
export function BookForSection() {
  const KIV = useKiv();
  const isMany = useAvailabilities((state) => state.usersList.length >= MANY);
  if (!KIV.config.allowFamilies() || KIV.isOneTimeUser()) return null;
  return (
    <UiTitledSection title={t("Kiv Book For")}>
      <BookableUsersList showAll={!isMany} />
      {isMany ? <SelectUserDialogOpener /> : <AddFamilyMemberLink />}
    </UiTitledSection>
  );
}

export function BookableUsersList({ showAll = false, closeDialog }: { showAll?: boolean; closeDialog?: () => void }) {
  const users = useAvailabilities((state) => state.usersList);
  const userid = useAvailabilities((state) => state.bookingData.userid);
  const select = useStoreAction(selectPatient);
  const options = users
    .filter((user) => showAll || isChosen(user, userid))
    .map(({ id, name }) => ({ value: String(id), label: name }));
  return (
    <UiOptionList
      label={t("Kiv Book For")}
      options={options}
      selected={{ value: String(userid), label: "" }}
      onSelect={({ value }) => {
        closeDialog?.();
        select(value);
      }}
    />
  );
}

export function AddFamilyMemberLink() {
  const KIV = useKiv();
  const count = useAvailabilities((state) => state.usersList.length);
  const leave = useStoreAction(leaveForProfile);
  if (count >= wholeNumber(KIV.config.getInstanceConfig("maxRelativesNum"))) return null;
  return (
    <>
      <UiDivider />
      <UiActionRow icon="PlusSolid" onClick={() => leave("profile/family/new")} e2eid="summary-add-relative">
        {t("Family Add User")}
      </UiActionRow>
    </>
  );
}

export function SelectUserDialogOpener() {
  const KIV = useKiv();
  const [isOpen, setOpen] = useState(false);
  const close = () => setOpen(false);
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
        title={t("Kiv Book For")}
        fullScreen={KIV.config.isMobile()}
        showCloseButton
        onClose={close}
        openDialogButtonClass={DIALOG_PLACE}
      >
        <BookableUsersList showAll closeDialog={close} />
        <AddFamilyMemberLink />
      </ContentDialog>
    </div>
  );
}
