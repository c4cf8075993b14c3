/*
 * Greets the practice and collects its business details as the first step. The form is owned by
 * the wizard, so this step only draws it.
 */
import { BusinessFields } from '#renderer/onboarding/number/BusinessFields.tsx'
import type { BusinessIdentityForm } from '#renderer/onboarding/number/useBusinessIdentity.ts'
import { Banner } from '#ui/Banner.tsx'

import { StepHead } from './WizardFrame.tsx'

export interface WelcomeStepProps {
  practiceName: string
  form: BusinessIdentityForm
}

/**
 * Nothing is saved from here: the wizard saves the form when the person continues, and going on is
 * held back there until the details are complete.
 */
export const WelcomeStep = ({ practiceName, form }: WelcomeStepProps) => (
  <>
    <StepHead title={`Welcome, ${practiceName}`}>
      Let's set up your practice phone system. First, your business details: we use them when you set up texting.
    </StepHead>
    <Banner tone="info" title="Business details for texting">
      Calls and voicemail work as soon as your number is set up. Texting needs a one-time US carrier registration
      ($19.50, usually approved in 1–3 business days) that you can submit from Lines whenever you're ready.
    </Banner>
    <BusinessFields form={form} autoFocus />
  </>
)
