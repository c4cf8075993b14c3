/*
 * Draws a card with a list, its row menus, an undo line and an add button, for whatever type of
 * item the caller has. It keeps no state: the caller supplies the functions that name and draw an
 * item, and the callbacks that open or remove one. Rows are addressed by their index in list
 * throughout, so the caller must read an index against the same list it passed in.
 */
import type { ReactNode } from 'react'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { Item, ItemList } from '#renderer/receptionist/ItemList.tsx'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { RowMenu, type RowMenuItem } from '#ui/RowMenu.tsx'

import type { ListEdits } from './useListEdits.ts'

/**
 * Item is the type of one entry here. The Item in the JSX below is the imported row component; the
 * two don't clash because one is a type and the other a value.
 */
interface KnowledgeListProps<Item> {
  title: string
  sub: string
  empty: string
  addLabel: string
  /**
   * With a maximum of 20, the add button still shows at 19 items and gives way to a hint at 20.
   */
  max: number
  list: readonly Item[]
  /**
   * When false, the rows have no menu and neither the add button nor the hint about the maximum
   * shows. The undo line depends on edits.removed alone.
   */
  canEdit: boolean
  /**
   * Only removed and undo are read here. Opening and removing go through the callbacks, which lets
   * a caller clear its own errors first.
   */
  edits: ListEdits<Item>
  nameOf: (item: Item) => string
  /** Beside the name. */
  tagOf?: (item: Item) => ReactNode
  /** Below the name. */
  draw: (item: Item, index: number) => ReactNode
  /** Between "Change" and "Remove". */
  menuOf: (item: Item, index: number) => RowMenuItem
  onChange: (index: number | 'new') => void
  onRemove: (index: number) => void
}

/** A card with a list that is kept for the AI. */
export function KnowledgeList<Item>(props: KnowledgeListProps<Item>) {
  const { title, sub, empty, addLabel, max, list, canEdit, edits, nameOf, tagOf, draw, menuOf } = props
  // The status element is rendered even while it is empty, because screen readers announce a
  // change reliably only inside a live region that is already on the page.
  return (
    <SettingsSection title={title} description={sub}>
      <CardBody>
        {list.length === 0 && <Hint>{empty}</Hint>}
        {list.length > 0 && (
          <ItemList>
            {list.map((item, index) => (
              <Item
                // The items have no ids of their own, and two may read alike.
                key={index}
                title={
                  <>
                    {nameOf(item)}
                    {tagOf?.(item)}
                  </>
                }
                menu={
                  canEdit && (
                    <RowMenu
                      label={`More for ${nameOf(item)}`}
                      items={[
                        { label: 'Change', onSelect: () => props.onChange(index) },
                        menuOf(item, index),
                        { label: 'Remove', danger: true, onSelect: () => props.onRemove(index) },
                      ]}
                    />
                  )
                }
              >
                {draw(item, index)}
              </Item>
            ))}
          </ItemList>
        )}
        <div role="status">
          {edits.removed && (
            <Hint>
              {`Removed “${nameOf(edits.removed)}”. `}
              <LinkButton onClick={() => void edits.undo()}>Undo</LinkButton>
            </Hint>
          )}
        </div>
        {canEdit && list.length >= max && (
          <Hint>{`That’s the most it keeps (${max}). Change or remove one to add another.`}</Hint>
        )}
        {canEdit && list.length < max && (
          <div>
            <ActionButton onClick={() => props.onChange('new')}>
              <PlusIcon size={16} />
              {addLabel}
            </ActionButton>
          </div>
        )}
      </CardBody>
    </SettingsSection>
  )
}
