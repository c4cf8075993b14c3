/*
 * Lists the plain facts of a call as label and value pairs and hands them to Facts. The contact
 * and earlier calls arrive from the pane and may still be loading, so each has a placeholder.
 */
import { hasNumber, type CallItem } from '#renderer/calls/model/callItems.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { usePracticeName } from '#renderer/frame/practice/usePractice.ts'
import type { ContactCard } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import { lineLabel, placeText } from '#shared/values/placeText.ts'
import { capitalize } from '#shared/values/words.ts'

import { Facts, type Fact } from './CallPane.tsx'
import { calledBeforeText, detailStatusLabel } from './detailWords.ts'
import { useContactStatus } from './useContactStatus.ts'

interface CallFactsProps {
  item: CallItem
  /** All with this caller; undefined until they are read. */
  calls: readonly CallItem[] | undefined
  line: KnownLine | undefined
  contact: Load<ContactCard | null>
  /** The caller's own, which may have changed since. */
  phone: string
  now: number
}

/**
 * Tells three cases apart: a card was found, null says there is none, and undefined means it is
 * still loading or failed. A card is used even if failed is set. A status beats the card's label,
 * and the label beats the general text.
 */
function contactText({ data: card, failed }: CallFactsProps['contact'], status: string): string {
  if (card) return status || capitalize(card.label) || 'In your contacts'
  if (card === null) return 'Not in your contacts'
  return failed ? 'Couldn’t check your contacts' : '…'
}

export function CallFacts({ item, calls, line, contact, phone, now }: CallFactsProps) {
  const practiceName = usePracticeName()
  const status = detailStatusLabel(item, useContactStatus(phone))

  // Tests the call's own number, since the phone prop is empty for a deleted client although the
  // call did have a number.
  const facts: Fact[] = [{ k: 'Contact', v: hasNumber(item.phone) ? contactText(contact, status) : 'Unknown' }]
  // Without a known line the row is left out.
  if (line) {
    const k = item.kind === 'outgoing' ? 'Called from' : 'Called'
    facts.push({ k, v: placeText(practiceName, lineLabel(line)), sub: formatPhone(line.telnyx_number) })
  }
  if (item.kind === 'answered' && item.answeredBy) facts.push({ k: 'Answered by', v: item.answeredBy })
  // Always present; an empty list goes to calledBeforeText, and only an unread one gives “…”.
  facts.push({ k: 'Called before', v: calls ? calledBeforeText(calls, item, now) : '…' })
  return <Facts facts={facts} />
}
