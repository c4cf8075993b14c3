/*
 * Asks for the current password and twice for the new one, then changes it through the bridge. The
 * three texts share one state object, and the errors and the state of the button are worked out
 * from it on each render. People with several practices get a longer warning, because the change
 * keeps messages readable just in the practice in use.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { useHasOnePractice } from '#renderer/frame/practice/usePractice.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PasswordField } from '#ui/PasswordField.tsx'

/**
 * The text below repeats this number, so the two must change together.
 */
const MIN_LENGTH = 8
const TOO_SHORT = 'At least 8 characters.'
/** The keys of each practice have copies of their own, and only those of the one in use move to the new password. */
const OTHER_PRACTICES =
  'In any other practice of yours, your messages lock until your recovery code or another computer brings them back. Without either, they are lost. So first see that “Recovery code” says “Backup on”, and then switch to each of your practices once.'

export function PasswordModal({ onClose, onDone }: { onClose: () => void; onDone: () => void }) {
  const [typed, setTyped] = useState({ current: '', next: '', repeat: '' })
  const { current, next, repeat } = typed
  const hasOnePractice = useHasOnePractice()
  const change = useAction(() => window.kivo.profile.changePassword(current, next), {
    check: ['account'],
    inline: true,
    onDone,
  })
  // An empty second entry isn't called a mismatch, so no error shows before the user gets there.
  // It can't complete the form either, since it must equal a new password of at least 8
  // characters.
  const mismatch = repeat !== '' && repeat !== next
  const complete = current !== '' && next.length >= MIN_LENGTH && repeat === next

  // Makes the render function for one of the three fields. What Field passes in is spread first,
  // so the props set here win over it. Each change copies the other two texts along, as setTyped
  // replaces the whole object.
  const input = (name: keyof typeof typed) => (labelled: object) => (
    <PasswordField
      {...labelled}
      autoComplete={name === 'current' ? 'current-password' : 'new-password'}
      autoFocus={name === 'current'}
      disabled={change.busy}
      value={typed[name]}
      onChange={({ target }) => setTyped({ ...typed, [name]: target.value })}
    />
  )

  return (
    <Dialog
      title="Change password"
      width={440}
      centered
      busy={change.busy}
      error={change.error}
      action={{ label: 'Change password', busyLabel: 'Changing…', disabled: !complete, onClick: change.run }}
      onClose={onClose}
    >
      <Fields>
        <Field label="Current password">{input('current')}</Field>
        <Field label="New password" hint={TOO_SHORT} error={next !== '' && next.length < MIN_LENGTH && TOO_SHORT}>
          {input('next')}
        </Field>
        <Field label="New password again" error={mismatch && 'Doesn’t match.'}>
          {input('repeat')}
        </Field>
        <Hint>
          Your messages {hasOnePractice ? '' : 'in this practice '}stay readable. Your other devices ask for the new
          password next time.
        </Hint>
        {!hasOnePractice && <Hint>{OTHER_PRACTICES}</Hint>}
      </Fields>
    </Dialog>
  )
}
