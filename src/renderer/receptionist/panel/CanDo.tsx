/*
 * Shows what the AI may do on a call as switches, and on the full page also the links it can text.
 * The rows and the page share one set of props, and passing onCanDo turns the rows into their
 * short form. Switches read the record and write through change, while the calendar and the
 * transfer options decide whether their own rows can be used. Links are edited in a modal whose
 * result comes back to save.
 */
import { useState, type ReactNode } from 'react'

import type { Load } from '#renderer/data/reading/useLoad.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { Item } from '#renderer/receptionist/ItemList.tsx'
import type { AiTransferOptions, LinkAction } from '#shared/practice/receptionist.ts'
import { Labelled } from '#ui/Field.tsx'
import { CalendarIcon, LinkIcon, PhoneCallbackIcon, PhoneTransferIcon, PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'

import { LinkModal } from './LinkModal.tsx'
import { ListCard } from './ListCard.tsx'
import type { SoundsProps } from './Sounds.tsx'
import { bookingReady, callbacksOn, linksOn, linksSummary, transferNames, transfersOn } from './summaries.ts'
import { ToggleRow } from './ToggleRow.tsx'
import { transferOf } from './transfer.ts'

export interface CanDoProps extends SoundsProps {
  /** Whether the line can text. */
  canText: boolean
  /**
   * Undefined data counts as still loading unless failed is set; bookingReady judges data that has
   * arrived.
   */
  calendar: Pick<Load<unknown>, 'data' | 'failed' | 'reload'>
  /**
   * Null data is a finished load without options and gets its own words; undefined is a load that
   * is still running.
   */
  options: Pick<Load<AiTransferOptions | null>, 'data' | 'failed' | 'reload'>
  onTransfer: () => void
}

interface CanDoRowsProps extends CanDoProps {
  /** The short form, with the way to the page about it. */
  onCanDo?: () => void
}

const NotLoaded = ({ reload }: { reload: () => Promise<void> }) => (
  <>
    Couldn’t load. <LinkButton onClick={() => void reload()}>Try again</LinkButton>
  </>
)

/** What the AI may do for a caller besides answering questions. */
export function CanDoRows({ record, admin, change, canText, calendar, options, onTransfer, onCanDo }: CanDoRowsProps) {
  // In the short form the icons and the booking link are left out, and the links row gains the
  // button that leads to the page.
  const isShort = !!onCanDo
  // The booking switch needs this as well as the record: with booking_enabled unset it shows on
  // once the calendar is ready, and off until then.
  const canBook = bookingReady(calendar.data)
  const icon = (shown: ReactNode) => !isShort && shown
  const hasLinks = !!record.actions?.length

  // Turning transfers on with no targets writes nothing and opens the transfer page, where someone
  // can be added. Otherwise the whole transfer object is sent with enabled replaced, so the
  // targets and other settings travel with it.
  function setTransfer(enabled: boolean) {
    const transfer = transferOf(record)
    if (enabled && transfer.targets.length === 0) return onTransfer()
    change({ transfer: { ...transfer, enabled } })
  }

  function bookingSub(): ReactNode {
    // Tested before missing data, because a failed load may have no data either and the row would
    // then say it is loading for good.
    if (calendar.failed) return <NotLoaded reload={calendar.reload} />
    if (calendar.data === undefined) return 'Loading…'
    return canBook
      ? `Offers open times from your booking page${canText ? ' and texts a confirmation' : ''}`
      : 'Set up your booking page first'
  }

  function transferLinks(): ReactNode {
    // Options that are there win over a failed flag, and someone who isn't an admin gets this link
    // too, since the page can be read by them. Without options, only an admin sees the retry or
    // the server note, and nobody sees anything while the load runs.
    if (options.data) return <LinkButton onClick={onTransfer}>Choose who</LinkButton>
    if (!admin || (options.data === undefined && !options.failed)) return null
    return <p>{options.failed ? <NotLoaded reload={options.reload} /> : 'Needs a newer Kivo server'}</p>
  }

  return (
    <>
      <ToggleRow
        icon={icon(<CalendarIcon size={18} />)}
        title="Book appointments"
        sub={bookingSub()}
        links={!isShort && <LinkButton onClick={() => navigateTo('/schedule')}>Booking settings</LinkButton>}
        checked={canBook && record.booking_enabled !== false}
        disabled={!admin || !canBook}
        onChange={(booking_enabled) => change({ booking_enabled })}
      />
      <ToggleRow
        icon={icon(<LinkIcon size={18} />)}
        title={isShort ? 'Text helpful links' : 'Text links'}
        sub={
          !canText
            ? 'Texting isn’t on for this line yet, so no link goes out'
            : isShort
              ? linksSummary(record)
              : 'Sends a link by text when it would help the caller'
        }
        links={onCanDo && <LinkButton onClick={onCanDo}>{hasLinks ? 'Edit links' : 'Add a link'}</LinkButton>}
        checked={linksOn(record)}
        disabled={!admin || !hasLinks}
        onChange={(links_enabled) => change({ links_enabled })}
      />
      <ToggleRow
        icon={icon(<PhoneCallbackIcon size={18} />)}
        title="Take callback requests"
        sub="Asks for the caller’s number and a good time to call back, never what it’s about"
        checked={callbacksOn(record)}
        disabled={!admin}
        onChange={(callbacks_enabled) => change({ callbacks_enabled })}
      />
      <ToggleRow
        icon={icon(<PhoneTransferIcon size={18} />)}
        title="Transfer to a person"
        sub={
          isShort
            ? 'The AI briefs them first. If they can’t take it, the caller comes back to the AI.'
            : transferNames(record, options.data)
        }
        links={transferLinks()}
        checked={transfersOn(record)}
        disabled={!admin || !options.data}
        onChange={setTransfer}
      />
    </>
  )
}

export function CanDoPage(props: CanDoProps) {
  const { record, admin, change } = props
  // Null keeps the modal closed, 'new' opens it empty and a link opens it filled in.
  const [editing, setEditing] = useState<LinkAction | 'new' | null>(null)
  const links = record.actions ?? []

  // Replaces the link with the same id in place, or appends it when no id matches: with a and b
  // stored, saving b keeps two links and saving c gives a, b, c. A save also turns link texting
  // on, even if it was off.
  function save(link: LinkAction) {
    const isKnown = links.some(({ id }) => id === link.id)
    const actions = isKnown ? links.map((one) => (one.id === link.id ? link : one)) : [...links, link]
    change({ actions, links_enabled: true })
    setEditing(null)
  }

  return (
    <>
      <CanDoRows {...props} />
      <Labelled label="Links it can text">
        <ListCard
          empty="No links yet. Add directions, your booking page or a form."
          action={admin && { label: 'Add a link', icon: <PlusIcon size={16} />, onClick: () => setEditing('new') }}
        >
          {links.map((link) => (
            <Item
              key={link.id}
              title={link.name}
              menu={
                admin && (
                  <RowMenu
                    label={`More for ${link.name}`}
                    items={[
                      { label: 'Change', onSelect: () => setEditing(link) },
                      {
                        label: 'Remove',
                        danger: true,
                        // Removing the last link leaves an empty array and doesn't touch
                        // links_enabled; the switch is then disabled because hasLinks is false.
                        onSelect: () => change({ actions: links.filter(({ id }) => id !== link.id) }),
                      },
                    ]}
                  />
                )
              }
            >
              {link.description}
            </Item>
          ))}
        </ListCard>
      </Labelled>
      {editing && <LinkModal link={editing} onCancel={() => setEditing(null)} onSave={save} />}
    </>
  )
}
