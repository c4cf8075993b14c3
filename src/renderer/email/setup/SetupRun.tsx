/*
 * Runs the set-up from start to end: it holds the reducer's state, makes the requests and picks
 * the panel for the current phase and step. Panels report back through send or a callback, each
 * answer becomes an action, and the new state selects the next panel. The handlers send busy
 * before they call the service, and their answers end in an action that moves on or shows a
 * refusal. With a practiceId, each change of state is also saved, so that the run can be resumed.
 */
import { useEffect, useReducer } from 'react'

import { useFreshOnce } from '#renderer/account/freshSignIn/useFreshOnce.ts'
import { ConnectedPanel } from '#renderer/email/domains/ConnectedPanel.tsx'
import { ConnectStep } from '#renderer/email/domains/ConnectStep.tsx'
import { cleanLocalPart } from '#renderer/email/domains/domainNames.ts'
import { GuidedSetup } from '#renderer/email/domains/GuidedSetup.tsx'
import type { EmailSetupCode } from '#shared/email/emailSettings.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { DonePanel } from './DonePanel.tsx'
import { LookPanel } from './LookPanel.tsx'
import { savedSetup } from './savedSetup.ts'
import type { SetupApi } from './setupApi.ts'
import { SETUP_COPY as COPY } from './setupCopy.ts'
import {
  canAccept,
  canConnect,
  initialSetup,
  ownDomainOf,
  setupInput,
  setupReducer,
  type SetupStart,
  type SetupState,
} from './setupReducer.ts'
import { TermsPanel } from './TermsPanel.tsx'
import { useOwnAddress } from './useOwnAddress.ts'

export interface SetupRunProps {
  api: SetupApi
  start: SetupStart
  practiceId: string | null
  termsOnly: boolean
  onClose: () => void
  onDone: () => void
}

/**
 * For termsOnly the terms phase replaces whatever phase and step initialSetup chose, so a run
 * meant only for the terms can't open elsewhere.
 */
function firstState({ start, termsOnly }: Pick<SetupRunProps, 'start' | 'termsOnly'>): SetupState {
  const state = initialSetup(start)
  return termsOnly ? { ...state, step: 1, phase: 'terms', termsUpdated: true } : state
}

export function SetupRun({ api, start, practiceId, termsOnly, onClose, onDone }: SetupRunProps) {
  // firstState runs for the first render only; a later change of start or termsOnly doesn't reset
  // the state.
  const [state, send] = useReducer(setupReducer, { start, termsOnly }, firstState)
  const { withFresh, dialog } = useFreshOnce(COPY.freshSignIn)
  const ownAddress = useOwnAddress(api)
  const { phase, step, busy, terms, kivoReady, guidedDomainId, connectedDomain } = state
  const ownDomain = ownDomainOf(state)

  useEffect(() => {
    // Reaching the done phase removes the saved run, because toSaved then gives null.
    if (practiceId) savedSetup.write(practiceId, state)
  }, [practiceId, state])

  // Refusals about the terms reload them, so that the person can accept the current version; other
  // codes are just shown. If the reload fails, terms_again carries null.
  async function refuse(code: EmailSetupCode) {
    if (code !== 'EMAIL_TERMS_REQUIRED' && code !== 'EMAIL_TERMS_OUTDATED') return send({ type: 'failed', code })
    const newer = await api.terms().catch(() => null)
    send({ type: 'terms_again', terms: newer?.ok ? newer.terms : null })
  }

  async function accept() {
    if (!canAccept(state)) return
    send({ type: 'busy' })
    // Sends the versions held in state, which are the ones TermsPanel shows.
    const { terms_version, aup_version } = terms
    const answer = await api
      .acceptTerms({ terms_version, aup_version })
      .catch(() => ({ ok: false, code: 'failed' }) as const)
    if (!answer.ok) return refuse(answer.code)
    send({ type: 'terms_accepted', terms: answer.terms })
    // Only a termsOnly run ends here. In a full set-up the reducer carries on from terms_accepted.
    if (termsOnly && answer.terms.accepted) onDone()
  }

  // The request is built from the state of the render in which the button was pressed, so sending
  // busy just before doesn't affect it.
  const makeKivoAddress = () => {
    send({ type: 'busy' })
    return withFresh(() => api.setup(setupInput(state)))
  }

  async function stayWithKivo() {
    if (busy || phase !== 'form') return
    // The address was made earlier in this run, so its stored result is used and api.setup isn't
    // called a second time.
    if (kivoReady) return send({ type: 'set_up', result: kivoReady })
    const answer = await makeKivoAddress()
    if (answer.ok) send({ type: 'set_up', result: answer })
    else await refuse(answer.code)
  }

  async function connect() {
    if (!canConnect(state)) return
    if (kivoReady) return send({ type: 'kivo_ready', result: kivoReady })
    const answer = await makeKivoAddress()
    if (answer.ok) send({ type: 'kivo_ready', result: answer })
    else if (answer.code === 'EMAIL_ALREADY_SET_UP') send({ type: 'kivo_ready', result: null })
    else await refuse(answer.code)
  }

  function connected(domain: string, domain_id: string) {
    send({ type: 'domain_connected', domain })
    const local_part = cleanLocalPart(state.ownLocal)
    // Not awaited: the done panel can show at once, and ConnectedPanel gets the outcome later
    // through ownAddress.address and ownAddress.problem.
    void ownAddress.settle(domain, { local_part, domain_id, display_name: setupInput(state).display_name })
  }

  // Once the run is done, closing the window by any route counts as finishing, not as leaving
  // early.
  const close = phase === 'done' ? onDone : onClose
  const back = () => send({ type: 'back' })
  // Holds the domain itself when all four conditions are met, and something falsy otherwise. It
  // therefore serves as the test, as the domain prop and as the switch to the wider window.
  const guided = phase === 'form' && step === 3 && guidedDomainId && ownDomain

  // The order matters: done and terms are checked before step, which says nothing about them. Step
  // 3 without a guidedDomainId falls through to ConnectStep, and a later step without a domain
  // falls back to LookPanel.
  function panel() {
    if (phase === 'done')
      return connectedDomain ? (
        <ConnectedPanel
          domain={connectedDomain}
          address={ownAddress.address}
          problem={ownAddress.problem}
          api={api.domains}
          onClose={close}
        />
      ) : (
        <DonePanel state={state} onClose={close} />
      )
    if (phase === 'terms')
      return (
        <TermsPanel state={state} send={send} open={api.openExternal} onAccept={() => void accept()} onClose={close} />
      )
    // GuidedSetup can end without the domain being ready; the window then closes through onClose
    // and connected isn't called.
    if (guided)
      return (
        <GuidedSetup
          domain={guided}
          domainId={guidedDomainId}
          api={api.domains}
          onBack={back}
          onDone={(ready) => (ready ? connected(guided, guidedDomainId) : onClose())}
        />
      )
    if (step > 1 && ownDomain)
      return (
        <ConnectStep
          domain={ownDomain}
          api={api.domains}
          onBack={back}
          onGuided={(domain_id) => send({ type: 'guided', domain_id })}
          onConnected={connected}
        />
      )
    return (
      <LookPanel
        state={state}
        send={send}
        onConnect={() => void connect()}
        onUseKivo={() => void stayWithKivo()}
        onClose={close}
      />
    )
  }

  return (
    <>
      <Dialog
        title={termsOnly ? COPY.termsWindow : COPY.window}
        width={guided ? 760 : 480}
        centered
        closeOnOutsideClick={false}
        className="kivo-step-panel__window"
        onClose={close}
      >
        {panel()}
      </Dialog>
      {dialog}
      {ownAddress.dialog}
    </>
  )
}
