import { faHeart } from "@fortawesome/free-regular-svg-icons";
import { useEffect, useMemo, useState } from "react";
import type { AppEvents } from "../../../core/kiv.ts";
import { UiEntryRow, UiIcon, UiTextInput, useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { keepListPlace, keptListPlace, useKeptPlace } from "../../../shell/list-place.ts";
import { comparable, wordFilter } from "../../../utilities/comparable.ts";
import { empty } from "../../../utilities/emptiness.ts";
import type { Doctor } from "../doctors.ts";
import { DoctorRows } from "./doctor-rows.tsx";

interface HomeProps {
  doctors: readonly Doctor[];
  favourites: readonly Doctor[];
}

const nameOf = ({ resourceName, name }: Doctor) => resourceName || name || "";

export function Home({ doctors, favourites }: HomeProps) {
  const KIV = useKiv();
  const [typed, setTyped] = useState(() => keptListPlace().typed);
  const entries = useMemo(
    () =>
      doctors
        .filter(({ machid }) => !empty(machid))
        .map((doctor) => ({ doctor: { ...doctor, name: nameOf(doctor) }, text: comparable(nameOf(doctor)) })),
    [doctors],
  );
  const isSearching = typed.trim() !== "";
  const found = useMemo(() => {
    const fits = wordFilter(typed);
    return entries.filter(({ text }) => fits(text)).map(({ doctor }) => doctor);
  }, [entries, typed]);
  useKeptPlace(KIV);
  useEffect(() => void KIV.trigger("showBack", false), [KIV]);

  return (
    <div className={`qv-page-stack qv-find qv-find--home ${isSearching ? "qv-find--searching" : ""}`}>
      <h1 className="qv-page-title">{t("Find Doctors")}</h1>
      <search className="qv-find__field">
        <UiTextInput
          icon="MagnifyingGlassLight"
          label={t("Combo Field Placeholder")}
          placeholder={t("Combo Field Placeholder")}
          value={typed}
          onChange={setTyped}
        />
      </search>
      <div className="qv-find__aside">
        <Favourites doctors={favourites} />
        <Ways />
      </div>
      <section className="qv-find__all">
        <h2 className="qv-find__heading">
          {isSearching ? t("Find Doctor Count", [found.length]) : t("Find Doctor All")}
        </h2>
        <p className="qv-visually-hidden" role="status">
          {isSearching && t("Find Doctor Count", [found.length])}
        </p>
        {found.length > 0 ? (
          <div className="qv-find__box">
            {/* A search begins with a short list again, however far the person had scrolled. */}
            <DoctorRows key={String(isSearching)} doctors={found} typed={typed} />
          </div>
        ) : (
          <p className="qv-find__none">{t("No Results")}</p>
        )}
      </section>
    </div>
  );
}

function Favourites({ doctors }: { doctors: readonly Doctor[] }) {
  const KIV = useKiv();
  if (doctors.length > 0) {
    return (
      <section aria-label={t("Find Doctor Favourites")}>
        <h2 className="qv-find__heading">{t("Find Doctor Favourites")}</h2>
        <div className="qv-find__box">
          <DoctorRows doctors={doctors} />
        </div>
      </section>
    );
  }
  return (
    KIV.isLoggedIn() && (
      <p className="qv-alert">
        <UiIcon name={faHeart} size="medium" />
        <span>{t("Find Doctor Preferred Message")}</span>
      </p>
    )
  );
}

interface Way {
  kind: string;
  event: keyof AppEvents & `find_doctor:${string}`;
  route: string;
  label: string;
}

function Ways() {
  const KIV = useKiv();
  const ways: (Way | false)[] = [
    KIV.isLoggedIn() && {
      kind: "resources_recents",
      event: "find_doctor:showRecentsResources",
      route: "resources/recents",
      label: t("Search Doctor Recent"),
    },
    { kind: "typologies", event: "find_doctor:showTypologies", route: "typologies", label: t("KIV Specialties") },
    { kind: "areas", event: "find_doctor:showAreas", route: "areas", label: t("Areas") },
    KIV.config.isSearchWidgetEnabled("insurances") && {
      kind: "insurances",
      event: "find_doctor:showInsurances",
      route: "insurances",
      label: t("Insurance Title"),
    },
  ];
  return (
    <nav className="qv-find__box" aria-label={t("Find Doctor Ways")}>
      <ul className="ui-entries">
        {ways.map(
          (way) =>
            way && (
              <li key={way.kind}>
                <UiEntryRow
                  title={way.label}
                  navigate={way.kind}
                  route={`find_doctor/${way.route}`}
                  onOpen={() => {
                    keepListPlace(KIV);
                    KIV.trigger(way.event as "find_doctor:showAreas");
                  }}
                />
              </li>
            ),
        )}
      </ul>
    </nav>
  );
}
