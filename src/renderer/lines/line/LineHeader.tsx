/*
 * Shows the top of a line's page: practice, kind, name, number, status and what can be done with
 * the line. Apart from reopening and calling, the buttons change nothing here: closing, renaming
 * and removing ask the parent for a sheet through onOpen, and moving goes through onMove. Closing
 * and opening are offered to everybody, the menu with the rest only to admins.
 */
import { useLoad } from '#renderer/data/reading/useLoad.ts'

import './linePage.css'
import type { Action } from '#renderer/data/saving/useAction.ts'
import { PracticeMark } from '#renderer/frame/practice/PracticeBadge.tsx'
import { usePracticeBadge } from '#renderer/frame/practice/usePractice.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { lineKindWords, nameOfLine } from '#renderer/lines/lineWords.ts'
import { lineStatus } from '#renderer/lines/routing/lineStatus.ts'
import { COMPUTER_LABEL } from '#renderer/lines/routing/whoRings.ts'
import { shortDay } from '#renderer/porting/out/portOutWords.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { activeClosure } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { toLinePortOut } from '#shared/lines/portOut.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { DoorClosedIcon, DoorOpenIcon, PencilIcon, PhoneIcon, PhoneTransferIcon, TrashIcon } from '#ui/icons/icons.ts'
import { RowMenu } from '#ui/RowMenu.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { kivoWords } from '#ui/spine/spineText.ts'

import type { LineFacts } from './useLineFacts.ts'

export interface LineHeaderProps {
  line: ServerLine
  facts: LineFacts
  admin: boolean
  /**
   * Owned by LineSpineView, which also shows its error. The header only runs it with the line's id
   * and shows its busy state on the button.
   */
  reopen: Action<[lineId: string]>
  /**
   * Narrower than the parent's sheet state, so the header can't ask for a sheet of the call flow,
   * which has to pass through openSheet.
   */
  onOpen: (sheet: 'close' | 'name' | 'remove') => void
  /** Opens what a new provider needs to take over the number. */
  onMove: () => void
}

export function LineHeader({ line, facts, admin, reopen, onOpen, onMove }: LineHeaderProps) {
  const badge = usePracticeBadge()
  // Stricter than in CallFlow, which also names the computer for 'not_ringing': the status
  // mentions it only when it does ring.
  const computer = facts.computerRing === 'rings' ? COMPUTER_LABEL : null
  // The text is adjusted where it is drawn. “Open” becomes “Open now” and “Open · until 5” becomes
  // “Open now · until 5”, while “Opens at 9” stays as it is, because the pattern wants the end or
  // “ ·” right after “Open”.
  const { text, tone } = lineStatus(line, { ...facts, computer })
  const portOut = toLinePortOut(line.port_out)
  // Falsy unless the number is in the 'moving' stage with a known date, and then neither the words
  // nor their separator are drawn.
  const moving = portOut?.stage === 'moving' && portOut.moveDate && `Moving away ${shortDay(portOut.moveDate)}`
  // The dialer would fall back on another line, and the client would see the wrong number.
  const callable = useLoad({ key: ['lines', 'callFrom', line.members], load: () => window.kivo.lines.callFrom() })
  // Undefined until there is an answer, so the button stays usable while it loads. Once it is
  // there, the button is disabled if no line in it has this id; an empty answer disables it too,
  // since every() is true for an empty list.
  const cannotCall = callable.data?.every(({ id }) => id !== line.id)

  return (
    <header className="kivo-line-page__header">
      <p className="kivo-text-quiet kivo-line-page__eyebrow">
        {badge && <PracticeMark {...badge} />}
        {dots(badge?.name, lineKindWords(line))}
      </p>
      <h2 className="kivo-text-title">{nameOfLine(line)}</h2>
      <p className="kivo-line-page__status">
        <PhoneDigits>{formatPhone(line.telnyx_number)}</PhoneDigits> · {moving && `${moving} · `}
        <span data-tone={tone}>{kivoWords(text.replace(/^Open(?=$| ·)/, 'Open now'))}</span>
      </p>
      <div className="kivo-line-page__actions">
        <ActionButton
          disabled={cannotCall}
          title={cannotCall ? 'Only people on this line can call from it.' : undefined}
          onClick={() => openDialer('', line.id)}
        >
          <PhoneIcon size={16} />
          Call from this line
        </ActionButton>
        {activeClosure(line.closure, facts.now) ? (
          <ActionButton look="filled" busy={reopen.busy} onClick={() => reopen.run(line.id)}>
            <DoorOpenIcon size={16} />
            Open line
          </ActionButton>
        ) : (
          <ActionButton onClick={() => onOpen('close')}>
            <DoorClosedIcon size={16} />
            Close for a while…
          </ActionButton>
        )}
        {admin && (
          <RowMenu
            label="More for this line"
            items={[
              { label: 'Rename line', icon: <PencilIcon size={16} />, onSelect: () => onOpen('name') },
              {
                label: 'Move this number to another provider',
                icon: <PhoneTransferIcon size={16} />,
                onSelect: onMove,
              },
              'divider',
              { label: 'Remove line…', icon: <TrashIcon size={16} />, danger: true, onSelect: () => onOpen('remove') },
            ]}
          />
        )}
      </div>
    </header>
  )
}
