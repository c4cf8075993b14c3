/*
 * Sends a draft and turns the answer into a toast, a summary or a callback. One phone goes out as
 * a single text, while several go as a text to many, without those already known to be skipped.
 * The kind of outcome then picks the handler, and a refusal by the server is kept with the
 * recipients it was for. If nobody knows how a text to many ended, its line is remembered until
 * `look` has synced that line and reloaded the conversations.
 */
import { useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { scheduledWhen } from '#renderer/messages/texting/sendLaterTimes.ts'
import { sendFailureText, sendManyTexts, sendOneText } from '#renderer/messages/texting/sendTexts.ts'
import { noteSendRefusal, TEXTING_PAUSED_CODE } from '#renderer/messages/texting/textingPause.ts'
import { reloadConversations } from '#renderer/messages/useConversations.ts'
import type { BroadcastResult } from '#shared/messages/bulkTexts.ts'
import type { SentMessage } from '#shared/messages/messages.ts'
import { dots, peopleCount } from '#shared/values/words.ts'
import { useToast } from '#ui/useToast.ts'

import { skippedPeople, type SkippedPerson } from './recipients.ts'

export const OUTCOME_UNKNOWN =
  'Kivo can’t tell if this text went out. Check, and look for it in the list before you send it again.'

export interface NewTextDraft {
  lineId: string
  phones: string[]
  /** Those of them who don't get a text to many. The service may not know who asked for no texts. */
  skipped: SkippedPerson[]
  body: string
  sendAt: number | null
}

/**
 * Phones are compared as plain strings, so both lists must spell a number alike. They do when
 * skippedPeople made one from the other, because it returns the strings it was given.
 */
const withoutSkipped = (phones: readonly string[], skipped: readonly SkippedPerson[]): string[] =>
  phones.filter((phone) => !skipped.some((person) => person.phone === phone))

/** What is left to say or do after a text to many. */
export interface SendSummary {
  title: string
  /**
   * Holds both those dropped before sending and those that the service's answer leaves out.
   */
  leftOut: SkippedPerson[]
  lineId: string
  scheduled: boolean
  scheduledIds: string[]
}

export interface SendReports {
  /** With the conversation of a text to one person. Sending lasts until it has settled. */
  onSent: (conversationId: string | null) => Promise<void>
  /**
   * Gets the body of the refused text. Neither onSent nor onSummary is called after it.
   */
  onPaused: (unsent: string) => void
  onSummary: (summary: SendSummary) => void
}

export function useSendNewText({ onSent, onPaused, onSummary }: SendReports) {
  const toast = useToast()
  /** The service's refusal to text an emergency number, and the recipients that it came for. */
  const [refusal, setRefusal] = useState<{ text: string; phones: string } | null>(null)
  /** The line of a text to many whose outcome nobody knows. Nothing more is sent until someone has looked. */
  const [unsettledLineId, setUnsettledLineId] = useState<string | null>(null)

  // An error message is shown but doesn't end the matter: onSent still gets the conversation. A
  // text that went out at once has no toast of its own.
  async function sentToOne(
    { error_code, error_message, conversation_id }: SentMessage,
    { body, sendAt }: NewTextDraft,
  ) {
    if (noteSendRefusal(error_code)) return onPaused(body)
    if (error_message) toast.error(error_message)
    else if (sendAt) toast.success(`Scheduled for ${scheduledWhen(sendAt)}`)
    await onSent(conversation_id)
  }

  async function sentToMany(result: BroadcastResult, { lineId, phones, skipped, body, sendAt }: NewTextDraft) {
    const { error_code, scheduled, textingPaused, scheduled_ids: scheduledIds = [] } = result
    if (noteSendRefusal(error_code)) return onPaused(body)
    // Must come before the general error below, whose fallback says that nothing went out. Here
    // that may be untrue.
    if (error_code === 'UNKNOWN') {
      toast.warning(OUTCOME_UNKNOWN)
      return setUnsettledLineId(lineId)
    }
    if (error_code) return toast.error(result.error_message || 'The text wasn’t sent. Nothing went out.')

    const done = `${scheduled ? 'Scheduled for' : 'Sent to'} ${peopleCount(result.sent)}`
    if (textingPaused) {
      // The answer had no error code, or an earlier branch would have returned, so the pause is
      // noted under its own code.
      noteSendRefusal(TEXTING_PAUSED_CODE)
      toast.warning(`${done}. Texts paused before the rest went out.`)
    }
    // Those skipped beforehand are taken out before the answer is read, so nobody is listed twice.
    // With phones A, B and C, where A was skipped and the answer blocks C, this gives A, then C.
    const leftOut = [...skipped, ...skippedPeople(withoutSkipped(phones, skipped), result)]
    if (leftOut.length > 0 || scheduledIds.length > 0) {
      const title = dots(done, sendAt !== null && scheduledWhen(sendAt))
      return onSummary({ title, leftOut, lineId, scheduled, scheduledIds })
    }
    // After a pause the warning has already said how many were reached.
    if (!textingPaused) toast.success(done)
    await onSent(null)
  }

  const send = useAction(async (draft: NewTextDraft) => {
    const { lineId, phones, skipped, body, sendAt } = draft
    // Taken before the first await, so that an answer arriving in another session is dropped
    // without a toast or callback.
    const isCurrent = sameSession()
    try {
      // Counts the phones before the skipped ones are removed, so two phones with one skipped
      // still go as a text to many.
      const outcome = await (phones.length > 1
        ? sendManyTexts(lineId, withoutSkipped(phones, skipped), body, sendAt)
        : // It answers nothing that the client has written meanwhile.
          sendOneText(lineId, phones[0] ?? '', body, sendAt, undefined, false))
      if (!isCurrent()) return
      if (outcome.kind === 'server-refused') setRefusal({ text: outcome.message, phones: phones.join() })
      if (outcome.kind === 'sent') await sentToOne(outcome.sent, draft)
      if (outcome.kind === 'broadcast') await sentToMany(outcome.result, draft)
    } catch (error) {
      throw new Error(sendFailureText(error, 'The text wasn’t sent. Nothing went out. Try again.'), { cause: error })
    }
  })

  const look = useAction(() => window.kivo.lineSync.sync(unsettledLineId ?? ''), {
    failure: 'Couldn’t check. Try again when you’re connected.',
    // The list is reloaded before the line is released, so a reload that throws leaves the text
    // unsettled.
    onDone: async () => {
      await reloadConversations()
      setUnsettledLineId(null)
      toast.info('The list is up to date. If the text went out, it shows there.')
    },
  })

  return {
    send,
    look,
    isUnsettled: unsettledLineId !== null,
    // The refusal shows only for exactly the phones it came for, in the same order. Adding or
    // removing one hides it, and restoring the list brings it back.
    refusalFor: (phones: string[]) => (refusal?.phones === phones.join() ? refusal.text : null),
  }
}
