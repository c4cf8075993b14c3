import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { hasPhone } from '#renderer/contacts/list/contactRules.ts'
import { SendFormsButton } from '#renderer/contacts/story/SendFormsButton.tsx'
import { useLoad } from '#renderer/data/useLoad.ts'
import { navigateTo, submissionPath } from '#renderer/frame/shell/navigation.ts'
import type { PersonRecord } from '#shared/contacts.ts'
import { shortWhen } from '#shared/day.ts'
import type { FormsInboxRow } from '#shared/formsInbox.ts'
import { sameEmail } from '#shared/sameEmail.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AboutActions, AboutBlock, AboutSub } from './AboutBlock.tsx'

/** Anybody can enter a number in a form, so the name is only shown, never taken over. */
function newestFormOf(contact: PersonRecord, forms: readonly FormsInboxRow[]): FormsInboxRow | undefined {
  return forms
    .filter(
      ({ status, name, phone, email }) =>
        status !== 'spam' &&
        name?.trim() &&
        ((phone && hasPhone(contact, phone)) || contact.emails.some((own) => sameEmail(own, email))),
    )
    .toSorted((one, other) => other.received_at - one.received_at)[0]
}

interface WhoIsThisProps {
  contact: PersonRecord
  nextVisitAt?: number | undefined
  now: number
}

/** For a contact without a name, who may have written already who they are. */
export function WhoIsThis({ contact, nextVisitAt, now }: WhoIsThisProps) {
  const { data: forms = [] } = useLoad({
    key: ['contacts', 'forms'],
    load: () => window.kivo.formsInbox.list(),
    live: { subscribe: (changed) => window.kivo.formsInbox.onChange(changed), pollMs: false },
  })
  const form = newestFormOf(contact, forms)
  return (
    <AboutBlock label={COPY.whoTitle}>
      <AboutSub>
        {form ? COPY.whoWrote(contact, form, shortWhen(form.received_at, now)) : COPY.whoText(contact)}
      </AboutSub>
      <AboutActions>
        {form ? (
          <LinkButton onClick={() => navigateTo(submissionPath(form.submission_id))}>Open the form</LinkButton>
        ) : (
          <SendFormsButton contact={contact} label="Send a form" nextVisitAt={nextVisitAt} />
        )}
      </AboutActions>
    </AboutBlock>
  )
}
