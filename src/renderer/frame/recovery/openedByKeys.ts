import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

/** What the person's keys open. The line-only build has no forms. */
export const OPENED_BY_KEYS = kivoConfig.practiceScope ? 'messages, contacts and forms' : 'messages and contacts'
