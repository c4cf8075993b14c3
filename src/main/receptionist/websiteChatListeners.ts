import { startReconciling } from '#main/contacts/contactsService.ts'
import { noticeKeyOf } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'

onSignal('website_chat', {
  // A text or call marks visitors as contacted only if they are in Contacts by then. Whatever was missed while the socket was
  // closed is found when the lines are read.
  run: async ({ type }) => {
    if (type) startReconciling()
    return true
  },
  event: () => ({ type: 'website-chat' }),
  notice: (frame) => ({
    kind: 'website_chats',
    title: 'Website chat',
    body: 'A visitor left their details.',
    routeTo: '/website-chat',
    ...noticeKeyOf(frame),
  }),
  noticeFailed: 'arrival_notice_failed',
})
