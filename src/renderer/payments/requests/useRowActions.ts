import { useState } from 'react'

import { readEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { isOfflineCode, noteRefusal } from '#renderer/payments/paymentCalls.ts'
import { idsOf } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { pastOwnerAt } from '#shared/clients/phoneOwners.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { PaymentRequestRow } from '#shared/practice/payments.ts'

import { errorWords } from './requestsCopy.ts'
import { afterActionWords, timeIn, type SendKind } from './requestWords.ts'
import type { Requests } from './useRequests.ts'

export interface RowNote {
  text: string
  tone: 'done' | 'error'
  /** What the person tried. */
  kind: SendKind
}

const METHODS = { remind: 'remind', send_now: 'sendNow', send_again: 'sendAgain' } as const

const wordsNow = (kind: SendKind, record: PaymentRequestRow | null) => afterActionWords(kind, record, Date.now())

/** The service sends to where the request went first, and that phone may be somebody else's by now. */
async function hasNewNumber({ recipient, created_at, person_id }: PaymentRequestRow): Promise<boolean> {
  const at = timeIn(created_at) ?? Date.now()
  const owners = await window.kivo.people.pastOwners().catch(() => [])
  // Somebody of the family may have kept the number.
  const leftFamily = owners.find(
    (one) => one.shared && one.personId === person_id && one.until > at && samePhone(one.phone, recipient),
  )
  const owner = leftFamily ?? pastOwnerAt(owners, recipient, at)
  return !!owner && !samePhone(owner.phoneNow, recipient)
}

/** Contacts don't keep the email addresses that they gave up, so it is one that the client doesn't have. */
async function hasNewAddress({ recipient, person_id }: PaymentRequestRow): Promise<boolean> {
  const contacts = person_id ? await window.kivo.people.list().catch(() => []) : []
  const client = contacts.find((contact) => idsOf(contact).some((id) => id === person_id))
  return !!client && !client.emails.some((email) => sameEmail(email, recipient))
}

async function obstacleTo(record: PaymentRequestRow) {
  const { recipient, has_payer, channel } = record
  if (channel === 'email' && (await readEmailPaused())) return 'EMAIL_PAUSED'
  if (!recipient || has_payer) return null
  if (recipient.includes('@')) return (await hasNewAddress(record)) ? 'ADDRESS_CHANGED' : null
  return (await hasNewNumber(record)) ? 'NUMBER_CHANGED' : null
}

/** What the buttons of the rows do. Each request is busy, and has its say, on its own. */
export function useRowActions({ list, show, refresh }: Pick<Requests, 'list' | 'show' | 'refresh'>) {
  const [notes, setNotes] = useState<Readonly<Record<string, RowNote>>>({})
  const forget = (requestId: string) => setNotes(({ [requestId]: _gone, ...others }) => others)
  const note = (requestId: string, own: RowNote) => setNotes((before) => ({ ...before, [requestId]: own }))

  const action = useAction(
    async (record: PaymentRequestRow, kind: SendKind) => {
      const code = await obstacleTo(record)
      // After a lost answer, the main process sends the first attempt's key again.
      return code ? { error: { code } } : window.kivo.payments[METHODS[kind]](record.id, crypto.randomUUID())
    },
    {
      keyOf: ({ id }) => id,
      onFailed: (failure, { id }, kind) => {
        noteRefusal(failure)
        failed(id, kind, failure.code ?? 'UNKNOWN')
      },
      onDone: (answer, { id }, kind) => {
        note(id, { text: wordsNow(kind, answer.request), tone: 'done', kind })
        if (answer.request) show(answer.request)
        if (kind === 'send_again') void list.reload()
      },
    },
  )

  function failed(requestId: string, kind: SendKind, code: string) {
    note(requestId, { text: errorWords(code), tone: 'error', kind })
    if (isOfflineCode(code)) return
    // The service may have done it all the same, or someone else has.
    void (kind === 'send_again' ? list.reload() : refresh(requestId))
  }

  function run(record: PaymentRequestRow, kind: SendKind) {
    forget(record.id)
    action.run(record, kind)
  }

  return { notes, run, isBusy: action.isBusy }
}
