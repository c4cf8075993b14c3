import { useEffect, useMemo, useState } from 'react'

import { useContactNames } from '#renderer/data/clients/useContactNames.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useTextContacts } from '#renderer/messages/texting/useTextContacts.ts'
import { permitFor } from '#shared/clients/clientReach.ts'
import type { ChannelPref } from '#shared/clients/contactPayments.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { RecipientCheck } from '#shared/messages/bulkTexts.ts'
import { dots } from '#shared/values/words.ts'

import {
  addRecipients,
  isEmergencyNumber,
  isTextableNumber,
  recipientLabel,
  skippedPeople,
  unclearNames,
  type Recipient,
} from './recipients.ts'

const CHECK_DELAY_MS = 350

/** Who is on a new text, and which of them the line won't reach. */
export function useRecipients(lineId: string | undefined, initialPhone: string | null) {
  const [{ recipients, overLimit }, setAdded] = useState(() => addRecipients([], [{ phone: initialPhone ?? '' }]))
  /** What the fields hold that isn't on the text yet: a name or number, and a pasted list. */
  const [notAdded, setNotAdded] = useState({ typed: '', pasted: '' })
  const phones = useMemo(() => recipients.map(({ phone }) => phone), [recipients])
  const names = useContactNames(phones)
  const check = useRecipientCheck(lineId, phones)
  const skipped = useMemo(() => skippedPeople(phones, check ?? {}), [phones, check])
  const textable = recipients.filter(({ phone }) => !isEmergencyNumber(phone))
  const isSkipped = (phone: string) => skipped.some((person) => person.phone === phone)

  const contacts = useTextContacts()
  const unclear = useMemo(() => unclearNames(contacts), [contacts])

  return {
    contacts,
    notAdded,
    setTyped: (typed: string) => setNotAdded((now) => ({ ...now, typed })),
    setPasted: (pasted: string) => setNotAdded((now) => ({ ...now, pasted })),
    phones,
    overLimit,
    skipped,
    isSkipped,
    /** Everyone but emergency numbers. */
    textable,
    /** Those who will get the text. */
    reached: textable.filter(({ phone }) => !isSkipped(phone)),
    label: (phone: string) => {
      // The looked-up name comes first: of a shared phone, it names everyone who will read the text.
      const name = names[phone] || recipients.find((one) => one.phone === phone)?.name
      return name && unclear.has(name) ? dots(name, formatPhone(phone)) : recipientLabel({ phone, name })
    },
    add: (added: Recipient[]) => setAdded((now) => addRecipients(now.recipients, added)),
    remove: (phone: string) =>
      setAdded((now) => ({ ...now, recipients: now.recipients.filter((one) => one.phone !== phone) })),
  }
}

export type Recipients = ReturnType<typeof useRecipients>

/** The line knows who answered STOP, and the contacts know who asked the practice for no texts. */
export async function checkRecipients(lineId: string, phones: string[]): Promise<RecipientCheck> {
  const [check, prefs] = await Promise.all([
    window.kivo.lines.checkRecipients(lineId, phones),
    window.kivo.people.channelPrefs(phones).catch((): Record<string, ChannelPref> => ({})),
  ])
  const unwanted = Object.entries(prefs).flatMap(([phone, pref]) =>
    permitFor('text', { pref }).may === 'ask' ? phone : [],
  )
  return { ...check, opted_out: [...check.opted_out, ...unwanted] }
}

/** A check that fails warns of nobody; the service still leaves out whoever opted out or is blocked. */
function useRecipientCheck(lineId: string | undefined, phones: string[]) {
  const [settled, setSettled] = useState<string[]>([])
  useEffect(() => {
    const timer = setTimeout(() => setSettled(phones.filter(isTextableNumber)), CHECK_DELAY_MS)
    return () => clearTimeout(timer)
  }, [phones])

  const enabled = lineId !== undefined && settled.length > 0
  const { data, stale } = useLoad({
    key: ['messages', 'recipientCheck', lineId, settled],
    load: () => checkRecipients(lineId ?? '', settled),
    enabled,
    keepPrevious: true,
  })
  return enabled && !stale ? data : undefined
}
