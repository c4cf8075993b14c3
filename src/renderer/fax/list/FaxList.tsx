/*
 * Draws the list side of the Faxes page: a heading with its main action, the tabs, a search field,
 * and a body with either faxes or fax contacts. The faxes, the numbers and the fax search come
 * from the page model, while the tab and the selected id are props. Picking a tab or a row
 * therefore changes no state here but calls onNavigate with a new address. Which controls and
 * which body appear follows from the page state together with the tab.
 */
import { useId, useState } from 'react'

import './faxList.css'
import { Loaded, StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { CopyButton } from '#renderer/data/saving/CopyButton.tsx'
import { FAX_COPY } from '#renderer/fax/model/faxCopy.ts'
import { lastFaxWith, newFaxCount, searchFaxContacts } from '#renderer/fax/model/faxRules.ts'
import { faxContactSub, lastFaxWhen } from '#renderer/fax/model/faxWords.ts'
import { refusalText } from '#renderer/fax/model/refusalText.ts'
import { openSendFax } from '#renderer/fax/send/openSendFax.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { FaxNumber } from '#shared/practice/fax.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { FaxIcon, PlusIcon, SearchIcon, SendIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { ListRows } from '#ui/list/ListRows.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { ListRow } from '#ui/page/ListRow.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { SearchField } from '#ui/SearchField.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { TabBar } from '#ui/TabBar.tsx'

import { tabPath, type FaxTab } from './faxPath.ts'
import { FaxRows } from './FaxRows.tsx'
import type { FaxesPageModel } from './useFaxesPage.ts'

/**
 * The selected id belongs to the tab: a fax id under received and sent, an office id under
 * contacts.
 */
interface ListProps {
  page: FaxesPageModel
  tab: FaxTab
  selected: string | undefined
}

const FAX_ICON = <FaxIcon size={22} />

/**
 * The body is keyed by tab, so a change of tab mounts it afresh, while the state held up here
 * lives on.
 */
export function FaxList({ onAddOffice, ...props }: ListProps & { onAddOffice: () => void }) {
  const { page, tab } = props
  const { faxes, own, query } = page
  // Ties the disabled send button to the line that gives the reason, so that screen readers can
  // announce it.
  const reasonId = useId()
  // Held here because it filters offices alone. The fax query lives in the page model, where it
  // also sets off the reading of older faxes. Text typed here survives a switch to another tab and
  // back.
  const [officeQuery, setOfficeQuery] = useState('')
  // Counted over the loaded faxes, not the shown ones, so neither a search nor the chosen tab
  // changes it.
  const newCount = newFaxCount(faxes.items)
  // Both flags are false while the page loads, is off or has failed. The head then keeps its title
  // but has no action, tabs or search, and the body falls to Faxes, which explains the state.
  const listsFaxes = page.state === 'list' && tab !== 'contacts'
  const listsOffices = page.state === 'list' && tab === 'contacts'
  // Old faxes can be listed without a number to send from. The button then stays visible but
  // disabled, with either the error of the numbers and a retry, or the hint to get one.
  const sendOff = own.numbers.length === 0
  // The contacts tab is added when the server supports it. Its count is left out, as is that of
  // sent faxes.
  const tabs = [
    { value: 'received', label: FAX_COPY.received, count: newCount },
    { value: 'sent', label: FAX_COPY.sent },
    ...(page.contactsOn ? [{ value: 'contacts', label: FAX_COPY.contacts } as const] : []),
  ] as const

  return (
    <div className="kivo-fax-list">
      <div className="kivo-fax-list__head">
        <div className="kivo-fax-list__top">
          <h1>{FAX_COPY.title}</h1>
          <span>{newCount > 0 && `${newCount} new`}</span>
          {listsOffices && (
            <ActionButton onClick={onAddOffice}>
              <PlusIcon size={16} />
              {FAX_COPY.addContact}
            </ActionButton>
          )}
          {listsFaxes && (
            <ActionButton
              disabled={sendOff}
              aria-describedby={sendOff ? reasonId : undefined}
              onClick={() => openSendFax()}
            >
              <SendIcon size={16} />
              {FAX_COPY.sendFax}
            </ActionButton>
          )}
        </div>
        {listsFaxes && sendOff && (
          <small id={reasonId}>
            {own.error ?? FAX_COPY.sendOff}{' '}
            {own.error && <LinkButton onClick={() => void own.reload()}>Try again</LinkButton>}
          </small>
        )}
        {page.state === 'list' && (
          <TabBar<FaxTab>
            aria-label="Show"
            items={tabs}
            value={tab}
            onChange={(next) => page.onNavigate(tabPath(next))}
          />
        )}
        {listsFaxes && (faxes.items.length > 0 || query !== '') && (
          <SearchField
            label={`Search ${tab} faxes`}
            placeholder="Sender, name or client"
            value={query}
            onChange={page.setQuery}
          />
        )}
        {listsOffices && page.contactsOn && (
          <SearchField label={FAX_COPY.fcSearch} value={officeQuery} onChange={setOfficeQuery} />
        )}
      </div>
      <div key={tab} className="kivo-fax-list__body">
        <StaleNote from={faxes} what="faxes" />
        {listsOffices ? <Offices {...props} query={officeQuery} /> : <Faxes {...props} />}
      </div>
      {listsFaxes && !sendOff && (
        <ul className="kivo-fax-list__numbers" aria-label="Your fax numbers">
          {own.numbers.map(({ id, phoneNumber, displayName }) => (
            <li key={id}>
              <FaxIcon size={14} />
              <b>{formatPhone(phoneNumber)}</b> · {displayName}
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

/**
 * The order of the checks matters. Loading, off and error come first, because the list is empty in
 * those states too and would otherwise read as "No faxes yet". Rows come next, and the empty
 * states follow for what is left.
 */
function Faxes({ page, tab, selected }: ListProps) {
  const { state, faxes, shown, own } = page
  // Trimmed, so that a query of mere spaces counts as none and leads to the usual empty state, not
  // to "No faxes match".
  const query = page.query.trim()
  if (state === 'loading') return <SkeletonList label={FAX_COPY.loading} />
  if (state === 'off') return <EmptyState icon={FAX_ICON} title={FAX_COPY.offTitle} text={FAX_COPY.offText} />
  // A locked vault gets its own wording, since checking the connection wouldn't help. Trying again
  // reloads the numbers along with the faxes, because the page state is worked out from both.
  if (state === 'error') {
    const text = faxes.message?.includes('VAULT_LOCKED') ? refusalText('VAULT_LOCKED') : FAX_COPY.errorText
    return (
      <LoadError
        what="faxes"
        title={FAX_COPY.errorTitle}
        text={text}
        onRetry={() => Promise.all([faxes.reload(), own.reload()])}
      />
    )
  }
  // After a failed read of older faxes, the rows end with a button that tries again.
  if (shown.length > 0 || faxes.nextCursor) return <FaxRows page={page} tab={tab} selected={selected} />
  // Reached when no loaded fax matches and no older ones are left to read, so "No faxes match"
  // holds for the whole list.
  if (query) {
    const text = 'Search finds the sender, the name a fax was given and the client it’s about.'
    return <EmptyState icon={<SearchIcon size={22} />} title={`No faxes match “${query}”`} text={text} />
  }
  if (tab === 'sent')
    return <EmptyState icon={FAX_ICON} title={FAX_COPY.emptySentTitle} text={FAX_COPY.emptySentText} />
  return <NothingReceived numbers={own.numbers} />
}

/**
 * The wording follows the count of numbers: with three it says "any of your 3 fax numbers", with
 * one it spells the number out, and with none it says that a number is needed first.
 */
function NothingReceived({ numbers }: { numbers: readonly FaxNumber[] }) {
  const main = formatPhone(numbers[0]?.phoneNumber)
  const text =
    numbers.length > 1 ? (
      `Faxes sent to any of your ${numbers.length} fax numbers show up here, newest first. Put them on your website and referral forms so offices can reach you.`
    ) : main ? (
      <>
        Faxes sent to <b>{main}</b> show up here, newest first. Put it on your website and referral forms so offices can
        reach you.
      </>
    ) : (
      'Faxes that offices send you show up here once you have a fax number.'
    )
  // With several numbers the button copies the first one, though the text names none. Without a
  // number there is no button.
  const copy = main && (
    <CopyButton text={main} look="tinted" label={FAX_COPY.copyNumber} copiedLabel="Fax number copied" />
  )
  return <EmptyState icon={FAX_ICON} title={FAX_COPY.emptyTitle} text={text} action={copy} />
}

function Offices({ page, selected, query }: ListProps & { query: string }) {
  const { offices, faxes, now } = page
  // The tab bar leaves contacts out in this case, but an address can still lead to the tab.
  if (!page.contactsOn) return <p className="kivo-fax-list__note">{FAX_COPY.fcUnsupported}</p>
  // Stays undefined until the offices have been read, so that Loaded can tell "not there yet" from
  // a search that found nothing, which is an empty list.
  const data = offices.status === 'ok' ? searchFaxContacts(offices.items, query) : undefined
  return (
    <Loaded
      from={{ data, failed: offices.status === 'error', stale: false, reload: offices.reload }}
      what="fax contacts"
    >
      {(found) => (
        <>
          <div role="group" aria-label={FAX_COPY.contacts}>
            <ListRows>
              {found.map((office) => {
                // Looks through the loaded faxes alone. An office whose last fax is older than
                // those shows no time until more are read.
                const last = lastFaxWith(office, faxes.items)
                return (
                  <ListRow
                    key={office.id}
                    title={office.name}
                    subtitle={faxContactSub(office, now)}
                    meta={last && lastFaxWhen(last.createdAt, now)}
                    selected={office.id === selected}
                    onClick={() => page.onNavigate(tabPath('contacts', office.id))}
                  />
                )
              })}
            </ListRows>
          </div>
          <p className="kivo-fax-list__note">{FAX_COPY.fcEmpty}</p>
        </>
      )}
    </Loaded>
  )
}
