/*
 * Renders one card of an insurance comparison: a heading, the time, the price if there is one, the
 * number of slots and a button to select. It holds no state and formats nothing itself, so time
 * and price must arrive as finished text. The colored variant differs in its heading class and in
 * its test ids, which lets tests tell two cards on one page apart.
 */
import type { ReactNode } from "react";
import { t } from "../../translations/translator.ts";
import { UiButton } from "../actions/button.tsx";
import { UiCard } from "../display/card.tsx";
import { UiDivider } from "../display/divider.tsx";
import { UiText } from "../display/text.tsx";
import { joinClasses } from "../element-props.ts";
import { useIsNarrowWindow } from "../theme/theme-context.tsx";
import "./comparison-slot-card.css";

interface UiComparisonSlotCardProps {
  title?: string;
  subtitle?: string;
  /** Colours the header if the slot belongs to the insurance that the patient compares with the selected one. */
  coloredHeader?: boolean;
  /**
   * Ready to display. An empty time still keeps its row, whereas an empty price removes the row
   * and the divider after it.
   */
  time?: string;
  price?: string;
  /**
   * A missing count is shown as 0, and the button stays available at 0 too.
   */
  slotCount?: number;
  onClick?: () => void;
}

export function UiComparisonSlotCard(props: UiComparisonSlotCardProps) {
  const { title = "", subtitle = "", coloredHeader, time = "", price = "", slotCount = 0, onClick } = props;
  const mobile = useIsNarrowWindow();
  // Begins the ids of the card, the price row and the button, for example
  // "comparison-compared-price" or "comparison-price".
  const e2eidPrefix = coloredHeader ? "comparison-compared" : "comparison";
  return (
    <UiCard width="100%" shadow e2eid={`${e2eidPrefix}-slot`}>
      <div className={joinClasses("ui-comparison__heading", coloredHeader && "ui-comparison__heading--colored")}>
        <UiText size={mobile ? "medium" : "large"} weight="semiBold">
          {mobile ? title : `${title} ${subtitle}`}
        </UiText>
        {mobile && <UiText>{subtitle}</UiText>}
      </div>
      <UiDivider />
      <ComparisonRow label={t("Kiv Compare Insurance Slot From Time")}>{time}</ComparisonRow>
      <UiDivider />
      {price && (
        <>
          <ComparisonRow label={t("Kiv Compare Insurance Slot From Price")} e2eid={`${e2eidPrefix}-price`}>
            {price}
          </ComparisonRow>
          <UiDivider />
        </>
      )}
      <div className="ui-comparison__row">
        <span>
          <strong>{slotCount}</strong>&nbsp;
          {t("KIV Compare Insurance Availability Number", [slotCount])}
        </span>
      </div>
      <div className="ui-comparison__row">
        <UiButton type="light" onClick={onClick} e2eid={`${e2eidPrefix}-slot-select`}>
          {t("Select: free time")}
        </UiButton>
      </div>
    </UiCard>
  );
}

/**
 * Puts a label beside its value in bold. Without `e2eid`, React leaves the data attribute out.
 */
const ComparisonRow = ({ label, children, e2eid }: { label: string; children: ReactNode; e2eid?: string }) => (
  <div className="ui-comparison__row" data-e2eid={e2eid}>
    <span>{label}</span>
    <strong>{children}</strong>
  </div>
);
