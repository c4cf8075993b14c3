/*
 * Shows that a sign-in or sign-up goes on elsewhere, with links to open it again or to cancel. The
 * action picks the text from the shared copy; both links only report to the caller, which owns the
 * flow.
 */
import './handoffView.css'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { BrandMoment } from '#ui/moments/BrandMoment.tsx'

import { HANDOFF_COPY as COPY } from './getStartedCopy.ts'
import { StartView } from './StartView.tsx'
import type { SignInAction } from './useSignInFlow.ts'

export interface HandoffViewProps {
  action: SignInAction
  onOpenAgain: () => void
  onCancel: () => void
}

/**
 * Announced, because this view replaces the page the person was on.
 */
export const HandoffView = ({ action, onOpenAgain, onCancel }: HandoffViewProps) => (
  <StartView picture={<BrandMoment name="sign-in" />} title={COPY.title} text={COPY[action]} announced>
    <p className="kivo-flow-row">
      <KivoLoader size={16} decorative />
      {COPY.waiting}
    </p>
    <p className="kivo-handoff-view__links">
      <LinkButton onClick={onOpenAgain}>{COPY.again}</LinkButton>
      <LinkButton onClick={onCancel}>{COPY.cancel}</LinkButton>
    </p>
  </StartView>
)
