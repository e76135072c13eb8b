import { useEffect } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { kitView, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { homeSettings, homeStyle, shownWidgets } from "../settings.ts";
import type { HomeStore } from "../store.ts";
import { Widgets } from "./widgets.tsx";
import "./home.css";

/** Some languages set the name off from the greeting. */
function namePart(KIV: Kiv): string {
  const name = KIV.isLoggedIn() ? KIV.getLoggedUserDataField("fname") : undefined;
  if (!name) return ",";
  return KIV.config.get("lang") === "pt_BR" ? `, ${name}` : ` ${name},`;
}

function Home() {
  const KIV = useKiv();
  const settings = homeSettings(KIV);
  const logo = KIV.config.getInstanceConfig("homeLogo") || KIV.config.getInstanceConfig("mobileLogo");
  const kinds = shownWidgets(KIV);
  const alignment = ["left", "right", "center"].find((way) => way === settings.logo_alignment);

  useEffect(() => {
    KIV.trigger("showBack", false);
  }, [KIV]);

  return (
    <div className="qv-home" style={homeStyle(settings)}>
      {logo && (
        <div className={`qv-home__logo ${alignment ? `qv-logo-${alignment}-alignment` : ""}`}>
          <img src={logo} alt="" />
        </div>
      )}
      <h1 className="qv-home__greeting">
        {t("KIV Logged Home Hello")}
        {namePart(KIV)}
        <br />
        {t("KIV Logged Home How Can We Help You")}
      </h1>
      {kinds.length > 0 && (
        <div className="qv-home__widgets">
          <Widgets kinds={kinds} />
        </div>
      )}
    </div>
  );
}

export const homeView = (KIV: Kiv, store: HomeStore) => kitView(KIV, <Home />, store);
