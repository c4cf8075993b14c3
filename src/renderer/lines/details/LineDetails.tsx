/*
 * Lists a line's settings as rows and opens the matching dialog when an admin clicks one. A single
 * state value names the open dialog, so there is at most one at a time. The dialogs report back in
 * two ways: name, owner and caller ID pass their changed fields up through `onChanged`, while
 * recording and hold music make the server lines reload. Toll-free numbers have no caller ID to
 * edit, and a hint says why.
 */
import './lineDetails.css'
import { useState, type ReactNode } from 'react'

import { CALLER_ID_COPY } from '#renderer/frame/practice/callerIdCopy.ts'
import { lineCallerId } from '#renderer/frame/practice/callerIdRules.ts'
import { usePracticeCallerId } from '#renderer/frame/practice/usePractice.ts'
import { CallRecordingModal } from '#renderer/lineDialogs/CallRecordingModal.tsx'
import { RingbackMusicModal } from '#renderer/lineDialogs/RingbackMusicModal.tsx'
import { ForwardedRow, type ForwardedRowProps } from '#renderer/lines/forwarding/ForwardedRow.tsx'
import { nameOfLine, ownerIdOf, ownerWords } from '#renderer/lines/lineWords.ts'
import { reloadServerLines } from '#renderer/lines/useServerLines.ts'
import { formatPhone, isTollFreeE164 } from '#shared/clients/phone.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { Hint } from '#ui/Hint.tsx'
import { ContactCardIcon, HashIcon, MusicIcon, PersonIcon, RecordIcon, TagIcon } from '#ui/icons/icons.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

import { LineCallerIdDialog } from './LineCallerIdDialog.tsx'
import { NameModal } from './NameModal.tsx'
import { OwnerModal } from './OwnerModal.tsx'

type DialogName = 'name' | 'owner' | 'cnam' | 'recording' | 'music'

export interface LineDetailsProps extends Pick<ForwardedRowProps, 'onMoveToKivo'> {
  line: ServerLine
  /**
   * Others see the same values, but their rows don't open the dialogs here.
   */
  admin: boolean
  /** The 911 rows. */
  e911: ReactNode
  /**
   * Gets only the fields that changed, for the caller to lay over its copy of the line.
   */
  onChanged: (fields: Partial<ServerLine>) => void
}

/**
 * A missing setting or a missing flag reads as Off; only an explicit true is On.
 */
const onOrOff = (setting: { enabled?: boolean } | null | undefined) => (setting?.enabled === true ? 'On' : 'Off')

export function LineDetails({ line, admin, e911, onChanged, onMoveToKivo }: LineDetailsProps) {
  const [dialog, setDialog] = useState<DialogName | null>(null)
  const { name: practiceName } = usePracticeCallerId()
  // Combines the line's own name with the practice name, and tells which one applies, whether the
  // carrier update failed and whether the number is toll-free.
  const callerId = lineCallerId(line, practiceName)
  // Gives undefined instead of a handler that does nothing, so a row can tell that it isn't
  // clickable.
  const opens = (name: DialogName) => (admin ? () => setDialog(name) : undefined)
  const onClose = () => setDialog(null)
  // For the dialogs that know exactly which fields they changed.
  const modal = { line, onClose, onSaved: onChanged }
  // These two dialogs don't say what changed, so the lines are read again from the server.
  const lineDialog = { line, onClose, onChanged: () => void reloadServerLines() }

  // A failed update takes precedence over the source: a line with its own name shows "Didn't
  // update at the carrier" rather than "This line only". The ellipsis stands in while there is no
  // name to show.
  const callerIdValue = callerId.tollFree ? (
    'Not shown on toll-free numbers'
  ) : (
    <>
      <strong className="kivo-line-details__caller">{callerId.name ?? '…'}</strong>
      <span className="kivo-line-details__source" data-failed={callerId.failed}>
        {callerId.failed
          ? 'Didn’t update at the carrier'
          : callerId.source === 'line'
            ? 'This line only'
            : 'Practice name'}
      </span>
    </>
  )

  // A dialog is mounted only while its name is in state, so each opening starts from the line's
  // current values and drops text left unsaved the last time.
  return (
    <>
      <SettingsSection>
        <SettingsRow icon={<TagIcon size={18} />} label="Line name" value={nameOfLine(line)} onClick={opens('name')} />
        <SettingsRow
          icon={<PersonIcon size={18} />}
          label="Whose line"
          value={ownerWords(ownerIdOf(line) && (line.owner?.person_name ?? ''))}
          onClick={opens('owner')}
        />
        <SettingsRow
          icon={<HashIcon size={18} />}
          label="Number"
          value={`${formatPhone(line.telnyx_number)} · ${isTollFreeE164(line.telnyx_number) ? 'toll-free' : 'local'}`}
        />
        <ForwardedRow line={line} admin={admin} onChanged={onChanged} onMoveToKivo={onMoveToKivo} />
        <SettingsRow
          icon={<ContactCardIcon size={18} />}
          label={CALLER_ID_COPY.label}
          value={callerIdValue}
          onClick={callerId.tollFree ? undefined : opens('cnam')}
        />
        <SettingsRow
          icon={<RecordIcon size={18} />}
          label="Call recording"
          value={onOrOff(line.call_recording)}
          onClick={opens('recording')}
        />
        <SettingsRow
          icon={<MusicIcon size={18} />}
          label="Hold music"
          value={onOrOff(line.hold_music)}
          onClick={opens('music')}
        />
        {e911}
      </SettingsSection>
      {callerId.tollFree ? (
        <Hint>
          Carriers don’t look up names for toll-free numbers, so callers see the number.
          {practiceName && ` Your local lines still show ${practiceName}.`}
        </Hint>
      ) : (
        !admin && <Hint>{CALLER_ID_COPY.membersOnly}</Hint>
      )}
      {dialog === 'name' && <NameModal {...modal} />}
      {dialog === 'owner' && <OwnerModal {...modal} />}
      {dialog === 'cnam' && <LineCallerIdDialog {...modal} />}
      {dialog === 'recording' && <CallRecordingModal {...lineDialog} />}
      {dialog === 'music' && <RingbackMusicModal {...lineDialog} />}
    </>
  )
}
