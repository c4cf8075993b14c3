/*
 * Holds the fixed words of the calls list: its general copy, its tab labels and the titles for
 * tabs without calls.
 */
import type { CallsTab } from '#renderer/calls/model/callList.ts'

export const CALLS_SPINE_COPY = {
  title: 'Calls',
  allLines: 'All lines',
  loading: 'Loading calls',
  errorTitle: 'Couldn’t load calls',
  errorText: 'Check your connection, then try again.',
  emptyText: 'Calls to and from your lines show here, newest first.',
  pick: 'Pick a call',
  pickText: 'Its voicemail or recording, what happened and who it was show here.',
  search: 'Search calls',
  noMatch: 'Nothing matches',
  noMatchText: 'Try a name, a number, or words like voicemail or missed.',
}

export const CALLS_TAB_LABEL: Record<CallsTab, string> = {
  all: 'All',
  missed: 'Missed',
  voicemail: 'Voicemail',
  ai: 'Kivo answered',
  blocked: 'Blocked',
}

/**
 * Blocked is left out of the type, so it can't be looked up here, while a newly added tab won't
 * compile until it has a title.
 */
export const CALLS_TAB_EMPTY: Record<Exclude<CallsTab, 'blocked'>, string> = {
  all: 'No calls yet',
  missed: 'No missed calls',
  voicemail: 'No voicemails',
  ai: 'Nothing Kivo answered yet',
}
