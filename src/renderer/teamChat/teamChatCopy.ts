/**
 * Holds the texts that team chat shows, with a title and its text kept together. useChosenThread
 * shows two of them as toasts: one when a linked conversation isn't found, one when the fresh read
 * fails. Some make promises, such as sendOffline that the message is still here, so they depend on
 * how sending and drafts behave.
 */
export const TEAM_COPY = {
  title: 'Team chat',
  waiting: {
    title: 'Team chat is on its way',
    text: 'Team chat is encrypted with your practice’s key. Another computer on your team hands it to this one the next time it’s open.',
  },
  listFailed: 'Couldn’t load team chat',
  checkConnection: 'Check your connection, then try again.',
  threadFailed: 'Couldn’t load these messages',
  threadFailedText: 'Check your connection, then try again. Nothing you sent is lost.',
  alone: {
    title: 'Team chat is for your practice’s staff',
    text: 'Post in #general for everyone, or message one person. Only people in your practice see team chat.',
  },
  pick: { title: 'Pick a conversation', text: 'Channels, line teams and direct messages show here.' },
  offline: 'Showing messages saved on this computer.',
  gone: 'That message isn’t here any more. It may have been deleted.',
  notDeleted: 'Couldn’t delete it. Check your connection and try again.',
  sendOffline: 'Couldn’t send. You’re offline. Your message is still here; send it again when you’re back.',
  sendFailed: 'Couldn’t send. Try again.',
  atRest: 'Encrypted at rest on Kivo’s servers.',
}
