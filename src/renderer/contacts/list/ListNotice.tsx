/*
 * Chooses what to draw when there are no rows to show: a skeleton, an error, a note about the key
 * or an empty state. The type leaves out 'list', so the caller has to deal with that state before
 * it gets here. The error, empty and no-match notices also get a callback that offers a way out.
 */
import { CONTACTS_SPINE_COPY as COPY } from '#renderer/contacts/contactsCopy.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ContactsIcon, KeyIcon, SearchIcon } from '#ui/icons/icons.ts'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { KeyOnItsWay } from '#ui/states/KeyOnItsWay.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import type { ListState } from './useContactList.ts'

export interface ListNoticeProps {
  state: Exclude<ListState, 'list'>
  onNew: () => void
  onRetry: () => unknown
  onShowEveryone: () => void
}

/** What stands in place of the list. */
export function ListNotice({ state, onNew, onRetry, onShowEveryone }: ListNoticeProps) {
  // There is no default, so a state added to ListState needs its own case here, or nothing is
  // drawn for it.
  switch (state) {
    case 'loading':
      return <SkeletonList label={COPY.loading} />
    case 'error':
      return <LoadError what="contacts" title={COPY.errorTitle} text={COPY.errorText} onRetry={onRetry} />
    case 'locked':
      return <EmptyState icon={<KeyIcon size={22} />} title={COPY.locked} text={COPY.lockedText} />
    case 'waiting':
      return <KeyOnItsWay what="contacts" title={COPY.waiting} text={COPY.waitingText} />
    case 'empty':
      return (
        <EmptyState
          icon={<ContactsIcon size={22} />}
          title={COPY.empty}
          text={COPY.emptyText}
          action={<ActionButton onClick={onNew}>{COPY.newContact}</ActionButton>}
        />
      )
    // Unlike in 'empty', there are contacts and the filter hides them, so the way out is to drop
    // the filter, not to add somebody.
    case 'nomatch':
      return (
        <EmptyState
          icon={<SearchIcon size={22} />}
          title={COPY.noMatch}
          text={COPY.noMatchText}
          action={<ActionButton onClick={onShowEveryone}>Show everyone</ActionButton>}
        />
      )
  }
}
