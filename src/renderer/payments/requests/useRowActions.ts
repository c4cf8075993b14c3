import { useState } from 'react'

import { addressText } from '#renderer/data/clients/addresses.ts'
import { readEmailPaused } from '#renderer/data/practice/useEmailPaused.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { isOfflineCode, noteRefusal } from '#renderer/payments/paymentCalls.ts'
import { feesOffOf, tidyPayer } from '#shared/clients/contactPayments.ts'
import { idsOf } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import type { PaymentRequestRow } from '#shared/practice/payments.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'

import { errorWords } from './requestsCopy.ts'
import { afterActionWords, type SendKind } from './requestWords.ts'
import type { Requests } from './useRequests.ts'

export interface RowNote {
  text: string
  tone: 'done' | 'error'
  /** What the person tried. */
  kind: SendKind
}

const METHODS = { remind: 'remind', send_now: 'sendNow', send_again: 'sendAgain' } as const

const wordsNow = (kind: SendKind, record: PaymentRequestRow | null) => afterActionWords(kind, record, Date.now())

async function clientOf(personId: string | null) {
  const contacts = personId ? await window.kivo.people.list().catch(() => []) : []
  return contacts.find((contact) => idsOf(contact).some((id) => id === personId))
}

/**
 * Whether it went to somebody who is neither the client nor known to pay for them: by mistake, or because they were asked this
 * once, or used to pay. Contacts don't keep that.
 */
async function isSomebodyElse({ recipient, person_id }: PaymentRequestRow): Promise<boolean> {
  const client = recipient ? await clientOf(person_id) : undefined
  if (!client) return false
  const payer = tidyPayer(client.usually_paid_by)
  const known = [payer?.phone, payer?.email, ...client.phones, ...client.emails]
  return payer?.name !== recipient && !known.some((one) => samePhone(one, recipient) || sameEmail(one, recipient))
}

/** Whoever excuses a client from these fees may not know that one was asked for before. */
async function isExcused({ kind, person_id }: PaymentRequestRow): Promise<boolean> {
  const client = kind === 'missed_visit_fee' ? await clientOf(person_id) : undefined
  return !!client && feesOffOf(client)
}

/** Two people may have asked for the same visit. */
async function paidForVisit({
  appointment_id: appointmentId,
  amount_cents,
}: PaymentRequestRow): Promise<string | null> {
  const answer = appointmentId && (await window.kivo.payments.list({ tab: 'paid', appointmentId }).catch(() => null))
  const paid =
    answer &&
    'ok' in answer &&
    answer.rows.find((row) => row.amount_cents === amount_cents && ['paid', 'paid_other_way'].includes(row.status))
  return paid ? `${paid.number ?? 'Another request'}, for the same visit and amount, has been paid.` : null
}

const isStopped = async ({ channel }: PaymentRequestRow) => channel === 'email' && (await readEmailPaused())

/** What the buttons of the rows do. Each request is busy, and has its say, on its own. */
export function useRowActions({ list, show, refresh }: Pick<Requests, 'list' | 'show' | 'refresh'>) {
  const [notes, setNotes] = useState<Readonly<Record<string, RowNote>>>({})
  const confirm = useConfirm()
  const forget = (requestId: string) => setNotes(({ [requestId]: _gone, ...others }) => others)
  const note = (requestId: string, own: RowNote) => setNotes((before) => ({ ...before, [requestId]: own }))

  const action = useAction(
    async (record: PaymentRequestRow, kind: SendKind) => {
      if (await isStopped(record)) return { error: { code: 'EMAIL_PAUSED' } }
      // After a lost answer, the main process sends the first attempt's key again.
      return window.kivo.payments[METHODS[kind]](record.id, crypto.randomUUID())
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

  async function run(record: PaymentRequestRow, kind: SendKind) {
    forget(record.id)
    const { recipient, has_payer, person_name } = record
    // One that is refused anyway needs no question.
    if (recipient && !(await isStopped(record))) {
      const client = person_name || 'this client'
      const known = has_payer ? `who usually pays for ${client}` : `${client}’s number`
      const doubts = [
        (await isSomebodyElse(record)) && `This request went there first. In Contacts, that isn’t ${known}.`,
        (await isExcused(record)) && `Missed visit fees are off for ${client}.`,
        await paidForVisit(record),
      ].filter((doubt) => !!doubt)
      const title = `Send it to ${addressText(recipient)}?`
      if (doubts.length > 0 && !(await confirm({ title, text: doubts.join(' '), confirmLabel: 'Send it' }))) return
    }
    action.run(record, kind)
  }

  // A second press during the checks would send a second reminder.
  const checked = useAction(run, { keyOf: ({ id }) => id })
  return { notes, run: checked.run, isBusy: action.isBusy }
}
