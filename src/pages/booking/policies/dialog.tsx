import { useEffect } from "react";
import { useKiv } from "../../../kit/index.ts";
import { POLICY_VIEW_LIST, setInnerLoader, setShowDialog } from "../../../records/insurance-cards-state.ts";
import { ContentDialog, SvgSpinner } from "../../../shell/components/index.ts";
import { t } from "../../../translations/translator.ts";
import { fetchUserPolicySubscription, setPolicyViewType } from "./actions.ts";
import { PolicyForm } from "./form.tsx";
import { useBoundPolicyAction, usePoliciesState, usePolicyDispatch } from "./hooks.ts";
import { PolicyList } from "./list.tsx";
import "./policies.css";

interface InsurancePolicyDialogProps {
  /** Called after the user has closed the dialog or selected a card. */
  onClose?: () => void;
  /** Receives the number of the card that was selected for the booking. */
  onChange?: (number: string) => void;
}

const MAX_HEIGHT_PX = 550;

/** Shows the patient's insurance cards, to select one for a booking or to manage them. */
export function InsurancePolicyDialog({ onClose, onChange }: InsurancePolicyDialogProps) {
  const KIV = useKiv();
  const dispatch = usePolicyDispatch();
  const fetchPolicies = useBoundPolicyAction(fetchUserPolicySubscription);
  const setView = useBoundPolicyAction(setPolicyViewType);
  const isOpen = usePoliciesState((state) => state.showDialog);
  const hasFrame = usePoliciesState((state) => state.dialogIsFullClasses);
  const isLoading = usePoliciesState((state) => state.innerLoader);
  const view = usePoliciesState((state) => state.policyView.type);
  const selected = usePoliciesState((state) => state.selected);
  const userid = usePoliciesState((state) => state.userid);

  // biome-ignore lint/correctness/useExhaustiveDependencies: loads the cards only when the dialog opens, not when a card is selected
  useEffect(() => {
    if (!isOpen) return;
    if (selected) dispatch(setInnerLoader(false));
    else void fetchPolicies(userid);
  }, [isOpen]);

  useEffect(
    () => () => {
      setView(POLICY_VIEW_LIST);
      // Closes the dialog in the store too. Otherwise it would be open when the user returns to the page.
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
      customMaxHeight={MAX_HEIGHT_PX}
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
