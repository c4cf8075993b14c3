/*
 * Reacts to the signal that somebody signed up to a mailing list. Each message becomes a change
 * event with the list's id, and a desktop notice if both settings ask for it. The lists are
 * fetched for each such notice, so a changed setting or name applies at once.
 */
import { idInPath } from '#main/core/api/paths.ts'
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { idIn, type SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import type { MailingList } from '#shared/email/mailingLists.ts'
import { textOrNull } from '#shared/values/read.ts'

/** Both the frame and the list itself must ask for a notice of each sign-up. */
export function listSignupNotice(
  { notify: wanted, list_id: listId, envelope_id }: SignalMessage,
  lists: readonly MailingList[],
): NotifyRequest | null {
  const list = wanted === 'each' && lists.find((one) => one.list_id === listId && one.notify === 'each')
  if (!list) return null
  const text = { title: 'Kivo', body: `New subscriber · ${list.name}` }
  // Without a readable envelope id, the notice has no key at all.
  const key = textOrNull(envelope_id)
  return {
    kind: 'other',
    ...text,
    generic: text,
    routeTo: `/forms/lists/${idInPath(list.list_id)}`,
    ...(key && { key }),
  }
}

onSignal('mailing_list_signup', {
  event: ({ list_id }) => ({ type: 'mailing-lists', listId: idIn(list_id) }),
  notice: async (message) => {
    // Repeats a check of listSignupNotice to spare the import and the request when no notice can
    // follow.
    if (message.notify !== 'each') return null
    const { mailingListsService } = await import('./mailingListsService.ts')
    const answer = await mailingListsService.list()
    return listSignupNotice(message, answer.available ? answer.lists : [])
  },
  noticeFailed: 'list_signup_notice_failed',
})
