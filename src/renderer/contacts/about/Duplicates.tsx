/*
 * Offers up to two other contacts that may be the same person as the open one, and merges one
 * after a second click. The first Merge link stores that contact's id, which swaps the link for a
 * warning with Cancel and the real Merge button. That button hands the other record to onMerge
 * through useAction, and success clears the stored id. Both rows share one action, so a running
 * merge disables the links in each, and its error shows once for the block.
 */
import { useMemo, useState } from 'react'

import { CONTACTS_SPINE_COPY as COPY, MERGE_FAILURES } from '#renderer/contacts/contactsCopy.ts'
import { hasPhone, possibleDuplicates } from '#renderer/contacts/list/contactRules.ts'
import { listName } from '#renderer/data/clients/directory.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'

import { AboutActions, AboutBlock, AboutSub } from './AboutBlock.tsx'

export interface DuplicatesProps {
  contact: PersonRecord
  contacts: readonly PersonRecord[]
  onMerge: (other: PersonRecord) => Promise<void>
}

/**
 * Trimming comes first, so that a dot before trailing spaces is still the last character: "J. "
 * becomes "j".
 */
const nameOf = ({ first_name }: PersonRecord) => first_name.trim().toLowerCase().replace(/\.$/, '')

/** Families share phones. One name may begin the other, so that "J." may still be Jordan, but Mark isn't Mary. */
function haveOtherNames(one: PersonRecord, other: PersonRecord): boolean {
  // "j" begins "jordan", so these two aren't told apart, while neither "mark" nor "mary" begins
  // the other. An empty first name begins every name, so it never counts as different.
  const [name, otherName] = [nameOf(one), nameOf(other)]
  return !name.startsWith(otherName) && !otherName.startsWith(name)
}

export function Duplicates({ contact, contacts, onMerge }: DuplicatesProps) {
  const duplicates = useMemo(() => possibleDuplicates(contact, contacts).slice(0, 2), [contact, contacts])
  // One id serves the whole block, so asking about one duplicate takes back the question about the
  // other.
  const [askedId, setAskedId] = useState<string | null>(null)
  const merge = useAction(onMerge, {
    check: ['contacts'],
    inline: true,
    failure: COPY.saveFailed,
    codes: MERGE_FAILURES,
    onDone: () => setAskedId(null),
  })
  // The duplicate may be gone because of what the error tells.
  if (duplicates.length === 0 && !merge.error) return null

  return (
    <AboutBlock label="Possible duplicate" error={merge.error}>
      {duplicates.map((other) => {
        // This can be the email itself, and then the row leaves the email out rather than show it
        // twice.
        const name = listName(other)
        // One shared number is enough for "same phone", even if an email matches too.
        const same = contact.phones.some((phone) => hasPhone(other, phone)) ? 'same phone' : 'same email'
        return (
          <div key={other.person_id} className="kivo-about-block__item">
            <p>
              {dots(name, other.emails[0] !== name && other.emails[0])}{' '}
              {haveOtherNames(contact, other)
                ? `has the ${same}. Merge them only if they are one person.`
                : `looks like the same person (${same}).`}
            </p>
            {askedId === other.person_id ? (
              <>
                <AboutSub>
                  Their numbers, emails, tags and note move here, and {other.first_name.trim() || 'that contact'} is
                  removed. This can’t be undone.
                </AboutSub>
                <AboutActions>
                  <LinkButton autoFocus disabled={merge.busy} onClick={() => setAskedId(null)}>
                    Cancel
                  </LinkButton>
                  <ActionButton busy={merge.busy} onClick={() => merge.run(other)}>
                    Merge
                  </ActionButton>
                </AboutActions>
              </>
            ) : (
              <AboutActions>
                <LinkButton disabled={merge.busy} onClick={() => setAskedId(other.person_id)}>
                  Merge
                </LinkButton>
              </AboutActions>
            )}
          </div>
        )
      })}
    </AboutBlock>
  )
}
