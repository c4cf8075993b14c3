/*
 * Draws the guided steps: a list of DNS settings on one side, and the current one with its fields
 * and live check on the other. The list and the current position are derived from the guided
 * state, and the buttons send actions that carry now, so the reducer gets its time from outside.
 * Before there is a setting to show, a waiting or error view takes its place. Setting and
 * LiveCheck draw the parts for a single record.
 */
import type { Dispatch } from 'react'

import './guidedPanel.css'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { StepPanel } from '#renderer/email/StepPanel.tsx'
import type { DomainRecord } from '#shared/email/emailDomains.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Hint } from '#ui/Hint.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'

import { CONNECT_COPY } from './connectCopy.ts'
import { currentIndex, guidedSettings, settingKey, type GuidedAction, type GuidedState } from './guidedReducer.ts'
import {
  changesExisting,
  checkWords,
  existingNote,
  GUIDED_COPY as COPY,
  guidedTitle,
  listState,
  nameWarning,
  SETTING_LEAD,
  SETTING_TITLE,
  shortName,
  whereToClick,
} from './guidedWords.ts'

export interface GuidedPanelProps {
  domain: string
  state: GuidedState
  now: number
  send: Dispatch<GuidedAction>
  onBack: () => void
  onAllAdded: () => void
  onSendSteps: () => void
}

/**
 * The settings, the index and the record come from the same state in one render. That lets the
 * list compare records by identity to mark the current one.
 */
export function GuidedPanel({ domain, state, now, send, onBack, onAllAdded, onSendSteps }: GuidedPanelProps) {
  const settings = guidedSettings(state)
  const index = currentIndex(state)
  const record = settings[index]
  const error = <ErrorLine>{state.error}</ErrorLine>

  // An empty list gives no record. Until a check brings some, this shows the spinner, or the error
  // in its place if there is one.
  if (!record)
    return (
      <StepPanel
        phase="guided"
        step={3}
        title={COPY.title}
        buttons={<LinkButton onClick={onBack}>{CONNECT_COPY.back}</LinkButton>}
      >
        {state.error ? error : <LiveCheck kind="looking" text={COPY.looking} />}
      </StepPanel>
    )

  // Back goes to the previous setting while index is above 0, and leaves the step from the first
  // one. Setting is keyed by its record, so moving on mounts it anew rather than carrying state
  // over from the last one.
  return (
    <StepPanel
      phase="guided"
      step={3}
      title={guidedTitle(index, settings.length, changesExisting(record))}
      buttons={
        <>
          <LinkButton onClick={() => (index > 0 ? send({ type: 'back', now }) : onBack())}>
            {CONNECT_COPY.back}
          </LinkButton>
          <ActionButton onClick={() => send({ type: 'next', now })}>{COPY.next}</ActionButton>
          <ActionButton look="filled" onClick={onAllAdded}>
            {COPY.allAdded}
          </ActionButton>
        </>
      }
    >
      <div className="kivo-guided-panel__columns">
        <ol className="kivo-guided-panel__list" aria-label={COPY.list}>
          {settings.map((one) => {
            // The same key identifies the list item and the target of the 'go' action, so a click
            // selects the setting by key and not by its position.
            const key = settingKey(one)
            const found = one.state === 'found'
            return (
              <li key={key}>
                <button
                  type="button"
                  aria-current={one === record ? 'step' : undefined}
                  data-state={one.state}
                  onClick={() => send({ type: 'go', key, now })}
                >
                  {SETTING_TITLE[one.purpose]}
                  {!one.required && ' (optional)'}
                  <span className="kivo-text-quiet kivo-guided-panel__state" data-found={found}>
                    {found && '✓ '}
                    {listState(one, one === record)}
                  </span>
                </button>
              </li>
            )
          })}
        </ol>
        <div className="kivo-guided-panel__setting">
          <Setting
            key={settingKey(record)}
            record={record}
            domain={state.check?.domain ?? domain}
            hostKey={state.check?.host.key ?? ''}
          />
          <LiveCheck {...checkWords(record, state.shownAt[settingKey(record)], now)} />
          {state.check?.ready && <p role="status">{COPY.ready}</p>}
          {error}
          <LinkButton onClick={onSendSteps}>{CONNECT_COPY.send}</LinkButton>
        </div>
      </div>
    </StepPanel>
  )
}

/**
 * The kind picks the sign before the text: a spinner for 'looking', a tick for 'found', and
 * nothing for other kinds. It also goes into data-kind for the styles.
 */
function LiveCheck({ kind, text }: { kind: string; text: string }) {
  return (
    <p className="kivo-guided-panel__check" role="status" data-kind={kind}>
      {kind === 'looking' && <KivoLoader size={16} decorative delay={false} />}
      {kind === 'found' && '✓ '}
      {text}
    </p>
  )
}

/**
 * The value decides what is shown. With a value, the three fields to copy appear, and the name
 * warning if there is one. Without a value there is nothing to copy, so a found record just says
 * that it is already set up.
 */
function Setting({ record, domain, hostKey }: { record: DomainRecord; domain: string; hostKey: string }) {
  const note = existingNote(record)
  const warning = nameWarning(hostKey, domain)
  return (
    <>
      <p>{SETTING_LEAD[record.purpose]}</p>
      <p>{whereToClick(hostKey, domain, changesExisting(record))}</p>
      {note && <p>{note}</p>}
      {record.value !== null && (
        <dl className="kivo-guided-panel__fields">
          <CopyField label="Type" text={record.type} />
          <CopyField label="Name" text={shortName(record.name, domain)} />
          <CopyField label="Value" text={record.value} />
        </dl>
      )}
      {record.value !== null && warning && <Hint>{warning}</Hint>}
      {record.value === null && record.state === 'found' && <p>{COPY.alreadySetUp}</p>}
    </>
  )
}

/**
 * The button copies the same text that is shown. The lower-case label becomes the data-field, so
 * "Name" gives "name".
 */
const CopyField = ({ label, text }: { label: string; text: string }) => (
  <div>
    <dt>{label}</dt>
    <dd>
      <code data-field={label.toLowerCase()}>{text}</code>
      <CopyButton text={text} what={label} />
    </dd>
  </div>
)
