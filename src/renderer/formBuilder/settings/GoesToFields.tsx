/*
 * Edits who receives a form, whether they get e-mail alerts, and which other addresses get them
 * too. An edit travels as a pair: the state to show now, and a function that can redo the edit on
 * other data. Saving reads the newest form, runs that function on it, and writes the recipients
 * first and the alert addresses second. A separate action adds recipients who are missing from the
 * alert list without touching who receives the form.
 */
import { Input } from 'antd'
import { useMemo, useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { newestForm } from '#renderer/formBuilder/newestForm.ts'
import type { FormRow, InboxPerson } from '#shared/forms/forms.ts'
import { mapNewest } from '#shared/values/newest.ts'
import { andList } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { Labelled } from '#ui/Field.tsx'
import { XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SwitchField } from '#ui/panel/PanelFields.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'

import {
  alertedOf,
  alertList,
  emailProblem,
  personName,
  recipientsOf,
  withRecipients,
  type Recipients,
} from './formSettings.ts'

const NOBODY = 'Choose at least one person. Until you do, nothing changes.'

/**
 * The two halves differ when a colleague has changed the form meanwhile: shown is what the user
 * sees, and applyTo gives what is saved.
 */
interface EditedRecipients {
  shown: Recipients
  /** Repeats the edits on the service's newest recipients. */
  applyTo?: (newest: Recipients) => Recipients
}

interface GoesToFieldsProps {
  form: FormRow
  people: InboxPerson[]
  onServerChange: () => Promise<void>
}

/** Who can open what clients send, and who hears of it by e-mail. Each change is saved at once. */
export function GoesToFields({ form, people, onServerChange }: GoesToFieldsProps) {
  // Memoised so that the saver gets the same object until the form or the people change. There is
  // no applyTo, because a saved state has no edits to repeat.
  const saved = useMemo(() => ({ shown: recipientsOf(form, people) }), [form, people])
  const saver = useSaver<EditedRecipients>({
    name: 'Who the form goes to',
    key: `formRecipients/${form.form_id}`,
    saved,
    delayMs: 0,
    // Without a recipient, what clients send to a live form would reach nobody.
    problem: ({ shown }) => (shown.mode === 'selected' && shown.chosen.length === 0 ? NOBODY : null),
    failure: 'Who it goes to couldn’t be saved. Try again.',
    // A value without edits gets an applyTo that returns the service's recipients as they are.
    async save({ shown, applyTo = (theirs) => theirs }) {
      const newest = await newestForm(form.form_id)
      // Works on the form that was just read, so a recipient added elsewhere stays. If cleo is
      // added here while a colleague has added ben to ana, the result is ana, ben and cleo.
      const next = mapNewest(newest, () => applyTo(recipientsOf(newest, people)))
      // Repeated edits can leave nobody, although the problem check passed for what is shown. Say
      // ana and ben were shown and ana is removed here, while a colleague has removed ben: nobody
      // is left, so the shown choice, ben, is saved.
      const chosen = mapNewest(next, () => (next.chosen.length > 0 ? next.chosen : shown.chosen))
      // Uses the same chosen list that is written as recipients, so that the alerts match it after
      // the fallback too.
      const emails = mapNewest(next, () => alertList({ ...next, chosen }, people, newest))
      await window.kivo.forms.setRecipients(form.form_id, next.mode, chosen)
      // Waits for the recipients to be stored, so the alert addresses stay as they were if that
      // step fails.
      await window.kivo.forms.setNotifyEmails(form.form_id, emails)
      await onServerChange()
    },
  })
  const { shown, applyTo } = saver.value
  const { mode, chosen, alerts, extras } = shown
  const set = (change: Partial<Recipients>) =>
    saver.change({
      shown: { ...shown, ...change },
      // Earlier unsaved edits run first, then this one. withRecipients gets the state before the
      // change as well as the change, so that adding cleo to ana is repeated as "add cleo" and not
      // as "make the list ana and cleo".
      applyTo: (newest) => withRecipients(shown, change, applyTo?.(newest) ?? newest),
    })
  // Someone who was chosen but is no longer among the people is looked up in the form's own
  // recipients, so that their row can still show a name.
  const nameOf = (id: string) =>
    personName(people.find((one) => one.id === id) ?? form.recipients.find((one) => one.id === id))
  const others = people.filter(({ id }) => !chosen.includes(id))
  // Goes by the saved state, not by the edit on screen, because the hint and the caution speak of
  // who gets an email now.
  const { told, untold } = alertedOf(saved.shown, people, form)
  // One name gives "ana gets", two give "get". With alerts off or nobody told, the hint falls back
  // to "They get".
  const whoIsTold = alerts && told.length > 0 ? `${andList(told)} ${told.length === 1 ? 'gets' : 'get'}` : 'They get'
  const alertEveryone = useAction(
    async () => {
      const newest = await newestForm(form.form_id)
      // Takes the newest recipients and sets alerts to on, so that everyone who receives the form
      // is covered. A list of ana and the desk address becomes ana, ben and the desk address.
      const emails = mapNewest(newest, () =>
        alertList({ ...recipientsOf(newest, people), alerts: true }, people, newest),
      )
      await window.kivo.forms.setNotifyEmails(form.form_id, emails)
      await onServerChange()
    },
    { failure: 'Email alerts couldn’t be saved. Try again.', check: onServerChange },
  )

  return (
    <>
      <RadioCardGroup
        compact
        aria-label="Who it goes to"
        options={[
          { value: 'all', label: 'Everyone at the practice' },
          { value: 'selected', label: 'Only people you choose' },
        ]}
        value={mode}
        onChange={(next) => set({ mode: next })}
      />
      {mode === 'selected' && (
        <div className="kivo-form-settings__people">
          {chosen.length === 0 && <p>{NOBODY}</p>}
          {chosen.map((id) => (
            <Removable
              key={id}
              name={nameOf(id)}
              onRemove={() => set({ chosen: chosen.filter((one) => one !== id) })}
            />
          ))}
          {others.length > 0 && (
            <RowMenu
              look="link"
              label="Add a person"
              items={others.map((person) => ({
                label: `${personName(person)}${person.is_me ? ' (you)' : ''}`,
                onSelect: () => set({ chosen: [...chosen, person.id] }),
              }))}
            />
          )}
        </div>
      )}
      {form.recipient_problems > 0 && (
        <p className="kivo-form-settings__caution">
          Someone this form goes to can’t receive it now: they left the practice or haven’t set up Kivo yet.
        </p>
      )}
      <SwitchField
        label="Email alerts"
        hint={`${whoIsTold} an email when someone sends the form. It never holds the answers.`}
        checked={alerts}
        onChange={(on) => set({ alerts: on })}
      />
      {alerts && told.length > 0 && untold.length > 0 && (
        <p className="kivo-form-settings__caution">
          {andList(untold)} {untold.length === 1 ? 'gets' : 'get'} none yet.{' '}
          <LinkButton disabled={alertEveryone.busy} onClick={() => alertEveryone.run()}>
            Email them too
          </LinkButton>
        </p>
      )}
      <Labelled label="Also email" hint="For people without Kivo, such as a shared front desk address.">
        {extras.map((address) => (
          <Removable
            key={address}
            name={address}
            onRemove={() => set({ extras: extras.filter((one) => one !== address) })}
          />
        ))}
        <AddAddress extras={extras} onAdd={(address) => set({ extras: [...extras, address] })} />
      </Labelled>
      <p role="status" className="kivo-text-quiet kivo-form-settings__status">
        {saver.status === 'saving' && 'Saving…'}
        {saver.status === 'saved' && 'Saved'}
      </p>
      {saver.failure && (
        <ErrorLine>
          {saver.failure.text} <LinkButton onClick={() => void saver.flush()}>Try again</LinkButton>
        </ErrorLine>
      )}
    </>
  )
}

function Removable({ name, onRemove }: { name: string; onRemove: () => void }) {
  return (
    <div className="kivo-form-settings__person">
      <span>{name}</span>
      <ActionButton look="icon" aria-label={`Remove ${name}`} onClick={onRemove}>
        <XIcon size={14} />
      </ActionButton>
    </div>
  )
}

/**
 * Keeps the typed text and its problem to itself; the parent hears of an address only once
 * emailProblem finds nothing wrong with it.
 */
function AddAddress({ extras, onAdd }: { extras: string[]; onAdd: (address: string) => void }) {
  const [typed, setTyped] = useState('')
  const [problem, setProblem] = useState<string | null>(null)

  function add() {
    const found = emailProblem(typed, extras)
    setProblem(found)
    // A refused address stays in the field, so that it can be corrected.
    if (found) return
    onAdd(typed.trim())
    // Emptying the field also keeps a later blur from adding the same address again, since blur
    // ignores an empty field.
    setTyped('')
  }

  return (
    <form
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        add()
      }}
    >
      <div className="kivo-form-settings__person">
        <Input
          aria-label="Email address"
          type="email"
          autoComplete="off"
          maxLength={254}
          status={problem ? 'error' : ''}
          value={typed}
          onChange={({ target }) => {
            setTyped(target.value)
            // The message is about the earlier text, so it goes with the next keystroke; the check
            // runs again on adding.
            setProblem(null)
          }}
          // Every other change here is saved at once, so nobody expects to have to press "Add". Whoever only looks into
          // another window is still typing.
          onBlur={({ target }) => typed.trim() && target !== document.activeElement && add()}
        />
        <ActionButton type="submit" disabled={!typed.trim()}>
          Add
        </ActionButton>
      </div>
      <ErrorLine>{problem}</ErrorLine>
    </form>
  )
}
