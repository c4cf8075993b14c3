/*
 * Shows the practice's payment requests as a list with tabs, search and filters, next to the
 * detail of the chosen one. The tab is kept in a store, while filters, typed words and opened
 * sections live here and feed the hook that loads the list and runs the search. What comes back is
 * turned into one flat series of items, rows as well as headings and links, of which a windowed
 * table draws the part in view. The caller owns the selection.
 */
import { useMemo, useState, type ReactNode } from 'react'

import './payreq.css'
import { useStore } from '#renderer/data/kept/createStore.ts'
import { storedValue } from '#renderer/data/kept/storedValue.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { PaymentsPanes } from '#renderer/payments/page/PaymentsPanes.tsx'
import { PayoutBanners } from '#renderer/payments/payouts/PayoutBanners.tsx'
import { chargesBanner, payoutsRole } from '#renderer/payments/payouts/payoutWords.ts'
import { usePayoutAccount } from '#renderer/payments/payouts/usePayoutAccount.ts'
import {
  PAYMENTS_SEARCH_MAX_CHARS,
  PAYMENTS_TABS,
  type PaymentsCapability,
  type PaymentsFilters,
  type PaymentsTab,
} from '#shared/practice/payments.ts'
import { oneOf } from '#shared/values/read.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { ChevronLeftIcon, CreditCardIcon, SearchIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { NothingChosen } from '#ui/page/DetailPane.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SearchField } from '#ui/SearchField.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { FILTERS_ID, FiltersPanel } from './FiltersPanel.tsx'
import { RequestDetail } from './RequestDetail.tsx'
import { buildItems, rowItem, type ListItem } from './requestItems.ts'
import { filterCount, filterLoaded } from './requestLists.ts'
import { RequestRow } from './RequestRow.tsx'
import { errorWords, REQUESTS_COPY as COPY } from './requestsCopy.ts'
import { lastUpdatedWords, readOnlyWords } from './requestWords.ts'
import { useRequests } from './useRequests.ts'
import { useRowActions } from './useRowActions.ts'
import { WindowedRows } from './WindowedRows.tsx'

/**
 * A stored value that isn't among the known tabs counts as waiting, so an outdated one can't
 * select a tab that doesn't exist.
 */
const storedTab = storedValue<PaymentsTab>(
  'kivo.payments.requests.tab',
  (value) => oneOf(PAYMENTS_TABS, value) ?? 'waiting',
)
const TABS = PAYMENTS_TABS.map((value) => ({ value, label: COPY.tabs[value] }))

export interface PaymentsViewProps {
  capability: PaymentsCapability
  selectedId: string | null
  onSelect: (id: string | null) => void
}

export function RequestsView({ capability, selectedId, onSelect }: PaymentsViewProps) {
  const tab = useStore(storedTab)
  const [filters, setFilters] = useState<PaymentsFilters>({})
  const [filtersOpen, setFiltersOpen] = useState(false)
  const [expiredOpen, setExpiredOpen] = useState(false)
  const [typed, setTyped] = useState('')
  // Trimmed once for all uses, so typing only spaces is not a search.
  const searched = typed.trim()
  const requests = useRequests(tab, filters, searched)
  const { list, search, offline, asOf, now } = requests
  const actions = useRowActions(requests)
  const [moreFailure, setMoreFailure] = useState<string | null>(null)
  // loadMore ends with a failure code or null, and onDone stores it as it is, so a success leaves
  // no failure behind.
  const more = useAction(requests.loadMore, { onDone: setMoreFailure })

  const { data } = list
  // Undefined means that there is no search or no answer to it yet. An empty array means that the
  // search found nothing, and the checks below rely on that difference.
  const found = searched ? search.data?.rows : undefined
  // Without a list, rows found by a search can still be shown. While a search waits for its
  // answer, the rows already loaded are filtered in its place. Only without a search does the list
  // get its headings and links from buildItems.
  const items = useMemo((): ListItem[] => {
    if (!data) return (found ?? []).map((record) => rowItem(record))
    if (searched) return (found ?? filterLoaded(data, searched)).map((record) => rowItem(record))
    return buildItems(tab, data, expiredOpen, asOf)
  }, [data, searched, found, tab, expiredOpen, asOf])

  const role = payoutsRole(capability)
  const { account, ownerFirstName } = usePayoutAccount(role)
  const readOnly = capability.state === 'read_only'
  // Both have to hold: a person with the right to send still can't while the practice is
  // read-only.
  const canSend = capability.actions.send && !readOnly
  const filtered = filterCount(filters)

  // What belonged to the old tab goes with it: the opened expired section, the failure to load
  // more and the selection. The caller is told about the selection only if there was one.
  function chooseTab(next: PaymentsTab) {
    storedTab.set(next)
    setExpiredOpen(false)
    setMoreFailure(null)
    if (selectedId !== null) onSelect(null)
  }

  // WindowedRows calls this for the items in view and passes the distance from the top, which
  // every kind of item has to apply itself.
  function drawItem(item: ListItem, top: number): ReactNode {
    if (item.kind === 'row') {
      const { record } = item
      return (
        <RequestRow
          record={record}
          asOf={asOf}
          canSend={canSend}
          selected={record.id === selectedId}
          busy={actions.isBusy(record.id)}
          note={actions.notes[record.id]}
          offline={offline}
          top={top}
          onOpen={onSelect}
          onAction={actions.run}
        />
      )
    }
    return (
      <div className="kivo-payreq__between" role="row" style={{ transform: `translateY(${top}px)` }}>
        {item.kind === 'expired-head' && <span role="columnheader">Expired, not paid · {item.count}</span>}
        {item.kind === 'expired-more' && (
          <span role="cell">
            <LinkButton onClick={() => setExpiredOpen(true)}>Show {item.hidden} more</LinkButton>
          </span>
        )}
        {item.kind === 'load-more' && (
          <span role="cell">
            {moreFailure && (
              <span className="kivo-payreq__more-failure" role="alert">
                {errorWords(moreFailure)}
              </span>
            )}
            <LinkButton
              disabled={more.busy || offline}
              onClick={() => {
                // The old failure goes before the new try, so it doesn't stand beside the words
                // for loading.
                setMoreFailure(null)
                if (data?.cursor) more.run(data.cursor)
              }}
            >
              {more.busy ? COPY.loadingMore : COPY.loadMore}
            </LinkButton>
          </span>
        )}
      </div>
    )
  }

  // The narrowest reason is given first. With a search and two filters set, the message is about
  // the search; clearing the filters is offered only once nothing is searched.
  function emptyBody(): ReactNode {
    if (searched) return <EmptyState icon={<SearchIcon size={22} />} title={COPY.searchNone(searched)} />
    const icon = <CreditCardIcon size={22} />
    if (filtered > 0) {
      const clear = <LinkButton onClick={() => setFilters({})}>{COPY.clearFilters}</LinkButton>
      return <EmptyState icon={icon} title={COPY.emptyFiltered} action={clear} />
    }
    // The paid tab has its own words whatever the other tabs hold. The others first have to find
    // out whether there ever was a request.
    return tab === 'paid' ? <EmptyState icon={icon} title={COPY.emptyTab.paid} /> : <NoRequests tab={tab} icon={icon} />
  }

  function body(): ReactNode {
    // The order matters: a failed list gives way to search results, even empty ones, since an
    // empty array is truthy. A placeholder stands only while neither has arrived, and emptiness is
    // judged last, once there is something to judge by.
    if (list.failed && !found)
      return (
        <LoadError
          what="payment requests"
          title={COPY.errorTitle}
          text={errorWords(list.error?.message)}
          onRetry={list.reload}
        />
      )
    if (!data && !found) return <Placeholder />
    if (items.length === 0) return emptyBody()
    // The tab as key makes a new WindowedRows for each tab, so the scroll position of one isn't
    // carried into the next.
    return (
      <div className="kivo-payreq__table" role="table" aria-label={`${COPY.tabs[tab]} payment requests`}>
        <WindowedRows key={tab} head={HEADS} items={items} render={drawItem} />
      </div>
    )
  }

  // The detail is keyed by the selected id, so choosing another request starts it afresh. The
  // banner about the last update needs loaded data, as it tells how old the rows on show are.
  return (
    <PaymentsPanes
      selectedId={selectedId}
      wide="list"
      listLabel="Payment requests"
      detailLabel="Payment request"
      list={
        <>
          <PayoutBanners banners={chargesBanner(account)} role={role} ownerFirstName={ownerFirstName} />
          {readOnly && <Banner>{readOnlyWords(capability.read_only_until)}</Banner>}
          {data && (offline || list.stale) && (
            <Banner tone="neutral" action={COPY.retry} onAction={() => void list.reload()}>
              {lastUpdatedWords(data.asOf, now)}
            </Banner>
          )}
          <div className="kivo-payreq__tools">
            <SegmentedControl aria-label="Show" options={TABS} value={tab} onChange={chooseTab} />
            <div className="kivo-payreq__search">
              <SearchField
                placeholder={COPY.searchPlaceholder}
                label={COPY.searchLabel}
                maxLength={PAYMENTS_SEARCH_MAX_CHARS}
                value={typed}
                onChange={setTyped}
              />
            </div>
            <ActionButton
              aria-expanded={filtersOpen}
              aria-controls={FILTERS_ID}
              onClick={() => setFiltersOpen(!filtersOpen)}
            >
              {filtered > 0 ? `${COPY.filters} · ${filtered}` : COPY.filters}
            </ActionButton>
          </div>
          {filtersOpen && <FiltersPanel value={filters} onChange={setFilters} />}
          {searched && search.data?.capped && <p className="kivo-text-muted">{COPY.searchCapped}</p>}
          {body()}
        </>
      }
      detail={
        selectedId === null ? (
          <NothingChosen icon={<CreditCardIcon size={22} />} title={COPY.pick} />
        ) : (
          <>
            <LinkButton
              className="kivo-payreq__back"
              icon={<ChevronLeftIcon size={16} />}
              onClick={() => onSelect(null)}
            >
              {COPY.tabs[tab]}
            </LinkButton>
            <RequestDetail key={selectedId} requestId={selectedId} listed={requests.listed(selectedId)} asOf={asOf} />
          </>
        )
      }
    />
  )
}

/**
 * The empty spans at both ends stand over the status dot and the action button, which have no
 * heading. It may be defined below the component because it is read only when a table is drawn,
 * after the module has run.
 */
const HEADS = (
  <div className="kivo-text-caption kivo-payreq__heads" aria-hidden>
    <span />
    {Object.entries(COPY.columns).map(([column, label]) => (
      <span key={column} data-column={column}>
        {label}
      </span>
    ))}
    <span />
  </div>
)

/** That nothing waits doesn't mean that there never was a request. Only the list of all tells. */
function NoRequests({ tab, icon }: { tab: PaymentsTab; icon: ReactNode }) {
  // Asks for all requests without filters or a search, whatever the view has set, since the answer
  // must be about the practice as a whole.
  const { list, isFirstUse } = useRequests('all', {}, '')
  // Waits rather than guessing, so that a practice with paid requests isn't told for a moment that
  // it has none.
  if (!list.data && !list.failed) return <Placeholder />
  // First use is claimed only with a loaded list. If that read failed, the tab's own words are
  // used, which hold either way.
  if (list.data && isFirstUse()) return <EmptyState icon={icon} title={COPY.emptyTitle} text={COPY.emptyText} />
  return <EmptyState icon={icon} title={COPY.emptyTab[tab]} />
}

/**
 * Hidden from screen readers, as the eight blank rows only keep the shape of the table while it
 * loads.
 */
function Placeholder() {
  return (
    <div className="kivo-payreq__placeholder" aria-hidden>
      {Array.from({ length: 8 }, (_row, index) => (
        <div key={index}>
          <span />
          <span />
          <span />
          <span />
        </div>
      ))}
    </div>
  )
}
