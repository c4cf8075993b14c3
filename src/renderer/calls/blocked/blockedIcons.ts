/*
 * Gives each BlockedIcon name its icon component, under the same key.
 */
import { BanIcon, PhoneScreeningIcon, UndoIcon } from '#ui/icons/icons.ts'

export const BLOCKED_ICONS = { ban: BanIcon, screening: PhoneScreeningIcon, undo: UndoIcon }
