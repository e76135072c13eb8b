/*
 * Lays out the home page: the logo, the greeting and the widgets that the current user may see.
 * Texts, colours and widget kinds are read from the configuration on each render, while the data
 * inside the widgets belongs to the store given to `createHomeView`. A page without visible
 * widgets omits their container.
 */
import { useEffect } from "react";
import type { Kiv } from "../../../core/kiv.ts";
import { createKitView, useKiv } from "../../../kit/index.ts";
import { t } from "../../../translations/translator.ts";
import { getHomeSettings, getHomeStyle, getVisibleWidgetKinds } from "../settings.ts";
import type { HomeStore } from "../store.ts";
import { Widgets } from "./widgets.tsx";
import "./home.css";

/**
 * Returns the user's first name with the punctuation that the language needs in the greeting. Returns only a comma if
 * there is no name.
 */
function formatNameForGreeting(KIV: Kiv): string {
  const name = KIV.isLoggedIn() ? KIV.getLoggedUserDataField("fname") : undefined;
  if (!name) return ",";
  // For the name Ana, Brazilian Portuguese gives ", Ana" and other languages give " Ana,". The
  // leading space or comma joins the name to the greeting before it.
  return KIV.config.get("lang") === "pt_BR" ? `, ${name}` : ` ${name},`;
}

function Home() {
  const KIV = useKiv();
  const settings = getHomeSettings(KIV);
  // `||` also skips an empty `homeLogo`. If both settings are empty, no logo block is drawn.
  const logo = KIV.config.getInstanceConfig("homeLogo") || KIV.config.getInstanceConfig("mobileLogo");
  const widgetKinds = getVisibleWidgetKinds(KIV);
  // Only the three listed values can reach the class name. Another value gives undefined, and the
  // logo gets no alignment class.
  const alignment = ["left", "right", "center"].find((option) => option === settings.logo_alignment);

  useEffect(() => {
    KIV.trigger("showBack", false);
  }, [KIV]);

  return (
    <div className="qv-home" style={getHomeStyle(settings)}>
      {logo && (
        <div className={`qv-home__logo ${alignment ? `qv-logo-${alignment}-alignment` : ""}`}>
          <img src={logo} alt="" />
        </div>
      )}
      <h1 className="qv-home__greeting">
        {t("KIV Logged Home Hello")}
        {formatNameForGreeting(KIV)}
        <br />
        {t("KIV Logged Home How Can We Help You")}
      </h1>
      {widgetKinds.length > 0 && (
        <div className="qv-home__widgets">
          <Widgets kinds={widgetKinds} />
        </div>
      )}
    </div>
  );
}

export const createHomeView = (KIV: Kiv, store: HomeStore) => createKitView(KIV, <Home />, store);
