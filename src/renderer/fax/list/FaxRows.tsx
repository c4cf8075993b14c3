/*
 * Turns the faxes that the page model shows into a time spine with day headings, one row for each
 * fax. Opening a row navigates to its address, and marking it done or sending it again goes back
 * through the model. Below the spine come notes on the search and the button for older faxes.
 * FaxSpine knows only days and order and leaves the row to its caller.
 */
import './faxList.css'
import type { ReactNode } from 'react'

import { ShowOlder } from '#renderer/data/reading/ShowOlder.tsx'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { faxLook, faxNumberName, isFailedSend } from '#renderer/fax/model/faxRules.ts'
import { faxClock, faxDay, faxRowSubtitle } from '#renderer/fax/model/faxWords.ts'
import { loadOlderFaxes } from '#renderer/fax/model/useFaxes.ts'
import { faxRoute, type FaxRecord } from '#shared/practice/fax.ts'
import { FaxIcon } from '#ui/icons/icons.ts'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineDay } from '#ui/spine/SpineDay.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'

import type { FaxTab } from './faxPath.ts'
import type { FaxesPageModel } from './useFaxesPage.ts'

/**
 * The child is a function that draws one row. It should return a keyed element, since the rows
 * land in one flat array with the headings.
 */
interface FaxSpineProps {
  label: string
  /** Newest first. */
  faxes: readonly FaxRecord[]
  now: number
  children: (fax: FaxRecord) => ReactNode
}

/** Faxes under the headings of their days. */
export function FaxSpine({ label, faxes, now, children: rowOf }: FaxSpineProps) {
  // A heading is set wherever the day differs from that of the fax before. Days A, A, B give
  // headings above the first and third fax; the first is compared with undefined. Out of order, as
  // in A, B, A, day A would get two headings.
  const days = faxes.map(({ createdAt }) => faxDay(createdAt, now))
  return (
    <TimeSpine aria-label={label}>
      {faxes.flatMap((fax, index) => [
        days[index] !== days[index - 1] && <SpineDay key={`day ${fax.id}`} label={days[index] ?? ''} />,
        rowOf(fax),
      ])}
    </TimeSpine>
  )
}

export function FaxRows({ page, tab, selected }: { page: FaxesPageModel; tab: FaxTab; selected: string | undefined }) {
  const { numbers, released } = page.own

  function rowOf(fax: FaxRecord) {
    const { status, checkable } = faxLook(fax)
    const title = page.titleOf(fax)
    // Which of the practice's numbers a fax used is worth a mention only when there are several;
    // with one, the subtitle leaves it out.
    const ours = numbers.length > 1 ? faxNumberName(fax.faxNumberId, numbers, released) : null
    const subtitle = faxRowSubtitle(fax, page.clientNameOf(fax), ours)
    // The key holds the done mark, so a row whose mark changes is mounted anew and keeps no state
    // from before. An unselected fax with no status is drawn as a "visit", any other as a "task".
    return (
      <SpineRow
        key={`${fax.id} ${fax.done}`}
        id={fax.id}
        {...faxClock(fax)}
        status={status}
        kind={status === 'none' && fax.id !== selected ? 'visit' : 'task'}
        title={
          <span className="kivo-fax-list__title">
            <PhoneDigits>{title}</PhoneDigits>
          </span>
        }
        subtitle={subtitle}
        icon={FaxIcon}
        action={
          isFailedSend(fax) && (
            <SpineAction disabled={page.sendAgain.busy} onClick={() => page.sendAgain.run(fax, false)}>
              {FAX_COPY.sendAgain}
            </SpineAction>
          )
        }
        onDone={checkable ? () => page.saveDone(fax, true) : undefined}
        doneLabel={FAX_COPY.doneToast}
        onOpen={() => page.onNavigate(faxRoute(fax))}
        openLabel={`${title}, ${subtitle}`}
        selected={fax.id === selected}
      />
    )
  }

  // The button for older faxes hides while a search reads them by itself. It returns when that
  // reading stops with a cursor left, as after a failure, so the user can go on by hand.
  return (
    <>
      <FaxSpine
        label={`${tab === 'sent' ? FAX_COPY.sent : FAX_COPY.received} faxes, newest first`}
        faxes={page.shown}
        now={page.now}
      >
        {rowOf}
      </FaxSpine>
      {page.isSearching && <p className="kivo-fax-list__note">{FAX_COPY.searching}</p>}
      {page.isSearchCut && <p className="kivo-fax-list__note">{FAX_COPY.searchCut}</p>}
      {page.faxes.nextCursor && !page.isSearching && <ShowOlder what="faxes" load={loadOlderFaxes} />}
    </>
  )
}
