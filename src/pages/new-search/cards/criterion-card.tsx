import { useState } from "react";
import { UiCard, UiIcon } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { COMBINED_CRITERION } from "../criteria/constants.ts";
import type { Criterion } from "../criteria/types.ts";
import { CriterionSelector } from "../lists/criterion-selector.tsx";

/** A question with its answer; a press opens the list of possible answers. */
export function CriterionCard({ criterion }: { criterion: Criterion }) {
  const [isOpen, setOpen] = useState(false);
  const { name, labels, icon, selectedTitle, hasFetched, cart, combinedCriteria } = criterion;
  return (
    <UiCard>
      <button
        type="button"
        className="criterion-card"
        aria-expanded={isOpen}
        aria-busy={!hasFetched}
        onClick={() => setOpen(!isOpen)}
      >
        {icon.map((glyph) => (
          <UiIcon key={glyph} name={glyph} color="primary" />
        ))}
        <span>
          {t(labels.title)}
          <b>{cart.map(({ title }) => title).join(", ") || selectedTitle}</b>
        </span>
      </button>
      {isOpen &&
        (name === COMBINED_CRITERION ? combinedCriteria : [criterion]).map((asked) => (
          <CriterionSelector key={asked.name} criterion={asked} onChosen={() => setOpen(false)} />
        ))}
    </UiCard>
  );
}
