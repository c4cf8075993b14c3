// A text leaves the composer the moment Send is pressed. It waits here until the main process has answered, so that it
// neither depends on the pane staying open nor touches what is typed next.
import { createStore } from '#renderer/data/kept/createStore.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { createDraftStore, draftKey, loadDraft, saveDraft } from '#renderer/data/saving/drafts.ts'
import { scheduledWhen } from '#renderer/messages/texting/sendLaterTimes.ts'
import { sendFailureText, sendOneText } from '#renderer/messages/texting/sendTexts.ts'
import { noteSendRefusal } from '#renderer/messages/texting/textingPause.ts'
import type { ConversationRecord, DecryptedMessage } from '#shared/messages/messages.ts'
import type { Toast } from '#ui/useToast.ts'

import { addFiles, keepFiles } from './attachedFiles.ts'
import { reloadThread, shownTexts } from './useThread.ts'

export interface Written {
  body: string
  files: File[]
}

interface Sending {
  /** Stands in the thread until the stored text does. */
  bubble: DecryptedMessage
  /** The ids of the texts that were there before. */
  earlier: ReadonlySet<string>
}

/** The running send of each conversation. */
export const outbox = createStore<Record<string, Sending | undefined>>({})

const openComposers = new Map<string, (body: string) => void>()

/** The files of each unsent text. They outlive the composer, as its words do, which must not go out alone. */
export const draftFiles = createDraftStore<Record<string, File[] | undefined>>({})

export const conversationDraftKey = (conversationId: string): string => draftKey('conversation', conversationId)

export function onReturned(conversationId: string, take: (body: string) => void): () => void {
  openComposers.set(conversationId, take)
  return () => void openComposers.delete(conversationId)
}

export const joinTexts = (...texts: string[]): string => texts.filter((text) => text.trim()).join('\n')

/** Puts an unsent text before whatever has been typed since: into the open composer, or else into the draft. */
export function returnToComposer(conversationId: string, { body, files }: Written): void {
  draftFiles.set((all) => ({ ...all, [conversationId]: addFiles(files, all[conversationId] ?? []).files }))
  const take = openComposers.get(conversationId)
  const key = conversationDraftKey(conversationId)
  if (take) take(body)
  else saveDraft(key, joinTexts(body, loadDraft(key)))
}

/** The thread with the text that is on its way, unless the thread has that one already. */
export function withSending(messages: DecryptedMessage[], sending: Sending | undefined): DecryptedMessage[] {
  if (!sending) return messages
  const { bubble, earlier } = sending
  const isStored = ({ id, direction, body }: DecryptedMessage) =>
    direction === 'outbound' && body === bubble.body && !earlier.has(id)
  return messages.some(isStored) ? messages : [...messages, bubble]
}

/** Resolves with the service's sentence if it refused to text an emergency number, else with null. */
export async function sendWritten(
  conversation: ConversationRecord,
  written: Written,
  sendAt: number | null,
  toast: Toast,
): Promise<string | null> {
  const { id, line_id, contact_phone } = conversation
  const isCurrent = sameSession()
  const earlier = new Set(shownTexts(id).map((message) => message.id))
  outbox.set((all) => ({ ...all, [id]: { bubble: bubbleOf(id, written), earlier } }))

  function giveBack(why: string): null {
    returnToComposer(id, written)
    toast.error(why)
    return null
  }

  try {
    const { ids, failed } = await keepFiles(written.files, isCurrent)
    if (!isCurrent()) return null
    if (ids.length === 0 && !written.body) return giveBack('None of the files could be attached')

    const outcome = await sendOneText(line_id, contact_phone, written.body, sendAt, ids)
    if (!isCurrent()) return null
    if (outcome.kind === 'sent') failed.push(...outcome.sent.unattached)
    if (failed.length > 0) toast.warning(`Couldn’t attach ${failed.join(', ')}`)
    await reloadThread(id)
    if (outcome.kind !== 'sent') return outcome.kind === 'server-refused' ? outcome.message : null
    // A text that failed stands in the thread, with "Send again".
    const { error_code, error_message } = outcome.sent
    noteSendRefusal(error_code)
    if (error_message) toast.error(error_message)
    else if (sendAt) toast.success(`Scheduled for ${scheduledWhen(sendAt)}`)
    return null
  } catch (error) {
    return isCurrent() ? giveBack(sendFailureText(error, 'The text wasn’t sent. Try again.')) : null
  } finally {
    if (isCurrent()) outbox.set((all) => ({ ...all, [id]: undefined }))
  }
}

const bubbleOf = (conversation_id: string, { body, files }: Written): DecryptedMessage => ({
  id: `sending:${crypto.randomUUID()}`,
  conversation_id,
  direction: 'outbound',
  body,
  attachments_count: 0,
  files_pending: files.length > 0,
  sender_id: null,
  sender_verified: 0,
  status: 'pending',
  created_at: Date.now(),
  send_at: null,
  automatic: null,
  opt_out: null,
})
