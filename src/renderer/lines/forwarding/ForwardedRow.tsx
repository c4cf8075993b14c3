/*
 * Shows on a line's settings which old number forwards to it and whether that works, and lets an
 * administrator check or stop it. The outer component turns the stored line into display form and
 * renders nothing if there is no forwarding state; the inner one runs the check and owns the stop
 * dialog. A check's own result replaces the stored state in the tag, the sentence and the button
 * alike. Removing the number is reported to the parent through `onChanged`, moving it through
 * `onMoveToKivo`.
 */
import { useState } from 'react'

import './forwarding.css'
import { Row } from '#renderer/lineDialogs/FormParts.tsx'
import type { ServerLine } from '#shared/lines/lines.ts'
import { formatDate } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { PhoneForwardedIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useNow } from '#ui/useNow.ts'

import { didNotArrive, MAY_TAKE_MINUTES, outgoingNote, STATE_WORDS } from './forwardingCopy.ts'
import { StopForwarding } from './StopForwarding.tsx'
import { forwardingLineOf, useForwardingCheck, type ForwardingLine } from './useForwardingCheck.ts'

export interface ForwardedRowProps {
  line: ServerLine
  admin: boolean
  /**
   * Receives just the fields that changed, to be merged into the line by the caller.
   */
  onChanged: (fields: Partial<ServerLine>) => void
  /** Brings the old number in. */
  onMoveToKivo: (oldNumber: string) => void
}

/** Nothing for a line that no old number forwards to. */
export function ForwardedRow({ line, ...props }: ForwardedRowProps) {
  // The state depends on the time as well as on the line, so the current time is passed in.
  const forwarded = forwardingLineOf(line, useNow().getTime())
  // Without a stored check this parses an empty string, which gives NaN rather than a date.
  const checkedOn = formatDate(Date.parse(line.forwarded_from?.check?.at ?? ''), 'monthDay')
  return forwarded && <Forwarded {...props} line={forwarded} checkedOn={checkedOn} />
}

/**
 * A component of its own because its hooks need a line that isn't null, and hooks can't be called
 * behind a condition.
 */
function Forwarded({
  line,
  checkedOn,
  admin,
  onChanged,
  onMoveToKivo,
}: Omit<ForwardedRowProps, 'line'> & { line: ForwardingLine; checkedOn: string }) {
  const { status, error, run, ran } = useForwardingCheck(line)
  const [stopping, setStopping] = useState(false)
  const { number, forwardedFrom } = line

  const advice = `Check that your phone company forwards it to ${number}. ${MAY_TAKE_MINUTES}`
  // Has a sentence for each state, so a new state needs an entry here too.
  const sentence = {
    works: outgoingNote(number),
    checking: `Kivo is calling ${forwardedFrom}. This takes up to a minute.`,
    not_reaching: `${didNotArrive(line)} ${advice}`,
    unchecked: advice,
  }[status]
  // A check that ran in this row counts as just now; otherwise the stored date is used, and an
  // empty date adds nothing. In the other states this is false, so the tag shows the state words
  // alone.
  const checked = status === 'works' && (ran ? 'checked just now' : checkedOn && `checked ${checkedOn}`)

  return (
    <SettingsRow
      icon={<PhoneForwardedIcon size={18} />}
      label="Forwarded from"
      description={
        <div className="kivo-forwarding__details">
          <p>{forwardedFrom} · stays with your phone company</p>
          <p role="status">
            <StatusTag tone={status === 'works' ? 'tint' : 'attention'}>{dots(STATE_WORDS[status], checked)}</StatusTag>
          </p>
          <p>{sentence}</p>
          <ErrorLine>{error}</ErrorLine>
          {admin && (
            <Row>
              <ActionButton disabled={status === 'checking'} onClick={run}>
                {status === 'checking' ? 'Checking…' : status === 'works' ? 'Check again' : 'Check forwarding'}
              </ActionButton>
              <LinkButton onClick={() => setStopping(true)}>Stop forwarding…</LinkButton>
            </Row>
          )}
          {stopping && (
            <StopForwarding
              line={line}
              onClose={() => setStopping(false)}
              onRemoved={() => onChanged({ forwarded_from: null })}
              onMove={() => {
                // Closes the dialog before handing over, so it doesn't stay open over whatever the
                // move brings up. The number passed on is in display form.
                setStopping(false)
                onMoveToKivo(forwardedFrom)
              }}
            />
          )}
        </div>
      }
    />
  )
}
