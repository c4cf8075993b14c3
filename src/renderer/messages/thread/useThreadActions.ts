import { useMemo } from 'react'

import { useCallBack } from '#renderer/calls/place/useCallBack.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { scheduledWhen, sendLaterError } from '#renderer/messages/texting/sendLaterTimes.ts'
import { sendOneText } from '#renderer/messages/texting/sendTexts.ts'
import { noteSendRefusal } from '#renderer/messages/texting/textingPause.ts'
import type { ConversationRecord, DecryptedMessage } from '#shared/messages/messages.ts'
import { useConfirm } from '#ui/dialogs/useConfirm.ts'
import { useToast } from '#ui/useToast.ts'

import { returnToComposer } from './outbox.ts'
import { isNotSent } from './threadWords.ts'
import { reloadThread, shownTexts } from './useThread.ts'

const NOT_SENT_AGAIN = 'Couldn’t send it again. Try again.'
const NONE_SENT_AGAIN = 'Couldn’t send them again. Try again.'

/** What the buttons of a thread do. The functions keep their identity, so that rows needn't render again. */
export function useThreadActions({ id, line_id, contact_phone, contact_phone_norm }: ConversationRecord) {
  const toast = useToast()
  const confirm = useConfirm()

  async function andReload<T>(work: Promise<T>): Promise<T> {
    await Promise.allSettled([work])
    await reloadThread(id)
    return work
  }

  const { run: call } = useCallBack(line_id, contact_phone_norm || contact_phone)

  const { run: sendAgain } = useAction(
    async (message: DecryptedMessage) => {
      if (message.status === 'failed') {
        // Under its own id and with its files, so the service sends it once even if the first attempt did arrive.
        const sent = await andReload(window.kivo.messages.retryFailed({ messageId: message.id }))
        // It may also have gone out by itself meanwhile.
        const isOut = sent > 0 || shownTexts(id).some((one) => one.id === message.id && !isNotSent(one.status))
        return isOut ? toast.success('Sent again') : toast.error(NOT_SENT_AGAIN)
      }
      if (message.files_pending || message.attachments_count > 0) {
        returnToComposer(id, { body: message.body, files: [] })
        return toast.warning('This text had files. Attach them again, then send it.')
      }
      // One that was to go out later keeps its time.
      const sendAt = message.send_at !== null && !sendLaterError(message.send_at, Date.now()) ? message.send_at : null
      const outcome = await andReload(sendOneText(line_id, contact_phone, message.body, sendAt))
      if (outcome.kind !== 'sent') return toast.error(NOT_SENT_AGAIN)
      const { error_code, error_message } = outcome.sent
      noteSendRefusal(error_code)
      if (error_message) return toast.error(error_message)
      return toast.success(sendAt === null ? 'Sent again' : `Scheduled for ${scheduledWhen(sendAt)}`)
    },
    { failure: NOT_SENT_AGAIN, keyOf: (message) => message.id },
  )

  /** Of this conversation alone: what failed elsewhere may be months old, and nobody has it before them. */
  async function retryFailedHere(): Promise<number> {
    let sent = 0
    for (const { id: messageId } of failedHere()) sent += await window.kivo.messages.retryFailed({ messageId })
    return sent
  }
  const failedHere = () => shownTexts(id).filter(({ status, automatic }) => status === 'failed' && !automatic)

  const { run: retryAll } = useAction(() => andReload(retryFailedHere()), {
    failure: NONE_SENT_AGAIN,
    onDone(count) {
      if (count > 0) toast.success(`Sent ${count} again`)
      else if (failedHere().length > 0) toast.error(NONE_SENT_AGAIN)
      else toast.info('Nothing to send again')
    },
  })

  const cancel = useAction((messageId: string) => andReload(window.kivo.messages.cancelScheduled(messageId)), {
    failure: 'Couldn’t cancel it. Try again.',
    keyOf: (messageId) => messageId,
    onDone: () => toast.success('Cancelled'),
  }).run

  return useMemo(() => {
    async function cancelScheduled({ id: messageId, send_at }: DecryptedMessage) {
      // The answer to the first attempt may have got lost, and then the client has it.
      const text = send_at ? `It won’t go out ${scheduledWhen(send_at)}.` : 'Kivo won’t send it again.'
      const question = { title: 'Cancel this text?', text, confirmLabel: 'Cancel text', cancelLabel: 'Keep it' }
      if (await confirm({ ...question, danger: true })) cancel(messageId)
    }
    return { call, sendAgain, retryAll, cancelScheduled }
  }, [call, sendAgain, retryAll, cancel, confirm])
}

export type ThreadActions = ReturnType<typeof useThreadActions>
