/*
 * Shows one mailing list with its counts, its actions and two tabs, subscribers and settings. The
 * open tab comes from the address and not from state, so switching tabs is a navigation. Renaming
 * and deleting open dialogs over the page, and a deletion ends by leaving for the overview of
 * lists. Texting and exporting start from the header and depend on the list's counts.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { openGroupText } from '#renderer/messages/group/openGroupText.ts'
import { useBulkAvailable } from '#renderer/messages/group/useGroupTexts.ts'
import { dropList } from '#renderer/messages/useMailingLists.ts'
import { LISTS_PATH, listPath } from '#renderer/newsletters/addresses.ts'
import type { MailingList } from '#shared/email/mailingLists.ts'
import { dots, formatCount } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { DownloadIcon, MessagesIcon } from '#ui/icons/icons.ts'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { useToast } from '#ui/useToast.ts'

import { DeleteListDialog } from './DeleteListDialog.tsx'
import { ListNameDialog } from './ListNameDialog.tsx'
import { ListSettings } from './ListSettings.tsx'
import { peopleOn } from './listWords.ts'
import { Subscribers } from './Subscribers.tsx'

/**
 * The const assertion keeps the values as the literals 'subscribers' and 'settings', so the tab
 * and the control's choice are checked against them.
 */
const TABS = [
  { value: 'subscribers', label: 'Subscribers' },
  { value: 'settings', label: 'Settings' },
] as const

interface ListDetailProps extends Pick<ShellProps, 'onNavigate'> {
  list: MailingList
  /**
   * The part of the address that starts with the list's id, without a leading slash: the tab is
   * read from its second segment.
   */
  subPath: string
}

export function ListDetail({ list, subPath, onNavigate }: ListDetailProps) {
  const toast = useToast()
  // Compared with true, so any other answer, such as one that isn't known yet, leaves the texting
  // button out.
  const canText = useBulkAvailable() === true
  // One state for both dialogs, so that they can't be open together.
  const [dialog, setDialog] = useState<'rename' | 'delete' | null>(null)
  const { list_id: id, name, counts } = list
  // For example 'abc/settings' opens the settings. 'abc' has no second segment and 'abc/other' an
  // unknown one, and both open the subscribers.
  const tab = subPath.split('/')[1] === 'settings' ? 'settings' : 'subscribers'
  // Serves cancelling and a finished rename alike. The rename needs nothing more here, as
  // ListNameDialog has already put the saved list in place.
  const close = () => setDialog(null)

  const exporting = useAction(() => window.kivo.mailingLists.exportCsv(id), {
    failure: 'The export didn’t work. Try again.',
    codes: { UNKNOWN: 'The export didn’t work. Try again.' },
    // An export can succeed without a file being saved. The message, with its warning about
    // personal details, shows only if one was.
    onDone: ({ saved }) =>
      saved && toast.success('Exported. The file holds personal details, so keep it somewhere safe.'),
  })

  // The subtitle leaves out the pending and unsubscribed counts when they are zero, but it shows
  // the subscribed count even then. Export looks at peopleOn(list) while texting looks at the
  // subscribed count, so the two buttons can be disabled separately.
  return (
    <CrumbPage
      crumb="Lists"
      title={name}
      subtitle={dots(
        list.description ?? 'No description.',
        `${formatCount(counts.subscribed)} subscribed`,
        counts.pending > 0 && `${formatCount(counts.pending)} waiting to confirm`,
        counts.unsubscribed > 0 && `${formatCount(counts.unsubscribed)} unsubscribed`,
      )}
      onBack={() => onNavigate(LISTS_PATH)}
      actions={
        <>
          {canText && (
            <ActionButton
              disabled={counts.subscribed === 0}
              title={counts.subscribed === 0 ? 'No subscribers yet' : undefined}
              onClick={() => openGroupText({ moment: 'practice_update', audience: { kind: 'list', list_id: id } })}
            >
              <MessagesIcon size={16} />
              Text subscribers
            </ActionButton>
          )}
          <ActionButton
            disabled={exporting.busy || peopleOn(list) === 0}
            title={peopleOn(list) === 0 ? 'No subscribers to export yet' : undefined}
            onClick={exporting.run}
          >
            <DownloadIcon size={16} />
            {exporting.busy ? 'Exporting…' : 'Export CSV'}
          </ActionButton>
          <RowMenu
            label={`More for ${name}`}
            items={[
              { label: 'Rename', onSelect: () => setDialog('rename') },
              'divider',
              { label: 'Delete list', danger: true, onSelect: () => setDialog('delete') },
            ]}
          />
        </>
      }
    >
      <div>
        <SegmentedControl
          aria-label="Show"
          options={TABS}
          value={tab}
          onChange={(next) => onNavigate(next === 'settings' ? `${listPath(id)}/settings` : listPath(id))}
        />
      </div>
      {tab === 'settings' ? <ListSettings list={list} /> : <Subscribers list={list} />}
      {dialog === 'rename' && <ListNameDialog list={list} onClose={close} onSaved={close} />}
      {dialog === 'delete' && (
        <DeleteListDialog
          list={list}
          onClose={close}
          onDeleted={() => {
            // The dialog closes and the list is dropped before the navigation, so the overview is
            // asked for once the deletion has been taken in on this side.
            close()
            dropList(id)
            toast.success('List deleted')
            onNavigate(LISTS_PATH)
          }}
        />
      )}
    </CrumbPage>
  )
}
