import type { ReactNode } from "react";
import { useKiv } from "../../../kit/index.ts";
import { EmptyStateCard, PageBackButton, useHeaderBackButton } from "../../../shell/components/index.ts";
import { useRestoredListPosition } from "../../../shell/list-position.ts";
import { t } from "../../../translations/translator.ts";

/** Layout of all pages of the doctor search except its start page: back button, title and content. */
export function FindDoctorSubpageLayout({ title, children }: { title?: string; children: ReactNode }) {
  const KIV = useKiv();
  useRestoredListPosition(KIV);
  const goBack = () => KIV.navigateBack();
  useHeaderBackButton(goBack);
  return (
    <div className="qv-page-stack qv-find">
      <PageBackButton onClick={goBack}>{t("Go Back")}</PageBackButton>
      {title && <h1 className="qv-page-title">{title}</h1>}
      {children}
    </div>
  );
}

/** Message for an empty list of specialties or recent doctors. */
export const NoResources = () => <EmptyStateCard icon="UserLight" title="Ooops!" text={t("App No Recent Doctors")} />;
