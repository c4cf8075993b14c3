/*
 * Draws step 2 of the set-up from the state it is given, with one layout per phase. Clicks go out
 * in two ways: plain state changes through send, and work that needs requests or navigation
 * through the on… callbacks. The panel holds no state, so what it shows changes when the parent
 * passes new props. ChoosePanel covers the phase in which the person picks a way to connect.
 */
import type { Dispatch } from 'react'

import { StepPanel } from '#renderer/email/StepPanel.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { RadioCardGroup, type RadioCardOption } from '#ui/RadioCardGroup.tsx'

import {
  autoButton,
  autoSub,
  CONNECT_COPY as COPY,
  connectedTitle,
  connectLabel,
  DOMAINS_ERROR_TEXT,
  hostLine,
} from './connectCopy.ts'
import type { ConnectAction, ConnectChoice, ConnectState } from './connectReducer.ts'

export interface ConnectPanelProps {
  state: ConnectState
  send: Dispatch<ConnectAction>
  onAuto: () => void
  onDmarc: () => void
  onGuided: () => void
  onBack: () => void
  onSendSteps: () => void
}

/**
 * The phases are tested one after another, and what is left at the bottom is drawn as the running
 * check. A new phase therefore needs its own branch above that point, or it would show up as
 * "Checking".
 */
export function ConnectPanel(props: ConnectPanelProps) {
  const { state, send, onDmarc, onBack } = props
  const { phase, domain, check, busy } = state
  // Built once for the two branches that show it. Without an error code the line gets null as its
  // content.
  const error = <ErrorLine>{state.error && DOMAINS_ERROR_TEXT[state.error]}</ErrorLine>
  const panel = { step: 2, title: connectLabel(domain) } as const

  if (phase === 'choose') return <ChoosePanel {...props} />
  if (phase === 'claiming')
    return (
      <StepPanel {...panel} phase="connect">
        <p role="status">{COPY.claiming}</p>
      </StepPanel>
    )
  if (phase === 'error')
    return (
      <StepPanel
        {...panel}
        phase="connect-error"
        buttons={
          <>
            <LinkButton onClick={onBack}>{COPY.back}</LinkButton>
            <ActionButton look="filled" onClick={() => send({ type: 'retry' })}>
              {COPY.tryAgain}
            </ActionButton>
          </>
        }
      >
        {error}
      </StepPanel>
    )
  if (phase === 'connected')
    return (
      <StepPanel {...panel} phase={phase}>
        <p role="status">{`${connectedTitle(domain)}. ${COPY.connectedLead}`}</p>
      </StepPanel>
    )

  // The count appears once a check has come in and requires at least one record: found 1 and
  // required 3 gives " · 1 of 3 found". With required at 0 it stays empty, rather than reading "0
  // of 0 found".
  const counted = check && check.required > 0 ? ` · ${check.found} of ${check.required} found` : ''
  return (
    <StepPanel
      {...panel}
      phase={phase}
      buttons={
        <LinkButton disabled={busy} onClick={() => send({ type: 'stop_checking' })}>
          {COPY.back}
        </LinkButton>
      }
    >
      <p className="kivo-flow-row" role="status">
        <KivoLoader size={16} decorative delay={false} />
        {`Checking ${domain}…${counted}`}
      </p>
      {state.notYet && <Hint>{COPY.notYet}</Hint>}
      {state.dmarcAvailable && !state.dmarcOpened && (
        <p>
          <LinkButton disabled={busy} onClick={onDmarc}>
            {COPY.dmarc}
          </LinkButton>{' '}
          {COPY.dmarcWhy}
        </p>
      )}
      {error}
    </StepPanel>
  )
}

/**
 * The host name comes from the latest check and may be null, which the copy functions turn into
 * general wording. The automatic option is listed only when the check offers it, while the guided
 * and send options don't depend on the check.
 */
function ChoosePanel({ state, send, onAuto, onGuided, onBack, onSendSteps }: ConnectPanelProps) {
  const { domain, check, choice, busy } = state
  const hostName = check?.host.name ?? null
  const row = (value: ConnectChoice, label: string, description: string): RadioCardOption<ConnectChoice> => ({
    value,
    label,
    description,
    disabled: busy,
  })
  // Looks up the main button by the current choice, so its label and its action can't drift apart.
  // With choice 'send', for example, it reads COPY.sendButton and calls onSendSteps.
  const primary = {
    automatic: { label: autoButton(hostName), press: onAuto },
    guided: { label: COPY.guidedButton, press: onGuided },
    send: { label: COPY.sendButton, press: onSendSteps },
  }[choice]

  return (
    <StepPanel
      phase="choose"
      step={2}
      title={connectLabel(domain)}
      buttons={
        <>
          <LinkButton disabled={busy} onClick={onBack}>
            {COPY.back}
          </LinkButton>
          <ActionButton look="filled" busy={busy} onClick={primary.press}>
            {primary.label}
          </ActionButton>
        </>
      }
    >
      <p>{hostLine(hostName)}</p>
      <RadioCardGroup
        aria-label={COPY.how}
        value={choice}
        onChange={(next) => send({ type: 'choose', choice: next })}
        options={[
          ...(check?.connect_automatically ? [row('automatic', COPY.automatic, autoSub(hostName))] : []),
          row('guided', COPY.guided, COPY.guidedSub),
          row('send', COPY.send, COPY.sendSub),
        ]}
      />
      {state.cancelled && <p role="status">{COPY.cancelled}</p>}
      <ErrorLine>{state.error && DOMAINS_ERROR_TEXT[state.error]}</ErrorLine>
    </StepPanel>
  )
}
