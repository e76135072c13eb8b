import { useEffect } from "react";
import { translateIDType } from "../../../core/formats/identity-documents.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import type { FormValues } from "../form/index.tsx";

interface ConfirmDataDialogProps {
  /** The data to confirm. The dialog is open while they are defined. */
  data?: FormValues;
  onEdit(): void;
  onConfirm(): void;
}

/** Lists phone number and identity, because mistakes there are the most serious: lost messages, or a wrong patient. */
const getDataRows = (KIV: Kiv, data: FormValues): [label: string, value: string][] => {
  const rows: [string, unknown][] = [
    [t("Mobile"), data.phone],
    [t("KIV First Name"), data.fname],
    [t("Last Name"), data.lname],
    [t("Second Last Name"), data.lname_2],
    [t("Gender"), data.gender && (data.gender === "M" ? t("Male") : t("Female"))],
    [t("Birthplace"), data.birthplace],
    [t("Birthday"), data.birthday],
    [translateIDType(KIV, String(data.idtype ?? "")), data.idnumber],
  ];
  return rows.flatMap(([label, value]) => (value ? [[label, String(value)]] : []));
};

/** Asks new patients to check their data before the account is created. */
export function ConfirmDataDialog({ data, onEdit, onConfirm }: ConfirmDataDialogProps) {
  const KIV = useKiv();
  const isOpen = data !== undefined;
  useEffect(() => {
    // Scrolls to the top if the app runs in a frame of another website, because the dialog is shown at the top of the
    // frame.
    if (isOpen && KIV.config.isInIFrame() && !KIV.config.isMobile()) KIV.TM.scrollTo(0, 0);
  }, [isOpen, KIV]);
  return (
    <ContentDialog
      KIV={KIV}
      open={isOpen}
      title={t("KIV Registration Confirm Data Dialog Message")}
      fullScreen={KIV.config.isMobile()}
      disableBackdropClick
      onClose={onEdit}
    >
      <dl className="qv-registration__data">
        {data &&
          getDataRows(KIV, data).map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ))}
      </dl>
      <div className="qv-profile__buttons">
        <button type="button" className="qv-button qv-button--secondary" onClick={onEdit}>
          {t("Edit Client Data")}
        </button>
        <button type="button" className="qv-button qv-button--primary" onClick={onConfirm}>
          {t("KIV Confirm Data Proceed")}
        </button>
      </div>
    </ContentDialog>
  );
}
