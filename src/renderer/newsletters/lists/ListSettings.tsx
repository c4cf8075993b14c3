/*
 * Edits how a mailing list confirms new people and whom it notifies, next to a live preview of the
 * email and the confirmed page. The confirmation texts are kept as edits on top of the list's
 * record and saved by button, while the switch and the notify choice save at once. useListSettings
 * holds the edits, decides what can be saved and clears what has been. After each save the answer
 * goes to putList, and the form reads the record again from the list it is given.
 */
import { Input, Select } from 'antd'

import './listSettings.css'
import { useState } from 'react'

import { editedSince } from '#renderer/data/saving/editedSince.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { putList } from '#renderer/messages/useMailingLists.ts'
import { EmailCard } from '#renderer/practice/EmailCard.tsx'
import { usePracticeLook } from '#renderer/practice/usePracticeLook.ts'
import { SAMPLE_CLIENT } from '#shared/email/email.ts'
import { LIST_LIMITS, LIST_NOTIFY, type ListNotify, type MailingList } from '#shared/email/mailingLists.ts'
import { fillPlaceholders } from '#shared/practice/placeholders.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { BusySwitch } from '#ui/BusySwitch.tsx'
import { Field, Fields } from '#ui/Field.tsx'
import { AlertCircleIcon, CheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { listSettingsProblems, settingsOf, type ListSettings as Settings } from './listSettingsProblems.ts'
import { NOTIFY_WORDS } from './listWords.ts'

/**
 * Shared by both savers of this page. An UNKNOWN result gets its own words, because the change may
 * have gone through.
 */
const NOT_SAVED = {
  failure: 'That didn’t save. Try again.',
  codes: { UNKNOWN: 'That may not have been saved. Try again.' },
}
const NOTIFY_OPTIONS = LIST_NOTIFY.map((value) => ({ value, label: NOTIFY_WORDS[value].label }))

/** Only touched fields are edits: the others follow the record, and what is typed during a save stays. */
function useListSettings(list: MailingList) {
  // Holds just the fields that differ from the record. An empty object means that nothing is
  // unsaved.
  const [edits, setEdits] = useState<Partial<Settings>>({})
  const [saved, setSaved] = useState(false)
  const stored = settingsOf(list)
  // Edits win over the record, field by field. The form and the preview both read this, so the
  // preview follows the typing.
  const draft = { ...stored, ...edits }
  const saving = useAction((changes: Partial<Settings>) => window.kivo.mailingLists.update(list.list_id, changes), {
    ...NOT_SAVED,
    check: ['messages', 'mailingLists'],
    inline: true,
    // Drops the edits that are now saved. If 'Hello' was sent and the field still holds 'Hello',
    // the edit goes. If it became 'Hello all' during the save, it differs and stays. What was sent
    // is laid over the answer, so an edit also goes when the service returns the text in a
    // slightly different form.
    onDone: (answer, sent) => {
      putList(answer.list)
      // Works from the latest edits and not from those of the render that started the save, which
      // may be behind by now.
      setEdits((all) => editedSince(all, { ...settingsOf(answer.list), ...sent }))
      setSaved(true)
    },
  })

  // Checks the settings as they would stand after the save, since a change can be fine or not
  // depending on the fields it leaves alone.
  const isSound = (changes: Partial<Settings>) =>
    Object.keys(listSettingsProblems({ ...stored, ...changes })).length === 0
  /** The switch alone if a text can't be saved: the page would say one thing, and the service do the other. */
  function savable(changes: Partial<Settings>): Partial<Settings> | null {
    // Say the subject has a problem in the edits. Turning the switch off then sends {
    // confirm_required: false } alone. Turning it on sends the switch alone if the stored texts
    // are sound, and nothing if they aren't. Edits that don't touch the switch give null.
    if (isSound(changes)) return changes
    const { confirm_required } = changes
    return confirm_required === false || (confirm_required && isSound({ confirm_required }))
      ? { confirm_required }
      : null
  }
  // With nothing savable no request goes out, and the edits stay in the form with their problems
  // shown.
  function save(changes: Partial<Settings>) {
    const ready = savable(changes)
    if (ready) saving.run(ready)
  }
  // Compares with the record on each change, so typing 'Hi!' and then going back to a stored 'Hi'
  // leaves no edit, and the Save button goes away. The Saved note and the last error go too, as
  // they belong to an earlier state.
  function change(fields: Partial<Settings>) {
    setEdits((all) => editedSince({ ...all, ...fields }, stored))
    setSaved(false)
    saving.clear()
  }

  return {
    draft,
    problems: listSettingsProblems(draft),
    isDirty: Object.keys(edits).length > 0,
    canSave: savable(edits) !== null,
    saved,
    busy: saving.busy,
    error: saving.error,
    change,
    // Sends the edits of the current render. The button is disabled while a save is running or
    // when savable finds nothing to send.
    save: () => save(edits),
    // Without edits the draft is the record again, so nothing has to be copied back.
    discard: () => {
      setEdits({})
      saving.clear()
    },
    setRequired: (confirm_required: boolean) => {
      change({ confirm_required })
      // The new value is passed explicitly, because the edits of this render don't hold it yet:
      // change() takes effect at the next one. Text edits that are waiting go along if the whole
      // is sound.
      save({ ...edits, confirm_required })
    },
  }
}

export function ListSettings({ list }: { list: MailingList }) {
  const settings = useListSettings(list)
  const { draft, problems, change, busy, isDirty, canSave } = settings
  const { name: practice } = usePracticeLook()
  // The same names as in the hints, {first_name}, {practice} and {list}. The first name is a
  // sample one, as the preview has no real subscriber.
  const values = { first_name: SAMPLE_CLIENT.firstName, practice, list: list.name }
  // Trimmed so that a text of spaces counts as empty and the preview falls back to 'No subject' or
  // 'You’re subscribed.'
  const filled = (text: string) => fillPlaceholders(text, values).trim()

  return (
    <div className="kivo-list-settings">
      <div className="kivo-list-settings__column">
        <NotifySetting list={list} />
        <section className="kivo-card kivo-list-settings__card" aria-label="Confirmation email">
          <header>
            <h2 className="kivo-text-heading">Confirmation email</h2>
            <BusySwitch
              checked={draft.confirm_required}
              loading={busy && !isDirty}
              disabled={busy}
              aria-label="Ask people to confirm"
              onChange={settings.setRequired}
            />
          </header>
          <p className="kivo-text-quiet">
            People join once they click the link in it, so nobody can sign up someone else.
          </p>
          {draft.confirm_required ? (
            <Fields>
              <Field
                label="Subject"
                error={problems.confirm_subject}
                hint={`{practice} becomes ${practice}. Names stay out of the subject.`}
              >
                {(control) => (
                  <Input
                    {...control}
                    maxLength={LIST_LIMITS.confirm_subject}
                    value={draft.confirm_subject}
                    onChange={({ target }) => change({ confirm_subject: target.value })}
                  />
                )}
              </Field>
              <Field
                label="Message"
                error={problems.confirm_body}
                hint={`{first_name} becomes their first name, {list} ${list.name}, {practice} ${practice}. The Confirm button and an Unsubscribe link go under your message.`}
              >
                {(control) => (
                  <Input.TextArea
                    {...control}
                    autoSize={{ minRows: 3, maxRows: 10 }}
                    maxLength={LIST_LIMITS.confirm_body}
                    value={draft.confirm_body}
                    onChange={({ target }) => change({ confirm_body: target.value })}
                  />
                )}
              </Field>
              <Field
                label="After they click Confirm"
                error={problems.confirmed_message}
                hint="What the page says once they’re in. {list} and {practice} are filled in."
              >
                {(control) => (
                  <Input
                    {...control}
                    maxLength={LIST_LIMITS.confirmed_message}
                    value={draft.confirmed_message}
                    onChange={({ target }) => change({ confirmed_message: target.value })}
                  />
                )}
              </Field>
            </Fields>
          ) : (
            <p>Off: people join as soon as they send the form.</p>
          )}
          {settings.error && (
            <p className="kivo-list-settings__line" data-tone="error" role="alert">
              <AlertCircleIcon size={16} />
              {settings.error}
            </p>
          )}
          {isDirty && (draft.confirm_required || canSave) && (
            <div className="kivo-list-settings__line">
              <LinkButton disabled={busy} onClick={settings.discard}>
                Discard
              </LinkButton>
              <ActionButton look="filled" disabled={busy || !canSave} onClick={settings.save}>
                {busy ? 'Saving…' : 'Save'}
              </ActionButton>
            </div>
          )}
          {!isDirty && settings.saved && (
            <p className="kivo-list-settings__line" role="status">
              <CheckIcon size={16} />
              Saved
            </p>
          )}
        </section>
      </div>
      <section className="kivo-list-settings__column" aria-label="Preview">
        <h2 className="kivo-text-heading">Preview</h2>
        {draft.confirm_required ? (
          <>
            <div role="group" aria-label="Confirmation email preview">
              <EmailCard
                from={practice}
                subject={filled(draft.confirm_subject) || 'No subject'}
                text={filled(draft.confirm_body)}
                button="Confirm"
                foot={
                  <>
                    Didn’t ask for this? Ignore this email. <u>Unsubscribe</u>
                  </>
                }
              />
            </div>
            <div className="kivo-card" role="group" aria-label="Confirmed page preview">
              <p className="kivo-text-quiet">Confirmed page</p>
              <p>{filled(draft.confirmed_message) || 'You’re subscribed.'}</p>
            </div>
            <p className="kivo-text-quiet">
              Shown with a sample name, {SAMPLE_CLIENT.firstName}. Confirm links work for 7 days.
            </p>
          </>
        ) : (
          <p className="kivo-text-quiet">
            No email is sent while confirmation is off. Turn it on to see the email here.
          </p>
        )}
      </section>
    </div>
  )
}

/**
 * Saves apart from the confirmation card, with its own busy state and error, so neither card
 * blocks the other or shows its failure.
 */
function NotifySetting({ list }: { list: MailingList }) {
  const saving = useAction((notify: ListNotify) => window.kivo.mailingLists.update(list.list_id, { notify }), {
    ...NOT_SAVED,
    check: ['messages', 'mailingLists'],
    inline: true,
    onDone: (answer) => putList(answer.list),
  })
  // Matters only while a save is running. Its first value is just a start, as each pick sets it
  // again.
  const [wanted, setWanted] = useState(list.notify)
  // Shows the new choice during the save and the record's value otherwise. A failed save therefore
  // returns to the stored choice by itself, with the error beside it.
  const value = saving.busy ? wanted : list.notify
  return (
    <section className="kivo-card kivo-list-settings__card">
      <Field label="Notify me" announce error={saving.error} hint={NOTIFY_WORDS[value].hint}>
        {(control) => (
          <Select
            {...control}
            loading={saving.busy}
            disabled={saving.busy}
            options={NOTIFY_OPTIONS}
            value={value}
            onChange={(notify) => {
              // Picking the value that is already stored sends nothing.
              setWanted(notify)
              if (notify !== list.notify) saving.run(notify)
            }}
          />
        )}
      </Field>
    </section>
  )
}
