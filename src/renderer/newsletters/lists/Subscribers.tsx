/*
 * Shows the people on one mailing list, with a search, a status filter and a menu on each row for
 * unsubscribing or removing. The search and the filter go to useMembers, which loads the pages and
 * lays local changes over them. Picking a menu item stores a pending action, and that opens a
 * dialog to confirm it. Success changes the row in place and reloads the lists for their counts,
 * while a refused call reads the first page again.
 */
import { Select } from 'antd'

import './subscribers.css'
import { useRef, useState } from 'react'

import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { reloadMailingLists } from '#renderer/messages/useMailingLists.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { LIST_LIMITS, MEMBER_STATUSES, type MailingList, type MailingListMember } from '#shared/email/mailingLists.ts'
import { formatDate } from '#shared/time/day.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { errText } from '#ui/errText.ts'
import { MailStackIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { ListRows } from '#ui/list/ListRows.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Table } from '#ui/page/Table.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { SearchField } from '#ui/SearchField.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useToast } from '#ui/useToast.ts'

import { STATUS_WORDS } from './listWords.ts'
import { useMembers, type StatusFilter } from './useMembers.ts'

/**
 * The wait after the last keystroke, in milliseconds, so a word typed quickly makes one search and
 * not one for every letter.
 */
const SEARCH_PAUSE_MS = 300
/**
 * The value 'all' is no member status; useMembers sends it as null. The other labels come from the
 * same words as the status column, so filter and rows agree.
 */
const FILTERS = [
  { value: 'all', label: 'Everyone' },
  ...MEMBER_STATUSES.map((value) => ({ value, label: STATUS_WORDS[value] })),
] as const

/**
 * A phone number that can't be formatted is shown as it was stored. A missing contact ends as an
 * empty string, because the result is also put into the label of the row menu.
 */
const contactOf = ({ channel, email, phone }: MailingListMember): string =>
  (channel === 'phone' ? formatPhone(phone) || phone : email) ?? ''
/**
 * No date gives an empty string, not null, which is why the Joined column falls back to its dash
 * with || and not with ??.
 */
const dateOf = (iso: string | null): string => (iso ? formatDate(Date.parse(iso), 'date') : '')

type ActionKind = 'unsubscribe' | 'remove'
/**
 * The member is the row as it stood when the menu was used, and onDone builds the changed row from
 * that copy.
 */
interface MemberAction {
  kind: ActionKind
  member: MailingListMember
}

export function Subscribers({ list }: { list: MailingList }) {
  const { list_id: listId, name } = list
  const toast = useToast()
  const [typed, setTyped] = useState('')
  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<StatusFilter>('all')
  const [action, setAction] = useState<MemberAction | null>(null)
  // The id of the waiting timer. A ref keeps it across renders without causing one, and clearing
  // the initial 0 does nothing.
  const pause = useRef(0)
  const shown = useMembers(listId, filter, search)
  const { first, members } = shown

  // The field follows every keystroke, while the search waits for a pause. Typing 'an' and then
  // 'ann ' 100 ms later drops the first timer, and 300 ms after the second change the search
  // becomes 'ann'. An emptied field skips the wait, so the full list comes back at once.
  function type(text: string) {
    setTyped(text)
    window.clearTimeout(pause.current)
    if (text) pause.current = window.setTimeout(() => setSearch(text.trim()), SEARCH_PAUSE_MS)
    else setSearch('')
  }
  // Goes through type and not straight to setSearch, because a timer that is still waiting has to
  // be cancelled. Otherwise it would bring the old text back after the clearing.
  function clearSearch() {
    type('')
    setFilter('all')
  }
  function onDone({ kind, member }: MemberAction) {
    // Decides whether the row goes or stays. A removed person always goes. An unsubscribed one
    // goes when the filter shows subscribed or pending people, as they no longer match it, but
    // stays under 'all' with the new status.
    const leaves = kind === 'remove' || filter === 'subscribed' || filter === 'pending'
    const unsubscribed_at = new Date().toISOString()
    // The changed copy covers the loaded row until the first page is next read, so the time from
    // this computer's clock is a stand-by for the stored one.
    shown.change(member.member_id, leaves ? null : { ...member, status: 'unsubscribed', unsubscribed_at })
    toast.success(kind === 'remove' ? 'Removed' : 'Unsubscribed')
    setAction(null)
    // For the counts.
    void reloadMailingLists()
  }

  function body() {
    // Members are undefined until a first page is there. Once rows are in hand, a failed reload no
    // longer replaces them with the error.
    if (!members) {
      if (first.failed)
        return (
          <LoadError
            what="subscribers"
            title={errText(first.error, 'Subscribers couldn’t be loaded.')}
            text=""
            onRetry={first.reload}
          />
        )
      return (
        <div className="kivo-card">
          <SkeletonList rows={4} label="Loading subscribers" />
        </div>
      )
    }
    const icon = <MailStackIcon size={22} />
    // No rows alone doesn't mean an empty list. If everyone loaded so far was taken out here while
    // another page remains, the table and its 'Show more' button have to stay.
    if (members.length === 0 && !shown.hasMore) {
      // With a filter or a search in force, no rows means only that nobody matches, so the way out
      // is to clear both. Without them the list itself is empty.
      return filter !== 'all' || search ? (
        <EmptyState
          icon={icon}
          title="No one matches"
          text="Try another email, phone or status."
          action={<ActionButton onClick={clearSearch}>Clear search</ActionButton>}
        />
      ) : (
        <EmptyState
          icon={icon}
          title="No subscribers yet"
          text="Add a Subscribe question to a form in My forms. People who sign up show up here."
        />
      )
    }
    return (
      <>
        <ListRows>
          <Table
            className="kivo-subscribers"
            label={`Subscribers of ${name}`}
            columns={['Contact', 'First name', 'Status', 'Joined', 'From', { spoken: 'Actions' }]}
          >
            {members.map((member) => (
              <MemberRow key={member.member_id} member={member} isNew={shown.isNew(member)} onAction={setAction} />
            ))}
          </Table>
        </ListRows>
        {shown.hasMore && (
          <div>
            <LinkButton disabled={shown.showMore.busy} onClick={shown.showMore.run}>
              {shown.showMore.busy ? 'Loading…' : 'Show more'}
            </LinkButton>
          </div>
        )}
      </>
    )
  }

  // The options are copied because FILTERS is a readonly tuple and the Select takes a mutable
  // array. The dialog is mounted only while an action is pending, so its busy state and error
  // don't carry over to the next one.
  return (
    <>
      <search className="kivo-subscribers__search">
        <SearchField label="Search email or phone" maxLength={LIST_LIMITS.search} value={typed} onChange={type} />
        <Select aria-label="Status" options={[...FILTERS]} value={filter} onChange={setFilter} />
      </search>
      <StaleNote from={first} what="subscribers" />
      {body()}
      {action && (
        <MemberActionDialog
          action={action}
          list={list}
          onClose={() => setAction(null)}
          onDone={() => onDone(action)}
          onFailed={() => void first.reload()}
        />
      )}
    </>
  )
}

interface MemberRowProps {
  member: MailingListMember
  isNew: boolean
  onAction: (action: MemberAction) => void
}

/**
 * A member without a status gets a dash and can still be unsubscribed, since the menu item is held
 * back for 'unsubscribed' alone.
 */
function MemberRow({ member, isNew, onAction }: MemberRowProps) {
  // The form's id and name are looked at separately: a name is shown as it is, an id without a
  // name reads 'A deleted form', and neither gives a dash.
  const { status, channel, confirmed_at: confirmed, source_form_id: formId } = member
  const contact = contactOf(member)
  return (
    <tr data-left={status === 'unsubscribed'}>
      <td>
        {contact}
        <small>
          {channel === 'phone' ? 'Text' : 'Email'}
          {isNew && (
            <span className="kivo-subscribers__new" title="Joined since you last opened this list">
              New
            </span>
          )}
        </small>
      </td>
      <td>{member.first_name ?? '—'}</td>
      <td>{status ? STATUS_WORDS[status] : '—'}</td>
      <td title={confirmed ? `Confirmed ${dateOf(confirmed)}` : undefined}>{dateOf(member.joined_at) || '—'}</td>
      <td>{member.source_form_name ?? (formId ? 'A deleted form' : '—')}</td>
      <td>
        <RowMenu
          label={`Actions for ${contact}`}
          items={[
            status !== 'unsubscribed' && {
              label: 'Unsubscribe',
              onSelect: () => onAction({ kind: 'unsubscribe', member }),
            },
            { label: 'Remove', danger: true, onSelect: () => onAction({ kind: 'remove', member }) },
          ]}
        />
      </td>
    </tr>
  )
}

interface MemberActionDialogProps {
  action: MemberAction
  list: MailingList
  onClose: () => void
  onDone: () => void
  /** It may have gone through all the same. */
  onFailed: () => void
}

/**
 * Both kinds share one action, and the kind picks the call and the wording. The dialog doesn't
 * close itself on success: the parent's onDone clears the pending action, which unmounts it.
 */
function MemberActionDialog({ action: { kind, member }, list, onClose, onDone, onFailed }: MemberActionDialogProps) {
  const { list_id: listId, name } = list
  const { mailingLists } = window.kivo
  const run = useAction(
    async () => {
      const answer = await (kind === 'remove'
        ? mailingLists.removeMember(listId, member.member_id)
        : mailingLists.unsubscribeMember(listId, member.member_id))
      // A refusal has the first page read again, which also drops local changes, so the table
      // shows what is stored. The answer is still returned, so that useAction gets to see it.
      if (!answer.ok) onFailed()
      return answer
    },
    { check: null, inline: true, onDone },
  )
  const contact = <strong>{contactOf(member)}</strong>
  return kind === 'remove' ? (
    <Dialog
      title="Remove this subscriber?"
      busy={run.busy}
      error={run.error}
      action={{ label: 'Remove', busyLabel: 'Removing…', danger: true, onClick: run.run }}
      onClose={onClose}
    >
      {contact} is taken off {name} and their record is deleted. They can subscribe again from a form.
    </Dialog>
  ) : (
    <Dialog
      title="Unsubscribe this person?"
      busy={run.busy}
      error={run.error}
      action={{ label: 'Unsubscribe', busyLabel: 'Unsubscribing…', onClick: run.run }}
      onClose={onClose}
    >
      {contact} stays on the list as Unsubscribed and gets nothing more from it. Only they can subscribe again.
    </Dialog>
  )
}
