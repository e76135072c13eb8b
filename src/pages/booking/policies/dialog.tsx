import { useEffect } from "react";
import { useKiv } from "../../../kit/index.ts";
import { t } from "../../../phrases/translator.ts";
import { POLICY_VIEW_LIST, setInnerLoader, setShowDialog } from "../../../records/policies-state.ts";
import { ContentDialog, SvgSpinner } from "../../../shell/components/index.ts";
import { fetchUserPolicySubscription, setPolicyViewType } from "./actions.ts";
import { PolicyForm } from "./form.tsx";
import { usePolicies, usePolicyAction, usePolicyDispatch } from "./hooks.ts";
import { PolicyList } from "./list.tsx";
import "./policies.css";

interface InsurancePolicyDialogProps {
  /** Runs when the dialog has closed itself. */
  onClose?: () => void;
  /** Hears the number of the card that was picked for the booking. */
  onChange?: (number: string) => void;
}

const MAX_HEIGHT = 550;

/** A patient's insurance cards: to pick one for a booking, or to keep them in order. */
export function InsurancePolicyDialog({ onClose, onChange }: InsurancePolicyDialogProps) {
  const KIV = useKiv();
  const dispatch = usePolicyDispatch();
  const fetchPolicies = usePolicyAction(fetchUserPolicySubscription);
  const setView = usePolicyAction(setPolicyViewType);
  const isOpen = usePolicies((state) => state.showDialog);
  const hasFrame = usePolicies((state) => state.dialogIsFullClasses);
  const isLoading = usePolicies((state) => state.innerLoader);
  const view = usePolicies((state) => state.policyView.type);
  const selected = usePolicies((state) => state.selected);
  const userid = usePolicies((state) => state.userid);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only opening loads, not a card that is picked meanwhile
  useEffect(() => {
    if (!isOpen) return;
    if (selected) dispatch(setInnerLoader(false));
    else void fetchPolicies(userid);
  }, [isOpen]);

  useEffect(
    () => () => {
      setView(POLICY_VIEW_LIST);
      // A page that was left with its dialog open must not come back with it.
      dispatch(setShowDialog(false));
    },
    [setView, dispatch],
  );

  const close = () => {
    dispatch(setShowDialog(false));
    onClose?.();
  };
  const isList = view === POLICY_VIEW_LIST;
  const title = t(isList ? "KIV List Policy Title" : "KIV Add Policy Title");
  return (
    <ContentDialog
      KIV={KIV}
      open={isOpen}
      title={title}
      fullScreen={KIV.config.isMobile()}
      showCloseButton
      showFullClasses={hasFrame}
      customMaxHeight={MAX_HEIGHT}
      onClose={close}
    >
      {isLoading ? (
        <SvgSpinner size="large" />
      ) : isList ? (
        <PolicyList onChange={onChange} close={close} />
      ) : (
        <PolicyForm close={close} />
      )}
    </ContentDialog>
  );
}
