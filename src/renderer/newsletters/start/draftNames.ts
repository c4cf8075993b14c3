import { MAX_LISTS, NEWSLETTER_NAME_MAX } from '#shared/newsletters/newsletters.ts'
import { RECORD_ID } from '#shared/values/read.ts'

/** A newsletter takes the name of the design that it starts from. */
export const draftNameFor = (name: string): string => name.trim().slice(0, NEWSLETTER_NAME_MAX) || 'New newsletter'

export const draftListIds = (preselect: readonly string[]): string[] =>
  [...new Set(preselect)].filter((id) => RECORD_ID.test(id)).slice(0, MAX_LISTS)
