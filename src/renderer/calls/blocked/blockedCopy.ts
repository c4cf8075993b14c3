/*
 * Holds the fixed wording of the Blocked views in one object. Only emptyWhere varies: it mentions
 * the list in Settings when practiceScope is set, and is worked out once, as the module loads.
 */
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

/**
 * The 30 days are written out here, so keep them in step with BLOCKED_CALLS_DAYS. unblockedText
 * serves two cases in verdictOf: a number unblocked from this page, and one that is simply gone
 * from the list.
 */
export const BLOCKED_COPY = {
  intro: 'Calls Kivo kept away in the last 30 days. Nobody was notified.',
  emptyTitle: 'No blocked calls',
  emptyText:
    'Calls from numbers you block, and calls screening ends as spam, show here for 30 days. Nobody is notified about them.',
  emptyWhere: `Block a number from any call or text.${kivoConfig.practiceScope ? ' Your list is in Settings › Calling and texting.' : ''}`,
  errorTitle: 'Couldn’t load blocked calls. Your other calls are fine.',
  loading: 'Loading blocked calls',
  pick: 'Pick a call',
  pickText: 'Why it was blocked, how often they called, and Unblock.',
  membersOnly: 'Only owners and admins can block or unblock numbers.',
  askOwner: 'Ask an owner or admin if this was a mistake.',
  listText: 'Their calls hang up before ringing anyone. Unblock and their next call rings your team as usual.',
  contactText: 'Blocked calls hang up before anyone hears them ring, even a client in crisis. Check this one.',
  allowedText: 'Marked not spam. Their next call rings your team instead of being screened.',
  unblockedText:
    'Their next call rings your team as usual. If call screening is on, an unknown caller is still screened.',
  notSpam: 'Not spam · let them ring next time',
  notSpamDone: 'Not spam · will ring next time',
  seeBlocked: 'See Blocked',
}
