/*
 * Runs the requests behind step 2 and feeds their results to connectReducer, whose state
 * ConnectPanel draws. Entering the 'claiming' phase claims the domain and checks it once; opening
 * the DNS host's page leads to 'checking', where useDomainChecks takes over. Reaching 'connected'
 * tells the parent. The domain id from the claim is needed by the later requests, so these do
 * nothing or fail while it is null.
 */
import { useEffect, useEffectEvent, useReducer, useState } from 'react'

import { useFreshOnce } from '#renderer/account/freshSignIn/useFreshOnce.ts'
import { SendStepsDialog } from '#renderer/email/setup/SendStepsDialog.tsx'
import type { ConnectTemplate } from '#shared/email/emailDomains.ts'
import { useMounted } from '#ui/useMounted.ts'

import { CONNECT_COPY } from './connectCopy.ts'
import { ConnectPanel } from './ConnectPanel.tsx'
import { connectReducer, initialConnect } from './connectReducer.ts'
import type { DomainsApi } from './domainsApi.ts'
import { useDomainChecks } from './useDomainChecks.ts'

export interface ConnectStepProps {
  domain: string
  api: DomainsApi
  onBack: () => void
  onGuided: (domainId: string) => void
  onConnected: (domain: string, domainId: string) => void
}

/**
 * Gives a rejected request the same shape as a refused one, so callers test ok alone.
 */
const failed = () => ({ ok: false, code: 'failed' }) as const

/** Step 2 of the set-up: claims the domain, and connects it at its DNS host or hands over to the guided steps. */
export function ConnectStep({ domain, api, onBack, onGuided, onConnected }: ConnectStepProps) {
  const [state, send] = useReducer(connectReducer, domain, initialConnect)
  const [sendingSteps, setSendingSteps] = useState(false)
  const { withFresh, dialog } = useFreshOnce(CONNECT_COPY.freshSignIn)
  const { phase, domainId, busy } = state
  const isMounted = useMounted()

  // As an effect event it reads the current props without making the effect depend on them. The
  // claim is dispatched before the check, so the domain id is in the state by the time a check
  // result arrives.
  const claim = useEffectEvent(async () => {
    const claimed = await withFresh(() => api.claim({ domain }))
    if (!claimed.ok) return send({ type: 'failed', code: claimed.code })
    send({ type: 'claimed', ...claimed })
    const checked = await api.check({ domain_id: claimed.domain_id }).catch(failed)
    if (checked.ok) send({ type: 'checked', check: checked.check, now: Date.now() })
    else send({ type: 'failed', code: checked.code })
  })
  const connected = useEffectEvent(() => domainId && onConnected(state.domain, domainId))
  // Depends on the phase alone: a return to 'claiming' claims again, while other state changes
  // repeat nothing.
  useEffect(() => {
    if (phase === 'claiming') void claim()
    if (phase === 'connected') connected()
  }, [phase])

  useDomainChecks({
    on: phase === 'checking',
    since: state.checkingSince ?? 0,
    check: async () => (domainId ? api.check({ domain_id: domainId }) : failed()),
    onChecked: (check) => send({ type: 'checked', check, now: Date.now() }),
    // The failure goes first: the reducer's tests show that a busy state ignores 'stop_checking'
    // and that a failure can clear busy.
    onFailed: (code) => {
      send({ type: 'failed', code })
      send({ type: 'stop_checking' })
    },
  })

  // Marks the state busy before the first await, so a second click after the next render is
  // ignored. Failures end the run with their code.
  async function connect(template: ConnectTemplate) {
    if (busy || !domainId) return
    const input = { domain_id: domainId, template }
    send({ type: 'busy' })
    const link = await withFresh(() => api.connectUrl(input))
    if (!link.ok) return send({ type: 'failed', code: link.code })
    // Whoever closed the window, or locked Kivo, no longer expects a page in the browser.
    if (!isMounted()) return
    const opened = await api.openConnect(input).catch(failed)
    if (!opened.ok) return send({ type: 'failed', code: opened.code })
    // The DMARC offer can come from the sending page alone; opening the DMARC page itself passes
    // false.
    const dmarcAvailable = template === 'sending' && link.dmarc_starter_available
    send({ type: 'opened', template, now: Date.now(), dmarcAvailable })
  }

  return (
    <>
      <ConnectPanel
        state={state}
        send={send}
        onAuto={() => void connect('sending')}
        onDmarc={() => void connect('dmarc')}
        onGuided={() => domainId && onGuided(domainId)}
        onBack={onBack}
        onSendSteps={() => setSendingSteps(true)}
      />
      {sendingSteps && <SendStepsDialog domainId={domainId} api={api} onClose={() => setSendingSteps(false)} />}
      {dialog}
    </>
  )
}
