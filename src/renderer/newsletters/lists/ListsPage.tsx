/*
 * Draws the mailing lists as a table, or the detail of one list when the path names it. The first
 * part of the path is matched against the loaded lists, and the result is picked in a fixed order:
 * lists not available, the list found, the list gone, and last the table page with its own
 * loading, error and empty states. The toolbar and the empty state open the same name dialog
 * through one flag. A newly created list is opened by navigating to its address, so the path stays
 * the one record of what is selected.
 */
import { useEffect, useState } from 'react'

import './listsPage.css'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import { LISTS_PATH, listPath, newNewsletterPath } from '#renderer/newsletters/addresses.ts'
import type { MailingList } from '#shared/email/mailingLists.ts'
import { formatCount } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { ArrowRightIcon, MailStackIcon, PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Table, TableName } from '#ui/page/Table.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useToast } from '#ui/useToast.ts'

import { ListDetail } from './ListDetail.tsx'
import { ListNameDialog } from './ListNameDialog.tsx'
import { LISTS_LATER, newCountText } from './listWords.ts'

interface ListsPageProps extends Pick<ShellProps, 'onNavigate'> {
  /** The id of a list, and what follows it. */
  subPath: string | undefined
  /** Whether newsletters can be written. */
  newsletters: boolean
}

export function ListsPage({ subPath = '', newsletters, onNavigate }: ListsPageProps) {
  // The lists are missing until they have loaded, and an error can stand beside lists that loaded
  // earlier. The two are therefore checked separately further down.
  const { available, lists, error, reload } = useMailingLists()
  const toast = useToast()
  const [creating, setCreating] = useState(false)
  // For 'l/settings' this gives 'l'. An empty path splits into one empty string, so an empty id
  // means that no list is picked.
  const [selectedId = ''] = subPath.split('/')
  // Sign-ups are counted by the service, and a colleague may have changed a list.
  useEffect(() => void reload(), [selectedId, reload])

  // This is undefined while the lists are loading as well as when no list has the id. The check
  // for a deleted list tells the two apart by asking for the lists too.
  const selected = lists?.find(({ list_id }) => list_id === selectedId)
  const create = () => setCreating(true)
  const backToLists = () => onNavigate(LISTS_PATH)

  // Compared with false itself, so a value that isn't known yet goes on to the loading state and
  // doesn't claim that lists are missing from the server.
  if (available === false) {
    return (
      <Page header={<Toolbar title="Lists" />}>
        <EmptyState
          icon={<MailStackIcon size={22} />}
          title="Not available yet"
          text="Lists aren’t on your Kivo server yet."
        />
      </Page>
    )
  }
  // The key gives another list a fresh component, so nothing typed or loaded for one list shows up
  // under the next. Moving between the parts of one list keeps the id, and with it the state.
  if (selected) return <ListDetail key={selectedId} list={selected} subPath={subPath} onNavigate={onNavigate} />
  // An unknown id counts as deleted once the lists are there. Before that, the page falls through
  // to the skeleton or the load error below.
  if (selectedId && lists) {
    return (
      <CrumbPage crumb="Lists" title="Lists" onBack={backToLists}>
        <EmptyState
          icon={<MailStackIcon size={22} />}
          title="This list was deleted"
          text="Pick another list."
          action={<ActionButton onClick={backToLists}>All lists</ActionButton>}
        />
      </CrumbPage>
    )
  }

  function body() {
    // Without lists, an error takes the whole body. With lists in hand, the same error is a line
    // above the table, so the rows stay usable.
    if (!lists) {
      if (error) return <LoadError what="lists" onRetry={reload} />
      return (
        <div className="kivo-card">
          <SkeletonList rows={3} label="Loading lists" />
        </div>
      )
    }
    // The toolbar leaves out its own button while there are no lists, which makes the one here the
    // way to the first list.
    if (lists.length === 0) {
      return (
        <EmptyState
          icon={<MailStackIcon size={22} />}
          title="No lists yet"
          text={`A list keeps the people who asked for your emails or texts, like a monthly newsletter. Add a Subscribe question to a form and signups land here. ${LISTS_LATER}`}
          action={<ActionButton onClick={create}>New list</ActionButton>}
        />
      )
    }
    return (
      <>
        {error && (
          <ErrorLine>
            {error} <LinkButton onClick={() => void reload()}>Try again</LinkButton>
          </ErrorLine>
        )}
        <ListsTable lists={lists} newsletters={newsletters} onNavigate={onNavigate} />
        <p className="kivo-text-quiet">{LISTS_LATER}</p>
      </>
    )
  }

  // The double negation turns both a missing list and a length of 0 into false. A bare 0 would be
  // drawn by React as text.
  return (
    <Page
      header={
        <Toolbar
          title="Lists"
          subtitle="People who asked for your emails or texts. A Subscribe question on a form adds them."
          actions={
            !!lists?.length && (
              <ActionButton look="filled" onClick={create}>
                <PlusIcon size={16} />
                New list
              </ActionButton>
            )
          }
        />
      }
    >
      {body()}
      {creating && (
        <ListNameDialog
          list={null}
          onClose={() => setCreating(false)}
          onSaved={(list) => {
            // The dialog is closed before the address changes, because this component can stay
            // mounted and would keep the flag. The new id then arrives as the path, and the effect
            // above reloads the lists for it.
            setCreating(false)
            toast.success('List created')
            onNavigate(listPath(list.list_id))
          }}
        />
      )}
    </Page>
  )
}

interface ListsTableProps extends Pick<ListsPageProps, 'newsletters' | 'onNavigate'> {
  lists: readonly MailingList[]
}

/**
 * A click anywhere on a row opens its list, except in the newsletter cell, which stops the click
 * from reaching the row; otherwise its button would navigate twice. The heading and the cell for
 * newsletters hang on the same flag and must change together, or the columns no longer line up.
 */
const ListsTable = ({ lists, newsletters, onNavigate }: ListsTableProps) => (
  <Table
    className="kivo-lists-page"
    label="Lists"
    columns={[
      'List',
      'Subscribed',
      'Waiting to confirm',
      'Unsubscribed',
      ...(newsletters ? [{ spoken: 'Newsletter' }] : []),
      { spoken: 'Open' },
    ]}
  >
    {lists.map((list) => {
      // The badge needs a count above zero, so a list without new people has no '0 new'. The small
      // line falls back only when the description is null or missing: an empty description is
      // shown as it is.
      const { list_id: id, counts, new_count: fresh } = list
      return (
        <tr key={id} onClick={() => onNavigate(listPath(id))}>
          <td>
            <TableName>{list.name}</TableName>
            {fresh > 0 && (
              <span
                className="kivo-lists-page__new"
                role="img"
                aria-label={`${newCountText(fresh)} since you last opened it`}
              >
                {newCountText(fresh)}
              </span>
            )}
            <small>{list.description ?? (list.confirm_required ? 'Confirmation email on' : 'No description')}</small>
          </td>
          <td>
            <strong>{formatCount(counts.subscribed)}</strong>
          </td>
          <td>{formatCount(counts.pending)}</td>
          <td>{formatCount(counts.unsubscribed)}</td>
          {newsletters && (
            <td onClick={(event) => event.stopPropagation()}>
              <LinkButton
                label={`Write a newsletter for ${list.name}`}
                onClick={() => onNavigate(newNewsletterPath([id]))}
              >
                Write a newsletter
              </LinkButton>
            </td>
          )}
          <td>
            <ArrowRightIcon size={16} />
          </td>
        </tr>
      )
    })}
  </Table>
)
