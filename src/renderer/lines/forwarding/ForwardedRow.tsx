import './forwarding.css'
import { Problem, Row } from '#renderer/lineDialogs/FormParts.tsx'
import { formatDate } from '#shared/day.ts'
import type { ServerLine } from '#shared/lines.ts'
import { dots } from '#shared/words.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { PhoneForwardedIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useNow } from '#ui/useNow.ts'

import { didNotArrive, MAY_TAKE_MINUTES, outgoingNote, STATE_WORDS } from './forwardingCopy.ts'
import { forwardingLineOf, useForwardingCheck, type ForwardingLine } from './useForwardingCheck.ts'

export interface ForwardedRowProps {
  line: ServerLine
  admin: boolean
  onChanged: (fields: Partial<ServerLine>) => void
}

/** Nothing for a line that no old number forwards to. */
export function ForwardedRow({ line, ...props }: ForwardedRowProps) {
  const forwarded = forwardingLineOf(line, useNow().getTime())
  const checkedOn = formatDate(Date.parse(line.forwarded_from?.check?.at ?? ''), 'monthDay')
  return forwarded && <Forwarded {...props} line={forwarded} checkedOn={checkedOn} />
}

function Forwarded({
  line,
  checkedOn,
  admin,
  onChanged,
}: Omit<ForwardedRowProps, 'line'> & { line: ForwardingLine; checkedOn: string }) {
  const { status, error, run, ran } = useForwardingCheck(line)
  const confirm = useConfirm()
  const { name, number, forwardedFrom } = line

  async function stop() {
    const removed = await confirm({
      title: `Stop forwarding from ${forwardedFrom}?`,
      text: `Forwarding is set at your phone company, so ask them to turn it off. Kivo stops showing and checking ${forwardedFrom}. ${name} keeps its Kivo number, ${number}.`,
      confirmLabel: 'Remove old number',
      run: () => window.kivo.lineControls.setForwardedFrom(line.id, null),
    })
    if (removed) onChanged({ forwarded_from: null })
  }

  const advice = `Check that your phone company forwards it to ${number}. ${MAY_TAKE_MINUTES}`
  const sentence = {
    works: outgoingNote(number),
    checking: `Kivo is calling ${forwardedFrom}. This takes up to a minute.`,
    not_reaching: `${didNotArrive(line)} ${advice}`,
    unchecked: advice,
  }[status]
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
          <Problem>{error}</Problem>
          {admin && (
            <Row>
              <button type="button" className="kivo-btn-tinted" disabled={status === 'checking'} onClick={run}>
                {status === 'checking' ? 'Checking…' : status === 'works' ? 'Check again' : 'Check forwarding'}
              </button>
              <LinkButton onClick={() => void stop()}>Stop forwarding…</LinkButton>
            </Row>
          )}
        </div>
      }
    />
  )
}
