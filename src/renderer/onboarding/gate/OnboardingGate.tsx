/*
 * Chooses what to render from `loading` first and `step` second, and joins the setup screens to
 * the calls on `window.kivo`. A submitted practice or agreement goes through `carryOut`, which
 * awaits the service, then tries to upgrade the session, then reports completion. A refusal breaks
 * that chain and becomes both a toast and a rejection with the same words.
 */
import { apiErrorMessage } from '#renderer/data/reading/apiErrorMessage.ts'
import type { PartProps } from '#renderer/frame/shell/feature.ts'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { useToast } from '#ui/useToast.ts'

import { EphiGateRedirect } from './EphiGateRedirect.tsx'
import { gateScreenKit } from './gateScreenKit.tsx'
import { OnboardingStepGate } from './OnboardingStepGate.tsx'

/** Shows one step of setting up the practice in front of the shell. */
export function OnboardingGate({ step, loading, onComplete }: PartProps['OnboardingGate']) {
  const toast = useToast()
  const { settings, auth } = window.kivo

  // Throws rather than returns, so that the rejection travels back to the screen that sent the
  // entry: `useSubmit` reads `userMessage` from it, and `cause` keeps the first error.
  function surfaceError(error: unknown): never {
    const userMessage = apiErrorMessage(error) ?? 'Something went wrong. Please try again.'
    toast.error(userMessage)
    throw Object.assign(new Error(userMessage, { cause: error }), { userMessage })
  }

  /** Once the service has done it, the step is over, even if the session still lacks the news. */
  async function carryOut(work: Promise<unknown>, failed: string, notUpgraded: string) {
    // The throw inside this catch rejects `carryOut` itself, so after a refusal neither the
    // upgrade nor `onComplete` runs.
    await work.catch((error: unknown) => {
      console.error(failed, error)
      surfaceError(error)
    })
    // A failed upgrade is only logged, since a rejection here would show an error for work that
    // the service has already done.
    await auth
      .upgradeSession()
      .catch((error: unknown) => console.warn(`${notUpgraded} failed, will retry on next check`, error))
    onComplete()
  }

  if (loading)
    return (
      <gateScreenKit.ScreenLayout>
        <KivoLoader size={48} label="Loading" />
      </gateScreenKit.ScreenLayout>
    )
  if (step.step === 'complete') return null
  // Caught before `OnboardingStepGate`, which renders nothing for this step when its `config` is
  // empty, as it is below.
  if (step.step === 'mfa_enrollment')
    return (
      <EphiGateRedirect
        ui={gateScreenKit}
        onStartEnrollment={() => auth.startFlow({ mode: 'signin', flow: 'mfa_enroll' })}
        onCheckStatus={async () => (await auth.getFlowStatus()).status === 'authorized'}
        onComplete={onComplete}
      />
    )
  return (
    <OnboardingStepGate
      ui={gateScreenKit}
      step={step}
      handlers={{
        onPracticeSetup: ({ name, type }) =>
          carryOut(
            settings.bootstrapPractice({ practice_name: name, practice_type: type }),
            'Practice setup failed',
            'Session upgrade after practice setup',
          ),
        onBaaAcceptance: ({ signerName }) =>
          carryOut(
            settings.completeSetup({ signer_name: signerName }),
            'Setup completion failed',
            'Session upgrade after setup',
          ),
        onMfaComplete: onComplete,
      }}
      config={{}}
    />
  )
}
