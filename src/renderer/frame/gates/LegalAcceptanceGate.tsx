export interface LegalAcceptanceGateProps {
  onDecline?: () => void
  onAccepted?: () => void
}

/** Not built yet. */
export const LegalAcceptanceGate = (_props: LegalAcceptanceGateProps) => null
