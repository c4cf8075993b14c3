/*
 * Shows the signed-in person's name in a card and a form, and saves changes to it. The name comes
 * from the shared settings snapshot; the form lays its own unsaved edits over that and reads both
 * as one. After a save, the new name is written back into the snapshot, and other pages are told
 * to refresh the session. The email, role and practice shown beside it come from the session and
 * can't be edited here.
 */
import './profileTab.css'
import { Button, Input } from 'antd'
import { useState, type FormEvent } from 'react'

import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { SessionContext } from '#shared/account/session.ts'
import { Field } from '#ui/Field.tsx'
import { MailIcon } from '#ui/icons/icons.ts'
import { StatusTag } from '#ui/StatusTag.tsx'
import { useToast } from '#ui/useToast.ts'

interface Name {
  first_name: string
  last_name: string
}

/** The signed-in person's own name. */
export function ProfileTab({ session }: { session: SessionContext }) {
  const snapshot = useSettingsSnapshot()
  return (
    <Loaded from={snapshot} what="your profile">
      {({ user }) => (
        <ProfileForm
          session={session}
          stored={user}
          onSaved={(name) => snapshot.set((now) => ({ ...now, user: { ...now.user, ...name } }))}
        />
      )}
    </Loaded>
  )
}

interface ProfileFormProps {
  session: SessionContext
  stored: Name
  /**
   * Called after a successful save with the trimmed name, so that the snapshot shows it without
   * being loaded again.
   */
  onSaved: (name: Name) => void
}

function ProfileForm({ session, stored, onSaved }: ProfileFormProps) {
  const toast = useToast()
  // Only what was typed: a later copy of the record fills the other field.
  const [edited, setEdited] = useState<Partial<Name>>({})
  // Edits come last and win. With { last_name: 'Lee' } edited, the first name still follows the
  // stored record.
  const { first_name, last_name } = { ...stored, ...edited }
  // The inputs show the untrimmed text, so that a space can be typed; the card, the check and the
  // save use the trimmed one.
  const [first, last] = [first_name.trim(), last_name.trim()]
  const full = [first, last].filter(Boolean).join(' ')
  const email = session.user_email ?? ''

  // The request reads the trimmed names of the current render. Its argument is there for onDone,
  // which needs to know which edits were sent.
  const save = useAction(
    (_sent: typeof edited) =>
      window.kivo.me.update({ first_name: first, last_name: last, display_name: `${first} ${last}`.trim() }),
    {
      check: ['account'],
      failure: 'Failed to update',
      // Edits may have gone on while the request ran, so they are compared with what was sent
      // rather than simply cleared.
      onDone(_nothing, sent) {
        setEdited((now) => editedSince(now, sent))
        onSaved({ first_name: first, last_name: last })
        tellPages('kivo-session-refresh', null)
        toast.success('Profile updated')
      },
    },
  )

  function submit(event: FormEvent) {
    event.preventDefault()
    // Tests the trimmed name, so one of spaces alone is refused too. The last name may stay empty.
    if (!first) return toast.error('First name is required')
    save.run(edited)
  }

  // Both inputs write to the same edits. Typing marks a field as edited even if its text ends up
  // as it was stored, and Save is enabled from the first edit on.
  const field = (name: keyof Name, label: string, required: boolean) => (
    <Field label={label} required={required}>
      {(control) => (
        <Input
          {...control}
          placeholder={label}
          value={name === 'first_name' ? first_name : last_name}
          onChange={({ target }) => setEdited({ ...edited, [name]: target.value })}
        />
      )}
    </Field>
  )

  // The badge takes the initials: "ada" and "byron" give "AB", "ada" alone gives "A". Without a
  // first name it falls back to the first letter of the email, even if there is a last name.
  return (
    <>
      <div className="kivo-profile-tab__card">
        <span className="kivo-profile-tab__badge" aria-hidden>
          {(first ? first.charAt(0) + last.charAt(0) : email.charAt(0)).toUpperCase()}
        </span>
        <div>
          <h2>{full || 'Set up your profile'}</h2>
          <p className="kivo-profile-tab__line">
            <MailIcon size={14} /> {email}
            <StatusTag>{session.practice_role || 'member'}</StatusTag>
          </p>
          <p className="kivo-profile-tab__line">{session.practice_display_name || session.practice_name}</p>
        </div>
      </div>
      <form className="kivo-profile-tab__form" onSubmit={submit}>
        {field('first_name', 'First name', true)}
        {field('last_name', 'Last name', false)}
        <Button type="primary" htmlType="submit" loading={save.busy} disabled={Object.keys(edited).length === 0}>
          Save
        </Button>
      </form>
    </>
  )
}
