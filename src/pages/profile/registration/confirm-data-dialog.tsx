import { useEffect } from "react";
import { translateIDType } from "../../../core/formats/identity-documents.ts";
import type { Kiv } from "../../../core/kiv.ts";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { ContentDialog } from "../../../shell/components/index.ts";
import type { FormValues } from "../form/index.tsx";

interface ConfirmDataDialogProps {
  /** Nothing to confirm while absent. */
  data?: FormValues;
  onEdit(): void;
  onConfirm(): void;
}

/** What a mistake would cost most: the messages that never arrive, and the wrong patient. */
const linesOf = (KIV: Kiv, data: FormValues): [label: string, value: string][] => {
  const lines: [string, unknown][] = [
    [t("Mobile"), data.phone],
    [t("KIV First Name"), data.fname],
    [t("Last Name"), data.lname],
    [t("Second Last Name"), data.lname_2],
    [t("Gender"), data.gender && (data.gender === "M" ? t("Male") : t("Female"))],
    [t("Birthplace"), data.birthplace],
    [t("Birthday"), data.birthday],
    [translateIDType(KIV, String(data.idtype ?? "")), data.idnumber],
  ];
  return lines.flatMap(([label, value]) => (value ? [[label, String(value)]] : []));
};

/** The new patient looks the data over before the account is made. */
export function ConfirmDataDialog({ data, onEdit, onConfirm }: ConfirmDataDialogProps) {
  const KIV = useKiv();
  const isOpen = data !== undefined;
  useEffect(() => {
    // A frame as tall as its page shows the dialog at its top.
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
          linesOf(KIV, data).map(([label, value]) => (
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
