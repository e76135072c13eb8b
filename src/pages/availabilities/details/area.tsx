/*
 * Shows where a slot takes place, in one version for patients' lists and one for operators. Both
 * feed the same layout and differ in when they appear and when they include the address. Title,
 * address and distance are each optional, and the whole block disappears if the location is
 * hidden.
 */
import type { Kiv } from "../../../core/kiv.ts";
import { classes } from "../../../kit/elements.ts";
import { UiIcon, useKiv } from "../../../kit/index.ts";
import { empty } from "../../../utilities/emptiness.ts";
import { type Availability, isHiddenArea } from "../../../visit/slot.ts";

/** A clinic with a single place does not name it everywhere. */
export const isAreaDetailsVisible = (KIV: Kiv, slot: Pick<Availability, "isHiddenArea">): boolean =>
  !isHiddenArea(KIV, slot) && empty(KIV.config.getInstanceShowDefaultArea());

interface AreaFields {
  areaTitle?: string;
  address?: string;
  city?: string;
  /** As it is printed. */
  distance?: string;
  isHiddenArea?: number | string;
}

interface PlaceProps {
  title?: string;
  isTitleBold?: boolean;
  address?: string;
  distance?: string;
}

const Place = ({ title, isTitleBold, address, distance }: PlaceProps) => (
  <div className="qv-slot-detail">
    <UiIcon name="LocationDotSolid" size="medium" />
    <div>
      <div className={classes(isTitleBold && "qv-slot-detail__title")}>{title}</div>
      {address && <div>{address}</div>}
      {distance && <div>{distance}</div>}
    </div>
  </div>
);

/**
 * Skips empty parts, so a missing address gives "Rome" and not ", Rome".
 */
const inOneLine = (...parts: (string | undefined)[]) => parts.filter((part) => !empty(part)).join(", ");

export function AreaDetails(props: AreaFields & { isMobile?: boolean }) {
  const { areaTitle, address, city, distance, isMobile } = props;
  const KIV = useKiv();
  if (!isAreaDetailsVisible(KIV, props)) return null;
  // On wide screens a city without an address is left out; on phones it is shown alone. With an
  // address, both layouts show "Main Street 1, Rome".
  const line = isMobile || !empty(address) ? inOneLine(address, city) : "";
  return <Place title={areaTitle} isTitleBold address={line} distance={distance} />;
}

interface OperatorAreaDetailsProps extends AreaFields {
  showResource?: boolean;
  isMobile?: boolean;
}

/** The address matters most where no doctor is named. */
export function OperatorAreaDetails(props: OperatorAreaDetailsProps) {
  const { areaTitle, address, city, distance, showResource, isMobile } = props;
  const KIV = useKiv();
  // Checks only whether the location is hidden. The setting for the default area, which
  // `isAreaDetailsVisible` also honours, does not remove the location here.
  if (isHiddenArea(KIV, props)) return null;
  // With the doctor shown, the address is dropped and the title is not bold. Without the doctor
  // the address appears, and the title is bold except on phones.
  return (
    <Place
      title={areaTitle}
      isTitleBold={!showResource && !isMobile}
      address={showResource ? "" : inOneLine(address, city)}
      distance={distance}
    />
  );
}
