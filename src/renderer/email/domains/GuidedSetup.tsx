/*
 * Keeps the state of the guided steps and polls the domain while they are open. Check results and
 * failures go to guidedReducer, and GuidedPanel draws what comes out. Polling stops once
 * isComplete says so, and "all added" can be pressed before that, which is why onDone gets the
 * last known readiness.
 */
import { useReducer, useState } from 'react'

import { SendStepsDialog } from '#renderer/email/setup/SendStepsDialog.tsx'
import { useNow } from '#ui/useNow.ts'

import type { DomainsApi } from './domainsApi.ts'
import { GuidedPanel } from './GuidedPanel.tsx'
import { guidedReducer, initialGuided, isComplete } from './guidedReducer.ts'
import { guidedFailure } from './guidedWords.ts'
import { useDomainChecks } from './useDomainChecks.ts'

export interface GuidedSetupProps {
  domain: string
  domainId: string
  api: DomainsApi
  onBack: () => void
  /** The person has added the settings; `ready` says whether the last check found them all. */
  onDone: (ready: boolean) => void
}

/** Step 3 of the set-up: one DNS setting at a time, each with a live check. */
export function GuidedSetup({ domain, domainId, api, onBack, onDone }: GuidedSetupProps) {
  const [state, send] = useReducer(guidedReducer, domainId, initialGuided)
  // The initialiser runs on mount, so later renders keep the same start time for the polling.
  const [openedAt] = useState(() => Date.now())
  const [sendingSteps, setSendingSteps] = useState(false)
  // Re-renders with the current time, which the panel needs for its check wording and its actions.
  const now = useNow('second').getTime()

  useDomainChecks({
    on: !isComplete(state),
    since: openedAt,
    atOnce: true,
    // Unlike the connect step, the id is a required prop here, so no null case is needed.
    check: () => api.check({ domain_id: domainId }),
    onChecked: (check) => send({ type: 'checked', check, now: Date.now() }),
    onFailed: (code) => send({ type: 'failed', error: guidedFailure(code) }),
  })

  return (
    <>
      <GuidedPanel
        domain={domain}
        state={state}
        now={now}
        send={send}
        onBack={onBack}
        onAllAdded={() => onDone(state.check?.ready === true)}
        onSendSteps={() => setSendingSteps(true)}
      />
      {sendingSteps && <SendStepsDialog domainId={domainId} api={api} onClose={() => setSendingSteps(false)} />}
    </>
  )
}
