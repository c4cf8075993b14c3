/*
 * Tells the team who a nameless contact may be, from the names given in forms. The forms, the
 * directory and the past owners are loaded apart; once the directory is there, the contact's own
 * forms are picked out, spam and blank names dropped, and the rest sorted newest first. The first
 * of them decides everything in the block: with one, it is quoted and can be opened, and without
 * one, the block offers to send a form.
 */
import { useMemo } from 'react'

import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { SendFormsButton } from '#renderer/contacts/story/SendFormsButton.tsx'
import { useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { formsOf } from '#renderer/data/clients/whoWrote.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { navigateTo, submissionPath } from '#renderer/frame/shell/navigation.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { ALL_ROWS, type FormsInboxRow } from '#shared/forms/formsInbox.ts'
import { shortWhen } from '#shared/time/day.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AboutActions, AboutBlock, AboutSub } from './AboutBlock.tsx'

/** Anybody can enter a number in a form, so the name is only shown, never taken over. */
const namedIn = (forms: readonly FormsInboxRow[]): FormsInboxRow[] =>
  forms
    .filter(({ status, name }) => status !== 'spam' && name?.trim())
    .toSorted((one, other) => other.received_at - one.received_at)

/** A couple may have filled out a form each, with one phone. */
const othersIn = ([newest, ...earlier]: readonly FormsInboxRow[]): string[] => {
  // Each earlier name is compared with the newest only, and the set then drops exact repeats.
  // After “Rosa Vega”, the names “Omar Vega” and “Omar Vega ” come out as one “Omar Vega”, since
  // both are trimmed first.
  const names = earlier.flatMap(({ name }) => (name && !mayBeSamePerson(name, newest?.name ?? '') ? name.trim() : []))
  return [...new Set(names)]
}

interface WhoIsThisProps {
  contact: PersonRecord
  nextVisitAt?: number | undefined
  now: number
}

/** For a contact without a name, who may have written already who they are. */
export function WhoIsThis({ contact, nextVisitAt, now }: WhoIsThisProps) {
  const { data: forms } = useLoad({
    key: ['contacts', 'forms'],
    load: () => window.kivo.formsInbox.list(ALL_ROWS),
    live: { subscribe: (changed) => window.kivo.formsInbox.onChange(changed), pollMs: false },
  })
  const entries = useDirectory().data?.entries
  const owners = usePastOwners()
  // Matching a form to this contact takes everyone else's record too, as a shared phone may belong
  // to several. Until the directory has loaded, no form is therefore attributed, and the block
  // shows the same prompt as for a contact without forms.
  const named = useMemo(() => {
    const everyone = entries?.map((entry) => entry.contact)
    return everyone ? namedIn(formsOf(contact, forms ?? [], everyone, owners)) : []
  }, [contact, forms, entries, owners])
  const [form] = named
  return (
    <AboutBlock label={COPY.whoTitle}>
      <AboutSub>
        {form ? COPY.whoWrote(contact, form, shortWhen(form.received_at, now), othersIn(named)) : COPY.whoText(contact)}
      </AboutSub>
      <AboutActions>
        {form ? (
          <LinkButton onClick={() => navigateTo(submissionPath(form.submission_id, form.form_id))}>
            Open the form
          </LinkButton>
        ) : (
          <SendFormsButton contact={contact} label="Send a form" nextVisitAt={nextVisitAt} />
        )}
      </AboutActions>
    </AboutBlock>
  )
}
