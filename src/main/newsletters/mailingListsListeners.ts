import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { shortError } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import type { SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalWork.ts'
import type { MailingList } from '#shared/mailingLists.ts'
import { textOrNull } from '#shared/read.ts'

/** Both the frame and the list itself must ask for a notice of each sign-up. */
export function listSignupNotice(
  { notify: wanted, list_id: listId, envelope_id }: SignalMessage,
  lists: readonly MailingList[],
): NotifyRequest | null {
  const list = wanted === 'each' && lists.find((one) => one.list_id === listId && one.notify === 'each')
  if (!list) return null
  const text = { title: 'Kivo', body: `New subscriber · ${list.name}` }
  const key = textOrNull(envelope_id)
  return {
    kind: 'other',
    ...text,
    generic: text,
    routeTo: `/forms/lists/${encodeURIComponent(list.list_id)}`,
    ...(key && { key }),
  }
}

async function tell(message: SignalMessage) {
  const isCurrent = sessionEpoch.guard()
  const { mailingListsService } = await import('./mailingListsService.ts')
  const answer = await mailingListsService.list()
  const notice = listSignupNotice(message, answer.available ? answer.lists : [])
  if (notice && isCurrent()) notify(notice)
}

// The screens don't wait for the notice.
onSignal('mailing_list_signup', (message) => {
  if (message.notify !== 'each') return
  tell(message).catch((error: unknown) => logger.warn('list_signup_notice_failed', { error: shortError(error) }))
})
