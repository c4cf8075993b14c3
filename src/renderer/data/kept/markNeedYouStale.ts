import { tellPages } from './pageEvents.ts'

/** Something was read, heard or dealt with: Today and the sidebar counts reload. */
export const markNeedYouStale = (): void => tellPages('kivo:need-you-stale', null)
