import { useContext, useEffect, useState } from "react";
import { flushSync } from "react-dom";
import { t } from "../phrases/translator.ts";
import { KivContext } from "./kiv-context.ts";
import { type LatePart, loadWhenIdle } from "./late-part.ts";

/** After this time the page has what it needs first, and the line is free. */
const QUIET = 3000;

type AnyPart = Pick<LatePart<never>, "load"> & { current?: unknown };

function loadAhead({ current, load }: AnyPart): () => void {
  const timer = current ? undefined : setTimeout(loadWhenIdle, QUIET, load);
  return () => clearTimeout(timer);
}

/** The part's component, as soon as there is one. Where it is wanted and cannot be had, the person is told. */
export function useLatePart<Part extends AnyPart>(
  part: Part,
  isWanted: boolean,
  onFailure?: () => void,
): Part["current"] {
  const KIV = useContext(KivContext);
  const [, draw] = useState(0);
  useEffect(() => loadAhead(part), [part]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: asked for once each time that it comes to be wanted
  useEffect(() => {
    if (!isWanted || part.current) return;
    let isHere = true;
    (KIV ? KIV.retryLoad(part.load) : part.load()).then(
      // One after the other: two dialogs that came at once would each take the other out of use.
      () => isHere && flushSync(() => draw((times) => times + 1)),
      () => {
        if (!isHere) return;
        KIV?.execute("KIV:alert:danger", { msg: t("Page Failed Text"), showReloadPage: true });
        onFailure?.();
      },
    );
    return () => {
      isHere = false;
    };
  }, [part, isWanted]);
  return part.current;
}
