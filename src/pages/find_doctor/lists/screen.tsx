import { type ReactNode, useEffect } from "react";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { WayBack } from "../../../shell/components/index.ts";
import { useKeptPlace } from "../../../shell/list-place.ts";

/** A screen with a way back to the one before. */
export function Screen({ title, children }: { title?: string; children: ReactNode }) {
  const KIV = useKiv();
  useKeptPlace(KIV);
  useEffect(() => void KIV.trigger("showBack", true, () => KIV.navigateBack()), [KIV]);
  return (
    <div className="qv-page-stack qv-find">
      <WayBack onClick={() => KIV.navigateBack()}>{t("Go Back")}</WayBack>
      {title && <h1 className="qv-find__title">{title}</h1>}
      {children}
    </div>
  );
}

/** Stands for every list without an entry. */
export const NoResources = () => (
  <section className="qv-card">
    <h2 className="qv-card__title">Ooops!</h2>
    <p>{t("App No Recent Doctors")}</p>
  </section>
);
