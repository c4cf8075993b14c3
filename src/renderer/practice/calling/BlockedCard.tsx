/*
 * Shows the blocked phone numbers in the settings and lets those who may edit them block or
 * unblock one. A typed number is parsed, compared with the loaded list and looked up among the
 * contacts. It is then either blocked at once through `run` or handed to the confirmation dialog.
 * Row buttons go straight to `run`. A successful change replaces the loaded list with the answer,
 * while a failed one makes the card read the list again.
 */
import { useState, type FormEvent } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { blockedWho } from '#renderer/calls/blocked/blockedWords.ts'
import { BLOCKED_NUMBERS_KEY, useConfirmBlock } from '#renderer/calls/blocked/useConfirmBlock.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { BlockedNumberRow } from '#shared/calls/callHistory.ts'
import { formatPhone, readDialled } from '#shared/clients/phone.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { errText } from '#ui/errText.ts'
import { Hint } from '#ui/Hint.tsx'
import { BanIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { PhoneField } from '#ui/PhoneField.tsx'
import { useNow } from '#ui/useNow.ts'

import './blockedCard.css'
import { blockedWhere } from './blockedWhere.ts'

/** Only readable contacts without this number prove that it is no client's. */
async function isStranger(number: string): Promise<boolean> {
  // The order matters: a null from the lookup counts as proof only once the contacts are 'ready',
  // so `&&` skips the lookup in any other state and the answer is false.
  const { people, contacts } = window.kivo
  return (await people.state()) === 'ready' && (await contacts.getByPhone(number)) === null
}

export function BlockedCard({ admin }: { admin: boolean }) {
  const saved = useSaved()
  const now = useNow().getTime()
  const [typed, setTyped] = useState('')
  const [problem, setProblem] = useState<string | null>(null)
  // This one load feeds the whole card: the rows, the number of lines and the right to edit.
  // `change` writes its answers back into it.
  const from = useLoad({
    key: BLOCKED_NUMBERS_KEY,
    load: () => window.kivo.blockedNumbers.list(),
    live: { signals: ['blocked-numbers'], pollMs: false },
  })
  const list = from.data
  // The loaded answer wins, even when it says false. `admin` only fills in while there is no list
  // yet.
  const mayEdit = list?.can_edit ?? admin
  // Zero both before the list has loaded and when the practice has no lines. The form stays hidden
  // in both cases, and the text about adding a line also checks `list` to tell them apart.
  const total = list?.line_count ?? 0

  // For the path through the dialog. It gets no list to store, unlike `onDone` of `change` below.
  function done() {
    setTyped('')
    saved()
  }
  const { confirmBlock, dialog } = useConfirmBlock('settings', done)

  // One at a time; `number` names the row that says so.
  const [number, setNumber] = useState<string | null>(null)
  // Blocking and unblocking share one action, so a single `busy` disables the buttons of all rows
  // while either runs. Both calls have to answer with the complete list, because `onDone` stores
  // that answer as the card's data.
  const change = useAction(
    (what: 'block' | 'unblock', of: string) => {
      // Set before the request starts, so that "Saving…" appears in the row concerned and not in
      // the one changed last.
      setNumber(of)
      const { block, unblock } = window.kivo.blockedNumbers
      return what === 'block' ? block(of, 'settings') : unblock(of)
    },
    {
      check: null,
      inline: true,
      onDone: (answer) => {
        from.set(answer)
        saved()
      },
    },
  )
  // Reloads after a failure, since the list on screen may no longer match what is stored. The
  // result tells `submit` whether it may empty the field.
  const run = async (what: 'block' | 'unblock', of: string) => {
    const isDone = await change.attempt(what, of)
    if (!isDone) await from.reload()
    return isDone
  }

  async function submit(event: FormEvent) {
    event.preventDefault()
    // Pressing Enter submits the form too, so the check can't be left to the look of the button.
    if (change.busy) return
    const dialled = readDialled(typed)
    if (dialled.kind !== 'us') return setProblem('Enter a 10-digit US number.')
    // Being blocked on some lines is not enough to stop here. With 3 lines, a number blocked on 2
    // goes on (2 >= 3 is false) and can be extended to the rest, while one blocked on 3 is
    // refused.
    const isBlocked = list?.numbers.some((row) => row.number === dialled.number && row.lines.length >= total)
    if (isBlocked) return setProblem('This number is already blocked.')
    // A lookup that throws counts as "may be a client", so doubt leads to the dialog and never to
    // a silent block. The typed number stays in the field until `done` runs.
    if (!(await isStranger(dialled.number).catch(() => false))) return confirmBlock({ phone: dialled.number })
    // After a failure the typed number stays, ready for another try.
    if (await run('block', dialled.number)) setTyped('')
  }

  // `total` decides whether a row offers "Block on every line": a number blocked on 1 of 3 lines
  // gets that button, one blocked on all 3 only "Unblock". An empty `who` leaves out its
  // paragraph.
  function row(blocked: BlockedNumberRow) {
    const phone = formatPhone(blocked.number)
    const who = blockedWho(blocked, now)
    return (
      <li key={blocked.number}>
        <div>
          <strong>{phone}</strong>
          <p>{blockedWhere(blocked, total)}</p>
          {who && <p>{who}</p>}
        </div>
        {mayEdit && (
          <div className="kivo-blocked-card__actions">
            {blocked.lines.length < total && (
              <LinkButton
                label={`Block on every line, ${phone}`}
                disabled={change.busy}
                onClick={() => void run('block', blocked.number)}
              >
                Block on every line
              </LinkButton>
            )}
            <LinkButton
              label={`Unblock ${phone}`}
              disabled={change.busy}
              onClick={() => void run('unblock', blocked.number)}
            >
              {change.busy && number === blocked.number ? 'Saving…' : 'Unblock'}
            </LinkButton>
          </div>
        )}
      </li>
    )
  }

  return (
    <SettingsSection
      title="Blocked numbers"
      description="Their calls don’t ring and their texts don’t notify anyone, on every line."
    >
      <CardBody>
        {mayEdit && total > 0 && (
          <form className="kivo-blocked-card__form" onSubmit={(event) => void submit(event)}>
            <PhoneField
              aria-label="Phone number to block"
              aria-invalid={problem !== null}
              placeholder="Phone number"
              status={problem ? 'error' : ''}
              value={typed}
              onChange={(text) => {
                // The message belongs to the number that was submitted, so the first edit removes
                // it.
                setTyped(text)
                setProblem(null)
              }}
            />
            <ActionButton type="submit" busy={change.busy}>
              <BanIcon size={16} />
              Block
            </ActionButton>
          </form>
        )}
        <ErrorLine>{problem}</ErrorLine>
        {from.loading && <SkeletonList rows={2} label="Loading blocked numbers" />}
        {from.failed && (
          <ErrorLine>
            Couldn’t load the blocked numbers. {errText(from.error, '')}{' '}
            <LinkButton onClick={() => void from.reload()}>Try again</LinkButton>
          </ErrorLine>
        )}
        {list && total === 0 && <p>Add a line to block numbers.</p>}
        {list && total > 0 && list.numbers.length === 0 && <p>No blocked numbers.</p>}
        {list && total > 0 && list.numbers.length > 0 && (
          <ul className="kivo-blocked-card__list" aria-label="Blocked numbers">
            {list.numbers.map(row)}
          </ul>
        )}
        <ErrorLine>{change.error}</ErrorLine>
        <Hint>
          {mayEdit
            ? 'You can also block a number from a call.'
            : 'Only owners and admins can block or unblock numbers.'}
        </Hint>
      </CardBody>
      {dialog}
    </SettingsSection>
  )
}
