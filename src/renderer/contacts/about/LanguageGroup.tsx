/*
 * Edits a contact's preferred language, need for communication aids and opt-out from language
 * notices. The select and the checkbox save at once through one action, while the opt-out has its
 * own, so neither makes the other busy. The controls show what the contact prop holds, so a choice
 * appears once onSaved has led to an updated contact. Only the opt-out date is a local draft: null
 * means its form is closed, a string that it is open.
 */
import { Checkbox, Input, Select } from 'antd'

import { languageAccessOf, type LanguageChoice } from '#shared/clients/contactPayments.ts'
import { dayOf, formatDay, isDay } from '#shared/time/day.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { useNow } from '#ui/useNow.ts'

import { AboutActions, AboutBlock, AboutForm, AboutSave, AboutSub } from './AboutBlock.tsx'
import { languageOptions, optOutState } from './languageAccess.ts'
import { useEditor } from './useEditor.ts'
import { useSaveContactSettings, type ContactSettingsProps } from './useSaveContactSettings.ts'

export function LanguageGroup({ contact, onSaved }: ContactSettingsProps) {
  const { contactPayments } = window.kivo
  // A day string that sorts by date, which lets the form compare it with the typed day by a plain
  // >.
  const today = dayOf(useNow('day').getTime())
  const access = languageAccessOf(contact)
  // A contact without an access record counts as having no preferred language and no need for
  // aids.
  const stored: LanguageChoice = {
    preferredLanguage: access?.preferred_language ?? null,
    needsCommunicationAids: access?.needs_communication_aids ?? false,
  }
  // With the form closed, an active opt-out can only be cleared, an expired one can be cleared or
  // replaced by a new one, and without one there is just the link to opt out.
  const optOut = optOutState(access?.notices_opt_out_at ?? null, today)
  const { draft: day, setDraft: setDay, refocus, close } = useEditor<string>()

  // The change is laid over the stored choice and both values are sent: ticking the box while "es"
  // is stored sends "es" and true. Both controls are disabled meanwhile, as a second change would
  // be built on the old values and could undo the first.
  const language = useSaveContactSettings(
    (change: Partial<LanguageChoice>) => contactPayments.setLanguage(contact.person_id, { ...stored, ...change }),
    onSaved,
  )
  // A day sets the opt-out and null clears it. The form closes only after a save, so a failed one
  // leaves the typed day in place.
  const saveOptOut = useSaveContactSettings(
    (next: string | null) => contactPayments.setLanguageOptOut(contact.person_id, next),
    (saved) => {
      onSaved(saved)
      close()
    },
  )

  return (
    <AboutBlock label="Language and communication" error={language.error ?? saveOptOut.error}>
      <Select<string | null>
        aria-label="Preferred language"
        placeholder="Preferred language"
        allowClear
        showSearch={{ optionFilterProp: 'label' }}
        options={languageOptions(stored.preferredLanguage)}
        value={stored.preferredLanguage}
        disabled={language.busy}
        onChange={(tag) => language.run({ preferredLanguage: tag ?? null })}
      />
      <Checkbox
        checked={stored.needsCommunicationAids}
        disabled={language.busy}
        onChange={({ target }) => language.run({ needsCommunicationAids: target.checked })}
      >
        Needs communication aids
      </Checkbox>
      {optOut.state !== 'none' && (
        <AboutSub>
          {optOut.state === 'active'
            ? `Opted out of language notices on ${formatDay(optOut.on, 'date')}, until ${formatDay(optOut.endsOn, 'date')}.`
            : `The opt-out from ${formatDay(optOut.on, 'date')} has expired. Language notices are sent again.`}
        </AboutSub>
      )}
      {day === null ? (
        <AboutActions>
          {optOut.state !== 'active' && (
            <LinkButton autoFocus={refocus} onClick={() => setDay(today)}>
              Opt out of language notices for 12 months
            </LinkButton>
          )}
          {optOut.state !== 'none' && (
            <LinkButton disabled={saveOptOut.busy} onClick={() => saveOptOut.run(null)}>
              Clear
            </LinkButton>
          )}
        </AboutActions>
      ) : (
        <AboutForm onSubmit={() => saveOptOut.run(day)}>
          <AboutSub>The client asked to stop language notices</AboutSub>
          <Input
            autoFocus
            type="date"
            aria-label="Date the client asked"
            max={today}
            value={day}
            onChange={({ target }) => setDay(target.value)}
          />
          <AboutActions>
            <LinkButton onClick={close}>Cancel</LinkButton>
            <AboutSave disabled={!isDay(day) || day > today || saveOptOut.busy} />
          </AboutActions>
        </AboutForm>
      )}
    </AboutBlock>
  )
}
