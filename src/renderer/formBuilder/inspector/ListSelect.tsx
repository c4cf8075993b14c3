/*
 * Offers the lists from useMailingLists in an antd select and hands the caller the whole picked
 * list rather than its id. Until they arrive, the current value is the one option, under
 * valueName, so a saved choice stays readable.
 */
import { Select } from 'antd'

import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import type { MailingList } from '#shared/mailingLists.ts'

interface ListSelectProps {
  id?: string
  label?: string
  value: string
  /** Shown until the lists have loaded. */
  valueName?: string | undefined
  /**
   * Decided by the caller; here it just colours the control as an error.
   */
  isGone?: boolean
  onPick: (list: MailingList) => void
}

/** Picks one of the practice's mailing lists. */
export function ListSelect({ id, label, value, valueName, isGone = false, onPick }: ListSelectProps) {
  const { available, lists } = useMailingLists()
  const options = lists?.map(({ list_id, name }) => ({ value: list_id, label: name }))
  // Once the lists are in, a value is known if one of them has its id; before that, having a name
  // is enough. An unknown value becomes null, so the placeholder shows instead of a bare id.
  const isKnown = options?.some((option) => option.value === value) ?? !!valueName
  return (
    <Select<string | null>
      {...(id && { id })}
      {...(label && { 'aria-label': label })}
      placeholder="Pick a list"
      loading={!lists}
      disabled={available === false}
      status={isGone ? 'error' : ''}
      options={options ?? [{ value, label: valueName }]}
      value={value && isKnown ? value : null}
      onChange={(listId) => {
        const list = lists?.find(({ list_id }) => list_id === listId)
        // An id without a loaded list behind it is ignored, as there is no full list to hand over.
        if (list) onPick(list)
      }}
    />
  )
}
