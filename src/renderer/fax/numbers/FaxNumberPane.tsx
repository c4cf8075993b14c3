/*
 * Shows one fax number with its weekly counts and its settings, and lets an admin rename it, move
 * it out or release it. The counts and the block on releasing both come from the shared fax list,
 * filtered by this number's id. Rename and Release each run their request through useFaxAction and
 * pass the result to the shared fax numbers when it is done. Only Release then tells the host,
 * through onReleased, because the number shown here is gone.
 */
import './faxNumbers.css'
import { Input } from 'antd'
import { useState, type ReactNode } from 'react'

import { FaxPane, Line, Quiet, Row, Rows } from '#renderer/fax/FaxPane.tsx'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { useFaxAction } from '#renderer/fax/model/useFaxAction.ts'
import { useFaxes } from '#renderer/fax/model/useFaxes.ts'
import { releaseFaxNumber, upsertFaxNumber } from '#renderer/fax/model/useFaxNumbers.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { isSending, type FaxNumber } from '#shared/practice/fax.ts'
import { formatDate } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field } from '#ui/Field.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'

export const PRACTICE_DETAILS = '/settings?tab=practice-details'

export interface FaxNumberPaneProps {
  number: FaxNumber
  admin: boolean
  practice: string
  /** Tells of a request to move the number to another provider. */
  notice?: ReactNode
  onReleased: () => void
}

/**
 * The id is encoded because it becomes one segment of the path; a slash in it would otherwise
 * split the route.
 */
const openMoveOut = ({ id }: FaxNumber) => navigateTo(`/lines/fax-move/${encodeURIComponent(id)}`)

/**
 * Gives the Monday of today's week in milliseconds, the unit that createdAt is compared in. getDay
 * counts from Sunday as 0, so adding 6 modulo 7 gives the days since Monday: Wednesday is (3 + 6)
 * % 7 = 2, and Sunday is 6, which puts it at the end of the week. Thursday 1 October 2026 gives
 * setDate(-2), which rolls back to 28 September. The date is copied first because setDate changes
 * its object, and the time of day carries over.
 */
function mondayOf(today: Date): number {
  return new Date(today).setDate(today.getDate() - ((today.getDay() + 6) % 7))
}

/** One of the practice's fax numbers. Key it by the number. */
export function FaxNumberPane({ number, admin, practice, notice, onReleased }: FaxNumberPaneProps) {
  const { displayName } = number
  const phone = formatPhone(number.phoneNumber)
  const [releasing, setReleasing] = useState(false)
  const { status, items } = useFaxes()
  const weekStart = mondayOf(useNow('day'))
  const faxes = items.filter(({ faxNumberId }) => faxNumberId === number.id)
  // Holds both directions; the counts below split them and leave failed faxes out of the sent
  // ones.
  const week = faxes.filter(({ createdAt }) => createdAt >= weekStart)
  // Looks at all held faxes of this number and not just this week's, since an older one may still
  // be sending. It disables the release link and also the button in a dialog that is already open.
  const blocked = faxes.some(isSending)
  const since = formatDate(Date.parse(number.createdAt), 'date')

  return (
    <FaxPane title={displayName} meta={dots(phone, `faxes go to Faxes for everyone at ${practice}`)}>
      {notice}
      {status === 'ok' && (
        <p className="kivo-fax-numbers__counts">
          <span>
            <b>{week.filter(({ direction }) => direction === 'inbound').length}</b> faxes in this week
          </span>
          <span>
            <b>{week.filter((fax) => fax.direction === 'outbound' && fax.status !== 'failed').length}</b> sent
          </span>
        </p>
      )}
      <Rows>
        <Row label="Name">{admin ? <Rename key={displayName} number={number} /> : displayName}</Row>
        <Row label="When a fax arrives">
          <span>
            It shows in Faxes and on Today. Phones and computers get a “New fax” notice with the page count only, never
            a name. <LinkButton onClick={() => navigateTo('/settings?tab=notifications')}>Notifications</LinkButton>
          </span>
        </Row>
        <Row label="Cover page shows">
          {dots(practice, displayName, phone)}
          {admin && <LinkButton onClick={() => navigateTo(PRACTICE_DETAILS)}>Change</LinkButton>}
        </Row>
        <Row label="Number">
          {dots(
            number.source === 'ported' ? 'Brought from your old fax service' : 'New local number',
            since && `since ${since}`,
          )}
        </Row>
        <Row label="Texting and calls">
          <Quiet>Fax only. Calls and texts to this number don’t ring anyone.</Quiet>
        </Row>
      </Rows>
      {admin && (
        <>
          <Line>
            <LinkButton onClick={() => openMoveOut(number)}>Move this number to another provider</LinkButton>
            <LinkButton tone="urgent" disabled={blocked} onClick={() => setReleasing(true)}>
              Release this number…
            </LinkButton>
          </Line>
          <Quiet>
            {blocked
              ? refusalText('FAX_NUMBER_SENDING')
              : `Faxes you already have stay, still marked “${displayName}”. Offices that fax this number will get no answer. Switching fax providers? Move the number instead, and it goes with you.`}
          </Quiet>
        </>
      )}
      {releasing && (
        <Release number={number} blocked={blocked} onClose={() => setReleasing(false)} onReleased={onReleased} />
      )}
    </FaxPane>
  )
}

/**
 * Switches between the name and a field for it. The pane keys it by the display name, so a name
 * that changes elsewhere closes the field and drops what was typed.
 */
function Rename({ number }: { number: FaxNumber }) {
  // Null means that the name is only shown; a string, even an empty one, means that it is being
  // edited.
  const [name, setName] = useState<string | null>(null)
  const rename = useFaxAction((next: string) => window.kivo.fax.renameNumber(number.id, next), {
    failure: 'Couldn’t save the name. Try again.',
    onDone(renamed) {
      upsertFaxNumber(renamed.number)
      // Closes the field also when the saved name equals the old one, where the key stays the same
      // and nothing is remounted.
      setName(null)
    },
  })
  if (name === null) {
    return (
      <>
        {number.displayName}
        <LinkButton onClick={() => setName(number.displayName)}>Rename</LinkButton>
      </>
    )
  }
  // Enter reaches this without the Save button, so the check for a blank name is repeated here.
  // The trim is only a test: the name is sent as it was typed.
  const save = () => void (name.trim() && rename.run(name))
  return (
    <>
      <Input
        autoFocus
        className="kivo-fax-numbers__field"
        aria-label="Fax number name"
        maxLength={100}
        value={name}
        onChange={({ target }) => setName(target.value)}
        onPressEnter={save}
        onKeyDown={({ key }) => key === 'Escape' && setName(null)}
      />
      <LinkButton disabled={rename.busy || !name.trim()} onClick={save}>
        Save
      </LinkButton>
    </>
  )
}

/**
 * Asks for a typed word before the number is given up. It is mounted only while it is open, so the
 * word has to be typed again each time.
 */
function Release(props: { number: FaxNumber; blocked: boolean; onClose: () => void; onReleased: () => void }) {
  const { number, blocked, onClose, onReleased } = props
  const [typed, setTyped] = useState('')
  // The phone number goes along with the id as the confirmation that the request takes. A failure
  // shows inside the dialog through release.error, and the dialog stays open for another try.
  const release = useFaxAction(() => window.kivo.fax.releaseNumber(number.id, number.phoneNumber), {
    inline: true,
    failure: 'Couldn’t release the number. Try again.',
    onDone() {
      // The shared numbers are updated before the host hears of it, so the host doesn't pick its
      // next view from a list that still has this number.
      releaseFaxNumber(number)
      onReleased()
    },
  })
  // Spaces around the word and its case don't matter: “ release ” passes, “releas” doesn't.
  const disabled = blocked || typed.trim().toUpperCase() !== 'RELEASE'
  return (
    <Dialog
      title={`Release ${formatPhone(number.phoneNumber)}?`}
      centered
      closeButton={false}
      busy={release.busy}
      error={blocked ? refusalText('FAX_NUMBER_SENDING') : release.error}
      cancelLabel="Keep number"
      action={{ label: 'Release number', busyLabel: 'Releasing…', danger: true, disabled, onClick: release.run }}
      onClose={onClose}
    >
      <p className="kivo-dialog__text">
        <b>
          The faxes you already have stay in Faxes and keep saying “{number.displayName}”. Offices that fax this number
          will get no answer from today. Released numbers can’t be brought back.
        </b>
      </p>
      <p className="kivo-dialog__text">
        Switching to another fax provider? Don’t release it.{' '}
        <LinkButton onClick={() => openMoveOut(number)}>Move this number</LinkButton> first, then it goes with you.
      </p>
      <Field label="Type RELEASE to confirm">
        {(control) => (
          <Input
            {...control}
            autoFocus
            placeholder="RELEASE"
            value={typed}
            onChange={({ target }) => setTyped(target.value)}
          />
        )}
      </Field>
    </Dialog>
  )
}
