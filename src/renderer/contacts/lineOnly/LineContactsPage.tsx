/*
 * Lists the saved contacts in groups, with a search, a label filter and a pane for the selected
 * card. The loaded cards are sorted once, then filtered and grouped whenever the cards, the query
 * or the label change. Selection is held as an id and looked up in the current cards, so the pane
 * follows each reload. Edits in the pane and in the add dialog don't touch the list directly: they
 * send the page event that makes it load again.
 */
import { Select } from 'antd'

import './lineContactsPage.css'
import { memo, useDeferredValue, useMemo, useState } from 'react'

import { shutLinesText, useShutLines } from '#renderer/data/practice/useShutLines.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import type { ContactCard } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ContactsIcon, PersonPlusIcon, SearchIcon } from '#ui/icons/icons.ts'
import { ListRows } from '#ui/list/ListRows.tsx'
import { RowBlocks } from '#ui/list/RowBlocks.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { ListRow } from '#ui/page/ListRow.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { SearchField } from '#ui/SearchField.tsx'

import { CardDetail } from './CardDetail.tsx'
import { CardDialog } from './CardDialog.tsx'
import { CardAvatar, LabelTag } from './CardParts.tsx'
import { cardName, filterCards, groupCards, labelsIn, sortCards } from './cardRules.ts'

/**
 * One shared array, since a new [] on each render would make the memos below recompute while the
 * list is loading.
 */
const NONE: ContactCard[] = []

/** The contacts page of the line-only build: one card per number. */
export function LineContactsPage({ lines }: PageProps<'LineContactsPage'>) {
  const list = useLoad({
    key: ['contacts', 'cards'],
    // Sorted as part of loading, so that typing in the search doesn't sort the cards again.
    load: async () => sortCards(await window.kivo.contacts.listAll()),
    live: { signals: ['people'], pageEvents: ['kivo-contacts-changed'], pollMs: false },
    // The lines' feeds bring the cards of colleagues.
    ofFeeds: true,
  })
  const cards = list.data ?? NONE
  const shutLines = useShutLines()
  // The list's own reason comes first. The text about shut lines is used only when there are no
  // cards, so it doesn't cover contacts that can still be shown.
  const shut = list.shut ?? (cards.length === 0 ? shutLinesText(shutLines.lines) : null)
  const [search, setSearch] = useState('')
  const [label, setLabel] = useState<string | null>(null)
  // An id rather than the card, which would go out of date with the next reload.
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const [adding, setAdding] = useState(false)
  // Lags behind the field while React is busy, so letters appear at once even when filtering a
  // long list takes longer.
  const query = useDeferredValue(search)
  // Besides saving work, this keeps the same array between renders, without which the memo on
  // CardGroups would have no effect.
  const groups = useMemo(() => groupCards(filterCards(cards, query, label)), [cards, query, label])
  // Taken from all cards, not the filtered ones, so choosing a label doesn't remove the others
  // from the menu.
  const labels = useMemo(() => labelsIn(cards), [cards])
  // Looked up in the unfiltered cards, so a search that hides the row leaves the pane open. A
  // removed card gives undefined and closes it. A new contact's id is set before the reload has
  // brought its card, and the pane opens when it arrives.
  const selected = cards.find(({ id }) => id === selectedId)

  // Tells a filter without matches from an address book that is still empty.
  const empty =
    query || label ? (
      <EmptyState icon={<SearchIcon size={22} />} title="No matches" />
    ) : (
      <EmptyState
        icon={<ContactsIcon size={22} />}
        title="No contacts yet"
        text="Click Add to create your first contact."
      />
    )

  // The key on CardDetail gives each card a fresh pane, so that a half-written note or an open
  // dialog doesn't pass to the next card.
  return (
    <div className="kivo-line-contacts-page" data-open={selected && true}>
      <div className="kivo-line-contacts-page__list">
        <div className="kivo-line-contacts-page__head">
          <h1>Contacts {cards.length > 0 && <small>{cards.length}</small>}</h1>
          <ActionButton onClick={() => setAdding(true)}>
            <PersonPlusIcon size={16} />
            Add
          </ActionButton>
          <SearchField label="Search contacts" placeholder="Search..." value={search} onChange={setSearch} />
          <Select<string | null>
            aria-label="Label"
            placeholder="Label"
            allowClear
            options={labels}
            value={label}
            onChange={(chosen) => setLabel(chosen ?? null)}
          />
        </div>
        <div className="kivo-line-contacts-page__groups">
          <Loaded
            from={{ ...list, shut }}
            what="contacts"
            placeholder={<SkeletonList rows={8} label="Loading contacts" />}
          >
            {() =>
              groups.length === 0 ? (
                empty
              ) : (
                <CardGroups groups={groups} selectedId={selectedId} onSelect={setSelectedId} />
              )
            }
          </Loaded>
        </div>
      </div>
      {selected && (
        <section className="kivo-line-contacts-page__detail" aria-label={cardName(selected)}>
          <CardDetail key={selected.id} card={selected} lines={lines} onClose={() => setSelectedId(null)} />
        </section>
      )}
      {adding && <CardDialog others={cards} onSaved={setSelectedId} onClose={() => setAdding(false)} />}
    </div>
  )
}

interface CardGroupsProps {
  groups: ReturnType<typeof groupCards>
  selectedId: string | null
  onSelect: (id: string) => void
}

/**
 * Skips rendering while groups and selectedId are unchanged; onSelect is a state setter, which
 * React keeps stable. A keystroke thus redraws the rows only once the deferred query has caught
 * up.
 */
const CardGroups = memo(function CardGroups({ groups, selectedId, onSelect }: CardGroupsProps) {
  // A group is keyed by its first card, so it is mounted anew when another card takes first place.
  // The subtitle gives the phone number only beside a name.
  return (
    <ListRows>
      {groups.map(({ letter, cards }) => (
        <div key={cards[0]?.id}>
          <h2 className="kivo-line-contacts-page__letter">{letter}</h2>
          <RowBlocks>
            {cards.map((card) => (
              <ListRow
                key={card.id}
                icon={<CardAvatar name={card.display_name} />}
                title={cardName(card)}
                subtitle={dots(card.display_name && formatPhone(card.phone_norm), card.company)}
                status={card.label && <LabelTag label={card.label} />}
                selected={card.id === selectedId}
                onClick={() => onSelect(card.id)}
              />
            ))}
          </RowBlocks>
        </div>
      ))}
    </ListRows>
  )
})
