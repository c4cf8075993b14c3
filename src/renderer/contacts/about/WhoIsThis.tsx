import { useMemo } from 'react'

import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { SendFormsButton } from '#renderer/contacts/story/SendFormsButton.tsx'
import { useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { formsOf } from '#renderer/data/clients/whoWrote.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { navigateTo, submissionPath } from '#renderer/frame/shell/navigation.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { ALL_ROWS, type FormsInboxRow } from '#shared/forms/formsInbox.ts'
import { shortWhen } from '#shared/time/day.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AboutActions, AboutBlock, AboutSub } from './AboutBlock.tsx'

/** Anybody can enter a number in a form, so the name is only shown, never taken over. */
const newestOf = (forms: readonly FormsInboxRow[]): FormsInboxRow | undefined =>
  forms
    .filter(({ status, name }) => status !== 'spam' && name?.trim())
    .toSorted((one, other) => other.received_at - one.received_at)[0]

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
  const form = useMemo(() => {
    const everyone = entries?.map((entry) => entry.contact)
    return everyone && newestOf(formsOf(contact, forms ?? [], everyone, owners))
  }, [contact, forms, entries, owners])
  return (
    <AboutBlock label={COPY.whoTitle}>
      <AboutSub>
        {form ? COPY.whoWrote(contact, form, shortWhen(form.received_at, now)) : COPY.whoText(contact)}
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
