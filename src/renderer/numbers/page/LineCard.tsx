/*
 * Draws one line as a list item with its facts, a notice and, for an admin, a menu and a setup
 * prompt. What the page already knows arrives as props, while calls, linked phone and setup
 * progress come from useLineFigures by the line's id. Clicks on the members, the phone or the
 * prompt pass a dialog name to onOpen, and the page does the opening.
 */
import type { ReactNode } from 'react'

import { formatPhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { plural } from '#shared/values/words.ts'
import { SmartphoneIcon } from '#ui/icons/icons.ts'
import { RowMenu, type RowMenuProps } from '#ui/RowMenu.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import type { DialogName } from './cardDialog.ts'
import { useLineFigures } from './useLineFigures.ts'

interface LineCardProps {
  line: LineRecord
  admin: boolean
  /** Why it rings nobody here. */
  silence: string | null
  /** Undefined while unknown. */
  members: number | undefined
  status: ReactNode
  notice: ReactNode
  /**
   * The caller may pass these for anyone: the card shows the menu to an admin alone.
   */
  menu: RowMenuProps['items']
  onOpen: (dialog: DialogName) => void
}

export function LineCard({ line, admin, silence, members, status, notice, menu, onOpen }: LineCardProps) {
  const { calls, phone, setUp } = useLineFigures(line.id, admin)
  // An entry with nothing to tell is falsy, and filter(Boolean) below drops it. The comparison
  // with 0 matters: no unlistened voicemails gives false, and the fact is left out. For the phone,
  // undefined leaves the fact out, but null still draws a button, which says that no phone is
  // linked.
  const facts = [
    formatPhone(line.telnyx_number),
    <>
      {status}
      {members !== undefined && (
        <button type="button" className="kivo-numbers__fact" onClick={() => onOpen('members')}>
          {plural(members, 'member')}
        </button>
      )}
    </>,
    calls && `${calls.total_calls} calls this week`,
    calls && calls.unlistened_voicemails > 0 && (
      <strong className="kivo-text-urgent">{plural(calls.unlistened_voicemails, 'voicemail')}</strong>
    ),
    phone !== undefined && <PhoneButton phone={phone} onClick={() => onOpen('phone')} />,
  ]
  // The setup prompt shows while features are left to configure: 3 of 8 draws it, 8 of 8 doesn't,
  // and 0 of 8 also marks it as untouched.
  return (
    <li className="kivo-numbers__card" data-paused={silence !== null}>
      <div className="kivo-numbers__head">
        <div className="kivo-numbers__about">
          <strong>{line.display_name}</strong>
          {silence && <StatusTag tone="attention">{silence}</StatusTag>}
          <div className="kivo-numbers__facts">
            {facts.filter(Boolean).map((fact, index) => (
              <span key={index}>{fact}</span>
            ))}
          </div>
        </div>
        {admin && <RowMenu label={`Settings of ${line.display_name}`} items={menu} />}
      </div>
      {notice}
      {admin && setUp && setUp.configured < setUp.total && (
        <button
          type="button"
          className="kivo-numbers__set-up"
          data-untouched={setUp.configured === 0}
          onClick={() => onOpen('setUp')}
        >
          <span>
            {setUp.configured}/{setUp.total} features configured
          </span>
          <span>Complete setup →</span>
        </button>
      )}
    </li>
  )
}

/**
 * A null phone keeps the button clickable, so that one can be linked from here.
 */
function PhoneButton({ phone, onClick }: { phone: { name: string; device: string } | null; onClick: () => void }) {
  return (
    <button
      type="button"
      className="kivo-numbers__fact"
      data-missing={phone === null}
      title={phone ? 'This phone gets the line’s calls and texts' : 'No phone gets this line yet. Click to link one.'}
      aria-label={
        phone ? `Phone: ${phone.name}, ${phone.device}. Open phone settings` : 'No phone yet. Open phone settings'
      }
      onClick={onClick}
    >
      <SmartphoneIcon size={14} />
      {phone ? `${phone.name} · ${phone.device}` : 'No phone yet'}
    </button>
  )
}
