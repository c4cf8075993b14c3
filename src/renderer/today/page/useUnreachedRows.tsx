/*
 * Turns texts that didn't reach everybody into rows for Today, in a fixed order: group texts that
 * stopped, then absences with people left to call, then refused texts. The first two lead to the
 * page of the group text. A refused text opens a dialog here instead, in which each person has a
 * button that opens the dialer. The caller has to render both the rows and the dialog, which share
 * the opened text as state.
 */
import { useState } from 'react'

import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { audienceText, groupTitle, pausedText } from '#renderer/messages/group/groupTextWords.ts'
import { spineWhen } from '#renderer/today/day/dayModel.ts'
import type { Unreached } from '#renderer/today/useUnreached.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { BulkText } from '#shared/messages/bulkTexts.ts'
import type { UnreachedByText } from '#shared/messages/messages.ts'
import { dots, peopleCount } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { MessageGroupIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

const titleOf = ({ phones }: UnreachedByText) =>
  `${phones.length > 1 ? 'A group text' : 'A text'} didn’t reach ${peopleCount(phones.length)}`

/** A row for each text that didn't reach everybody, and the dialog from which people are called whose text was refused. */
export function useUnreachedRows(
  { names, now, zone, onNavigate }: RowContext,
  { refused, absences, paused, markRefusedDone, markAbsenceDone }: Unreached,
) {
  // Kept only to know which text was opened. What the dialog shows comes from the current list,
  // see below.
  const [opened, setOpened] = useState<UnreachedByText | null>(null)

  // Both the row and the dialog use it, so they name the same people with the same numbers. The
  // time of the text is passed along because the owner of a number depends on it.
  const peopleOf = ({ phones, created_at }: UnreachedByText) =>
    phones.map((phone) => {
      // Somebody else may have the number by now.
      const reach = names.reach(phone, created_at)
      // Without a saved name only the number is left, and trim removes the space before it.
      return { phone: reach, who: `${names.saved(phone, created_at) ?? ''} ${formatPhone(reach)}`.trim() }
    })

  // The row and its button share one action. A missing or unreadable time makes Date.parse return
  // NaN, which falls back to now. The ids carry a prefix, so that one group text can stand as
  // paused and as an absence without two equal React keys.
  function groupRow(item: BulkText, row: { id: string; title: string; subtitle: string; onDone?: () => void }) {
    const open = () => onNavigate(`/messages/group/${encodeURIComponent(item.id)}`)
    return (
      <SpineRow
        key={row.id}
        {...row}
        {...spineWhen(Date.parse(item.created_at ?? '') || now, now)}
        status="attention"
        icon={MessageGroupIcon}
        onOpen={open}
        action={<SpineAction onClick={open}>Open</SpineAction>}
      />
    )
  }

  // Looked up again on each render by the first id, because the list may have been reloaded with
  // new objects and more ids. With ids a and b, a text opened as a alone is still found. Once it
  // has left the list, nothing is found and the dialog goes away by itself.
  const current = opened && refused.find(({ ids }) => ids[0] === opened.ids[0])
  return {
    rows: [
      ...paused.map((item) =>
        groupRow(item, {
          id: `paused:${item.id}`,
          title: `A group text stopped before ${peopleCount(item.remaining)} had it`,
          subtitle: dots(groupTitle(item.moment, item.body), pausedText(item, now, zone)),
        }),
      ),
      ...absences.map(({ item, toCall }) =>
        groupRow(item, {
          id: `absence:${item.id}`,
          title: `Call ${peopleCount(toCall)}`,
          subtitle: dots(groupTitle(item.moment, item.body), audienceText(item.audience, zone)),
          // Only absences and refused texts can be ticked off. A paused text gets no onDone.
          onDone: () => markAbsenceDone(item.id),
        }),
      ),
      ...refused.map((text) => (
        <SpineRow
          key={text.ids[0]}
          id={`unreached:${text.ids.join()}`}
          {...spineWhen(text.created_at, now)}
          status="attention"
          icon={MessageGroupIcon}
          title={titleOf(text)}
          subtitle={dots(
            ...peopleOf(text).map(({ who }) => who),
            // Several texts may not have reached the same client.
            text.phones.length === 1 && `“${text.body}”`,
          )}
          onOpen={() => setOpened(text)}
          onDone={() => markRefusedDone(text)}
          action={<SpineAction onClick={() => setOpened(text)}>Call them</SpineAction>}
        />
      )),
    ],
    dialog: current && (
      <Dialog
        title={titleOf(current)}
        cancelLabel={null}
        action={{ label: 'Close', onClick: () => setOpened(null) }}
        onClose={() => setOpened(null)}
      >
        <div className="kivo-flow-stack">
          <p className="kivo-text-quiet">“{current.body}”</p>
          {peopleOf(current).map(({ phone, who }) => (
            <div key={phone} className="kivo-flow-row">
              <span className="kivo-flow-grow">{who}</span>
              <ActionButton aria-label={`Call ${who}`} onClick={() => openDialer(phone, current.line_id)}>
                Call
              </ActionButton>
            </div>
          ))}
        </div>
      </Dialog>
    ),
  }
}
