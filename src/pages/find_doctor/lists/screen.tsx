import type { ReactNode } from "react";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { StateCard, useHeaderBack, WayBack } from "../../../shell/components/index.ts";
import { useKeptPlace } from "../../../shell/list-place.ts";

/** A screen with a way back to the one before. */
export function Screen({ title, children }: { title?: string; children: ReactNode }) {
  const KIV = useKiv();
  useKeptPlace(KIV);
  const goBack = () => KIV.navigateBack();
  useHeaderBack(goBack);
  return (
    <div className="qv-page-stack qv-find">
      <WayBack onClick={goBack}>{t("Go Back")}</WayBack>
      {title && <h1 className="qv-page-title">{title}</h1>}
      {children}
    </div>
  );
}

/** Stands for every list without an entry. */
export const NoResources = () => <StateCard icon="UserLight" title="Ooops!" text={t("App No Recent Doctors")} />;
